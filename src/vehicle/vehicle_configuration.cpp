#include "vehicle/vehicle_configuration.h"

#include <stdexcept>

#include "data/player_data.h"
#include "platform/bridge/remote_config.h"

namespace Drav::VehicleManagment {

DESCRIBE(GarageCameraSettings) { FIELDS(MinDistance, MaxDistance, YOffset); }
DESCRIBE(VehicleCameraSettings) { FIELD(GarageCameraSettings); }
DESCRIBE(VehicleCofiguraton) {
  FIELDS(Vehicle, VehicleType, Name, UnlockType, TypeCurrency, m_Price, NicknameOffsetY);
  FIELDS(PhysicsDefault, CameraSettings);
  FIELD(PhysicsDrift).Optional();
  FIELD(DriftConfig);
}

std::string VehiclesExtensions::ToKey(Vehicles vehicles) {
  const std::string_view key = engine::EnumText(vehicles);
  if (key.empty()) throw std::out_of_range(fmt::format("vehicles: there is no model {}", int(vehicles)));
  return std::string(key);
}
std::string VehiclesExtensions::ToPriceKey(Vehicles vehicles) { return ToKey(vehicles) + "_price"; }

int VehicleCofiguraton::Price() const { return RemoteConfig::Get(VehiclesExtensions::ToPriceKey(Vehicle), m_Price); }
bool VehicleCofiguraton::IsPurchased() const { return Data::PlayerData::IsPurchasedVehicle(Id); }

}  // namespace Drav::VehicleManagment
