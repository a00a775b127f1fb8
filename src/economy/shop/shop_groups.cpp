// The groups of the shop choose here which of their items they offer at the moment.
#include <algorithm>
#include <cmath>

#include "economy/shop/shop_manager.h"
#include "economy/weights.h"
#include "foundation/clock.h"

#include "engine/types/stored_name.h"

namespace Kelto::ShopSystem {

DESCRIBE(ShopItemGroup) { FIELDS(_protoformShopItemGroupUI, _icon, _name, _parametersUI, _availability); }
DESCRIBE(ShopItemGroupSimple) { FIELDS(_shopItems); }
DESCRIBE(ShopItemGroupSpecialOffer) { FIELDS(_defaultWeightPopupItemSelection, _shopItems); }
DESCRIBE_AS(ShopItemGroupRefreshing::ShopItemChanceContainer, "ShopItemChanceContainer") { FIELDS(shopItem, chance); }
DESCRIBE_AS(ShopItemGroupRefreshing::ShopItemChanceContainerBundle, "ShopItemChanceContainerBundle") {
  FIELDS(shopItems);
}
DESCRIBE_AS(ShopItemGroupRefreshing::OptionalBundleChance, "OptionalBundleChance") { FIELDS(bundle, curveChance); }
DESCRIBE_AS(ShopItemGroupRefreshing::SaveData, "ShopItemGroupRefreshing.SaveData") {
  STORED_AS("Kelto.ShopSystem.ShopItemGroupRefreshing.SaveData");
  FIELD(stringsAvailableShopItems).As("sASI");
  FIELD(lastNeedQuantityGenerateShopItems).As("lNQ");
  FIELD(lastQuantityGeneratedShopItems).As("lQG");
  FIELD(regenerateTime).As("rT");
}
DESCRIBE(ShopItemGroupRefreshing) {
  FIELDS(_needGeneratedItems, _shuffle, _optionalChanceBundles, _generalBundle, _needRegenerateIfDifferentQuantity,
         _autoRegenerationEnabled, _regenerationInterval, _canRegenerateViaRewardAD, _rewardID);
}

void ShopItemGroup::Init(ShopManager& manager) { InitEntity(manager, {&_availability}); }
bool ShopItemGroup::HasParameterUI(std::string_view name) const {
  return !name.empty() && std::ranges::find(_parametersUI, name) != _parametersUI.end();
}
std::vector<ShopItem*> ShopItemGroup::Displayable(const std::vector<engine::Ref<ShopItem>>& items) const {
  std::vector<ShopItem*> shown;
  for (size_t i = 0; i < items.size(); ++i)
    if (!items[i])
      engine::LogError("Error GetAvailableShopItems!!! Shop Item ({}) is Null!!! Group ID: {}", i, UniqueID());
    else if (items[i]->CanDisplay())
      shown.push_back(items[i].get());
  return shown;
}

ShopItem* ShopItemGroupSpecialOffer::GetRandomShopItemForPopup(const std::vector<std::string>& ignoreItems,
                                                               bool allowIgnoreIfSingleCandidate) {
  std::vector<ShopItem*> candidates, ignored;
  std::vector<float> weights;
  for (size_t i = 0; i < _shopItems.size(); ++i) {
    auto& item = _shopItems[i];
    if (!item)
      engine::LogError("Error GetRandomShopItemForPopup!!! Shop Item ({}) is Null!!! Group ID: {}", i, UniqueID());
    if (!item || (!item->Availability().StartManually() && !item->CanDisplay())) continue;
    if (std::ranges::find(ignoreItems, item->UniqueID()) != ignoreItems.end()) {
      ignored.push_back(item.get());
      continue;
    }
    candidates.push_back(item.get());
    float own = item->WeightPopupItemSelection();
    weights.push_back(own > 0 ? own : _defaultWeightPopupItemSelection);
  }
  auto begin = [](ShopItem& item) {  // some offers start when the player first sees them
    if (!item.CanDisplay() && item.Availability().StartManually()) item.Availability().TryStartManual();
    return item.CanDisplay();
  };
  while (!candidates.empty()) {
    int index = PickWeighted(weights);
    if (index < 0) break;
    if (begin(*candidates[size_t(index)])) return candidates[size_t(index)];
    candidates.erase(candidates.begin() + index);
    weights.erase(weights.begin() + index);
  }
  return allowIgnoreIfSingleCandidate && ignored.size() == 1 && begin(*ignored[0]) ? ignored[0] : nullptr;
}

void ShopItemGroupRefreshing::Init(ShopManager& manager) {
  ShopItemGroup::Init(manager);
  _availableShopItems.clear();
  _state = {};
}
std::vector<ShopItem*> ShopItemGroupRefreshing::GetAvailableShopItems() {
  if (TryRegenerateAvailableShopItems() && _shopManager) _shopManager->SaveData();
  return _availableShopItems;
}

bool ShopItemGroupRefreshing::IsNewSelectionDue() {
  std::erase_if(_availableShopItems, [](ShopItem* item) { return !item->CanDisplay(); });
  const int64_t due = _state.regenerateTime;
  const bool canBe = due > 0 && due <= RegenerateTime() + Drav::ServerClock::Tolerance;
  if (_autoRegenerationEnabled && (!canBe || (_shopManager && due < _shopManager->CurrentUnixTime()))) return true;
  return _availableShopItems.empty() || _needGeneratedItems != _state.lastNeedQuantityGenerateShopItems ||
         (_needRegenerateIfDifferentQuantity &&
          int(_availableShopItems.size()) != _state.lastQuantityGeneratedShopItems);
}
bool ShopItemGroupRefreshing::TryRegenerateAvailableShopItems() {
  if (!IsNewSelectionDue()) return false;
  Regenerate();
  return true;
}
bool ShopItemGroupRefreshing::HasOthers() const {
  auto hasOther = [this](const ShopItemChanceContainerBundle& bundle) {
    return !bundle.shopItems.empty() && !CandidatesOf(bundle, _availableShopItems).empty();
  };
  return hasOther(_generalBundle) ||
         std::ranges::any_of(_optionalChanceBundles, hasOther, &OptionalBundleChance::bundle);
}
void ShopItemGroupRefreshing::RegenerateOthers() {
  const Items before = _availableShopItems;
  auto isOther = [&](ShopItem* item) { return std::ranges::find(before, item) == before.end(); };
  for (int attempt = 0; attempt < 100; ++attempt) {
    Regenerate();
    if (std::ranges::any_of(_availableShopItems, isOther)) return;
  }
}
void ShopItemGroupRefreshing::Regenerate() {
  _availableShopItems = Draw();
  _state.lastNeedQuantityGenerateShopItems = _needGeneratedItems;
  _state.lastQuantityGeneratedShopItems = int(_availableShopItems.size());
  _state.regenerateTime = RegenerateTime();
  _state.stringsAvailableShopItems.clear();
  for (ShopItem* item : _availableShopItems) {
    item->Limitations().ResetLimitsFromGroup();
    _state.stringsAvailableShopItems.push_back(item->UniqueID());
  }
}
int64_t ShopItemGroupRefreshing::RegenerateTime() const {
  return _autoRegenerationEnabled ? _regenerationInterval.GetTimeNextPoint(Drav::ServerClock::Timestamp()) : 0;
}
std::string ShopItemGroupRefreshing::TotalRewardID() const {
  if (!_canRegenerateViaRewardAD) return "";
  return _rewardID.empty() ? "REGENERATE_GROUP_REFRESHING" : _rewardID;
}
void ShopItemGroupRefreshing::RestoreAdditionalData(const ShopRecord& record) {
  auto* data = record.As<SaveData>();
  if (!data) return;
  _state = *data;
  _availableShopItems.clear();
  for (const std::string& id : _state.stringsAvailableShopItems)
    if (ShopItem* item = _shopManager ? _shopManager->FindShopItemByID(id) : nullptr)
      _availableShopItems.push_back(item);
    else
      engine::LogInfo("Error Convert String ({}) to Shop Item!!! Is not founded!!!", id);
  TryRegenerateAvailableShopItems();
}

ShopItemGroupRefreshing::Candidates ShopItemGroupRefreshing::CandidatesOf(const ShopItemChanceContainerBundle& bundle,
                                                                          const Items& chosen) {
  Candidates candidates;
  if (bundle.shopItems.empty()) engine::LogError("Error GetAvailableGenerateShopItems! Shop Items is Null or Empty!");
  for (const ShopItemChanceContainer& container : bundle.shopItems)
    if (!container.shopItem)
      engine::LogError("Error GetAvailableGenerateShopItems! Shop Item is Null!");
    else if (std::ranges::find(chosen, container.shopItem.get()) == chosen.end() && container.shopItem->CanDisplay())
      candidates.push_back(&container);
  return candidates;
}
ShopItem* ShopItemGroupRefreshing::DrawOne(Candidates& candidates) {
  float multiplier = 1;
  for (int attempt = 0; attempt < 50 && !candidates.empty(); ++attempt, multiplier += 0.015f) {
    int index = engine::random.Range(0, int(candidates.size()));
    const ShopItemChanceContainer* drawn = candidates[size_t(index)];
    if (engine::random.Range(0.f, 100.f) > multiplier * drawn->chance) continue;
    candidates.erase(candidates.begin() + index);
    return drawn->shopItem.get();
  }
  return nullptr;
}
void ShopItemGroupRefreshing::AddOptional(const OptionalBundleChance& optional, Items& chosen) const {
  int most = int(std::floor(optional.curveChance.LastTime()));
  if (most <= 0) {
    engine::LogError("Error Generate Random Shop Items! Curve need count Generate Items is zero!");
    return;
  }
  Candidates candidates = CandidatesOf(optional.bundle, chosen);
  size_t full = chosen.size() + size_t(most);
  for (int attempt = 0; attempt < 5 * most && chosen.size() < full && !candidates.empty(); ++attempt) {
    if (engine::random.Range(0.f, 100.f) > optional.curveChance(float(chosen.size()))) return;
    if (ShopItem* item = DrawOne(candidates)) chosen.push_back(item);
  }
}
void ShopItemGroupRefreshing::AddGeneral(int count, Items& chosen) const {
  Candidates candidates = CandidatesOf(_generalBundle, chosen);
  size_t full = chosen.size() + size_t(count);
  for (int attempt = 0; attempt < 5 * count && chosen.size() < full && !candidates.empty(); ++attempt)
    if (ShopItem* item = DrawOne(candidates)) chosen.push_back(item);
}
ShopItemGroupRefreshing::Items ShopItemGroupRefreshing::Draw() const {
  Items chosen;
  for (const OptionalBundleChance& optional : _optionalChanceBundles) AddOptional(optional, chosen);
  int missing = _needGeneratedItems - int(chosen.size());
  if (missing > 0 && !_generalBundle.shopItems.empty()) AddGeneral(missing, chosen);
  if (_shuffle) engine::random.Shuffle(chosen);
  return chosen;
}

}  // namespace Kelto::ShopSystem
