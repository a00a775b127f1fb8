/*
 * Maps the player's values to keys of the current save, often a fixed prefix with a vehicle id,
 * level id or mode number behind it. Saves() asks for the store on each call, so a replaced store
 * is used from the next call on. Tuning is read and written through the same EachTuningField list,
 * while decals are one JSON text and upgrades one document per vehicle. Buying a vehicle and
 * changing the nickname also raise events, after the value is saved.
 */
#include "data/player_data.h"

#include "data/game_data.h"
#include "data/saved_document.h"
#include "data/tuning_fields.h"
#include "data/vehicle_configuration_base.h"
#include "engine/core/random.h"
#include "engine/core/reset.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/types/document.h"
#include "foundation/game_events.h"
#include "platform/bridge/remote_config.h"
#include "records/decal_data_utility.h"
#include "records/nickname_rules.h"
#include "records/prices.h"
#include "records/remote_settings.h"
#include "records/save_keys.h"

namespace Drav::Data {

using Events::GameEvents;
using Kelto::LiveryCreatorSystem::DecalDataUtility;
namespace Save = GameConstants;

static ISaveProvider& Saves() { return GameData::Current(); }

// The first call makes all three. It takes their starting balances from the remote settings of that moment.
static std::array<PlayerCurrency, 3>& Currencies() {
  // The order is fixed: Money, Crystals and Cards pick their element by the index 0, 1 or 2.
  static std::array<PlayerCurrency, 3> all{
      PlayerCurrency(Save::SAVE_KEY_MONEY,
                     RemoteConfig::Get(Save::RC_NAME_PLAYER_STARTING_MONEY, Save::PLAYER_STARTING_MONEY),
                     &GameEvents::InvokeMoneyChanged),
      PlayerCurrency(Save::SAVE_KEY_CRYSTALS,
                     RemoteConfig::Get(Save::RC_NAME_PLAYER_STARTING_CRYSTALS, Save::PLAYER_STARTING_CRYSTALS),
                     &GameEvents::InvokeCrystalsChanged),
      PlayerCurrency(Save::SAVE_KEY_CARDS,
                     RemoteConfig::Get(Save::RC_NAME_PLAYER_STARTING_CARDS, Save::PLAYER_STARTING_CARDS),
                     &GameEvents::InvokeCardsChanged)};
  return all;
}
// The count of unheard earnings lives in these static objects and not in the save, so it has to be
// dropped by hand at a reset.
static const engine::AtReset s_AtReset{[] {
  for (PlayerCurrency& currency : Currencies()) currency.TakeUnheard();
}};
PlayerCurrency& PlayerData::Money() { return Currencies()[0]; }
PlayerCurrency& PlayerData::Crystals() { return Currencies()[1]; }
PlayerCurrency& PlayerData::Cards() { return Currencies()[2]; }

// In these three, value comes in as the default and goes out as the saved value, so a missing key
// leaves it as it was.
static void ReadSaved(const std::string& key, int32_t& value) { value = Saves().GetInt(key, value); }
static void ReadSaved(const std::string& key, float& value) { value = Saves().GetFloat(key, value); }
static void ReadSaved(const std::string& key, std::string& value) { value = Saves().GetString(key, value); }
static void WriteSaved(const std::string& key, int32_t value) { Saves().SetInt(key, value); }
static void WriteSaved(const std::string& key, float value) { Saves().SetFloat(key, value); }
static void WriteSaved(const std::string& key, const std::string& value) { Saves().SetString(key, value); }
// The plate type is saved as its number, Square as 4 for example, so the numbers of the enum are
// part of the save format.
static void WriteSaved(const std::string& key, VehicleManagment::NumberPlateType value) {
  Saves().SetInt(key, int(value));
}

// Starts each field from the vehicle's default, or from a plain default configuration if it has
// none, and lets a saved value replace it. The repaired result goes to the caller and the saved
// fields stay as they are.
PlayerData::VehicleTuningData PlayerData::GetTuningData(const VehicleConfigurationBase& vehicle) {
  static const VehicleTiningDefaultConfig usual;
  const VehicleTiningDefaultConfig& config = vehicle.TuningDeafaultConfig ? *vehicle.TuningDeafaultConfig : usual;
  VehicleTuningData data;
  EachTuningField([&](const TuningKeys& keys, auto value, auto start) {
    // The copy has the type of the default, and that type picks the ReadSaved overload. The cast
    // below then turns it into the field's own type, which the plate type needs, as there is no
    // ReadSaved for the enum.
    auto saved = config.*start;
    ReadSaved(keys.Save + vehicle.Id, saved);
    data.*value = std::remove_reference_t<decltype(data.*value)>(saved);
  });
  data.Decals = GetDecals(vehicle.Id);
  // Comes last because it checks the decals too and drops those that the catalogue doesn't know.
  data.TryFix(&vehicle);
  return data;
}

// Each field gets its own key, the prefix and then the id, so the wheel index of "car" is under
// "WheelIndexcar". Nothing is checked here; GetTuningData repairs on reading.
void PlayerData::SetTuningData(const std::string& vehicleId, const VehicleTuningData& data) {
  EachTuningField([&](const TuningKeys& keys, auto value, auto) { WriteSaved(keys.Save + vehicleId, data.*value); });
  SetDecals(vehicleId, data.Decals);
}

// A text that can't be read counts as an empty list. Only the first such text is copied to the
// "_damaged" key; a later one doesn't replace that copy.
PlayerData::Decals PlayerData::GetDecals(const std::string& vehicleId) {
  std::string key = Save::SAVE_KEY_VEHICLE_TUNING_LIVERY_DECALS + vehicleId;
  std::string text = Saves().GetString(key, "");
  auto decals = DecalDataUtility::FromJson(text);
  // The next change would replace the list that can't be read, so a copy is kept first.
  if (!decals && !Saves().HasKey(key + "_damaged")) Saves().SetString(key + "_damaged", text);
  return decals.value_or(Decals());
}

// An empty list gives an empty text, and then the key is removed, so a car without decals leaves
// no entry in the save.
void PlayerData::SetDecals(const std::string& vehicleId, const Decals& decals) {
  std::string key = Save::SAVE_KEY_VEHICLE_TUNING_LIVERY_DECALS + vehicleId, text = DecalDataUtility::ToJson(decals);
  if (!text.empty())
    Saves().SetString(key, text);
  else if (Saves().HasKey(key))
    Saves().DeleteKey(key);
}

// Without separators, as stored saves have it. A few pairs of elements share a key.
static std::string ElementKey(const std::string& vehicleId, PlayerData::TuningType type, int index) {
  // Type 4 and index 3 of "car" end in "car43". Type 1 with index 11 and type 11 with index 1
  // would both end in "111".
  return fmt::format("{}{}{}{}", Save::SAVE_KEY_VEHICLE_TUNING_PURCHASED_ELEMENT, vehicleId, int(type), index);
}
// defaultValue answers for an element that was never written, so the caller decides whether it
// counts as owned from the start.
bool PlayerData::GetTuningPurchasedElement(const std::string& vehicleId, TuningType type, int index,
                                           bool defaultValue) {
  return Saves().GetBool(ElementKey(vehicleId, type, index), defaultValue);
}
void PlayerData::SetTuningPurchasedElement(const std::string& vehicleId, TuningType type, int index, bool value) {
  Saves().SetBool(ElementKey(vehicleId, type, index), value);
}
int PlayerData::GetInstalledSuspensionIndex(const std::string& vehicleId) {
  return Saves().GetInt(Save::SAVE_KEY_VEHICLE_INSTALLED_SUSPENSION_INDEX + vehicleId, 0);
}
void PlayerData::SetInstalledSuspensionIndex(const std::string& vehicleId, int index) {
  Saves().SetInt(Save::SAVE_KEY_VEHICLE_INSTALLED_SUSPENSION_INDEX + vehicleId, index);
}

// Loading and saving both take the key and the format from here, so they can't drift apart.
static SavedDocument<PlayerData::VehicleUpgradeData> UpgradesOf(const std::string& vehicleId) {
  return {Save::SAVE_KEY_VEHICLE_UPGRADE_DATA + vehicleId, "Upgrades of " + vehicleId, engine::PlainFormat};
}
// data starts with every level at 0 and keeps that if there is no saved document or it can't be
// read.
PlayerData::VehicleUpgradeData PlayerData::GetUpgradeData(const std::string& vehicleId) {
  VehicleUpgradeData data;
  UpgradesOf(vehicleId).Load(data);
  return data;
}
void PlayerData::SetUpgradeData(const std::string& vehicleId, const VehicleUpgradeData& data) {
  UpgradesOf(vehicleId).Save(data);
}

// A missing entry means a full tank, so the vehicle's capacity is the default. SetVehicleData
// stores nothing, so it never changes this result.
VehicleData PlayerData::GetVehicleData(const VehicleConfigurationBase& vehicle) {
  return {Saves().GetFloat(Save::SAVE_KEY_VEHICLE_DATA_ENGINE_FUEL + vehicle.Id, vehicle.EngineFuelTankCapacity),
          Saves().GetFloat(Save::SAVE_KEY_VEHICLE_DATA_NITRO_FUEL + vehicle.Id, vehicle.NitroFuelTankCapacity)};
}

// An empty id is refused first, as it would look up the bare prefix as if that were a vehicle.
bool PlayerData::IsPurchasedVehicle(const std::string& vehicleId) {
  return !vehicleId.empty() && Saves().GetBool(Save::SAVE_KEY_VEHICLE_PURSHASE + vehicleId, false);
}
// Saved before the event, so that a listener already finds the vehicle among the owned ones.
void PlayerData::PurchaseVehicle(const std::string& vehicleId) {
  Saves().SetBool(Save::SAVE_KEY_VEHICLE_PURSHASE + vehicleId, true);
  GameEvents::OnVehicleOwned();
}
// Stores false and keeps the key. Unlike PurchaseVehicle, it raises no event.
void PlayerData::UnPurchaseVehicle(const std::string& vehicleId) {
  Saves().SetBool(Save::SAVE_KEY_VEHICLE_PURSHASE + vehicleId, false);
}

// A saved or default name wins if it isn't empty. Otherwise one is chosen and stored, or the next
// call could draw another random number. Storing goes through SetNickName, so this getter can
// raise OnNickNameChanged.
std::string PlayerData::GetNickName() {
  std::string name = Saves().GetString(Save::SAVE_KEY_PLAYER_NICKNAME, Save::PLAYER_NICKNAME_DEFAULT);
  if (!name.empty()) return name;
  name = PortalNickName();
  if (name.empty()) name = fmt::format("{} {}", engine::Translate("key_player"), engine::random.Range(0, 1000));
  SetNickName(name);
  return name;
}
void PlayerData::SetNickName(const std::string& newNickName) {
  if (newNickName.empty()) return;
  Saves().SetString(Save::SAVE_KEY_PLAYER_NICKNAME, newNickName);
  OnNickNameChanged(newNickName);
}
std::string PlayerData::GetUserExtId() { return Saves().GetString(Save::SAVE_KEY_PLAYER_EXT_ID, ""); }
void PlayerData::SetUserExtId(const std::string& userExtId) {
  Saves().SetString(Save::SAVE_KEY_PLAYER_EXT_ID, userExtId);
}
int64_t PlayerData::GetFirstLaunchTimestamp() { return Saves().GetLong(Save::SAVE_KEY_PLAYER_FIRST_LAUNCH, 0); }
void PlayerData::SetFirstLaunchTimestamp(int64_t time) { Saves().SetLong(Save::SAVE_KEY_PLAYER_FIRST_LAUNCH, time); }

// The mode's number is part of the key, so renumbering SceneMode would hand one mode's saved
// values to another.
static std::string ModeKey(const char* name, SceneMode mode) { return name + std::to_string(int(mode)); }

// A missing key reads as true, and asking stores false. The question itself uses up the answer, so
// a caller that needs it twice must keep the result.
static bool TrueOnce(const std::string& key) {
  if (!Saves().GetBool(key, true)) return false;
  Saves().SetBool(key, false);
  return true;
}

// The setters of best scores and times store what they get without comparing; whether it is a
// record is for the caller to decide.
int PlayerData::GetBestScore() { return Saves().GetInt(Save::SAVE_KEY_PLAYER_BEST_SCORE, 0); }
void PlayerData::SetBestScore(int value) { Saves().SetInt(Save::SAVE_KEY_PLAYER_BEST_SCORE, value); }
int PlayerData::GetTotalScore() { return Saves().GetInt(Save::SAVE_KEY_PLAYER_TOTAL_SCORE, 0); }
void PlayerData::SetTotalScore(int value) { Saves().SetInt(Save::SAVE_KEY_PLAYER_TOTAL_SCORE, value); }
// Summed in 64 bits and then limited, so INT32_MAX - 1 plus 5 gives INT32_MAX instead of wrapping
// to a negative total. A negative value lowers the total.
int PlayerData::GetAndAddTotalScore(int value) {
  int total = int(std::clamp<int64_t>(int64_t(GetTotalScore()) + value, INT32_MIN, INT32_MAX));
  SetTotalScore(total);
  return total;
}
int PlayerData::GetBestTime(const std::string& levelId, int defaultTime) {
  return Saves().GetInt(Save::SAVE_KEY_PLAYER_BEST_TIME + levelId, defaultTime);
}
void PlayerData::SetBestTime(const std::string& levelId, int milliseconds) {
  Saves().SetInt(Save::SAVE_KEY_PLAYER_BEST_TIME + levelId, milliseconds);
}
bool PlayerData::IsFirstLaunchInGameplay(SceneMode mode) {
  return TrueOnce(ModeKey(Save::SAVE_KEY_IS_FIRST_LAUNCH_GAMEPLAY, mode));
}
bool PlayerData::IsFirstCompleteLevel(const std::string& levelId) {
  return TrueOnce(Save::SAVE_KEY_IS_FIRST_COMPLETE_LEVEL_GAMEPLAY + levelId);
}
// Nothing here counts up; the caller reads the number and stores the next one.
int PlayerData::GetLaunches(SceneMode mode) { return Saves().GetInt(ModeKey(Save::SAVE_KEY_PLAYER_LAUNCHES, mode), 0); }
void PlayerData::SetLaunches(SceneMode mode, int launches) {
  Saves().SetInt(ModeKey(Save::SAVE_KEY_PLAYER_LAUNCHES, mode), launches);
}
float PlayerData::GetLowriderBestScore() { return Saves().GetFloat(Save::SAVE_KEY_LOWRIDER_BEST_SCORE, 0); }
void PlayerData::SetLowriderBestScore(float score) { Saves().SetFloat(Save::SAVE_KEY_LOWRIDER_BEST_SCORE, score); }

// Days start at 1 while the last claimed day starts at 0, so a new player is on day 1 with nothing
// claimed yet.
int PlayerData::DailyRewardGetDay() { return Saves().GetInt(Save::SAVE_KEY_DAILY_REWARDS_CURRENT_DAY, 1); }
void PlayerData::DailyRewardSetDay(int day) { Saves().SetInt(Save::SAVE_KEY_DAILY_REWARDS_CURRENT_DAY, day); }
int PlayerData::DailyRewardGetClaimedDay() {
  return Saves().GetInt(Save::SAVE_KEY_DAILY_REWARDS_LAST_REWARD_CLAIMED_DAY, 0);
}
void PlayerData::DailyRewardSetClaimedDay(int day) {
  Saves().SetInt(Save::SAVE_KEY_DAILY_REWARDS_LAST_REWARD_CLAIMED_DAY, day);
}
int64_t PlayerData::DailyRewardGetTimestamp(int64_t defaultValue) {
  return Saves().GetLong(Save::SAVE_KEY_DAILY_REWARDS_LAST_CLAIM_TIMESTAMP, defaultValue);
}
void PlayerData::DailyRewardSetTimestamp(int64_t timestamp) {
  Saves().SetLong(Save::SAVE_KEY_DAILY_REWARDS_LAST_CLAIM_TIMESTAMP, timestamp);
}

}  // namespace Drav::Data
