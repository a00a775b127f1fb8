/*
 * Tests adverts, the pause on lost focus, web audio sources and the portal's cloud copy. The
 * game's pause is replaced by a plain flag and the advert service by a fake whose closing and
 * reward callbacks the tests fire by hand, so each test decides when an advert ends. Time moves
 * only when a test runs frames, here through Pass. State held in statics outlives a test's local
 * variables, which is why the cases end with resets and world.Quit.
 */
#include <doctest/doctest.h>

#include <cmath>

#include "engine/platform/application.h"
#include "engine/platform/options.h"
#include "foundation/conditions.h"
#include "foundation/json_packer.h"
#include "platform/ads_manager.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/spanlet_config.h"
#include "platform/game_control.h"
#include "platform/web_audio.h"
#include "platform/yandex_cloud.h"
#include "platform/yandex_mute.h"

using namespace Drav;
using engine::LogCapture;
using engine::world;
using Spanlet::Modules::Ads::XAds;

namespace {

class Privileges : public engine::Component, public IPrivilegeSource {
  CLASS(Privileges, engine::Component)
 public:
  // Exactly one privilege is held at a time. This first one doesn't keep adverts away; the test
  // later swaps in Premium and NoAds, which do.
  PrivilegeType Held = PrivilegeType::IAPBonus;
  bool IsPrivilegeActive(PrivilegeType type) override { return type == Held; }
};
DESCRIBE(Privileges) {}

// The lambdas hold this, so an instance must stay where it was made. Paused is declared first and
// therefore outlives the replacements that use it.
struct PausableGame {
  bool Paused = false;
  engine::Replaced<bool()> IsPaused{GameControl::IsTimePaused, [this] { return Paused; }};
  engine::Replaced<void(bool)> SetPaused{GameControl::SetTimePaused, [this](bool pause) { Paused = pause; }};
  engine::Replaced<bool()> InGameplay{GameControl::InGameplay, [] { return false; }};
};

// Show reports the advert as displayed before it returns, but nothing here ever hides or rewards
// it: the test must call OnHidden and OnReceivedReward. IsReady is true throughout, so a refusal
// comes from the code under test.
struct PortalAds final : Spanlet::Sdk::AdMediation {
  engine::Task<void> Initialize() override { co_return; }
  void Load(Spanlet::Sdk::AdKind, const std::string&) override {}
  void Show(Spanlet::Sdk::AdKind kind, const std::string&) override { OnDisplayed(kind); }
  void Hide(Spanlet::Sdk::AdKind, const std::string&) override {}
  bool IsReady(Spanlet::Sdk::AdKind, const std::string&) override { return true; }
  void SetAutoRefresh(const std::string&, bool) override {}
};
// The service and the unit ids are in place before XAds::Init is called, and Reset comes before it
// to drop what an earlier test left. The caller keeps the result to fire the callbacks.
std::shared_ptr<PortalAds> StartAds() {
  auto sdk = std::make_shared<PortalAds>();
  Spanlet::Sdk::services.Ads = sdk;
  Spanlet::SpanletConfig::Use(
      *engine::ParseJson(R"({"config": {"AdlumeInterstitialUnitId": "i", "AdlumeRewardedUnitId": "r"}})"));
  XAds::Reset();
  Spanlet::StartModule("XAds", XAds::Init());
  return sdk;
}
// A quarter is exact in binary, so the sum doesn't drift: Pass(121) runs 484 frames. Other lengths
// round up, so 0.3 would take two.
void Pass(float seconds) {
  for (float t = 0; t < seconds; t += 0.25f) world.Frame(0.25);
}
constexpr auto Inter = Spanlet::Sdk::AdKind::Interstitial, Reward = Spanlet::Sdk::AdKind::Rewarded;

}  // namespace

