/*
 * Pins the wire format down to single bytes and checks that damaged input is refused with a known
 * message. Hex, Image, FromHex and Refusal turn values and packets into text and back, so that a
 * whole exchange fits in one comparison. An expected image is part of what client and server agree
 * on, so a change that needs a new one here breaks peers that still run the old code. The type
 * table is shared by the whole process: cases that need the game's record types register them
 * themselves, and a type that one case adds stays for the next.
 */
#include "net/wire/binary_serializer.h"

#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "net/wire/clan_tournament_records.h"
#include "net/wire/command_message.h"
#include "net/wire/leaderboard_table.h"
#include "net/wire/room_records.h"
#include "net/wire/sample_packet.h"
#include "records/damage_data.h"
#include "records/decal_data.h"

namespace {

using namespace Nox::Serialization;
using namespace Drav::Multiplayer;
using namespace Drav::Multiplayer::Common;
using namespace Drav::Multiplayer::Common::GameEvents;
using engine::Vec3;

std::string Hex(std::span<const uint8_t> bytes) {
  std::string text;
  for (uint8_t byte : bytes) text += fmt::format("{}{:02X}", text.empty() ? "" : " ", byte);
  return text;
}

// Type id and payload of one value.
std::string Image(const Value& value) {
  BinaryWriter writer;
  writer.WriteValue(value);
  return Hex(writer.Written());
}
Value Again(const Value& value) {
  return BinarySerializer::DeserializeArray(BinarySerializer::Serialize(value, false)).at(0);
}
Bytes FromHex(std::string_view text) {
  Bytes bytes;
  // Two digits and one separator make three characters: for "B5 ED" i is 0, then 3, and 6 lies
  // past the length of 5. A double space would shift all later bytes.
  for (size_t i = 0; i < text.size(); i += 3)
    bytes.push_back(uint8_t(std::stoi(std::string(text.substr(i, 2)), nullptr, 16)));
  return bytes;
}
// Success also gives a text, so both outcomes go through one comparison. Exceptions other than
// WireError pass through and fail the test case.
std::string Refusal(std::string_view packet) {
  try {
    BinarySerializer::DeserializeArray(FromHex(packet));
    return "accepted";
  } catch (const WireError& error) {
    return error.what();
  }
}

EventSetup Smash() { return {"tch", true, 5, 300, 1}; }

TEST_CASE("values of every type are written as fixed bytes, and read back") {
  RegisterGameTypes();
  RegisterGameTypes();  // a second server or client in the process does it again

  RoomInfo room;
  room.Id = "r", room.Name = "n", room.OwnerUserId = "o", room.PlayerCount = 2, room.MaxPlayers = 10;
  ObjectSourceData source{"b", "p", SourcePathType::Resources};
  RoomObjectServerInfo object;
  object.InstantiateId = -2, object.ViewId = 3, object.OwnerUserId = "u";
  object.SourceData = source, object.StartedPosition = {1, 2, 3};
  RoomOptions options;
  options.id = "i", options.Name = "n", options.OwnerUserId = "o", options.MaxPlayers = 4;
  options.LifeTimeWaitOnEnter = 30, options.LifeTimeWaitOnLeave = 3;
  options.CustomProperties = PropertyContainer({{"m", "city"}});
  options.EventSystemSetup = {true, 25, 15, 10, 2, 895, 1, {Smash()}, {{"k", int32_t(9)}}};
  options.CustomRoomPropertiesForLobby = {"m", "kp"};
  Kelto::LiveryCreatorSystem::DecalData decal{7, 0.5f, 1, 90, 2, true, false, 1, 2, 3, 4, 5};
  Kiv::DamageData hit{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1, 0.5f, {}};
  EventProp prop;
  prop.UniquePropId = 5, prop.PropData[uint8_t(EventPropFlags::State)] = EventDeliveryCargoState::Delivering;
  // The entries go in with 1 before 2, and the image has v with its 2 first: a descending table
  // puts them in order itself.
  Client::Rooms::Leaderboard::LeaderboardTable table("drift", Client::Rooms::Leaderboard::SortType::Descending, 30,
                                                     {{"u", "n", 1}, {"v", "", 2}});
  table.TimestampLastModified = 258;
  CommandMessage leave = CommandMessageBuilder(OpCode::RoomLeave).WithFlagValue(PayloadFlag::RoomId, "r").Build();
  // The message holds its payload as a full value with the dictionary's id CC. CT_GetData has
  // none, so its image ends in 00, the null value, after a tick of 0.
  leave.SendedInTick = 258;

  const std::string smash = "03 74 63 68 01 05 00 00 00 2C 01 00 00 01 00 00 00";
  // A field of a fixed type has no id before it, but elements of a list do: hence 95 before smash,
  // and no AA where this setup recurs inside RoomOptions. 7F 03 00 00 is 895, or 0x37F.
  const std::string setup =
      "01 19 00 00 00 0F 00 00 00 0A 00 00 00 02 00 00 00 7F 03 00 00 01 00 00 00 01 00 00 00 95 " + smash +
      " 01 00 00 00 07 01 6B 01 09 00 00 00";
  const std::string unit = "00 00 80 3F", zero = "00 00 00 00", half = "00 00 00 3F", two = "00 00 00 40";
  // The first byte of each image is the type id. RpcData carries its arguments as a packet of
  // their own, after its length: 4 bytes of header, 4 of count and 2 for the bool make 0A. Without
  // arguments the length is -1, FF FF FF FF, and no packet follows.
  const std::pair<Value, std::string> images[] = {
      {{}, "00"},
      {int32_t(-2), "01 FE FF FF FF"},
      {uint8_t(7), "02 07"},
      {int64_t(1), "03 01 00 00 00 00 00 00 00"},
      {1.5f, "04 00 00 C0 3F"},
      {1.5, "05 00 00 00 00 00 00 F8 3F"},
      {char16_t(0xE9), "06 C3 A9"},
      {char16_t(0x20AC), "06 E2 82 AC"},
      {"", "07 00"},
      {"a", "07 01 61"},
      {true, "08 01"},
      {engine::Vec2{1, 2}, "09 " + unit + " " + two},
      {Vec3{1, 2, 3}, "0A 00 00 80 3F 00 00 00 40 00 00 40 40"},
      {engine::Vec4{1, 0, 0, 2}, "0B " + unit + " " + zero + " " + zero + " " + two},
      {Vector2Int{1, -1}, "0C 01 00 00 00 FF FF FF FF"},
      {Vector3Int{1, 2, 3}, "0D 01 00 00 00 02 00 00 00 03 00 00 00"},
      {engine::Quat{}, "0E " + zero + " " + zero + " " + zero + " " + unit},
      {engine::Pose{{1, 2, 0}, {}},
       "0F " + unit + " " + two + " " + zero + " " + zero + " " + zero + " " + zero + " " + unit},
      {engine::Rect{1, 2, 0, 1}, "10 " + unit + " " + two + " " + zero + " " + unit},
      {RectInt{1, 2, 3, 4}, "11 01 00 00 00 02 00 00 00 03 00 00 00 04 00 00 00"},
      {engine::Color{1, 0, 0, 1}, "12 " + unit + " " + zero + " " + zero + " " + unit},
      {Color32{1, 2, 3, 4}, "13 01 02 03 04"},
      {Dictionary<std::string>{{"a", 1}, {"b", {}}}, "14 02 00 00 00 07 01 61 01 01 00 00 00 07 01 62 00"},
      {Bytes{7, 8}, "16 02 00 00 00 02 07 02 08"},
      {std::vector<std::string>{"a"}, "1B 01 00 00 00 07 01 61"},
      {std::vector<Value>{1, {}, "a"}, "D5 03 00 00 00 01 01 00 00 00 00 07 01 61"},
      {Dictionary<uint8_t>{{5, 1.5f}}, "C9 01 00 00 00 02 05 04 00 00 C0 3F"},
      {NonAllocDictionary{{5, 1.5f}}, "CC 01 00 00 00 02 05 04 00 00 C0 3F"},
      {ResponseCode::Ok, "B1 FF"},
      {OpCode::RoomJoin, "E3 04"},
      {EventDeliveryCargoState::Spawned, "F1 01"},
      {Network::Common::Clans::Tournaments::TournamentRewardType::GoldTrophy, "9C 01"},
      {PropertyContainer({{"a", true}, {"b", {}}}), "E7 01 02 00 00 00 01 61 08 01 01 62 00"},
      {room, "90 01 01 72 01 6E 01 6F 0A 00 00 00 02 00 00 00 00"},
      {source, "A5 01 62 01 70 01"},
      {object.ToClientInfo(), "86 00 FE FF FF FF 03 00 00 00 01 75"},
      {object, "E2 00 FE FF FF FF 03 00 00 00 01 75 01 62 01 70 01 00 00 80 3F 00 00 00 40 00 00 40 40 " + zero + " " +
                   zero + " " + zero + " " + unit},
      {options,
       "F2 01 01 69 01 6E 01 6F 04 00 00 00 1E 00 00 00 03 00 00 00 "
       "01 01 00 00 00 01 6D 07 04 63 69 74 79 " +
           setup + " 02 00 00 00 07 01 6D 07 02 6B 70"},
      {SerializeViewData{3, {9, 8}}, "98 03 00 00 00 02 00 00 00 09 08"},
      {SerializeViewData{3, {}}, "98 03 00 00 00 FF FF FF FF"},
      {RpcData{3, "u", "m", {}}, "E0 03 00 00 00 01 75 01 6D FF FF FF FF"},
      {RpcData{3, "u", "m", {true}}, "E0 03 00 00 00 01 75 01 6D 0A 00 00 00 B5 ED 01 00 01 00 00 00 08 01"},
      {hit, "97 " + unit + " " + zero + " " + zero + " " + zero + " " + unit + " " + zero + " " + zero + " " + zero +
                " " + unit + " " + unit + " " + half},
      {decal, "D9 07 00 00 00 " + half + " " + unit + " 00 00 B4 42 " + two + " 01 00 01 02 03 04"},
      {Smash(), "95 " + smash},
      {options.EventSystemSetup, "AA " + setup},
      {EventMember{"u", "n", 3, 4, EventRewardType::Soft}, "9A 01 75 01 6E 03 00 00 00 04 00 00 00 01"},
      {prop, "F9 05 00 00 00 00 01 00 00 00 02 06 F1 02"},
      {Network::Common::Clans::Tournaments::ClanEntry{"c", 3, {}, 1}, "B3 01 63 03 00 00 00 00 01 00 00 00"},
      {Client::Rooms::Leaderboard::LeaderboardEntry{"u", "n", 1}, "DF 01 75 01 6E 01 00 00 00"},
      {table,
       "EB 05 64 72 69 66 74 01 1E 00 00 00 02 01 00 00 00 00 00 00 02 00 00 00 "
       "01 76 00 02 00 00 00 01 75 01 6E 01 00 00 00"},
      {leave, "F0 05 02 01 00 00 CC 01 00 00 00 02 06 07 01 72"},
      {CommandMessageBuilder(OpCode::CT_GetData).Build(), "F0 17 00 00 00 00 00"},
  };
  for (const auto& [value, image] : images) {
    CAPTURE(image);
    CHECK(Image(value) == image);
    Value read = Again(value);
    // For a table this is the only check on the value that was read, as its image is left out
    // below.
    CHECK(read.Type() == value.Type());
    if (!value.Is<Client::Rooms::Leaderboard::LeaderboardTable>())
      CHECK(Image(read) == image);  // a table gets a new time when it is read
  }

  // Arrays of records: the element's own id before each.
  CHECK(Image(std::vector<RoomInfo>{room}).starts_with("A4 01 00 00 00 90 01 01 72"));
  CHECK(Image(std::vector<RoomObjectServerInfo>{object}).starts_with("92 01 00 00 00 E2 00"));
  CHECK(Image(std::vector<RoomObjectClientInfo>(1)).starts_with("CE 01 00 00 00 86 00"));
  CHECK(Image(std::vector<SerializeViewData>{{3, {9}}}) == "AC 01 00 00 00 98 03 00 00 00 01 00 00 00 09");
  CHECK(Image(std::vector<PropertyContainer>(1)) == "8B 01 00 00 00 E7 01 00 00 00 00");
  CHECK(Image(std::vector<CommandMessage>{leave}).starts_with("BD 01 00 00 00 F0 05"));
  CHECK(Image(std::vector{hit}).starts_with("FB 01 00 00 00 97"));
  CHECK(Image(std::vector{decal}).starts_with("A1 01 00 00 00 D9"));
  CHECK(Image(std::vector<EventMember>(1)).starts_with("8A 01 00 00 00 9A"));
  CHECK(Image(std::vector<EventProp>(1)).starts_with("C1 01 00 00 00 F9"));
  CHECK(Image(std::vector<EventSetup>(1)).starts_with("B5 01 00 00 00 95"));
  CHECK(Image(std::vector<Network::Common::Clans::Tournaments::ClanEntry>(1)).starts_with("FF 01 00 00 00 B3"));

  // Fields that aren't sent come back with their default values.
  CHECK(Again(decal).As<Kelto::LiveryCreatorSystem::DecalData>().hitLocalPointX == 0);
  CHECK(Again(std::string(200, 'x')).As<std::string>() == std::string(200, 'x'));
  // The length is written in groups of seven bits, lowest first, and a set top bit says that
  // another group follows. 200 is 72 + 1 * 128, so the bytes are 48 | 80 = C8 and then 01.
  CHECK(Image(std::string(200, 'x')).starts_with("07 C8 01 78"));
}

TEST_CASE("each type of record has its own mark for a missing one") {
  RegisterGameTypes();
  // Calls the converter directly, because WriteValue turns null into the single id 0 and never
  // reaches a record's own mark. The marks differ: RoomInfo has 00 for missing and 01 for present,
  // RoomObjectClientInfo the reverse, as its image 86 00 shows.
  auto missing = [](uint8_t id) {
    BinaryWriter writer;
    auto* converter = BinarySerializer::TryGetConverterById(id);
    converter->Write(writer, Value());
    BinaryReader reader(writer.Written());
    CHECK(converter->Read(reader).IsNull());
    return Hex(writer.Written());
  };
  CHECK(missing(144) == "00");  // RoomInfo
  CHECK(missing(231) == "00");  // PropertyContainer
  CHECK(missing(134) == "01");  // RoomObjectClientInfo
  CHECK(missing(226) == "01");  // RoomObjectServerInfo
  CHECK(missing(22) == "FF FF FF FF");
  BinaryWriter writer;
  CHECK_THROWS_WITH(BinarySerializer::TryGetConverterById(149)->Write(writer, Value()),
                    "A missing value can't be written as Drav.Multiplayer.Common.GameEvents.EventSetup");
}

TEST_CASE("packets") {
  // The braces make one null value here, hence a count of 1 and the id 00. Below they make an
  // empty span, so the count is 0. Both are too short to be compressed.
  CHECK(Hex(BinarySerializer::Serialize({}, true)) == "B5 ED 01 00 01 00 00 00 00");
  CHECK(Hex(BinarySerializer::SerializeArray({}, true)) == "B5 ED 01 00 00 00 00 00");
  CHECK(BinarySerializer::DeserializeArray({}).empty());
  CHECK(BinarySerializer::Deserialize<int32_t>({}) == 0);

  // Bodies above 512 bytes are compressed, if asked: 4 bytes of count, 1 of type, 2 of length, and the text.
  std::string edge(505, 'x');
  // 4 + 1 + 2 + 505 is 512, which isn't above the limit, so the packet is 4 bytes of header and
  // the plain body. One more x crosses it.
  CHECK(BinarySerializer::Serialize(edge, true).size() == 516);
  edge += 'x';
  Bytes packed = BinarySerializer::Serialize(edge, true);
  CHECK(packed.size() < 60);
  CHECK(packed[3] == 1);
  CHECK(Hex(std::span(packed).subspan(4, 2)) == "1F 8B");
  CHECK(BinarySerializer::Deserialize<std::string>(packed) == edge);
  CHECK(BinarySerializer::Serialize(edge, false).size() == 517);
  packed.push_back(0);  // bytes after the end are ignored
  CHECK(BinarySerializer::Deserialize<std::string>(packed) == edge);

  CHECK(Refusal("B5 ED 00 FE 00 00 00 00") == "accepted");  // an older version, unknown flags
  // A bool byte other than 0 or 1 is accepted, and so is a byte left after the last value.
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 08 02 FF") == "accepted");
  CHECK(Refusal("B5 ED 01") == "Invalid data");
  CHECK(Refusal("00 00 01 00") == "Invalid magic: 0000");
  CHECK(Refusal("B5 ED 02 00") == "Unsupported version: 2");
  CHECK(Refusal("B5 ED 01 00 FF FF FF FF") == "A count of -1 is stated");
  CHECK(Refusal("B5 ED 01 00 FF FF FF 7F 00") == "2147483647 entries are stated, but only 1 bytes follow");
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 28") ==
        "Unknown type ID: 40. Make sure all types are registered on both client and server.");
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 01 00") == "The data ends too early");
  // These bytes begin a gzip header of ten, so zlib waits for more. The next packet lacks 1F 8B,
  // which zlib rejects at once.
  CHECK(Refusal("B5 ED 01 01 1F 8B 08 00") == "The packet's compressed body ends too early");
  CHECK(Refusal("B5 ED 01 01 00 00 00 00") == "The packet's compressed body is damaged");
  // 15 is the array of int, whose only element comes with the id 07 of a string. An unknown
  // element id gets the shorter text of the next line, not the one for values at the top.
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 15 01 00 00 00 07 00") == "Cannot cast String to int");
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 15 01 00 00 00 28") == "Unknown type ID: 40");
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 14 01 00 00 00 00 00") == "Cannot cast null to String");
  // Five groups of seven bits give 0xFFFFFFFF, which is -1 as an int32_t.
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 07 FF FF FF FF 0F") == "The length of a text is out of range");
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 07 02 C3 A9") == "accepted");
  CHECK(Refusal("B5 ED 01 00 01 00 00 00 07 02 41 FF") == "A text isn't valid UTF-8");
  {
    engine::LogCapture log;
    CHECK(Refusal("B5 ED 01 00") == "accepted");
    CHECK(log.Contains("[BinarySerializer] [DeserializeObjectsInternal] param data is empty."));
  }

