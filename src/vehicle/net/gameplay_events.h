#pragma once
// Happenings of a multiplayer level that concern networked cars.
#include <string>

#include "engine/core/event.h"

namespace Multiplayer::Gameplay::Events {

class GameplayEvents {
 public:
  static inline engine::Event<> OnCurrentUserKickEvent;
  static inline engine::Event<const std::string&> OnOtherPlayerVehicleChange;  // user id
  // User id, on, see-through, see-through for the others.
  static inline engine::Event<const std::string&, bool, bool, bool> OnVehiclePassiveModeChanged;

  static void OnCurrentUserKickInvoke() { OnCurrentUserKickEvent(); }
  static void InvokeOtherPlayerVehicleChange(const std::string& userId) { OnOtherPlayerVehicleChange(userId); }
  static void InvokeVehiclePassiveMode(const std::string& userId, bool isOn, bool transparency,
                                       bool transparencyForOtherPlayers) {
    OnVehiclePassiveModeChanged(userId, isOn, transparency, transparencyForOtherPlayers);
  }
};

}  // namespace Multiplayer::Gameplay::Events
