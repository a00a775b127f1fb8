#pragma once
// The fonts and gradients of rich text. The first screen makes do with what the theme brings; the start then installs
// what content says, and labels may take another font in some languages.
#include "engine/scene/content.h"
#include "engine/ui/graphics.h"

namespace FontLocalization {

class FontAsset : public engine::Asset {
  CLASS(FontAsset, engine::Asset)
 public:
  std::optional<engine::ui::FontFamily> Family() const;  // none, and an error in the log, when a file can't be read

 private:
  std::string m_Medium, m_Bold, m_ExtraBold;  // files
};

struct LanguageFont {
  CLASS(LanguageFont, void)
  std::string Name;  // of the language, in English; it may say more, as "Chinese (Simplified)" does
  engine::Ref<FontLocalization::FontAsset> FontAsset;
};

class LanguageFonts : public engine::Asset {
  CLASS(LanguageFonts, engine::Asset)
 public:
  static constexpr const char* AssetName = "LanguageFontsAsset"_inContent;
  std::vector<LanguageFont> Languages;
  FontAsset* GetFont() const;  // of the current language, or none
};

// Gives the label of its object the font of the current language, or else its own.
class FontLocalize : public engine::Component {
  CLASS(FontLocalize, engine::Component)
 public:
  void OnLocalize();

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  engine::Ref<engine::ui::Text> m_Target;
  std::string m_Lastlanguage;
  std::optional<engine::ui::FontFamily> m_DefaultFont;
  engine::Connections m_WhileEnabled;
};

}  // namespace FontLocalization

namespace Drav {

class RichTextSettings : public engine::Asset {
  CLASS(RichTextSettings, engine::Asset)
 public:
  std::vector<std::string> FallbackFonts;  // files, for the characters that no other font has
};

class ColorGradientPreset : public engine::Asset {  // texts name it by its address: <gradient=Currency Soft>
  CLASS(ColorGradientPreset, engine::Asset)
 public:
  engine::ui::Tint Top, Bottom;
};

// An address that can't be loaded fails the task; what was installed before it stays.
class AddressableTextSettings {
 public:
  static inline engine::Ref<RichTextSettings> TextSettings;
  static inline engine::Ref<FontLocalization::FontAsset> DefaultFontAsset;
  static engine::Task<void> ResolveTextSettings(std::string settingsAddress, std::string defaultFontAssetAddress,
                                                std::vector<std::string> gradientsAddresses = {});
  static engine::Task<void> ResolveGradientsAsync(std::vector<std::string> gradientsAddresses);  // skips blank ones
};

}  // namespace Drav
