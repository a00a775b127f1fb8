#include "net/wire/room_records.h"

#include <fmt/ranges.h>

#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Common {

using namespace Nox::Serialization;

std::string Rooms::RoomInfo::ToDebugString() const {
  return fmt::format("Id: {},\nName: {},\nOwner: {},\nPlayerCount: {},\nMaxPlayers: {},\nRemovedFromList: {}", Id, Name,
                     OwnerUserId, PlayerCount, MaxPlayers, RemovedFromList);
}

std::string Rooms::RoomOptions::ToDebugString() const {
  return fmt::format(
      "id: {}, Name: {}, MaxPlayers: {}, LifeTimeWaitOnEnter: {}, LifeTimeWaitOnLeave: {} CustomProperties: {},"
      "CustomRoomPropertiesForLobby: {}",
      id, Name, MaxPlayers, LifeTimeWaitOnEnter, LifeTimeWaitOnLeave, CustomProperties.ToDebugString(),
      fmt::join(CustomRoomPropertiesForLobby, ", "));
}

std::string Rooms::ObjectSourceData::ToDebugString() const {
  static constexpr const char* names[] = {"None", "Resources", "Catalogued"};
  return fmt::format("IsValid: {}\nPath: {}\nSourceType: {} ({})", IsValid(), Path,
                     uint8_t(SourceType) < 3 ? names[uint8_t(SourceType)] : "", int(SourceType));
}

std::string RoomObjectClientInfo::ToDebugString() const {
  return fmt::format("InstantiateId: {} ViewId: {} \nOwnerUserId: {}", InstantiateId, ViewId, OwnerUserId);
}

std::string RoomObjectServerInfo::ToDebugString() const {
  return fmt::format("{}, \nSourceData: {}, \nStartedPosition: {}, \nStartedRotation: {}",
                     RoomObjectClientInfo::ToDebugString(), SourceData.ToDebugString(),
                     Value(StartedPosition).ToString(), Value(StartedRotation).ToString());
}

std::string RpcData::ToDebugString() const {
  std::string text = fmt::format("ViewId: {}\nOwnerUserId: {}\nMethodName: {};", ViewId, OwnerUserId, MethodName);
  if (RpcParameters.empty()) return text;
  text += fmt::format("\nParameters: {}, elements:", RpcParameters.size());
  for (const Value& parameter : RpcParameters)
    text += (&parameter == RpcParameters.data() ? "" : ", ") + parameter.ToString();
  return text;
}

void RpcDataConverter::Fields(BinaryWriter& writer, const RpcData& call) {
  writer(call.ViewId, call.OwnerUserId, call.MethodName);
  writer.Block(call.RpcParameters.empty() ? Bytes() : BinarySerializer::SerializeArray(call.RpcParameters, true));
}

void RpcDataConverter::Fields(BinaryReader& reader, RpcData& call) {
  reader(call.ViewId, call.OwnerUserId, call.MethodName);
  Bytes packet;
  reader.Block(packet);
  if (!packet.empty()) call.RpcParameters = BinarySerializer::DeserializeArray(packet, reader.Budget());
}

}  // namespace Drav::Multiplayer::Common
