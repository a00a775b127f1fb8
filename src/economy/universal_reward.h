#pragma once
// Everything that the player wins is shown to him one by one, and is his when he takes it. What he hasn't taken yet is
// saved and comes again.
//
//   UniversalReward::ShowAddMoney(500);
//   UniversalReward::ShowReward(reward, 2, {}, "key_received_tournament_reward");
#include <functional>

#include "customisation/number_plates.h"
#include "economy/rewards.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI::Common::Rewards {

using Kelto::RewardSystem::RewardIcon;
using Kelto::RewardSystem::UniversalRewardRarity;
using VehicleManagment::NumberPlateData;
using VehicleManagment::VehicleCofiguraton;
using VehicleManagment::Tuning::TuningType;

enum class RewardType : uint8_t { Money, Crystals, Vehicle, Tuning, NoAds, ShopItem, Reward, NumberPlate };
ENUM(RewardType, Money, Crystals, Vehicle, Tuning, NoAds, ShopItem, Reward, NumberPlate)

struct RewardLook {
  RewardIcon Icon;
  std::string Name, Amount;
};

class BaseRewardData {  // one that waits
  CLASS(BaseRewardData, void)
 public:
  virtual ~BaseRewardData() = default;
  RewardType Type = RewardType::Money;
  std::string TitleViewLocalizationKey;  // "": the usual title
  // Not saved: what comes back from a save is always credited.
  bool GivePlayerOnUse = true, IsUsed = false, NeedSave = true;
  std::function<void()> OnUsed;

  virtual UniversalRewardRarity Rarity() const { return UniversalRewardRarity::Common; }
  virtual RewardLook Look() const = 0;
  // False when what it gives can't be credited now, because the scene lacks whoever keeps it: then it stays saved.
  bool Use();

 protected:
  virtual bool Credit() = 0;
};

class IntRewardData : public BaseRewardData {
  CLASS(IntRewardData, BaseRewardData)
 public:
  int32_t Amount = 0;
  bool IsEarn = false;
  RewardLook Look() const override;

 protected:
  bool Credit() override;
};
class VehicleRewardData : public BaseRewardData {
  CLASS(VehicleRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  RewardLook Look() const override;

 protected:
  bool Credit() override;
};
class TuningRewardData : public BaseRewardData {
  CLASS(TuningRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  TuningType TypeTuning = TuningType::None;
  int32_t IndexTuning = 0;
  RewardLook Look() const override;

 protected:
  bool Credit() override;
};
class NoAdsRewardData : public BaseRewardData {  // tells of it, and gives nothing
  CLASS(NoAdsRewardData, BaseRewardData)
 public:
  RewardLook Look() const override;

 protected:
  bool Credit() override { return true; }
};
class ShopItemRewardData : public BaseRewardData {
  CLASS(ShopItemRewardData, BaseRewardData)
 public:
  std::string ShopItemID;
  RewardLook Look() const override;
  // The shop connects these.
  static inline std::function<RewardLook(const std::string& id)> LookOf;
  static inline std::function<bool(const std::string& id)> GiveOut;

 protected:
  bool Credit() override;
};
class RewardData : public BaseRewardData {
  CLASS(RewardData, BaseRewardData)
 public:
  Drav::Reward Reward;
  float NumericMultiplier = 1;
  UniversalRewardRarity Rarity() const override;
  RewardLook Look() const override;

 protected:
  bool Credit() override;
};
class NumberPlateRewardData : public BaseRewardData {
  CLASS(NumberPlateRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  NumberPlateData PlateData;
  RewardLook Look() const override;
  // Whoever keeps the plates connects this; a plate that the car has already isn't added twice.
  static inline std::function<bool(const std::string& vehicleId, const NumberPlateData& plate)> AddPlateToVehicle;

 protected:
  bool Credit() override;
};

class UniversalRewardPanel : public BasePanel {
  CLASS(UniversalRewardPanel, BasePanel)
 public:
  bool IsBusy = false;  // until the player takes what is shown
  void Show(BaseRewardData& data, size_t following);
  void Use();

 private:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextName, m_TextAmount, m_TextGlyph, m_TextFollowing;
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<engine::SceneObject> m_Legendary;
  UniversalString m_DefaultTitle;
};

class UniversalReward {
 public:
  static constexpr const char* SAVE_KEY = "UNIVERSAL_REWARD_SAVE";
  static inline engine::Event<> OnGiveOutReward;  // one was taken
  static bool IsActive() { return m_ProccessIsActive; }

  // addOnUse false: it was credited already, and is only shown.
  static void ShowAddMoney(int amount, bool addOnUse = true, std::function<void()> onUse = {}, bool isEarn = true);
  static void ShowAddCrystals(int amount, bool addOnUse = true, std::function<void()> onUse = {}, bool isEarn = true);
  static void ShowUnlockVehicle(const VehicleCofiguraton* config, bool addOnUse = true,
                                std::function<void()> onUse = {});
  static void ShowUnlockTuning(const VehicleCofiguraton* config, TuningType tuningType, int index, bool addOnUse = true,
                               std::function<void()> onUse = {});
  static void ShowUnlockNoAds(bool addOnUse = true, std::function<void()> onUse = {});
  static void ShowShopItem(const std::string& shopItemId, bool addOnUse = true, std::function<void()> onUse = {});
  static void ShowReward(const Drav::Reward& reward, float numericMultiplier = 1, std::function<void()> onUse = {},
                         const std::string& titleViewLocalizationKey = {});
  static void ShowRewardsPack(const RewardsPack& rewardsPack, float numericMultiplier = 1,
                              std::function<void()> onUse = {}, const std::string& titleViewLocalizationKey = {});
  static void ShowNumberPlate(const std::string& vehicleId, const NumberPlateData& plateData, bool addOnUse,
                              std::function<void()> onUse = {}, const std::string& titleViewLocalizationKey = {});

  static void TryRestoredDatasFromSave();
  static void Forget();  // as when the program starts

 private:
  template <class T> static std::unique_ptr<T> New(RewardType type, bool addOnUse, std::function<void()> onUse);
  static void Enqueue(std::unique_ptr<BaseRewardData> data);
  static void KnowSaved();
  static void Save();
  static void StartProcess();
  static engine::Task<void> Present();
  static UniversalRewardPanel* Panel();

  static inline bool m_ProccessIsActive = false;
  static inline engine::Ref<UniversalRewardPanel> m_Panel;
};

class UniversalRewardRestorer : public engine::Component {  // shows in the garage what wasn't taken
  CLASS(UniversalRewardRestorer, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Task<void> Restore();
  float _restoreDelay = 1;
};

}  // namespace Drav::UI::Common::Rewards

namespace Drav {
using UI::Common::Rewards::UniversalReward;
}
