/*
 * Gives each kind of waiting reward its own class under a base that controls when it is credited.
 * A caller can ask CanBeCreditedHere, show the reward by its rarity and title, and call Use once
 * the player takes it. Use leads to the kind's GiveOut, which is protected so that nobody outside
 * gets round the check for a second use. The constructors set the Type tag that several GiveOut
 * methods check again later. Shop items are reached through two small interfaces, so this code
 * doesn't depend on a shop class.
 */
#pragma once
// The rewards that wait to be taken, as they are saved, and how each is credited.
#include <functional>

#include "economy/rewards.h"
#include "records/number_plates.h"

namespace Drav::UI::Common::Rewards {

using Kelto::RewardSystem::UniversalRewardRarity;
using VehicleManagment::NumberPlateData;
using VehicleManagment::VehicleCofiguraton;
using VehicleManagment::Tuning::TuningType;

// An item of the shop, as the queue of waiting rewards sees it.
class IPresentedItem {
 public:
  virtual ~IPresentedItem() = default;
  virtual const std::string& PresentedId() const = 0;
  virtual engine::ui::Picture PresentedIcon() const = 0;
  virtual std::string PresentedName() const = 0;
  // Called by ShopItemRewardData when the player takes the reward; the item itself decides what
  // that credits.
  virtual void GiveOutPresented() = 0;
};
class IPresentedItems {  // a scene's shop
 public:
  virtual ~IPresentedItems() = default;
  // The shop keeps the item; callers use the pointer for the moment and don't delete it. They
  // treat null as an item that isn't there.
  virtual IPresentedItem* FindPresented(const std::string& id) = 0;
};

// Money and Crystals share IntRewardData; each of the others has a class of its own.
enum class RewardType : uint8_t { Money, Crystals, Vehicle, Tuning, NoAds, ShopItem, Reward, NumberPlate };
ENUM(RewardType, Money, Crystals, Vehicle, Tuning, NoAds, ShopItem, Reward, NumberPlate)

class BaseRewardData {  // one thing that waits to be taken
  CLASS(BaseRewardData, void)
 public:
  using OnUse = std::function<void()>;
  // Starts as Money, the first value, so an IntRewardData made without arguments counts as money
  // until its fields are filled.
  RewardType Type{};
  std::string TitleViewLocalizationKey;  // "": the panel's own title
  bool GivePlayerOnUse = true;           // false: it was credited already, and is only shown
  // Set by Use after crediting; a further call then returns without crediting or calling OnUsed
  // again.
  bool IsUsed = false;
  OnUse OnUsed;

  // Virtual, since the kinds are handled through pointers to this base.
  virtual ~BaseRewardData() = default;
  virtual UniversalRewardRarity Rarity() const { return UniversalRewardRarity::Common; }
  // Kinds that depend on something in the scene override this, such as shop items, which need a
  // shop that knows their ID.
  virtual bool CanBeCreditedHere() const { return true; }  // the running scene can credit it
  virtual void Use();                                      // once

 protected:
  // For the derived kinds only. Those with a single type pass it to the other constructor even
  // when they are made empty, so the tag is right before any field is filled.
  BaseRewardData() = default;
  explicit BaseRewardData(RewardType type) : Type(type) {}
  virtual void GiveOut() = 0;
  void Expect(RewardType type) const;  // throws for a damaged save
};

class IntRewardData : public BaseRewardData {
  CLASS(IntRewardData, BaseRewardData)
 public:
  int32_t Amount = 0;
  bool IsEarn = false;
  IntRewardData() = default;
  IntRewardData(RewardType type, int amount, bool isEarn) : BaseRewardData(type), Amount(amount), IsEarn(isEarn) {}

 protected:
  void GiveOut() override;
};

class VehicleRewardData : public BaseRewardData {
  CLASS(VehicleRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  VehicleRewardData() : BaseRewardData(RewardType::Vehicle) {}
  explicit VehicleRewardData(const VehicleCofiguraton& config);

 protected:
  void GiveOut() override;
};

class TuningRewardData : public BaseRewardData {
  CLASS(TuningRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  TuningType TypeTuning = TuningType::None;
  int32_t IndexTuning = 0;
  TuningRewardData() : BaseRewardData(RewardType::Tuning) {}
  TuningRewardData(const VehicleCofiguraton& config, TuningType type, int index);

 protected:
  void GiveOut() override;
};

class NoAdsRewardData : public BaseRewardData {  // only shown: another reward grants the privilege
  CLASS(NoAdsRewardData, BaseRewardData)
 public:
  NoAdsRewardData() : BaseRewardData(RewardType::NoAds) {}
  void Use() override {
    if (GivePlayerOnUse && Type == RewardType::NoAds) BaseRewardData::Use();
  }

 protected:
  void GiveOut() override {}
};

class ShopItemRewardData : public BaseRewardData {
  CLASS(ShopItemRewardData, BaseRewardData)
 public:
  std::string ShopItemID;
  ShopItemRewardData() : BaseRewardData(RewardType::ShopItem) {}
  // Keeps only the ID, not the item, because the item may go with its scene. Item() finds it again
  // when it is needed.
  explicit ShopItemRewardData(const IPresentedItem& item)
      : BaseRewardData(RewardType::ShopItem), ShopItemID(item.PresentedId()) {}
  IPresentedItem* Item() const;
  bool CanBeCreditedHere() const override { return Item() != nullptr; }

 protected:
  void GiveOut() override;
};

class RewardData : public BaseRewardData {
  CLASS(RewardData, BaseRewardData)
 public:
  // Hides the type's name inside this class, which is why the type is written with its namespace
  // here and in the constructor.
  Drav::Reward Reward;
  // Used both for the description on the view and for crediting, so the player gets the amount he
  // was shown.
  float NumericMultiplier = 1;
  RewardData() : BaseRewardData(RewardType::Reward) {}
  RewardData(const Drav::Reward& reward, float numericMultiplier)
      : BaseRewardData(RewardType::Reward), Reward(reward), NumericMultiplier(numericMultiplier) {}
  UniversalRewardRarity Rarity() const override;
  bool CanBeCreditedHere() const override { return Reward.CanBeCreditedHere(); }

 protected:
  // The Reward knows how to credit itself; this class adds only the multiplier that was set when
  // it was queued.
  void GiveOut() override { Reward.GiveOutReward(NumericMultiplier); }
};

class NumberPlateRewardData : public BaseRewardData {
  CLASS(NumberPlateRewardData, BaseRewardData)
 public:
  std::string VehicleID;
  NumberPlateData PlateData;
  NumberPlateRewardData() : BaseRewardData(RewardType::NumberPlate) {}
  // Takes both by value and moves them in, so a caller with temporaries pays for no extra copy.
  NumberPlateRewardData(std::string vehicleId, NumberPlateData plate)
      : BaseRewardData(RewardType::NumberPlate), VehicleID(std::move(vehicleId)), PlateData(std::move(plate)) {}
  bool CanBeCreditedHere() const override;

 protected:
  void GiveOut() override;
};

}  // namespace Drav::UI::Common::Rewards
