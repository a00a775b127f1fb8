#include "net/wire/sample_packet.h"

#include "net/wire/clan_tournament_records.h"
#include "net/wire/command_message.h"
#include "net/wire/leaderboard_table.h"
#include "net/wire/room_records.h"
#include "records/damage_data.h"
#include "records/decal_data.h"

namespace Drav::Multiplayer::Common {

Nox::Serialization::Bytes SamplePacket() {
  using namespace Nox::Serialization;
  RegisterGameTypes();
  RoomInfo room;
  room.Id = "room";
  RoomOptions options;
  options.CustomProperties = PropertyContainer({{"m", "city"}, {"n", int32_t(3)}});
  options.EventSystemSetup = GameEvents::Const::DEFAULT_SETUP();
  options.CustomRoomPropertiesForLobby = {"m", "kp"};
  RpcData call{3, "user", "RpcKick", {"other", 2.5f, engine::Vec3{1, 2, 3}}};
  CommandMessage message =
      CommandMessageBuilder(OpCode::RoomEventObjectStream)
          .WithFlagValue(PayloadFlag::RoomId, "room")
          .WithFlagValue(PayloadFlag::RoomObjectData, std::vector<SerializeViewData>{{1, {1, 2, 3}}})
          .Build();
  GameEvents::EventProp prop;
  prop.PropData[1] = engine::Vec3{1, 2, 3};
  const Value values[] = {1,
                          uint8_t(2),
                          int64_t(3),
                          4.0f,
                          5.0,
                          u'6',
                          "seven",
                          true,
                          engine::Vec2{},
                          engine::Vec3{},
                          engine::Vec4{},
                          Vector2Int{},
                          Vector3Int{},
                          engine::Quat{},
                          engine::Pose{},
                          engine::Rect{},
                          RectInt{},
                          engine::Color{},
                          Color32{},
                          Dictionary<std::string>{{"key", 1}},
                          std::vector<int32_t>{1, 2},
                          Bytes{1, 2},
                          std::vector<bool>{true, false},
                          std::vector<std::string>{"a", "b"},
                          std::vector<Value>{1, "b", {}},
                          options,
                          std::vector<RoomInfo>{room},
                          call,
                          std::vector<RoomObjectServerInfo>(2),
                          std::vector<PropertyContainer>(2),
                          std::vector<CommandMessage>{message},
                          Dictionary<uint8_t>{{1, 2}},
                          std::vector<Kiv::DamageData>(2),
                          std::vector<Kelto::LiveryCreatorSystem::DecalData>(2),
                          std::vector<GameEvents::EventMember>(2),
                          prop,
                          std::vector<Network::Common::Clans::Tournaments::ClanEntry>(2),
                          Client::Rooms::Leaderboard::LeaderboardTable("drift", {}, 30, {{"u", "n", 1}})};
  return BinarySerializer::SerializeArray(values, false);
}

}  // namespace Drav::Multiplayer::Common
