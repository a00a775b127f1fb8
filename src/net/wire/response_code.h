#pragma once
// The result of a request. Ok is 255; everything else is a failure, and None means that there is no result.
#include <fmt/format.h>

#include "engine/types/type.h"

namespace Drav::Multiplayer::Common::ErrorHandler {

enum class ResponseCode : uint8_t {
  None = 0,
  AlreadyConnected = 1,
  TimeoutConnectionToServer = 2,
  UnavailableFromServer = 3,
  ClientIsNull = 4,
  ClientNotConnected = 5,
  ClientNotInLobby = 6,
  ClientLobbyIsNull = 7,
  ClientAlreadyInLobby = 8,
  ClientLobbyNotNull = 9,
  ClientAlreadyInRoom = 10,
  ClientRoomNotNull = 11,
  ClientNotInRoom = 12,
  LobbyIsNull = 13,
  LobbyNotFound = 14,
  LobbyAlreadyExist = 15,
  LobbyNameIsNullOrWhiteSpace = 16,
  LobbyJoinOrCreateTimeout = 17,
  InternalServerErrorCreateLobby = 18,
  InternalServerErrorJoinLobby = 19,
  InternalServerErrorLeaveLobby = 20,
  UnknownServerErrorLobbyJoinOrCreate = 21,
  RoomNotFound = 22,
  RoomAlreadyExist = 23,
  RoomIsFull = 24,
  RoomIsNull = 25,
  RoomNameIsNullOrWhiteSpace = 26,
  RoomCreateTimeout = 27,
  RoomJoinTimeout = 28,
  RoomLeaveTimeout = 29,
  RoomRemovedFromList = 30,
  RoomOptionsIsNull = 31,
  InternalServerErrorCreateRoom = 32,
  InternalServerErrorJoinRoom = 33,
  InternalServerErrorLeaveRoom = 34,
  UnknownServerErrorCreateRoom = 35,
  UnknownServerErrorJoinRoom = 36,
  UnknownServerErrorLeaveRoom = 37,
  PlayerIsNull = 38,
  PlayerAlreadyInRoom = 39,
  PlayerNotFoundInRoom = 40,
  PlayerServerViewNotFound = 41,
  PlayerNameIsNullOrWhiteSpace = 42,
  ClientAlreadyConnected = 43,
  ClientUserIdIsNullOrWhiteSpace = 44,
  ConnectionOptionsIsNull = 45,
  RoomUpdatePropertiesTimeout = 46,
  UnknownServerErrorUpdatePropertiesRoom = 47,
  PropertiesIsNull = 48,
  InternalServerErrorUpdatePropertiesRoom = 49,
  PlayerUpdatePropertiesTimeout = 50,
  InternalServerErrorUpdatePropertiesPlayer = 51,
  UnknownServerErrorUpdatePropertiesPlayer = 52,
  PlayerUserIdIsNullOrWhiteSpace = 53,
  ClientTimeout = 54,
  ClientAlreadyInPlaying = 55,
  PlayerDataUpdateTimeout = 56,
  UnknownServerErrorUpdatePlayerData = 57,
  DataNotValid = 58,
  ProtoformNotFound = 59,
  RoomIdIsNullOrWhiteSpace = 60,
  OwnerUserId = 61,
  ClientRoomIsNull = 62,
  ClientNetworkConnectionIsNull = 63,
  RoomObjectNotFound = 64,
  InternalServerSendStreamWriteRoomObjectView = 65,
  LevaeLobbyTimeout = 66,
  UnknownServerErrorLeaveLobby = 67,
  GetPlayerRoomTimeout = 68,
  UnknownServerErrorGetPlayerRoomTimeout = 69,
  GetPropertiesRoomTimeout = 70,
  UnknownServerErrorGetPropertiesRoomTimeout = 71,
  PlayerAlreadyInQueueJoinRoom = 72,
  PlayerAlreadyInOtherRoom = 73,
  PlayerConnectionIsNull = 74,
  SendError = 75,
  InternalServerError = 76,
  IdIsNullOrWhiteSpace = 77,
  InvalidData = 78,
  PlayerIsBarred = 79,  // the room's host has removed him
  Ok = 255
};
ENUM(ResponseCode, None, AlreadyConnected, TimeoutConnectionToServer, UnavailableFromServer, ClientIsNull,
     ClientNotConnected, ClientNotInLobby, ClientLobbyIsNull, ClientAlreadyInLobby, ClientLobbyNotNull,
     ClientAlreadyInRoom, ClientRoomNotNull, ClientNotInRoom, LobbyIsNull, LobbyNotFound, LobbyAlreadyExist,
     LobbyNameIsNullOrWhiteSpace, LobbyJoinOrCreateTimeout, InternalServerErrorCreateLobby,
     InternalServerErrorJoinLobby, InternalServerErrorLeaveLobby, UnknownServerErrorLobbyJoinOrCreate, RoomNotFound,
     RoomAlreadyExist, RoomIsFull, RoomIsNull, RoomNameIsNullOrWhiteSpace, RoomCreateTimeout, RoomJoinTimeout,
     RoomLeaveTimeout, RoomRemovedFromList, RoomOptionsIsNull, InternalServerErrorCreateRoom,
     InternalServerErrorJoinRoom, InternalServerErrorLeaveRoom, UnknownServerErrorCreateRoom,
     UnknownServerErrorJoinRoom, UnknownServerErrorLeaveRoom, PlayerIsNull, PlayerAlreadyInRoom, PlayerNotFoundInRoom,
     PlayerServerViewNotFound, PlayerNameIsNullOrWhiteSpace, ClientAlreadyConnected, ClientUserIdIsNullOrWhiteSpace,
     ConnectionOptionsIsNull, RoomUpdatePropertiesTimeout, UnknownServerErrorUpdatePropertiesRoom, PropertiesIsNull,
     InternalServerErrorUpdatePropertiesRoom, PlayerUpdatePropertiesTimeout, InternalServerErrorUpdatePropertiesPlayer,
     UnknownServerErrorUpdatePropertiesPlayer, PlayerUserIdIsNullOrWhiteSpace, ClientTimeout, ClientAlreadyInPlaying,
     PlayerDataUpdateTimeout, UnknownServerErrorUpdatePlayerData, DataNotValid, ProtoformNotFound,
     RoomIdIsNullOrWhiteSpace, OwnerUserId, ClientRoomIsNull, ClientNetworkConnectionIsNull, RoomObjectNotFound,
     InternalServerSendStreamWriteRoomObjectView, LevaeLobbyTimeout, UnknownServerErrorLeaveLobby, GetPlayerRoomTimeout,
     UnknownServerErrorGetPlayerRoomTimeout, GetPropertiesRoomTimeout, UnknownServerErrorGetPropertiesRoomTimeout,
     PlayerAlreadyInQueueJoinRoom, PlayerAlreadyInOtherRoom, PlayerConnectionIsNull, SendError, InternalServerError,
     IdIsNullOrWhiteSpace, InvalidData, PlayerIsBarred, Ok)

inline bool IsOk(ResponseCode code) { return code == ResponseCode::Ok; }
inline std::string ToDebugString(ResponseCode code) {
  return fmt::format("ResponseCode: {} ({}) ({})", IsOk(code) ? "True" : "False", engine::EnumText(code), int(code));
}

}  // namespace Drav::Multiplayer::Common::ErrorHandler

namespace Drav::Multiplayer {
using Common::ErrorHandler::ResponseCode;
}
