#pragma once
// A page of the settings panel for developers. Without the build's cheat flag it removes itself, and its functions do
// nothing.
#include "app/panels/settings_panel.h"
#include "engine/ui/input_field.h"

namespace Kelto::Cheats {

class Cheats {
 public:
  enum class CurrencyType { Soft = 0, Hard = 1, Cards = 2 };
  enum class OperationType { Add = 0, Remove = 1 };
  static bool Enabled();
  static void ChangeCurrency(CurrencyType type, OperationType operation, int value);
  static void ResetProgress();
  static void UnlockVehicles();
};
ENUM(Cheats::CurrencyType, Soft, Hard, Cards)
ENUM(Cheats::OperationType, Add, Remove)

class CheatButtonBase : public engine::Component {
  CLASS(CheatButtonBase, engine::Component)
 public:
  virtual void Init();
  virtual void Perform() = 0;

 protected:
  engine::Ref<engine::ui::Button> _buttonPerform;
  engine::Ref<engine::ui::Text> _textDescription;
};

class CheatButtonCurrency : public CheatButtonBase {
  CLASS(CheatButtonCurrency, CheatButtonBase)
 public:
  void Init() override;
  void Perform() override;

 protected:
  void OnEnable() override;

 private:
  engine::Ref<engine::ui::InputField> _inputField;
  Cheats::CurrencyType _currencyType = Cheats::CurrencyType::Soft;
  Cheats::OperationType _operationType = Cheats::OperationType::Add;
};

class CheatButtonResetProgress : public CheatButtonBase {
  CLASS(CheatButtonResetProgress, CheatButtonBase)
 public:
  void Perform() override { Cheats::ResetProgress(); }

 protected:
  void OnEnable() override;
};

class CheatButtonUnlockVehicles : public CheatButtonBase {
  CLASS(CheatButtonUnlockVehicles, CheatButtonBase)
 public:
  void Init() override;
  void Perform() override { Cheats::UnlockVehicles(); }
};

class CheatsPanel : public engine::Component {
  CLASS(CheatsPanel, engine::Component)
 public:
  void ShowCheatPanel(bool show);
  void OnClickButtonCheats() { ShowCheatPanel(!_cheatsPanel->ActiveSelf()); }
  void OnSelectSettingTab() { ShowCheatPanel(false); }

 protected:
  void OnCreate() override;
  void OnEnable() override { _buttonOpenCheats->Object().SetActive(Cheats::Enabled()); }  // content hides it

 private:
  engine::Ref<engine::SceneObject> _cheatsPanel;
  engine::Ref<engine::ui::Button> _buttonOpenCheats;
  engine::Ref<Drav::GameSettings::SettingPanel> _settingPanel;
};

}  // namespace Kelto::Cheats
