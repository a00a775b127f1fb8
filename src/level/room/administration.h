#pragma once
// Administrators, who could throw players out of any room. The game has none, so every request is refused here. The
// host of a room can throw players out of it: see room_kick.h.
#include <cstdint>
#include <set>
#include <string>

namespace Multiplayer::Administration {

enum class ReasonDeniedJoin : uint8_t { None, ConstainsInKicKList, InvalidUserId, InvalidRoomInfo };
enum class ReasonDeniedKickPlayer : uint8_t {
  None,
  AccessDenied,
  AlreadyConstainsInKicKList,
  InvalidUserId,
  InvalidRoom
};
enum class ReasonDeniedUnkickPlayer : uint8_t {
  None,
  AccessDenied,
  NotConstainsInKicKList,
  InvalidUserId,
  InvalidRoom
};

class Admin {
 public:
  static constexpr bool IsAdmin = false, InRoom = false;
  static void JoinRoom() {}
  static void MasterSwitched() {}
  static void ReceiveKickList() {}
  static void LeaveRoom() { ClearKickList(); }
  static void ClearKickList() { m_PlayersInKickList.clear(); }
  static bool TryKickPlayer(const std::string& userId, ReasonDeniedKickPlayer& reason) {
    return CanExecuteKickPlayerCommand(userId, reason);
  }
  static bool IsPlayerInKicked(const std::string&) { return false; }
  static bool CanExecuteKickPlayerCommand(const std::string&, ReasonDeniedKickPlayer& reason) {
    reason = ReasonDeniedKickPlayer::AccessDenied;
    return false;
  }
  static bool CanExecuteUnKickPlayerCommand(const std::string&, ReasonDeniedUnkickPlayer& reason) {
    reason = ReasonDeniedUnkickPlayer::AccessDenied;
    return false;
  }

 private:
  static inline std::set<std::string> m_PlayersInKickList;
};

}  // namespace Multiplayer::Administration
