#include "economy/shop/shop_entity.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/privileges.h"
#include "economy/shop/shop_manager.h"
#include "economy/shop/shop_window.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "platform/ads_manager.h"

namespace Kelto::ShopSystem {

using Drav::ServerClock;

DESCRIBE(ShopRecord) {}
DESCRIBE(ShopEntityComponentSaveData) {
  FIELD(typeComponent).As("tC");
  FIELD(data).As("d");
}
DESCRIBE(ShopEntitySaveData) {
  FIELD(entityID).As("id");
  FIELD(componentsDatas).As("cD");
  FIELD(additionalEntityData).As("aED");
}
DESCRIBE(ShopEntityComponent) {}
DESCRIBE(ShopEntity) { FIELDS(_uniqueID); }
DESCRIBE_AS(Availability::SaveData, "Availability.SaveData") {
  FIELD(endTime).As("eT");
  FIELD(endCooldownTime).As("eCT");
}
template <class Self> void Availability::DescribeRule(engine::Description<Self>& d) {
  FIELDS(_type, _conditions, _startDate, _endDate, _interval, _duration, _cooldown, _startManually);
}
DESCRIBE(ShopItemComponent) {}
DESCRIBE(ShopItemGroupComponent) {}
DESCRIBE(ShopItemAvailability) { DescribeRule(d); }
DESCRIBE(ShopItemGroupAvailability) { DescribeRule(d); }
DESCRIBE(ShopItemPayment) { FIELDS(_type, _currencyType, _currencyCost, _rewardID); }
DESCRIBE_AS(ShopItemPurchaseLimitations::SaveData, "ShopItemPurchaseLimitations.SaveData") {
  FIELD(purchasesCount).As("pC");
  FIELD(purchasesCountResetTime).As("pCRT");
}
DESCRIBE(ShopItemPurchaseLimitations) {
  FIELDS(_type, _maxPurchasesForAllTime, _maxPurchasesForPeriod, _intervalReset, _exceedIfPrivilegeActive,
         _canResetLimitsFromGroup);
}
DESCRIBE(ShopItemReward) { FIELDS(_showGratitudeAfterPurchase, m_NeedAll, _universalRewardViewMode, _rewards); }

// ---- Tags ----

std::string ShopItemTagHelper::GetLocalizeTag(ShopItemTag tag) {
  switch (tag) {
    case ShopItemTag::Sale: return "SALE";
    case ShopItemTag::BestSeller: return engine::Translate("key_shop_item_tag_bestseller");
    case ShopItemTag::Top: return engine::Translate("key_shop_item_tag_top");
    case ShopItemTag::BonusX2: return engine::Translate("key_shop_item_tag_bonus_x2");
    case ShopItemTag::None: break;
  }
  return "";
}
engine::Color ShopItemTagHelper::GetColorTag(ShopItemTag tag) {
  switch (tag) {
    case ShopItemTag::Sale: return {0.286f, 0.596f, 0.075f, 1};
    case ShopItemTag::BestSeller: return {1, 0.392f, 0.008f, 1};
    case ShopItemTag::Top:
    case ShopItemTag::BonusX2: return {0.843f, 0.086f, 0.086f, 1};
    case ShopItemTag::None: break;
  }
  return {0, 0, 0, 0};
}

// ---- Base ----

void ShopEntityComponent::Init(ShopEntity& entity, ShopManager& shopManager) {
  _entity = &entity;
  _shopManager = &shopManager;
}
void ShopItemComponent::Init(ShopEntity& entity, ShopManager& shopManager) {
  ShopEntityComponent::Init(entity, shopManager);
  _shopItem = dynamic_cast<ShopItem*>(&entity);
  if (!_shopItem) engine::LogError("Error Init ShopItemComponent!!! ShopEntity is not ShopItem!!!");
}
void ShopItemGroupComponent::Init(ShopEntity& entity, ShopManager& shopManager) {
  ShopEntityComponent::Init(entity, shopManager);
  _shopItemGroup = dynamic_cast<ShopItemGroup*>(&entity);
  if (!_shopItemGroup) engine::LogError("Error Init ShopItemGroupComponent!!! ShopEntity is not ShopItemGroup!!!");
}

void ShopEntity::InitEntity(ShopManager& shopManager, std::vector<ShopEntityComponent*> components) {
  _shopManager = &shopManager;
  _components = std::move(components);
  for (ShopEntityComponent* component : _components) component->Init(*this, shopManager);
}
ShopEntitySaveData ShopEntity::CaptureData() const {
  ShopEntitySaveData record;
  record.entityID = UniqueID();
  for (const ShopEntityComponent* component : _components)
    if (auto data = component->CaptureData())
      record.componentsDatas.push_back({component->TypeComponent(), std::move(data)});
  record.additionalEntityData = CaptureAdditionalData();
  return record;
}
void ShopEntity::RestoreData(const ShopEntitySaveData& record) {
  for (const ShopEntityComponentSaveData& saved : record.componentsDatas) {
    auto component = std::ranges::find(_components, saved.typeComponent,
                                       [](auto* candidate) { return std::string(candidate->TypeComponent()); });
    if (component != _components.end() && saved.data) (*component)->RestoreData(*saved.data);
  }
  if (record.additionalEntityData) RestoreAdditionalData(*record.additionalEntityData);
}

// ---- When ----

void Availability::Begin(ShopManager& shopManager) {
  m_Shop = &shopManager;
  _endTime = _endCooldownTime = 0;
}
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
  if (!_startManually) TrySetEndTime(false);
}

