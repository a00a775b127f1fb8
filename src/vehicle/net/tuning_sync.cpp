/*
 * Carries a car's tuning into a property map and back. Writing and reading walk the same list of
 * fields, so both directions cover the same keys. A copy takes over the result when it is set up
 * for a car.
 */
#include "vehicle/net/tuning_sync.h"

#include "data/tuning_fields.h"
#include "vehicle/vehicle_tuning.h"

namespace Multiplayer::Gameplay {

using Drav::Multiplayer::Hashtables::PropertyMap;
using Drav::VehicleManagment::VehicleTuningData;
using Kelto::LiveryCreatorSystem::DecalData;

DESCRIBE(MultiplayerVehicleTuningSync) {}

void WriteTuning(const VehicleTuningData& data, PropertyMap& properties) {
  Drav::Data::EachTuningField([&](const Drav::Data::TuningKeys& keys, auto value, auto) {
    // Enums travel as int32_t, and ReadTuning asks for that same type; the two have to change
    // together.
    if constexpr (std::is_enum_v<std::decay_t<decltype(data.*value)>>)
      properties[keys.Room] = int32_t(data.*value);
    else
      properties[keys.Room] = data.*value;
  });
}

void WriteDecals(const VehicleTuningData& data, PropertyMap& properties) {
  properties[Keys::TRANSFER_DATA_DECALS_VEHICLE] = data.Decals;
}

VehicleTuningData ReadTuning(const PropertyContainer& properties) {
  VehicleTuningData data;
  Drav::Data::EachTuningField([&](const Drav::Data::TuningKeys& keys, auto value, auto) {
    using Field = std::decay_t<decltype(data.*value)>;
    // Fields that aren't enums pass through Sanitize, since the values were written on another
    // player's machine.
    if constexpr (std::is_enum_v<Field>)
      data.*value = Field(properties.GetPropertyOr<int32_t>(keys.Room));
    else
      data.*value = Drav::Multiplayer::Common::NetworkValidator::Sanitize(properties.GetPropertyOr<Field>(keys.Room));
  });
  // Decals have a key of their own beside the field list, hence the separate step here and
  // WriteDecals.
  data.Decals = properties.GetPropertyOr<std::vector<DecalData>>(Keys::TRANSFER_DATA_DECALS_VEHICLE);
  return data;
}

void MultiplayerVehicleTuningSync::InitAsClone() { Vehicle->Tuning->OverrideData(ReadTuning(OwnerProperties()), true); }

}  // namespace Multiplayer::Gameplay
