#pragma once
// The events by which the client's room layer tells the rest of the game what happens. Each Networker has its own.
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
  engine::Event<> OnRemovedFromRoom;  // by its host; before OnLeaveRoom
  engine::Event<const std::string&, const PropertyContainer&> OnInPlayingRoomPlayerProperiesChanged;  // user id
  engine::Event<const PropertyContainer&> OnInPlayingRoomPropertiesChanged;
  engine::Event<const std::string&, const PropertyContainer&> OnRoomPlayerEnter, OnRoomPlayerLeave;
};

struct ClientRoomEvents {  // these come once the views have the change
  engine::Event<const PropertyContainer&> OnRoomPropertiesChanged;
  engine::Event<PlayerClientView&> OnRoomPlayerPropertiesChanged, OnPlayerEnterRoom, OnPlayerLeaveRoom;
  engine::Event<const std::string&, const std::string&> OnNotification;  // a text to show, and a second one or ""
};

namespace GameEvents {

struct EventReward {
  Common::GameEvents::EventRewardType Type;
  int Value;
};

struct EventAnswer {  // whether the player takes part in the running event. It holds while he is in the workshop, too
  std::string RoomAndEvent;
  double Until = 0;  // real time: the event's end
  bool TakesPart = false;
};

struct BegunEvent {  // the latest event that the player has begun. He may visit the workshop and come back to it
  std::string RoomAndEvent;
  double End = 0;  // real time, to within some seconds
};

struct ClientGameEvents {                                             // of the room's timed events
  engine::Event<const Common::GameEvents::ValueMap&> OnDataReceived;  // how they stand
  std::vector<EventReward> Unpaid;                                    // what the player has won, until he is paid
  EventAnswer Answer;
  BegunEvent Begun;
  engine::Event<> OnRewardReceived;

  // These are about the screen, which all Networkers of a program share.
  static inline engine::Event<> OnUIEventStarted;           // a countdown begins
  static inline engine::Event<> OnUIEventEnded;             // the last event's score has left the screen
  static inline engine::Event<> OnStatusPanelStateChanged;  // the event's panel has opened or closed
  static inline engine::Event<> OnEventStarted;             // play begins
};

}  // namespace GameEvents

struct ClientNetworkEvents {
  engine::Event<> OnConnectedToServer;
  engine::Event<DisconnectCause> OnDisconnected;
};

}  // namespace Drav::Multiplayer::Client
