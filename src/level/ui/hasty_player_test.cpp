// A player who presses buttons too fast to read them must not lose his job in the town.
#include "client/hasty_player.h"

#include "app/loader.h"
#include "app/panels/dialog_message.h"
#include "level/quests/map_quests.h"
#include "level/ui/testing.h"

namespace Drav {

TEST_CASE("a player who presses every button in the town twice keeps his job, his money and his place") {
  using namespace engine;
  for (bool byFinger : {false, true}) {
    CAPTURE(byFinger);
    std::optional<Phone> phone;
    if (byFinger) phone.emplace();
    Kiv::GameSettings::SetMobilePlatform(byFinger);
    Town town;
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
    player.Return = [&] { player.BackToRoad(); };
    player.Keeps = [&] {
      auto* job = jobs.CurrentStartedQuest();
      const char* where = Loader::Instance().IsLoading() ? "on the way out of" : "in";
      return fmt::format("{} {} {}", job ? job->UniqueID() : "nothing", where, content.ActiveScene());
    };
    // The answer to a question is read, and so is the one that gives the job up.
    player.Spares = [](const ui::Button& button) {
      return button.Object().Name == "buttonAccept" ||
             button.Object().GetInParents<DialogSystem::UI::DialogSubPanel>() ||
             (button.Label() && button.Label()->Shown() == Translate("dialogue_give_up"));
    };
    if (byFinger) player.Click = &Testing::HastyPlayer::Finger;
    player.Wait(3);
    player.PressAll(3);
    CHECK(player.Pressed > 20);
  }
  Kiv::GameSettings::SetMobilePlatform(true);
}

}  // namespace Drav
