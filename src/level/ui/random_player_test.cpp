// A player who presses whatever is shown, drives anywhere and leaves in the middle of things, in a room whose others
// come, ram, change their cars and go. What she does follows from a seed, so that a fault can be seen again.
#include <cstdlib>

#include "app/content_manager.h"
#include "app/loader.h"
#include "app/services.h"
#include "app/session.h"
#include "engine/core/hook.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/platform/files.h"
#include "engine/ui/events.h"
#include "engine/ui/widgets.h"
#include "foundation/game_settings.h"
#include "garage/lobby/lobby_controller.h"
#include "garage/lobby/lobby_room_manager.h"
#include "level/interaction.h"
#include "level/room/networker_host.h"
#include "level/ui/testing.h"
#include "net/rooms/play/playground.h"
#include "records/content_addresses.h"
#include "testing/folder.h"
#include "vehicle/fuel.h"
#include "vehicle/net/multiplayer_vehicle_view.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Drav::Gameplay::random_player_test {
namespace {

using engine::Key;
using engine::Vec2;
using engine::Vec3;
using Multiplayer::Player;
using Multiplayer::Bootstrap::Networker;
using Multiplayer::Common::SourcePathType;
using namespace ::Multiplayer::Gameplay;
using VehicleManagment::LevelManager;
using VehicleManagment::Vehicle;

// Two cars to spawn. Appear takes either; the later change of car in Company::Act takes the
// second.
const std::string Ids[] = {"8b08ad0bffb5493585a3e019ce2f62a7", "48e554a3e4b24e48acabf049e3dbd334"};

void Wreck(Vehicle& car) {
  // The hits land on one spot of the body whichever way the car faces, because ToWorld turns the
  // local point {0, 0.6, 1.9} into a world position.
  for (int i = 0; i < 10; ++i)
    car.DamageController->DoSetDamage({car.Object().ToWorld({0, 0.6f, 1.9f}), {0, 0, -50}, {0, 0, -1}, 1, 1, {}})
        .Detach();
}

struct RandomPlayer {
  engine::Random Dice;
  // Called after each frame. It is empty at first, as frames pass before the Company exists; later
  // it pumps the network.
  std::function<void()> Between = [] {};  // the frames

