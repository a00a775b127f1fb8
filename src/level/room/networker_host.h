#pragma once
// Runs the game's networker: receives and sends in each frame, finds the server of the player's region, and ends the
// connection of somebody who has been away for too long.
#include "foundation/singletons.h"
#include "net/rooms/client/networker.h"

namespace Drav::Multiplayer::Bootstrap {

class NetworkerHost : public SingletoneBase<NetworkerHost> {
  CLASS(NetworkerHost, engine::Component)
 public:
  void SetAppPause(bool paused) { Watch(m_PausedSince, paused); }
  void SetAppOutOfFocus(bool outOfFocus) { Watch(m_UnfocusedSince, outOfFocus); }

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  static void Watch(double& since, bool away);
  double m_PausedSince = -1, m_UnfocusedSince = -1;  // real time; below 0: the player is here
};

}  // namespace Drav::Multiplayer::Bootstrap
