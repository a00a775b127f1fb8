/*
 * Fills the panels of the garage and keeps them in step with the car on the stand, the player's
 * name and the remote settings. Managers are looked up through EntryPoint at the moment of use and
 * may be absent; a panel then does nothing or hides its plate. Panels that show the current car do
 * so once when created and again at OnChangeVehicle. Those that cover part of the view tell the
 * RatateGarage camera when they open and close.
 */
#include "garage/garage_panels.h"

#include "app/entry_point.h"
#include "data/constants.h"
#include "data/player_data.h"
#include "engine/platform/application.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/game_events.h"
#include "foundation/ui/loading_resources_panel.h"
#include "foundation/utility.h"
#include "garage/button_ad_money.h"
#include "garage/button_start_buy.h"
#include "garage/garage_events.h"
#include "garage/ratate_garage.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "platform/bridge/remote_config.h"
#include "platform/statwell.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Garage::UI {

using VehicleManagment::Vehicle;
using VehicleManagment::VehicleManager;

DESCRIBE_AS(MainPanel, "GarageMainPanel") {
  FIELDS(ButtonPlay, ButtonStartBuy, ButtonNextVehicle, ButtonPreviousVehicle, ButtonVehicle, Currencies, m_VehicleName,
         m_VehicleNumber);
  FIELD(ButtonClan).Optional();
  FIELD(ButtonTuning).Optional();
  FIELD(ButtonDailyReward).Optional();
  FIELD(ButtonShop).Optional();
  FIELD(ButtonUpgrade).Optional();
  FIELD(ButtonRewardPrize).Optional();
  FIELD(ButtonQuests).Optional();
  FIELD(ButtonCascadeOffer).Optional();
  FIELD(ButtonTournaments).Optional();
  FIELD(ButtonAchievements).Optional();
  FIELD(ButtonFreeMoney).Optional();
  FIELD(DailyRewardNotification).Optional();
}
DESCRIBE(CommunityPanel) { FIELDS(m_ButtonTelegram, m_ButtonDiscord); }
DESCRIBE(HeaderPanel) {
  FIELDS(ButtonSettings, Home, m_Player);
  FIELD(ButtonPrize).Optional();
  FIELD(ButtonTelegram).Optional();
  FIELD(ButtonLeaderboard).Optional();
  FIELD(ButtonPremium).Optional();
  FIELD(CommunityPanel).Optional();
}
DESCRIBE(NavigationPanel) { METHOD(Back); }
DESCRIBE(ChoicePanel) { FIELDS(Content); }
DESCRIBE_AS(ModePanel, "GarageModePanel") {}
DESCRIBE_AS(LevelsPanel, "GarageLevelsPanel") {}
DESCRIBE(TitlePanel) { FIELDS(TitleText); }
DESCRIBE(TrafficPolicePlate) { FIELDS(m_Text); }
DESCRIBE(VehiclePlatesPanel) { FIELDS(m_TrafficPolicePlate); }
DESCRIBE(StorePanel) {
  FIELDS(Content, m_ButtonClose);
  // Without an animator the close button closes the panel at once.
  FIELD(m_AnimatorClose).Optional();
}
DESCRIBE(VehicleSelectionPanel) {
  FIELDS(ButtonClose, ButtonUse, ButtonCollectible, Categories, Content, TextDescCategory, TextAmountCar, m_TextName,
         m_TextKind, m_TextRest);
  FIELDS(m_Speed, m_Grip, m_Strength, PanelCollectible, m_TextPanelCollectibleDesc);
}

// ---- Main panel ----

void MainPanel::OnCreate() {
  GarageEvents::OnChangeVehicle.Add(this, &MainPanel::ShowVehicle);
  auto* manager = EntryPoint::Get<VehicleManager>();
  // The event may have been sent before this panel was created, so the current car is shown once
  // by hand.
  if (manager) ShowVehicle(manager->CurrentVehicle.get());
}
// Without a car, its configuration or the manager, the old texts stay. The name comes from the
// argument but the number from the manager, whose index must therefore be up to date when the
// event is sent: index 2 of 10 cars shows 3 and 10.
void MainPanel::ShowVehicle(VehicleManagment::Vehicle* vehicle) {
  auto* manager = EntryPoint::Get<VehicleManager>();
  if (!vehicle || !vehicle->Cofiguraton || !manager) return;
  m_VehicleName->ShowTerm(vehicle->Cofiguraton->Name);
  m_VehicleNumber->ShowTerm("garage_car_of", manager->CurrentVehicleIndex + 1, manager->VehicleIds.size());
}
// Brings back the currencies that HideCurrencies may have switched off since the last opening.
BasePanel& MainPanel::Open() {
  ShowCurrencies();
  return BasePanel::Open();
}
void MainPanel::ShowCurrencies() {
  for (auto& display : Currencies)
    if (display) display->SetActive(true);
}
void MainPanel::HideCurrencies() {
  for (auto& display : Currencies)
    if (display) display->SetActive(false);
}

