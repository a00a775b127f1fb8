#include "net/rooms/server/player_server_view.h"

#include <algorithm>

#include "net/rooms/server/room_limits.h"

namespace Drav::Multiplayer::Server::Players {

void PlayerServerView::SyncByProperties(const PropertyContainer& properties) {
  if (properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != UserId) return;
  CustomProperties.Merge(properties, true, true);
}

static PlayerNames NamesIn(const PropertyContainer& properties, const std::string& userId) {
  auto text = [&](std::string_view key) { return properties.GetPropertyOr<std::string>(key); };
  auto isReadable = [](const std::string& name) {
    return name.size() <= 2 * Limits::MaxText && std::ranges::none_of(name, [](char c) { return c >= 0 && c < ' '; });
  };
  PlayerNames names{userId, text(Keys::PROPERTY_PLAYER_EXT_ID), text(Keys::PROPERTY_PLAYER_NAME),
                    text(Keys::PROPERTY_PLAYER_MODIFIED_NAME)};
  if (!isReadable(names.ExtId)) names.ExtId = "?";
  if (!isReadable(names.Decorated)) names.Decorated = names.Name + "?";
  return names;
}

PlayerNames PlayerServerView::Names() const {
  return AskedNames.Id.empty() ? NamesIn(CustomProperties, UserId) : AskedNames;
}

static constexpr std::pair<std::string_view, std::string PlayerNames::*> s_Names[] = {
    {Keys::PROPERTY_PLAYER_EXT_ID, &PlayerNames::ExtId},
    {Keys::PROPERTY_PLAYER_NAME, &PlayerNames::Name},
    {Keys::PROPERTY_PLAYER_MODIFIED_NAME, &PlayerNames::Decorated}};

bool PlayerServerView::Shows(const PlayerNames& names) const {
  return std::ranges::all_of(s_Names, [&](auto& entry) {
    const Value* value = CustomProperties.Properties().Find(entry.first);
    const std::string* text = value ? value->If<std::string>() : nullptr;
    return text ? *text == names.*entry.second : (names.*entry.second).empty();
  });
}

void PlayerServerView::SetNames(PropertyContainer& properties, const PlayerNames& names) {
  for (auto& [key, name] : s_Names) {
    if ((names.*name).empty())
      properties.RemoveProperty(key);
    else
      properties.SetProperty(key, names.*name);
  }
}

void PlayerServerView::HoldNames(PropertyContainer& properties) {
  if (ProvedNames.Id.empty()) return;
  const PlayerNames asked = NamesIn(properties, UserId);
  AskedNames = asked == ProvedNames ? PlayerNames() : asked;
  SetNames(properties, ProvedNames);
}

std::string PlayerServerView::ToDebugString() const {
  return fmt::format("Name: {},\nUserId: {},\nClientId: {},\nCustomProperties: {} keys, elements:\n{}", Name(), UserId,
                     ClientId, CustomProperties.Count(), CustomProperties.ToDebugString());
}

}  // namespace Drav::Multiplayer::Server::Players
