#include "vehicle/vehicle_tuning.h"

#include "data/player_data.h"
#include "data/vehicle_configuration_base.h"
#include "engine/core/random.h"
#include "engine/recipes/car_model.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_lights.h"

namespace Drav::VehicleManagment {

DESCRIBE(VehicleTuning) {}

void VehicleTuning::Initialize() {
  if (IsInitialized || m_StartedInitialization) return;
  m_StartedInitialization = true;
  VehicleTuningData data = Data::PlayerData::GetTuningData(*Vehicle->Cofiguraton);
  const auto& choices = *Vehicle->Cofiguraton->TuningConfig;
  bool changed = false;
  if (data.ColorBodyIndex < 0 && !choices.BodyColors.empty()) {
    data.ColorBodyIndex = engine::random.Range(0, int(choices.BodyColors.size()));
    changed = true;
  }
  if (data.WheelIndex < 0) data.WheelIndex = 0, changed = true;
  if (changed) Data::PlayerData::SetTuningData(Vehicle->Id(), data);
  SetDataAsync(std::move(data), LifeToken()).Detach();
}

template <class List> static const auto* ElementAt(const List& list, int index) {
  return index >= 0 && size_t(index) < list.size() ? &list[size_t(index)] : nullptr;
}

engine::Task<void> VehicleTuning::SetDataAsync(VehicleTuningData data, engine::CancelToken token) {
  engine::CancelToken mine = m_SetData.Restart(token);
  if (mine.Cancelled()) co_return;
  Data = std::move(data);
  const auto& choices = *Vehicle->Cofiguraton->TuningConfig;
  auto* model = Object().GetInChildren<engine::CarModel>();
  if (auto* color = ElementAt(choices.BodyColors, Data.ColorBodyIndex); color && model) model->SetPaint(color->Value);
  const auto* livery = ElementAt(choices.Liveries, Data.LiveryIndex);
  m_IsPolice = livery && livery->IsPolice;
  if (Vehicle->Lights) {
    if (m_IsPolice)
      Vehicle->Lights->InitializePoliceFlashingLights(false);
    else
      Vehicle->Lights->DisposePoliceFlashingLights();
  }
  if (const auto* horn = ElementAt(choices.BeepClips, Data.BeepIndex)) ClipBeep = horn->Value.Clip();
  IsInitialized = true;
}

void VehicleTuning::OverrideData(VehicleTuningData data, bool lockData) {
  if (m_DataIsLocked) return;
  m_DataIsLocked = lockData;
  SetDataAsync(std::move(data), LifeToken()).Detach();
  OnOverrideTuning();
}

}  // namespace Drav::VehicleManagment
