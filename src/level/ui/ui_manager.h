/*
 * Declares the commands of a level's interface and the manager that carries them out on the panels
 * it refers to. A button sends a ButtonKey to UiManager::Click, and ToggleDriftMode takes the same
 * road when it is called through the HUD interface. MainPanel and Pause::PausePanel are laid out
 * here, while the other panels are known only by reference. The light panel finds the manager
 * through EntryPoint.
 */
#pragma once
// The interface of a level: every command goes through Click, and this decides which panels are seen.
#include "app/entry_point.h"
#include "driver/level_of_driver.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "records/scene_mode.h"

namespace Kiv {
// Names are enough for the references below; a source file that uses the members of these classes
// must include their headers itself.
class CarStateUI;
class MobileUI;
}  // namespace Kiv
namespace Kelto::InteractionSystem {
class InteractionView;
}
namespace Drav::GameSettings {
class SettingPanel;
}
namespace Drav::Gameplay::VehicleManagment {
class LevelManager;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;
class SelectVehiclePanel;
class UiControllerInput;
class VehicleConditionPanel;
class VehicleLightPanel;

enum class ButtonKey : uint8_t {
  back,
  Pause,
  Unpause,
  Restart,
  Garage,
  HowToPlayInPause,
  Repair,
  ChangeCar,
  Settings,
  TeleportToStart,
  ToggleDriftMode,
  LowriderGame,
  Beep,
  LowriderGameEnd,
  ButtonPhone,
  ButtonSetting,
  Chat,
  Map,
  PlayerBoard,
};
// Repeats the enumerators in the same order, so a new key goes into both lists. The numbers follow
// the order: Repair is 6, and a key put in before it would make it 7.
ENUM(ButtonKey, back, Pause, Unpause, Restart, Garage, HowToPlayInPause, Repair, ChangeCar, Settings, TeleportToStart,
     ToggleDriftMode, LowriderGame, Beep, LowriderGameEnd, ButtonPhone, ButtonSetting, Chat, Map, PlayerBoard)

class MainPanel : public BasePanel {  // while driving
  CLASS(MainPanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonPause, ButtonRepair, ButtonPhone, ButtonPlayerBoard, ButtonSetting, ButtonMap;
  engine::Ref<UI::VehicleConditionPanel> VehicleConditionPanel;
  engine::Ref<BasePanel> RadarPanel;
  using BasePanel::Open;
  // An override of Open() alone would hide the base's other overloads of that name; the using line
  // above keeps them callable on a MainPanel.
  BasePanel& Open() override;
  void Close() override;
  void OpenMap();  // by a tap on the radar
};

namespace Pause {
class PausePanel : public BasePanel {
  CLASS(PausePanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonUnpause, ButtonChangeCar, ButtonHowToPlay, ButtonGarage, ButtonSettings,
      ButtonTeleportToStart;
  void Unpause();  // for the Escape key
};
}  // namespace Pause

// A little game in which the car hops. A level that has it, has a component like this.
class ILowriderGame {
 public:
  virtual ~ILowriderGame() = default;
  virtual bool IsPlaying() const = 0;
  virtual void StartGame() = 0;
  virtual void EndGame() = 0;
};

class UiManager : public engine::Component, public IInitializable, public Kiv::ILevelHud {
  CLASS(UiManager, engine::Component)
 public:
  // The field has the name of its type, so the type is written with UI:: in front. Inside this
  // class a plain MainPanel means the field.
  engine::Ref<UI::MainPanel> MainPanel;
  engine::Ref<UI::VehicleLightPanel> VehicleLightPanel;
  // Pause is also a method of this class, but a name before :: is looked up among namespaces and
  // types only, so this still finds the namespace.
  engine::Ref<Pause::PausePanel> PausePanel;
  engine::Ref<UI::SelectVehiclePanel> SelectVehiclePanel;
  engine::Ref<UI::UiControllerInput> UiControllerInput;
  engine::Ref<Kelto::InteractionSystem::InteractionView> InteractionView;
  engine::Ref<BasePanel> MinimapPanel, MarkerPanel, HowToPlayPanel, QuestHUDInfo, GamePhone, PlayerRoomBoard;
  engine::Ref<engine::ui::Button> MinimapExit;
  engine::Ref<Kiv::MobileUI> InputMobilePanel;
  engine::Ref<GameSettings::SettingPanel> SettingPanel;
  SceneMode CurrentMode = SceneMode::Single;

  void Initialize() override;
  // True from the start, so it doesn't tell whether Initialize has run.
  bool IsInitialized() const override { return true; }
  void Click(ButtonKey key);  // throws std::out_of_range for a key without a command
  void ClickBack();
  void OnSettingsButtonPressed();
  bool CanOpenChat() const;

  void SetMobileInputUi(Kiv::MobileUI* mobileUI) override;
  // Goes through Click, as the drift button of the light panel does, so both callers get the same
  // handling.
  void ToggleDriftMode() override { Click(ButtonKey::ToggleDriftMode); }
  void PlayBeep() override;
  void OpenInputUi();
  void CloseInputUi();
  void OpenMainPanel() { OpenDrivingPanels(); }
  void CLoseMainPanel() { CloseDrivingPanels(); }
  void Show();
  void Hide();
  void EnableInteractionViewAndQuestHUD(bool enabled);
  // Searches the world anew at each call and keeps no result, so there is no stored pointer to
  // renew.
  static ILowriderGame* Lowrider() { return engine::world.FindFirst<ILowriderGame>(); }
  static bool IsLowriderPlaying();

 private:
  using LevelManager = VehicleManagment::LevelManager;
  void OnDestroy() override;
  void InitPanels();
  engine::Task<void> ClosePausePanelNextFrame();
  void HoldDriverWhileOpen();
  void BindButtons();
  void CloseCurrentPanel();
  void ShowDashboard(bool shown);
  void OpenDrivingPanels();
  void CloseDrivingPanels();
  void Resume();
  void Pause();
  void LeavePause();
  void OpenVehicleSelection();
  void BackToCar();  // ends the choice of a car, and the lowrider game

  void Repair();
  void TeleportToStart();
  void TryToggleDriftMode();
  void TogglePhone();
  void ToggleLowrider();

  engine::Ref<BasePanel> m_CurrentPanel;
  engine::Ref<LevelManager> m_LevelManager;
  engine::Ref<Kiv::CarStateUI> m_Dashboard;
  bool m_IsFromRussia = false, m_EnabledPlayerBoard = false, m_IsMobile = false;
};

}  // namespace Drav::Gameplay::UI
