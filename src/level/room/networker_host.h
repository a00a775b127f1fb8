#pragma once
// Runs the game's networker: receives and sends in each frame, finds the server of the player's region, and ends the
// connection of somebody who has been away for too long.
#include "foundation/singletons.h"
#include "net/rooms/client/networker.h"

namespace Drav::Multiplayer::Bootstrap {

class NetworkerHost : public SingletoneBase<NetworkerHost> {
  CLASS(NetworkerHost, engine::Component)
 public:
  engine::Task<void> ConnectAsync();  // only for m_ConnectedOnAwake; the lobby connects by itself
  void SetAppPause(bool paused) { m_Paused.Set(paused); }
  void SetAppOutOfFocus(bool outOfFocus) { m_Unfocused.Set(outOfFocus); }

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  // A hidden tab may get no frame until it is back, so an absence is measured once more after its end.
  class Absence {
   public:
    void Set(bool away);
    double Measure();  // seconds; once a frame

   private:
    double m_Since = -1;  // real time
    bool m_Lasts = false;
  };
  Absence m_Paused, m_Unfocused;
  bool m_ConnectedOnAwake = false;
};

}  // namespace Drav::Multiplayer::Bootstrap
