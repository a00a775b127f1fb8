#pragma once
// Tells the driver of a car that lies on its side, on its roof or on its belly how to get it back on its wheels.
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
  engine::Ref<engine::SceneObject> m_Prompt;
  float m_Delay = 1;  // seconds; a car that still rolls over may yet land on its wheels
  float m_Stuck = 0;
};

}  // namespace Kiv
