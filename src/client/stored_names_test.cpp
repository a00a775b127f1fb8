// The names of classes in players' saves. A name here must never change, even if the class is renamed or moved: a save
// with an unknown name is set aside as damaged.
#include <doctest/doctest.h>

#include <set>

#include "engine/types/stored_name.h"

static const std::set<std::string> s_Stored = {
    "Drav.UI.Common.Rewards.IntRewardData",
    "Drav.UI.Common.Rewards.NoAdsRewardData",
    "Drav.UI.Common.Rewards.NumberPlateRewardData",
    "Drav.UI.Common.Rewards.RewardData",
    "Drav.UI.Common.Rewards.ShopItemRewardData",
    "Drav.UI.Common.Rewards.TuningRewardData",
    "Drav.UI.Common.Rewards.VehicleRewardData",
    "Kelto.ConditionSystem.ConditionPrivilege",
    "Kelto.GachaSystem.GachaSlotRewardRandom",
    "Kelto.GachaSystem.GachaSlotRewardSingle",
    "Kelto.RewardSystem.RewardCurrency",
    "Kelto.RewardSystem.RewardDecal",
    "Kelto.RewardSystem.RewardDecalSequence",
    "Kelto.RewardSystem.RewardPrivilege",
    "Kelto.RewardSystem.RewardTuning",
    "Kelto.RewardSystem.RewardVehicle",
    "Kelto.ShopSystem.Availability.SaveData",
    "Kelto.ShopSystem.ShopItemGroupRefreshing.SaveData",
    "Kelto.ShopSystem.ShopItemPurchaseLimitations.SaveData",
    "TesselChat.Modules.Chat.SystemMessage",
    "TesselChat.Modules.Chat.UserMessage",
};

static const engine::TypeInfo& RootOf(const engine::TypeInfo& type) { return type.Base ? RootOf(*type.Base) : type; }

TEST_CASE("classes keep their names in saves, and every class that a save may hold has one") {
  std::set<std::string> names;
  std::set<const engine::TypeInfo*> named, roots;
  for (auto& [name, type] : engine::StoredNames()) {
    names.insert(name);
    named.insert(type);
    roots.insert(&RootOf(*type));
  }
  CHECK(names == s_Stored);
  for (const engine::TypeInfo* type : engine::AllTypes())
    if (type->Base && type->Create && roots.contains(&RootOf(*type)))
      CHECK_MESSAGE(named.contains(type), type->Name, " needs STORED_AS in its DESCRIBE, and a line here");
}
