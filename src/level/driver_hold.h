#pragma once
// Pause, phone, chat, map, games, races and adverts take the car or its keys away from the driver for a while. Each of
// them keeps a hold. The driver gets a part back when the last hold on it ends, in whatever order they end:
//
//   m_Hold = level.Take(DriverHold::Driving | DriverHold::Shortcuts);
//   m_Hold = {};
//
// A hold ends with its last copy. So a screen that is closed unexpectedly can't leave the car locked.
#include <memory>

namespace Drav::Gameplay::VehicleManagment {

class LevelManager;

class DriverHold {
 public:
  enum Part : unsigned {
    Driving = 1,    // pedals, wheel and all keys of the car, which rolls on
    Handbrake = 2,  // it stands
    Shortcuts = 4,  // keys of the level's interface
    Looking = 8,    // the hand that turns the camera
    Camera = 16,    // the camera, which follows the car
    Time = 32,      // the whole game, where one plays alone; in a room the others drive on
    Road = Driving | Handbrake | Looking | Time,  // for what covers the road
  };
  static constexpr int PartCount = 6;

  DriverHold() = default;
  DriverHold(LevelManager& level, unsigned parts);
  void LetGo();  // its copies do, too

 private:
  struct Grip;
  std::shared_ptr<Grip> m_Grip;
};

}  // namespace Drav::Gameplay::VehicleManagment
