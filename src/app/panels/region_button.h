#pragma once
// Shows on which server the player is. If another region has taken him in, it leads home.
#include "engine/ui/widgets.h"

namespace Drav::UI {

bool IsServerHere();       // the game server runs on this computer
std::string ServerName();  // as the player reads it

class RegionButton : public engine::Component {
  CLASS(RegionButton, engine::Component)
 protected:
  void OnStart() override;
};

}  // namespace Drav::UI
