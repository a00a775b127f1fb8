#pragma once
// Shows what the player has won, one thing after another on a screen of its own, and credits each when it is taken.
// Whoever gives a reward calls one of these from any scene:
//
//   UniversalReward::ShowAddMoney(500, true);
//   UniversalReward::ShowReward(reward, 1, {}, "key_received_tournament_reward");
//   UniversalReward::ShowRewardsPack(pack);
//
// What waits is saved, so nothing won is lost when the game ends. What the running scene can't credit (a decal in a
// town that knows none) waits for the garage.
#include <functional>

#include "data/saved_document.h"
#include "economy/rewards.h"
#include "engine/scene/scene.h"
#include "records/number_plates.h"

namespace Drav::UI::Common::Rewards {

using Kelto::RewardSystem::UniversalRewardRarity;
using VehicleManagment::NumberPlateData;
using VehicleManagment::VehicleCofiguraton;
using VehicleManagment::Tuning::TuningType;

class UniversalRewardPanel;

// What the shop sells, as the queue sees it.
class IPresentedItem {
 public:
  virtual ~IPresentedItem() = default;
  virtual const std::string& PresentedId() const = 0;
  virtual engine::ui::Picture PresentedIcon() const = 0;
  virtual std::string PresentedName() const = 0;
  virtual void GiveOutPresented() = 0;
};
class IPresentedItems {  // a scene's shop
 public:
  virtual ~IPresentedItems() = default;
  virtual IPresentedItem* FindPresented(const std::string& id) = 0;
};

enum class RewardType : uint8_t { Money, Crystals, Vehicle, Tuning, NoAds, ShopItem, Reward, NumberPlate };
ENUM(RewardType, Money, Crystals, Vehicle, Tuning, NoAds, ShopItem, Reward, NumberPlate)

class BaseRewardData {  // one thing that waits to be taken
  CLASS(BaseRewardData, void)
 public:
  using OnUse = std::function<void()>;
  RewardType Type{};
  std::string TitleViewLocalizationKey;  // "": the panel's own title
  bool GivePlayerOnUse = true;           // false: it was credited already, and is only shown
  bool IsUsed = false;
  OnUse OnUsed;

  virtual ~BaseRewardData() = default;
  virtual UniversalRewardRarity Rarity() const { return UniversalRewardRarity::Common; }
  virtual bool CanBeCreditedHere() const { return true; }  // the scene has what that takes
  virtual void Use();                                      // once

 protected:
  BaseRewardData() = default;
  explicit BaseRewardData(RewardType type) : Type(type) {}
  virtual void GiveOut() = 0;
  void Expect(RewardType type) const;  // throws for a damaged save
};

class IntRewardData : public BaseRewardData {
  CLASS(IntRewardData, BaseRewardData)
 public:
  int32_t Amount = 0;
  bool IsEarn = false;
  IntRewardData() = default;
  IntRewardData(RewardType type, int amount, bool isEarn) : BaseRewardData(type), Amount(amount), IsEarn(isEarn) {}

 protected:
  void GiveOut() override;
};

class VehicleRewardData : public BaseRewardData {
  CLASS(VehicleRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  VehicleRewardData() : BaseRewardData(RewardType::Vehicle) {}
  explicit VehicleRewardData(const VehicleCofiguraton& config);

 protected:
  void GiveOut() override;
};

class TuningRewardData : public BaseRewardData {
  CLASS(TuningRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  TuningType TypeTuning = TuningType::None;
  int32_t IndexTuning = 0;
  TuningRewardData() : BaseRewardData(RewardType::Tuning) {}
  TuningRewardData(const VehicleCofiguraton& config, TuningType type, int index);

 protected:
  void GiveOut() override;
};

class NoAdsRewardData : public BaseRewardData {  // only tells: the privilege comes from elsewhere
  CLASS(NoAdsRewardData, BaseRewardData)
 public:
  NoAdsRewardData() : BaseRewardData(RewardType::NoAds) {}
  void Use() override {
    if (GivePlayerOnUse && Type == RewardType::NoAds) BaseRewardData::Use();
  }

 protected:
  void GiveOut() override {}
};

class ShopItemRewardData : public BaseRewardData {
  CLASS(ShopItemRewardData, BaseRewardData)
 public:
  std::string ShopItemID;
  ShopItemRewardData() : BaseRewardData(RewardType::ShopItem) {}
  explicit ShopItemRewardData(const IPresentedItem& item)
      : BaseRewardData(RewardType::ShopItem), ShopItemID(item.PresentedId()) {}
  IPresentedItem* Item() const;
  bool CanBeCreditedHere() const override { return Item() != nullptr; }

 protected:
  void GiveOut() override;
};

class RewardData : public BaseRewardData {
  CLASS(RewardData, BaseRewardData)
 public:
  Drav::Reward Reward;
  float NumericMultiplier = 1;
  RewardData() : BaseRewardData(RewardType::Reward) {}
  RewardData(const Drav::Reward& reward, float numericMultiplier)
      : BaseRewardData(RewardType::Reward), Reward(reward), NumericMultiplier(numericMultiplier) {}
  UniversalRewardRarity Rarity() const override;
  bool CanBeCreditedHere() const override { return Reward.CanBeCreditedHere(); }

 protected:
  void GiveOut() override { Reward.GiveOutReward(NumericMultiplier); }
};

class NumberPlateRewardData : public BaseRewardData {
  CLASS(NumberPlateRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  NumberPlateData PlateData;
  NumberPlateRewardData() : BaseRewardData(RewardType::NumberPlate) {}
  NumberPlateRewardData(std::string vehicleId, NumberPlateData plate)
      : BaseRewardData(RewardType::NumberPlate), VehicleID(std::move(vehicleId)), PlateData(std::move(plate)) {}
  bool CanBeCreditedHere() const override;

 protected:
  void GiveOut() override;
};

struct UniversalRewardSaveData {
  CLASS(UniversalRewardSaveData, void)
 public:
  std::vector<std::unique_ptr<BaseRewardData>> Items;  // what is on the screen stands last
};

class UniversalReward {
 public:
  static constexpr const char* SAVE_KEY = "UNIVERSAL_REWARD_SAVE";
  using OnUse = BaseRewardData::OnUse;
  static inline engine::Event<> OnGiveOutReward;  // something was taken

  // `addOnUse` false: it was credited already, and is only shown.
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

  static engine::ui::Picture ProvideIcon(const BaseRewardData& data);  // of money, crystals and cars

  static bool IsActive() { return m_ProccessIsActive; }
  static UniversalRewardPanel* Panel();  // none until something was shown
  static void TakeCurrent();             // credits what is on the screen
  static size_t Waiting() { return s_Data.Items.size(); }
  static void TryRestoredDatasFromSave();  // shows what was won earlier and not taken
  static void Forget();                    // as when the program starts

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

// Stands in the garage: what was won earlier is shown there, a moment after the player arrives.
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
}
