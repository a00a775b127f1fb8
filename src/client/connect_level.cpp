// Connects the hooks through which menus, cars and maps call the level around them.
#include "app/services.h"
#include "client/connect.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "driver/camera_controller.h"
#include "driver/car_controller_input.h"
#include "economy/universal_reward.h"
#include "foundation/debug/debug_tools.h"
#include "foundation/game_settings.h"
#include "level/clear_road.h"
#include "level/events/delivery_event.h"
#include "level/events/event_manager.h"
#include "level/level_manager.h"
#include "level/lowrider/vehicle_lowrider.h"
#include "level/map/agents.h"
#include "level/quests/map_quests.h"
#include "level/quests/quest_hud.h"
#include "level/ui/ui_controller_input.h"
#include "level/ui/ui_manager.h"
#include "vehicle/fps_dual_camera.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/net/multiplayer_vehicle_view.h"
#include "vehicle/net/switch_sync.h"

namespace Drav {

namespace Timed = Multiplayer::Client::GameEvents;

static void ShowLevelFacts(engine::DebugGui& gui) {
  auto* level = EntryPoint::Get<LevelManager>();
  if (!level) return;
  gui.Label("CurrentMode: {}", engine::EnumText(level->CurrentMode));
  gui.Label("IsFirstLaunch: {}", level->IsFirstLaunch);
  gui.Label("IsFirstLaunchInGameplay: {}", PlayerData::IsFirstLaunchInGameplay(level->CurrentMode));
  gui.Label("IsCanControlVehicle: {}", level->IsCanControlVehicle());
  gui.Label("IsKeyboardInputUnBlockUI: {}", level->IsKeyboardInputUnBlockUI());
}

static Timed::EventManager* RoomEvents() { return engine::world.FindFirst<Timed::EventManager>(); }

static bool CarriesCargo(const std::string& userId) {
  auto* delivery = RoomEvents() ? dynamic_cast<Timed::DeliveryEvent*>(RoomEvents()->CurrentEvent) : nullptr;
  return delivery && delivery->IsPlayerWithCargo(userId);
}

void FillLevelHooks() {
  using engine::SceneObject;
  using Gameplay::Minimap::MultiplayerVehicleMapObject;

  GameplayDebugWindow::ShowLevelFacts = ShowLevelFacts;
  services.CameraSensitivity = [](bool vertical) {
    auto* level = EntryPoint::Get<LevelManager>();
    return level ? level->CameraSensitivity(vertical) : nullptr;
  };
  services.LeaveLevel = [] {
    if (auto* hud = EntryPoint::Get<Gameplay::UI::UiManager>()) hud->Click(Gameplay::UI::ButtonKey::Garage);
  };

  MultiplayerVehicleMapObject::CarriesCargo = CarriesCargo;
  Kelto::QuestSystem::QuestHUDInfo::IsNeedReplaceQuest = [] {
    return RoomEvents() && RoomEvents()->IsNeedReplaceQuest();
  };

  UniversalReward::IsDriving = &Gameplay::ClearRoad::IsDriving;
  LevelManager::LostByLeaving = [](Leaving what) {
    std::string lost;
    auto add = [&](const char* term) { lost += (lost.empty() ? "" : " ") + engine::Translate(term); };
    if (what == Leaving::Room && RoomEvents() && RoomEvents()->IsPlaying())
      add("level_event_lost");
    else if (RoomEvents() && CarriesCargo(RoomEvents()->UserId()))
      add("level_cargo_lost");
    auto* jobs = engine::world.FindFirst<Kelto::QuestSystem::MapQuestController>();
    if (what != Leaving::Place && jobs && jobs->CurrentStartedQuest()) add("level_job_lost");
    return lost;
  };
  LevelManager::AddMapObject = [](SceneObject& level) { return &level.Add<Gameplay::Minimap::VehicleMapObject>(); };
  ::Multiplayer::Gameplay::MultiplayerVehicleView::AddMapObject = [](SceneObject& car) {
    return &car.Add<MultiplayerVehicleMapObject>();
  };
  ::Multiplayer::Gameplay::MultiplayerVehicleLowriderSync::AddLowrider = [](SceneObject& car) {
    return &car.Add<Gameplay::LowriderGame::VehicleLowrider>();
  };
  Kiv::CameraController::AddCloseCamera = [](SceneObject& camera) {
    camera.Add<VehicleManagment::Cameras::FPSDualCamera>();
  };
}

void ListenInLevels(engine::Connections& connections) {
  using Gameplay::Events::GameplayEvents;
  using Kelto::QuestSystem::QuestHUDInfo;
  connections += Kiv::CameraController::OnChangeCameraIndex.Add(&GameplayEvents::InvokeChangeCameraIndex);
  connections += Kiv::CameraController::OnChangeCameraControl.Add(&GameplayEvents::InvokeChangeCameraControl);
  connections +=
      Timed::ClientGameEvents::OnStatusPanelStateChanged.Add([] { QuestHUDInfo::OnStatusPanelStateChanged(); });

  Gameplay::UI::UiControllerInput::OtherPanels = {[] { return RoomEvents() && RoomEvents()->NeedCursor(); }};
}

}  // namespace Drav
