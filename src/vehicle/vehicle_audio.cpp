#include "vehicle/vehicle_audio.h"

#include "vehicle/purrline.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_sfx.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::VehicleManagment::Sound {

DESCRIBE(VehicleAudio) { FIELDS(m_ProtoformCarSFX, m_ProtoformEngineSound); }

void VehicleAudio::Init() {
  if (IsInitialized) return;
  IsInitialized = true;
  CarSfx = engine::content.New<Kiv::CarSFX>(m_ProtoformCarSFX, &Object());
  Purrline = engine::content.New<Kiv::Purrline>(m_ProtoformEngineSound, &Object());
  m_Sfx = {CarSfx->Object(), Purrline->Object()};
  Vehicle->CarController->SetSfx(CarSfx.get());
}

void VehicleAudio::Mute(bool mute) {
  if (!IsInitialized || IsMuteSFX == mute) return;
  IsMuteSFX = mute;
  for (auto& sound : m_Sfx) sound->SetActive(!mute);
}

}  // namespace Drav::VehicleManagment::Sound
