#pragma once
// The lowrider game as others see it: what happens in the player's own game, and the hydraulics of a car.
#include "engine/core/event.h"
#include "net/wire/lowrider_type_item.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Gameplay::LowriderGame {

class LowriderEvents {
 public:
  static inline engine::Event<TypeItem, float> OnVehicleJump;  // which wheels, how long in seconds
  static inline engine::Event<> OnStartGame, OnCompleteGame;
  static inline engine::Event<float> OnAddScore, OnChangeScore;  // the points of a hit; the score of this game
  static inline engine::Event<int> OnWriteLeaderboardScore;      // the best of this level, for the room's table

  static void InvokeVehicleJump(TypeItem type, float duration) { OnVehicleJump(type, duration); }
  static void InvokeStartGame() { OnStartGame(); }
  static void InvokeCompleteGame() { OnCompleteGame(); }
  static void InvokeAddScore(float score) { OnAddScore(score); }
  static void InvokeChangeScore(float score) { OnChangeScore(score); }
  static void InvokeWriteLeaderboardScore(int scoreValue) { OnWriteLeaderboardScore(scoreValue); }
};

// The component "VehicleLowrider" on a car.
class IVehicleLowrider {
 public:
  virtual ~IVehicleLowrider() = default;
  virtual void Initialize(Drav::VehicleManagment::Vehicle& vehicle) = 0;
  virtual void Jump(TypeItem type, float duration) = 0;
};

}  // namespace Drav::Gameplay::LowriderGame
