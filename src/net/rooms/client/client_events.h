#pragma once
// What the client's side of the room layer tells the rest of the game. Each Networker has its own.
#include "engine/core/event.h"
#include "net/rooms/client/client_views.h"
#include "net/wire/game_event_records.h"

namespace Drav::Multiplayer::Client {

struct ClientEvents {
  engine::Event<const LobbyClientView&> OnJoinLobby;
  engine::Event<> OnLeaveLobby;
  engine::Event<const std::vector<RoomInfo>&> OnLobbyUpdateRooms;
  engine::Event<RoomClientView&> OnJoinRoom;
  engine::Event<> OnLeaveRoom;
  engine::Event<const std::string&, const PropertyContainer&> OnInPlayingRoomPlayerProperiesChanged;  // user id
  engine::Event<const PropertyContainer&> OnInPlayingRoomPropertiesChanged;
  engine::Event<const std::string&, const PropertyContainer&> OnRoomPlayerEnter, OnRoomPlayerLeave;
};

struct ClientRoomEvents {  // after the views have taken the change over
  engine::Event<const PropertyContainer&> OnRoomPropertiesChanged;
  engine::Event<PlayerClientView&> OnRoomPlayerPropertiesChanged, OnPlayerEnterRoom, OnPlayerLeaveRoom;
  engine::Event<const std::string&, const std::string&> OnNotification;  // to show: a text, and a second one or ""
  // Of the room's timed events: how it stands, and what the player won in the one with this id.
  engine::Event<const Common::GameEvents::ValueMap&> OnGameEventsSync;
  engine::Event<const std::string&, Common::GameEvents::EventRewardType, int> OnGameEventReward;
};

struct ClientNetworkEvents {
  engine::Event<> OnConnectedToServer;
  engine::Event<DisconnectCause> OnDisconnected;
};

}  // namespace Drav::Multiplayer::Client
