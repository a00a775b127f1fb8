#pragma once
// Counts what the player does in a level, and turns it into points for the clan's tournament once a second.
#include "app/entry_point.h"
#include "engine/scene/scene.h"

namespace Network::Client::Clans::Tournaments {

class ClanTorunamentGameplaySubscriber : public engine::Component {
  CLASS(ClanTorunamentGameplaySubscriber, engine::Component)
 protected:
  void OnStart() override;
  void OnDestroy() override { Tell(); }

 private:
  struct Source {  // a growing total, and how much of it has been sent
    float Total = 0, Sent = 0;
    int32_t Take();
  };
  engine::Task<void> Listen();
  void Tell();
  Source m_Drift, m_Distance, m_Lowrider;
};

}  // namespace Network::Client::Clans::Tournaments
