#include "engine/ui/finger.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/canvas.h"
#include "engine/ui/events.h"
#include "engine/ui/widgets.h"

namespace engine::ui {

static bool IsPartOf(const SceneObject* object, const SceneObject& whole) {
  while (object && object != &whole) object = object->Parent();
  return object;
}

// The point of the box that is nearest to the finger; none when the box doesn't reach that far.
static std::optional<Vec2> Reach(const Box& box, Vec2 finger) {
  Vec2 middle{(box.Left + box.Right) / 2, (box.Top + box.Bottom) / 2};
  Vec2 half{(box.Right - box.Left) / 2, (box.Bottom - box.Top) / 2}, way = finger - middle;
  if (half.x < 1 || half.y < 1) return {};
  if (std::abs(way.x) > std::max(half.x, FingerSize / 2) || std::abs(way.y) > std::max(half.y, FingerSize / 2))
    return {};
  return middle + Vec2{std::clamp(way.x, 1 - half.x, half.x - 1), std::clamp(way.y, 1 - half.y, half.y - 1)};
}

SceneObject* HitByFinger(Vec2 screen, Canvas** on) {
  SceneObject* meant = events.HitAt(screen, on);
  // A control that is hit gives way only to smaller ones on itself, such as a button on a card.
  const Selectable* touched = meant ? meant->GetInParents<Selectable>() : nullptr;
  float nearest = INFINITY;
  for (const Ref<Canvas>& canvas : events.Canvases()) {
    if (!canvas->Running() || canvas->InWorld()) continue;
    Vec2 finger = canvas->FromScreen(screen);
    for (Selectable* control : canvas->Object().GetAllInChildren<Selectable>(false)) {
      auto* rect = control->Get<RectTransform>();
      if (!rect || control == touched || (touched && !IsPartOf(&control->Object(), touched->Object()))) continue;
      std::optional<Vec2> point = Reach(rect->OnCanvas(), finger);
      if (!point || Length(*point - finger) >= nearest) continue;
      SceneObject* there = events.HitAt(canvas->ToScreen(*point));
      if (!IsPartOf(there, control->Object())) continue;  // covered, or scrolled away
      nearest = Length(*point - finger);
      meant = there;
      if (on) *on = canvas.get();
    }
  }
  return meant;
}

}  // namespace engine::ui
