// The lobby with two players: a real server in memory, and the garage's own screen, whose buttons the test presses.
#include <doctest/doctest.h>

#include "app/content_manager.h"
#include "app/data_transfer.h"
#include "app/loader.h"
#include "app/panels/disconect_panel.h"
#include "app/panels/save_conflict_panel.h"
#include "client/bridges/chat_scene.h"
#include "data/chat_login.h"
#include "engine/platform/options.h"
#include "engine/ui/input_field.h"
#include "foundation/ui/toast.h"
#include "garage/livery/editor_livery_painter_ui.h"
#include "garage/lobby/lobby_panels.h"
#include "garage/modes.h"
#include "garage/popup_manager.h"
#include "garage/testing.h"
#include "garage/tuning/tuning_panels.h"
#include "level/level_manager.h"
#include "level/level_places.h"
#include "net/rooms/play/playground.h"
#include "platform/ads_manager.h"
#include "social/chat_initializer.h"
#include "social/chat_join_user_helper.h"
#include "vehicle/lowrider_events.h"
#include "vehicle/net/tuning_sync.h"
#include "vehicle/vehicle.h"

namespace Drav::Garage::Lobby {

using Drav::VehicleManagment::Tuning::UI::TuningPanel;
using engine::ui::Button;
using engine::ui::TestScreen;
using Multiplayer::Networker;
using Multiplayer::Playground;

// Sets a whole garage, with the player's own client, against a server in memory where the other
// players live. Open and Join bring those players in, each through the full path of connection,
// lobby and room, while the tests drive the player by clicks, keys or calls to the lobby's
// components. Nothing moves by itself: messages travel only while Wait or Until runs its rounds,
// so a test acts, waits, and then looks. Town is declared before Stage, so the server outlives the
// garage when the members are destroyed.
struct LobbyStage {
  Playground Town;
  GarageStage Stage;
  Networker& Net = Networker::Instance();

  // Each connection that the player's client opens from here on ends at Town's network. The hook
  // keeps the address of this stage, so the stage has to stay where it was built.
  explicit LobbyStage(const TestScreen& screen = {}, const char* language = "en") : Stage(screen, language) {
    Net.OpenTransport = [this]() -> engine::Task<std::unique_ptr<engine::ClientTransport>> {
      co_return Town.Network.Connect();
    };
  }
  // The Networker is one instance for all the tests, so its connection has to end with the stage.
  // The body of a destructor runs before the members go, so Town is still there to be disconnected
  // from.
  ~LobbyStage() { Net.Disconect(Multiplayer::DisconnectCause::UnknownClientError); }

