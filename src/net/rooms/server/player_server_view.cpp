#include "net/rooms/server/player_server_view.h"

#include <algorithm>

#include "net/rooms/server/room_limits.h"

namespace Drav::Multiplayer::Server::Players {

void PlayerServerView::SyncByProperties(const PropertyContainer& properties) {
  if (properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != UserId) return;
  CustomProperties.Merge(properties, true, true);
}

PlayerNames PlayerServerView::Names() const {
  auto text = [this](std::string_view key) { return CustomProperties.GetPropertyOr<std::string>(key); };
  auto isReadable = [](const std::string& name) {
    return name.size() <= 2 * Limits::MaxText && std::ranges::none_of(name, [](char c) { return c >= 0 && c < ' '; });
  };
  PlayerNames names{UserId, text(Keys::PROPERTY_PLAYER_EXT_ID), Name(), text(Keys::PROPERTY_PLAYER_MODIFIED_NAME)};
  if (!isReadable(names.ExtId)) names.ExtId = "?";
  if (!isReadable(names.Decorated)) names.Decorated = names.Name + "?";
  return names;
}

bool PlayerServerView::HasProvedNames() const {
  auto holds = [this](std::string_view key, const std::string& name) {
    const Value* value = CustomProperties.Properties().Find(key);
    const std::string* text = value ? value->If<std::string>() : nullptr;
    return text ? *text == name : name.empty();
  };
  return !ProvedNames.Id.empty() && holds(Keys::PROPERTY_PLAYER_EXT_ID, ProvedNames.ExtId) &&
         holds(Keys::PROPERTY_PLAYER_NAME, ProvedNames.Name) &&
         holds(Keys::PROPERTY_PLAYER_MODIFIED_NAME, ProvedNames.Decorated);
}

void PlayerServerView::SetNames(const PlayerNames& names) {
  CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_EXT_ID, names.ExtId);
  CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_NAME, names.Name);
  if (!names.Decorated.empty()) CustomProperties.SetProperty(Keys::PROPERTY_PLAYER_MODIFIED_NAME, names.Decorated);
}

std::string PlayerServerView::ToDebugString() const {
  return fmt::format("Name: {},\nUserId: {},\nClientId: {},\nCustomProperties: {} keys, elements:\n{}", Name(), UserId,
                     ClientId, CustomProperties.Count(), CustomProperties.ToDebugString());
}

}  // namespace Drav::Multiplayer::Server::Players
