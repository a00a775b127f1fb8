#pragma once
// For tests of the economy: the garage with a clock that stands still, and adverts that end when the test says so.
#include <doctest/doctest.h>

#include "app/testing.h"
#include "app/time_manager.h"
#include "economy/reward_views.h"
#include "foundation/clock.h"
#include "garage/popup_manager.h"
#include "garage/testing.h"
#include "platform/ads_manager.h"
#include "platform/bridge/ads.h"
#include "platform/bridge/spanlet_config.h"
#include "quests/quest_controller.h"

namespace Drav {

struct EconomyStage : Garage::GarageStage {
  using AdKind = Spanlet::Sdk::AdKind;
  static constexpr int64_t Friday = 1766736000;  // 08:00
  static inline int64_t Now = 0;

  explicit EconomyStage(const engine::ui::TestScreen& screen = {}, const char* language = "en")
      : GarageStage(screen, language, 20000, &Begin) {
    TimeManager::Instance();  // replaces the clock when it is made, so it must be made before the next line
    ServerClock::Timestamp = [] { return Now; };
    Arrived();
  }
  ~EconomyStage() {
    ServerClock::Timestamp = [] { return engine::DateTime::UtcNow().ToUnix(); };
    Testing::Client::UseRemoteValues({});
  }

  template <class T> static T& The() {
    T* found = engine::world.FindFirst<T>();
    REQUIRE(found);
    return *found;
  }
  // The visible part with this name in the template, or none.
  static engine::SceneObject* Seen(const engine::Component& around, std::string_view name) {
    for (auto* rect : around.Object().GetAllInChildren<engine::ui::RectTransform>(false))
      if (rect->Object().Name == name) return &rect->Object();
    return nullptr;
  }
  static std::string TextOf(const engine::Component& around, std::string_view name) {
    engine::SceneObject* part = Seen(around, name);
    return part ? part->GetInChildren<engine::ui::Text>()->Shown() : "(hidden)";
  }
  void Push(const engine::Component& button) {  // with the pointer, so nothing may cover it
    Wait(0.5f);                                 // until the player has seen it
    Click(button);
    Wait(0.05f);
  }
  void Push(const engine::Component& around, std::string_view name) {
    engine::SceneObject* part = Seen(around, name);
    REQUIRE_MESSAGE(part, name);
    Push(*part->Get<engine::ui::RectTransform>());
  }

  static void FinishFirstChapter() {  // after which the garage offers more than the story
    using Kelto::QuestSystem::QuestController;
    auto& quests = The<QuestController>();
    for (const auto& step : quests.FindMultiQuestConfig("story")->Quests()) {
      QuestMessage done = step->GetMessageForComplete();
      done.intValue = step->TargetValue();
      if (done.type == Kelto::QuestSystem::QuestMessageType::Refual)
        done.parameters = {{Kelto::QuestSystem::QuestMessageParameterType::FuelType, "Gasoline"}};
      quests.SendMessage(done);
      if (step->UniqueID() == "story_car") return;
    }
  }
  // The remote settings that the game is shipped with.
  static void UseShippedSettings() {
    std::string text;
    engine::ReadFile("content/platform/services.json", text);
    Vandor::Yandex::RemoteConfiguration::Flags flags;
    auto services = engine::ParseJson(text);
    for (const engine::JsonValue& flag : services->Find("flags")->Items())
      flags[flag.Key] = flag.IsString() ? flag.AsString() : engine::WriteJson(flag);
    Testing::Client::UseRemoteValues(flags);
  }

  void Return() {  // as after a drive
    Enter();
    Arrived();
  }
  void Pass(int64_t seconds) {
    Now += seconds;
    Wait(11);  // the shop looks at the server's clock every ten seconds
  }
  int TakeAll() {
    int taken = 0;
    for (Wait(0.1f); UniversalReward::IsActive(); Wait(0.1f), ++taken) UniversalReward::Panel()->Use();
    return taken;
  }
  bool EndAdvert(bool watched = true) {  // false: none was on the screen
    std::optional<AdKind> kind = std::exchange(s_Adverts->OnScreen, {});
    if (!kind) return false;
    if (watched && kind == AdKind::Rewarded) s_Adverts->OnReceivedReward(*kind);
    s_Adverts->OnHidden(*kind);
    Wait(1.2f);  // adverts keep a second's distance
    return true;
  }

 private:
  struct Adverts final : Spanlet::Sdk::AdMediation {
    std::optional<AdKind> OnScreen;
    void Show(AdKind kind, const std::string&) override {
      OnScreen = kind;
      OnDisplayed(kind);
    }
    bool IsReady(AdKind, const std::string&) override { return true; }
    engine::Task<void> Initialize() override { co_return; }
    void Load(AdKind, const std::string&) override {}
    void Hide(AdKind, const std::string&) override {}
    void SetAutoRefresh(const std::string&, bool) override {}
  };
  static inline std::shared_ptr<Adverts> s_Adverts;

  static void Begin() {
    using Spanlet::Modules::Ads::XAds;
    Now = Friday;
    ServerClock::Timestamp = [] { return Now; };
    Spanlet::Sdk::services.Ads = s_Adverts = std::make_shared<Adverts>();
    Spanlet::SpanletConfig::Use(
        *engine::ParseJson(R"({"config": {"AdlumeInterstitialUnitId": "i", "AdlumeRewardedUnitId": "r"}})"));
    Spanlet::StartModule("XAds", XAds::Init());
  }
  void Arrived() {
    engine::world.Destroy(&The<Garage::Popups::PopupManager>());  // nothing opens unasked
    for (int i = 0; i < 600 && EntryPoint::Instance()->IsInProcessInitialization(); ++i) Wait(0.016f);
    Wait(0.1f);
  }
};

}  // namespace Drav
