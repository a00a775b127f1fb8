#include <doctest/doctest.h>

#include "app/panels/platform_widgets.h"
#include "engine/ui/testing.h"
#include "foundation/ui/interface_sounds.h"
#include "foundation/ui/user_id.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/local_sdk.h"
#include "platform/bridge/spanlet_config.h"

using namespace engine;
using Drav::DevelopmentAdPanel;
using Spanlet::Modules::Ads::XAds;

TEST_CASE("a development advert counts down, and a reward is earned only at its end") {
  ui::Stage stage;
  Spanlet::Sdk::services.Ads = std::make_shared<Spanlet::Sdk::DevelopmentAds>();
  Spanlet::SpanletConfig::Use(
      *ParseJson(R"({"config": {"AdlumeInterstitialUnitId": "i", "AdlumeRewardedUnitId": "r"}})"));
  XAds::Reset();
  Spanlet::StartModule("XAds", XAds::Init());
  DevelopmentAdPanel::Install();
  stage.Wait(1);
  for (float watched : {2.f, 6.f}) {
    std::string told;
    XAds::Rewarded::Show(nullptr, [&] { told += "reward"; }, [&] { told += "close"; }, [&] { told += "error"; });
    stage.Wait(watched);
    auto* panel = world.FindFirst<DevelopmentAdPanel>();
    REQUIRE(panel);
    if (watched > 5) stage.Save("build/pictures/development-ad.png");
    auto* canvas = panel->Object().GetInParents<ui::Canvas>();
    CHECK(canvas->FindFaults().empty());
    stage.Click(*panel->Object().FindChild("close")->Get<ui::Button>());
    CHECK(told == (watched > 5 ? "reward" : "close"));
    CHECK(!world.FindFirst<DevelopmentAdPanel>());
    stage.Wait(1);
  }
  Spanlet::Sdk::DevelopmentAds::ShowView = {};
  XAds::Reset();
}

TEST_CASE("a click on a button is heard") {
  struct Ear final : AudioDevice {
    std::vector<std::string> Heard;
    int Start(AudioClip& clip, const VoiceState& state, double) override {
      if (state.Gain > 0) Heard.push_back(clip.Name());
      return int(Heard.size());
    }
    void Change(int, const VoiceState&) override {}
    double Offset(int) const override { return 0; }
    void Stop(int) override {}
    void Finish(int) override {}
  };
  ui::Stage stage;
  audioClips.Open("content/sounds");
  audio.UseDevice(std::make_unique<Ear>());
  audio.ChannelVolume[int(engine::AudioChannel::Interface)] = 1;  // whatever other tests did to the settings
  Drav::InterfaceSounds::Instance();
  Task<void> made = audioClips.Prepare("interface/");
  while (!made.Done()) world.Frame(0.016);
  content.AddFile("test/button.json", R"({ "test/button": { "button": "key_ok", "at": "center" } })");
  stage.Click(*stage.New("test/button")->Get<ui::Button>());
  stage.Wait(0.1f);
  const std::vector<std::string>& heard = static_cast<Ear*>(audio.Device())->Heard;
  REQUIRE(!heard.empty());
  CHECK(heard[0].starts_with("interface/"));
  audio.UseDevice(nullptr);
  world.Quit();
}
