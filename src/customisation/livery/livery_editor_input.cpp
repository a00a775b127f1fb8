#include "customisation/livery/livery_editor_input.h"

#include <algorithm>

#include "engine/input/display.h"
#include "engine/ui/events.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(LiveryEditorInputBase) { FIELDS(_cameraMoveSensitivity, _cameraRotateSensitivity, _cameraZoomSensitivity); }
DESCRIBE(LiveryEditorInputMobile) { FIELDS(_decalScaleSensitivity, _decalRotationSensitivity); }
DESCRIBE(LiveryEditorInputPC) { FIELDS(_decalMoveSensitivity, _decalRotateSensitivity, _decalScaleSensitivity); }

void LiveryEditorInputBase::Enable() {
  _isEnabled = true;
  _resolutionMultiplier = (TARGET_WIDTH / float(display.Width) + TARGET_HEIGHT / float(display.Height)) / 2;
  ResetInput();
}

void LiveryEditorInputBase::Disable() {
  _isEnabled = _isInteractingWithUI = false;
  ResetInput();
}

bool LiveryEditorInputMobile::PointerIsOverUI() const {
  return std::ranges::any_of(input.Touches(), [](const Touch& touch) { return ui::events.HitAt(touch.Position); });
}

void LiveryEditorInputMobile::Tick(float) {
  constexpr float leastMotion = 0.5f, leastPinch = 1, leastTurn = 0.5f;  // pixels, pixels, degrees
  if (!_isEnabled) return;
  ResetInput();
  const ui::KeyArea* owner = ui::events.Owner();
  const bool isCovered = owner && !owner->Shared;  // a window over the car takes the touches
  if (isCovered || input.Touches().size() != 2) {
    _hasTwoTouchInitialized = false;
    return;
  }
  const Touch &first = input.Touches()[0], &second = input.Touches()[1];
  auto either = [&](TouchPhase phase) { return first.Phase == phase || second.Phase == phase; };
  const bool begins = !std::exchange(_hasTwoTouchInitialized, true) || either(TouchPhase::Began);
  if (!begins && !either(TouchPhase::Moved)) return;

  const Vec2 between = second.Position - first.Position;
  const float distance = Length(between), angle = std::atan2(between.y, between.x) * RadToDeg;
  const float grown = distance - std::exchange(_lastTwoTouchDistance, distance);
  const float turn = DeltaAngle(std::exchange(_lastTwoTouchAngle, angle), angle);
  if (begins) return;

  // Both fingers must move along the line between them, so that a twist doesn't scale the decal.
  const float inward = Dot(first.Delta, Normalized(between)), otherInward = -Dot(second.Delta, Normalized(between));
  const bool pinch = std::min(inward, otherInward) > leastMotion || std::max(inward, otherInward) < -leastMotion;
  if (pinch && std::abs(grown) > leastPinch) _asked.DecalScale = grown * _decalScaleSensitivity;
  if (std::abs(turn) > leastTurn) _asked.DecalRotate = turn * _decalRotationSensitivity;
}

bool LiveryEditorInputPC::PointerIsOverUI() const { return ui::events.HitAt(input.Pointer()); }

void LiveryEditorInputPC::Tick(float deltaTime) {
  constexpr int left = 0, right = 1, middle = 2;
  if (!_isEnabled) return;
  ResetInput();
  auto pushed = [](Key less, Key more) { return input.Held(less) ? -1.f : input.Held(more) ? 1.f : 0.f; };
  _asked.DecalMove = Vec2{input.Axis("Horizontal"), input.Axis("Vertical")} * _decalMoveSensitivity * deltaTime;
  _asked.DecalRotate = pushed(Key::Q, Key::E) * _decalRotateSensitivity * deltaTime;
  _asked.DecalScale = pushed(Key::Z, Key::X) * _decalScaleSensitivity * deltaTime;

  if (input.ButtonPressed(left) && PointerIsOverUI()) _isInteractingWithUI = true;
  if (!input.ButtonHeld(left)) _isInteractingWithUI = false;
  if (IsUIInteractionBlocked()) return;

  const Vec2 mouse = Vec2{input.Axis("Mouse X"), input.Axis("Mouse Y")} * _resolutionMultiplier;
  if (input.ButtonHeld(right)) _asked.CameraRotate = mouse * _cameraRotateSensitivity;
  if (input.ButtonHeld(middle)) _asked.CameraMove = mouse * _cameraMoveSensitivity;
  _asked.CameraZoom = input.Axis("Mouse ScrollWheel") * _cameraZoomSensitivity;
  if (input.ButtonHeld(left)) _asked.Raycast = input.Pointer();
}

}  // namespace Kelto::LiveryCreatorSystem
