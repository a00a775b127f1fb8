#pragma once
// The shop: all items and groups, its clock in server time, purchases, and their record in the save.
#include "app/entry_point.h"
#include "economy/shop/shop_availability.h"
#include "economy/shop/shop_entity.h"
#include "economy/shop/shop_payment.h"
#include "engine/math/curve.h"
#include "engine/scene/address.h"
#include "engine/ui/typeset.h"
#include "foundation/helpers.h"
#include "foundation/list_datacards.h"

namespace Kelto::ShopSystem {

class ShopGratitudeUI;

class ShopItem : public ShopEntity, public Drav::UI::Common::Rewards::IPresentedItem {
  CLASS(ShopItem, ShopEntity)
 public:
  void Init(ShopManager& manager);
  engine::ui::Picture Icon() const;  // its own icon, or that of its first reward
  std::string Name() const { return _name.ToString(); }
  std::string Description() const { return _description.ToString(); }
  std::string TextReward() const;  // its own text, or the amount that it gives
  bool NeedNotificationCanPurchase() const { return _needNotificationCanPurchase; }
  ShopItemTag GetTag() const { return _tag; }
  const std::string& ProtoformShopItemUI() const { return _protoformShopItemUI; }
  const std::string& ProtoformShopItemPopupUI() const { return _protoformShopItemPopupUI; }
  engine::ui::Picture IconButtonPopup() const { return _iconButtonPopup ? _iconButtonPopup : Icon(); }
  std::string NameButtonPopup() const { return _nameButtonPopup.ToString(); }
  float WeightPopupItemSelection() const { return _weightPopupItemSelection; }

  ShopItemPayment& Payment() { return _payment; }
  ShopItemPurchaseLimitations& Limitations() { return _limitations; }
  ShopItemAvailability& Availability() { return _availability; }
  ShopItemReward& Reward() { return _reward; }

  bool CanDisplay();
  bool CanBeBought();  // ignores whether the player has the money
  void TryPurchase(std::function<void(bool)> onPurchased = {});

  const std::string& PresentedId() const override { return _uniqueID; }
  engine::ui::Picture PresentedIcon() const override { return Icon(); }
  std::string PresentedName() const override { return Name(); }
  void GiveOutPresented() override { _reward.GiveOutRewards(true); }

 private:
  void Finish(bool paid, const std::function<void(bool)>& onPurchased);

  engine::Address _protoformShopItemUI = "shop/item"_inContent, _protoformShopItemPopupUI;
  engine::ui::Picture _icon, _iconButtonPopup;
  Utils::UniversalStringFormat _name{Utils::UniversalString()}, _description = _name, _textReward = _name;
  Utils::UniversalString _nameButtonPopup;
  bool _needNotificationCanPurchase = false;
  ShopItemTag _tag = ShopItemTag::None;
  float _weightPopupItemSelection = 0;  // 0: the group's weight
  bool _considerPurchaseLimits = true, _considerRewardCanApply = true;
  std::string _statwellEventNameSuccessPay;
  ShopItemPayment _payment;
  ShopItemPurchaseLimitations _limitations;
  ShopItemAvailability _availability;
  ShopItemReward _reward;
};

class ShopItemGroup : public ShopEntity {  // a part of the shop's page
  CLASS(ShopItemGroup, ShopEntity)
 public:
  virtual void Init(ShopManager& manager);
  virtual std::vector<ShopItem*> GetAvailableShopItems() = 0;  // in the order shown
  virtual bool IsAdditionalValid() const { return true; }      // a kind may have a condition of its own
  ShopItemGroupAvailability& Availability() { return _availability; }
  std::string Icon() const { return engine::ui::ResolveWords(_icon.Text); }  // a glyph of the theme
  std::string Name() const { return _name.ToString(); }
  const std::string& ProtoformShopItemGroupUI() const { return _protoformShopItemGroupUI; }
  bool HasParameterUI(std::string_view name) const;

 protected:
  std::vector<ShopItem*> Displayable(const std::vector<engine::Ref<ShopItem>>& items) const;

 private:
  engine::Address _protoformShopItemGroupUI = "shop/group"_inContent;
  engine::ui::Words _icon;
  Utils::UniversalString _name;
  std::vector<std::string> _parametersUI;
  ShopItemGroupAvailability _availability;
};

class ShopItemGroupSimple : public ShopItemGroup {
  CLASS(ShopItemGroupSimple, ShopItemGroup)
 public:
  std::vector<ShopItem*> GetAvailableShopItems() override { return Displayable(_shopItems); }

 private:
  std::vector<engine::Ref<ShopItem>> _shopItems;
};

// A group that also picks one of its items for the popup of special offers.
class ShopItemGroupSpecialOffer : public ShopItemGroup {
  CLASS(ShopItemGroupSpecialOffer, ShopItemGroup)
 public:
  std::vector<ShopItem*> GetAvailableShopItems() override { return Displayable(_shopItems); }
  ShopItem* GetRandomShopItemForPopup(const std::vector<std::string>& ignoreItems, bool allowIgnoreIfSingleCandidate);

