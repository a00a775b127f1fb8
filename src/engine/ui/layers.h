#pragma once
// The order in which canvases cover each other on the screen. Every canvas names its layer in content.
// Within a layer, the canvas that was switched on last lies on top.
#include "engine/types/type.h"

namespace engine::ui {

enum class Layer : uint8_t {  // from the bottom
  Scene,                      // a scene's own screen, such as the garage's
  Controls,                   // what comes with the car: dashboard, pedals
  Markers,                    // point at things in the world
  Hud,
  Notices,  // of what goes on in a room
  Chat,
  Overlay,  // a scene's own windows that have to be above its chat
  Panels,   // those that are made on demand
  Results,  // what was achieved, and what is being waited for
  Rewards,
  Dialogs,
  Loading,
  Answers,  // what stops the game until the player answers: it must be seen also while the game loads
  Toasts,
  Adverts,
};
ENUM(Layer, Scene, Controls, Markers, Hud, Notices, Chat, Overlay, Panels, Results, Rewards, Dialogs, Loading, Answers,
     Toasts, Adverts)

}  // namespace engine::ui
