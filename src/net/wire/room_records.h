#pragma once
// The small records in which rooms, their objects and remote calls travel.
#include "net/wire/game_event_records.h"
#include "net/wire/property_container.h"
#include "net/wire/response_code.h"

namespace Drav::Multiplayer::Common {
namespace Rooms {

struct RoomInfo {  // a room as lobby lists show it
  std::string Id, Name, OwnerUserId;
  int32_t PlayerCount = 0, MaxPlayers = 0;
  bool RemovedFromList = false;  // the room is about to go

  explicit operator bool() const { return !Id.empty(); }
  RoomInfo CloneAsRoomInfo() const { return *this; }
  bool EqualsById(const RoomInfo* other) const { return other && other->Id == Id; }
  std::string ToDebugString() const;
};

struct RoomOptions {  // what a client asks for when it creates a room
  std::string id, Name, OwnerUserId;
  int32_t MaxPlayers = 0;
  // Seconds that an empty room lives, before its first player and after its last one.
  int32_t LifeTimeWaitOnEnter = 0, LifeTimeWaitOnLeave = 0;
  PropertyContainer CustomProperties;
  GameEvents::EventSystemSetup EventSystemSetup;
  std::vector<std::string> CustomRoomPropertiesForLobby;
  std::string ToDebugString() const;
};

enum class SourcePathType : uint8_t { None, Resources, Catalogued };

struct ObjectSourceData {  // where a room object's template comes from
  static constexpr bool IsValueType = true;
  std::string BufferedKey;  // under which the server keeps the object's creation for those who join later
  std::string Path;
  SourcePathType SourceType = SourcePathType::None;

  bool IsValid() const { return !Hashtables::Extensions::IsBlank(Path) && SourceType != SourcePathType::None; }
  std::string ToDebugString() const;
};

}  // namespace Rooms

using Rooms::ObjectSourceData;
using Rooms::RoomInfo;
using Rooms::RoomOptions;
using Rooms::SourcePathType;

struct RoomObjectClientInfo {
  int32_t InstantiateId = 0;  // drawn by the client that asked, to recognise the answer
  int32_t ViewId = 0;         // given by the server, unique in the room
  std::string OwnerUserId;
  std::string ToDebugString() const;
};

struct RoomObjectServerInfo : RoomObjectClientInfo {
  ObjectSourceData SourceData;
  engine::Vec3 StartedPosition;
  engine::Quat StartedRotation;
  RoomObjectClientInfo ToClientInfo() const { return *this; }
  std::string ToDebugString() const;
};

struct SerializeViewData {  // new state of one room object
  static constexpr bool IsValueType = true;
  int32_t ViewId = 0;
  Nox::Serialization::Bytes Data;  // a packet made by NetworkStream
};

struct RpcData {  // a remote call on a room object
  static constexpr bool IsValueType = true;
  int32_t ViewId = 0;
  std::string OwnerUserId;  // of the caller
  std::string MethodName;
  std::vector<Value> RpcParameters;

  bool IsValid() const { return ViewId >= 1 && !OwnerUserId.empty() && !MethodName.empty(); }
  std::string ToDebugString() const;
};

struct ConnectionOptions {  // who connects; never sent as such
  std::string UserId, ExtId, NickName, AppVersion;
  std::string ChatUserId;  // the chat login, or a guest's own; it proves the user id to the server
};

struct RoomInfoConverter
    : Nox::Serialization::RecordConverter<RoomInfo, RoomInfoConverter, Nox::Serialization::Presence::OneMeansPresent> {
  static void Fields(auto& stream, auto& room) {
    stream(room.Id, room.Name, room.OwnerUserId, room.MaxPlayers, room.PlayerCount, room.RemovedFromList);
  }
};
struct RoomOptionsConverter : Nox::Serialization::RecordConverter<RoomOptions, RoomOptionsConverter,
                                                                  Nox::Serialization::Presence::OneMeansPresent> {
  static void Fields(auto& stream, auto& options) {
    stream(options.id, options.Name, options.OwnerUserId, options.MaxPlayers, options.LifeTimeWaitOnEnter,
           options.LifeTimeWaitOnLeave, options.CustomProperties, options.EventSystemSetup,
           options.CustomRoomPropertiesForLobby);
  }
};
struct ObjectSourceDataConverter : Nox::Serialization::RecordConverter<ObjectSourceData, ObjectSourceDataConverter> {
  static void Fields(auto& stream, auto& source) { stream(source.BufferedKey, source.Path, source.SourceType); }
};
struct RoomObjectClientInfoConverter
    : Nox::Serialization::RecordConverter<RoomObjectClientInfo, RoomObjectClientInfoConverter,
                                          Nox::Serialization::Presence::OneMeansMissing> {
  static void Fields(auto& stream, auto& info) { stream(info.InstantiateId, info.ViewId, info.OwnerUserId); }
};
struct RoomObjectServerInfoConverter
    : Nox::Serialization::RecordConverter<RoomObjectServerInfo, RoomObjectServerInfoConverter,
                                          Nox::Serialization::Presence::OneMeansMissing> {
  static void Fields(auto& stream, auto& info) {
    RoomObjectClientInfoConverter::Fields(stream, info);
    stream(info.SourceData, info.StartedPosition, info.StartedRotation);
  }
};
struct SerializeViewDataConverter : Nox::Serialization::RecordConverter<SerializeViewData, SerializeViewDataConverter> {
  static void Fields(auto& stream, auto& view) {
    stream(view.ViewId);
    stream.Block(view.Data);
  }
};
struct RpcDataConverter : Nox::Serialization::RecordConverter<RpcData, RpcDataConverter> {
  static void Fields(Nox::Serialization::BinaryWriter& writer, const RpcData& call);
  static void Fields(Nox::Serialization::BinaryReader& reader, RpcData& call);
};

// Registers the converters of everything that the game sends, each under its fixed id. Calling it again does nothing.
void RegisterGameTypes();

}  // namespace Drav::Multiplayer::Common
