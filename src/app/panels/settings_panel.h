/*
 * Declares two settings screens and the row components that edit single values. SettingPanel keeps
 * one current tab and a list of selectors, and a SettingOptionSelector carries the value by which
 * the panel knows a tab or a row. Within a row, a SettingButtonController has two arrows that work
 * through ChangeValue with a signed delta, and the subclasses differ in which setting they change,
 * how far a press goes and whether holding repeats. SettingsPanel stands apart from all this: it
 * works with its own sliders and toggle.
 */
#pragma once
// The player's screen for sound, quality, controls and language. Its rows stand in content: each says which setting it
// is, and a component of the row shows and changes the value.
#include "app/settings.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"
#include "records/scene_mode.h"

namespace Kelto::KeyboardHintsSystem {
// A declaration is enough here, because the row below only holds a reference to the controller.
class KeyboardHintsController;
}
namespace Kelto::UIPositioningSystem {
class UIPositioningMobileSettingsPanel;
}

namespace Drav::GameSettings {

// SettingPanel holds references to selectors, while the selector needs the enumeration nested in
// SettingPanel. Declaring the name first breaks that circle.
class SettingOptionSelector;

class SettingPanel : public UI::BasePanel {
  CLASS(SettingPanel, BasePanel)
 public:
  // clang-format off
  enum class SettingType : int32_t {
    // Pages, tabs and rows share one enumeration, so a selector can name any of them. The values
    // are implicit and count up from 0, so one inserted in the middle shifts the number of those
    // after it. The ENUM list below the class repeats the names, and a new value has to be added
    // there too.
    SoundsContent, QualityContent, ControlContent, LanguageContent,  // pages
    Sounds, Quality, Control, Language,                              // their tabs
    AllSounds, Music, SFX, QualityOption, SensivityHorizontal, SensivityVertical,  // rows
    SensivityHorizontalMobile, SensivityVerticalMobile,
    Controlling, Action, HandBrake, Beep, Drift, Map, ChangeCamera, Setting, Left, Emergency, Right, Chat, Phone,
    Liderbord, Nitro, Cursor, Headlights, PoliceSiren,  // keys
    LanguageOption, KeyboardHint, InputTypeMobile, BackOnWheels
  };
  // clang-format on

  engine::Event<> OnSelectTab;
  UI::BasePanel& Open() override;
  // The first argument is the page to show and the second is the tab that belongs to it, as
  // SelectDefaultTab passes them: SoundsContent, then Sounds.
  void SelectTab(SettingType tab, SettingType tabSelector);
  void SelectOption(SettingType option);
  void SelectDefaultTab() { SelectTab(SettingType::SoundsContent, SettingType::Sounds); }
  void HideTabs();
  void SetCloseButtonText(const std::string& newText);
  void Exit();
  void Quit();
  void OpenTelegramGroup();
  void OpenPositioning();

 protected:
  void OnCreate() override;
  void OnEnable() override;

 private:
  engine::SceneObject* PageOf(SettingType tab) const;
  void ShowOnly(engine::SceneObject* shown);

  // There are four page values but five page objects, because the controls have one page for PC
  // and another for mobile.
  engine::Ref<engine::SceneObject> m_SoundsContent, m_QualityContent, m_ControlContentPC, m_ControlContentMobile,
      m_LanguageContent;
  SettingType m_DefaultSoundOption = SettingType::AllSounds, m_DefaultControlOption = SettingType::SensivityHorizontal,
              m_DefaultControlMobileOption = SettingType::SensivityHorizontalMobile,
              m_DefaultQualityOption = SettingType::Quality, m_DefaultLanguageOption = SettingType::Language;
  engine::Ref<engine::ui::Tabs> m_Tabs;
  engine::Ref<engine::ui::Text> m_TextButtonClose;
  engine::Ref<engine::SceneObject> m_ButtonCommunity, m_ButtonExitToGarage, m_ButtonQuit;
  engine::Ref<Kelto::UIPositioningSystem::UIPositioningMobileSettingsPanel> m_UIPositioningMobileSettingsPanel;

  std::string m_TelegramLink;
  std::vector<engine::Ref<SettingOptionSelector>> m_OptionSelectors;
  // Starts at the same tab that SelectDefaultTab chooses.
  SettingType m_CurrentTabOption = SettingType::Sounds;
  SceneMode CurrentMode = SceneMode::None;
};
// clang-format off
ENUM(SettingPanel::SettingType, SoundsContent, QualityContent, ControlContent, LanguageContent, Sounds, Quality, Control,
     Language, AllSounds, Music, SFX, QualityOption, SensivityHorizontal, SensivityVertical, SensivityHorizontalMobile,
     SensivityVerticalMobile, Controlling, Action, HandBrake, Beep, Drift, Map, ChangeCamera, Setting, Left, Emergency,
     Right, Chat, Phone, Liderbord, Nitro, Cursor, Headlights, PoliceSiren, LanguageOption, KeyboardHint, InputTypeMobile,
     BackOnWheels)
// clang-format on

// A tab or a row that is highlighted while it is the chosen one. A click on it chooses it; an arrow in it does so as
// soon as it is pressed.
class SettingOptionSelector : public engine::Component {
  CLASS(SettingOptionSelector, engine::Component)
 public:
  SettingPanel::SettingType Option() const { return m_Option; }
  void SetSelected(bool selected);

 protected:
  void OnCreate() override;

