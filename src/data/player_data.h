#pragma once
// The player's small values: money, owned vehicles and what was done to them, name, scores, and what he has already
// done once. Nothing is kept here; every call reads or writes the current save.
#include "data/chat_login.h"
#include "data/player_currency.h"
#include "engine/core/hook.h"
#include "records/scene_mode.h"
#include "records/vehicle_tuning_data.h"
#include "records/vehicle_upgrade_data.h"

namespace Drav::Data {

class VehicleConfigurationBase;

struct VehicleData {  // what a vehicle's tanks hold
  float EngineFuel = 0, NitroFuel = 0;
};

class PlayerData {
 public:
  using TuningType = VehicleManagment::Tuning::TuningType;
  using VehicleTuningData = VehicleManagment::VehicleTuningData;
  using VehicleUpgradeData = VehicleManagment::VehicleUpgradeData;
  using Decals = std::vector<Kelto::LiveryCreatorSystem::DecalData>;

  static PlayerCurrency& Money();
  static PlayerCurrency& Crystals();
  static PlayerCurrency& Cards();

  // Tuning. Values that the configuration doesn't know are replaced in the result, but not in the save.
  static VehicleTuningData GetTuningData(const VehicleConfigurationBase& vehicle);
  static void SetTuningData(const std::string& vehicleId, const VehicleTuningData& data);
  static Decals GetDecals(const std::string& vehicleId);
  static void SetDecals(const std::string& vehicleId, const Decals& decals);
  static bool GetTuningPurchasedElement(const std::string& vehicleId, TuningType type, int index, bool defaultValue);
  static void SetTuningPurchasedElement(const std::string& vehicleId, TuningType type, int index, bool value);
  static int GetInstalledSuspensionIndex(const std::string& vehicleId);
  static void SetInstalledSuspensionIndex(const std::string& vehicleId, int index);

  // Upgrades and fuel.
  static VehicleUpgradeData GetUpgradeData(const std::string& vehicleId);
  static void SetUpgradeData(const std::string& vehicleId, const VehicleUpgradeData& data);
  static VehicleData GetVehicleData(const VehicleConfigurationBase& vehicle);
  static void SetVehicleData(const std::string& vehicleId, const VehicleData& data) {}  // cars start with full tanks

  static bool IsPurchasedVehicle(const std::string& vehicleId);
  static void PurchaseVehicle(const std::string& vehicleId);
  static void UnPurchaseVehicle(const std::string& vehicleId);

  // The player. If he has no name yet, he gets the portal's or a random one.
  static std::string GetNickName();
  static void SetNickName(const std::string& newNickName);  // ignores an empty one
  static inline engine::Event<const std::string&> OnNickNameChanged;
  static inline engine::Hook<std::string()> PortalNickName{
      "PlayerData::PortalNickName"};  // "" when the portal has no signed-in user
  static std::string GetUserExtId();
  static void SetUserExtId(const std::string& userExtId);
  // The player's login at the present region's chat. Never show or log it, and send it only to that region's servers.
  static std::string GetUserIdentifier() { return ChatLogin::Present(); }
  static void SetUserIdentifier(const std::string& userId) { ChatLogin::Keep(userId); }
  static int64_t GetFirstLaunchTimestamp();
  static void SetFirstLaunchTimestamp(int64_t time);

  // Scores, and what the player has already done once.
  static int GetBestScore();
  static void SetBestScore(int value);
  static int GetTotalScore();
  static void SetTotalScore(int value);
  static int GetAndAddTotalScore(int value);  // the new total
  static int GetBestTime(const std::string& levelId, int defaultTime);
  static void SetBestTime(const std::string& levelId, int milliseconds);
  static bool IsFirstLaunchInGameplay(SceneMode mode);           // true once
  static bool IsFirstCompleteLevel(const std::string& levelId);  // true once
  static int GetLaunches(SceneMode mode);
  static void SetLaunches(SceneMode mode, int launches);
  static float GetPlaytime(SceneMode) { return -1; }  // isn't kept
  static void SetPlaytime(SceneMode, float) {}
  static float GetLowriderBestScore();
  static void SetLowriderBestScore(float score);

  static int DailyRewardGetDay();
  static void DailyRewardSetDay(int day);
  static int DailyRewardGetClaimedDay();
  static void DailyRewardSetClaimedDay(int day);
  static int64_t DailyRewardGetTimestamp(int64_t defaultValue);
  static void DailyRewardSetTimestamp(int64_t timestamp);
};

}  // namespace Drav::Data

namespace Drav {
using Data::PlayerData;
}
