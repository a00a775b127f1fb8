#pragma once
// Shows what the player has won, one thing after another on a screen of its own, and credits each when it is taken.
// Any scene can give a reward:
//
//   UniversalReward::ShowAddMoney(500, true);
//   UniversalReward::ShowReward(reward, 1, {}, "key_received_tournament_reward");
//   UniversalReward::ShowRewardsPack(pack);
//
// Waiting rewards are saved, so the player keeps them when the game ends. If the running scene can't credit a reward (a
// decal in a town without decals), it waits for the garage.
#include "data/saved_document.h"
#include "economy/reward_data.h"
#include "engine/core/hook.h"
#include "engine/scene/scene.h"

namespace Drav::UI::Common::Rewards {

class UniversalRewardPanel;

struct UniversalRewardSaveData {
  CLASS(UniversalRewardSaveData, void)
 public:
  std::vector<std::unique_ptr<BaseRewardData>> Items;  // the reward on the screen stands last
};

class UniversalReward {
 public:
  static constexpr const char* SAVE_KEY = "UNIVERSAL_REWARD_SAVE";
  using OnUse = BaseRewardData::OnUse;
  static inline engine::Event<> OnGiveOutReward;  // the player has taken a reward
  // True while the player drives. His rewards wait until he stops, so that they don't cover the road.
  static inline engine::Hook<bool()> IsDriving{"UniversalReward::IsDriving"};

  // `addOnUse` false: the reward was credited already, and is only shown.
  static void ShowAddMoney(int amount, bool addOnUse = true, OnUse onUse = {}, bool isEarn = true);
  static void ShowAddCrystals(int amount, bool addOnUse = true, OnUse onUse = {}, bool isEarn = true);
  static void ShowUnlockVehicle(const VehicleCofiguraton* config, bool addOnUse = true, OnUse onUse = {});
  static void ShowUnlockTuning(const VehicleCofiguraton* config, TuningType tuningType, int index, bool addOnUse = true,
                               OnUse onUse = {});
  static void ShowUnlockNoAds(bool addOnUse = true, OnUse onUse = {});
  static void ShowShopItem(const IPresentedItem* shopItem, bool addOnUse = true, OnUse onUse = {});
  static void ShowReward(const Reward& reward, float numericMultilier = 1, OnUse onUse = {},
                         std::string titleViewLocalizationKey = {});
  static void ShowRewardsPack(const RewardsPack& rewardsPack, float numericMultilier = 1, const OnUse& onUse = {},
                              const std::string& titleViewLocalizationKey = {});
  static void ShowNumberPlate(const std::string& vehicleID, const NumberPlateData& plateData, bool addOnUse = true,
                              OnUse onUse = {}, std::string titleViewLocalizationKey = {});

  static engine::ui::Picture ProvideIcon(const BaseRewardData& data);  // for money, crystals and cars

  static bool IsActive() { return m_ProccessIsActive; }
  static UniversalRewardPanel* Panel();  // none until a reward was shown
  static void TakeCurrent();             // credits the reward on the screen
  static size_t Waiting() { return s_Data.Items.size(); }
  static void TryRestoredDatasFromSave();  // shows rewards that were won earlier and not taken
  static void Forget();                    // clears the queue, as at the start of the program

 private:
  static void Enqueue(std::unique_ptr<BaseRewardData> data, bool addOnUse, OnUse onUse, std::string titleKey = {});
  static void ReadSave();
  static void Save() { s_Saved.Save(s_Data); }
  static void Run();
  static void ShowWaiting();
  static BaseRewardData* TakeNext();
  static UniversalRewardPanel* MakePanel();
  static engine::Task<void> Present(engine::CancelToken token);

  static inline UniversalRewardSaveData s_Data;
  static inline const Data::SavedDocument<UniversalRewardSaveData> s_Saved{SAVE_KEY, "Universal Reward Saves"};
  static inline BaseRewardData* m_CurrentReward = nullptr;
  static inline bool m_ProccessIsActive = false, s_SaveWasRead = false;
  static inline engine::CancelSource s_Run;
};

// Shows earlier rewards in the garage, a moment after the player arrives.
class UniversalRewardRestorer : public engine::Component {
  CLASS(UniversalRewardRestorer, engine::Component)
 protected:
  void OnStart() override { Restore().Detach(); }

 private:
  engine::Task<void> Restore();
  float _restoreDelay = 1;
};

}  // namespace Drav::UI::Common::Rewards

namespace Drav {

using UI::Common::Rewards::UniversalReward;

}  // namespace Drav
