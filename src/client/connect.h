#pragma once
// Each folder only knows the folders below it. Where a lower one needs a higher one, it calls a hook, and these
// functions fill all hooks. Subscriptions that last as long as the program go into `connections`.
#include "engine/core/event.h"

namespace Drav {

void FillHooks();  // may be called again
void ConnectListeners(engine::Connections& connections);

// The parts of the functions above.
void FillAppHooks();
void FillGarageHooks();
void FillLevelHooks();
void FillSocialHooks();
void ListenInApp(engine::Connections& connections);
void ListenInGarage(engine::Connections& connections);
void ListenInLevels(engine::Connections& connections);
void ListenInChat(engine::Connections& connections);

}  // namespace Drav
