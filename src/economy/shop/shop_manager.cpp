/*
 * Runs the shop: it sets up the items and groups, restores and saves their records, keeps a clock
 * in server time and carries purchases through. A purchase starts in ShopItem::TryPurchase, which
 * checks the item, waits for the payment's answer, tells the item's components of a success and
 * ends in Finish. From there AfterTryPurchase raises the manager's events and saves. OnUpdate
 * advances the clock once a second, resets limits that are due and then lets the countdowns
 * redraw.
 */
#include "economy/shop/shop_manager.h"

#include "data/player_data.h"
#include "economy/shop/shop_window.h"
#include "engine/ui/pictures.h"
#include "engine/ui/widgets.h"
#include "foundation/clock.h"
#include "platform/statwell.h"

namespace Kelto::ShopSystem {

DESCRIBE(ShopItem) {
  FIELDS(_protoformShopItemUI, _protoformShopItemPopupUI, _icon, _name, _description, _textReward,
         _needNotificationCanPurchase, _tag, _weightPopupItemSelection, _iconButtonPopup, _nameButtonPopup,
         _considerPurchaseLimits, _considerRewardCanApply, _statwellEventNameSuccessPay, _payment, _limitations,
         _availability, _reward);
}
DESCRIBE(ListShopItems) { FIELD(_objects); }
DESCRIBE(ListShopItemGroups) { FIELD(_objects); }
DESCRIBE(ShopSaves) {
  FIELD(shopItemDatas).As("iSDs");
  FIELD(shopItemGroupDatas).As("iSGDs");
}
DESCRIBE(ShopManager) { FIELDS(_shopItems, _shopItemGrops, _syncTimeEverySeconds); }

void ShopItem::Init(ShopManager& manager) { InitEntity(manager, {&_payment, &_limitations, &_availability, &_reward}); }
// An own icon wins. With neither an icon nor a reward the result is the empty picture, and the
// test for an empty list guards rewards[0].
engine::ui::Picture ShopItem::Icon() const {
  auto& rewards = _reward.Rewards().RewardItems();
  return _icon || rewards.empty() ? _icon : rewards[0].GetIcon({});
}
// The fallback amount needs exactly one reward, and a numeric one. Two rewards of 100 each give an
// empty text, since one number couldn't describe both.
std::string ShopItem::TextReward() const {
  Utils::KiloFormatter thousands;
  if (std::string own = _textReward.ToString(&thousands); !own.empty()) return own;
  auto& rewards = _reward.Rewards().RewardItems();
  return rewards.size() == 1 && rewards[0].IsNumericReward() ? engine::ui::Amount(rewards[0].GetNumericValue()) : "";
}
// An invalid offer hides the item in every case. The limit and the reward hide it only if their
// flags are set, so an item can stay on display while sold out.
bool ShopItem::CanDisplay() {
  return _availability.IsValid() && (!_considerPurchaseLimits || !_limitations.GetLimitHasBeenExceeded()) &&
         (!_considerRewardCanApply || _reward.CanApply());
}
bool ShopItem::CanBeBought() {
  return _availability.IsValid() && !_limitations.GetLimitHasBeenExceeded() && _reward.CanApply();
}
void ShopItem::TryPurchase(std::function<void(bool)> onPurchased) {
  if (!CanBeBought()) return Finish(false, onPurchased);
  // An advert answers later than this call, so the callback holds the item by reference and tests
  // it before use.
  _payment.Pay([self = engine::Ref<ShopItem>(this), onPurchased = std::move(onPurchased)](bool paid) {
    if (!self) return;
    if (paid) {
      if (!self->_statwellEventNameSuccessPay.empty())
        Statwell::StatwellSender::SendEvent(self->_statwellEventNameSuccessPay);
      ShopItemComponent* components[] = {&self->_limitations, &self->_availability, &self->_reward, &self->_payment};
      // Each component hears of the purchase before Finish, so the cards redrawn there and the
      // records saved there reflect its new state.
      for (ShopItemComponent* component : components) component->SuccessPurchase();
    }
    self->Finish(paid, onPurchased);
  });
}
// Also reached when the item was refused before any payment. The caller's callback runs before the
// manager's events.
void ShopItem::Finish(bool paid, const std::function<void(bool)>& onPurchased) {
  if (onPurchased) onPurchased(paid);
  if (_shopManager) _shopManager->AfterTryPurchase(*this, paid);
}

void ShopManager::Initialize() {
  // Cleared so that a second Initialize doesn't enter the items twice. Only items with a limit or
  // a duration are listed, which spares OnUpdate the rest.
  _relatedTimeShopItems.clear();
  _shopItems->ForEach([this](ShopItem& item) {
    item.Init(*this);
    if (item.Limitations().HasLimit() || item.Availability().HasDuration()) _relatedTimeShopItems.push_back(&item);
  });
  _shopItemGrops->ForEach([this](ShopItemGroup& group) { group.Init(*this); });
  // Records are restored onto entities that are already set up. The save that follows holds only
  // entities in the current lists, so records of removed ones are dropped.
  LoadData();
  SaveData();
  _isInitialized = true;
}

void ShopManager::TrySyncCurrentUnixTime() {
  double now = engine::loop.Time.Unscaled;
  // The first call syncs at once, since the clock is still 0. After a sync at 100 seconds with an
  // interval of 10, the next happens once the time is past 110. Unscaled time keeps this
  // independent of the game's speed.
  if (_currentUnixTime > 0 && _nextSyncTime >= now) return;
  _currentUnixTime = Drav::ServerClock::Timestamp();
  _nextSyncTime = now + _syncTimeEverySeconds;
}
int64_t ShopManager::CurrentUnixTime() {
  TrySyncCurrentUnixTime();
  return _currentUnixTime;
}
void ShopManager::OnUpdate() {
  if (!_second.Tick(engine::loop.Time.UnscaledDelta)) return;
  // Between syncs the clock counts the ticks itself, and the next sync corrects any drift.
  ++_currentUnixTime;
  TrySyncCurrentUnixTime();
  for (ShopItem* item : _relatedTimeShopItems)
    if (item->Limitations().TryResetTemporaryLimits()) {
      OnForceUpdateShopItemUI(*item);
      OnForceUpdateUI();
    }
  // Raised after the resets, so countdowns already see the new period.
  OnTimePassed();
}

ShopItem* ShopManager::FindShopItemByID(const std::string& id) const { return _shopItems->Find(id); }
ShopItemGroup* ShopManager::FindShopItemGroupByID(const std::string& id) const { return _shopItemGrops->Find(id); }
Drav::Data::PlayerCurrency* ShopManager::GetCurrency(ShopCurrencyType type) {
  switch (type) {
    case ShopCurrencyType::Soft: return &Drav::PlayerData::Money();
    case ShopCurrencyType::Hard: return &Drav::PlayerData::Crystals();
  }
  // Reached only for a value outside the enum. Callers test for null.
  return nullptr;
}
engine::ui::Picture ShopManager::GetCurrencyIcon(ShopCurrencyType type) {
  // The picture is found by the enum value's text, so renaming a value also needs a picture of the
  // new name.
  return engine::ui::FindPicture(engine::EnumText(type));
}
ShopGratitudeUI& ShopManager::GratitudeUI() const { return Drav::UI::Panels::Get<ShopGratitudeUI>(); }

void ShopManager::AfterTryPurchase(ShopItem& item, bool success) {
  if (success && item.Payment().PaymentType() == ShopItemPaymentType::Currency)
    engine::ui::events.OnSound("interface/buy"_inContent);
  (success ? OnPurchaseSuccess : OnPurchaseFail)(item.UniqueID());
  OnAnyPurchase();
  // Saving comes after the events, so changes that handlers make to the entities are recorded too.
  SaveData();
  if (success) Drav::GameData::Current().ForceSave();
}

// Goes by index so that the log can name the empty slot. A null entry is reported and skipped, and
// the others are still handled.
template <class List, class F> static void ForEachEntity(const List& list, const char* operation, F action) {
  auto& entities = list.Objects();
  for (size_t i = 0; i < entities.size(); ++i)
    if (entities[i])
      action(*entities[i]);
    else
      engine::LogError("Error {}!!! Shop Entity ({}) is Null!!!", operation, i);
}
void ShopManager::SaveData() {
  auto capture = [](const auto& list) {
    std::vector<ShopEntitySaveData> records;
    ForEachEntity(list, "GetEntitiesSaveDatas", [&](const ShopEntity& entity) {
      // Entities with nothing to record are left out. On loading they find no record and keep
      // their initial state.
      if (ShopEntitySaveData record = entity.CaptureData(); !record.Empty()) records.push_back(std::move(record));
    });
    return records;
  };
  // Items first, then groups, as in ShopSaves. Both lists have the same type, so swapping them
  // would still compile.
  _saved.Save({capture(*_shopItems), capture(*_shopItemGrops)});
}
void ShopManager::LoadData() {
  ShopSaves saves;
  if (!_saved.Load(saves)) return;
  auto restore = [](const auto& list, const std::vector<ShopEntitySaveData>& records) {
    ForEachEntity(list, "RestoreEntitiesSaveDatas", [&](ShopEntity& entity) {
      // Records are matched by id and not by position, so the lists may be reordered, but changing
      // an entity's id loses its saved state. The first match counts if an id occurs twice.
      auto record = std::ranges::find(records, entity.UniqueID(), &ShopEntitySaveData::entityID);
      if (record != records.end()) entity.RestoreData(*record);
    });
  };
  restore(*_shopItems, saves.shopItemDatas);
  restore(*_shopItemGrops, saves.shopItemGroupDatas);
}

}  // namespace Kelto::ShopSystem