// ---- Header ----

void HeaderPanel::OnStart() {
  ShowPlayer();
  PlayerData::OnNickNameChanged.Add(this, [this](const std::string&) { ShowPlayer(); });
}
void HeaderPanel::ShowPlayer() { m_Player->Show(PlayerData::GetNickName(), "", true); }

void CommunityPanel::InitializeLinks() {
  using Constants::GameConstants;
  std::vector<std::string> links;
  // On failure both links keep their old values, which are blank at first, and Init then gives the
  // buttons no listener.
  if (!RemoteConfigExtensions::TryGetMultiValues(GameConstants::RC_NAME_COMMUNITY_CHANNELS_LINK, links,
                                                 GameConstants::RC_DEFAULT_COMMUNITY_CHANNELS_LINK, '|'))
    return;
  // Counts accepted links only, so the buttons stand in the order of the links without gaps:
  // Discord before Telegram gives places 0 and 1.
  int position = 0;
  for (const std::string& link : links) {
    // The link comes from outside: nothing but a web address is ever opened.
    if (!link.starts_with("https://") && !link.starts_with("http://")) continue;
    std::string platform = Utility::GetPlatformFromUrl(link);
    // Only these two have a button. If a platform is named twice, the later link wins.
    if (platform != "Discord" && platform != "Telegram") continue;
    (platform == "Discord" ? m_LinkDiscord : m_LinkTelegram) = link;
    (platform == "Discord" ? m_ButtonDiscord : m_ButtonTelegram)->Object().SetSiblingIndex(position++);
  }
}
void CommunityPanel::Init() {
  InitializeLinks();
  // Tests the links that InitializeLinks has just set, so the order matters. SetActiveMainPanel
  // shows no button whose flag is false.
  m_LinkTelegramIsValid = !engine::IsBlank(m_LinkTelegram);
  m_LinkDiscordIsValid = !engine::IsBlank(m_LinkDiscord);
  if (m_LinkTelegramIsValid)
    m_ButtonTelegram->OnClick.Add(this, [this] { engine::application.OpenLink(m_LinkTelegram); });
  if (m_LinkDiscordIsValid) m_ButtonDiscord->OnClick.Add(this, [this] { engine::application.OpenLink(m_LinkDiscord); });
}
// Until Init has run, both flags are false and both buttons are hidden whatever is asked.
void CommunityPanel::SetActiveMainPanel(bool isActive) {
  m_ButtonTelegram->Object().SetActive(isActive && m_LinkTelegramIsValid);
  m_ButtonDiscord->Object().SetActive(isActive && m_LinkDiscordIsValid);
}

// ---- Small panels ----

void NavigationPanel::Back() {
  // Going back is handled as a press of a button, so the controller decides what comes next.
  // Without a controller nothing happens.
  if (auto* controller = EntryPoint::Get<UiGarageController>()) controller->Click(ButtonKey::Back);
}

BasePanel& TitlePanel::Open(const std::string& title) {
  BasePanel::Open();
  ChangeTitle(title);
  return *this;
}
void TrafficPolicePlate::Show(const std::string& localizationKey) {
  m_Text->ShowTerm(localizationKey);
  Open();
}
void VehiclePlatesPanel::OnCreate() {
  // The plate starts closed; VehicleChanged below opens it if the first car calls for it.
  m_TrafficPolicePlate->Close();
  GarageEvents::OnChangeVehicle.Add(this, [this](Vehicle*) { VehicleChanged(); });
  VehicleChanged();
}
// Asks the manager, not the event, for the car, so it can also be called without an event.
void VehiclePlatesPanel::VehicleChanged() {
  auto* manager = EntryPoint::Get<VehicleManager>();
  Vehicle* vehicle = manager ? manager->CurrentVehicle.get() : nullptr;
  if (vehicle && !manager->GetPoliceLiveryIndexes(vehicle->Id()).empty())
    m_TrafficPolicePlate->Show("key_can_serve_in_traffic_police");
  else
    m_TrafficPolicePlate->Hide();
}
void StorePanel::OnStart() {
  m_ButtonClose->OnClick.Add(this, [this] {
    // The panel stays open while the animation plays and closes in its callback.
    if (m_AnimatorClose)
      m_AnimatorClose->Play({}, {}, [this] { Close(); });
    else
      Close();
  });
}

