#pragma once
// Shows a tuning record on a car: paint and livery, windows, neon, wheels, plates, spoiler, ride height and horn. The
// first time it also fills in what the player's save leaves open.
#include "engine/loop/task.h"
#include "records/vehicle_tuning_data.h"
#include "vehicle/tuning_body_kits.h"
#include "vehicle/tuning_painting.h"
#include "vehicle/tuning_setup.h"

namespace Drav::VehicleManagment {

class VehicleTuning : public engine::Component {
  CLASS(VehicleTuning, engine::Component)
 public:
  VehicleTuningData Data;  // what was applied last
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  VehicleTuningPaintingService PaintingService;
  VehicleTuningBodyKitsService BodyKitsService;
  VehicleTuningSetupService SetupService;
  bool IsInitialized = false;  // a record has been applied completely
  engine::Event<> OnOverrideTuning;

  void Initialize();  // once: applies what the player's save says of this car
  engine::Task<void> SetDataAsync(VehicleTuningData data, engine::CancelToken token);
  // For cars of other players: wins over the save, and is brought within what this model allows. Once locked, later
  // calls are ignored.
  void OverrideData(VehicleTuningData data, bool lockData);
  // Only the record: the livery target, which calls this, shows them.
  void OverrideDecals(std::vector<Kelto::LiveryCreatorSystem::DecalData> decals) { Data.Decals = std::move(decals); }
  void RandomTuning(bool angleWheel, bool livery, bool suspension);  // for developers; not saved

  engine::Vec3 WheelOffsetScale() const;         // of the rims that it wears
  bool IsIPolice() const { return m_IsPolice; }  // it wears a police livery
  bool IsCanBeTrafficPolice() const;             // it could

 private:
  bool FillIn(VehicleTuningData& data);
  int FindDefaultWheel() const;
  void KeepWithinLimits(VehicleTuningData& data) const;
  void ApplyLivery();
  void ApplyPlates();
  void ApplySpoiler();
  std::string m_DefaultWheelName;  // the rims that the model is drawn with: "Wheel_13", or "Wheel 13 (buggy)"
  bool m_StartedInitialization = false, m_IsPrepared = false, m_DataIsLocked = false, m_IsPolice = false;
  engine::CancelSource m_SetDataCts;
};

}  // namespace Drav::VehicleManagment
