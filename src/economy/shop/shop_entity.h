#pragma once
// The base of all items and groups in the shop. Each is a configuration asset that holds components, one for each
// concern: when it is on offer, how it is paid, how often it may be bought, what it gives. Components with a state of
// their own write it into the entity's record; the shop manager saves all records as one document.
#include "economy/universal_reward.h"
#include "engine/scene/content.h"

namespace Kelto::ShopSystem {

class ShopEntity;
class ShopItem;
class ShopItemGroup;
class ShopManager;
using Drav::PrivilegeType;
using RewardSystem::Reward;

enum class ShopItemTag : int32_t { None, Sale, BestSeller, Top, BonusX2 };
ENUM(ShopItemTag, None, Sale, BestSeller, Top, BonusX2)
struct ShopItemTagHelper {
  static std::string GetLocalizeTag(ShopItemTag tag);
  static engine::Color GetColorTag(ShopItemTag tag);
};

struct ShopRecord {  // base of the states that components save
  CLASS(ShopRecord, void)
 public:
  virtual ~ShopRecord() = default;
  template <class T> const T* As() const {  // none for another kind, which is logged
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
  std::string _uniqueID;  // unique among its kind; saves use it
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

}  // namespace Kelto::ShopSystem
