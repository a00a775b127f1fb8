#pragma once
// Starts all platform services before the first scene. None waits for another, and none that fails stops the game.
#include <string>

namespace Spanlet {

void StartBridge(const std::string& servicesFile);  // content/platform/services.json

}  // namespace Spanlet
