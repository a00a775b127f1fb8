/*
 * Connects the causes of gameplay events with their listeners through static members, so neither
 * side needs an object of this class. The raise functions pass their arguments straight on: they
 * keep no state, compare nothing with earlier values and drop no repeats. A listener that is added
 * late therefore learns nothing of what was raised before, and whoever raises an event answers for
 * its order and for sensible values.
 */
#pragma once
// Events of an open-world level. The code that causes one calls its raise function; the HUD, quests and leaderboards
// listen without knowing the caller. The events outlive scenes; listeners end with their owners.
#include "engine/core/event.h"
#include "records/scene_mode.h"

namespace engine {
// Declarations are enough, as the events pass these classes only by reference or pointer.
class Collider;
}
namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Gameplay::Events {

class GameplayEvents {
  using Vehicle = Drav::VehicleManagment::Vehicle;

 public:
  // Inline makes each event a single object for the whole program, although it is defined in a
  // header.
  static inline engine::Event<Vehicle&, int> OnVehicleDamageChanged;              // total damage
  // The collider comes as a pointer and isn't checked on the way, so listeners have to allow for
  // null.
  static inline engine::Event<Vehicle&, int, engine::Collider*> OnVehicleDamage;  // by what
  static inline engine::Event<Vehicle&> OnVehicleFuelEmpty, OnVehicleDestroyed, OnVehicleRepair;
  // No function below wraps this one; it is raised by calling the event itself.
  static inline engine::Event<bool, bool, bool> OnChangePassiveMode;  // on, see-through, see-through for others
  static inline engine::Event<> OnPlayerFallen, OnLevelFinished;
  static inline engine::Event<SceneMode> OnFirstLaunch;
  static inline engine::Event<> OnFirstLaunchHowToPlayClosePanel, OnKeyboardInputBlockUI;
  static inline engine::Event<Vehicle&> OnSetNewVehicle;
  // Two events instead of one with a flag: a listener that tracks the current physics has to
  // follow both.
  static inline engine::Event<> OnSetVehicleDriftPhysics, OnSetVehicleDefaultPhysics;
  static inline engine::Event<> OnStartDrift, OnEndDrift;
  static inline engine::Event<float> OnDriftAddScore, OnEndDriftCurrentScore, OnEndDriftTotalScore, OnEndDriftBestScore;
  // Whole points, unlike the scores above. A float handed to its raise function loses its
  // fraction, so 12.9 arrives as 12.
  static inline engine::Event<int> OnLeaderboardDriftScore;
  // Raised by LevelStarted, which is spelled differently; a search for one name misses the other.
  static inline engine::Event<> OnLevelStarterd;
  static inline engine::Event<int> OnChangeCameraIndex;
  static inline engine::Event<bool> OnChangeCameraControl;
  static inline engine::Event<> OnDragRaceStarterd;

  static void VehicleDamageChanged(Vehicle& vehicle, int totalDamage) { OnVehicleDamageChanged(vehicle, totalDamage); }
  static void VehicleDamage(Vehicle& vehicle, int damage, engine::Collider* obstacle) {
    OnVehicleDamage(vehicle, damage, obstacle);
  }
  static void VehicleFuelEmpty(Vehicle& vehicle) { OnVehicleFuelEmpty(vehicle); }
  static void VehicleDestroyed(Vehicle& vehicle) { OnVehicleDestroyed(vehicle); }
  static void VehicleRepair(Vehicle& vehicle) { OnVehicleRepair(vehicle); }
  static void PlayerFallen() { OnPlayerFallen(); }
  static void LevelFinished() { OnLevelFinished(); }
  static void FirstLaunch(SceneMode mode) { OnFirstLaunch(mode); }
  static void FirstLaunchHowToPlayClosePanel() { OnFirstLaunchHowToPlayClosePanel(); }
  static void KeyboardInputBlockUI() { OnKeyboardInputBlockUI(); }
  static void SetNewVehicle(Vehicle& vehicle) { OnSetNewVehicle(vehicle); }
  static void SetVehicleDriftPhysics() { OnSetVehicleDriftPhysics(); }
  static void SetVehicleDefaultPhysics() { OnSetVehicleDefaultPhysics(); }
  // Nothing here pairs starts with ends, so two starts in a row reach the listeners as two.
  static void StartDrift() { OnStartDrift(); }
  static void EndDrift() { OnEndDrift(); }
  static void DriftAddScore(float score) { OnDriftAddScore(score); }
  static void EndDriftCurrentScore(float score) { OnEndDriftCurrentScore(score); }
  static void EndDriftTotalScore(float score) { OnEndDriftTotalScore(score); }
  static void EndDriftBestScore(float score) { OnEndDriftBestScore(score); }
  static void LeaderboardDriftScore(int score) { OnLeaderboardDriftScore(score); }
  static void LevelStarted() { OnLevelStarterd(); }
  static void InvokeChangeCameraIndex(int index) { OnChangeCameraIndex(index); }
  static void InvokeChangeCameraControl(bool isControl) { OnChangeCameraControl(isControl); }
  static void InvokeOnDragRaceStarted() { OnDragRaceStarterd(); }
};

}  // namespace Drav::Gameplay::Events
