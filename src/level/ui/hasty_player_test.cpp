// Nobody may lose his job in the town by what he hasn't read, however hastily he presses.
#include "client/hasty_player.h"

#include "app/loader.h"
#include "level/quests/map_quests.h"
#include "level/ui/testing.h"

namespace Drav {

TEST_CASE("who presses everything in the town twice still has his job, his money and his place") {
  using namespace engine;
  for (bool byFinger : {false, true}) {
    CAPTURE(byFinger);
    std::optional<Phone> phone;
    if (byFinger) phone.emplace();
    Kiv::GameSettings::SetMobilePlatform(byFinger);
    Town town;
    town.BeginMissions();
    auto& jobs = *world.FindFirst<MapQuestController>();
    REQUIRE(jobs.TryStartQuest(content.Find<Kelto::QuestSystem::MapQuestConfig>("jobs/pizza")));

    Testing::HastyPlayer player;
    player.Wait = [](float seconds) {
      for (float passed = 0; passed < seconds; passed += 0.05f) {
        input.BeginFrame(0.05f);
        ui::events.Handle(input);
        world.Frame(0.05);
      }
    };
    player.Return = [&] {
      for (int i = 0; i < 8 && ui::events.Owner(); ++i) {
        for (auto what : {InputEvent::Kind::KeyDown, InputEvent::Kind::KeyUp})
          input.Feed({.What = what, .Key = Key::Escape});
        player.Wait(0.4f);
      }
    };
    player.Keeps = [&] {
      auto* job = jobs.CurrentStartedQuest();
      const char* where = Loader::Instance().IsLoading() ? "on the way out of" : "in";
      return fmt::format("{} {} {}", job ? job->UniqueID() : "nothing", where, content.ActiveScene());
    };
    if (byFinger)
      player.Click = [](Vec2 at) {
        for (TouchPhase phase : {TouchPhase::Began, TouchPhase::Ended})
          ui::events.Handle({.What = InputEvent::Kind::Touch, .Phase = phase, .Position = at});
      };
    player.Wait(3);
    player.PressAll(1);
    CHECK(player.Pressed > 20);
  }
  Kiv::GameSettings::SetMobilePlatform(true);
}

}  // namespace Drav
