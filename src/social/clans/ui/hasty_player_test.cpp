// A player who presses buttons too fast to read them must not lose his gang, his friends or his money.
#include "client/hasty_player.h"

#include "app/panels/dialog_message.h"
#include "engine/ui/testing.h"
#include "foundation/game_settings.h"
#include "social/chat/people_modules.h"
#include "social/clans/clan_manager.h"
#include "social/clans/ui/clan_panel.h"
#include "social/testing.h"
#include "social/ui/chat_dialogs.h"
#include "social/ui/chat_window.h"

namespace Drav::Clans::UI {

using TesselChat::Content, TesselChat::FriendsModule, TesselChat::TypeMessage;
using TesselChat::Modules::Chat::UI::ChatController, TesselChat::Modules::Chat::UI::ChatPanel;

namespace {

// The player leads a gang. One friend is in it, and others ask for admission and for friendship.
struct Leader : Chat::Testing::ChatWorld {
  // Built from the screen before the constructor's body runs, so the stage is there when the login
  // and the gang's setup begin.
  engine::ui::Stage Stage;
  ClanManager* Clans = nullptr;
  size_t MostPeople = 0;  // the most members and friends that he has had

  explicit Leader(const engine::ui::TestScreen& screen) : Stage(screen) {
    // This setting belongs to the whole program and not to this object, which is why the
    // destructor has to set it as well.
    Kiv::GameSettings::SetMobilePlatform(screen.Phone);
    std::ifstream levels("content/clans/levels.json");
    engine::content.AddFile("clans/levels.json", std::string(std::istreambuf_iterator<char>(levels), {}));
    PlayerData::Money().Set(400'000);
    PlayerData::Crystals().Set(3000);
    Clans = &ClanManager::GetOrCreateInstance();
    REQUIRE(Login());
    // Login has to succeed and the manager has to report that it is initialized before the gang is
    // created. The next wait, for IsOwner, matters as much: the join requests below read
    // MyClan()->Id.
    REQUIRE(StepUntil([&] { return Clans->IsInitialized; }));
    REQUIRE(Result(Clans->CreateClanAsync("Night shift", "We drive.", "APEX", ClanIconVariant())) == true);
    REQUIRE(StepUntil([&] { return Clans->IsOwner(); }));
    auto& friends = TesselChat::ChatClient::GetModule<FriendsModule>();
    // Four others come in turn. The first is accepted into the gang and as a friend, and the other
    // three stay unanswered. So the lists of requests reach 1, 1, 2 and 3 entries, which is what
    // max(i, 1) says for i = 0 to 3. The leader ends with two members, himself included, one
    // friend, and three requests of each kind.
    for (int i = 0; i < 4; ++i) {
      AddOther();
      OtherEnters("global");
      OtherSays(TypeMessage::CLAN_JOIN_REQUEST, Content({{"clanId", Clans->MyClan()->Id}}));
      OtherSays(TypeMessage::SEND_FRIENDS_REQUEST, {}, TesselChat::ChatClient::UserManager->GetUser().ExtId);
      // Both requests must have arrived before the code below takes element 0 of each list.
      REQUIRE(StepUntil([&] {
        return Clans->IncomingJoinRequests().size() == size_t(std::max(i, 1)) &&
               friends.FriendRequests().size() == size_t(std::max(i, 1));
      }));
      // Gives the global room some lines of chat, because the chat test opens that room.
      OtherSays(TypeMessage::MSG, Content({{"text", "hello there"}}), "global");
      if (i > 0) continue;
      Clans->AcceptJoinRequest(Clans->IncomingJoinRequests()[0].ID);
      friends.AcceptFriendRequest(friends.FriendRequests()[0].ID).Detach();
      // Neither acceptance is awaited where it starts, so this wait makes sure that both have
      // taken effect before the next player asks.
      REQUIRE(StepUntil([&] { return Clans->MyClan()->MembersCount() == 2 && friends.Friends().size() == 1; }));
    }
  }
  // Leaves the program-wide setting at true whichever screen was tested, so a desktop run doesn't
  // pass its false on to later tests.
  ~Leader() { Kiv::GameSettings::SetMobilePlatform(true); }

  // Moves the server and the world forward together, 0.05 game seconds a round, so Wait(1) takes
  // about twenty rounds. The millisecond of real sleep lets other threads work between the rounds.
  void Wait(float seconds) {
    for (float passed = 0; passed < seconds; passed += 0.05f) {
      Server->Step();
      engine::world.Frame(0.05);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  // The text stays the same as long as nothing is lost. With two members and one friend the
  // highest count is 3. A third member raises it to 4 and the text still says 0 lost, so accepting
  // a request doesn't count as a change. If the friend then goes, 4 - 3 reports one lost. Losing
  // the leadership replaces the gang's name with "nobody".
  std::string Keeps() {  // names his gang, and counts the members and friends that he has lost
    const size_t people = TesselChat::ChatClient::GetModule<FriendsModule>().Friends().size() +
                          size_t(Clans->IsInClan() ? Clans->MyClan()->MembersCount() : 0);
    MostPeople = std::max(MostPeople, people);
    return fmt::format("{} leads {}, {} people are lost", PlayerData::GetNickName(),
                       Clans->IsOwner() ? Clans->MyClan()->Name : "nobody", MostPeople - people);
  }
  // Lets the hasty player loose on one screen. The callback opens that screen and may run many
  // times, so it must work from whatever state the presses left behind.
  void Visit(const std::function<void()>& open) {
    Drav::Testing::HastyPlayer player;
    player.Wait = [this](float seconds) { Wait(seconds); };
    // Gets back to a known screen: Escape is pressed while something still owns the events, then
    // the screen is opened again. The limit of 20 keeps a window that ignores Escape from hanging
    // the test.
    player.Return = [&] {
      for (int i = 0; i < 20 && engine::ui::events.Owner(); ++i) {
        Stage.Press(engine::Key::Escape);
        Wait(0.3f);
      }
      open();
      Wait(0.7f);
    };
    player.Keeps = [this] { return Keeps(); };
    // Even in haste, the player reads a question before he answers it, and a member's name before he excludes him. The
    // button for gifts is spared because it doesn't show the price.
    player.Spares = [](const engine::ui::Button& button) {
      // A button without a label counts as an empty text. The labels are compared with translated
      // terms, so the test holds in whichever language is loaded.
      const std::string said = button.Label() ? button.Label()->Shown() : "";
      return said == engine::Translate("key_kick_player") || said == engine::Translate("key_exclude") ||
             button.Object().Name == "give" || button.Object().GetInParents<DialogSystem::UI::DialogSubPanel>() ||
             button.Object().GetInParents<TesselChat::UI::ChatDialog>();
    };
    if (engine::content.Phone) player.Click = &Drav::Testing::HastyPlayer::Finger;
    player.PressAll(2);
    // Without this check the test would also pass if the screen had failed to open and there was
    // hardly anything to press.
    CHECK(player.Pressed > 30);
  }
};

}  // namespace

TEST_CASE("a player who presses every button of gang and chat twice keeps his gang, his friends and his money") {
  for (const engine::ui::TestScreen& screen : {engine::ui::TestScreen::Desktop(), {667, 375, true}}) {
    CAPTURE(screen.Width);
    // A new leader for each screen. Both visits share him, and with him MostPeople, so somebody
    // lost on the gang's panel still counts as lost during the chat visit.
    Leader leader(screen);
    auto& gang = *leader.Stage.New("clans/panel")->Get<ClanPanel>();
    gang.Object().SetActive(false);
    leader.Visit([&] { gang.Open(); });
    // The gang's panel goes before the chat is visited, so its buttons don't mix with those of the
    // chat.
    engine::world.Destroy(&gang.Object());
    engine::SceneObject& chat = *engine::content.New("chat/garage");
    leader.Visit([&] {
      chat.GetInChildren<ChatPanel>()->Open();
      chat.GetInChildren<ChatPanel>()->ShowPeople(0);
      chat.GetInChildren<ChatController>()->SetMinimized(false);
      leader.Module().SetCurrentChat(TesselChat::ChatRoom::GlobalRoom());
    });
  }
}

TEST_CASE("an answer goes to the player whose row was pressed, or to nobody when the list moved") {
  Leader leader(engine::ui::TestScreen::Desktop());
  // Presses a button, takes the first request away while the finger is down, then lifts the
  // finger. Starting from 3 requests, the decline leaves 2, and a second later there must still be
  // 2, because the release must not answer whoever moved into the row. A fresh click on the same
  // spot then brings it to 1. The list needs at least two requests at the start.
  auto answer = [&](const engine::SceneObject& button, auto asking, auto decline) {
    // The point is kept as a position because the row under the finger changes when the list gets
    // shorter.
    const engine::Vec2 finger = leader.Stage.MiddleOf(*button.Get<engine::ui::Button>());
    const size_t before = asking().size();
    leader.Stage.Down(finger);
    decline(asking()[0].ID);
    REQUIRE(leader.StepUntil([&] { return asking().size() == before - 1; }));
    leader.Stage.Up(finger);
    // Time for a wrong answer to reach the server and come back. Without it the check below would
    // pass too early.
    leader.Wait(1);
    CHECK(asking().size() == before - 1);
    leader.Stage.Click(finger);
    CHECK(leader.StepUntil([&] { return asking().size() == before - 2; }));
  };

  auto& gang = *leader.Stage.New("clans/panel")->Get<ClanPanel>();
  gang.Object().SetActive(false);
  gang.Open();
  leader.Wait(0.5f);
  leader.Stage.Click(*gang.Object().FindChild("buttonRequests")->Get<engine::ui::Button>());
  leader.Wait(0.5f);
  answer(
      *gang.Object().FindChild("buttonAccept"), [&] { return leader.Clans->IncomingJoinRequests(); },
      [&](const std::string& id) { leader.Clans->DeclineJoinRequest(id); });
  engine::world.Destroy(&gang.Object());

  engine::SceneObject& chat = *engine::content.New("chat/garage");
  chat.GetInChildren<ChatPanel>()->Open();
  chat.GetInChildren<ChatPanel>()->ShowPeople(0);
  chat.GetInChildren<ChatController>()->SetMinimized(false);
  leader.Wait(0.7f);
  auto& friends = TesselChat::ChatClient::GetModule<FriendsModule>();
  answer(
      *chat.FindChild("accept"), [&] { return friends.FriendRequests(); },
      [&](const std::string& id) { friends.DeclineFriendRequest(id).Detach(); });
}

}  // namespace Drav::Clans::UI
