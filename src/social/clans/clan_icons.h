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

// These answer at once, because all pictures are loaded already.
struct ClanIconVariantExtensions {
  static std::string GetIconAsync(ClanIconVariant variant);
  static std::string GetIconName(ClanIconVariant variant);
  static uint8_t ToIndex(ClanIconVariant variant) { return uint8_t(variant); }
  static std::string ToIndexString(ClanIconVariant variant) { return std::to_string(ToIndex(variant)); }
};

struct ClanIconUtils {
  static constexpr std::array AllVariants{ClanIconVariant::Default,   ClanIconVariant::Variant_1,
                                          ClanIconVariant::Variant_2, ClanIconVariant::Variant_3,
                                          ClanIconVariant::Variant_4, ClanIconVariant::Variant_5};
  static bool TryGetVariantByIndex(std::string_view index, ClanIconVariant& variant);
  static bool TryGetVariantByIndex(uint8_t index, ClanIconVariant& variant);
  static std::string GetOrDefaultIconAsync(std::string_view index);  // an unknown index shows the first emblem
};

struct TournamentExtensions {
  using Reward = Network::Common::Clans::Tournaments::TournamentRewardType;
  static std::string GetIconAsync(Reward reward);  // "" without a trophy
  static std::string GetRewardName(Reward reward);
};

}  // namespace Drav::Clans