  // Another player opens a room.
  void Open(const std::string& name, int players, int maxPlayers = 10, const char* level = "town") {
    // The host counts as one of the players: Open("Night shift", 3) adds a host and the guests
    // "Night shift1" and "Night shift2". The order is fixed, because a room can be created only by
    // a client that has connected and entered the lobby.
    auto& host = Town.Add("host of " + name);
    REQUIRE(Town.Result(host.Net.ConnectClientWitthOptionsAsync(host.Options())).IsOk);
    REQUIRE(Town.Result(host.Net.LobbyJoinOrCreateAsync("Default")));
    auto options = Playground::Room(name, maxPlayers);
    // The same text serves as the room's id and as its shown name, so tests may compare either.
    // The one about two rooms of the same name changes the name on the server later.
    options.Name = name;
    // The level travels as a property of the room. With "moon", which this game lacks, a test gets
    // a room that is listed but can't be played.
    options.CustomProperties.SetProperty("m", level);
    REQUIRE(Town.Result(host.Net.CreateRoomAsync(options)));
    REQUIRE(Town.Enter(host, name));
    for (int i = 1; i < players; ++i) Join(name, i);
  }
  void Join(const std::string& room, int number) {
    // The number makes the guest's name distinct within the room. Open has used 1 to players - 1,
    // so a test that adds guests later has to go on from there; after Open("Just us", 1), the
    // numbers 1 and 2 are still free.
    auto& guest = Town.Add(room + std::to_string(number));
    REQUIRE(Town.Result(guest.Net.ConnectClientWitthOptionsAsync(guest.Options())).IsOk);
    REQUIRE(Town.Result(guest.Net.LobbyJoinOrCreateAsync("Default")));
    REQUIRE(Town.Enter(guest, room));
  }
  void Wait(double seconds) {
    double end = engine::loop.Time.Real + seconds;
    // The body runs before the time is looked at, so Wait(0) makes exactly one round. In a round,
    // the client first takes in and handles what has come, then the town steps, and what the
    // client has to say after that goes out at once instead of in the next round.
    do {
      Net.Receive();
      Net.Dispatch();
      Town.Step();
      Net.Send();
    } while (engine::loop.Time.Real < end);
  }
  // The condition is tried before the first round and once more at the end, so one that comes true
  // in the very last round still counts, and running out of time gives false. A condition that
  // holds is evaluated twice in a row, so it must not change anything.
  template <class F> bool Until(F test, double seconds = 15) {
    for (double end = engine::loop.Time.Real + seconds; !test() && engine::loop.Time.Real < end;) Wait(0);
    return test();
  }
  static std::string Told() {
    auto* toast = Toast::Instance().View();
    // No toast reads as "", which lets a test check that nothing was said. Only the toast on the
    // screen counts, so a test that expects several has to let the former one go first.
    return toast ? toast->Object().GetInChildren<engine::ui::Text>()->Shown() : "";
  }
  LobbyMainPanel& Panel() { return *engine::world.FindFirst<LobbyMainPanel>(); }
  LobbyRoomManager& Rooms() { return *engine::world.FindFirst<LobbyRoomManager>(); }
  void Enter() {
    Stage.Garage().Click(UI::ButtonKey::Play);
    Stage.Garage().Click(UI::ButtonKey::Multiplayer);
    // The loading panel hides when the lobby is ready, and a lobby that doesn't get there ends the
    // test here, before anything fails in a less obvious way.
    REQUIRE(Until([&] { return !Panel().LoadingPanel->ActiveSelf(); }));
    Wait(0.5);
  }
  // Goes by the shown name, not by the id, so of two rooms with one name it gives whichever row
  // comes first. Null means that the list shows no such row, which the tests use to see that a
  // room is hidden or gone.
  Button* FindRow(const std::string& room) {
    for (auto* row : engine::world.FindAll<RoomViewItem>())
      if (row->Room().Name == room) return row->Get<Button>();
    return nullptr;
  }
  // For a row that must be there: a missing one stops the test instead of passing on a null
  // pointer.
  Button& Row(const std::string& room) {
    Button* row = FindRow(room);
    REQUIRE(row);
    return *row;
  }
  engine::ui::InputField* Input(const std::string& name) {
    for (auto* input : engine::world.FindAll<engine::ui::InputField>())
      if (input->Object().Name == name) return input;
    return nullptr;
  }
};

// doctest runs the case anew from its first line for each innermost subcase, so each of them gets
// its own stage and town, also those that are nested below a shared beginning.
TEST_CASE("lobby") {
  SUBCASE("pictures") {
    for (const char* language : {"en", "ru"})
      for (auto& screen : {TestScreen::Desktop(), TestScreen::SmallPhone()}) {
        std::string tail = std::string(screen.Name) + "-" + language;
        LobbyStage lobby(screen, language);
        lobby.Stage.Garage().Click(UI::ButtonKey::Play);
        lobby.Stage.Garage().Click(UI::ButtonKey::Multiplayer);
        // The wait is short, so that the picture catches the lobby while it still searches. The
        // three seconds after it let the search end with no rooms.
        lobby.Wait(0.3);
        lobby.Stage.Look("lobby-searching" + tail);
        lobby.Wait(3);
        lobby.Stage.Look("lobby-empty" + tail);
        lobby.Open("Night shift crew", 3);
        lobby.Open("Drift school", 2, 2);
        lobby.Open("No crashing, please", 1, 6);
        lobby.Wait(0.5);
        // A chosen room belongs in the picture, next to rooms that aren't chosen. There must be a
        // room in the list by now, because front() of an empty one is undefined.
        lobby.Rooms().SelectRoom(lobby.Rooms().Rooms().front());
        lobby.Wait(0.3);
        lobby.Stage.Look("lobby" + tail);
      }
  }

  SUBCASE("the player finds rooms, and enters the one that he chose") {
    LobbyStage lobby;
    lobby.Open("Night shift", 3);
    lobby.Open("Just us", 2, 2);
    lobby.Open("Drift school", 4);
    lobby.Enter();
    auto& list = *lobby.Panel().RoomListPanel;
    // The full room "Just us" is among the three: full rooms are listed until the player hides
    // them.
    CHECK(lobby.Rooms().Rooms().size() == 3);
    CHECK_FALSE(list.ButtonJoin->Interactable());
    lobby.Stage.Click(lobby.Row("Night shift"));
    CHECK(list.ButtonJoin->Interactable());
    // A full room can be chosen, and the button works for it. The refusal comes as a toast, and
    // the player stays in the lobby, where he can go on to choose "Night shift".
    lobby.Stage.Click(lobby.Row("Just us"));
    lobby.Stage.Click(*list.ButtonJoin);
    CHECK(lobby.Until([&] { return lobby.Told() == engine::Translate("lobby_room_full"); }));
    list.SetDisplayFullRooms(false);
    lobby.Wait(0.1);
    CHECK(lobby.FindRow("Just us") == nullptr);

    lobby.Stage.Click(lobby.Row("Night shift"));
    lobby.Stage.Click(*list.ButtonJoin);
    REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
    CHECK(lobby.Net.Client->CurrentRoom->Name == "Night shift");
    // Three were there, and the player is the fourth.
    CHECK(lobby.Net.Client->CurrentRoom->Players.size() == 4);
    CHECK_FALSE(lobby.Net.Client->IsQueueRunning);  // commands wait for the level
    CHECK(lobby.Net.Client->LocalPlayer->CustomProperties.ContainsProperty("t_cv"));
    CHECK(DataTransfer::CurrentMode() == SceneMode::Multiplayer);

    // The first player that was added is the host of "Night shift", because that room was opened
    // first. His client learns of the newcomer by a message, so his view reaches four later than
    // the player's own; the reference follows it as it grows.
    const auto& seen = lobby.Town.Players.front()->Net.Client->CurrentRoom->Players;
    REQUIRE(lobby.Until([&] { return seen.size() == 4; }));
    CHECK(seen.back()->ModifiedName == PlayerData::GetNickName());  // his car gets its sign at once
  }

  SUBCASE("the fullest room comes first") {
    LobbyStage lobby;
    lobby.Open("Just us", 1);
    lobby.Open("Night shift", 2);
    lobby.Enter();
    // Writes the rows from top to bottom as name and count, for example "Night shift 2, Just us 1,
    // ", with the comma after the last one too. A row that the list hasn't built gives an empty
    // name, so the text doesn't match and the wait goes on.
    auto isListed = [&](const std::string& wanted) {
      return lobby.Until([&] {
        std::string rooms;
        auto& list = *lobby.Panel().RoomListPanel->Object().GetInChildren<engine::ui::List>();
        for (int i = 0; i < list.Count(); ++i) {
          const engine::SceneObject* row = list.RowOf(i);
          const RoomInfo room = row ? row->Get<RoomViewItem>()->Room() : RoomInfo();
          rooms += fmt::format("{} {}, ", room.Name, room.PlayerCount);
        }
        return rooms == wanted;
      });
    };
    // The smaller room was opened first, so the order of creation would give the opposite result.
    CHECK(isListed("Night shift 2, Just us 1, "));
    lobby.Open("Drift school", 4);
    // "Just us" grows from 1 to 3 and has to pass "Night shift" with its 2. The order must follow
    // rooms that change, not only a room that is new.
    for (int guest : {1, 2}) lobby.Join("Just us", guest);
    CHECK(isListed("Drift school 4, Just us 3, Night shift 2, "));
  }

  SUBCASE("a press joins the room that was there when the press began, or none") {
    LobbyStage lobby;
    lobby.Open("Night shift", 2);
    lobby.Open("Just us", 1);
    lobby.Enter();
    const engine::SceneObject& arrow = *lobby.Row("Night shift").Object().FindChild("buttonConnectToRoom");
    // The point is taken before the press, because the row itself will be gone when the finger
    // goes up.
    const engine::Vec2 finger = lobby.Stage.MiddleOf(*arrow.Get<Button>());
    lobby.Stage.Down(finger);
    // Players are numbered in the order they were added: 0 is the host of "Night shift", 1 its
    // guest, and 2 the host of "Just us". When both leave, the room disappears while the finger is
    // still down.
    for (size_t i : {0, 1}) REQUIRE(lobby.Town.Result(lobby.Town.Players[i]->Net.LeaveRoomAsync()));
    REQUIRE(lobby.Until([&] { return !lobby.FindRow("Night shift"); }));
    // "Just us" has moved up to where the finger is. Its button didn't get the beginning of the
    // press, so the release must not enter it. The full click at the same point afterwards shows
    // that the button was really there.
    lobby.Stage.Up(finger);
    lobby.Wait(1);
    CHECK_FALSE(lobby.Net.Client->InRoom());
    lobby.Stage.Click(finger);
    REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
    CHECK(lobby.Net.Client->CurrentRoom->Name == "Just us");
  }

  SUBCASE("a name that is refused changes nothing, and the player is told why") {
    LobbyStage lobby;
    lobby.Enter();
    const std::string name = PlayerData::GetNickName();
    auto& input = *lobby.Input("nicknameInputField");
    input.Activate();
    input.Retype("Len");  // he changes his mind
    // Closing the lobby by its button drops the name that is still being typed. The field shows
    // the old one at the next visit.
    lobby.Stage.Click(*engine::world.FindFirst<LobbyButtonClose>()->Get<Button>());
    lobby.Wait(0.5);
    CHECK(lobby.Told() == "");  // the chat wasn't asked for that name
    lobby.Enter();
    CHECK(input.Value() == name);
    input.Activate();
    input.Retype("Lena");
    // Return hands the name in, and Escape closes the lobby before any answer can come. The answer
    // still has to reach the player, outside the lobby.
    for (engine::Key key : {engine::Key::Return, engine::Key::Escape}) lobby.Stage.Press(key);  // in one frame
    CHECK_FALSE(lobby.Panel().IsOpen());
    lobby.Wait(0.5);
    CHECK(lobby.Told() == engine::Translate("lobby_name_stays"));  // there is no chat to check it
    // Told reads whatever toast is on the screen, so the last one has to be gone before the next
    // check. The loop below waits for the same reason.
    lobby.Wait(3);
    lobby.Enter();
    // The three cases differ in what stays in the field. An empty name gives way to the old one, a
    // short one is left for the player to complete, and a good one that can't be checked gives way
    // to the old one again. The saved name is the same after each.
    struct {
      std::string Typed, Why, Stays;
    } cases[] = {{"", "key_toast_empty_nickname", name},
                 {"Al", "key_toast_nickname_too_short", "Al"},
                 {"Lena", "lobby_name_stays", name}};
    for (auto& c : cases) {
      CAPTURE(c.Typed);
      input.Activate();
      input.Retype(c.Typed);
      input.Deactivate();  // the player presses somewhere else
      lobby.Wait(0.5);
      CHECK(lobby.Told() == engine::Translate(c.Why));
      CHECK(input.Value() == c.Stays);
      CHECK(PlayerData::GetNickName() == name);
      lobby.Wait(3);
    }

    // A player who drives alone also keeps the name that he has typed.
    engine::world.FindFirst<LobbyStepperMaxPlayers>()->ChangeValue(true);
    input.Activate();
    input.Retype("Lena");
    for (auto* button : engine::world.FindAll<Button>())
      if (button->Object().Name == "createButton") lobby.Stage.Click(*button);
    lobby.Wait(0.1);
    CHECK(lobby.Told() == engine::Translate("lobby_name_stays"));
  }

  SUBCASE("the field shows a name that the chat has changed, unless the player is typing another one") {
    LobbyStage lobby;
    lobby.Enter();
    PlayerData::SetNickName("Lena");  // the chat's login does this
    CHECK(lobby.Input("nicknameInputField")->Value() == "Lena");
    // The text is put in without activating the field. So a text that differs from the saved name
    // is enough to keep the second change out; the field need not have the focus.
    lobby.Input("nicknameInputField")->SetValue("Oleg");
    PlayerData::SetNickName("Lenna");
    CHECK(lobby.Input("nicknameInputField")->Value() == "Oleg");
  }

  SUBCASE("a player who presses more than once enters one room, and none if he goes back meanwhile") {
    LobbyStage lobby;
    lobby.Open("Night shift", 1);
    lobby.Enter();
    // The advert lasts until the test sets this completion, which holds the player on his way into
    // a room for as long as the test wants.
    engine::Completion<> advert;
    int adverts = 0;
    const engine::Replaced show(services.ShowInterstitial, [&](std::string) {
      ++adverts;
      return advert.Get();
    });
    // Four attempts, each of which asks for an advert: two to join, one to create and one for
    // quick play. Only the first may run, and the form says so by returning false.
    auto press = [&] {
      lobby.Rooms().SelectRoom(lobby.Rooms().Rooms().front());
      for (int i = 0; i < 2; ++i) lobby.Rooms().ConnectSelectedRoom(true);
      CHECK_FALSE(lobby.Panel().CreateRoomPanel->TryCreateNewRoom(true));
      lobby.Rooms().QuickPlay(true);
      lobby.Wait(0.1);
    };
    press();
    // He leaves while the advert is up and comes back before it ends. The end of the advert then
    // belongs to a way that he has given up, and must not take him into the room.
    lobby.Stage.Press(engine::Key::Escape);
    lobby.Stage.Garage().Click(UI::ButtonKey::Multiplayer);
    // The exchange puts a fresh completion in place before it ends the old one. Otherwise the
    // second round would find its advert over already, and its extra presses would no longer meet
    // a way that is still running.
    std::exchange(advert, {}).Set();
    lobby.Wait(3);
    CHECK_FALSE(lobby.Net.Client->InRoom());
    press();
    advert.Set();
    REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
    CHECK(lobby.Net.Client->CurrentRoom->Id == "Night shift");
    // Neither the form nor quick play has opened a room beside "Night shift".
    CHECK(lobby.Town.ServerRooms() == 1);
    // One advert for each of the two rounds, though eight attempts asked for one.
    CHECK(adverts == 2);
  }

  SUBCASE("the player follows a friend into his room") {
    LobbyStage lobby;
    lobby.Open("Night shift", 1);
    lobby.Open("Just us", 2);
    // The player is changing a sticker on his car.
    Drav::VehicleManagment::Vehicle& car = *GarageStage::Cars().CurrentVehicle;
    const std::string id = car.Id();  // a copy, because the car ends with the garage
    auto* editor = engine::world.FindFirst<Kelto::LiveryCreatorSystem::EditorLiveryPainter>();
    car.Get<Kelto::LiveryCreatorSystem::LiveryTarget>()->SetDecals({{.decalID = 1, .scale = 1}}, true);
    editor->SetTarget(car.Get<Kelto::LiveryCreatorSystem::LiveryTarget>());
    lobby.Stage.Wait(0.3f);
    for (auto* button : engine::world.FindAll<Button>())
      if (button->Object().Name == "buttonOpenLayers") button->Press();
    // The sticker is mirrored and the editor is left open. The change has to get into the save and
    // into the properties that the others read, though the player never finishes his editing.
    editor->SetSelectedDecalIndex(0);
    editor->SetSelectedDecalFlipX(true);

    auto& helper = engine::world.Create("helper").Add<Chat::ChatJoinUserHelper>();
    // The helper is new in the world, and gets a few frames before it is used.
    lobby.Wait(0.1);
    TesselChat::User user;
    // The level comes first, and then the room, whose id and name are the same text here.
    user.UserLocation = TesselChat::UserLocation{"town", "Night shift", "Night shift"};
    helper.JoinToUser(user).Detach();
    // This test hasn't been in the lobby, so there may be no client at first. The other tests have
    // one after Enter.
    REQUIRE(lobby.Until([&] { return lobby.Net.Client && lobby.Net.Client->InRoom(); }));
    CHECK(lobby.Net.Client->CurrentRoom->Id == "Night shift");
    const auto seen = ::Multiplayer::Gameplay::ReadTuning(lobby.Net.Client->LocalPlayer->CustomProperties).Decals;
    for (const auto& decals : {PlayerData::GetDecals(id), seen}) {
      REQUIRE(decals.size() == 1);
      CHECK(decals[0].flipX);
    }
  }

  SUBCASE("a player who chooses another save enters the lobby with the identity in that save") {
    LobbyStage lobby;
    Data::ChatLogin::Meet("a chat");
    auto cloud = std::make_shared<Data::MemorySaveProvider>();
    // Each save gets a login of its own: a save is put in use, and the login is written into it.
    // Then both are set up together, with the device's save as the one that is played.
    for (auto& [save, login] : {std::pair(cloud, "of the cloud"), {lobby.Stage.Save, "of this device"}}) {
      GameData::UseForTests(save);
      PlayerData::SetUserIdentifier(login);
    }
    GameData::UseForTests(lobby.Stage.Save, cloud);
    auto isIn = [&](const char* login) {
      lobby.Enter();
      // The id in a room is derived from the login, so the expected one has to go through the same
      // function.
      return lobby.Net.Client->LocalPlayer->UserId == Multiplayer::Common::RoomUserId(login);
    };
    CHECK(isIn("of this device"));
    engine::Ref choice = Drav::UI::Panels::Open<Drav::UI::SaveConflictPanel>();
    choice->SelectCloud();
    choice->Resolve();
    // The reference turns empty when the panel is destroyed. Both conditions are needed, because
    // the garage is built again after the choice, and Enter needs its buttons.
    REQUIRE(lobby.Until([&] { return !choice && GarageStage::Ready(); }, 600));
    CHECK(isIn("of the cloud"));
  }

  SUBCASE("on a visit, the rooms don't wait for a chat whose address the player hasn't confirmed") {
    LobbyStage lobby;
    // Options, chat and address are shared by all tests, so they are put back at the end of this
    // one.
    const engine::Options before = engine::options;
    engine::options.Set("server", "there");
    // The chat is met at both addresses, and the loop ends at "there", the one that the server
    // option names.
    for (const char* address : {"home", "there"}) {
      Data::ChatLogin::GoTo(address);
      Data::ChatLogin::Meet("a chat");
    }
    TesselChat::Chat::Init("nowhere", std::make_shared<Chat::PrefsUserDataProvider>(), {}, "", "en");
    const double start = engine::loop.Time.Real;
    lobby.Enter();
    // The limit covers the half second that Enter itself waits, and leaves no room for a long wait
    // for the chat.
    CHECK(engine::loop.Time.Real < start + 5);
    TesselChat::Chat::Reset();
    Data::ChatLogin::GoTo("home");
    engine::options = before;
  }

  SUBCASE("the client leaves a room whose level it doesn't have") {
    LobbyStage lobby;
    lobby.Open("Far away", 1, 10, "moon");
    lobby.Enter();
    lobby.Rooms().SelectRoom(lobby.Rooms().Rooms().front());
    lobby.Rooms().ConnectSelectedRoom(false);
    // The player does get in at first, and the client then leaves on its own. Waiting for both
    // steps keeps the test from passing on a room that was never entered.
    REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
    CHECK(lobby.Until([&] { return !lobby.Net.Client->InRoom(); }));
    CHECK_FALSE(lobby.Net.Client->RoomWaits());
    CHECK(lobby.Panel().IsOpen());
  }

  SUBCASE("quick play") {
    LobbyStage lobby;
    SUBCASE("takes the fullest room with a free seat") {
      lobby.Open("Night shift", 2);
      // Fuller than "Night shift", but with three players in three seats it has no place for him.
      lobby.Open("Just us", 3, 3);
      lobby.Enter();
      lobby.Rooms().QuickPlay(true);
      lobby.Rooms().QuickPlay(true);
      REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
      CHECK(lobby.Net.Client->CurrentRoom->Name == "Night shift");
    }
    SUBCASE("goes where most people are") {
      lobby.Open("Just me", 1);
      // With nine in ten seats there is just one left, and that is enough. The room is opened
      // second, so its place at the front comes from its size and not from its age.
      lobby.Open("Crowd", 9);
      lobby.Enter();
      lobby.Rooms().QuickPlay(true);
      REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
      CHECK(lobby.Net.Client->CurrentRoom->Name == "Crowd");
    }
    SUBCASE("takes him under the name that he has typed, or says why not") {
      lobby.Open("Night shift", 2);
      lobby.Enter();
      // The two names have different results. One that is too short stops quick play, so that he
      // can correct it; one that nobody can check only brings a toast, and he enters all the same.
      lobby.Input("nicknameInputField")->SetValue("Al");
      lobby.Rooms().QuickPlay(true);
      lobby.Wait(0.5);
      CHECK(lobby.Told() == engine::Translate("key_toast_nickname_too_short"));
      CHECK_FALSE(lobby.Net.Client->InRoom());
      lobby.Input("nicknameInputField")->SetValue("Lena");
      lobby.Rooms().QuickPlay(true);
      CHECK(lobby.Until([&] { return lobby.Told() == engine::Translate("lobby_name_stays"); }));  // there is no chat
      CHECK(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
    }
    SUBCASE("goes on to the next room when one refuses him") {
      lobby.Open("Night shift", 3);
      lobby.Open("Drift school", 1);
      // Now two rooms have the same name and different ids. Quick play has to tell them apart by
      // id: if it remembered the refusal by name, it would pass over the second room as well.
      lobby.Town.ServerRoom("Drift school")->Name = "Night shift";
      lobby.Enter();
      CHECK(lobby.Rooms().Rooms().size() == 2);  // of the same name
      lobby.Town.ServerRoom("Night shift")->Bar(lobby.Net.Client->LocalPlayer->UserId, 300);
      lobby.Rooms().QuickPlay(true);
      REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
      CHECK(lobby.Net.Client->CurrentRoom->Id == "Drift school");
    }
    SUBCASE("goes on to the next room when his game lacks the level of the fullest") {
      lobby.Open("Far away", 3, 10, "moon");
      lobby.Open("Night shift", 1);
      lobby.Enter();
      lobby.Rooms().QuickPlay(true);
      // He may be in "Far away" for a moment before the client finds that the level is missing, so
      // being in a room isn't enough; it has to be the right one.
      CHECK(lobby.Until(
          [&] { return lobby.Net.Client->InRoom() && lobby.Net.Client->CurrentRoom->Id == "Night shift"; }));
      CHECK(DataTransfer::CurrentMode() == SceneMode::Multiplayer);
    }
    SUBCASE("opens a room when strangers have filled the list with large rooms in a level that nobody has") {
      for (int i = 0; i < 8; ++i) {
        const std::string name = fmt::format("Far away {}", i);
        lobby.Open(name, 1, 10, "moon");
        // Each room carries 100,000 characters, which makes 800,000 for the eight, so the list
        // itself is heavy. The server's room is changed directly, without its host.
        lobby.Town.ServerRoom(name)->CustomProperties.SetProperty("filling", std::string(100000, 'x'));
      }
      lobby.Enter();
      lobby.Rooms().QuickPlay(true);
      // Waits for the mode and not for a room, since a room on the "moon" could also hold him for
      // a moment. He must be alone in the end: in one of the eight there would be two players.
      REQUIRE(lobby.Until([] { return DataTransfer::CurrentMode() == SceneMode::Multiplayer; }));
      CHECK(lobby.Net.Client->CurrentRoom->Players.size() == 1);
    }
    SUBCASE("opens a room when none takes him, and says why") {
      lobby.Open("Night shift", 3);
      lobby.Enter();
      lobby.Town.ServerRoom("Night shift")->Bar(lobby.Net.Client->LocalPlayer->UserId, 300);
      lobby.Rooms().QuickPlay(true);
      REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
      // The bar of 300 seconds reads as 5 minutes. The toast names the room, because by then the
      // player is in another one.
      CHECK(lobby.Told() == "Night shift: You can come back in 5 min");
      const auto& room = *lobby.Net.Client->CurrentRoom;
      CHECK(room.MaxPlayers == 10);
      // The new room gets a generated id of 32 characters, unlike the rooms of this test, whose id
      // is their name.
      CHECK(room.Id.size() == 32);
      CHECK(room.CustomProperties.GetPropertyOr<std::string>("m") == "town");
    }
  }

  SUBCASE("a room of one's own") {
    LobbyStage lobby;
    lobby.Enter();
    auto& form = *lobby.Panel().CreateRoomPanel;
    auto& steps = *form.Object().GetInChildren<LobbyStepperMaxPlayers>();
    // The values go round in a ring. From the first one, a step up is the single game and another
    // is 2 players; three steps down lead back over the single game and the first value to 9.
    steps.ChangeValue(true);
    CHECK(steps.IsSingleGame());
    steps.ChangeValue(true);
    CHECK(steps.MaxPlayers() == 2);
    steps.ChangeValue(false);
    steps.ChangeValue(false);
    steps.ChangeValue(false);
    CHECK(steps.MaxPlayers() == 9);

    auto* name = lobby.Input("nameRoomInputField");
    name->SetValue("Hi");
    CHECK_FALSE(form.TryCreateNewRoom(true));  // too short a name
    lobby.Wait(0.6);
    lobby.Stage.Click(*name);
    // The caret goes behind "Hi" first, so that the typed text is added to it. Of " there; <all>",
    // the semicolon and the angle brackets are dropped, which leaves "Hi there all".
    lobby.Stage.Press(engine::Key::End);
    lobby.Stage.Type(" there; <all>");  // the field drops characters that aren't allowed
    CHECK(name->Value() == "Hi there all");
    CHECK(form.TryCreateNewRoom(true));
    // The first call has only begun the way into the room, and that is what refuses the second.
    // One room on the server is the proof.
    CHECK_FALSE(form.TryCreateNewRoom(true));  // pressed twice
    REQUIRE(lobby.Until([&] { return lobby.Net.Client->InRoom(); }));
    CHECK(lobby.Net.Client->CurrentRoom->Name == "Hi there all");
    CHECK(lobby.Net.Client->CurrentRoom->MaxPlayers == 9);
    CHECK(lobby.Town.ServerRooms() == 1);
  }

  SUBCASE("a lost connection offers to try again, and a way back") {
    LobbyStage lobby;
    lobby.Open("Night shift", 2);
    lobby.Enter();
    // The refusal is set before the cut, so that no new connection can come about in between.
    lobby.Town.Network.Refuses = true;
    lobby.Town.Network.Cut();
    auto message = [] { return engine::world.FindFirst<Drav::UI::DisconectPanel>(); };
    REQUIRE(lobby.Until(message));
    CHECK(lobby.Panel().LoadingPanel->ActiveSelf());
    CHECK(lobby.Rooms().Rooms().empty());  // none of them may be there any more
    lobby.Wait(0.5);
    lobby.Stage.Look("lobby-disconnected");
    // Return takes the offer to try again. The server still refuses, so the message has to come
    // once more instead of leaving the player with the loading panel.
    lobby.Stage.Press(engine::Key::Return);
    REQUIRE(lobby.Until(message));
    lobby.Wait(0.6);
    SUBCASE("the server returns") {
      lobby.Town.Network.Refuses = false;
      lobby.Stage.Press(engine::Key::Return);
      CHECK(lobby.Until([&] { return !lobby.Panel().LoadingPanel->ActiveSelf(); }));
    }
    SUBCASE("it stays away") {
      // The way back leads to the choice of the mode, and the message goes with the lobby.
      lobby.Stage.Click(*message()->Object().FindChild("buttonBack")->Get<Button>());
      lobby.Wait(1);
      CHECK_FALSE(message());
      CHECK(lobby.Stage.Garage().PanelMode->IsOpen());
    }
  }

  SUBCASE("a player who leaves the lobby while a slow server lets him into a room doesn't enter it") {
    // The client has asked for the room; has asked to enter; is in the room, but doesn't know it yet.
    for (double after : {0.5, 2.5, 3.5}) {
      CAPTURE(after);
      LobbyStage lobby;
      lobby.Enter();
      // The delay begins only after Enter, so that it slows down the way into the room and not the
      // way into the lobby.
      lobby.Town.Network.Delay = 1;
      REQUIRE(lobby.Panel().CreateRoomPanel->TryCreateNewRoom(false));
      lobby.Wait(after);
      // He is still on his way at each of the three moments; otherwise Escape would test something
      // else.
      CHECK(lobby.Panel().LoadingPanel->ActiveSelf());
      lobby.Stage.Press(engine::Key::Escape);
      // Long enough for the late answers to arrive. They must neither start the level nor be shown
      // as a lost connection, since he left by his own will.
      lobby.Wait(5);
      CHECK(DataTransfer::CurrentMode() != SceneMode::Multiplayer);
      CHECK_FALSE(engine::world.FindFirst<Drav::UI::DisconectPanel>());

      lobby.Town.Network.Delay = 0;
      // What he gave up must not block the next attempt: the lobby loads again, and a new room
      // takes him in.
      lobby.Stage.Garage().Click(UI::ButtonKey::Multiplayer);
      REQUIRE(lobby.Until([&] { return !lobby.Panel().LoadingPanel->ActiveSelf(); }));
      REQUIRE(lobby.Panel().CreateRoomPanel->TryCreateNewRoom(false));
      CHECK(lobby.Until([] { return DataTransfer::CurrentMode() == SceneMode::Multiplayer; }));
    }
  }

  SUBCASE("the way to a friend ends with an answer, also when it fails or is given up") {
    // Gathers the answers in one string, so that the test sees their order and notices one that is
    // missing or comes twice.
    struct : Chat::ChatJoinUserHelper::IJoinUserCallback {
      std::string Heard;
      void OnJoinError(int, const std::string& message) override { Heard += message + " "; }
      void OnJoinSuccess() override { Heard += "joined"; }
    } callback;
    LobbyStage lobby;
    lobby.Open("Night shift", 1);
    auto& helper = engine::world.Create("helper").Add<Chat::ChatJoinUserHelper>();
    helper.SetJoinUserCallback(&callback);
    lobby.Enter();
    TesselChat::User user;
    user.UserLocation = TesselChat::UserLocation{"town", "closed", "Closed"};
    helper.JoinToUser(user).Detach();
    REQUIRE(lobby.Until([&] { return callback.Heard == "room_not_found "; }));
    lobby.Open("Drift school", 1);
    CHECK(lobby.Until([&] { return lobby.FindRow("Drift school"); }));  // the list goes on
    user.UserLocation = TesselChat::UserLocation{"town", "Night shift", "Night shift"};
    lobby.Town.Network.Delay = 1;
    // The delay keeps both attempts under way long enough to be broken off: the first by the
    // player himself, the second by the network. Each has to end with its own answer.
    for (bool givesUp : {true, false}) {
      helper.JoinToUser(user).Detach();
      REQUIRE(lobby.Until([&] { return engine::world.FindFirst<LobbyController>()->IsEntering(); }));
      if (givesUp)
        helper.GiveUp();
      else
        lobby.Town.Network.Cut();
      lobby.Wait(3);
    }
    lobby.Town.Network.Delay = 0;
    helper.JoinToUser(user).Detach();
    REQUIRE(lobby.Until([&] { return engine::world.FindFirst<LobbyController>()->IsEntering(); }));
    CHECK(lobby.Panel().CreateRoomPanel->TryCreateNewRoom(false));  // ignored, because he is entering a room already
    lobby.Until([&] { return callback.Heard.ends_with("joined"); });
    // One word for each attempt: the closed room, the one given up, the one cut off, and the last,
    // which succeeds.
    CHECK(callback.Heard == "room_not_found given_up failed_to_join joined");
  }
}

// Here the player goes beyond the lobby: levels and the garage are really loaded, one after the
// other, and the host's client serves as the witness of what others see.
TEST_CASE("in a room") {
  LobbyStage lobby;
  services.IsNetworkConnected = [&] { return lobby.Net.IsConnected(); };
  std::string told;
  // The texts are added up, so an equality check also fails when a second message follows the
  // first. Told of the stage is another channel: it reads the toast on the screen.
  services.ShowToast = [&](std::string text, float) { told += text; };
  ContentManager::StartInitialization = [] { return engine::content.Prepare("none"); };
  ContentManager::Intialize().Detach();
  for (const char* label : {"Tuning", "BackgroundLoading"}) ContentManager::LoadDependecies(label).Detach();
  lobby.Open("Night shift", 1);
  lobby.Enter();
  Networker& host = lobby.Town.Players.front()->Net;
  // Both conditions are needed, because a scene can be the active one while the loader is still at
  // work. The time is long, since whole scenes are loaded.
  auto arrivesIn = [&](const char* scene) {
    return lobby.Until([&] { return engine::content.ActiveScene() == scene && !Loader::Instance().IsLoading(); }, 600);
  };
  // The change needs a moment to travel to the host. The last in his list is the one who came
  // last, so this reads the player himself only while nobody has joined after him.
  auto hostSees = [&](const char* key) {
    lobby.Wait(0.3);
    return host.Client->CurrentRoom->Players.back()->CustomProperties.GetPropertyOr<bool>(key);
  };

  SUBCASE("a car that can't be loaded leads back to the garage, and out of the room") {
    engine::LogCapture failures;
    DataTransfer::SetSelectedVehicleId("no such car");
    lobby.Rooms().QuickPlay(false);
    REQUIRE(lobby.Until([&] { return !told.empty(); }, 600));
    CHECK(told == engine::Translate("key_content_loading_error"));
    REQUIRE(arrivesIn("scenes/garage"));
    // The host is alone again, so the player has left the room and not only the level.
    CHECK(host.Client->CurrentRoom->Players.size() == 1);
  }

  SUBCASE("a player who loses the connection while his level loads is told once, and isn't asked to try again") {
    lobby.Rooms().QuickPlay(false);
    // The cut has to come while the loader works; in the lobby itself, a lost connection would
    // bring the offer to try again.
    REQUIRE(lobby.Until([] { return Loader::Instance().IsLoading(); }));
    lobby.Town.Network.Cut();
    REQUIRE(lobby.Until([&] { return !told.empty(); }, 600));
    REQUIRE(arrivesIn("scenes/garage"));
    CHECK_FALSE(engine::world.FindFirst<Drav::UI::DisconectPanel>());
  }

  SUBCASE("a player who loses the connection on the way out of the workshop starts anew") {
    lobby.Rooms().QuickPlay(false);
    REQUIRE(arrivesIn("scenes/town"));
    // This is the way from the town into the workshop, which keeps him in the room. Back then
    // starts to load the town again, and the cut falls into that.
    EntryPoint::Get<LevelManager>()->LeaveLevel(false, true);
    REQUIRE(arrivesIn("scenes/garage"));
    EntryPoint::Get<UI::UiGarageController>()->Click(UI::ButtonKey::Back);
    REQUIRE(lobby.Until([] { return Loader::Instance().IsLoading(); }));
    lobby.Town.Network.Cut();
    // Makes the popups of a first session due again. The key is stored as true and also reads as
    // true by default, so only popups that really come can turn it to false.
    Popups::PopupManager::ForgetSession();
    GameData::Current().SetBool(Popups::PopupManager::SAVE_KEY_FIRST_SESSION, true);
    REQUIRE(lobby.Until([&] { return !told.empty(); }, 600));
    REQUIRE(arrivesIn("scenes/garage"));
    // Both marks speak of a way back into the town. With the connection gone, they have to go too,
    // or the new garage would still act as a stop on that way.
    CHECK_FALSE(UI::UiGarageController::IsRoomInBackground());
    CHECK_FALSE(DataTransfer::ReturnsByDoor());
    auto popupsCome = [] { return !GameData::Current().GetBool(Popups::PopupManager::SAVE_KEY_FIRST_SESSION, true); };
    CHECK(lobby.Until(popupsCome));
  }

  SUBCASE("a garage that ends while he enters a room leaves no message") {
    lobby.Town.Network.Delay = 1;
    lobby.Rooms().QuickPlay(false);
    REQUIRE(lobby.Until([] { return engine::world.FindFirst<LobbyController>()->IsEntering(); }));
    // The garage is replaced while the answers are still on their way, held up by the delay. The
    // three seconds let them arrive in a garage that didn't ask for them.
    lobby.Stage.Enter();
    lobby.Wait(3);
    CHECK_FALSE(engine::world.FindFirst<Drav::UI::DisconectPanel>());
  }

  SUBCASE("a player who follows a friend to a level that this game doesn't have stays where he is") {
    LevelData& level = *EntryPoint::Get<Mode::ModeManager>()->GetModeConfig(SceneMode::Single)->Levels.at(0);
    Loader::LoadScene(level, "", SceneMode::Single, false, true);
    REQUIRE(arrivesIn("scenes/town"));
    lobby.Open("Far away", 1, 10, "moon");
    engine::Ref chat = engine::content.New("chat/level")->Get<Chat::ChatSceneController>();
    lobby.Wait(1);
    // The reference is taken before the attempt. It would turn empty if the town were loaded
    // again, so using it at the end also shows that he has stayed in the same level.
    engine::Ref town = EntryPoint::Get<LevelManager>();
    TesselChat::User user;
    user.UserLocation = TesselChat::UserLocation{"moon", "Far away", "Far away"};
    chat->JoinToUser(user);
    // The car doesn't obey while he is on his way to the friend, so control has to come back when
    // the attempt fails.
    CHECK_FALSE(town->IsCanControlVehicle());
    REQUIRE(lobby.Until([&] { return lobby.Told() == engine::Translate("key_content_loading_error"); }));
    lobby.Wait(1);
    CHECK_FALSE(chat->Object().FindChild("joinUserIndicator")->Active());
    CHECK(town->IsCanControlVehicle());
  }

  SUBCASE("a player whom the host removes while his level loads is told only that") {
    services.ShowInformation = [&](std::string text, std::string, std::function<void()>) { told += text; };
    // The ban after a removal lasts one second, so that the second round can enter the same room
    // again.
    lobby.Town.Server->KickSeconds = 1;
    // The host removes him while the garage is still there, and after it has gone.
    for (const char* scene : {"scenes/garage", "scenes/town"}) {
      CAPTURE(scene);
      lobby.Rooms().QuickPlay(false);
      // The loader runs in both rounds. What differs is the scene that is active at that moment:
      // still the garage, or already the town.
      REQUIRE(lobby.Until([&] { return Loader::Instance().IsLoading() && engine::content.ActiveScene() == scene; }));
      auto& room = *lobby.Town.ServerRoom("Night shift");
      lobby.Town.Server->RoomController.Kick(room, room.HostUserId(), lobby.Net.Client->LocalPlayer->UserId);
      REQUIRE(lobby.Until([&] { return !told.empty(); }, 600));
      REQUIRE(arrivesIn("scenes/garage"));
      lobby.Wait(5);
      // Five seconds more would have shown a second message, for example about the lost
      // connection. The exchange also empties the text for the next round.
      CHECK(std::exchange(told, "") == engine::Translate("key_you_have_been_kicked"));
    }
  }

  SUBCASE("a player whom the host removes while he is in the tuning shop is told there, and goes to the garage") {
    services.ShowInformation = [&](std::string text, std::string, std::function<void()>) { told += text; };
    lobby.Town.Server->KickSeconds = 1;
    for (bool isThere : {false, true}) {  // false: the shop is still loading
      CAPTURE(isThere);
      lobby.Rooms().QuickPlay(false);
      REQUIRE(arrivesIn("scenes/town"));
      EntryPoint::Get<LevelManager>()->LeaveLevel(false, true);
      REQUIRE(lobby.Until([] { return Loader::Instance().IsLoading(); }));
      // Without this wait the removal comes while the shop is loading; with it, the shop is open
      // already.
      if (isThere) REQUIRE(arrivesIn("scenes/garage"));
      auto& room = *lobby.Town.ServerRoom("Night shift");
      lobby.Town.Server->RoomController.Kick(room, room.HostUserId(), lobby.Net.Client->LocalPlayer->UserId);
      REQUIRE(arrivesIn("scenes/garage"));
      lobby.Wait(5);
      CHECK(std::exchange(told, "") == engine::Translate("key_you_have_been_kicked"));
      auto& garage = *EntryPoint::Get<UI::UiGarageController>();
      // In the open shop he stays where he is, but its way out now names the garage instead of the
      // town, and leads there. If he was removed during the loading, he finds himself at the main
      // panel at once.
      if (isThere) {
        const auto& back = garage.PanelTuning->Get<TuningPanel>()->BackButton;
        CHECK(back->Label()->Shown().ends_with(engine::Translate("key_garage")));
        back->Press();
      }
      CHECK(garage.OpenedOnlyMainPanel());
    }
  }

  SUBCASE("a player who goes from the tuning shop to a friend whose level this game doesn't have is in his garage") {
    lobby.Rooms().QuickPlay(false);
    REQUIRE(arrivesIn("scenes/town"));
    EntryPoint::Get<LevelManager>()->LeaveLevel(false, true);
    REQUIRE(arrivesIn("scenes/garage"));
    lobby.Open("Far away", 1, 10, "moon");
    auto& helper = engine::world.Create("helper").Add<Chat::ChatJoinUserHelper>();
    lobby.Wait(1);
    CHECK(UI::UiGarageController::IsRoomInBackground());
    TesselChat::User user;
    user.UserLocation = TesselChat::UserLocation{"moon", "Far away", "Far away"};
    helper.JoinToUser(user).Detach();
    REQUIRE(lobby.Until([&] { return lobby.Told() == engine::Translate("key_content_loading_error"); }));
    // He has left his own room for one that he can't play in, so no room is left behind the
    // garage, and the label of the button has to follow.
    CHECK_FALSE(UI::UiGarageController::IsRoomInBackground());
    const auto& back = EntryPoint::Get<UI::UiGarageController>()->PanelTuning->Get<TuningPanel>()->BackButton;
    CHECK(back->Label()->Shown().ends_with(engine::Translate("key_garage")));
  }

  SUBCASE("alone, too, the tuning shop's way out leads back to its door in the town, each time") {
    LevelData& level = *EntryPoint::Get<Mode::ModeManager>()->GetModeConfig(SceneMode::Single)->Levels.at(0);
    Loader::LoadScene(level, "", SceneMode::Single, false, true);
    DataTransfer::SetSelectedLevelData(&level);
    // The place named "garage" is the door of the shop in the town. Less than 20 units from it
    // counts as being there.
    auto isAtDoor = [] {
      const engine::Ref car = EntryPoint::Get<LevelManager>()->SelectedVehicle;
      return Distance(car->Object().Position(), Gameplay::LevelPlaces::Find("garage")->Position()) < 20;
    };
    for (int i = 0; i < 2; ++i) {
      REQUIRE(arrivesIn("scenes/town"));
      // The first arrival is an ordinary start, away from the door. The second comes out of the
      // shop, and so does the third, which is checked after the loop.
      CHECK(isAtDoor() == (i > 0));
      EntryPoint::Get<LevelManager>()->LeaveLevel(false, true);
      REQUIRE(arrivesIn("scenes/garage"));
      lobby.Wait(1);
      const engine::Ref shop = engine::world.FindFirst<TuningPanel>();
      REQUIRE(shop->IsOpen());
      shop->BackButton->Press();
    }
    REQUIRE(arrivesIn("scenes/town"));
    CHECK(isAtDoor());
  }

  SUBCASE("a player who can't join a friend stays in his room, also in the workshop") {
    lobby.Rooms().QuickPlay(false);
    lobby.Open("Drift school", 1);
    lobby.Open("Full", 2, 2);
    // The town comes first; leaving it at the end of the round leads to the workshop, where the
    // same is tried again.
    for (const char* scene : {"scenes/town", "scenes/garage"}) {
      REQUIRE(arrivesIn(scene));
      auto& helper = engine::world.Create("helper").Add<Chat::ChatJoinUserHelper>();
      lobby.Wait(1);
      TesselChat::User user;
      user.UserLocation = TesselChat::UserLocation{"town", "Full", "Full"};
      auto joining = helper.JoinToUser(user);
      CHECK(lobby.Until([&] { return joining.Done(); }, 2));
      CHECK(lobby.Net.Client->CurrentRoom->Id == "Night shift");
      // The host and the player: the failed attempt has cost him neither his room nor his seat in
      // the eyes of the others.
      CHECK(host.Client->CurrentRoom->Players.size() == 2);

      // The player changes his mind, but the server has already let him in.
      lobby.Town.Network.Delay = 1;
      user.UserLocation = TesselChat::UserLocation{"town", "Drift school", "Drift school"};
      helper.JoinToUser(user).Detach();
      // With a delay of one second, this is late enough for the server to have seated him, as the
      // next check shows, and too early for the move to be finished.
      lobby.Wait(1.5);
      CHECK(lobby.Town.ServerRoom("Drift school")->Players.size() == 2);
      // Giving up has to undo the move: he goes back to "Night shift", and "Drift school" has only
      // its host again. The task ends when that is done.
      auto givingUp = helper.GiveUp();
      REQUIRE(lobby.Until([&] { return givingUp.Done(); }));
      lobby.Town.Network.Delay = 0;
      REQUIRE(arrivesIn(scene));
      CHECK(lobby.Net.Client->CurrentRoom->Id == "Night shift");
      CHECK(host.Client->CurrentRoom->Players.size() == 2);
      CHECK(lobby.Town.ServerRoom("Drift school")->Players.size() == 1);
      // Only the town has a level to leave; in the workshop there is none, and the loop ends
      // there.
      if (auto* level = EntryPoint::Get<LevelManager>()) level->LeaveLevel(false, true);
    }
    CHECK(UI::UiGarageController::IsRoomInBackground());
    // The last player that was added is the guest in "Full". When he leaves, one of its two seats
    // is free.
    REQUIRE(lobby.Town.Result(lobby.Town.Players.back()->Net.LeaveRoomAsync()));
    TesselChat::User user;
    user.UserLocation = TesselChat::UserLocation{"town", "Full", "Full"};
    engine::world.FindFirst<Chat::ChatJoinUserHelper>()->JoinToUser(user).Detach();
    REQUIRE(arrivesIn("scenes/town"));
    CHECK(lobby.Net.Client->CurrentRoom->Id == "Full");

    // Another player takes his seat meanwhile.
    lobby.Town.Network.Delay = 1;
    user.UserLocation = TesselChat::UserLocation{"town", "Drift school", "Drift school"};
    auto& helper = engine::world.Create("helper").Add<Chat::ChatJoinUserHelper>();
    lobby.Wait(0.1);
    helper.JoinToUser(user).Detach();
    helper.GiveUp().Detach();
    // The host of "Full" still sits there, so with one seat the room is full as soon as the player
    // has left it. He can't return, and the friend's room becomes the place where he stays.
    lobby.Town.ServerRoom("Full")->MaxPlayers = 1;
    REQUIRE(lobby.Until([] { return Loader::Instance().IsLoading(); }));
    CHECK(lobby.Told() == engine::Translate("chat_not_back"));
    lobby.Town.Network.Delay = 0;
    REQUIRE(arrivesIn("scenes/town"));
    CHECK(lobby.Net.Client->CurrentRoom->Id == "Drift school");
  }

  SUBCASE("the car is passive while its driver is busy elsewhere, and goes with him into the workshop") {
    lobby.Rooms().QuickPlay(false);
    REQUIRE(arrivesIn("scenes/town"));
    lobby.Wait(6);
    CHECK_FALSE(hostSees("vpm"));
    using Gameplay::LowriderGame::LowriderEvents;
    AdsManager* ads = AdsManager::Instance();
    REQUIRE(ads);
    // Each pair is the beginning and the end of something that takes the driver's attention: the
    // lowrider game, and a rewarded advert.
    for (auto [begin, end] : {std::pair(&LowriderEvents::OnStartGame, &LowriderEvents::OnCompleteGame),
                              {&ads->Rewarded.OnOpen, &ads->Rewarded.OnClose}}) {
      (*begin)();
      CHECK(hostSees("vpm"));
      (*end)();
      // The property isn't withdrawn at the very end of the event, so the host gets a few seconds
      // to see the change.
      lobby.Wait(4);
      CHECK_FALSE(hostSees("vpm"));
    }

    // On a fast screen, the queue stops before the next regular message would be sent.
    auto hostHasHisCar = [&] { return !host.RoomController.RoomObjectViews().empty(); };
    REQUIRE(hostHasHisCar());
    // One round sends what was waiting, so the removal of the car meets a queue that has just been
    // served. The frame of a millisecond then stops the queue almost at once, and the removal must
    // have gone out all the same, or the host would keep a car without a driver.
    lobby.Wait(0);
    EntryPoint::Get<LevelManager>()->LeaveLevel(false, true);
    engine::world.Frame(0.001);
    REQUIRE_FALSE(lobby.Net.Client->IsQueueRunning);
    lobby.Wait(0.1);
    CHECK_FALSE(hostHasHisCar());
    REQUIRE(arrivesIn("scenes/garage"));
    CHECK_FALSE(host.Client->CurrentRoom->Players.back()->CustomProperties.ContainsProperty("vi"));
    // He has taken the car away, but he is still in the room.
    CHECK(host.Client->CurrentRoom->Players.size() == 2);

    EntryPoint::Get<UI::UiGarageController>()->Click(UI::ButtonKey::Back);
    REQUIRE(arrivesIn("scenes/town"));
    CHECK(hostHasHisCar());
    // The whole trip to the workshop and back has passed without a message.
    CHECK(told == "");
  }
}

}  // namespace Drav::Garage::Lobby