int64_t Availability::EndTime() const {
  if (_type == AvailabilityType::Temporary) return _endTime;
  if (_type == AvailabilityType::Interval)
    return _interval.GetTimePrevPoint(ServerClock::Timestamp()) + _duration.TotalSeconds();
  return -1;
}
int64_t Availability::RemainedTime() const {
  return HasDuration() && m_Shop ? EndTime() - m_Shop->CurrentUnixTime() : -1;
}
bool Availability::IsValid() {
  if (!_conditions.Completed()) return false;
  int64_t now = m_Shop ? m_Shop->CurrentUnixTime() : ServerClock::Timestamp();
  switch (_type) {
    case AvailabilityType::Permanent: return true;
    case AvailabilityType::BetweenDates: return now >= _startDate.ToTotalSeconds() && now < _endDate.ToTotalSeconds();
    case AvailabilityType::Interval:
      return _interval.GetTimePassedPrevPoint(ServerClock::Timestamp()) < _duration.TotalSeconds();
    case AvailabilityType::Temporary:
      if (!_startManually) TrySetEndTime(false);
      return _endTime > 0 && now < _endTime;
  }
  return false;
}
// The offer begins, or begins again once its pause is over.
void Availability::TrySetEndTime(bool isManualCall) {
  if (_type != AvailabilityType::Temporary || (_startManually && !isManualCall) || !m_Shop) return;
  int64_t now = m_Shop->CurrentUnixTime();
  if (_endTime < 1 || _endCooldownTime < now) {
    _endTime = now + _duration.TotalSeconds();
    _endCooldownTime = _endTime + _cooldown.TotalSeconds();
  }
  if (isManualCall) m_Shop->SaveData();
}
bool ShopItemGroupAvailability::IsValid() {
  return Availability::IsValid() && (!_shopItemGroup || _shopItemGroup->IsAdditionalValid());
}

// ---- How ----

std::string ShopItemPayment::RewardID() const {
  if (_type != ShopItemPaymentType::RewardAD) return "";
  return _rewardID.empty() ? "SHOP_ITEM" : _rewardID;
}
Drav::Data::PlayerCurrency* ShopItemPayment::GetCurrency() const { return ShopManager::GetCurrency(_currencyType); }
engine::ui::Picture ShopItemPayment::GetCurrencyIcon() const { return ShopManager::GetCurrencyIcon(_currencyType); }
bool ShopItemPayment::CanPay() const {
  if (_type != ShopItemPaymentType::Currency) return true;
  auto* currency = GetCurrency();
  return currency && currency->EnoughValue(_currencyCost);
}
void ShopItemPayment::Pay(std::function<void(bool)> onPaid) {
  switch (_type) {
    case ShopItemPaymentType::Free: return onPaid(true);
    case ShopItemPaymentType::Currency: {
      auto* currency = GetCurrency();
      return onPaid(currency && currency->TrySpend(_currencyCost));
    }
    case ShopItemPaymentType::RewardAD: {
      auto* ads = Drav::AdsManager::Instance();
      if (!ads) return onPaid(false);
      // Whoever closes the advert early gets an answer too; the first one counts.
      auto once = [answered = std::make_shared<bool>(false), onPaid = std::move(onPaid)](bool paid) {
        if (!std::exchange(*answered, true)) onPaid(paid);
      };
      auto fail = [once] { once(false); };
      return ads->Rewarded.Show("shop_item_" + _entity->UniqueID(), {}, fail, [once] { once(true); }, fail);
    }
  }
  onPaid(false);
}