BasePanel& ChoicePanel::Open() {
  NavigationPanel::Open();
  // Undone in Close with a plain 0. A scene without this camera is allowed.
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->SetCovered(0, 0.34f);
  return *this;
}
void ChoicePanel::Close() {
  NavigationPanel::Close();
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->SetCovered(0);
}

// ---- The grid of cars ----

BasePanel& VehicleSelectionPanel::Open() {
  BasePanel::Open();
  StatwellSender::SendEvent("cars_tab_open");
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->SetCovered(0.47f);
  // The overlay is needed only until the cars are cached; later openings skip it.
  if (!Drav::VehicleManagment::VehicleResourceContainer::IsCachedProtoformVehicles) WaitForCars().Detach();
  return *this;
}
void VehicleSelectionPanel::Close() {
  BasePanel::Close();
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->SetCovered(0);
}
engine::Task<void> VehicleSelectionPanel::WaitForCars() {
  using Drav::UI::Common::LoadingResourcesPanel;
  // Ends the waits below when the panel closes.
  engine::CancelToken token = closeCancellationToken();
  // Hides the loading panel in its destructor, so this happens on the normal end as well as on
  // cancellation. It is made before ShowAsync, so a cancellation during that wait is covered too.
  struct Overlay {
    engine::CancelToken Token;
    ~Overlay() { LoadingResourcesPanel::Hide(Token); }
  } overlay{token};
  auto shown = LoadingResourcesPanel::ShowAsync(token);
  co_await shown;
  // Detached, so the progress runs beside the wait for the cache instead of delaying it.
  LoadingResourcesPanel::StartStagedProgress(LoadingResourcesPanel::Profile::Vehicles, token, 2000).Detach();
  co_await engine::Delay(0.1, engine::Clock::Game, token);
  co_await engine::Until([] { return Drav::VehicleManagment::VehicleResourceContainer::IsCachedProtoformVehicles; },
                         token);
}
// Returns the panel, as the other setters do, so that calls can be chained.
VehicleSelectionPanel& VehicleSelectionPanel::SetTextAmountCar(const std::string& text) {
  TextAmountCar->Show(text);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetActiveButtonUse(bool active) {
  ButtonUse->Object().SetActive(active);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextCategoryDesc(const std::string& text) {
  TextDescCategory->Show(text);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextButtonUse(const std::string& text, std::string_view face) {
  ButtonUse->SetText(text);
  ButtonUse->SetFace(face);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetActivePanelCollectible(bool active) {
  PanelCollectible->SetActive(active);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextPanelCollectibleDesc(const std::string& text) {
  m_TextPanelCollectibleDesc->Show(text);
  return *this;
}
// Adds to the listeners already there. To replace one, call RemoveAllListenersButtonUse first, or
// a click runs both.
VehicleSelectionPanel& VehicleSelectionPanel::AddListenerButtonUse(std::function<void()> onClick) {
  ButtonUse->OnClick.Add(this, std::move(onClick));
  return *this;
}
// Clears the listeners of other owners too, not just those added through this panel.
VehicleSelectionPanel& VehicleSelectionPanel::RemoveAllListenersButtonUse() {
  ButtonUse->OnClick.Clear();
  return *this;
}
// The texts change at once; the three bars move to their values over 0.3 seconds.
void VehicleSelectionPanel::ShowVehicle(const std::string& name, const std::string& kind, float speed, float grip,
                                        float strength) {
  constexpr float seconds = 0.3f;
  m_TextName->Show(name);
  m_TextKind->Show(kind);
  m_Speed->Set(speed, seconds);
  m_Grip->Set(grip, seconds);
  m_Strength->Set(strength, seconds);
}

}  // namespace Drav::Garage::UI
