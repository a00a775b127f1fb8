/*
 * Writes the look of a state into the widgets and objects that content lists for it. Nothing here
 * puts back what another state wrote, so a look that must go away again needs a pack in the other
 * state too.
 */
#include "foundation/ui/view_states.h"

#include "foundation/collections.h"

namespace Kelto::ViewState {

using Utils::CollectionHelper;

DESCRIBE(GraphicColorPack) { FIELDS(_color, _graphics); }
DESCRIBE(GradientPack) { FIELDS(_gradient, _gradientComponents); }
DESCRIBE(GraphicMaterialPack) { FIELDS(_gray, _graphics); }
DESCRIBE(CanvasGroupPack) { FIELDS(canvasGroups, alpha, interactable, blocksRaycasts); }
DESCRIBE(ActivePack) { FIELDS(_invert, _scenodes, _scenodesActivate, _scenodesDeactivate); }

void GraphicColorPack::Apply() const {
  CollectionHelper::ForEachSafe(_graphics, [&](auto& graphic) { graphic->SetColor(_color); });
}
void GradientPack::Apply() const {
  CollectionHelper::ForEachSafe(_gradientComponents, [&](auto& component) { component->Set(_gradient); });
}
void GraphicMaterialPack::Apply() const {
  CollectionHelper::ForEachSafe(_graphics, [&](auto& graphic) { graphic->SetGray(_gray); });
}
void CanvasGroupPack::Apply() const {
  CollectionHelper::ForEachSafe(canvasGroups, [&](auto& group) {
    group->SetAlpha(alpha);
    group->SetInteractable(interactable);
    group->SetBlocksRaycasts(blocksRaycasts);
  });
}
void ActivePack::Apply(bool matches) const {
  // With _invert set, a match gives false and a mismatch true.
  bool active = matches != _invert;
  CollectionHelper::SetActive(_scenodes, active);
  // One of the two lists is touched in a call: _scenodesActivate is switched on,
  // _scenodesDeactivate is switched off, and neither is ever reversed.
  CollectionHelper::SetActive(active ? _scenodesActivate : _scenodesDeactivate, active);
}

}  // namespace Kelto::ViewState
