/*
 * Changes scenes behind a loading screen. The public calls set the mode in DataTransfer and pass a
 * Request to Start, which runs LoadOrReturn with a new token. LoadSceneAsync then goes through the
 * steps: cover the view, show an advertisement if asked, wait for shared content, load the scene,
 * wait for the player's car and uncover. Failures end in Fail. While m_IsLoading is set, further
 * LoadScene calls are refused; LoadGarage starts regardless.
 */
#include "app/loader.h"

#include <algorithm>

#include "app/content_manager.h"
#include "app/data_transfer.h"
#include "app/services.h"
#include "app/session.h"
#include "engine/core/random.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/game_events.h"
#include "net/rooms/client/networker.h"
#include "records/content_addresses.h"

namespace Drav::SceneManagment {

using engine::Clock;
using engine::Translate;
using Events::GameEvents;

const char* const Loader::GarageAddress = GameConstants::RESOURCES_NAME_SCENE_GARAGE;

DESCRIBE(LoaderSettings) { FIELDS(MinTimeToLoadScene, TipsLocalizationKeys); }
DESCRIBE(Loader) {}

constexpr double LongestSpawn = 60;  // seconds, for a level that neither brings the car nor says that it failed

// Looks the settings up at each call, so the defaults serve only while the content has none. The
// default object is never deleted, which keeps the returned reference valid.
const LoaderSettings& LoaderSettings::Current() {
  static const auto* usual = new LoaderSettings;
  auto* settings = engine::content.Has(GameConstants::RESOURCES_NAME_LOADER_SETTINGS)
                       ? engine::content.Find<LoaderSettings>(GameConstants::RESOURCES_NAME_LOADER_SETTINGS)
                       : nullptr;
  return settings ? *settings : *usual;
}
std::vector<std::string> LoaderSettings::GetShuffledTips() const {
  std::vector<std::string> tips(TipsLocalizationKeys.begin(), TipsLocalizationKeys.end());
  engine::random.Shuffle(tips);
  return tips;
}

void LoadingTip::RebuildTips() {
  m_RebuildedTips = LoaderSettings::Current().GetShuffledTips();
  m_CurrentTipIndex = 0;
}
// Shows each key once per round, then shuffles again. With two keys, the second call raises the
// index to 2 and so begins a new round. The keys are translated only when shown. Without any keys
// the tip is empty.
std::string LoadingTip::GetNextTip() {
  if (m_RebuildedTips.empty()) RebuildTips();
  if (m_RebuildedTips.empty()) return {};
  std::string tip = Translate(m_RebuildedTips[m_CurrentTipIndex]);
  if (++m_CurrentTipIndex >= m_RebuildedTips.size()) RebuildTips();
  return tip;
}

namespace {

// Holds the running operation for both ways of naming a scene; the derived classes only decide how
// it begins. Before LoadAsync the operation is empty, which is why IsFailed checks that it is
// valid.
class SceneLoadable : public ILoadable {
 public:
  explicit SceneLoadable(bool isGameplay) : m_IsGameplay(isGameplay) {}
  float Progress() const override { return m_Operation.Progress(); }
  // True on success only. Whoever waits for the end must ask IsFailed too, or a failed load would
  // keep them waiting.
  bool IsDone() const override { return m_Operation.Status() == engine::LoadStatus::Succeeded; }
  bool IsFailed() const override { return m_Operation.Valid() && m_Operation.Status() == engine::LoadStatus::Failed; }
  bool IsGameplay() const override { return m_IsGameplay; }
  engine::Task<void> LoadAsync() override {
    m_Operation = Begin();
    co_await m_Operation.Wait();
  }

 private:
  virtual engine::Loading Begin() const = 0;
  bool m_IsGameplay;
  engine::Loading m_Operation;
};

class SceneBuildIndexLoadable final : public SceneLoadable {
 public:
  SceneBuildIndexLoadable(int buildIndex, bool isGameplay) : SceneLoadable(isGameplay), m_BuildIndex(buildIndex) {}

 private:
  engine::Loading Begin() const override { return engine::content.LoadScene(m_BuildIndex); }
  int m_BuildIndex;
};

class SceneAddressableLoadable final : public SceneLoadable {
 public:
  SceneAddressableLoadable(std::string address, bool isGameplay)
      : SceneLoadable(isGameplay), m_Address(std::move(address)) {}

