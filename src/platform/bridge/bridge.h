#pragma once
// Starts all platform services before the first scene. One that fails stops neither the others nor the game.
#include <string>

namespace Spanlet {

void StartBridge(const std::string& servicesFile);  // content/platform/services.json

}  // namespace Spanlet
