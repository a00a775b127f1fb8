#include "garage/upgrade_panels.h"

#include "engine/text/localization.h"

namespace Drav::Garage::Upgrade {

static const char* KnownUpgrade(UpgradeType type, std::initializer_list<const char*> texts) {
  if (size_t(type) < texts.size()) return texts.begin()[size_t(type)];
  throw std::out_of_range(fmt::format("[UpgradeTypeExtensions] Upgrade type {} not found", int(type)));
}
std::string UpgradeTypeExtensions::GetLocalizedName(UpgradeType type) {
  return engine::Translate(KnownUpgrade(type, {"key_nitro_tank", "key_fuel_tank", "key_vehicle_durability"}));
}
const char* UpgradeTypeExtensions::GetIconUpgrade(UpgradeType type) {
  return KnownUpgrade(type, {"#bolt", "#fuel", "#shield"});
}

namespace UI {

DESCRIBE(UpgradeButtonPanel) {
  FIELDS(m_ButtonUpgrade, m_TextIcon, m_TextTitle, m_TextCurrentValue, m_TextNextValue, m_TextMaxValue, m_Level,
         m_Shows);
}
DESCRIBE(UpgradePanel) {
  FIELDS(Content, ButtonUse);
  METHOD(Exit);
}
DESCRIBE(SkipPanel) {
  FIELDS(m_ImageIconUpgrade, m_TextUpgrade, m_TextUpgradeName, m_TextCurrentNextLevel, m_TextCurrentValue,
         m_TextNextValue, m_TextTimer);
  FIELDS(m_ButtonSkipForGems, m_ButtonSkipForAd, m_ButtonExit);
}
DESCRIBE(NonUpgradePanel) {
  FIELDS(m_TextTitle, m_TextMoney, m_ImageIconMoney, m_ButtonShop, m_ButtonBuyGems, m_ButtonExit);
}

void UpgradeButtonPanel::Show(const Data::UpgradeConfig& config, int level) {
  level = config.ClampIndex(Type, level);
  bool max = config.IsMax(Type, level);
  int levels = config.GetLength(Type);
  const std::string value = config.GetValueString(Type, level);
  m_TextIcon->ShowWords(UpgradeTypeExtensions::GetIconUpgrade(Type));
  m_TextTitle->Show(fmt::format("{} [{}/{}]", UpgradeTypeExtensions::GetLocalizedName(Type), level + 1, levels));
  m_Level->Set(level + 1, levels);
  m_TextCurrentValue->Show(value);
  m_TextNextValue->Show(config.GetValueString(Type, max ? -1 : level + 1));
  m_TextMaxValue->Show(value + " " + engine::Translate("key_max"));
  m_Shows = max ? UpgradeContent::Max : UpgradeContent::Normal;
}
void UpgradeButtonPanel::Select(const engine::Color& frameColor) {
  IsSelected = true;
  m_ButtonUpgrade->SetSelected(true);
  m_ButtonUpgrade->SetFrame(frameColor);
}
void UpgradeButtonPanel::Deselect() {
  IsSelected = false;
  m_ButtonUpgrade->SetSelected(false);
  m_ButtonUpgrade->SetFrame({});
}
void UpgradeButtonPanel::AddButtonListener(std::function<void(UpgradeButtonPanel&)> callback) {
  m_ButtonUpgrade->OnClick.Add(this, [this, callback = std::move(callback)] { callback(*this); });
}

SkipPanel& SkipPanel::Write(engine::ui::Text& label, const std::string& text) {
  label.Show(text);
  return *this;
}
SkipPanel& SkipPanel::SetIconUpgrade(const std::string& icon) {
  m_ImageIconUpgrade->ShowWords(icon);
  return *this;
}
SkipPanel& SkipPanel::SetIconUpgradeEnabled(bool value) {
  m_ImageIconUpgrade->Object().SetActive(value);
  return *this;
}
SkipPanel& SkipPanel::Listen(engine::ui::Button& button, Callback callback) {
  button.OnClick.Add(this, std::move(callback));
  return *this;
}
void SkipPanel::Release() {
  RemoveListenersSkipGems();
  RemoveListenersSkipAd();
  RemoveListenersExit();
}

}  // namespace UI
}  // namespace Drav::Garage::Upgrade
