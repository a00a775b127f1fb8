#pragma once
// Shows a tuning record on a car: its colours, wheels and plates.
#include "customisation/number_plates.h"
#include "customisation/vehicle_tuning_data.h"
#include "engine/scene/scene.h"
#include "foundation/audio/audio_wrapper.h"

namespace Drav::VehicleManagment {

class Vehicle;

class VehicleTuning : public engine::Component {
  CLASS(VehicleTuning, engine::Component)
 public:
  VehicleTuningData Data;  // what was applied last
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  bool IsInitialized = false;  // a record has been applied completely
  engine::Event<> OnOverrideTuning;

  void Initialize();  // once: applies what the player's save says of this car
  engine::Task<void> SetDataAsync(VehicleTuningData data, engine::CancelToken token);
  // For cars of other players: wins over the save. Once locked, later calls are ignored.
  void OverrideData(VehicleTuningData data, bool lockData);
  bool IsIPolice() const { return m_IsPolice; }
  AudioClipPointer ClipBeep;  // the horn

 private:
  bool m_StartedInitialization = false, m_DataIsLocked = false, m_IsPolice = false;
  engine::CancelSource m_SetData;
};

}  // namespace Drav::VehicleManagment
