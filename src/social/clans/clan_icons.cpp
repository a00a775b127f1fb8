/*
 * Turns an emblem number kept as text, or a tournament reward, into the path of a picture or a
 * name. Text is trimmed, parsed and checked against AllVariants, and the variant's number then
 * completes the path, so "3" becomes "clans/3". Input that fails a check ends as the default
 * emblem or as the result for Reward::None.
 */
#include "social/clans/clan_icons.h"

#include <algorithm>
#include <charconv>

#include "engine/core/log.h"
#include "engine/text/unicode.h"

namespace Drav::Clans {

bool ClanIconUtils::TryGetVariantByIndex(std::string_view index, ClanIconVariant& variant) {
  variant = ClanIconVariant::Default;
  index = engine::Trim(index);
  uint8_t number = 0;
  // The whole text must be a number that fits uint8_t. "3x" fails because parsing stops before the
  // end, and "256" fails as out of range.
  auto [end, error] = std::from_chars(index.data(), index.data() + index.size(), number);
  if (index.empty() || error != std::errc() || end != index.data() + index.size()) return false;
  return TryGetVariantByIndex(number, variant);
}
bool ClanIconUtils::TryGetVariantByIndex(uint8_t index, ClanIconVariant& variant) {
  // The cast takes any number, so 9 leaves 9 in variant and returns false. Use variant only after
  // true.
  variant = ClanIconVariant(index);
  return std::ranges::count(AllVariants, variant) > 0;
}

std::string ClanIconVariantExtensions::GetIconName(ClanIconVariant variant) {
  static constexpr std::array names{"Icon_3_0_d", "Icon_3_1", "Icon_3_2", "Icon_3_3"};
  if (ToIndex(variant) < names.size()) return names[ToIndex(variant)];
  engine::LogError("Unknown clan icon name Variant: {}, falling back to default.", ToIndex(variant));
  return names[0];
}

std::string ClanIconVariantExtensions::GetIconAsync(ClanIconVariant variant) {
  if (std::ranges::count(ClanIconUtils::AllVariants, variant) == 0) {
    engine::LogError("Unknown clan Icon Variant: {}, falling back to default.", int(variant));
    variant = ClanIconVariant::Default;
  }
  return "clans/" + ToIndexString(variant);
}
std::string ClanIconUtils::GetOrDefaultIconAsync(std::string_view index) {
  ClanIconVariant variant;
  return ClanIconVariantExtensions::GetIconAsync(TryGetVariantByIndex(index, variant) ? variant
                                                                                      : ClanIconVariant::Default);
}

static bool IsKnown(TournamentExtensions::Reward reward) {
  // BronzeTrophy is the upper limit here, so a reward with a higher value is logged and treated as
  // none.
  if (reward <= TournamentExtensions::Reward::BronzeTrophy) return true;
  engine::LogError("Unknown reward type: {}, falling back to none.", int(reward));
  return false;
}
std::string TournamentExtensions::GetIconAsync(Reward reward) {
  return reward == Reward::None || !IsKnown(reward) ? "" : "clans/trophy_" + std::to_string(int(reward));
}
std::string TournamentExtensions::GetRewardName(Reward reward) {
  return reward == Reward::None || !IsKnown(reward) ? "none" : "Trophy " + std::to_string(int(reward));
}

}  // namespace Drav::Clans
