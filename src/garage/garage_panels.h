/*
 * Declares the panels of the garage, which build on BasePanel and get their content from outside
 * or from events. Other code uses the public buttons and lists directly, while the texts stay
 * private behind methods. Open and Close are overridden where a panel has more to do than appear,
 * such as telling the camera what is covered. NavigationPanel adds a way back that goes through
 * the garage controller.
 */
#pragma once
// What the garage shows: its main panel and header, the choice of a mode and a level, and small plates.
#include <string>
#include <vector>

#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Garage::UI {

using Drav::UI::BasePanel;
class ButtonAdMoney;
class ButtonStartBuy;

class MainPanel : public BasePanel {
  CLASS(MainPanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonPlay, ButtonClan, ButtonNextVehicle, ButtonPreviousVehicle, ButtonTuning,
      ButtonVehicle, ButtonDailyReward, ButtonShop, ButtonUpgrade, ButtonRewardPrize, ButtonQuests, ButtonCascadeOffer,
      ButtonTournaments, ButtonAchievements;
  engine::Ref<ButtonAdMoney> ButtonFreeMoney;
  // The member has the name of its type, so the type is written with its namespace.
  engine::Ref<UI::ButtonStartBuy> ButtonStartBuy;
  // DailyRewardManager switches it on while a reward can be claimed.
  engine::Ref<engine::SceneObject> DailyRewardNotification;
  std::vector<engine::Ref<engine::SceneObject>> Currencies;

  using BasePanel::Open;
  // An override hides the other overloads of Open, so the using line above brings them back.
  BasePanel& Open() override;
  void ShowCurrencies();
  // Lasts until ShowCurrencies or the next Open.
  void HideCurrencies();

 protected:
  void OnCreate() override;

 private:
  void ShowVehicle(VehicleManagment::Vehicle* vehicle);
  engine::Ref<engine::ui::Text> m_VehicleName, m_VehicleNumber;
};

// Links that the remote settings name, to places where players meet.
class CommunityPanel : public BasePanel {
  CLASS(CommunityPanel, BasePanel)
 public:
  // Calls InitializeLinks itself, and must run before SetActiveMainPanel can show a button.
  void Init();
  void InitializeLinks();
  void SetActiveMainPanel(bool isActive);

 private:
  engine::Ref<engine::ui::Button> m_ButtonTelegram, m_ButtonDiscord;
  std::string m_LinkTelegram, m_LinkDiscord;
  // Set in Init for links that aren't blank; they decide whether a button can be shown.
  bool m_LinkTelegramIsValid = false, m_LinkDiscordIsValid = false;
};

class HeaderPanel : public BasePanel {
  CLASS(HeaderPanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonSettings, ButtonPrize, ButtonTelegram, ButtonLeaderboard;
  engine::Ref<engine::SceneObject> ButtonPremium, Home;  // Home: what is only seen on the main panel
  engine::Ref<UI::CommunityPanel> CommunityPanel;

 protected:
  void OnStart() override;

 private:
  void ShowPlayer();
  engine::Ref<engine::ui::NamePlate> m_Player;
};

class NavigationPanel : public BasePanel {  // one that the player goes back from
  CLASS(NavigationPanel, BasePanel)
 public:
  // Passes a press of ButtonKey::Back to the garage controller instead of closing the panel
  // itself.
  void Back();
};
class ChoicePanel : public NavigationPanel {  // cards below the car
  CLASS(ChoicePanel, NavigationPanel)
 public:
  // This and Close also tell the camera about the space that the cards take.
  BasePanel& Open() override;
  void Close() override;
  engine::Ref<engine::SceneObject> Content;
};
class ModePanel : public ChoicePanel {
  CLASS(ModePanel, ChoicePanel)
};
class LevelsPanel : public ChoicePanel {
  CLASS(LevelsPanel, ChoicePanel)
};

class TitlePanel : public BasePanel {
  CLASS(TitlePanel, BasePanel)
 public:
  using BasePanel::Open;
  // Opens first and then sets the title. For a panel that is already open, ChangeTitle is enough.
  BasePanel& Open(const std::string& title);
  void ChangeTitle(const std::string& text) { TitleText->Show(text); }

 private:
  engine::Ref<engine::ui::Text> TitleText;
};

class TrafficPolicePlate : public BasePanel {
  CLASS(TrafficPolicePlate, BasePanel)
 public:
  void Show(const std::string& localizationKey);
  void Hide() { Close(); }

 private:
  engine::Ref<engine::ui::Text> m_Text;
};
// Tells that the car on the stand may serve in the police.
class VehiclePlatesPanel : public BasePanel {
  CLASS(VehiclePlatesPanel, BasePanel)
 public:
  // Looks at the manager's current car. Runs on OnChangeVehicle and once on creation.
  void VehicleChanged();

 protected:
  void OnCreate() override;

 private:
  engine::Ref<TrafficPolicePlate> m_TrafficPolicePlate;
};

class StorePanel : public BasePanel {  // closes with an animation
  CLASS(StorePanel, BasePanel)
 public:
  engine::Ref<engine::SceneObject> Content;

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Button> m_ButtonClose;
  // May be null; the panel then closes without an animation.
  engine::Ref<Drav::UI::UiAnimator> m_AnimatorClose;
};

// The grid of cars. VehicleSelectionManager fills it.
class VehicleSelectionPanel : public NavigationPanel {
  CLASS(VehicleSelectionPanel, NavigationPanel)
 public:
  engine::Ref<engine::ui::Button> ButtonClose, ButtonUse, ButtonCollectible;
  engine::Ref<engine::ui::Tabs> Categories;  // instead of arrows: all categories are seen
  engine::Ref<engine::ui::List> Content;

  using BasePanel::Open;
  BasePanel& Open() override;
  // Also ends WaitForCars, whose token is tied to closing, and tells the camera that nothing is
  // covered any more.
  void Close() override;
  VehicleSelectionPanel& SetTextCategoryDesc(const std::string& text);
  VehicleSelectionPanel& SetTextAmountCar(const std::string& text);
  VehicleSelectionPanel& SetActiveButtonUse(bool active);
  // The face names a look of the button, like "main" and "other" on the collect button of the
  // daily reward.
  VehicleSelectionPanel& SetTextButtonUse(const std::string& text, std::string_view face);
  VehicleSelectionPanel& SetActivePanelCollectible(bool active);
  VehicleSelectionPanel& SetTextPanelCollectibleDesc(const std::string& text);
  // When the action of the button changes, RemoveAllListenersButtonUse comes first.
  VehicleSelectionPanel& AddListenerButtonUse(std::function<void()> onClick);
  VehicleSelectionPanel& RemoveAllListenersButtonUse();
  void ShowVehicle(const std::string& name, const std::string& kind, float speed, float grip, float strength);
  void ShowRest(const std::string& text) { m_TextRest->Show(text); }

 private:
  // Shows the loading panel until the cars are cached; started by Open.
  engine::Task<void> WaitForCars();
  engine::Ref<engine::ui::Text> TextDescCategory, TextAmountCar, m_TextPanelCollectibleDesc, m_TextName, m_TextKind,
      m_TextRest;
  engine::Ref<engine::ui::Progress> m_Speed, m_Grip, m_Strength;
  engine::Ref<engine::SceneObject> PanelCollectible;
};

}  // namespace Drav::Garage::UI