 private:
  SettingPanel::SettingType m_Option = SettingPanel::SettingType::AllSounds;
  // The default is a row and not a page, so a selector that leaves this unset names no page.
  SettingPanel::SettingType m_Tab = SettingPanel::SettingType::AllSounds;  // the page, for the tabs
  engine::Ref<engine::SceneObject> m_Outline;
};

// Base of what changes a row's value by two arrows. Holding one repeats.
class SettingButtonController : public engine::Component {
  CLASS(SettingButtonController, engine::Component)
 public:
  // The sign of delta is the direction. Each subclass must say what a change means for its own
  // setting.
  virtual void ChangeValue(int delta) = 0;
  void StartHold(int delta);
  void StopHold() { m_Hold.Stop(); }

 protected:
  void OnCreate() override;
  // How much one press changes the value. The base moves by one, which suits a list of choices;
  // the volume and sensitivity rows return their own step field instead.
  virtual int Step() const { return 1; }
  // Off unless a subclass asks for it. Numeric rows turn it on to cross a long range, while rows
  // such as language or quality keep the default.
  virtual bool Repeats() const { return false; }
  void ShowValue(const std::string& text);

 private:
  engine::Routine Hold(int delta);
  engine::Ref<engine::ui::Text> m_ValueText;
  engine::Ref<engine::ui::Button> m_ButtonDecrease, m_ButtonIncrease;
  // Kept so that StopHold can end a repeat that is still running.
  engine::RoutineHandle m_Hold;
};

// Changes one volume in whole numbers from 0 to 100. With the default step of 10, going from
// silence to full takes ten steps.
class SettingAudioButtonController : public SettingButtonController {
  CLASS(SettingAudioButtonController, SettingButtonController)
 public:
  static constexpr int MIN_VALUE = 0, MAX_VALUE = 100;
  void ChangeValue(int delta) override;

 protected:
  void OnEnable() override;
  int Step() const override { return step; }
  bool Repeats() const override { return true; }

 private:
  SettingAudioType _type = SettingAudioType::Master;
  int step = 10, currentValue = 0;
};

enum class SensitivityType { Horizontal = 0, Vertical = 1 };
ENUM(SensitivityType, Horizontal, Vertical)

class SensitivitySettingButtonController : public SettingButtonController {
  CLASS(SensitivitySettingButtonController, SettingButtonController)
 public:
  void Init();  // takes the saved value, and gives it to the camera
  void ChangeValue(int delta) override;

 protected:
  int Step() const override { return step; }
  bool Repeats() const override { return true; }

 private:
  int Load() const;
  void Apply() const;
  SensitivityType sensitivityType = SensitivityType::Horizontal;
  // The starting 0 lies below minValue, so it stands for no real sensitivity. Init has to run
  // before the value is used. With the default step, 99 steps lead from 1 to 100.
  int minValue = 1, maxValue = 100, step = 1, currentValue = 0;
  std::string sensitivityKey;
  SceneMode CurrentMode = SceneMode::None;
};

class SettingLanguageButtonController : public SettingButtonController {
  CLASS(SettingLanguageButtonController, SettingButtonController)
 public:
  void ChangeValue(int delta) override;

 protected:
  void OnCreate() override;

 private:
  std::vector<std::string> _allLanguages;  // codes; those that content lists come first
};

class SettingQualityButtonController : public SettingButtonController {
  CLASS(SettingQualityButtonController, SettingButtonController)
 public:
  void ChangeValue(int delta) override;

 protected:
  // The text is renewed whenever the row is enabled, not just once at creation, so a row that
  // comes back into view does not keep old text.
  void OnEnable() override { UpdateText(); }

 private:
  void UpdateText();
  std::vector<UniversalString> _stringsQuality;
};

class SettingMobileInputController : public SettingButtonController {
  CLASS(SettingMobileInputController, SettingButtonController)
 public:
  void ChangeValue(int delta) override;

 protected:
  void OnEnable() override { UpdateText(); }

 private:
  void UpdateText();
  std::vector<UniversalString> _stringsInputs;
};

class SettingKeyboardHintController : public SettingButtonController {
  CLASS(SettingKeyboardHintController, SettingButtonController)
 public:
  // There are two states, so the sign of delta does not matter here: +1 and -1 give the same
  // result.
  void ChangeValue(int delta) override;  // either arrow flips it

 protected:
  void OnCreate() override;
  void OnEnable() override { UpdateText(); }

 private:
  void UpdateText();
  engine::Ref<Kelto::KeyboardHintsSystem::KeyboardHintsController> _keyboardHintsController;
};

// A smaller panel: two volumes, and the names over cars.
class SettingsPanel : public UI::BasePanel {
  CLASS(SettingsPanel, BasePanel)
 public:
  // The other way out, OnClickClose, waits for m_AnimatorClose first, so code that needs the panel
  // gone without that delay calls Close.
  void Close() override;  // and saves
  void OnClickClose();    // closes when its animation has played

 protected:
  void OnCreate() override;
  void OnEnable() override;

 private:
  engine::Ref<engine::ui::Slider> m_AudioVolumeSliderRadio, m_AudioVolumeSliderEnvironment;
  engine::Ref<UI::UiAnimator> m_AnimatorClose;
  engine::Ref<engine::ui::Toggle> m_ToggleDisplayPlayerNames;
};

}  // namespace Drav::GameSettings
