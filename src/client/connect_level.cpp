// What start-up, menus and settings ask of cars, levels and rooms.
#include "app/services.h"
#include "client/client.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "engine/scene/content.h"
#include "foundation/debug/debug_tools.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "level/ui/ui_manager.h"
#include "net/rooms/client/networker.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/camera_controller.h"
#include "vehicle_sim/car_controller_input.h"

namespace Drav {

static std::vector<std::string> VehicleIds() {
  std::vector<std::string> ids;
  for (auto* catalogue : engine::content.FindAll<VehicleManagment::VehicleResourceContainer>())
    for (const VehicleManagment::VehicleResource& vehicle : catalogue->Vehicles) ids.push_back(vehicle.id);
  return ids;
}

static float* CameraSensitivity(bool vertical) {
  auto* level = EntryPoint::Get<LevelManager>();
  Kiv::CarControllerInput* input = level ? level->CarControllerInput.get() : nullptr;
  if (!input) return nullptr;
  if (Kiv::GameSettings::IsMobilePlatform())
    return vertical ? &input->SensivityViewDeltaVerticalMobile : &input->SensivityViewDeltaHorizontalMobile;
  return vertical ? &input->SensivityViewDeltaVerticalPC : &input->SensivityViewDeltaHorizontalPC;
}

// The settings panel changes it, but a level may be played without ever opening that.
static void RestoreCameraSensitivity() {
  for (bool vertical : {false, true}) {
    std::string key = vertical ? "SensitivityVertical" : "SensitivityHorizontal";
    float* sensitivity = CameraSensitivity(vertical);
    if (sensitivity && Data::GameData::Current().HasKey(key))
      *sensitivity = float(Data::GameData::Current().GetInt(key, 0)) / 10;
  }
}

static void ShowLevelFacts(engine::DebugGui& gui) {
  auto* level = EntryPoint::Get<LevelManager>();
  if (!level) return;
  gui.Label("CurrentMode: {}", engine::EnumText(level->CurrentMode));
  gui.Label("IsFirstLaunch: {}", level->IsFirstLaunch);
  gui.Label("IsFirstLaunchInGameplay: {}", PlayerData::IsFirstLaunchInGameplay(level->CurrentMode));
  gui.Label("IsCanControlVehicle: {}", level->IsCanControlVehicle);
  gui.Label("IsKeyboardInputUnBlockUI: {}", level->IsKeyboardInputUnBlockUI);
}

void ConnectLevel() {
  GameplayDebugWindow::ShowLevelFacts = ShowLevelFacts;
  services.VehicleIds = VehicleIds;
  services.CameraSensitivity = CameraSensitivity;
  services.LeaveLevel = [] {
    if (auto* hud = EntryPoint::Get<Gameplay::UI::UiManager>()) hud->Click(Gameplay::UI::ButtonKey::Garage);
  };
  services.IsNetworkConnected = [] { return Multiplayer::Bootstrap::Networker::Instance().IsConnected(); };
  using Gameplay::Events::GameplayEvents;
  GameplayEvents::OnLevelStarterd.Add(&RestoreCameraSensitivity);
  Kiv::CameraController::OnChangeCameraIndex.Add(&GameplayEvents::InvokeChangeCameraIndex);
  Kiv::CameraController::OnChangeCameraControl.Add(&GameplayEvents::InvokeChangeCameraControl);
}

}  // namespace Drav
