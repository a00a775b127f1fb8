#include <doctest/doctest.h>

#include "engine/core/random.h"
#include "level/lowrider/lowrider_controler.h"
#include "level/lowrider/lowrider_screens.h"
#include "level/lowrider/lowrider_trigger.h"
#include "level/lowrider/vehicle_lowrider.h"
#include "level/ui/testing.h"
#include "level/ui/ui_manager.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/wheel.h"

using namespace Drav;
using namespace Drav::Gameplay::LowriderGame;

TEST_CASE("an arrow is worth most in the middle") {
  auto& rules = engine::world.Create("game").Add<LowriderControler>();
  auto accuracy = [&](float place) { return rules.Accuracy(place); };
  CHECK(accuracy(0.29f) == doctest::Approx(0));
  CHECK(accuracy(0.5f) == doctest::Approx(100));
  CHECK(accuracy(0.71f) == doctest::Approx(0));

  CHECK(rules.BasePoints(100) == 100);
  CHECK(rules.BasePoints(60) == 75);
  CHECK(rules.BasePoints(10) == 25);
  engine::world.Quit();
}

TEST_CASE("the lowrider game is explained and played to a score, also after a trip home") {
  engine::random = engine::Random(5);
  Town town;
  auto& hud = *EntryPoint::Get<Gameplay::UI::UiManager>();
  hud.Click(Gameplay::UI::ButtonKey::Pause);
  hud.Click(Gameplay::UI::ButtonKey::Garage);
  for (int i = 0; i < 5000 && engine::world.FindFirst<LevelManager>(); ++i) Play(0.02f);
  Play(5);
  REQUIRE_FALSE(engine::world.FindFirst<LevelManager>());
  town.Load();
  auto* game = EntryPoint::Get<LowriderControler>();
  REQUIRE(game);
  auto& car = *town.Level->SelectedVehicle;
  float added = 0;
  int jumps = 0;
  auto scores = LowriderEvents::OnAddScore.Add([&](float points) { added += points; });
  auto hops = LowriderEvents::OnVehicleJump.Add([&](TypeItem, float) { ++jumps; });
  game->StartGame();
  CHECK_FALSE(engine::world.FindFirst<Gameplay::LowriderGame::UI::ViewportPanel>()->IsOpenedTutorial());
  Play(0.1f);
  REQUIRE(game->IsPlaying());
  CHECK(town.Level->IsKeyboardInputUnBlockUI());
  auto& screen = *engine::world.FindFirst<Gameplay::LowriderGame::UI::ViewportPanel>();
  CHECK(screen.Target->Width() == doctest::Approx(screen.Viewport->Width() * 0.4f));
  CHECK(car.Object().Get<VehicleLowrider>()->WheelsOf(TypeItem::Up) == 2);

  auto press = [&](TypeItem type) {
    game->Press(type == TypeItem::Left, type == TypeItem::Right, type == TypeItem::Up, type == TypeItem::Down);
  };
  float widest = 0;
  for (int hit = 0; hit < 3; ++hit) {  // each in the middle; three in a row raise the multiplier
    for (int i = 0; i < 2000 && (!game->Pending() || game->Pending()->Progress < 0.5f); ++i) {
      Play(0.02f);
      for (auto* arrow : screen.Content->GetAllInChildren<Gameplay::LowriderGame::UI::LowriderUIItem>(false))
        widest = std::max(widest, arrow->Get<engine::ui::RectTransform>()->Width());
    }
    REQUIRE(game->Pending());
    press(game->Pending()->Type);
  }
  CHECK(widest > 0);
  CHECK(widest < screen.Viewport->Height());
  CHECK(added == doctest::Approx(300));
  CHECK(jumps == 3);
  CHECK(game->Multiplier() == 1.5f);

  car.Tuning->PaintingService.SetColorNeon({0, 1, 1, 1});  // its glow stays on the ground
  const engine::SceneObject& glow = *car.Object().FindChild("neon");
  float carTurned = 0, glowTurned = 0;
  for (int i = 0; i < 30; ++i) {
    Play(0.02f);
    carTurned = std::max(carTurned, engine::Angle(car.Object().Up(), engine::Vec3::Up));
    glowTurned = std::max(glowTurned, engine::Angle(glow.Up(), engine::Vec3::Up));
  }
  CHECK(carTurned > 4);
  CHECK(glowTurned < 0.5f);

  // Too early: the arrow is lost, and the multiplier with it.
  for (int i = 0; i < 2000 && (!game->Pending() || game->Pending()->InsideTarget); ++i) Play(0.02f);
  press(TypeItem::Up);
  CHECK(game->Multiplier() == 1);
  CHECK(jumps == 4);

  Play(0.1f);
  game->EndGame();  // in the middle of that hop
  Play(1);
  for (auto& wheel : car.CarController->Wheels) CHECK(wheel->Center() == wheel->InitialCenter);
  CHECK_FALSE(game->IsPlaying());
  CHECK_FALSE(town.Level->IsKeyboardInputUnBlockUI());
  CHECK_FALSE(car.Object().Get<VehicleLowrider>());
  CHECK(PlayerData::GetLowriderBestScore() == doctest::Approx(300));

  const engine::Vec3 stage = engine::world.FindFirst<LowriderTrigger>()->Object().Position();
  auto& prompt = *EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();
  town.Level->VehicleMoveTo(stage + engine::Vec3{0, 0.3f, 0}, {});
  Play(2);
  for (int round = 1; round <= 3; ++round) {  // he stays on the stage
    CAPTURE(round);
    REQUIRE(prompt.IsInteractionActive());
    prompt.Interact(true);
    Play(2);
    REQUIRE(game->IsPlaying());
    CHECK_FALSE(prompt.IsInteractionActive());
    game->EndGame();
    Play(0.1f);
  }
  town.Level->VehicleMoveTo(stage + engine::Vec3{0, 0.3f, 30}, {});
  Play(0.5f);
  CHECK_FALSE(prompt.IsInteractionActive());
}