  void Frames(float seconds) {
    constexpr float step = 0.04f;
    // Time goes in whole steps of 0.04, rounded up: 0.05 seconds make two frames, 0.5 make
    // thirteen. Input is handled before the world's frame, which therefore already sees what a
    // press has done.
    for (float passed = 0; passed < seconds; passed += step) {
      engine::input.BeginFrame(step);
      engine::ui::events.Handle(engine::input);
      engine::world.Frame(step);
      Between();
    }
  }
  void Hold(Key key, float seconds = 0.05f) {
    engine::input.Feed({.What = engine::InputEvent::Kind::KeyDown, .Key = key});
    Frames(seconds);
    engine::input.Feed({.What = engine::InputEvent::Kind::KeyUp, .Key = key});
    // Lets the release be handled before the next act feeds more input.
    Frames(0.05f);
  }
  void Click() {
    using Kind = engine::InputEvent::Kind;
    std::vector<engine::ui::Button*> shown = engine::world.FindAll<engine::ui::Button>();
    // Leaves the buttons that run and accept presses; with none of them the act ends without a
    // frame.
    std::erase_if(shown, [](auto* button) { return !button->Running() || !button->IsInteractable(); });
    if (shown.empty()) return;
    auto corners = Dice.Pick(shown)->Get<engine::ui::RectTransform>()->ScreenCorners();
    const Vec2 middle = (corners[0] + corners[2]) * 0.5f;
    engine::input.Feed({.What = Kind::Move, .Position = middle});
    engine::input.Feed({.What = Kind::ButtonDown, .Position = middle});
    Frames(0.05f);
    engine::input.Feed({.What = Kind::ButtonUp, .Position = middle});
    // Two frames or thirteen: half of the time the next act comes while whatever the click began
    // may still be under way.
    Frames(Dice.Chance(0.5f) ? 0.05f : 0.5f);
  }
  void Act() {
    // Escape stands here twice, which gives it 2 chances in 19 where the other keys have 1.
    static constexpr Key keys[] = {Key::Escape, Key::Escape, Key::M, Key::J, Key::Return, Key::Tab, Key::E,
                                   Key::H,      Key::L,      Key::T, Key::R, Key::B,      Key::N,   Key::P,
                                   Key::Space,  Key::Y,      Key::V, Key::C, Key::X};
    // Range leaves out its upper end, so this is 0 to 19: nine in twenty acts are clicks, four are
    // keys, one drives, one waits, three move the car, one sets its fuel and one wrecks it.
    const int what = Dice.Range(0, 20);
    if (what < 9) return Click();
    if (what < 13) return Hold(keys[Dice.Range(0, int(std::size(keys)))]);
    if (what == 13) return Hold(Key::W, Dice.Range(0.3f, 2.f));
    if (what == 14) return Frames(Dice.Range(0.5f, 4.f));
    auto* level = EntryPoint::Get<LevelManager>();
    auto* car = level ? level->SelectedVehicle.get() : nullptr;
    if (!car || !car->CarController) return;
    if (what < 18) {
      auto places = engine::world.FindAll<Kelto::InteractionSystem::InteractionTrigger>();
      if (places.empty()) return;
      level->VehicleMoveTo(Dice.Pick(places)->Object().Position() + Vec3{0, 0.5f, 0}, {});
    } else if (what == 18) {
      if (car->EngineFuel) car->EngineFuel->SetFuel(Dice.Chance(0.5f) ? 0.f : 50.f);
    } else {
      Wreck(*car);
    }
    Frames(0.5f);
  }
};

struct Company : Multiplayer::Playground {  // the others
  // The same dice as the player's, so both draw from one sequence: one more draw on either side
  // changes what follows for a seed.
  engine::Random& Dice;
  explicit Company(engine::Random& dice) : Dice(dice) {
    engine::world.Create("host").Add<Multiplayer::Bootstrap::NetworkerHost>();
    // Her own networker is led to the server in this process. The function holds this, which is
    // why the destructor takes it away again.
    Networker::Instance().OpenTransport = [this] { return Connect(&Network); };
    for (const char* name : {"ben", "carl", "dora"}) Add(name);
  }
  ~Company() { Networker::Instance().OpenTransport = {}; }
  static engine::Task<std::unique_ptr<engine::ClientTransport>> Connect(engine::LoopbackNetwork* network) {
    co_return network->Connect();
  }
  void Pump() {
    // What the server sends can reach the players in the same call; what they send waits for the
    // server's next Receive.
    Server->Receive();
    Server->Update();
    Server->Send();
    for (auto& player : Players) {
      player->Net.Receive();
      player->Net.Dispatch();
      player->Net.Send();
    }
  }
  std::string AnyRoom() const {
    for (auto& lobby : Server->LobbyController.Lobbies())
      for (auto& room : lobby->Rooms) return room->Id;
    return "";
  }
  engine::Task<void> BringHerIn() {
    // Looked up afresh at each use, since the controller may be gone after the wait.
    auto lobby = [] { return engine::world.FindFirst<Garage::Lobby::LobbyController>(); };
    if (!lobby() || !co_await lobby()->ConnectAndJoinLobbyIfNeed() || !lobby() || lobby()->IsEntering()) co_return;
    if (std::string id = AnyRoom(); !id.empty())
      lobby()->JoinRoomAsync({id}).Detach();
    else
      lobby()->CreateAndJoinNewRoomAsync("her room", 10, Garage::Lobby::LobbyRoomManager::FirstLevelId()).Detach();
  }
  MultiplayerVehicleView* ViewOf(Player& player) {
    // The clients share one world, so a player's view can exist here in several copies. IsMine
    // alone would also accept the views that other players own on their networks; comparing the
    // networker picks out this player's.
    for (auto* view : engine::world.FindAll<MultiplayerVehicleView>(true))
      if (view->RoomView && view->IsMine() && view->RoomView->RoomController() &&
          &view->RoomView->RoomController()->GetNetworker() == &player.Net)
        return view;
    return nullptr;
  }
  // A step is taken only if it is still needed, so a player who merely left the room doesn't
  // connect again. The id is a copy because the coroutine can outlive the caller's string.
  engine::Task<void> Come(Player& player, std::string id) {
    if (!player.Net.IsConnected()) {
      const auto answer = co_await player.Net.ConnectClientWitthOptionsAsync(player.Options());
      if (!answer.IsOk) co_return;
    }
    if (!player.Net.Client->InLobby())
      co_await player.Net.LobbyJoinOrCreateAsync(std::string(Multiplayer::Keys::DEFAULT_LOBBY_NAME));
    // Client is tested again, as the connection may have ended during the wait.
    if (player.Net.Client && player.Net.Client->InLobby()) co_await player.Net.JoinRoomAsync(id);
  }
  engine::Task<void> Appear(Player& player, Vec3 place) {
    std::string name(Keys::RESOURCES_NAME_VEHICLE_VIEW);
    auto made = co_await player.Net.InstantiateRoomObjectAsync({name, name, SourcePathType::Resources}, {}, {});
    if (!made.RoomObjectView) co_return;
    if (auto* view = made.RoomObjectView->Get<MultiplayerVehicleView>())
      view->SpawnVehicle(Ids[Dice.Chance(0.5f)], place, {}, RPCTarget::All);
  }
  void Act() {
    Player& player = *Players[size_t(Dice.Range(0, int(Players.size())))];
    if (!player.InRoom()) {
      if (std::string id = AnyRoom(); !id.empty()) Come(player, id).Detach();
      return;
    }
    auto* level = EntryPoint::Get<LevelManager>();
    auto* her = level ? level->SelectedVehicle.get() : nullptr;
    // Up to 3 to the side and 0.3 to 4 up, so a car may land in or on hers; while she has no car,
    // it is near the origin.
    const Vec3 near = (her ? her->Object().Position() : Vec3{}) +
                      Vec3{Dice.Range(-3.f, 3.f), Dice.Range(0.3f, 4.f), Dice.Range(-3.f, 3.f)};
    MultiplayerVehicleView* view = ViewOf(player);
    if (!view) return Appear(player, near).Detach();
    const int what = Dice.Range(0, 12);
    if (what == 0) return player.Net.Disconect(Multiplayer::DisconnectCause::UnknownClientError);
    if (what == 1) return player.Net.AbandonRoom();
    if (what == 2) return view->DestroyView();
    if (what == 3) return view->SpawnVehicle(Ids[1], near, {}, RPCTarget::All);
    Vehicle* car = view->Vehicle.get();
    if (!car) return;
    if (what < 7) return car->ResetVehicleTo(near, {});
    if (what < 9 && her) car->CarController->RB->SetVelocity(Normalized(her->Object().Position() - near) * 20);
    if (what == 9) car->Lights->HeadOn(false), car->CarController->PlayBeep(false);
    if (what == 10) car->DamageController->RestoreCar(false, true, true, true, {});
    if (what == 11) Wreck(*car);
  }
};

}  // namespace

