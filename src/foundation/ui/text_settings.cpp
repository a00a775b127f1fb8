/*
 * Installs the fonts and gradients of rich text, and switches single labels to the font of a
 * language. The start resolves addresses into assets and writes them into the shared theme:
 * fallback fonts, then the default font, then gradients. Independently of that, a localized label
 * looks up the font for the current language when it is enabled and at each language change, and
 * returns to the font it had at creation if there is none.
 */
#include "foundation/ui/text_settings.h"

#include <stdexcept>

#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/ui/fonts.h"
#include "engine/ui/theme.h"

namespace FontLocalization {

DESCRIBE(FontAsset) { FIELDS(m_Medium, m_Bold, m_ExtraBold); }
DESCRIBE(LanguageFont) { FIELDS(Name, FontAsset); }
DESCRIBE(LanguageFonts) { FIELD(Languages); }
DESCRIBE(FontLocalize) { FIELD(m_Target); }

std::optional<engine::ui::FontFamily> FontAsset::Family() const {
  auto add = [](const std::string& file) { return int8_t(engine::ui::AddFont(file)); };
  engine::ui::FontFamily family{{add(m_Medium), add(m_Bold), add(m_ExtraBold)}};
  // A negative index marks a file that failed, and one failure among the three weights rejects the
  // whole family.
  if (std::ranges::min(family.Weights) < 0) return {};
  return family;
}

FontAsset* LanguageFonts::GetFont() const {
  const std::string& language = engine::localization.Current().Name;
  // The first entry whose name contains the language wins, so order matters: "Chinese" matches
  // "Chinese (Simplified)". A match without a font ends the search with null.
  for (const LanguageFont& entry : Languages)
    if (entry.Name.find(language) != std::string::npos) return entry.FontAsset.get();
  return nullptr;
}

// Must be read before the first SetFont, or the label's own font would be lost.
void FontLocalize::OnCreate() { m_DefaultFont = m_Target->Font(); }
void FontLocalize::OnEnable() {
  m_WhileEnabled += engine::localization.OnLanguageChanged.Add(this, &FontLocalize::OnLocalize);
  // The handler is dropped while the label is disabled, so a change made meanwhile is caught up
  // here.
  OnLocalize();
}
void FontLocalize::OnLocalize() {
  const std::string& language = engine::localization.Current().Name;
  // Enabling the label again in the same language needs no new lookup. The field starts empty, so
  // the first call gets through.
  if (language == m_Lastlanguage) return;
  m_Lastlanguage = language;
  auto* fonts = engine::content.Has(LanguageFonts::AssetName)
                    ? engine::content.Find<LanguageFonts>(LanguageFonts::AssetName)
                    : nullptr;
  FontAsset* font = fonts ? fonts->GetFont() : nullptr;
  auto family = font ? font->Family() : std::nullopt;
  m_Target->SetFont(family ? family : m_DefaultFont);
}

}  // namespace FontLocalization

namespace Drav {

DESCRIBE(RichTextSettings) { FIELD(FallbackFonts); }
DESCRIBE(ColorGradientPreset) { FIELDS(Top, Bottom); }

template <class T> static T& LoadTextAsset(const std::string& address) {
  T* asset = engine::content.Find<T>(address);
  if (!asset) throw std::runtime_error(fmt::format("there is no {} '{}'", T::StaticType().Name, address));
  return *asset;
}

engine::Task<void> AddressableTextSettings::ResolveTextSettings(std::string settingsAddress,
                                                                std::string defaultFontAssetAddress,
                                                                std::vector<std::string> gradientsAddresses) {
  // Both assets are looked up before the theme is touched, so a wrong address for either leaves
  // the theme as it was. An unreadable default font is noticed only after the fallbacks were
  // added.
  TextSettings = &LoadTextAsset<RichTextSettings>(settingsAddress);
  DefaultFontAsset = &LoadTextAsset<FontLocalization::FontAsset>(defaultFontAssetAddress);
  for (const std::string& file : TextSettings->FallbackFonts) engine::ui::AddFont(file, true);
  auto family = DefaultFontAsset->Family();
  if (!family) throw std::runtime_error(fmt::format("the font '{}' can't be read", defaultFontAssetAddress));
  engine::ui::theme.DefaultFont = *family;
  co_await ResolveGradientsAsync(std::move(gradientsAddresses));
}

engine::Task<void> AddressableTextSettings::ResolveGradientsAsync(std::vector<std::string> gradientsAddresses) {
  for (const std::string& address : gradientsAddresses) {
    if (engine::IsBlank(address)) continue;
    const auto& preset = LoadTextAsset<ColorGradientPreset>(address);
    engine::ui::theme.Gradients.Set(preset.Address(), {preset.Top, preset.Bottom});
  }
  co_return;
}

}  // namespace Drav
