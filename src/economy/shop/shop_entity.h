#pragma once
// What everything in the shop is made of. An item or a group is a configuration asset that holds components, one for
// each concern: when it is on offer, how it is paid, how often it may be bought, what it gives. Components with a state
// of their own write it into the entity's record; the shop manager saves all records as one document.
#include "data/player_currency.h"
#include "economy/universal_reward.h"
#include "engine/scene/content.h"
#include "foundation/conditions.h"
#include "foundation/schedules.h"
#include "foundation/time_formatter.h"

namespace Kelto::ShopSystem {

class ShopEntity;
class ShopItem;
class ShopItemGroup;
class ShopManager;
using Drav::PrivilegeType;
using RewardSystem::Reward;

enum class AvailabilityType : int32_t { Permanent, Temporary, BetweenDates, Interval };
ENUM(AvailabilityType, Permanent, Temporary, BetweenDates, Interval)
enum class ShopItemPaymentType : int32_t { Currency = 1, RewardAD = 2, Free = 3 };
ENUM(ShopItemPaymentType, Currency, RewardAD, Free)
enum class ShopCurrencyType : int32_t { Soft, Hard };
ENUM(ShopCurrencyType, Soft, Hard)
enum class ShopItemPurchaseLimitationsType : int32_t { NoLimits, PermanentLimits, TemporaryLimits, PrivilegeLimits };
ENUM(ShopItemPurchaseLimitationsType, NoLimits, PermanentLimits, TemporaryLimits, PrivilegeLimits)

enum class ShopItemTag : int32_t { None, Sale, BestSeller, Top, BonusX2 };
ENUM(ShopItemTag, None, Sale, BestSeller, Top, BonusX2)
struct ShopItemTagHelper {
  static std::string GetLocalizeTag(ShopItemTag tag);
  static engine::Color GetColorTag(ShopItemTag tag);
};

// ---- Records of what is saved ----

struct ShopRecord {  // base of the states that components save
  CLASS(ShopRecord, void)
 public:
  virtual ~ShopRecord() = default;
  template <class T> const T* As() const {  // none, with a line in the log, when a save holds another kind here
    auto* record = dynamic_cast<const T*>(this);
    if (!record)
      engine::LogError("Error Convert Type!!! Type: {}. Exception: another kind was saved", T::StaticType().Name);
    return record;
  }
};
struct ShopEntityComponentSaveData {
  CLASS(ShopEntityComponentSaveData, void)
 public:
  std::string typeComponent;
  std::unique_ptr<ShopRecord> data;
};
struct ShopEntitySaveData {
  CLASS(ShopEntitySaveData, void)
 public:
  std::string entityID;
  std::vector<ShopEntityComponentSaveData> componentsDatas;
  std::unique_ptr<ShopRecord> additionalEntityData;
  bool Empty() const { return componentsDatas.empty() && !additionalEntityData; }
};

// ---- Base ----

class ShopEntityComponent {
  CLASS(ShopEntityComponent, void)
 public:
  virtual ~ShopEntityComponent() = default;
  virtual const char* TypeComponent() const = 0;  // the key under which its state is saved
  virtual void Init(ShopEntity& entity, ShopManager& shopManager);
  virtual std::unique_ptr<ShopRecord> CaptureData() const { return nullptr; }
  virtual void RestoreData(const ShopRecord&) {}

 protected:
  engine::Ref<ShopManager> _shopManager;
  ShopEntity* _entity = nullptr;
};

class ShopEntity : public engine::Asset {
  CLASS(ShopEntity, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }
  void InitEntity(ShopManager& shopManager, std::vector<ShopEntityComponent*> components);
  ShopEntitySaveData CaptureData() const;  // empty: nothing to save
  void RestoreData(const ShopEntitySaveData& record);
  virtual std::unique_ptr<ShopRecord> CaptureAdditionalData() const { return nullptr; }
  virtual void RestoreAdditionalData(const ShopRecord&) {}

 protected:
  std::string _uniqueID;  // among its kind; stands in saves
  engine::Ref<ShopManager> _shopManager;

 private:
  std::vector<ShopEntityComponent*> _components;
};

class ShopItemComponent : public ShopEntityComponent {
  CLASS(ShopItemComponent, ShopEntityComponent)
 public:
  void Init(ShopEntity& entity, ShopManager& shopManager) override;
  virtual void SuccessPurchase() {}

 protected:
  ShopItem* _shopItem = nullptr;
};
class ShopItemGroupComponent : public ShopEntityComponent {
  CLASS(ShopItemGroupComponent, ShopEntityComponent)
 public:
  void Init(ShopEntity& entity, ShopManager& shopManager) override;

 protected:
  ShopItemGroup* _shopItemGroup = nullptr;
};

// ---- When ----

// The rule, which is the same for items and groups.
class Availability {
 public:
  struct SaveData : ShopRecord {
    CLASS(SaveData, ShopRecord)
   public:
    int64_t endTime = 0, endCooldownTime = 0;
  };
  AvailabilityType TypeAvailability() const { return _type; }
  bool HasDuration() const { return _type == AvailabilityType::Temporary || _type == AvailabilityType::Interval; }
  bool StartManually() const { return _type == AvailabilityType::Temporary && _startManually; }
  int64_t EndTime() const;       // -1: it has none
  int64_t RemainedTime() const;  // seconds; -1: it doesn't end
  bool IsValid();
  void TryStartManual() { TrySetEndTime(true); }

