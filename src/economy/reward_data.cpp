/*
 * Describes how the waiting rewards are stored and credits those kinds that need more than one
 * line for it. Use in the base class is the common path: it runs the kind's GiveOut if the reward
 * is still to be credited, then marks it used and tells whoever set the callback. GiveOut checks
 * the type or the fields again, since they may come from a save, and passes the work on to
 * PlayerData, the scene's shop or the number plate manager.
 */
#include "economy/reward_data.h"

#include <stdexcept>

#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/types/stored_name.h"
#include "vehicle/plates/number_plate_manager.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::UI::Common::Rewards {

using Kelto::NumberPlateSystem::NumberPlateManager;

// The short keys are the names in the save, so keep them when a member is renamed. The flags and
// the callback aren't listed and start from their defaults after loading.
DESCRIBE(BaseRewardData) {
  FIELD(Type).As("t");
  FIELD(TitleViewLocalizationKey).As("tVLK");
}
DESCRIBE(IntRewardData) {
  STORED_AS("Drav.UI.Common.Rewards.IntRewardData");
  FIELD(Amount).As("a");
  FIELD(IsEarn).As("iE");
}
DESCRIBE(VehicleRewardData) {
  STORED_AS("Drav.UI.Common.Rewards.VehicleRewardData");
  FIELD(VehicleID).As("vID");
}
DESCRIBE(TuningRewardData) {
  STORED_AS("Drav.UI.Common.Rewards.TuningRewardData");
  FIELD(VehicleID).As("vID");
  FIELD(TypeTuning).As("tT");
  FIELD(IndexTuning).As("iT");
}
DESCRIBE(NoAdsRewardData) { STORED_AS("Drav.UI.Common.Rewards.NoAdsRewardData"); }
DESCRIBE(ShopItemRewardData) {
  STORED_AS("Drav.UI.Common.Rewards.ShopItemRewardData");
  // The same key as the vehicle ID of other kinds. They don't clash, as each kind is stored under
  // its own name.
  FIELD(ShopItemID).As("vID");
}
DESCRIBE(RewardData) {
  STORED_AS("Drav.UI.Common.Rewards.RewardData");
  FIELD(Reward).As("r");
  FIELD(NumericMultiplier).As("nM");
}
DESCRIBE(NumberPlateRewardData) {
  STORED_AS("Drav.UI.Common.Rewards.NumberPlateRewardData");
  FIELD(VehicleID).As("vID");
  FIELD(PlateData).As("pD");
}

void BaseRewardData::Use() {
  if (IsUsed) return;
  // Credits before marking. If GiveOut throws, IsUsed stays false and OnUsed isn't called.
  if (GivePlayerOnUse) GiveOut();
  IsUsed = true;
  if (OnUsed) OnUsed();
}
void BaseRewardData::Expect(RewardType type) const {
  if (Type != type) throw std::invalid_argument(fmt::format("Unsupported type: {}", engine::EnumText(Type)));
}

void IntRewardData::GiveOut() {
  // This class serves two types: crystals pass at once, and anything but money throws here.
  if (Type != RewardType::Crystals) Expect(RewardType::Money);
  if (Amount > 0) (Type == RewardType::Money ? PlayerData::Money() : PlayerData::Crystals()).Add(Amount, IsEarn);
}

VehicleRewardData::VehicleRewardData(const VehicleCofiguraton& config)
    : BaseRewardData(RewardType::Vehicle), VehicleID(config.Id) {}
void VehicleRewardData::GiveOut() {
  Expect(RewardType::Vehicle);
  if (!VehicleID.empty()) PlayerData::PurchaseVehicle(VehicleID);
}

TuningRewardData::TuningRewardData(const VehicleCofiguraton& config, TuningType type, int index)
    : BaseRewardData(RewardType::Tuning), VehicleID(config.Id), TypeTuning(type), IndexTuning(index) {}
void TuningRewardData::GiveOut() {
  // A wrong type is passed over quietly here, where other kinds throw.
  if (Type == RewardType::Tuning && !VehicleID.empty())
    PlayerData::SetTuningPurchasedElement(VehicleID, TypeTuning, IndexTuning, true);
}

IPresentedItem* ShopItemRewardData::Item() const {
  // Looked up at each call and not kept, because the shop belongs to a scene. The result is null
  // without a shop, with an empty ID or when the shop doesn't find the item.
  auto* shop = engine::world.FindFirst<IPresentedItems>();
  return shop && !ShopItemID.empty() ? shop->FindPresented(ShopItemID) : nullptr;
}
void ShopItemRewardData::GiveOut() {
  Expect(RewardType::ShopItem);
  // Without an item nothing is credited, yet Use still marks the reward as used. So ask
  // CanBeCreditedHere before Use.
  if (IPresentedItem* item = Item()) item->GiveOutPresented();
}

UniversalRewardRarity RewardData::Rarity() const {
  return Reward.IsNull() ? UniversalRewardRarity::Common : Reward.GetRarity();
}

bool NumberPlateRewardData::CanBeCreditedHere() const { return EntryPoint::Get<NumberPlateManager>() != nullptr; }
void NumberPlateRewardData::GiveOut() {
  const engine::Ref plates = EntryPoint::Get<NumberPlateManager>();
  // A plate that the vehicle already has isn't added a second time.
  if (VehicleID.empty() || PlateData.IsEmpty() || plates->HasPlate(VehicleID, PlateData)) return;
  plates->AddPlateToVehicle(VehicleID, PlateData);
}

}  // namespace Drav::UI::Common::Rewards
