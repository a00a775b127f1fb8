#pragma once
// Shows on which server the player is. Who was taken in by another region goes home by it.
#include "engine/ui/widgets.h"

namespace Drav::UI {

bool IsServerHere();       // the game server runs on this computer
std::string ServerName();  // as players know the region's

class RegionButton : public engine::Component {
  CLASS(RegionButton, engine::Component)
 protected:
  void OnStart() override;
};

}  // namespace Drav::UI
