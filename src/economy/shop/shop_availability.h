#pragma once
// Decides when an item or a group of the shop is on offer, and how often the player may buy it.
#include "economy/shop/shop_entity.h"
#include "foundation/conditions.h"
#include "foundation/schedules.h"
#include "foundation/time_formatter.h"

namespace Kelto::ShopSystem {

enum class AvailabilityType : int32_t { Permanent, Temporary, BetweenDates, Interval };
ENUM(AvailabilityType, Permanent, Temporary, BetweenDates, Interval)
enum class ShopItemPurchaseLimitationsType : int32_t { NoLimits, PermanentLimits, TemporaryLimits, PrivilegeLimits };
ENUM(ShopItemPurchaseLimitationsType, NoLimits, PermanentLimits, TemporaryLimits, PrivilegeLimits)

// The rule for the time of an offer. It is the same for items and groups.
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
  bool _startManually = false;  // true: the offer starts when the player first sees it
  int64_t _endTime = 0, _endCooldownTime = 0;
  engine::Ref<ShopManager> _shop;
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
  bool IsValid();  // also asks the group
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
  int PurchasesLeft() const;            // -1: no limit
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

}  // namespace Kelto::ShopSystem
