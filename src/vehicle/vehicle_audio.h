#pragma once
// Places a car's sounds when it is set up, and silences them when the player leaves.
#include "engine/scene/address.h"
#include "engine/scene/scene.h"

namespace Kiv {
class CarSFX;
}
namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::VehicleManagment::Sound {

class VehicleAudio : public engine::Component {
  CLASS(VehicleAudio, engine::Component)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  bool IsMuteSFX = false, IsInitialized = false;
  engine::Ref<Kiv::CarSFX> CarSfx;
  engine::Ref<engine::Component> Purrline;  // the engine's sound

  void Init();  // once
  void MuteSFX() { Mute(true); }
  void UnMuteSFX() { Mute(false); }

 private:
  void Mute(bool mute);
  engine::Address m_ProtoformCarSFX, m_ProtoformEngineSound;
  std::vector<engine::Ref<engine::SceneObject>> m_Sfx;
};

}  // namespace Drav::VehicleManagment::Sound
