/*
 * Decides when something in the shop is on offer and how often it can be bought. Availability
 * checks conditions and then one of several time rules; for temporary offers it keeps an end and
 * the end of the pause that follows. The purchase limits keep a counter and, for periodic limits,
 * the time of the next reset. Both start from zero and then take over their saved record, if there
 * is one, and both bring expired times up to date when they are asked or restored.
 */
#include "economy/shop/shop_availability.h"

#include <algorithm>

#include "economy/privileges.h"
#include "economy/shop/shop_entity.h"
#include "economy/shop/shop_manager.h"
#include "economy/shop/shop_window.h"
#include "engine/types/stored_name.h"
#include "foundation/clock.h"

namespace Kelto::ShopSystem {

using Drav::ServerClock;
DESCRIBE_AS(Availability::SaveData, "Availability.SaveData") {
  STORED_AS("Kelto.ShopSystem.Availability.SaveData");
  FIELD(endTime).As("eT");
  FIELD(endCooldownTime).As("eCT");
}
// One list of fields for both kinds of availability, so items and groups keep the same rule
// format.
template <class Self> void Availability::DescribeRule(engine::Description<Self>& d) {
  FIELDS(_type, _conditions, _startDate, _endDate, _interval, _duration, _cooldown, _startManually);
}
DESCRIBE(ShopItemAvailability) { DescribeRule(d); }
DESCRIBE(ShopItemGroupAvailability) { DescribeRule(d); }
DESCRIBE_AS(ShopItemPurchaseLimitations::SaveData, "ShopItemPurchaseLimitations.SaveData") {
  STORED_AS("Kelto.ShopSystem.ShopItemPurchaseLimitations.SaveData");
  FIELD(purchasesCount).As("pC");
  FIELD(purchasesCountResetTime).As("pCRT");
}
DESCRIBE(ShopItemPurchaseLimitations) {
  FIELDS(_type, _maxPurchasesForAllTime, _maxPurchasesForPeriod, _intervalReset, _exceedIfPrivilegeActive,
         _canResetLimitsFromGroup);
}

// Clears the times of an earlier run, so RestoreTimes has to come after it.
void Availability::Begin(ShopManager& shopManager) {
  _shop = &shopManager;
  _endTime = _endCooldownTime = 0;
}
// Only a temporary offer has times worth saving. The other kinds work theirs out from the
// configuration and the clock.
std::unique_ptr<ShopRecord> Availability::CaptureTimes() const {
  if (_type != AvailabilityType::Temporary) return nullptr;
  auto data = std::make_unique<SaveData>();
  data->endTime = _endTime;
  data->endCooldownTime = _endCooldownTime;
  return data;
}
void Availability::RestoreTimes(const ShopRecord& record) {
  auto* data = _type == AvailabilityType::Temporary ? record.As<SaveData>() : nullptr;
  if (!data) return;
  _endTime = data->endTime;
  _endCooldownTime = data->endCooldownTime;
  // The pause may have ended while the game was closed, so the offer can start again right here. A
  // manual offer waits for its explicit start.
  if (!_startManually) TrySetEndTime(false);
}

int64_t Availability::EndTime() const {
  if (_type == AvailabilityType::Temporary) return _endTime;
  // With the last interval point at 1000 and a duration of 600, the end is 1600. Permanent offers
  // and those between dates return -1.
  if (_type == AvailabilityType::Interval)
    return _interval.GetTimePrevPoint(ServerClock::Timestamp()) + _duration.TotalSeconds();
  return -1;
}
int64_t Availability::RemainedTime() const {
  return HasDuration() && _shop ? EndTime() - _shop->CurrentUnixTime() : -1;
}
bool Availability::IsValid() {
  if (!_conditions.Completed()) return false;
  int64_t now = _shop ? _shop->CurrentUnixTime() : ServerClock::Timestamp();
  switch (_type) {
    case AvailabilityType::Permanent: return true;
    // The start belongs to the offer and the end doesn't: between 100 and 200, 100 is valid and
    // 200 is not.
    case AvailabilityType::BetweenDates: return now >= _startDate.ToTotalSeconds() && now < _endDate.ToTotalSeconds();
    case AvailabilityType::Interval:
      return _interval.GetTimePassedPrevPoint(ServerClock::Timestamp()) < _duration.TotalSeconds();
    case AvailabilityType::Temporary:
      // Asking can start the offer, which is why this method isn't const. The start must come
      // before the check below, or a new offer would be judged by an end time of 0.
      if (!_startManually) TrySetEndTime(false);
      return !ServerClock::HasCome(_endTime, now + _duration.TotalSeconds(), now);
  }
  return false;
}
// Starts a temporary offer, or starts it again when its pause is over.
void Availability::TrySetEndTime(bool isManualCall) {
  if (_type != AvailabilityType::Temporary || (_startManually && !isManualCall) || !_shop) return;
  int64_t now = _shop->CurrentUnixTime();
  const int64_t end = now + _duration.TotalSeconds(), endOfPause = end + _cooldown.TotalSeconds();
  // Starts on the first call, or after the pause. At 1000, with a duration of 600 and a pause of
  // 300, the offer ends at 1600 and the pause at 1900; calls in between change nothing.
  if (_endTime < 1 || ServerClock::HasCome(_endCooldownTime, endOfPause, now)) {
    _endTime = end;
    _endCooldownTime = endOfPause;
  }
  // A manual call saves even if the times stayed the same; the automatic calls leave saving to
  // others.
  if (isManualCall) _shop->SaveData();
}
bool ShopItemGroupAvailability::IsValid() {
  // The base check runs first and can start the timer, even if the group's own condition then
  // fails.
  return Availability::IsValid() && (!_shopItemGroup || _shopItemGroup->IsAdditionalValid());
}

void ShopItemPurchaseLimitations::Init(ShopEntity& entity, ShopManager& shopManager) {
  ShopItemComponent::Init(entity, shopManager);
  _purchasesCount = 0;
  _purchasesCountResetTime = 0;
  // Needs _shopManager and does nothing without it, so it comes after the base Init.
  TryResetTemporaryLimits();
}
bool ShopItemPurchaseLimitations::HasPurchaseCounter() const { return MaxPurchases() > 0; }
// -1 stands for no maximum. HasPurchaseCounter treats 0 the same way.
int ShopItemPurchaseLimitations::MaxPurchases() const {
  if (_type == Type::TemporaryLimits) return _maxPurchasesForPeriod;
  return _type == Type::PermanentLimits ? _maxPurchasesForAllTime : -1;
}
bool ShopItemPurchaseLimitations::GetLimitHasBeenExceeded() const {
  // This kind counts nothing: the limit applies for as long as the privilege is active.
  if (_type == Type::PrivilegeLimits) {
    auto* privileges = Drav::EntryPoint::Get<PrivilegeSystem::PrivilegeManager>();
    return privileges && privileges->IsPrivilegeActive(_exceedIfPrivilegeActive);
  }
  return HasLimit() && _purchasesCount >= MaxPurchases();
}
std::string ShopItemPurchaseLimitations::TextLimitCounter() const {
  return HasPurchaseCounter() ? fmt::format("{}/{}", _purchasesCount, MaxPurchases()) : "";
}
int ShopItemPurchaseLimitations::PurchasesLeft() const {
  // The count can be above the maximum, for instance when 5 purchases are restored under a limit
  // of 3. The result is then 0, since -1 already means that there is no counter.
  return HasPurchaseCounter() ? std::max(0, MaxPurchases() - _purchasesCount) : -1;
}
int64_t ShopItemPurchaseLimitations::RemainedTimeToReset() const {
  if (!HasLimit() || !GetLimitHasBeenExceeded() || !_shopManager) return -1;
  return _purchasesCountResetTime - _shopManager->CurrentUnixTime();
}
// Starts a new period if the stored reset time has passed, was never set or lies too far ahead.
// With 2000 stored, the count stays up to and including 2000; at 2001, with the next point at
// 3000, the time becomes 3000 and the count 0. The result tells whether it did reset.
bool ShopItemPurchaseLimitations::TryResetTemporaryLimits() {
  if (_type != Type::TemporaryLimits || !_shopManager) return false;
  const int64_t next = _intervalReset.GetTimeNextPoint(ServerClock::Timestamp());
  // A genuine reset time can't be later than the next point, apart from the tolerance. A later one
  // would otherwise freeze the counter until then.
  const bool canBe = _purchasesCountResetTime > 0 && _purchasesCountResetTime <= next + ServerClock::Tolerance;
  if (canBe && _purchasesCountResetTime >= _shopManager->CurrentUnixTime()) return false;
  _purchasesCountResetTime = next;
  _purchasesCount = 0;
  return true;
}
void ShopItemPurchaseLimitations::ResetLimitsFromGroup() {
  if (!_canResetLimitsFromGroup) return;
  // Clearing the time as well makes the next call treat the period as new. For a permanent limit
  // only the count matters.
  _purchasesCountResetTime = _purchasesCount = 0;
  TryResetTemporaryLimits();
}
void ShopItemPurchaseLimitations::SuccessPurchase() {
  if (HasPurchaseCounter()) ++_purchasesCount;
}
std::unique_ptr<ShopRecord> ShopItemPurchaseLimitations::CaptureData() const {
  // An item that was never bought and has no reset time needs no record, which keeps the save
  // small.
  if (!HasPurchaseCounter() || (_purchasesCount == 0 && _purchasesCountResetTime < 1)) return nullptr;
  auto data = std::make_unique<SaveData>();
  data->purchasesCount = _purchasesCount;
  data->purchasesCountResetTime = _purchasesCountResetTime;
  return data;
}
void ShopItemPurchaseLimitations::RestoreData(const ShopRecord& record) {
  auto* data = record.As<SaveData>();
  if (!data) return;
  _purchasesCount = data->purchasesCount;
  _purchasesCountResetTime = data->purchasesCountResetTime;
  // Runs after both values are in place, so that a count from a period that has ended is dropped
  // at once.
  TryResetTemporaryLimits();
}

}  // namespace Kelto::ShopSystem
