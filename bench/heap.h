#pragma once
// Counts the game's own heap: all that `new` and the physics library have handed out. A graphics driver's is left out.

double OwnHeap();  // bytes
