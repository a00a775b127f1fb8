#pragma once
// The root of the garage's interface: most buttons go through Click, and Back leads the way out again.
#include <functional>

#include "app/entry_point.h"
#include "foundation/ui/base_panel.h"
#include "garage/choice_panels.h"
#include "garage/header_panels.h"
#include "garage/main_panel.h"
#include "garage/vehicle_selection_panel.h"

namespace Drav::Garage {
class RewardManager;
}

namespace Drav::Garage::UI {

enum class ButtonKey : uint8_t {
  Play,
  NextVehicle,
  PreviousVehicle,
  Tuning,
  FreeMoney,
  Back,
  Leaderboard,
  Levels,
  Multiplayer,
  DailyReward,
  Shop,
  CommunityChannel,
  Settings,
  Upgrade,
  Telegram,
  Label,
  Quests,
  Vehicle,
  RewardPrize,
};
ENUM(ButtonKey, Play, NextVehicle, PreviousVehicle, Tuning, FreeMoney, Back, Leaderboard, Levels, Multiplayer,
     DailyReward, Shop, CommunityChannel, Settings, Upgrade, Telegram, Label, Quests, Vehicle, RewardPrize)

// The garage calls the tuning shop and the lobby through these interfaces, because both build on the garage.
class IGarageTuning {
 public:
  virtual ~IGarageTuning() = default;
  virtual void StartTuning() = 0;
  // The player came in by the garage's door in the town, and goes back there. His room may go on meanwhile.
  virtual bool IsCarRepairShop() const = 0;
  virtual bool IsCarRepairShopFromMultiplayer() const = 0;
  virtual bool IsTypeSelected() const = 0;
  virtual void BackButtonActionToMenu() = 0;
  virtual void BackButtonAction() = 0;
};
class IGarageLobby {
 public:
  virtual ~IGarageLobby() = default;
  virtual void OpenRooms() = 0;
  virtual void CloseAll() = 0;
  virtual bool IsRoomListOpen() const = 0;
  // The player may have left a room only for a visit to the garage.
  virtual bool IsRoomInBackground() const = 0;
  virtual void ReturnAndLoadCurrentRoom() = 0;
};

// A panel whose button is only there for those who get the offer.
class IGarageOffer {
 public:
  virtual ~IGarageOffer() = default;
  virtual void Initialize(RewardManager& manager) = 0;
  virtual bool IsOffered() const = 0;
};

class UiGarageController : public engine::Component, public IInitializable {
  CLASS(UiGarageController, engine::Component)
 public:
  using BasePanel = Drav::UI::BasePanel;
  engine::Ref<HeaderPanel> PanelHeader;
  engine::Ref<MainPanel> PanelMain;
  engine::Ref<ModePanel> PanelMode;
  engine::Ref<LevelsPanel> PanelLevels;
  engine::Ref<VehicleSelectionPanel> VehicleSelectionPanel;
  engine::Ref<BasePanel> PanelTuning, PanelDailyReward, TelegramPanel, LabelPanel, QuestsPanel, ShopMainPanel,
      ShopPopupPanel, PrizePanel, CascadeOfferPanel, TournamentsPanel, AchievementsPanel, ClanPanel,
      PrivilegeIAPBonusPopup, PremiumControllerUI, WheelOfFortune, NumberPlateTuningUI, NumberPlateCaseUI,
      TournamentClanPanel;
  engine::Ref<BasePanel> CurrentPanel;  // the one that navigation opened; none on the main panel
  bool PanelIsInited = false;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void Click(ButtonKey key);  // what needs the car waits until it stands on its place
  void Back();
  void OverrideBackButton(std::function<void()> action);  // for the next Back
  void OpenDefaultPanels();
  static bool IsRoomInBackground();  // the player is only here for a visit, and his room goes on
  void UpdateHeader();               // most of it is only there with the main panel
  bool OpenedOnlyMainPanel() const;
  bool CanOpenChat() const { return !ClanPanel || !ClanPanel->IsOpen(); }

 private:
  void CloseOtherPanels();
  void InitButtons();
  void Do(ButtonKey key);
  void PressStart();
  void Go(BasePanel* panel);  // closes the current panel and opens this one, if any
  void ReturnToMain();
  void BackFromTuning();
  void ReturnToLevel();
  std::vector<engine::Ref<BasePanel>> OtherPanels() const;

  bool m_IsOverrideBackButton = false;
  std::function<void()> m_OverrideBackButtonAction;
};

}  // namespace Drav::Garage::UI
