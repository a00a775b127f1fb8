#pragma once
// Tells the driver of a car that lies on its side, on its roof or on its belly, or that something holds, how to get it
// back on its wheels.
#include "driver/initialize_player.h"

namespace Kiv {

class OverturnedPrompt : public InitializePlayer {
  CLASS(OverturnedPrompt, InitializePlayer)
 public:
  bool Initialize(VehicleController* vehicle) override;
  bool IsShown() const { return m_Prompt->ActiveSelf(); }
  void ResetCar();

 protected:
  void OnUpdate() override;

 private:
  bool IsStuck() const;
  void CountTries();
  engine::Ref<engine::SceneObject> m_Prompt;
  float m_Delay = 1;  // seconds; a car that still rolls over may yet land on its wheels
  float m_Stuck = 0;
  engine::Vec3 m_From;
  float m_Tries[2] = {};  // seconds of gas, ahead and in reverse, that didn't move the car away from there
};

}  // namespace Kiv
