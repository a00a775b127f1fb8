/*
 * Checks the wire layer from a single command up to whole batches, and beside it the streams,
 * property containers, leaderboard, network log and event setup. A command is built, encoded, sent
 * as a batch through callbacks that only record the bytes, and read back from those bytes, so
 * sender and receiver meet without a network. Exact exception texts and log lines are compared, so
 * rewording one in the library breaks a test. Within a case the steps share objects and counters,
 * and later checks rely on what earlier ones left behind.
 */
#include <doctest/doctest.h>

#include <cmath>

#include "engine/core/log.h"
#include "net/wire/command_handlers.h"
#include "net/wire/leaderboard_table.h"
#include "net/wire/network_logger.h"
#include "net/wire/room_records.h"

namespace {

using namespace Nox::Serialization;
using namespace Drav::Multiplayer;
using namespace Drav::Multiplayer::Common;

TEST_CASE("a message gives its values by flag, and its builder starts anew") {
  CommandMessageBuilder builder;
  CHECK_THROWS_WITH(builder.Build(), "OpCode is required");
  // Setting a flag twice in the builder keeps the later value, 2, whereas AddPayload below refuses
  // a key that is already there.
  CommandMessage message = builder.WithOpCode(OpCode::CT_SendScore)
                               .WithFlagValue(PayloadFlag::Value, 1)
                               .WithFlagValue(PayloadFlag::Value, 2)
                               .WithFlag(PayloadFlag::Id)
                               .ExecuteImmediately(true)
                               .Build();
  CHECK(message.GetFlagValue<int32_t>(PayloadFlag::Value) == 2);
  CHECK(message.GetFlagValue<int32_t>(PayloadFlag::Time) == 0);  // absent
  // A flag set without a value holds null, which reads as an empty string but cannot become an
  // int. An absent flag gives the default instead, so the two cases differ for numbers.
  CHECK(message.GetFlagValue<std::string>(PayloadFlag::Id) == "");
  CHECK_THROWS_WITH(message.GetFlagValue<int32_t>(PayloadFlag::Id), "Cannot cast null to int");
  CHECK_THROWS_WITH(message.GetFlagValue<std::string>(PayloadFlag::Value), "Cannot cast int to String");
  CHECK_THROWS_WITH(message.AddPayload(PayloadFlag::Value), "Duplicate key 22");
  CHECK(builder.WithOpCode(OpCode::RoomLeave).Build().Payload.Empty());  // nothing was left over
  // The last entry, key 0 with an empty value, comes from ExecuteImmediately(true): the request
  // travels as one more payload flag.
  CHECK(message.ToDebugString() ==
        "Command, OpCode: CT_SendScore(22)\nSendedInTick: 0\nPayloadCount (3) key|value:\n22: 2,\n23: ,\n0: ");

  NetworkCommandPool pool;
  NetworkCommand& command = pool.Get(message, 9);
  CHECK(command.ExecuteImmediately());
  command.Release();
  CHECK(command.OpCode == OpCode::None);
  CHECK(command.Payload.Empty());
  // Release clears the code and the payload but leaves the tick, so ReceivedInTick cannot tell
  // whether a command is in use.
  CHECK(command.ReceivedInTick == 9);
  // The released object is handed out again, so a reference kept after Release would show another
  // command.
  CHECK(&pool.Get(message, 10) == &command);

  CHECK(ToDebugString(ResponseCode::Ok) == "ResponseCode: True (Ok) (255)");
  CHECK(!IsOk(ResponseCode::None));
}

TEST_CASE("batches: one encoding for all receivers, limits, and what can go wrong") {
  RegisterGameTypes();
  CommandTransfer client, server;
  std::vector<Bytes> sent;
  bool connected = false;
  client.IsConnected = [&] { return connected; };
  client.ReceiveCommandsFromClientRPC = [&](auto bytes) { sent.emplace_back(bytes.begin(), bytes.end()); };
  server.ReceiveCommandFromServerRPC = [&](ConnectionId, auto bytes) { sent.emplace_back(bytes.begin(), bytes.end()); };

  // Encoded before a tick is known. The tick given with each send shows up in the messages read
  // back below: 5 for the first batch, 6 for the second.
  EncodedCommand command =
      Encode(CommandMessageBuilder(OpCode::RoomLeave).WithFlagValue(PayloadFlag::RoomId, "r").Build());
  std::vector<EncodedCommand> commands(25, command);
  engine::LogCapture log;
  client.SendCommnadsToServer(commands, 5);
  // Without a connection the commands are dropped silently, not kept for later: the first batch in
  // sent comes from the next call.
  CHECK(sent.empty());
  CHECK(log.Lines.empty());
  connected = true;
  client.SendCommnadsToServer(commands, 5);
  CHECK(log.Contains(
      "[ValidateCommnadsToServer] ListCommands count (25) is greater than 20, (5) commands will be lost!"));
  // The batch states its count in one byte, so 255 commands are the most it can carry and one of
  // 256 is lost.
  std::vector<EncodedCommand> many(256, command), none;
  server.ServerSendCommandsToClient(1, many, 6);
  CHECK(log.Contains("(1) commands will be lost!"));
  client.SendCommnadsToServer(none, 5);
  CHECK(log.Contains("[ERR] [CanSendCommandsToServer] ListCommands is null or empty"));

  // One batch from the client and one from the server. The indexing below needs both, so REQUIRE
  // ends the case if one is missing.
  REQUIRE(sent.size() == 2);
  std::vector<CommandMessage> got;
  auto receive = [&](std::span<const uint8_t> batch) {
    got.clear();
    CommandTransfer::ReceiveIncomingCommands(batch, [&](CommandMessage message) { got.push_back(std::move(message)); });
  };
  receive(sent[0]);
  CHECK(got.size() == 20);
  CHECK(got.back().SendedInTick == 5);
  CHECK(got.back().GetFlagValue<std::string>(PayloadFlag::RoomId) == "r");
  // The same call takes a compressed batch as well as a plain one.
  receive(BinarySerializer::Compressed(sent[1]));
  CHECK(got.size() == 255);
  CHECK(got.front().SendedInTick == 6);

  std::vector<CommandMessage> three(3);
  receive(TransferBuilder().Write(uint8_t(0)).Build());
  CHECK(log.Lines.back().ends_with("[WRN] [ReceiveIncomingCommands] received command count is 0"));
  // If the array holds more than the count states, the count rules: two of three messages are
  // delivered.
  receive(TransferBuilder().Write(uint8_t(2)).Write(three).Build());
  CHECK(got.size() == 2);
  // If the count states too many, the three messages present are still delivered, and the error
  // goes to the log, not to the caller.
  receive(TransferBuilder().Write(uint8_t(5)).Write(three).Build());
  CHECK(got.size() == 3);
  CHECK(log.Contains("Exception: 5 commands are stated, but only 3 were sent"));
  receive(TransferBuilder().Write(uint8_t(5)).Write({}).Build());
  CHECK(log.Contains("count is 0 or null"));
  // Written as an int, not as uint8_t. The reader does not convert the count, which is why the
  // batches above cast it.
  receive(TransferBuilder().Write(5).Build());
  CHECK(log.Contains("Exception: Cannot cast data at position 0 from int to unsigned char"));
}

TEST_CASE("streams give their values back repaired and in order") {
  const float nan = std::nanf("");
  NetworkStream out(true), in(false);
  in.SetPosition(3);  // there is nothing yet
  CHECK(in.Position() == 0);
  out.WriteNext(nan);
  out.WriteNext(engine::Vec3{1, nan, 3});
  // Too short to give a rotation, so it is read back as the default one. The next, with length
  // 0.5, comes back as it is, not normalized.
  out.WriteNext(engine::Quat{0.001f, 0, 0, 0});
  out.WriteNext(engine::Quat{0, 0, 0, 0.5f});
  // A NaN alpha is repaired to 1, while the other channels fall back to 0.
  out.WriteNext(engine::Color{nan, 0.5f, 0.5f, nan});
  out.WriteNext(Value());
  out.WriteNext("text");
  CHECK_THROWS_WITH(out.ReadNext<int32_t>(), "Stream is not in read mode");
  CHECK_THROWS_WITH(in.WriteNext(1), "Stream is not in write mode");
  in.Deserialize(out.Serialize());
  CHECK(in.Length() == 7);
  CHECK(in.ReadNext<float>() == 0);
  CHECK(in.ReadNext<engine::Vec3>() == engine::Vec3{1, 0, 3});
  CHECK(in.ReadNext<engine::Quat>() == engine::Quat{});
  CHECK(in.ReadNext<engine::Quat>().w == 0.5f);
  CHECK(in.ReadNext<engine::Color>() == engine::Color{0, 0.5f, 0.5f, 1});
  CHECK(in.ReadNext<bool>() == false);
  // The failed cast still moves past the text, so the next read finds no data and SetPosition(6)
  // has to step back.
  CHECK_THROWS_WITH(in.ReadNext<int32_t>(), "Cannot cast data at position 6 from String to int");
  CHECK_THROWS_WITH(in.ReadNext<int32_t>(), "No more data to read");
  in.SetPosition(6);
  CHECK(in.ReadNext<std::string>() == "text");
}

TEST_CASE("properties merge by identity and tell their listeners") {
  PropertyContainer player({{"a", 1}, {"b", "x"}});
  int changes = 0;
  player.OnPropertiesChanged.Add([&](PropertyContainer&) { ++changes; });
  PropertyContainer copy = player;
  CHECK(!player.Merge(copy, false, true));                          // the same values
  CHECK(player.Merge(PropertyContainer({{"a", 1}}), false, true));  // an equal value, but another object
  CHECK(changes == 1);
  CHECK(player.TimestampLastModified > 0);

  CHECK(player.GetProperty<int32_t>("none", 5) == 5);
  CHECK(player.GetProperty<int32_t>("  ", 5) == 5);
  // A value of the wrong type throws here; GetPropertyOr gives the default for it.
  CHECK_THROWS(player.GetProperty<int32_t>("b", 5));
  CHECK(player.GetPropertyOr<int32_t>("b", 5) == 5);

  player.SetProperty("c", {});
  player.SetProperty(" ", 1);
  // Only the null under "c" was counted, since a blank key is ignored. SetProperty stores a null,
  // which the merge below then removes.
  CHECK(changes == 2);
  CHECK(player.ContainsProperty("c"));
  CHECK(player.Merge(copy, false, false));  // strips the null, quietly
  CHECK(!player.ContainsProperty("c"));
  CHECK(changes == 2);
  CHECK(!player.RemoveProperty("c"));

  CHECK(!player.Merge(PropertyContainer().Properties(), true, true));
  CHECK(player.Merge(PropertyContainer(), true, true));  // a container may empty another, a plain map may not
  CHECK(player.Count() == 0);
  CHECK(changes == 3);
}

TEST_CASE("a leaderboard keeps one score a player, by its rule") {
  using namespace Client::Rooms::Leaderboard;
  LeaderboardTable table("lowrider", SortType::Descending, 2, {}, 0, EntryUpdateRule::IfGreater);
  table.WriteEntry("a", "A", 5);
  table.WriteEntry("b", "B", 5);
  // Refused although 9 would be the best score: a full table does not push out a weaker entry. Of
  // the two tied at 5, the one written first stays in front.
  table.WriteEntry("c", "C", 9);  // full
  CHECK(table.Entries.front().UserId == "a");
  // 4 does not beat 5, so the whole write is dropped, the new name included. The 6 below replaces
  // both name and score and moves the entry up.
  table.WriteEntry("b", "B2", 4);
  CHECK(table.Entries[1].Username == "B");
  table.WriteEntry("b", "B2", 6);
  CHECK(table.Entries.front() == LeaderboardEntry{"b", "B2", 6});
  table.RemoveEntry("b");
  CHECK(table.Entries.size() == 1);
  CHECK_THROWS_WITH(LeaderboardTable("x", SortType(7), 1), "Unknown sort type: 7");
}

TEST_CASE("lines of the network log") {
  engine::LogCapture log;
  NetworkLogger::LogWarning("[CmdRoomJoin] late");
  // A warning is logged at Info level and can be told only by its [WRN] tag.
  CHECK(log.Count(engine::LogLevel::Info) == 1);
  CHECK(log.Lines[0].starts_with("[Network "));
  CHECK(log.Lines[0].substr(28) == "] [WRN] [CmdRoomJoin] late");
  NETWORK_LOG("{}", (throw 1, 0));  // not in this build, so not evaluated
}

TEST_CASE("event set-up: defaults, remote values, random picks") {
  using namespace GameEvents;
  struct Remote : EventConfigBuilder::Source {
    bool Get(std::string_view key, bool defaultValue) const override {
      return key != "ge_mega_crash_active" && defaultValue;
    }
    int Get(std::string_view key, int defaultValue) const override {
      return key == "ge_min_players" ? 3 : defaultValue;
    }
  };
  EventSystemSetup setup = EventConfigBuilder::Build(Remote());
  CHECK(setup.IsValid());
  CHECK(setup.MinPlayers == 3);
  CHECK(setup.RewardForFirstPlace == 25000);
  CHECK(setup.Events.size() == 5);
  CHECK(!setup.TryGetEventById("mcr")->IsEnabled);
  CHECK(setup.TryGetEventById("del")->DurationGameplay == 300);
  CHECK(!setup.TryGetEventById("none"));
  CHECK(setup.GetValuePayload<int32_t>("ge_wild_courier_points_per_delivery", 0) == 5000);

  auto drawn = EventsUtility::GetRndPositions(41, 0.5f);
  CHECK(drawn.size() == 20);  // halves go to the even number
  // 42 * 0.8 = 33.6, which rounds to 34.
  CHECK(EventsUtility::GetRndPositions(42, 0.8f).size() == 34);
  CHECK(EventsUtility::GetPositions(41, drawn).size() == 21);
  CHECK(EventsUtility::GetRndIndexOfPosition(1, 0) == -1);
  CHECK(EventsUtility::GetRndIndexOfPosition(0, -1) == -1);
  // With position 0 excluded only one is left, so the random pick has a certain result.
  CHECK(EventsUtility::GetRndIndexOfPosition(2, 0) == 1);
}

}  // namespace