  // Small packets that would fill the memory: a body that inflates a thousandfold, and lists in lists.
  Bytes bomb = BinarySerializer::Serialize(std::string(8 << 20, 'x'), true);
  CHECK(bomb.size() < 64000);
  CHECK_THROWS_WITH(BinarySerializer::DeserializeArray(bomb), "The packet needs too much memory");
  // A list of Values has the id D5, outside the built-in range, so it has to be registered before
  // Again can write it.
  RegisterGameTypes();
  // One empty list inside 40 others: each level takes only five bytes, an id and a count, so the
  // whole packet has 41 * 5 + 8 = 213 bytes.
  Value nested = std::vector<Value>{};
  for (int i = 0; i < 40; ++i) nested = std::vector<Value>{nested};
  CHECK_THROWS_WITH(Again(nested), "Values are nested too deeply");
}

TEST_CASE("a key that comes again keeps its place and its last value; values are equal by what they hold") {
  for (int count : {3, 3000}) {
    std::vector<Dictionary<std::string>::Entry> entries;
    // Keys fall while values rise, so a sorted map would show. With 3 entries the list is 3:0,
    // 2:1, 1:2 and then 2:"again", after which place 1 must hold "again" and place 2 still 2.
    for (int i = 0; i < count; ++i) entries.push_back({std::to_string(count - i), i});
    entries.push_back({std::to_string(count - 1), "again"});
    Dictionary<std::string> map;
    map.Assign(entries);
    REQUIRE(map.Count() == size_t(count));
    CHECK((map.begin()[1].Held == Value("again")));
    CHECK((map.begin()[2].Held == Value(2)));
  }
  CHECK((Value(std::vector{1, 2}) == Value(std::vector{1, 2})));
  CHECK((Value(std::vector{1, 2}) != Value(std::vector{1, 3})));  // ToString gives the same for both
  CHECK((Value(1) != Value(1.0f)));
  CHECK((Value(true) != Value(false)));
}

