#pragma once
// Floors only know those below them. What a lower one needs of a higher one it asks through a hook, and these fill them
// all. Subscriptions that last as long as the program go into `connections`.
#include "engine/core/event.h"

namespace Drav {

void FillHooks();  // may be called again
void ConnectListeners(engine::Connections& connections);

// Their parts.
void FillAppHooks();
void FillGarageHooks();
void FillLevelHooks();
void FillSocialHooks();
void ListenInApp(engine::Connections& connections);
void ListenInGarage(engine::Connections& connections);
void ListenInLevels(engine::Connections& connections);
void ListenInChat(engine::Connections& connections);

}  // namespace Drav
