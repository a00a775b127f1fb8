#pragma once
// The nodes of the level's town: its streets, the trails outside, and the ways across yards and fields.
#include "level/navigation/navigation.h"

namespace Drav::Gameplay::Navigation {

// Made below `parent`.
std::vector<engine::Ref<NavigationNode>> MakeTownNodes(engine::SceneObject& parent);

}  // namespace Drav::Gameplay::Navigation