struct Stranger {};
struct StrangerConverter : RecordConverter<Stranger, StrangerConverter> {
  static void Fields(auto&, auto&) {}
};

TEST_CASE("types are registered once, under one id") {
  // Static because the table keeps the converter's address after this case ends.
  static const StrangerConverter converter;
  // Has to come before the registration below: nothing takes a type out of the table again.
  CHECK_THROWS_WITH(BinarySerializer::Serialize(Stranger{}, false),
                    doctest::Contains("No converter registered for type: "));
  CHECK_THROWS_WITH(BinarySerializer::RegisterConverter(converter, 1), "Type ID conflict: 1 is already used by int");
  uint8_t id = BinarySerializer::RegisterConverter(converter);
  CHECK(id >= 128);
  CHECK(BinarySerializer::RegisterConverter(converter) == id);
  BinarySerializer::RegisterConverter(converter, id);
  CHECK_THROWS_WITH(BinarySerializer::RegisterConverter(converter, 40),
                    doctest::Contains("is already registered with ID"));

  // With no characters the hash stays at its start, 0x811C9DC5, and C5 already has the top bit.
  // The hash of "abc" ends in 0B, and 0B | 80 is 8B.
  CHECK(BinarySerializer::GenerateStableTypeId("") == 0xC5);
  CHECK(BinarySerializer::GenerateStableTypeId("abc") == 0x8B);
  CHECK(BinarySerializer::GenerateStableTypeId("Network.Common.Clans.Tournaments.ClanEntry") == 0xB3);
  CHECK(WireTypeOf<std::vector<Network::Common::Clans::Tournaments::ClanEntry>>().FullName() ==
        "Network.Common.Clans.Tournaments.ClanEntry[]");
}

