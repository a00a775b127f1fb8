#pragma once
// For tests with a chat: a client, its server over real sockets, and a second player whom the test controls by hand.
#include <doctest/doctest.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "client/testing.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "engine/core/random.h"
#include "engine/net/token.h"
#include "engine/platform/options.h"
#include "engine/platform/preferences.h"
#include "server/chat/chat_server.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"
#include "social/chat_initializer.h"
#include "testing/folder.h"
#include "testing/plain_greeting.h"

namespace Drav::Chat::Testing {

using namespace TesselChat;
using TesselChat::Modules::Chat::ChatModule;
using ChatClient = TesselChat::Chat;

struct ChatWorld {
  TestFolder Folder;
  std::unique_ptr<ChatHost::ChatServer> Server;
  std::optional<PlainGreeting> Earlier;      // makes the server look like one of an earlier version
  bool ServerAnswers = true;                 // false: the server hangs
  std::unique_ptr<engine::WebSocket> Other;  // a second player, controlled by the test
  std::vector<Message> Heard;                // the messages that he has received

  ChatWorld() {
    REQUIRE(engine::options.Read({"--data", Folder.Path}) == "");
    engine::preferences.Open(Folder.Path + "/preferences.json");
    Drav::Testing::FreshGame();
    StartServer();
  }
  ~ChatWorld() {
    Other.reset();
    ChatClient::Reset();
    engine::world.Quit();
  }
  void StartServer(uint16_t port = 0, const std::string& folder = "chat") {
    Earlier.reset();
    Server.reset();
    Server =
        std::make_unique<ChatHost::ChatServer>(ChatHost::Options{.Folder = Folder.Path + "/" + folder, .Port = port});
    REQUIRE(Server->Start() == "");
    engine::options.Set("chat-port", std::to_string(Server->Port()));
  }
  void StartEarlierServer(uint16_t port) {
    StartServer();
    Earlier.emplace(port, Server->Port());
    engine::options.Set("chat-port", std::to_string(port));
  }
  void StopServer() {
    Other.reset();
    Server.reset();
    REQUIRE(StepUntil([] { return !ChatClient::IsConnected(); }));
  }
  // Sockets work in real time. So the game's time runs ahead only after the sockets have had theirs; otherwise an
  // answer could come after its time-out on a busy machine.
  template <class F> bool StepUntil(F done, double step = 0.05) {
    using namespace std::chrono_literals;
    for (auto start = std::chrono::steady_clock::now(); !done(); std::this_thread::sleep_for(1ms)) {
      auto waited = std::chrono::steady_clock::now() - start;
      if (waited > 15s) return false;
      if (Server && ServerAnswers) Server->Step();
      engine::world.Frame(waited < 500ms ? 0.002 : step);
    }
    return true;
  }
  template <class T> std::optional<T> Result(engine::Task<T> task) {
    std::optional<T> result;
    auto wait = [](engine::Task<T> task, std::optional<T>* result) -> engine::Task<void> { *result = co_await task; };
    auto waiting = wait(std::move(task), &result);
    StepUntil([&] { return waiting.Done(); });
    return result;
  }
  template <class T = void> std::string Failure(engine::Task<T> task) {  // the error's text; "" if there is none
    std::string text = "never ended";
    auto wait = [](engine::Task<T> task, std::string* text) -> engine::Task<void> {
      try {
        co_await task;
        text->clear();
      } catch (const std::exception& error) {
        *text = error.what();
      }
    };
    auto waiting = wait(std::move(task), &text);
    StepUntil([&] { return waiting.Done(); });
    return text;
  }

  bool Login() {
    Drav::Connections::ConnectionRegionData region = Drav::Connections::ConnectionRegionData::ToLocalHost();
    return Result(ChatInitializer::Instance().Connect(region, 5)).value_or(false);
  }
  ChatModule& Module() { return ChatClient::GetModule<ChatModule>(); }
  void AddOther() {  // a new second player; the former one leaves
    Heard.clear();
    Other = std::make_unique<engine::WebSocket>("ws://localhost:" + engine::options.Text("chat-port") + "/ws/?lang=en");
    Other->OnMessage.Add([this](const std::string& text) {
      Message message;
      REQUIRE(engine::Load(message, text, WireFormat));
      Heard.push_back(message);
    });
    REQUIRE(StepUntil([&] { return !Heard.empty(); }));
  }
  std::string OtherExtId() const { return Heard.front().Content["extId"].AsString(); }
  bool OtherHasRead(const std::string& text) const {
    return std::ranges::any_of(Heard, [&](const Message& heard) { return heard.Content["text"].AsString() == text; });
  }
  void OtherSays(TypeMessage type, engine::JsonValue content, std::string to = "") {
    Message message;
    message.Type = type;
    message.To = std::move(to);
    message.Content = std::move(content);
    message.RequestId = engine::random.Guid();
    Other->Send(engine::Save(message, WireFormat));
  }
  // Reports one of the game server's rooms to the chat. The player is in it, and the other one if `withOther`.
  void TellOfRoom(const std::string& id, bool withOther, bool isOtherBarred = false) {
    const std::string me = engine::Fingerprint(PlayerData::GetUserIdentifier());
    const std::string other = Other ? engine::Fingerprint(Heard.front().Content["id"].AsString()) : "";
    Drav::RoomNews room{.Id = id, .Size = 10, .Players = {me}, .Host = me};
    if (withOther) room.Players.push_back(other);
    if (isOtherBarred) room.Barred[other] = 300;
    const std::string path = "/quenda2-ws/api/v1/websocket/rooms";
    REQUIRE(Server
                ->Serve({"POST", path, "127.0.0.1", 0, [](const char*) { return ""; }, path},
                        engine::Save(std::vector{room}, engine::PlainFormat))
                .Status == 200);
  }
  void MakeFriends() {
    OtherSays(TypeMessage::SEND_FRIENDS_REQUEST, {}, Data::PlayerData::GetUserExtId());
    auto& friends = ChatClient::GetModule<FriendsModule>();
    REQUIRE(Failure(friends.SendFriendRequest(OtherExtId())) == "");  // asking each other is enough
    REQUIRE(StepUntil([&] { return friends.IsFriend(OtherExtId()); }));
  }
  void OtherEnters(const std::string& room) {
    auto welcomes = [this] {
      return std::ranges::count_if(Heard, [](const Message& heard) { return heard.Content["roomUserList"].Size(); });
    };
    const auto before = welcomes();
    OtherSays(TypeMessage::CONNECT_TO_ROOM, Content({{"roomId", room}, {"maxPlayers", "10"}}));
    REQUIRE(StepUntil([&] { return welcomes() > before; }));
  }
};

}  // namespace Drav::Chat::Testing