 private:
  float _defaultWeightPopupItemSelection = 500;
  std::vector<engine::Ref<ShopItem>> _shopItems;
};

// Draws its items by chance, and keeps them until they are sold out or a point of its schedule passes.
class ShopItemGroupRefreshing : public ShopItemGroup {
  CLASS(ShopItemGroupRefreshing, ShopItemGroup)
 public:
  struct ShopItemChanceContainer {
    CLASS(ShopItemChanceContainer, void)
   public:
    engine::Ref<ShopItem> shopItem;
    float chance = 25;  // percent: how often a draw that comes upon this item takes it
  };
  struct ShopItemChanceContainerBundle {
    CLASS(ShopItemChanceContainerBundle, void)
   public:
    std::vector<ShopItemChanceContainer> shopItems;
  };
  struct OptionalBundleChance {
    CLASS(OptionalBundleChance, void)
   public:
    ShopItemChanceContainerBundle bundle;
    // The chance in percent that one more item is added, by the number of items so far. Its last key is the limit.
    engine::Curve curveChance;
  };
  struct SaveData : ShopRecord {
    CLASS(SaveData, ShopRecord)
   public:
    std::vector<std::string> stringsAvailableShopItems;
    int32_t lastNeedQuantityGenerateShopItems = 0, lastQuantityGeneratedShopItems = 0;
    int64_t regenerateTime = 0;
  };

  void Init(ShopManager& manager) override;
  std::vector<ShopItem*> GetAvailableShopItems() override;
  bool TryRegenerateAvailableShopItems();  // returns true if the items have changed
  void Regenerate();                       // draws now, due or not
  bool HasOthers() const;                  // whether it could offer any item that it doesn't offer now
  void RegenerateOthers();                 // draws at least one of those
  bool AutoRegenerationEnabled() const { return _autoRegenerationEnabled; }
  int64_t RegenerateTime() const;  // the next point of its schedule; 0: it has none
  bool CanRegenerateViaRewardAD() const { return _canRegenerateViaRewardAD; }
  std::string TotalRewardID() const;  // the advert's placement
  std::unique_ptr<ShopRecord> CaptureAdditionalData() const override { return std::make_unique<SaveData>(_state); }
  void RestoreAdditionalData(const ShopRecord& data) override;

 private:
  using Items = std::vector<ShopItem*>;
  using Candidates = std::vector<const ShopItemChanceContainer*>;
  bool IsNewSelectionDue();
  Items Draw() const;
  void AddOptional(const OptionalBundleChance& optional, Items& chosen) const;
  void AddGeneral(int count, Items& chosen) const;
  static Candidates CandidatesOf(const ShopItemChanceContainerBundle& bundle, const Items& chosen);
  static ShopItem* DrawOne(Candidates& candidates);  // removes it from the candidates; none if chance picked none

  int32_t _needGeneratedItems = 10;
  bool _shuffle = false, _needRegenerateIfDifferentQuantity = false, _autoRegenerationEnabled = false;
  std::vector<OptionalBundleChance> _optionalChanceBundles;
  ShopItemChanceContainerBundle _generalBundle;
  Utils::AutoTimeInterval _regenerationInterval;
  bool _canRegenerateViaRewardAD = false;
  std::string _rewardID;
  Items _availableShopItems;
  SaveData _state;
};

template <class Entity> class ListShopEntities : public Utils::ListDatacards<Entity, std::string> {
 protected:
  bool Compare(const Entity& entity, const std::string& id) const override { return entity.UniqueID() == id; }
};
class ListShopItems : public engine::Asset, public ListShopEntities<ShopItem> {
  CLASS(ListShopItems, engine::Asset)
};
class ListShopItemGroups : public engine::Asset, public ListShopEntities<ShopItemGroup> {
  CLASS(ListShopItemGroups, engine::Asset)
};

struct ShopSaves {
  CLASS(ShopSaves, void)
 public:
  std::vector<ShopEntitySaveData> shopItemDatas, shopItemGroupDatas;
};

class ShopManager : public engine::Component,
                    public Drav::IInitializable,
                    public Drav::UI::Common::Rewards::IPresentedItems {
  CLASS(ShopManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "SHOP_SAVES";
  engine::Event<ShopItem&> OnForceUpdateShopItemUI;  // the item changed without a purchase
  engine::Event<> OnForceUpdateUI, OnAnyPurchase;    // OnAnyPurchase also comes after a failed purchase
  engine::Event<const std::string&> OnPurchaseSuccess, OnPurchaseFail;
  static inline engine::Event<> OnTimePassed;  // once a second of the shop's clock

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  int64_t CurrentUnixTime();
  void TrySyncCurrentUnixTime();

  ShopItem* FindShopItemByID(const std::string& id) const;
  ShopItemGroup* FindShopItemGroupByID(const std::string& id) const;
  Drav::UI::Common::Rewards::IPresentedItem* FindPresented(const std::string& id) override {
    return FindShopItemByID(id);
  }
  static Drav::Data::PlayerCurrency* GetCurrency(ShopCurrencyType type);
  static engine::ui::Picture GetCurrencyIcon(ShopCurrencyType type);
  void AfterTryPurchase(ShopItem& item, bool success);
  void SaveData();
  ShopGratitudeUI& GratitudeUI() const;

 protected:
  void OnUpdate() override;

 private:
  void LoadData();

  engine::Ref<ListShopItems> _shopItems;
  engine::Ref<ListShopItemGroups> _shopItemGrops;
  int32_t _syncTimeEverySeconds = 10;
  int64_t _currentUnixTime = 0;
  double _nextSyncTime = 0;
  Drav::SecondTicker _second;
  std::vector<ShopItem*> _relatedTimeShopItems;
  Drav::Data::SavedDocument<ShopSaves> _saved{SAVE_KEY, "Shop Saves"};
  bool _isInitialized = false;
};

}  // namespace Kelto::ShopSystem
