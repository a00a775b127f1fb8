/*
 * Fills the services table with the functions the running game uses, so that callers reach
 * platform, network and dialogs through one place. Short calls are passed straight on, while
 * advertisements, pings, the server time and waiting messages need tasks of their own.
 * FetchServerTime also remembers the server's version, which IsOutdated later compares with the
 * game's own.
 */
#include "app/services.h"

#include "app/portal/game_ready.h"
#include "app/portal/game_sdk.h"
#include "app/portal/rate_us.h"
#include "app/time_manager.h"
#include "data/local_user_identity.h"
#include "engine/net/http_client.h"
#include "engine/platform/host.h"
#include "foundation/ui/boot_panels.h"
#include "foundation/ui/information_panel.h"
#include "foundation/ui/text_settings.h"
#include "foundation/ui/toast.h"
#include "net/rooms/client/networker.h"
#include "net/service/service_server_client.h"
#include "net/service/version.h"
#include "platform/ads_manager.h"
#include "platform/bridge/device.h"
#include "records/content_addresses.h"

namespace Drav {

static engine::Task<void> PlayInterstitial(std::string placement) {
  AdsManager* ads = AdsManager::Instance();
  if (!ads) co_return;
  // Both callbacks set this completion, so the wait ends whichever of them is called. They hold
  // copies, which must share their state with the one awaited below.
  engine::Completion<void> closed;
  auto close = [closed] { closed.Set(); };
  ads->Interstitial.Show(placement, close, close);
  co_await closed.Get();
}

// Tells whether the address answered within the timeout. Running out of time doesn't cancel the
// request: with a timeout of 5, an answer after 7 seconds comes when the result has long been
// false.
static engine::Task<bool> PingServer(std::string url, int timeout) {
  engine::Completion<void> ended;
  auto answered = std::make_shared<bool>(false);
  // May run on after PingServer has returned, so it takes all it needs as parameters, which a
  // coroutine copies into its own frame. Captures would die with the lambda.
  auto ask = [](std::string url, engine::Completion<void> ended, std::shared_ptr<bool> answered) -> engine::Task<void> {
    engine::HttpAnswer answer = co_await engine::Fetch({.Url = url});
    *answered = answer.Result == engine::HttpResult::Success;
    if (!*answered) engine::LogError("The service at {} can't be used: {}", url, answer.Error);
    ended.Set();
  };
  ask(std::move(url), ended, answered).Detach();
  bool inTime = co_await engine::FinishedWithin(ended.Get(), timeout, engine::Clock::Real);
  // Both are needed: a request that fails quickly ends in time but leaves the answer false.
  co_return inTime && *answered;
}

static int64_t s_ServerVersion = 0;

static engine::Task<std::optional<int64_t>> FetchServerTime() {
  using ServiceServer::ServiceServerClient;
  using TimeManagment::ServerTimeResponse;
  auto time = co_await ServiceServerClient::GetEncryptAsync<ServerTimeResponse>(TimeManagment::SERVER_TIME_ENDPOINT);
  // A failed request keeps the version learned before.
  if (time) s_ServerVersion = time->Version;
  co_return time ? std::optional(time->Timestamp) : std::nullopt;
}

// The dialog drops messages that come while it is open. These wait for their turn, because the game needs the answers.
static engine::Task<void> ShowInformationInTurn(std::string text, UI::InformationHandler::Button button) {
  while (UI::InformationHandler::IsShown()) co_await engine::NextFrame();
  // Nothing suspends between the last check and this call, so no other waiting message can slip
  // in.
  UI::InformationHandler::ShowInformation(text, {button});
}

// Runs for the global services object during static initialization, so it only stores functions
// and calls none of them.
AppServices::AppServices() {
  IsPlatformReady = [] { return XPlatform::IsInitialized(); };
  InitializePlatform = [] { GameSDK::InitializePlatform(); };
  AuthorizeUser = [] { return GameSDK::AuthorizeUser(); };
  IsAuthorized = [] { return GameSDK::IsAuthorized; };
  PlatformLanguage = [] { return XPlatform::GetLanguage(); };
  InitializeRateUs = [] { YandexRateUs::Initialize(); };
  MarkGameReady = [] { GameReadyAPI::Ready(); };
  MarkGameplayStart = [] { GameReadyAPI::GameplayStart(); };
  MarkGameplayStop = [] { GameReadyAPI::GameplayStop(); };
  ShowInterstitial = PlayInterstitial;
  InitializeIdentity = [] { return Network::Client::Data::LocalUserIdentity::InitializeAsync(); };
  Ping = PingServer;
  AskServerTime = FetchServerTime;
  IsNetworkConnected = [] { return Multiplayer::Bootstrap::Networker::Instance().IsConnected(); };
  // The server's version is 0 until its first answer, so a server at 12 shows a game at 11 to be
  // outdated only after that. A game whose own version is 0 skips this comparison.
  IsOutdated = [] { return engine::HasNewerPage() || (Version() > 0 && s_ServerVersion > Version()); };
  ShowInformation = [](std::string text, std::string button, std::function<void()> onPressed) {
    ShowInformationInTurn(std::move(text),
                          {std::move(button), std::move(onPressed), GameConstants::INFORMATION_PANEL_COLOR_BUTTON_TEXT,
                           GameConstants::INFORMATION_PANEL_COLOR_BUTTON_BACKGROUND})
        .Detach();
  };
  ShowToast = [](std::string text, float seconds) { Toast::Show(text, seconds); };
  RemoveBootScreen = [] {
    // Does nothing when there is no boot screen any more.
    if (auto* screen = Boot::UI::UIManager::Instance()) engine::world.Destroy(&screen->Object());
  };
  PrepareTexts = [] {
    namespace Names = GameConstants;
    const auto& gradients = Names::RESOURCES_NAME_Glyk_GRADIENTS;
    return AddressableTextSettings::ResolveTextSettings(Names::RESOURCES_NAME_Glyk_SETTINGS,
                                                        Names::RESOURCES_NAME_Glyk_DEFAULT_FONT,
                                                        {std::begin(gradients), std::end(gradients)});
  };
}

}  // namespace Drav
