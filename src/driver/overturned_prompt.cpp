#include "driver/overturned_prompt.h"

#include "driver/car_controller_input.h"
#include "driver/player_controller.h"
#include "vehicle_sim/wheel.h"

namespace Kiv {

DESCRIBE(OverturnedPrompt) {
  FIELDS(m_Prompt, m_Delay);
  METHOD(ResetCar);
}

bool OverturnedPrompt::Initialize(VehicleController* vehicle) {
  m_Stuck = 0;
  m_Prompt->SetActive(false);
  return InitializePlayer::Initialize(vehicle);
}

void OverturnedPrompt::ResetCar() { Object().GetInParents<PlayerController>()->Input->ResetCar(); }

bool OverturnedPrompt::IsStuck() const {
  if (!Car || Car->BlockControl || Car->RB->Kinematic() || Car->CurrentSpeed > 2) return false;
  if (Car->Object().Up().y < 0.6f) return true;
  auto dangles = [](auto& wheel) { return !wheel->IsDead() && !wheel->IsGrounded(); };
  return !Car->DriveWheels.empty() && std::ranges::all_of(Car->DriveWheels, dangles);
}

void OverturnedPrompt::OnUpdate() {
  m_Stuck = IsStuck() ? m_Stuck + engine::loop.Time.Delta : 0;
  if (bool shown = m_Stuck > m_Delay; shown != IsShown()) m_Prompt->SetActive(shown);
}

}  // namespace Kiv
