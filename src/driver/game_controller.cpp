#include "driver/game_controller.h"

#include "driver/car_controller_input.h"
#include "driver/level_of_driver.h"
#include "driver/mobile_controls.h"
#include "driver/player_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(GameController) {}

void GameController::Init(CarController* car) {
  PlayerCar1 = car;
  // One set-up at a time: a car that is chosen meanwhile is the one that it takes.
  if (!m_InSetUp) SetUpPlayer().Detach();
}

Task<void> GameController::SetUpPlayer() {
  m_InSetUp = true;
  PlayerController* rig = dynamic_cast<PlayerController*>(Player1.get());
  if (!rig) {
    auto creation = PlayerController::GetOrCreatePlayerController();
    rig = co_await creation;
  }
  m_InSetUp = false;
  Player1 = rig;
  if (rig->Initialize(PlayerCar1.get())) rig->Object().Name = "PlayerController_" + PlayerCar1->Object().Name;
  if (auto* level = world.FindFirst<ILevelOfPlayer>()) level->SetCarControllerInput(rig->Input.get());
  if (auto* hud = world.FindFirst<ILevelHud>())
    hud->SetMobileInputUi(rig->Input ? rig->Input->MobileUI.get() : nullptr);
}

void GameController::RestartScene() { content.LoadScene(content.ActiveScene()); }
void GameController::ChangeTimeScale(float delta) { loop.Time.Scale = std::clamp(loop.Time.Scale + delta, 0.1f, 2.f); }

}  // namespace Kiv