static void PlayInRoom(int seed) {
  constexpr double minute = 60;
  CAPTURE(seed);
  const engine::LogCapture quiet;
  // Declared before the company, which borrows her dice, so that she is destroyed after it.
  RandomPlayer she{engine::Random(uint32_t(seed))};
  Town town;
  Session::GameplayStart();
  PlayerData::Money().Set(1000000);
  const engine::Replaced isConnected(services.IsNetworkConnected, [] { return Networker::Instance().IsConnected(); });
  const engine::Replaced start(ContentManager::StartInitialization, [] { return engine::content.Prepare("none"); });
  const engine::Replaced load(ContentManager::StartDownload,
                              [](const std::string&) { return engine::content.Prepare("none"); });
  ContentManager::Intialize().Detach();
  she.Frames(0.2f);
  for (const char* label : {GameConstants::RESOURCES_LABEL_BACKGROUND_LOADING, GameConstants::RESOURCES_LABEL_TUNING})
    ContentManager::LoadDependecies(label).Detach();
  she.Frames(0.2f);
  Company company(she.Dice);
  she.Between = [&] { company.Pump(); };
  auto isInRoom = [] { return Networker::Instance().Client && Networker::Instance().Client->InRoom(); };
  // Counts the rounds that she spends in a room, so that a run that never gets her into one fails
  // at the end.
  int inRoom = 0;
  for (double end = engine::loop.Time.Real + minute; engine::loop.Time.Real < end;) {
    inRoom += isInRoom();
    // In about one round in five outside a room she tries to enter one, and gets three seconds of
    // frames for it.
    if (!isInRoom() && she.Dice.Chance(0.2f)) {
      company.BringHerIn().Detach();
      she.Frames(3);
    }
    if (isInRoom() && she.Dice.Chance(0.02f))
      if (auto* level = EntryPoint::Get<LevelManager>()) level->LeaveLevel(false, she.Dice.Chance(0.5f));
    if (she.Dice.Chance(0.6f)) company.Act();
    she.Act();
  }
  CHECK(inRoom > 0);
  // She leaves while the company still pumps, and the last second of frames lets the farewell be
  // handled before anything here is destroyed.
  Networker::Instance().Disconect(Multiplayer::DisconnectCause::None);
  she.Frames(1);
}

// A failed Expect stops the program here. Under ./test asan, so does the use of memory that was freed.
TEST_CASE("a player who presses anything, in a room where others do as they like, can go on playing") {
  const TestFolder folder;  // she may save online
  const std::string usual = engine::DataFolder();
  engine::SetDataFolder(folder.Path);
  // Three seeds as a rule, a hundred if the variable is set, each lasting at least a minute of
  // Time.Real.
  for (int seed = 1; seed <= (std::getenv("KERBSIDE_TEST_LONG") ? 100 : 3); ++seed) PlayInRoom(seed);
  engine::SetDataFolder(usual);
}

}  // namespace Drav::Gameplay::random_player_test
