#pragma once
// The calls between the client's and the server's room layer, and the id that a player has in rooms.
#include "engine/net/network.h"
#include "net/wire/network_constants.h"
#include "net/wire/network_logger.h"
#include "net/wire/room_records.h"
#include "net/wire/transfer.h"

namespace Drav::Multiplayer::Common {

// Each call carries a transfer with the values that its comment lists.
enum class RoomCall : engine::CallId {
  ReceiveCommandsFromClientRPC = 1,  // a batch of commands
  ReceiveCommandFromServerRPC,       // a batch of commands
  ServerLeaveLobby,                  // lobby name, user id
  TargetLeaveLobbyResult,            // lobby name, response code
  TargetDisconnectPlayer,            // disconnect cause as a byte
  ServerGetPlayersInRoom,            // lobby name, room id
  TargetGetPlayersResult,            // room id, response code; if it is Ok: their number, and the properties of each
  ServerGetPropertiesRoom,           // lobby name, room id
  TargetGetPropertiesRoomResult,     // room id, response code; if it is Ok: the properties
};

// Rooms know a player by a hash of his chat user id, because that id is his login to the chat. Only the game server
// gets the id itself, which proves who joins a lobby.
std::string RoomUserId(std::string_view chatUserId);
bool IsRoomUserId(std::string_view text);

}  // namespace Drav::Multiplayer::Common

namespace Drav::Multiplayer::Client::Rooms {

struct ServerResponse {
  ServerResponse() = default;
  ServerResponse(ResponseCode code) : IsOk(Common::ErrorHandler::IsOk(code)), Code(code) {}
  static ServerResponse Ok() { return ResponseCode::Ok; }
  operator ResponseCode() const { return Code; }
  std::string ToDebugString() const {
    return fmt::format("IsOk: {}, Code: {} ({})", IsOk, engine::EnumText(Code), int(Code));
  }

  bool IsOk = false;
  ResponseCode Code = ResponseCode::None;
  int SecondsBarred = 0;  // only with PlayerIsBarred: the time until the player may come back
};

}  // namespace Drav::Multiplayer::Client::Rooms

namespace Drav::Multiplayer {
using Client::Rooms::ServerResponse;
using Common::CommandMessage;
using Common::CommandMessageBuilder;
using Common::ConnectionId;
using Common::EncodedCommand;
using Common::NetworkCommand;
using Common::NetworkLogger;
using Common::ObjectSourceData;
using Common::RoomCall;
using Common::RoomInfo;
using Common::RoomObjectServerInfo;
using Common::RoomOptions;
using Common::RpcData;
using Common::SerializeViewData;
using Common::TransferBuilder;
using Common::TransferReader;
using Hashtables::Extensions;
using Keys = Other::NetworkConstants;
}  // namespace Drav::Multiplayer
