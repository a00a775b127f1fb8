// Subsystems only know those below them. What a lower one needs of a higher one, it asks through functions, and this is
// where they are connected.
#include "app/data_transfer.h"
#include "app/loader.h"
#include "app/panels/settings_panel.h"
#include "app/portal/game_sdk.h"
#include "app/portal/portal_features.h"
#include "app/services.h"
#include "app/session.h"
#include "app/settings.h"
#include "app/time_manager.h"
#include "client/client.h"
#include "data/constants.h"
#include "data/game_data.h"
#include "data/local_user_identity.h"
#include "data/network_save_system.h"
#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "foundation/game_settings.h"
#include "foundation/ui/boot_panels.h"
#include "foundation/ui/information_panel.h"
#include "foundation/ui/interface_sounds.h"
#include "foundation/ui/text_settings.h"
#include "foundation/ui/toast.h"
#include "foundation/ui/window_groups.h"
#include "garage/garage_events.h"
#include "garage/offers/offers.h"
#include "garage/ui_garage_controller.h"
#include "platform/ads_manager.h"
#include "platform/bridge/device.h"
#include "platform/game_control.h"
#include "platform/statwell.h"

namespace Drav {

static engine::Task<void> ShowInterstitial(std::string placement) {
  AdsManager* ads = AdsManager::Instance();
  if (!ads) co_return;
  engine::Completion<void> closed;
  auto close = [closed] { closed.Set(); };
  ads->Interstitial.Show(placement, close, close);
  co_await closed.Get();
}

static void ConnectPlatform() {
  services.IsPlatformReady = [] { return XPlatform::IsInitialized(); };
  services.InitializePlatform = [] { GameSDK::InitializePlatform(); };
  services.AuthorizeUser = [] { return GameSDK::AuthorizeUser(); };
  services.IsAuthorized = [] { return GameSDK::IsAuthorized; };
  services.PlatformLanguage = [] { return XPlatform::GetLanguage(); };
  services.InitializeRateUs = [] { YandexRateUs::Initialize(); };
  services.MarkGameReady = [] { GameReadyAPI::Ready(); };
  services.MarkGameplayStart = [] { GameReadyAPI::GameplayStart(); };
  services.MarkGameplayStop = [] { GameReadyAPI::GameplayStop(); };
  services.ShowInterstitial = ShowInterstitial;
  services.InitializeIdentity = [] { return Network::Client::Data::LocalUserIdentity::InitializeAsync(); };
  Network::Client::Data::LocalUserIdentity::PortalUserId = [] {
    return GameSDK::CurrentUser ? std::optional(GameSDK::CurrentUser->UniqueID) : std::nullopt;
  };
  PlayerData::PortalNickName = [] {
    return GameSDK::IsAuthorized && GameSDK::CurrentUser ? GameSDK::CurrentUser->Name : std::string();
  };

  GameControl::IsTimePaused = [] { return TimeManager::IsPaused(); };
  GameControl::SetTimePaused = [](bool pause) { pause ? TimeManager::Pause() : TimeManager::Unpause(); };
  GameControl::InGameplay = [] { return Session::Instance().InGameplay(); };
  GameControl::SetGameplay = [](bool gameplay) { gameplay ? Session::GameplayStart() : Session::GameplayStop(); };
  GameControl::RestoreSettings = [] { GameSettings::Settings::RestoreSettingsFromSave(); };
  GameControl::CurrentMode = [] { return DataTransfer::CurrentMode(); };
}

// The dialog drops what comes while it is open, but these messages wait for their answers.
static engine::Task<void> ShowInformationInTurn(std::string text, UI::InformationHandler::Button button) {
  while (UI::InformationHandler::IsShown()) co_await engine::NextFrame();
  UI::InformationHandler::ShowInformation(text, {button});
}

static void ConnectInterface() {
  services.ShowInformation = [](std::string text, std::string button, std::function<void()> onPressed) {
    ShowInformationInTurn(std::move(text), {std::move(button), std::move(onPressed)}).Detach();
  };
  services.ShowToast = [](std::string text, float seconds) { Toast::Show(text, seconds); };
  services.RemoveBootScreen = [] {
    if (auto* screen = Boot::UI::UIManager::Instance()) engine::world.Destroy(&screen->Object());
  };
  Boot::UI::LoadingPanel::NextTip = SceneManagment::LoadingTip::GetNextTip;
  services.CommunityLink = UI::TelegramUrl::GetUrl;
  services.PrepareTexts = [] {
    using Names = Constants::GameConstants;
    const auto& gradients = Names::RESOURCES_NAME_Glyk_GRADIENTS;
    return AddressableTextSettings::ResolveTextSettings(Names::RESOURCES_NAME_Glyk_SETTINGS,
                                                        Names::RESOURCES_NAME_Glyk_DEFAULT_FONT,
                                                        {std::begin(gradients), std::end(gradients)});
  };
  Kelto::WindowSystem::ButtonDisplayWindow::SendEvent = [](const std::string& name) {
    StatwellSender::SendEvent(name);
  };
  Events::GameEvents::OnAudioVolumeChanged.Add([](float volume, AudioChannel channel) {
    if (channel == AudioChannel::Default) InterfaceSounds::SetVolume(volume);
  });
}

static void ConnectGarage() {
  services.UserVehicleInitialized = &GarageEvents::OnUserVehicleInitialized;
  services.OpenShop = [] {
    if (auto* garage = EntryPoint::Get<Garage::UI::UiGarageController>()) garage->Click(Garage::UI::ButtonKey::Shop);
  };
  services.ShowReward = [](int money, int crystals) {
    UniversalReward::ShowAddMoney(money);
    UniversalReward::ShowAddCrystals(crystals);
  };
  Garage::UI::UiGarageController::OpenSettings = GameSettings::SettingPanelAccess::OpenPanel;
}

void ConnectServices() {
  ConnectPlatform();
  ConnectNetwork();
  ConnectInterface();
  ConnectGarage();
  ConnectLevel();
  ConnectEconomy();
  ConnectSocial();
  ConnectQuests();
  Data::GameData::IsDraft = Kiv::GameSettings::IsDraft();
  Data::GameData::OnStoreChosen.Add([] { GameSettings::Settings::RestoreSettingsFromSave(); });
  Network::Client::Data::NetworkSaveSystem::OnOvertaken.Add([](bool mustRestart) {
    const std::string& text = engine::Translate("key_saves_changed_elsewhere");
    auto restart = [] { engine::content.LoadScene("scenes/boot"); };
    if (mustRestart)
      services.ShowInformation(text, engine::Translate("key_ok"), restart);
    else
      services.ShowToast(text, 5);
  });
}

}  // namespace Drav
