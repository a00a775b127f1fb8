// Tests how a name is decorated, and how other players get the decoration.
#include <doctest/doctest.h>

#include "app/region_connector.h"
#include "app/testing.h"
#include "engine/ui/testing.h"
#include "engine/ui/theme.h"
#include "engine/ui/typeset.h"
#include "social/chat_attributes.h"
#include "social/clans/clan_manager.h"
#include "social/clans/client_attributes.h"
#include "social/testing.h"

namespace Kelto::Nickname {

using namespace TesselChat;
using Attributes::ClientAttributesController;
using Drav::Chat::Testing::ChatWorld;

TEST_CASE("a decoration that was chosen before the login reaches the other players after it") {
  ChatWorld world;
  engine::Replaced probe(Drav::RegionConnector::ChatConnector, [] { return nullptr; });
  Drav::Testing::Client::UseRemoteValues({});
  Drav::RegionConnector::Instance().SetNetworkerConnector(std::make_unique<Drav::Testing::FakeServer>());
  engine::world.Create("attributes").Add<ClientAttributesController>().Initialize();

  REQUIRE(world.Login());
  world.AddOther();
  world.OtherEnters("global");
  engine::options.Set("chat-port", std::to_string(world.Server->ServicePort() - 1));  // HTTP has the next port
  Drav::RegionConnector::Instance().TryConnect().Detach();
  // The HTTP request and the chat lines travel apart, so either may arrive first.
  CHECK(world.StepUntil([&] {
    const engine::JsonValue& known = world.Heard.back().Content["attributes"];
    if (known["hasPremium"].AsString() == "False" && known["premiumNickIndexColor"].AsString() == "0") return true;
    if (engine::loop.Time.Frame % 200 == 0) world.Module().SendMessage(ChatRoom::GlobalRoom(), "hello").Detach();
    return false;
  }));
}

TEST_CASE("a name shows the gang's tag, the premium mark and a colour that is readable on light plates, too") {
  ChatWorld world;
  engine::ui::LoadInterfaceContent();
  for (const char* path : {"content/clans/levels.json", "content/economy/privileges.json"}) {
    std::string text;
    engine::ReadFile(path, text);
    engine::content.AddFile(path, std::move(text));
  }
  engine::content.AddFile(
      "test/privileges.json",
      R"({ "test/privileges": { "object": null, "PrivilegeManager": { "configs": "privileges/all" } } })");
  engine::content.New("test/privileges");
  engine::world.Create("entry").Add<Drav::EntryPoint>();
  auto& clans = Drav::Clans::ClanManager::GetOrCreateInstance();
  REQUIRE(world.Login());
  REQUIRE(world.Failure(ChatClient::GetModule<ClanModule>().CreateClan("Road", "We drive.", "RD", "1")) == "");
  REQUIRE(world.StepUntil([&] { return clans.IsInClan(); }));

  const std::string me = ChatClient::UserManager->GetUser().ExtId;
  const NicknameManager::Attributes premium{{"hasPremium", "True"}, {"premiumNickIndexColor", "0"}};
  const std::string decorated = "<sprite name=Premium> <color=#FFC52EFF>Ann</color>";
  CHECK(NicknameManager::GetModifiedNickname("somebody", "Ann", &premium, true) == decorated);
  // The player's own attributes come from ClientAttributes, not from the call.
  ClientAttributesController::ClientAttributes = {};
  CHECK(NicknameManager::GetModifiedNickname(me, "Ann", &premium, true) == "[RD] Ann");
  ClientAttributesController::ClientAttributes = premium;
  CHECK(NicknameManager::GetModifiedNickname(me, "Ann", nullptr, true) == "[RD] " + decorated);

  auto red = [](const char* ink) {
    engine::ui::TextLook look = engine::ui::theme.Texts[engine::ui::theme.Texts.Find("label")];
    look.Color = engine::ui::theme.Color(ink);
    return engine::ui::Typeset("<color=#FFC52E>A", {.Look = &look}).Pieces.front().Color.Value & 255;
  };
  CHECK(red("sheet") == 255);
  CHECK(red("ink") < 170);
}

}  // namespace Kelto::Nickname
