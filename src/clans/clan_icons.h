#pragma once
// A clan wears one of six emblems. The clan's record keeps the number of its emblem as text.
#include <array>
#include <string>
#include <string_view>

#include "engine/types/type.h"
#include "net/wire/clan_tournament_records.h"

namespace Drav::Clans {

enum class ClanIconVariant : uint8_t { Default, Variant_1, Variant_2, Variant_3, Variant_4, Variant_5 };
ENUM(ClanIconVariant, Default, Variant_1, Variant_2, Variant_3, Variant_4, Variant_5)

struct ClanIconUtils {
  static constexpr std::array AllVariants{ClanIconVariant::Default,   ClanIconVariant::Variant_1,
                                          ClanIconVariant::Variant_2, ClanIconVariant::Variant_3,
                                          ClanIconVariant::Variant_4, ClanIconVariant::Variant_5};
  static std::string ToIndexString(ClanIconVariant variant) { return std::to_string(int(variant)); }
  static bool TryGetVariantByIndex(std::string_view index, ClanIconVariant& variant);
  // Names of pictures. Whatever isn't known shows the first emblem.
  static std::string GetIcon(ClanIconVariant variant);
  static std::string GetOrDefaultIcon(std::string_view index);
};

struct TournamentExtensions {
  using Reward = Network::Common::Clans::Tournaments::TournamentRewardType;
  static std::string GetIcon(Reward reward);  // "" without a trophy
  static std::string GetRewardName(Reward reward);
};

}  // namespace Drav::Clans
