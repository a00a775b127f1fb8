#pragma once
// The driver's rig talks to the level around it through these interfaces. The rig also works without a level.

namespace Kiv {

class CarController;

// The level's controls on the screen, as far as keys reach them.
class ILevelHud {
 public:
  virtual ~ILevelHud() = default;
  virtual void ToggleDriftMode() = 0;
  virtual void PlayBeep() = 0;  // ignored while the map is open
  virtual void SetMobileInputUi(class MobileUI* mobileUi) = 0;
};

// The class that holds the level together implements this to learn of the player's rig.
class ILevelOfPlayer {
 public:
  virtual ~ILevelOfPlayer() = default;
  virtual void SetPlayerController(class PlayerController* controller) = 0;
  virtual void SetCarControllerInput(class CarControllerInput* input) = 0;
  virtual CarController* GetSelectedCar() const = 0;
  virtual void SetVehicleCanControl(bool canControl, bool enableHandbrake) = 0;
};

}  // namespace Kiv
