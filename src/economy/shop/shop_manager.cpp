#include "economy/shop/shop_manager.h"

#include "data/player_data.h"
#include "economy/shop/shop_window.h"
#include "engine/ui/widgets.h"
#include "foundation/clock.h"
#include "platform/statwell.h"

namespace Kelto::ShopSystem {

DESCRIBE(ShopItem) {
  FIELDS(_protoformShopItemUI, _protoformShopItemPopupUI, _icon, _name, _description, _textReward,
         _needNotificationCanPurchase, _tag, _weightPopupItemSelection, _considerPurchaseLimits,
         _considerRewardCanApply, _statwellEventNameSuccessPay, _payment, _limitations, _availability, _reward);
}
DESCRIBE(ListShopItems) { FIELDS(Datacards); }
DESCRIBE(ListShopItemGroups) { FIELDS(Datacards); }
DESCRIBE(ShopSaves) {
  FIELD(shopItemDatas).As("iSDs");
  FIELD(shopItemGroupDatas).As("iSGDs");
}
DESCRIBE(ShopManager) { FIELDS(_shopItems, _shopItemGroups, _syncTimeEverySeconds); }

// ---- Items ----

void ShopItem::Init(ShopManager& manager) { InitEntity(manager, {&_payment, &_limitations, &_availability, &_reward}); }
engine::ui::Picture ShopItem::Icon() const {
  return _icon || _reward.Rewards().empty() ? _icon : _reward.Rewards()[0].GetIcon({});
}
std::string ShopItem::TextReward() const {
  if (!_textReward.Text.empty()) return engine::ui::ResolveWords(_textReward.Text);
  if (_reward.Rewards().size() != 1 || !_reward.Rewards()[0].IsNumericReward()) return "";
  return engine::ui::Amount(_reward.Rewards()[0].GetNumericValue());
}
bool ShopItem::CanDisplay() {
  return _availability.IsValid() && (!_considerPurchaseLimits || !_limitations.GetLimitHasBeenExceeded()) &&
         (!_considerRewardCanApply || _reward.CanApply());
}
bool ShopItem::CanBeBought() {
  return _availability.IsValid() && !_limitations.GetLimitHasBeenExceeded() && _reward.CanApply();
}
void ShopItem::TryPurchase(std::function<void(bool)> onPurchased) {
  if (!CanBeBought()) return Finish(false, onPurchased);
  _payment.Pay([self = engine::Ref<ShopItem>(this), onPurchased = std::move(onPurchased)](bool paid) {
    if (!self) return;
    if (paid) {
      if (!self->_statwellEventNameSuccessPay.empty())
        Statwell::StatwellSender::SendEvent(self->_statwellEventNameSuccessPay);
      for (ShopItemComponent* component :
           {static_cast<ShopItemComponent*>(&self->_limitations), static_cast<ShopItemComponent*>(&self->_reward),
            static_cast<ShopItemComponent*>(&self->_payment)})
        component->SuccessPurchase();
      Drav::GameData::Current().ForceSave();
    }
    self->Finish(paid, onPurchased);
  });
}
void ShopItem::Finish(bool paid, const std::function<void(bool)>& onPurchased) {
  if (onPurchased) onPurchased(paid);
  if (_shopManager) _shopManager->AfterTryPurchase(*this, paid);
}

// ---- The shop ----

template <class T, class F> static void ForEachEntity(const std::vector<engine::Ref<T>>& entities, F action) {
  for (size_t i = 0; i < entities.size(); ++i)
    if (entities[i])
      action(*entities[i]);
    else
      engine::LogError("Error: Shop Entity ({}) is Null!!!", i);
}

void ShopManager::Initialize() {
  _relatedTimeShopItems.clear();
  if (!_shopItems || !_shopItemGroups) {
    engine::LogError("The shop has no list of items or groups");
    return;
  }
  ForEachEntity(_shopItems->Datacards, [this](ShopItem& item) {
    item.Init(*this);
    if (item.Limitations().HasLimit() || item.Availability().HasDuration()) _relatedTimeShopItems.push_back(&item);
  });
  ForEachEntity(_shopItemGroups->Datacards, [this](ShopItemGroup& group) { group.Init(*this); });
  LoadData();
  SaveData();
  m_IsInitialized = true;
}

void ShopManager::TrySyncCurrentUnixTime() {
  double now = engine::loop.Time.Unscaled;
  if (_currentUnixTime > 0 && _nextSyncTime >= now) return;
  _currentUnixTime = Drav::ServerClock::Timestamp();
  _nextSyncTime = now + _syncTimeEverySeconds;
}
int64_t ShopManager::CurrentUnixTime() {
  TrySyncCurrentUnixTime();
  return _currentUnixTime;
}
void ShopManager::OnUpdate() {
  if (!m_Second.Tick(engine::loop.Time.UnscaledDelta)) return;
  ++_currentUnixTime;
  TrySyncCurrentUnixTime();
  for (ShopItem* item : _relatedTimeShopItems)
    if (item->Limitations().TryResetTemporaryLimits()) {
      OnForceUpdateShopItemUI(*item);
      OnForceUpdateUI();
    }
  OnTimePassed();
}

template <class T> static T* FindByID(const std::vector<engine::Ref<T>>& entities, const std::string& id) {
  for (auto& entity : entities)
    if (entity && entity->UniqueID() == id) return entity.get();
  return nullptr;
}
ShopItem* ShopManager::FindShopItemByID(const std::string& id) const {
  return _shopItems ? FindByID(_shopItems->Datacards, id) : nullptr;
}
ShopItemGroup* ShopManager::FindShopItemGroupByID(const std::string& id) const {
  return _shopItemGroups ? FindByID(_shopItemGroups->Datacards, id) : nullptr;
}
Drav::Data::PlayerCurrency* ShopManager::GetCurrency(ShopCurrencyType type) {
  switch (type) {
    case ShopCurrencyType::Soft: return &Drav::PlayerData::Money();
    case ShopCurrencyType::Hard: return &Drav::PlayerData::Crystals();
  }
  return nullptr;
}
ShopGratitudeUI& ShopManager::GratitudeUI() const { return Drav::UI::Panels::Get<ShopGratitudeUI>(); }

void ShopManager::AfterTryPurchase(ShopItem& item, bool success) {
  (success ? OnPurchaseSuccess : OnPurchaseFail)(item.UniqueID());
  OnAnyPurchase();
  SaveData();
}

void ShopManager::SaveData() {
  ShopSaves saves;
  auto capture = [](const auto& entities, auto& records) {
    for (auto& entity : entities)
      if (entity)
        if (ShopEntitySaveData record = entity->CaptureData(); !record.Empty()) records.push_back(std::move(record));
  };
  capture(_shopItems->Datacards, saves.shopItemDatas);
  capture(_shopItemGroups->Datacards, saves.shopItemGroupDatas);
  m_Saved.Save(saves);
}
void ShopManager::LoadData() {
  ShopSaves saves;
  if (!m_Saved.Load(saves)) return;
  auto restore = [](const auto& entities, const auto& records) {
    for (auto& record : records)
      if (auto* entity = FindByID(entities, record.entityID)) entity->RestoreData(record);
  };
  restore(_shopItems->Datacards, saves.shopItemDatas);
  restore(_shopItemGroups->Datacards, saves.shopItemGroupDatas);
}

}  // namespace Kelto::ShopSystem
