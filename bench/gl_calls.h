#pragma once
// Stands between a benchmark and OpenGL: counts every call, and leaves out those that rasterise. Without a graphics
// card the processor would do that, and nothing else could be seen. The game is told that there is a card.

extern long glCalls;
extern double glMillisecondsOfTheCard;  // spent on clearing memory that a card would have of its own
