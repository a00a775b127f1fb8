#pragma once
// Describes a car model: its name, price, tanks, handling, tuning and garage framing.
#include "data/vehicle_configuration_base.h"
#include "engine/text/localization.h"
#include "vehicle_sim/vehicle_physics.h"

namespace Drav::VehicleManagment {

// Every car model. The names are keys of remote prices and analytics, the numbers stand in assets; 16 is free.
enum class Vehicles : uint8_t {
  vehicle_zaz,
  vehicle_moscvich,
  vehicle_buggy,
  vehicle_lada_2107,
  vehicle_lada_2114,
  vehicle_lada_niva,
  vehicle_lada_2112,
  vehicle_lada_priora,
  vehicle_yaz_buhanka,
  vehicle_gaz_volga,
  vehicle_lada_vesta,
  vehicle_tesla_cybertrack,
  vehicle_moster_track,
  vehicle_kamaz_master,
  vehicle_land_cruiser,
  vehicle_gelendwagen,
  vehicle_rump_buggy = 17,
  vehicle_bmw_m3,
  vehicle_gazelle,
  vehicle_chernobog,
  vehicle_bus,
  vehicle_bmw_e34,
  vehicle_nissan_skyline_r34,
  vehicle_lixiang_l9,
  vehicle_toyota_camry,
  vehicle_toyota_supra,
  vehicle_merc_e63,
  vehicle_formula1,
  vehicle_dodge_challenger,
};
ENUM(Vehicles, vehicle_zaz, vehicle_moscvich, vehicle_buggy, vehicle_lada_2107, vehicle_lada_2114, vehicle_lada_niva,
     vehicle_lada_2112, vehicle_lada_priora, vehicle_yaz_buhanka, vehicle_gaz_volga, vehicle_lada_vesta,
     vehicle_tesla_cybertrack, vehicle_moster_track, vehicle_kamaz_master, vehicle_land_cruiser, vehicle_gelendwagen,
     vehicle_rump_buggy, vehicle_bmw_m3, vehicle_gazelle, vehicle_chernobog, vehicle_bus, vehicle_bmw_e34,
     vehicle_nissan_skyline_r34, vehicle_lixiang_l9, vehicle_toyota_camry, vehicle_toyota_supra, vehicle_merc_e63,
     vehicle_formula1, vehicle_dodge_challenger)

struct VehiclesExtensions {  // both throw std::out_of_range for a number that is no model
  static std::string ToKey(Vehicles vehicles);
  static std::string ToPriceKey(Vehicles vehicles);
};

enum class VehicleType : uint8_t { Car, SUV };
ENUM(VehicleType, Car, SUV)
enum class UnlockType : uint8_t { Free, Purchasable, InDailyReward, Quest, WheelOfFortune };
ENUM(UnlockType, Free, Purchasable, InDailyReward, Quest, WheelOfFortune)

struct GarageCameraSettings {
  CLASS(GarageCameraSettings, void)
 public:
  float MinDistance = 4, MaxDistance = 8;  // of the orbit, metres
  float YOffset = 0.6f;                    // height of its centre
};
class VehicleCameraSettings : public engine::Asset {
  CLASS(VehicleCameraSettings, engine::Asset)
 public:
  VehicleManagment::GarageCameraSettings GarageCameraSettings;
};

class VehicleCofiguraton : public Data::VehicleConfigurationBase {
  CLASS(VehicleCofiguraton, Data::VehicleConfigurationBase)
 public:
  Vehicles Vehicle{};
  VehicleManagment::VehicleType VehicleType = VehicleType::Car;
  engine::Term Name;
  VehicleManagment::UnlockType UnlockType = UnlockType::Purchasable;
  Drav::TypeCurrency TypeCurrency{};
  float NicknameOffsetY = 0;  // metres
  engine::Ref<Physics::VehiclePhysics> PhysicsDefault;
  engine::Ref<Physics::VehiclePhysics> PhysicsDrift;  // may be none
  engine::Ref<VehicleCameraSettings> CameraSettings;
  engine::Ref<engine::Asset> DriftConfig;

  int Price() const;  // remote, or the model's own
  bool IsPurchased() const;
  bool IsCollectible() const {
    using enum VehicleManagment::UnlockType;
    return UnlockType == InDailyReward || UnlockType == Quest || UnlockType == WheelOfFortune;
  }

 private:
  int m_Price = 1000;
};

}  // namespace Drav::VehicleManagment