 protected:
  template <class Self> static void DescribeRule(engine::Description<Self>& d);
  void Begin(ShopManager& shopManager);
  std::unique_ptr<ShopRecord> CaptureTimes() const;
  void RestoreTimes(const ShopRecord& record);

 private:
  void TrySetEndTime(bool isManualCall);

  AvailabilityType _type = AvailabilityType::Permanent;
  ConditionSystem::Conditions _conditions;
  Utils::CustomDate _startDate, _endDate;
  Utils::AutoTimeInterval _interval;
  Utils::DurationPreset _duration, _cooldown;
  bool _startManually = false;  // an offer that begins when it is first shown
  int64_t _endTime = 0, _endCooldownTime = 0;
  engine::Ref<ShopManager> m_Shop;
};

template <class Component> class AvailabilityComponent : public Component, public Availability {
 public:
  const char* TypeComponent() const override { return "Availability"; }
  void Init(ShopEntity& entity, ShopManager& shopManager) override {
    Component::Init(entity, shopManager);
    Begin(shopManager);
  }
  std::unique_ptr<ShopRecord> CaptureData() const override { return CaptureTimes(); }
  void RestoreData(const ShopRecord& data) override { RestoreTimes(data); }
};
class ShopItemAvailability : public AvailabilityComponent<ShopItemComponent> {
  CLASS(ShopItemAvailability, ShopItemComponent)
};
class ShopItemGroupAvailability : public AvailabilityComponent<ShopItemGroupComponent> {
  CLASS(ShopItemGroupAvailability, ShopItemGroupComponent)
 public:
  bool IsValid();  // the group has its say too
};

// ---- How ----

class ShopItemPayment : public ShopItemComponent {
  CLASS(ShopItemPayment, ShopItemComponent)
 public:
  const char* TypeComponent() const override { return "Payment"; }
  ShopItemPaymentType PaymentType() const { return _type; }
  ShopCurrencyType CurrencyType() const { return _currencyType; }
  int CurrencyCost() const { return _currencyCost; }
  std::string RewardID() const;
  Drav::Data::PlayerCurrency* GetCurrency() const;
  engine::ui::Picture GetCurrencyIcon() const;
  bool CanPay() const;
  void Pay(std::function<void(bool)> onPaid);  // answers once

 private:
  ShopItemPaymentType _type = ShopItemPaymentType::Currency;
  ShopCurrencyType _currencyType = ShopCurrencyType::Soft;
  int32_t _currencyCost = 1;
  std::string _rewardID;
};

class ShopItemPurchaseLimitations : public ShopItemComponent {
  CLASS(ShopItemPurchaseLimitations, ShopItemComponent)
 public:
  struct SaveData : ShopRecord {
    CLASS(SaveData, ShopRecord)
   public:
    int32_t purchasesCount = 0;
    int64_t purchasesCountResetTime = 0;
  };
  using Type = ShopItemPurchaseLimitationsType;
  const char* TypeComponent() const override { return "PurchaseLimitations"; }
  void Init(ShopEntity& entity, ShopManager& shopManager) override;
  std::unique_ptr<ShopRecord> CaptureData() const override;
  void RestoreData(const ShopRecord& data) override;
  void SuccessPurchase() override;

  Type LimitationsType() const { return _type; }
  bool HasLimit() const { return _type != Type::NoLimits; }
  bool HasPurchaseCounter() const;
  int MaxPurchases() const;
  int CurrentPurchasesCount() const { return HasLimit() ? _purchasesCount : -1; }
  bool GetLimitHasBeenExceeded() const;
  std::string TextLimitCounter() const;
  int PurchasesLeft() const;            // -1: as many as one likes
  int64_t RemainedTimeToReset() const;  // seconds; -1 while more may be bought
  bool TryResetTemporaryLimits();
  void ResetLimitsFromGroup();

 private:
  Type _type = Type::NoLimits;
  int32_t _maxPurchasesForAllTime = 1, _maxPurchasesForPeriod = 1;
  Utils::AutoTimeInterval _intervalReset;
  PrivilegeType _exceedIfPrivilegeActive = PrivilegeType::NoAds;
  bool _canResetLimitsFromGroup = false;
  int32_t _purchasesCount = 0;
  int64_t _purchasesCountResetTime = 0;
};

// ---- What ----

class ShopRewards {  // in content a list of rewards
 public:
  const std::vector<Reward>& RewardItems() const { return _rewardItems; }
  bool CanApply() const;  // one of them would give something
  void ApplyRewards(bool useUniversalRewardView) const;
  static const engine::CustomValue& Custom();

 private:
  std::vector<Reward> _rewardItems;
};

class ShopItemReward : public ShopItemComponent {
  CLASS(ShopItemReward, ShopItemComponent)
 public:
  enum class UniversalRewardViewMode : int32_t {
    None,          // credited at once
    EachRewards,   // each is shown and taken
    ItemAsReward,  // the item is shown, and gives all when it is taken
  };
  const char* TypeComponent() const override { return "Reward"; }
  const ShopRewards& Rewards() const { return _rewards; }
  bool CanApply() const;
  void GiveOutRewards(bool skipUI) const;
  void SuccessPurchase() override { GiveOutRewards(false); }

 private:
  bool _showGratitudeAfterPurchase = true;
  bool m_NeedAll = false;  // only for sale while each of the rewards would give something: a kit with a car
  UniversalRewardViewMode _universalRewardViewMode = UniversalRewardViewMode::EachRewards;
  ShopRewards _rewards;
};
ENUM(ShopItemReward::UniversalRewardViewMode, None, EachRewards, ItemAsReward)

}  // namespace Kelto::ShopSystem
