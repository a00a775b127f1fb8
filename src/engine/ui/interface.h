#pragma once
// Puts the interface on the screen, and starts it: theme, fonts and pictures.
#include <string>
#include <vector>

#include "engine/math/rotation.h"
#include "engine/ui/layers.h"

namespace engine {
class RenderTarget;
struct Problem;
}  // namespace engine

namespace engine::ui {

class Canvas;

// Reads theme.json and the pictures of content/ui. Before any template is read.
std::vector<Problem> StartInterface(const std::string& contentFolder);

extern Layer hiddenBelow;                  // canvases of a lower layer aren't drawn: a panel covers the screen
void DrawInterface(RenderTarget& target);  // all canvases that lie over the screen, in their order
bool CoversScreen();                       // one of them hides every pixel of the scene
void DrawCanvas(RenderTarget& target, Canvas& canvas);
void DrawWorldCanvases(const Mat4& viewProjection);  // into the target that is bound, with its depth

}  // namespace engine::ui
