/*
 * Gives each story character a translated name and a portrait. Both lookups go through one fixed
 * table indexed by the character's number, while a separate list names the characters for callers
 * that visit them all. A new character has to be added to both.
 */
#include "quests/characters.h"

#include <fmt/format.h>

#include <stdexcept>

#include "engine/text/localization.h"
#include "engine/ui/pictures.h"
#include "records/content_addresses.h"

namespace Drav::Characters {

namespace {

struct Character {
  const char *Name, *Portrait;
};
const Character& Find(ChVariant chVariant) {
  static const Character all[] = {
      {"key_character_nika", GameConstants::RESOURCES_NAME_SPRITE_CHARACTER_NICA},
      {"key_character_andy", GameConstants::RESOURCES_NAME_SPRITE_CHARACTER_ANDY},
      {"key_character_maria_teresa", GameConstants::RESOURCES_NAME_SPRITE_CHARACTER_MARIA_Teresa},
      {"key_character_begijioni", GameConstants::RESOURCES_NAME_SPRITE_CHARACTER_BEGIJONI},
      {"key_character_boatswain", GameConstants::RESOURCES_NAME_SPRITE_CHARACTER_BOATSWAIN},
  };
  // Numbers start at 1, so 1 takes row 0 and 5 takes row 4. Zero and 6 throw, as does a negative
  // value, which turns into a huge index.
  size_t index = size_t(chVariant);
  if (index == 0 || index > std::size(all)) throw std::out_of_range(fmt::format("chVariant: {}", index));
  return all[index - 1];
}

}  // namespace

const std::vector<ChVariant>& ChUtility::GetAll() {
  using enum ChVariant;
  static const std::vector<ChVariant> m_All{Nica, Andy, MariaTeresa, Begijioni, Boatswain};
  return m_All;
}

// Asks for the portraits one after another, each awaited before the next.
engine::Task<void> ChUtility::PreloadIconsAsync() {
  for (ChVariant variant : GetAll()) co_await ChVariantExtension::GetIconAsync(variant);
}

std::string ChVariantExtension::GetLocalizedName(ChVariant chVariant) {
  return engine::Translate(Find(chVariant).Name);
}
engine::Task<engine::ui::Picture> ChVariantExtension::GetIconAsync(ChVariant chVariant) {
  co_return engine::ui::FindPicture(Find(chVariant).Portrait);
}

}  // namespace Drav::Characters
