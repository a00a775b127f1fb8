/*
 * Takes a player's names out of the properties that his game sends, and puts names back into those
 * that others get. SyncByProperties() stores the names in Claimed, and PublicProperties() adds the
 * proved ones, or the claimed ones while none are proved. Both go through s_Names, so a name
 * missing there would stay among the custom properties.
 */
#include "net/rooms/server/player_server_view.h"

#include "engine/text/unicode.h"
#include "net/rooms/server/room_limits.h"

namespace Drav::Multiplayer::Server::Players {

static constexpr std::pair<std::string_view, std::string PlayerNames::*> s_Names[] = {
    {Keys::PROPERTY_PLAYER_EXT_ID, &PlayerNames::ExtId},
    {Keys::PROPERTY_PLAYER_NAME, &PlayerNames::Name},
    {Keys::PROPERTY_PLAYER_MODIFIED_NAME, &PlayerNames::Decorated}};

void PlayerServerView::SyncByProperties(const PropertyContainer& properties) {
  if (properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != UserId) return;
  CustomProperties.Merge(properties, true, true);
  PlayerNames names{UserId};
  for (auto& [key, name] : s_Names) {
    names.*name = engine::FirstUnits(CustomProperties.GetPropertyOr<std::string>(key), 2 * Limits::MaxText);
    CustomProperties.RemoveProperty(key);
  }
  // This can only withdraw the chat's answer: the same names keep it, and a changed one makes it
  // false.
  IsAnswered &= names == Claimed;
  Claimed = std::move(names);
}

std::string PlayerServerView::NameInLists() const {
  constexpr size_t longest = 32;
  // Without a proved id, the user id "ab12cd" gives "Player ab12".
  return Proved.Id.empty() ? "Player " + UserId.substr(0, 4) : std::string(engine::FirstUnits(Name(), longest));
}

PropertyContainer PlayerServerView::PublicProperties() const {
  PropertyContainer properties = CustomProperties;
  SetNames(properties, Names());
  return properties;
}

void PlayerServerView::SetNames(PropertyContainer& properties, const PlayerNames& names) {
  for (auto& [key, name] : s_Names)
    if (!(names.*name).empty()) properties.SetProperty(key, names.*name);
}

std::string PlayerServerView::ToDebugString() const {
  return fmt::format("Name: {},\nUserId: {},\nClientId: {},\nCustomProperties: {} keys, elements:\n{}", Name(), UserId,
                     ClientId, CustomProperties.Count(), CustomProperties.ToDebugString());
}

}  // namespace Drav::Multiplayer::Server::Players