void ShopItemPurchaseLimitations::Init(ShopEntity& entity, ShopManager& shopManager) {
  ShopItemComponent::Init(entity, shopManager);
  _purchasesCount = 0;
  _purchasesCountResetTime = 0;
  TryResetTemporaryLimits();
}
bool ShopItemPurchaseLimitations::HasPurchaseCounter() const { return MaxPurchases() > 0; }
int ShopItemPurchaseLimitations::MaxPurchases() const {
  if (_type == Type::TemporaryLimits) return _maxPurchasesForPeriod;
  return _type == Type::PermanentLimits ? _maxPurchasesForAllTime : -1;
}
bool ShopItemPurchaseLimitations::GetLimitHasBeenExceeded() const {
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
  return HasPurchaseCounter() ? std::max(0, MaxPurchases() - _purchasesCount) : -1;
}
int64_t ShopItemPurchaseLimitations::RemainedTimeToReset() const {
  if (!HasLimit() || !GetLimitHasBeenExceeded() || !_shopManager) return -1;
  return _purchasesCountResetTime - _shopManager->CurrentUnixTime();
}
bool ShopItemPurchaseLimitations::TryResetTemporaryLimits() {
  if (_type != Type::TemporaryLimits || !_shopManager) return false;
  if (_purchasesCountResetTime > 0 && _purchasesCountResetTime >= _shopManager->CurrentUnixTime()) return false;
  _purchasesCountResetTime = _intervalReset.GetTimeNextPoint(ServerClock::Timestamp());
  _purchasesCount = 0;
  return true;
}
void ShopItemPurchaseLimitations::ResetLimitsFromGroup() {
  if (!_canResetLimitsFromGroup) return;
  _purchasesCountResetTime = _purchasesCount = 0;
  TryResetTemporaryLimits();
}
void ShopItemPurchaseLimitations::SuccessPurchase() {
  if (HasPurchaseCounter()) ++_purchasesCount;
}
std::unique_ptr<ShopRecord> ShopItemPurchaseLimitations::CaptureData() const {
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
  TryResetTemporaryLimits();
}

// ---- What ----

const engine::CustomValue& ShopRewards::Custom() {
  static const engine::CustomValue custom{
      "rewards",
      [](void* to, const void* from) { *static_cast<ShopRewards*>(to) = *static_cast<const ShopRewards*>(from); },
      [](const void* a, const void* b) { return a == b; },
      [](void* to, const engine::JsonValue& from, engine::FieldReader& reader) {
        return reader.Read(static_cast<ShopRewards*>(to)->_rewardItems, from);
      }};
  return custom;
}
bool ShopRewards::CanApply() const { return std::ranges::any_of(_rewardItems, &Reward::CanGiveOutReward); }
void ShopRewards::ApplyRewards(bool useUniversalRewardView) const {
  for (const Reward& reward : _rewardItems)
    if (useUniversalRewardView)
      Drav::UniversalReward::ShowReward(reward);
    else
      reward.GiveOutReward();
}

bool ShopItemReward::CanApply() const {
  return _rewards.CanApply() && (!m_NeedAll || std::ranges::all_of(_rewards.RewardItems(), &Reward::CanGiveOutReward));
}
void ShopItemReward::GiveOutRewards(bool skipUI) const {
  if (skipUI) return _rewards.ApplyRewards(false);
  if (_universalRewardViewMode == UniversalRewardViewMode::ItemAsReward)
    Drav::UniversalReward::ShowShopItem(_shopItem);
  else
    _rewards.ApplyRewards(_universalRewardViewMode == UniversalRewardViewMode::EachRewards);
  if (_showGratitudeAfterPurchase && _shopManager) _shopManager->GratitudeUI().Show();
}

}  // namespace Kelto::ShopSystem