TEST_CASE("a damaged packet gives a refusal or a value") {
  RegisterGameTypes();
  const Bytes packet = SamplePacket();
  CHECK(BinarySerializer::DeserializeArray(packet).size() > 20);
  // A refusal counts as -1. Another kind of exception ends the case as a failure, which is what
  // the loops below look for.
  auto survives = [](std::span<const uint8_t> data) {
    try {
      return int(BinarySerializer::DeserializeArray(data).size());
    } catch (const WireError&) {
      return -1;
    }
  };
  // A cut in the body leaves fewer bytes than the count promises, so it must fail. A bare header
  // is left out of the check, as it is accepted with no values.
  for (size_t length = 4; length < packet.size(); ++length) {
    Bytes cut(packet.begin(), packet.begin() + ptrdiff_t(length));
    if (length > 4) CHECK(survives(cut) == -1);
  }
  for (size_t place = 4; place < packet.size(); ++place)
    for (uint8_t change : {0x01, 0x80, 0xFF}) {
      Bytes damaged = packet;
      damaged[place] ^= change;
      // No result is expected: a changed byte may still make a valid packet, such as another
      // number in an int.
      survives(damaged);
    }
  engine::Random random(7);
  for (int i = 0; i < 20000; ++i) {
    Bytes damaged = packet;
    for (int n = random.Range(1, 6); n > 0; --n)
      damaged[size_t(random.Range(4, int(packet.size())))] = uint8_t(random.Next());
    survives(damaged);
  }
}

}  // namespace
