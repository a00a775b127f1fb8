#include "vehicle/vehicle_configuration.h"

#include <algorithm>
#include <stdexcept>

#include "data/player_data.h"
#include "platform/bridge/remote_config.h"
#include "vehicle/vehicle_keys.h"

namespace Drav::VehicleManagment {

DESCRIBE(GarageCameraSettings) { FIELDS(MinDistance, MaxDistance, YOffset); }
DESCRIBE(VehicleCameraSettings) { FIELD(GarageCameraSettings); }
DESCRIBE(VehicleCofiguraton) {
  FIELDS(Vehicle, VehicleType, Name, UnlockType, TypeCurrency, m_Price, NicknameOffsetY);
  FIELDS(PhysicsDefault, CameraSettings);
  FIELD(PhysicsDrift).Optional();
  FIELD(DriftConfig);
}

struct ModelKeys {
  Vehicles Model;
  const char *Key, *PriceKey;
};
static constexpr ModelKeys s_ModelKeys[] = {
    {Vehicles::vehicle_zaz, GameConstants::VEHICLE_KEY_ZAZ, GameConstants::RC_NAME_PRICE_ZAZ},
    {Vehicles::vehicle_moscvich, GameConstants::VEHICLE_KEY_MOSCVICH, GameConstants::RC_NAME_PRICE_MOSCVICH},
    {Vehicles::vehicle_buggy, GameConstants::VEHICLE_KEY_BUGGY, GameConstants::RC_NAME_PRICE_BUGGY},
    {Vehicles::vehicle_lada_2107, GameConstants::VEHICLE_KEY_VAZ_2107, GameConstants::RC_NAME_PRICE_VAZ_2107},
    {Vehicles::vehicle_lada_2114, GameConstants::VEHICLE_KEY_VAZ_2114, GameConstants::RC_NAME_PRICE_VAZ_2114},
    {Vehicles::vehicle_lada_niva, GameConstants::VEHICLE_KEY_LADA_NIVA, GameConstants::RC_NAME_PRICE_LADA_NIVA},
    {Vehicles::vehicle_lada_2112, GameConstants::VEHICLE_KEY_VAZ_2112, GameConstants::RC_NAME_PRICE_VAZ_2112},
    {Vehicles::vehicle_lada_priora, GameConstants::VEHICLE_KEY_VAZ_PRIORA, GameConstants::RC_NAME_PRICE_VAZ_PRIORA},
    {Vehicles::vehicle_yaz_buhanka, GameConstants::VEHICLE_KEY_YAZ_BUHANKA, GameConstants::RC_NAME_PRICE_YAZ_BUHANKA},
    {Vehicles::vehicle_gaz_volga, GameConstants::VEHICLE_KEY_GAZ_VOLGA, GameConstants::RC_NAME_PRICE_GAZ_VOLGA},
    {Vehicles::vehicle_lada_vesta, GameConstants::VEHICLE_KEY_LADA_VESTA, GameConstants::RC_NAME_PRICE_LADA_VESTA},
    {Vehicles::vehicle_tesla_cybertrack, GameConstants::VEHICLE_KEY_TESLA_CYBERTRACK,
     GameConstants::RC_NAME_PRICE_TESLA_CYBERTRACK},
    {Vehicles::vehicle_moster_track, GameConstants::VEHICLE_KEY_MOSTER_TRACK,
     GameConstants::RC_NAME_PRICE_MOSTER_TRACK},
    {Vehicles::vehicle_kamaz_master, GameConstants::VEHICLE_KEY_KAMAZ_MASTER,
     GameConstants::RC_NAME_PRICE_KAMAZ_MASTER},
    {Vehicles::vehicle_land_cruiser, GameConstants::VEHICLE_KEY_LAND_CRUISER,
     GameConstants::RC_NAME_PRICE_LAND_CRUISER},
    {Vehicles::vehicle_gelendwagen, GameConstants::VEHICLE_KEY_GELENDWAGEN, GameConstants::RC_NAME_PRICE_GELENDWAGEN},
    {Vehicles::vehicle_rump_buggy, GameConstants::VEHICLE_KEY_RUMP_BUGGY, GameConstants::RC_NAME_PRICE_RUMP_BUGGY},
    {Vehicles::vehicle_bmw_m3, GameConstants::VEHICLE_KEY_BMW_M3, GameConstants::RC_NAME_PRICE_BMW_M3},
    {Vehicles::vehicle_gazelle, GameConstants::VEHICLE_KEY_GAZELLE, GameConstants::RC_NAME_PRICE_GAZELLE},
    {Vehicles::vehicle_chernobog, GameConstants::VEHICLE_KEY_CHERNOBOG, GameConstants::RC_NAME_PRICE_CHERNOBOG},
    {Vehicles::vehicle_bus, GameConstants::VEHICLE_KEY_BUS, GameConstants::RC_NAME_PRICE_BUS},
    {Vehicles::vehicle_bmw_e34, GameConstants::VEHICLE_KEY_BMW_E34, GameConstants::RC_NAME_PRICE_BMW_E34},
    {Vehicles::vehicle_nissan_skyline_r34, GameConstants::VEHICLE_KEY_NISSAN_SKYLINE_R34,
     GameConstants::RC_NAME_PRICE_NISSAN_SKYLINE_R34},
    {Vehicles::vehicle_lixiang_l9, GameConstants::VEHICLE_KEY_LIXIANG_L9, GameConstants::RC_NAME_PRICE_LIXIANG_L9},
    {Vehicles::vehicle_toyota_camry, GameConstants::VEHICLE_KEY_TOYOTA_CAMRY,
     GameConstants::RC_NAME_PRICE_TOYOTA_CAMRY},
    {Vehicles::vehicle_toyota_supra, GameConstants::VEHICLE_KEY_TOYOTA_SUPRA,
     GameConstants::RC_NAME_PRICE_TOYOTA_SUPRA},
    {Vehicles::vehicle_merc_e63, GameConstants::VEHICLE_KEY_MERC_E63, GameConstants::RC_NAME_PRICE_MERC_E63},
    {Vehicles::vehicle_formula1, GameConstants::VEHICLE_KEY_FORMULA1, GameConstants::RC_NAME_PRICE_FORMULA1},
    {Vehicles::vehicle_dodge_challenger, GameConstants::VEHICLE_KEY_DODGE_CHALLENGER,
     GameConstants::RC_NAME_PRICE_DODGE_CHALLENGER},
};
static const ModelKeys& KeysOf(Vehicles vehicles) {
  auto found = std::ranges::find(s_ModelKeys, vehicles, &ModelKeys::Model);
  if (found == std::end(s_ModelKeys))
    throw std::out_of_range(fmt::format("vehicles: there is no model {}", int(vehicles)));
  return *found;
}
std::string VehiclesExtensions::ToKey(Vehicles vehicles) { return KeysOf(vehicles).Key; }
std::string VehiclesExtensions::ToPriceKey(Vehicles vehicles) { return KeysOf(vehicles).PriceKey; }

int VehicleCofiguraton::Price() const { return RemoteConfig::Get(VehiclesExtensions::ToPriceKey(Vehicle), m_Price); }
bool VehicleCofiguraton::IsPurchased() const { return Data::PlayerData::IsPurchasedVehicle(Id); }

}  // namespace Drav::VehicleManagment
