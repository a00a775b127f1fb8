// Nobody may lose in the garage what he hasn't read, however hastily he presses.
#include "client/hasty_player.h"

#include "garage/livery/editor_livery_painter_ui.h"
#include "garage/modes.h"
#include "garage/testing_economy.h"

namespace Drav {

TEST_CASE("who presses everything in the garage twice loses nothing that stood on no button") {
  using engine::ui::TestScreen;
  for (const TestScreen& screen : {TestScreen::Desktop(), TestScreen{667, 375, true}}) {
    EconomyStage stage(screen);
    stage.FinishFirstChapter();
    stage.TakeAll();
    Testing::HastyPlayer player;
    player.Wait = [&](float seconds) {
      for (float passed = 0; passed < seconds; passed += 0.05f) engine::world.Frame(0.05);
      for (int i = 0; i < 10'000 && Drav::UI::Common::LoadingResourcesPanel::Active(); ++i) engine::world.Frame(0.001);
    };
    player.Return = [&] {
      stage.EndAdvert(false);
      for (; UniversalReward::IsActive(); player.Wait(0.1f)) UniversalReward::Panel()->Use();
      // He tried stickers on, and would be asked whether he drops them.
      if (auto* editor = engine::world.FindFirst<Kelto::LiveryCreatorSystem::EditorLiveryPainterUI>()) editor->Close();
      const auto* garage = stage.Garage().Get<engine::ui::KeyArea>();
      for (int i = 0; i < 40 && engine::ui::events.Owner() != garage; ++i) {
        stage.Press(engine::Key::Escape);  // a wheel that turns stays a while
        player.Wait(0.3f);
      }
      REQUIRE(engine::ui::events.Owner() == garage);
      PlayerData::Money().Set(400'000);  // whatever he has bought
      PlayerData::Crystals().Set(3000);
      PlayerData::Cards().Set(300);
    };
    player.Keeps = [] { return PlayerData::GetNickName(); };
    // These lead out of here.
    player.Spares = [](const engine::ui::Button& button) {
      return button.Object().Name == "buttonSignIn" || button.Object().GetInParents<Garage::UI::ModeSelectPanel>();
    };
    player.PressAll(3);
    CHECK(player.Pressed > 100);
  }
}

}  // namespace Drav
