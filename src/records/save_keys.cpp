#include "records/save_keys.h"

namespace Drav::GameConstants {

// The keys that old local saves may hold. So the list keeps names that nothing writes today ("PlateIndex").
static std::vector<std::string> MakeMovableKeys() {
  static constexpr const char* tuning[] = {SAVE_KEY_VEHICLE_TUNING_BODY_COLOR,
                                           SAVE_KEY_VEHICLE_TUNING_LIVERY,
                                           SAVE_KEY_VEHICLE_TUNING_WINDOW_COLOR,
                                           SAVE_KEY_VEHICLE_TUNING_WINDOW_COLOR_SATURATION,
                                           SAVE_KEY_VEHICLE_TUNING_NEON_COLOR,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_INDEX,
                                           SAVE_KEY_VEHICLE_TUNING_PLATE_INDEX,
                                           SAVE_KEY_VEHICLE_TUNING_PLATE_NUMBER,
                                           SAVE_KEY_VEHICLE_TUNING_PLATE_AREA,
                                           SAVE_KEY_VEHICLE_TUNING_SPOILER_INDEX,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_OVERALL,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_FRONT,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_REAR,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_OVERALL,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_FRONT,
                                           SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_REAR,
                                           SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_OVERALL,
                                           SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_FRONT,
                                           SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_REAR};
  static constexpr const char* vehicles[] = {
      "8b08ad0bffb5493585a3e019ce2f62a7", "48e554a3e4b24e48acabf049e3dbd334", "f5451b81b68d4ccb9063d0ce424f88b0",
      "6e1c81c110ab4e23978e1a8870d5470e", "5f81b9574c764f1fb43be7efe18cb55f", "670a61dd658141dc80e25fc42a50e4d6",
      "d40a2615b9bf4954b41ed71da5ae6db3", "0c15da801d314d30a241729c198dbd06", "81348e1ccb8543e5ab3fa49bc8dfdc51",
      "d358c2a845dd457884016eca4747e705", "8ef77449654447188fc0a422fcde904f", "dfe5805858ea4c43a084cd74a0f47f31",
      "64280b8e1fa341e68c7a6fb6f1de1039", "90be9aa74327467494f7b711d3d46b00", "11243c05766a439ca4e2bde0202de879",
      "7c16510b69954f5d866885c5a0b49c7f"};
  std::vector<std::string> keys{SAVE_KEY_MONEY, SAVE_KEY_DATA_IS_MOVED_NETWORK};
  auto tuningOf = [&](int vehicle) {
    for (const char* name : tuning) keys.push_back(name + std::string(vehicles[vehicle]));
  };
  auto ownershipOf = [&](int vehicle) { keys.push_back(SAVE_KEY_VEHICLE_PURSHASE + std::string(vehicles[vehicle])); };
  tuningOf(0);
  keys.push_back(SAVE_KEY_VEHICLE_IS_MODIFIED_SUSPENSION);
  tuningOf(1);
  ownershipOf(9);
  keys.push_back(SAVE_KEY_DAILY_REWARDS_LAST_REWARD_CLAIMED_DAY);
  keys.push_back(SAVE_KEY_DAILY_REWARDS_CURRENT_DAY);
  keys.push_back("daily_rewards_last_claim_time");
  for (int vehicle = 2; vehicle < 16; ++vehicle) tuningOf(vehicle);
  for (int vehicle : {1, 5, 6, 7, 8, 13, 11, 10}) ownershipOf(vehicle);
  keys.push_back(SAVE_KEY_PLAYER_NICKNAME);
  return keys;
}

const std::vector<std::string>& SAVE_KEYS_IN_CLOUD_MOVABLE() {
  static const std::vector<std::string> keys = MakeMovableKeys();
  return keys;
}

}  // namespace Drav::GameConstants
