#pragma once
// Keeps the player's choices for the next scene, because a change of scene replaces every object.
#include "app/entry_point.h"
#include "app/level_data.h"
#include "records/scene_mode.h"

namespace Drav::SceneManagment {

struct CarRepairShopData {  // the player left a level to visit the repair shop in the garage
  bool isCarRepairShop = false;
  SceneMode sceneMode = SceneMode::Garage;
  engine::Ref<LevelData> levelData;
  std::string vehicleId;  // the car that drove in
};

class DataTransfer {
 public:
  using CarRepairShopData = SceneManagment::CarRepairShopData;

  static SceneMode CurrentMode() { return s_CurrentMode; }
  static const std::string& SelectedVehicleId() { return s_SelectedVehicleId; }
  static LevelData* SelectedLevelData() { return s_SelectedLevelData.get(); }
  static const std::string& StatwellEventNameLoadedScene() { return s_StatwellEventNameLoadedScene; }
  static const CarRepairShopData& CurrentCarRepairShopData() { return s_CarRepairShopData; }
  static bool IsCarRepairShop() { return s_CarRepairShopData.isCarRepairShop; }

  static void SetSelectedVehicleId(std::string vehicle) { s_SelectedVehicleId = std::move(vehicle); }
  static void SetSelectedLevelData(LevelData* levelData) { s_SelectedLevelData = levelData; }
  static void SetSceneMode(SceneMode mode);  // tells GameEvents::OnChangeMode, also when it stays the same
  static void SetStatwellEventNameLoadedScene(std::string name) { s_StatwellEventNameLoadedScene = std::move(name); }
  static void SetIsCarRepairShop(bool isCarRepairShop);
  // A player who leaves the workshop by its door begins there in the level.
  static void LeaveByDoor() { s_LeftByDoor = true; }
  static bool ReturnsByDoor() { return std::exchange(s_LeftByDoor, false); }
  static void Clear();  // back to the garage; what concerns the repair shop stays, the garage reads it

 private:
  static inline SceneMode s_CurrentMode = SceneMode::None;
  static inline std::string s_SelectedVehicleId, s_StatwellEventNameLoadedScene;
  static inline engine::Ref<LevelData> s_SelectedLevelData;
  static inline CarRepairShopData s_CarRepairShopData;
  static inline bool s_LeftByDoor = false;
};

// Sets the mode of its scene when that starts.
class SceneModeSetter : public engine::Component, public IInitializable {
  CLASS(SceneModeSetter, engine::Component)
 public:
  void Initialize() override { DataTransfer::SetSceneMode(m_SceneMode); }
  bool IsInitialized() const override { return true; }

 private:
  SceneMode m_SceneMode = SceneMode::Garage;
};

}  // namespace Drav::SceneManagment

namespace Drav {
using SceneManagment::DataTransfer;
}
