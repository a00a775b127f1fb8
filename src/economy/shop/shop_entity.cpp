#include "economy/shop/shop_entity.h"

#include <algorithm>

#include "economy/shop/shop_manager.h"
#include "engine/text/localization.h"

namespace Kelto::ShopSystem {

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
DESCRIBE(ShopItemComponent) {}
DESCRIBE(ShopItemGroupComponent) {}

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

}  // namespace Kelto::ShopSystem
