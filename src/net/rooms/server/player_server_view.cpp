#include "net/rooms/server/player_server_view.h"

namespace Drav::Multiplayer::Server::Players {

void PlayerServerView::SyncByProperties(const PropertyContainer& properties) {
  if (properties.GetPropertyOr<std::string>(Keys::PROPERTY_PLAYER_USER_ID) != UserId) return;
  CustomProperties.Merge(properties, true, true);
}

std::string PlayerServerView::ToDebugString() const {
  return fmt::format("Name: {},\nUserId: {},\nClientId: {},\nCustomProperties: {} keys, elements:\n{}", Name(), UserId,
                     ClientId, CustomProperties.Count(), CustomProperties.ToDebugString());
}

}  // namespace Drav::Multiplayer::Server::Players