 private:
  engine::Loading Begin() const override { return engine::content.LoadScene(m_Address); }
  std::string m_Address;
};

bool IsLabelReady(const char* label) {
  // A label without a status compares unequal to Succeeded, so one that nobody asked for counts as
  // not ready.
  return ContentManager::GetLabelLoadStatus(label) == engine::LoadStatus::Succeeded;
}

}  // namespace

bool WaitContentDependency::IsDone() const {
  return IsLabelReady(GameConstants::RESOURCES_LABEL_BACKGROUND_LOADING) &&
         IsLabelReady(GameConstants::RESOURCES_LABEL_TUNING);
}
// Asked once the content is there, since the connection may have dropped in the meantime. Other
// modes go on without one.
bool WaitContentDependency::ShouldContinue() const {
  return DataTransfer::CurrentMode() != SceneMode::Multiplayer || services.IsNetworkConnected();
}

void Loader::OnCreate() {
  if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
}

// Index 0 is accepted. Callers ask before they change the mode, so a refused request leaves
// DataTransfer as it was.
static bool CanLoadIndex(int buildIndex) {
  if (buildIndex < 0)
    engine::LogError("Loader: Build index [{}] must be greater than 0", buildIndex);
  else if (buildIndex == engine::content.ActiveSceneIndex())
    engine::LogError("Loader: Scene [{}] is already loaded", buildIndex);
  else
    return true;
  return false;
}
// The garage waits for no shared content: an empty pointer makes LoadSceneAsync skip that step.
static std::shared_ptr<IWaitable> ContentFor(SceneMode mode) {
  return mode == SceneMode::Garage ? nullptr : std::make_shared<WaitContentDependency>();
}

void Loader::LoadScene(int buildIndex, const std::string&, SceneMode mode, bool isGameplay, bool isShowAd,
                       bool fadeIn) {
  Loader& loader = Instance();
  if (loader.m_IsLoading) return engine::LogError("Loader: Scene [{}] is already loading", buildIndex);
  if (!CanLoadIndex(buildIndex)) return;
  DataTransfer::SetSceneMode(mode);
  loader.Start({std::make_shared<SceneBuildIndexLoadable>(buildIndex, isGameplay), ContentFor(mode), isShowAd, fadeIn});
}

void Loader::LoadScene(LevelData& levelData, const std::string&, SceneMode mode, bool isShowAd, bool fadeIn) {
  Loader& loader = Instance();
  if (loader.m_IsLoading) return engine::LogError("Loader: Loading is already in progress");
  std::shared_ptr<ILoadable> scene;
  if (!levelData.UseCatalogued) {
    if (!CanLoadIndex(levelData.BuildIndex)) return;
    scene = std::make_shared<SceneBuildIndexLoadable>(levelData.BuildIndex, levelData.IsGameplayScene);
  } else {
    if (engine::IsBlank(levelData.Address)) return engine::LogError("Loader: Address is empty");
    scene = std::make_shared<SceneAddressableLoadable>(levelData.Address, levelData.IsGameplayScene);
  }
  DataTransfer::SetSceneMode(mode);
  loader.Start({std::move(scene), ContentFor(mode), isShowAd, fadeIn});
}

void Loader::LoadGarage(WayToGarage way) {
  // Sets the mode to Garage and drops the chosen car and level, so whatever the garage needs from
  // them must be saved before this call.
  DataTransfer::Clear();
  Instance().Start({.Scene = std::make_shared<SceneAddressableLoadable>(GarageAddress, false),
                    .IsShowAd = way.ShowAd,
                    .FadeIn = way.FadeIn,
                    .IsGarage = true});
  if (way.LeaveChatOfRoom) services.LeaveLocalChatRoom();
}

void Loader::LoadHasErrorReturnToGarage() {
  m_IsLoading = false;
  // Closes the failed load for the listeners before the garage's own run announces a new start.
  GameEvents::InvokeLoadingEnd();
  LoadGarage({});
}
void Loader::LoadingComplete(bool isGameplay) {
  m_IsLoading = false;
  if (isGameplay)
    Session::GameplayStart();
  else
    Session::GameplayStop();
}

// A level that can't be entered leads back to the garage. If the garage itself fails to load, the player decides when
// to try again.
void Loader::Fail(const Request& request, const char* term) {
  if (!request.IsGarage) {
    LoadHasErrorReturnToGarage();
    Multiplayer::Networker::Instance().AbandonRoom();
    services.ShowToast(Translate(term), 5);
    return;
  }
  // Lets LoadScene calls through again. Nothing here hides the loading screen; the retry begins a
  // whole new run.
  m_IsLoading = false;
  services.ShowInformation(Translate(term), Translate("key_retry"), [] { LoadGarage({}); });
}

void Loader::Start(Request request) {
  m_IsLoading = true;
  LoadOrReturn(std::move(request), m_Sequence.Restart()).Detach();
}

engine::Task<void> Loader::LoadOrReturn(Request request, engine::CancelToken token) {
  bool failed = false;
  try {
    co_await LoadSceneAsync(request, token).With(token);
  } catch (const std::exception& error) {
    engine::LogError("Loader: {}", error.what());
    failed = true;
  }
  // Called after the handler has ended, because Fail may start the next run at once.
  if (failed) Fail(request, "key_content_loading_error");
}

// Creates the panel on first use and keeps it for later loads. The result is null if the content
// has no such panel, so callers must manage without a screen.
ILoadingScreen* Loader::Screen() {
  if (!m_loaderPanelInstance && engine::content.Has(ScreenAddress))
    m_loaderPanelInstance = engine::content.New(ScreenAddress, &Object());
  return m_loaderPanelInstance ? m_loaderPanelInstance->GetInChildren<ILoadingScreen>() : nullptr;
}

engine::Task<void> Loader::Cover(Request request, engine::CancelToken token) {
  std::string tip = LoadingTip::GetNextTip();
  ILoadingScreen* screen = Screen();
  if (!screen) co_return;
  engine::Completion<void> covered;
  // The callback holds its own copy of the completion, so it can still be called when this wait
  // has been given up.
  screen->Show(tip, [covered] { covered.Set(); }, !request.FadeIn);
  co_await covered.Get().With(token);
}

engine::Task<void> Loader::LoadSceneAsync(Request request, engine::CancelToken token) {
  // Taken before the cover and the advertisement, so both count towards the shortest loading time.
  // Unscaled time goes on while the game's time stands still.
  double start = engine::loop.Time.Unscaled;
  const char* withoutCar = "key_content_loading_error";
  // Must stay declared after withoutCar: locals are destroyed in reverse order, so the connection
  // goes before the variable that its handler writes to.
  engine::Connections listening;  // the host may remove the player before the level can hear of it
  listening += Multiplayer::Networker::Instance().ClientEvents.OnRemovedFromRoom.Add(
      this, [&withoutCar] { withoutCar = "key_you_have_been_kicked"; });
  co_await Cover(request, token).With(token);
  GameEvents::InvokeLoadingStart();
  if (request.IsShowAd) {
    co_await services.ShowInterstitial("load_scene").With(token);
    co_await engine::Delay(0.5, Clock::Unscaled, token);
  }

  if (request.WaitFor) {
    if (!request.WaitFor->IsDone()) {
      OnChangeProgress(request.WaitFor->Progress());
      co_await engine::Until([wait = request.WaitFor] { return wait->IsDone(); }, token);
    }
    if (!request.WaitFor->ShouldContinue()) co_return Fail(request, "key_content_initialization_error");
  }
  // The request is this coroutine's own copy, so the reference holds across all the waits below.
  ILoadable& scene = *request.Scene;
  scene.LoadAsync().Detach();
  // From 0.9 on the display jumps to full, and the true end is awaited further down. A failed load
  // may never get that far, hence the second condition.
  while (scene.Progress() < 0.9f && !scene.IsFailed()) {
    OnChangeProgress(scene.Progress());
    co_await engine::NextFrame(token);
  }
  if (!scene.IsFailed()) OnChangeProgress(1);

  double shortest = double(LoaderSettings::Current().MinTimeToLoadScene);
  // With a minimum of 3 seconds, 1.2 already spent leave 1.8 to wait, while 5 spent give -2, which
  // becomes 0. The minimum must not be negative, or the bounds of the clamp would be reversed.
  double left = std::clamp(shortest - (engine::loop.Time.Unscaled - start), 0.0, shortest);
  if (left > 0) co_await engine::Delay(left, Clock::Unscaled, token);
  co_await engine::Until([&scene] { return scene.IsDone() || scene.IsFailed(); }, token);
  if (scene.IsFailed()) co_return Fail(request, "key_content_loading_error");
  co_await engine::Delay(0.5, Clock::Unscaled, token);

  const bool multiplayer = DataTransfer::CurrentMode() == SceneMode::Multiplayer;
  auto isCutOff = [multiplayer] { return multiplayer && !services.IsNetworkConnected(); };
  const engine::Ref<IPlayerSpawn> level = engine::world.FindFirst<IPlayerSpawn>();
  // A scene without an IPlayerSpawn, or one whose spawner has vanished, needs no car and counts as
  // ready.
  auto hasCar = [level] { return !level || level->HasSelectedVehicle(); };
  co_await engine::Until(
      [&, last = engine::loop.Time.Unscaled + LongestSpawn] {
        // hasCar must come before SpawnFailed: it is true when there is no level, so the pointer
        // is never used while null. If the wait begins at 100 seconds, it gives up after 160.
        return isCutOff() || hasCar() || level->SpawnFailed() || engine::loop.Time.Unscaled > last;
      },
      token);
  // A lost connection is reported first, even if the car has arrived. Otherwise a missing car
  // gives the general error, or the message about the removal if the host sent the player away.
  if (isCutOff()) co_return Fail(request, "key_server_error");
  if (!hasCar()) co_return Fail(request, withoutCar);
  if (multiplayer) co_await engine::Delay(2, Clock::Unscaled, token);

  // Copies the request, because the screen may call this after the coroutine has ended. Until then
  // m_IsLoading stays set.
  auto uncovered = [this, request] {
    GameEvents::InvokeLoadingEnd();
    LoadingComplete(request.Scene->IsGameplay());
  };
  if (ILoadingScreen* screen = Screen())
    screen->Hide(uncovered);
  else
    uncovered();
}

}  // namespace Drav::SceneManagment