TEST_CASE("adverts keep their distance, pause the game, and give way to privileges") {
  auto sdk = StartAds();
  SceneMode mode = SceneMode::Garage;
  PausableGame game;
  engine::Replaced place(GameControl::CurrentMode, [&] { return mode; });
  auto& ads = world.Create("ads").Add<AdsManager>();
  auto& privileges = world.Create("privileges").Add<Privileges>();
  std::string told;
  // Each callback appends its word, so one comparison checks both which ones ran and in what
  // order.
  auto tell = [&](const char* what) { return [&told, what] { told += what; }; };

  ads.Interstitial.Show("load_scene", tell("close "), tell("error "));
  CHECK(told == "error ");  // too early
  // The first try came right after the start and was refused; after 121 seconds the same call
  // succeeds.
  Pass(121);
  told.clear();
  ads.Interstitial.Show("load_scene", tell("close "), tell("error "), tell("open "));
  CHECK(GameControl::IsTimePaused());
  CHECK(WebAudioController::MasterMute());
  sdk->OnHidden(Inter);
  CHECK(told == "open close ");
  CHECK(!GameControl::IsTimePaused());
  CHECK(!WebAudioController::MasterMute());
  // The fake still says ready, so it is the distance since the last advert that holds the next one
  // back.
  CHECK(!ads.Interstitial.IsReady());

  // An advert that spans the way from a room to the garage leaves nothing muted.
  mode = SceneMode::Multiplayer;
  told.clear();
  // Mind the order: here close and reward are the third and fourth arguments, while Interstitial
  // takes close and error as second and third.
  ads.Rewarded.Show("wheel", {}, tell("close "), tell("reward "));
  // In a room the advert mutes without pausing. The mode has changed by the time it closes, so the
  // unmuting can't depend on the mode at that moment.
  CHECK(!GameControl::IsTimePaused());
  CHECK(WebAudioController::MasterMute());
  mode = SceneMode::Garage;
  sdk->OnReceivedReward(Reward);
  sdk->OnHidden(Reward);
  CHECK(told == "reward close ");
  CHECK(!WebAudioController::MasterMute());

  Pass(2);
  told.clear();
  ads.Rewarded.Show("a", {}, [&] {  // the next one, from inside the answer
    told += "first ";
    ads.Rewarded.Show("b", {}, tell("second "), {}, tell("early "));
  });
  Pass(2);
  // This closes "a", whose callback shows "b" at once, so the next OnHidden belongs to "b". The
  // missing "early " tells that the last callback of "b" didn't run.
  sdk->OnHidden(Reward);
  sdk->OnHidden(Reward);
  CHECK(told == "first second ");
  CHECK(!GameControl::IsTimePaused());

  // A panel that pauses the game closes or opens during an advert. The game waits until both have ended.
  auto& panel = YandexMute::Instance();
  Pass(60);
  panel.PauseGame();
  ads.Rewarded.Show("wheel");
  panel.UnpauseGame();
  CHECK(GameControl::IsTimePaused());
  // Now the other way round: a pause taken during the advert has to survive the advert's end.
  panel.PauseGame();
  sdk->OnHidden(Reward);
  CHECK(GameControl::IsTimePaused());
  panel.UnpauseGame();
  CHECK(!GameControl::IsTimePaused());

  // The settings pause the game, but not its sound. An advert that starts there silences it.
  Pass(60);
  panel.PauseGame();
  // Leaves the game paused with its sound on. The advert must bring back that very state, so the
  // sound returns while the panel still pauses.
  WebAudioController::MasterMute(false);
  ads.Rewarded.Show("wheel");
  CHECK(WebAudioController::MasterMute());
  sdk->OnHidden(Reward);
  CHECK(!WebAudioController::MasterMute());
  panel.UnpauseGame();

  // A second advert starts while the first is on the screen. The game waits until both have ended.
  Pass(60);
  ads.Rewarded.Show("wheel");
  ads.Interstitial.Show("level_ad");
  // The later advert closes first. A single flag cleared by any closing advert would resume the
  // game here, under the rewarded one.
  sdk->OnHidden(Inter);
  CHECK(GameControl::IsTimePaused());
  sdk->OnHidden(Reward);
  CHECK(!GameControl::IsTimePaused());
  CHECK(!WebAudioController::MasterMute());

  Pass(61);
  told.clear();
  privileges.Held = PrivilegeType::Premium;
  ads.Interstitial.OnAdShowAnalytics.Add(
      [&](const std::string&, bool skipped) { told += skipped ? "skipped " : "shown "; });
  ads.Interstitial.Show("x", tell("close "), tell("error "));
  // With Premium the caller hears error and no close, and analytics then gets the advert as
  // skipped.
  CHECK(told == "error skipped ");
  privileges.Held = PrivilegeType::NoAds;
  told.clear();
  ads.Rewarded.Show("x", {}, tell("close "), tell("reward "));
  // With NoAds the reward comes at once, without a close and without any callback from the fake.
  CHECK(told == "reward ");
  XAds::Reset();
  world.Quit();
}

