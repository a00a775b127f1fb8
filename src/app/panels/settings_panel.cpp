#include "app/panels/settings_panel.h"

#include <algorithm>

#include "app/data_transfer.h"
#include "app/panels/hud_layout.h"
#include "app/panels/keyboard_hints.h"
#include "app/services.h"
#include "data/game_data.h"
#include "engine/platform/application.h"
#include "engine/platform/host.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/game_settings.h"

namespace Drav::GameSettings {

using Data::GameData;
using Row = SettingPanel::SettingType;

DESCRIBE(SettingPanel) {
  FIELDS(m_SoundsContent, m_QualityContent, m_ControlContentPC, m_ControlContentMobile, m_LanguageContent,
         m_DefaultSoundOption, m_DefaultControlOption, m_DefaultControlMobileOption, m_DefaultQualityOption,
         m_DefaultLanguageOption, m_Tabs, m_TextButtonClose, m_ButtonCommunity, m_ButtonExitToGarage, m_ButtonQuit);
  FIELD(m_UIPositioningMobileSettingsPanel).Optional();
  METHOD(Exit);
  METHOD(Quit);
  METHOD(OpenTelegramGroup);
  METHOD(OpenPositioning);
}
DESCRIBE(SettingOptionSelector) {
  FIELDS(m_Option, m_Tab);
  FIELD(m_Outline).Optional();
}
DESCRIBE(SettingButtonController) { FIELDS(m_ValueText, m_ButtonDecrease, m_ButtonIncrease); }
DESCRIBE(SettingAudioButtonController) { FIELDS(_type, step); }
DESCRIBE(SensitivitySettingButtonController) { FIELDS(sensitivityType, minValue, maxValue, step); }
DESCRIBE(SettingLanguageButtonController) { FIELD(_allLanguages); }
DESCRIBE(SettingQualityButtonController) { FIELD(_stringsQuality); }
DESCRIBE(SettingMobileInputController) { FIELD(_stringsInputs); }
DESCRIBE(SettingKeyboardHintController) {}
DESCRIBE(SettingsPanel) {
  FIELDS(m_AudioVolumeSliderRadio, m_AudioVolumeSliderEnvironment, m_ToggleDisplayPlayerNames, m_AnimatorClose);
  METHOD(OnClickClose);
}

static bool IsMobile() { return Kiv::GameSettings::IsMobilePlatform(); }

// ---- The panel ----

SettingPanel& Settings::GetPanelAsync() { return UI::Panels::Get<SettingPanel>(); }
void Settings::OpenPanelAsync() {
  UI::Panels::Open<SettingPanel>().SetCloseButtonText(engine::Translate("key_garage"));
}

void SettingPanel::OnCreate() {
  m_TelegramLink = services.CommunityLink();
  m_ButtonCommunity->SetActive(!engine::IsBlank(m_TelegramLink));
  for (auto* row : Object().GetAllInChildren<SensitivitySettingButtonController>()) row->Init();
  CurrentMode = DataTransfer::CurrentMode();
  const bool inGarage = CurrentMode == SceneMode::Garage;
  m_ButtonExitToGarage->SetActive(!inGarage);
  m_ButtonQuit->SetActive(inGarage && !engine::ThisHost().IsPage);  // a page ends with its tab
  for (SettingOptionSelector* selector : Object().GetAllInChildren<SettingOptionSelector>())
    m_OptionSelectors.push_back(selector);
  // The player can change the language in this panel, when its close button already has a text.
  engine::localization.OnLanguageChanged.Add(this, [this] {
    SetCloseButtonText(engine::Translate(CurrentMode == SceneMode::Garage ? "key_garage" : "key_back"));
  });
  if (!IsMobile() && m_UIPositioningMobileSettingsPanel)
    engine::world.Destroy(&m_UIPositioningMobileSettingsPanel->Object());
}

void SettingPanel::OnEnable() {
  BasePanel::OnEnable();
  if (m_UIPositioningMobileSettingsPanel) m_UIPositioningMobileSettingsPanel->Close();
  SelectDefaultTab();
}

UI::BasePanel& SettingPanel::Open() {
  services.ShowInterstitial("open_settings").Detach();
  return BasePanel::Open();
}

engine::SceneObject* SettingPanel::PageOf(Row tab) const {
  switch (tab) {
    case Row::SoundsContent: return m_SoundsContent.get();
    case Row::QualityContent: return m_QualityContent.get();
    case Row::ControlContent: return IsMobile() ? m_ControlContentMobile.get() : m_ControlContentPC.get();
    case Row::LanguageContent: return m_LanguageContent.get();
    default: return nullptr;
  }
}
void SettingPanel::ShowOnly(engine::SceneObject* shown) {
  for (auto& page : {m_SoundsContent, m_QualityContent, m_ControlContentPC, m_ControlContentMobile, m_LanguageContent})
    page->SetActive(page == shown);
}

void SettingPanel::HideTabs() {
  ShowOnly(nullptr);
  m_Tabs->Select(-1, false);
}

void SettingPanel::SelectTab(Row tab, Row tabSelector) {
  ShowOnly(PageOf(tab));
  m_Tabs->Select(int(tab), false);
  m_CurrentTabOption = tabSelector;
  SelectOption(tabSelector);
  switch (tab) {
    case Row::SoundsContent: SelectOption(m_DefaultSoundOption); break;
    case Row::QualityContent: SelectOption(m_DefaultQualityOption); break;
    case Row::ControlContent: SelectOption(IsMobile() ? m_DefaultControlMobileOption : m_DefaultControlOption); break;
    case Row::LanguageContent: SelectOption(m_DefaultLanguageOption); break;
    default: break;
  }
  OnSelectTab();
}

void SettingPanel::SelectOption(Row option) {
  for (auto& selector : m_OptionSelectors)
    if (selector) selector->SetSelected(selector->Option() == option || selector->Option() == m_CurrentTabOption);
}

void SettingPanel::SetCloseButtonText(const std::string& newText) { m_TextButtonClose->Show(newText); }
void SettingPanel::Exit() { services.LeaveLevel(); }
void SettingPanel::Quit() { engine::application.Quit(); }
void SettingPanel::OpenTelegramGroup() { engine::application.OpenLink(m_TelegramLink); }
void SettingPanel::OpenPositioning() {
  if (m_UIPositioningMobileSettingsPanel) m_UIPositioningMobileSettingsPanel->Open();
}

void SettingOptionSelector::OnCreate() {
  auto choose = [this] {
    auto* panel = Object().GetInParents<SettingPanel>();
    if (!panel) return;
    if (m_Tab <= Row::LanguageContent)
      panel->SelectTab(m_Tab, m_Option);
    else
      panel->SelectOption(m_Option);
  };
  for (auto* button : Object().GetAllInChildren<engine::ui::Button>()) {
    if (button->Object().GetInParents<SettingOptionSelector>() != this) continue;
    button->OnClick.Add(this, choose);
    if (&button->Object() != &Object()) button->OnDown.Add(this, choose);  // a held arrow acts before its click
  }
}
void SettingOptionSelector::SetSelected(bool selected) {
  if (m_Outline) m_Outline->SetActive(selected);
  if (auto* button = Get<engine::ui::Button>()) button->SetSelected(selected);
}

// ---- Rows ----

void SettingButtonController::OnCreate() {
  struct Arrow {
    engine::Ref<engine::ui::Button> Button;
    int Way;
  };
  for (const Arrow& arrow : {Arrow{m_ButtonDecrease, -1}, Arrow{m_ButtonIncrease, 1}}) {
    int way = arrow.Way;
    arrow.Button->OnClick.Add(this, [this, way] { ChangeValue(way * Step()); });
    if (!Repeats()) continue;
    arrow.Button->OnDown.Add(this, [this, way] { StartHold(way * Step()); });
    arrow.Button->OnUp.Add(this, [this] { StopHold(); });
  }
}
void SettingButtonController::ShowValue(const std::string& text) { m_ValueText->Show(text); }
void SettingButtonController::StartHold(int delta) {
  StopHold();
  m_Hold = StartRoutine(Hold(delta));
}
engine::Routine SettingButtonController::Hold(int delta) {
  co_await engine::Delay(0.5, engine::Clock::Unscaled);  // the game may stand behind the panel
  for (;;) {
    ChangeValue(2 * delta);
    co_await engine::Delay(0.1, engine::Clock::Unscaled);
  }
}

void SettingAudioButtonController::OnEnable() {
  float volume = Settings::GetAudioVolume(_type) * MAX_VALUE;
  currentValue = std::isfinite(volume) ? std::clamp(int(volume), MIN_VALUE, MAX_VALUE) : 0;
  ShowValue(std::to_string(currentValue));
}
void SettingAudioButtonController::ChangeValue(int delta) {
  currentValue = std::clamp(currentValue + delta, MIN_VALUE, MAX_VALUE);
  ShowValue(std::to_string(currentValue));
  Settings::SetAudioVolume(_type, float(currentValue) / MAX_VALUE);
  GameData::Current().ForceSave();
}

void SensitivitySettingButtonController::Init() {
  sensitivityKey = fmt::format("Sensitivity{}", engine::EnumText(sensitivityType));
  CurrentMode = DataTransfer::CurrentMode();
  currentValue = std::clamp(Load(), minValue, maxValue);
  ShowValue(std::to_string(currentValue));
  Apply();
}
int SensitivitySettingButtonController::Load() const {
  if (GameData::Current().HasKey(sensitivityKey)) return GameData::Current().GetInt(sensitivityKey, 0);
  float* current = services.CameraSensitivity(sensitivityType == SensitivityType::Vertical);
  return current ? engine::RoundToInt(*current * 10) : 30;
}
void SensitivitySettingButtonController::Apply() const {
  if (CurrentMode == SceneMode::Garage) return;
  if (float* current = services.CameraSensitivity(sensitivityType == SensitivityType::Vertical))
    *current = float(currentValue) / 10;
}
void SensitivitySettingButtonController::ChangeValue(int delta) {
  currentValue = std::clamp(currentValue + delta, minValue, maxValue);
  ShowValue(std::to_string(currentValue));
  Apply();
  GameData::Current().SetInt(sensitivityKey, currentValue);
  GameData::Current().ForceSave();
}

void SettingLanguageButtonController::OnCreate() {
  SettingButtonController::OnCreate();
  std::vector<std::string> codes;
  for (const engine::Language& language : engine::localization.Languages()) codes.push_back(language.Code);
  auto has = [](const std::vector<std::string>& list, const std::string& code) {
    return std::ranges::find(list, code) != list.end();
  };
  for (const std::string& code : codes)
    if (!has(_allLanguages, code)) _allLanguages.push_back(code);
  std::erase_if(_allLanguages, [&](const std::string& code) { return !has(codes, code); });
}
void SettingLanguageButtonController::ChangeValue(int delta) {
  int count = int(_allLanguages.size());
  if (count == 0) return engine::LogError("Error change current Language!!! List Languages is Null or Empty!!!");
  auto current = std::ranges::find(_allLanguages, engine::localization.Current().Code);
  int index = (current == _allLanguages.end() ? -1 : int(current - _allLanguages.begin())) + delta;
  Settings::SetLanguage(_allLanguages[size_t(index < 0 ? count - 1 : index >= count ? 0 : index)]);
}

static int GoRound(int value, int last) { return value < 0 ? last : value > last ? 0 : value; }

void SettingQualityButtonController::UpdateText() {
  size_t level = size_t(Settings::GetQualityLevel());
  if (level < _stringsQuality.size())
    ShowValue(_stringsQuality[level].ToString());
  else
    engine::LogError("Current Quality Level is Out Of Bounds!!!");
}
void SettingQualityButtonController::ChangeValue(int delta) {
  Settings::SetQualityLevel(GoRound(Settings::GetQualityLevel() + delta, Settings::MaxQualityLevel()));
  UpdateText();
}

void SettingMobileInputController::UpdateText() {
  size_t type = size_t(Settings::GetMobileInputType());
  if (type < _stringsInputs.size())
    ShowValue(_stringsInputs[type].ToString());
  else
    engine::LogError("Current Mobile Input Type is Out Of Bounds!!!");
}
void SettingMobileInputController::ChangeValue(int delta) {
  Settings::SetMobileInputType(GoRound(Settings::GetMobileInputType() + delta, 2));
  UpdateText();
}

void SettingKeyboardHintController::OnCreate() {
  SettingButtonController::OnCreate();
  _keyboardHintsController = EntryPoint::Get<Kelto::KeyboardHintsSystem::KeyboardHintsController>();
}
void SettingKeyboardHintController::UpdateText() {
  if (_keyboardHintsController)
    ShowValue(engine::Translate(_keyboardHintsController->GetShowKeyboardHints() ? "key_yes" : "key_no"));
}
void SettingKeyboardHintController::ChangeValue(int) {
  if (!_keyboardHintsController) return;
  _keyboardHintsController->SetShowKeyboardHints(!_keyboardHintsController->GetShowKeyboardHints());
  UpdateText();
}

// ---- The smaller panel ----

void SettingsPanel::OnCreate() {
  m_AudioVolumeSliderEnvironment->OnChanged.Add(
      this, [](float volume) { Settings::SetAudioVolume(SettingAudioType::Sound, volume); });
  m_AudioVolumeSliderRadio->OnChanged.Add(
      this, [](float volume) { Settings::SetAudioVolume(SettingAudioType::Music, volume); });
  m_ToggleDisplayPlayerNames->OnChanged.Add(this, [](bool on) { Settings::SetDisplayPlayerNames(on); });
}
void SettingsPanel::OnEnable() {
  BasePanel::OnEnable();
  m_AudioVolumeSliderEnvironment->Set(Settings::GetAudioVolume(SettingAudioType::Sound), false);
  m_AudioVolumeSliderRadio->Set(Settings::GetAudioVolume(SettingAudioType::Music), false);
  m_ToggleDisplayPlayerNames->Set(Settings::GetDisplayPlayerNames(), false);
}
void SettingsPanel::OnClickClose() {
  m_AnimatorClose->Play({}, {}, [this] { Close(); });
}

void SettingsPanel::Close() {
  BasePanel::Close();
  GameData::Current().ForceSave();
}

}  // namespace Drav::GameSettings