TEST_CASE("looking away pauses, but never undoes somebody else's pause") {
  PausableGame game;
  auto& mute = YandexMute::Instance();
  mute.OnFocus(false);
  CHECK(GameControl::IsTimePaused());
  mute.OnFocus(true);
  CHECK(!GameControl::IsTimePaused());
  mute.PauseGame();
  // The panel's pause was there before the focus went, so the returning focus must not lift it.
  mute.OnFocus(false);
  mute.OnFocus(true);
  CHECK(GameControl::IsTimePaused());
  mute.UnpauseGame();
  CHECK(!GameControl::IsTimePaused());
  // DontControll makes a loss of focus go unheeded, but only for a while: half a second later it
  // pauses again.
  mute.DontControll();
  mute.OnFocus(false);
  CHECK(!GameControl::IsTimePaused());
  Pass(0.5f);
  mute.OnFocus(false);
  CHECK(GameControl::IsTimePaused());
  mute.OnFocus(true);
  mute.OnFocus(false);
  mute.DontControll();  // an advert ends while the player looks away
  // DontControll must not strand a pause that was taken before it; the returning focus still lifts
  // it.
  mute.OnFocus(true);
  CHECK(!GameControl::IsTimePaused());
  mute.m_PauseInLossFocus = false;
  mute.OnFocus(false);
  CHECK(!GameControl::IsTimePaused());
  world.Quit();
}

TEST_CASE("a web audio source keeps its own state, while the engine plays its sound") {
  using namespace Web::Audio;
  // The path is relative, so the test has to run from the directory that holds content.
  engine::audioClips.Open("content/sounds");
  auto& source = world.Create("radio").Add<WebAudioSource>();
  int ends = 0;
  source.OnEnd().Add(&source, [&] { ++ends; });
  source.volume(1.7f);
  CHECK(source.volume() == 1);
  // NaN compares false with everything and would slip through a plain clamp, so the setter has to
  // catch it.
  source.volume(NAN);
  CHECK(source.volume() == 1);
  source.pitch(0.1f);
  CHECK(source.pitch() == 0.5f);
  // Back to normal speed, so that the clip of one second really lasts one second in the timing
  // below.
  source.pitch(1);
  source.clip(std::make_shared<WebAudioClip>("horns/town"));
  CHECK(source.clip()->length() == 1);
  source.Play();
  CHECK(source.isPlaying());
  Pass(0.25f);
  source.Pause();
  // Stop on a paused source leaves it paused, and UnPause can still resume it.
  source.Stop();
  CHECK(source.isPaused());
  source.UnPause();
  CHECK(source.isPlaying());
  // A quarter of a second has been played; 1.5 more outlast the remaining 0.75, and the end is
  // reported once.
  Pass(1.5f);
  CHECK(ends == 1);
  CHECK(!source.isPlaying());
  // A finish under another Id must not reach this source.
  WebAudioController::SetAsFinished("somebody else");
  CHECK(ends == 1);
  LogCapture log;
  // A clip of another wrapper class can't be converted; the message also tells this case from a
  // null clip.
  source.PlayOneShot(std::make_shared<Kelto::AudioWrapper::TesselAudioClip>());
  CHECK(log.Contains("Error Convert AudioClipWrapper to WebAudioClip!!! Is wrapper Null: False"));
  WebAudioClipData data;
  // 1536 / 1024 = 1.5.
  data.FileSize = 1536;
  CHECK(data.FileSizeFormated() == "1.5KB");
  WebAudioDataBase base;
  CHECK(base.RemoteStoragePath() == "NO_REMOTE_PATH");
  world.Quit();
  WebAudioDataBase::Forget();
}

TEST_CASE("the portal's copy is read on another device, and one that can't be read doesn't pass for empty") {
  using Kelto::Utils::XXTEA;
  using namespace Vandor::Yandex::Data;
  // Each device has an XXTEA key of its own, so the portal's copy can only travel if its packing
  // rests on something shared, as this option is.
  engine::options.Set("service-key", "what all clients share");
  std::string stored;
  // Catches the packed text that would go to the page, to feed it back later as the portal's
  // answer.
  engine::Replaced<void(const std::string&)> page{YandexCloud::PageStorage,
                                                  [&](const std::string& packed) { stored = packed; }};
  XXTEA::SetKey("the first device's");
  YandexCloud::Set("money", "500");
  YandexCloud::ForceSend();

  XXTEA::SetKey("the second device's");
  // Otherwise the 500 checked at the end could still come from memory.
  YandexCloud::ClearAll();
  int received = 0, failed = 0;
  YandexCloud::Initialize([&] { ++received; }, [&] { ++failed; });
  LogCapture log;
  world.FindFirst<YandexCloudCallbacks>()->SetDataFromJs(XXTEA::Encrypt("{}", "somebody else's key"));
  CHECK(failed == 1);
  CHECK(received == 0);
  // The failure before didn't end the wait: a readable copy that comes afterwards is still taken.
  world.FindFirst<YandexCloudCallbacks>()->SetDataFromJs(stored);
  CHECK(received == 1);
  CHECK(YandexCloud::Get("money", "") == "500");
  // The callbacks above hold references to local counters, so they are replaced before those go
  // away.
  YandexCloud::Initialize({}, {});
  engine::options = {};
  world.Quit();
}
