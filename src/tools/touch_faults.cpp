/*
 * Looks for faults in how a canvas is laid out: controls that overlap or are too small for a
 * finger, texts hidden under other things, and parts of the driving display that cover the road or
 * the car. Each of the three searches arranges the canvas first, because the boxes it compares
 * come from that arrangement. It then walks the objects and returns a line for each fault,
 * starting with where the object was written and its path. An empty list means that nothing was
 * found.
 */
#include "tools/touch_faults.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/scene/content.h"
#include "engine/ui/events.h"
#include "engine/ui/finger.h"
#include "engine/ui/graphics.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"

namespace engine::ui {
namespace {

// The least side of a control, compared with canvas units in FindControlFaults but with real
// pixels in FindHudFaults.
constexpr float Thumb = 44;

// Climbs from the object and leaves out the root and unnamed levels. The place is that of the
// nearest object not written in a words.json.
std::string NameOf(const SceneObject& object) {
  std::string path, place;
  for (const SceneObject* part = &object; part->Parent(); part = part->Parent()) {
    if (!part->Name.empty()) path = "/" + part->Name + path;
    auto* rect = part->Get<RectTransform>();
    if (place.empty() && rect && !rect->WrittenAt().File.ends_with("words.json")) place = rect->WrittenAt().Text();
  }
  return place + " " + path;
}

// An object is part of itself, and null is part of nothing, so the result of a hit test can be
// passed straight in.
bool IsPartOf(const SceneObject* object, const SceneObject& whole) {
  while (object && object != &whole) object = object->Parent();
  return object;
}
bool IsPartOfAny(const SceneObject& object, const std::vector<SceneObject*>& wholes) {
  return std::ranges::any_of(wholes, [&](SceneObject* whole) { return IsPartOf(&object, *whole); });
}

Box BoxOf(const SceneObject& object) { return object.Get<RectTransform>()->OnCanvas(); }
Vec2 Middle(const Box& box) { return {(box.Left + box.Right) / 2, (box.Top + box.Bottom) / 2}; }
// Both boxes shrink by 0.3 on each side, so they must overlap by more than 0.6 to count.
// Neighbours that merely touch do not.
bool Meet(const Box& a, const Box& b) { return !Overlap(a.Grown(-0.3f), b.Grown(-0.3f)).Empty(); }

// How far a finger may stray along a direction and its opposite, and still hit the control.
float Span(Canvas& canvas, const SceneObject& control, Vec2 direction) {
  float span = 0;
  // Tries points one unit apart, evenly on both sides of the middle, so the number of hits is a
  // length in canvas units. It cannot exceed twice FingerSize.
  for (float way = 0.5f - FingerSize; way < FingerSize; ++way) {
    Vec2 finger = Middle(BoxOf(control)) + direction * way;
    if (IsPartOf(HitByFinger(canvas.ToScreen(finger)), control)) ++span;
  }
  return span;
}

// True when the control is neither covered by another page nor scrolled away.
bool IsSeen(Canvas& canvas, const SceneObject& control) {
  // Shrunk by one so that the points tested lie just inside the edges. One hidden side is enough
  // to make the control count as not seen.
  Box box = BoxOf(control).Grown(-1);
  Vec2 middle = Middle(box);
  const Vec2 points[] = {{box.Left, middle.y}, {box.Right, middle.y}, {middle.x, box.Top}, {middle.x, box.Bottom}};
  return std::ranges::all_of(points, [&](Vec2 point) { return canvas.Covers(point, control); });
}

struct Piece {  // something visible, and the outermost visible thing around it
  SceneObject *Object, *Whole;
};
// Goes depth first, so the pieces of one whole lie next to each other in the list, which
// FindHudFaults relies on.
void CollectPieces(SceneObject& object, SceneObject* whole, std::vector<Piece>& pieces) {
  auto* plate = object.Get<Plate>();
  auto* text = object.Get<Text>();
  bool seen = (plate && plate->Hit({})) || (text && !text->Shown().empty()) || object.Get<Image>();
  if (whole && object.Get<RectTransform>()->Turn() != 0) return;  // a dial, whose box is larger than the dial
  if (seen && !whole) whole = &object;
  if (seen) pieces.push_back({&object, whole});
  // What lies under a mask is clipped, so the boxes of its children may reach beyond what is
  // visible.
  if (object.Get<Mask>()) return;
  for (SceneObject* child : object.Children())
    if (child->ActiveSelf() && child->Get<RectTransform>()) CollectPieces(*child, whole, pieces);
}

// Where the screen shows the road: from the horizon down to the car, and as wide as three lanes beside it.
Box Road(Canvas& canvas) {
  // On a canvas of 1280 x 720 this is from 514 to 766 across and from about 238 to 600 down.
  Vec2 size = canvas.Size();
  return {size.x / 2 - 126, size.y * 0.33f, size.x / 2 + 126, size.y - 120};
}
// Where the screen shows the player's car: from its roof to its boot, and to its bumper while it stands.
Box Car(Canvas& canvas, bool stands) {
  // At 1280 x 720 the box is 230 wide around the middle and starts at 353; it ends at 518 for a
  // standing car and at 475 otherwise.
  Vec2 size = canvas.Size();
  return {size.x / 2 - size.y * 0.16f, size.y * 0.49f, size.x / 2 + size.y * 0.16f, size.y * (stands ? 0.72f : 0.66f)};
}

// Tests tiles of 2 x 2, each of which must meet some cover, so several covers can share the work.
// A box 4 wide is tested at 1 and 3. An empty box counts as covered.
bool IsCovered(const Box& box, const std::vector<Box>& covers) {
  for (float x = box.Left + 1; x < box.Right; x += 2)
    for (float y = box.Top + 1; y < box.Bottom; y += 2)
      if (std::ranges::none_of(covers, [&](const Box& cover) { return Meet(cover, Box{x, y, x, y}.Grown(1)); }))
        return false;
  return true;
}

}  // namespace

std::vector<std::string> FindControlFaults(Canvas& canvas, bool forFingers) {
  canvas.Arrange();
  // Takes in just the controls whose middle is not covered by something else.
  std::vector<SceneObject*> controls;
  for (Selectable* control : canvas.Object().GetAllInChildren<Selectable>(false))
    if (control->Get<RectTransform>() && canvas.Covers(Middle(BoxOf(control->Object())), control->Object()))
      controls.push_back(&control->Object());

  std::vector<std::string> faults;
  for (SceneObject* control : controls) {
    Box box = BoxOf(*control);
    for (SceneObject* other : controls) {
      // Stopping at the control itself compares each pair once; the fault is told of the later
      // one.
      if (other == control) break;
      // Controls of different groups or scroll views may lie over each other, so they are not
      // compared.
      bool together = other->GetInParents<CanvasGroup>() == control->GetInParents<CanvasGroup>() &&
                      other->GetInParents<ScrollView>() == control->GetInParents<ScrollView>();
      bool onIt = Overlap(box, BoxOf(*other)).Width() >= box.Width() - 1 &&
                  Overlap(box, BoxOf(*other)).Height() >= box.Height() - 1;  // a button on a card, or on a veil
      if (together && !onIt && !IsPartOf(control, *other) && Meet(box, BoxOf(*other)))
        faults.push_back(fmt::format("{}: overlaps {}", NameOf(*control), NameOf(*other)));
    }
    if (!forFingers || std::min(box.Width(), box.Height()) >= Thumb || !IsSeen(canvas, *control)) continue;
    // A finger may hit beyond the drawn box, so the larger measure counts. A box 30 wide passes if
    // a finger has 48, but not if a neighbour leaves it 38.
    float wide = std::max(box.Width(), Span(canvas, *control, {1, 0}));
    float high = std::max(box.Height(), Span(canvas, *control, {0, 1}));
    if (std::min(wide, high) < Thumb)
      faults.push_back(fmt::format("{}: leaves a finger only {:.0f} x {:.0f}", NameOf(*control), wide, high));
  }
  return faults;
}

std::vector<std::string> FindHiddenTexts(Canvas& canvas) {
  canvas.Arrange();
  std::vector<SceneObject*> order;  // as they are drawn
  for (RectTransform* rect : canvas.Object().GetAllInChildren<RectTransform>(false)) order.push_back(&rect->Object());
  std::vector<std::string> faults;
  for (Text* text : canvas.Object().GetAllInChildren<Text>(false)) {
    if (text->Shown().empty() || text->Object().GetInParents<ScrollView>()) continue;
    const Box box = BoxOf(text->Object());
    // Tests the middle and both ends of the text's centre line, so something covering one end is
    // found too.
    for (float x : {box.Left + 1, Middle(box).x, box.Right - 1}) {
      SceneObject* above = canvas.Hit({x, Middle(box).y});
      // No fault if nothing is hit, if the text lies inside the thing hit, or if that thing is
      // drawn before the text and so lies beneath it.
      if (!above || IsPartOf(&text->Object(), *above) ||
          std::ranges::find(order, above) < std::ranges::find(order, &text->Object()))
        continue;
      faults.push_back(fmt::format("{}: \"{}\" lies under {}", NameOf(text->Object()), text->Shown(), NameOf(*above)));
      break;
    }
  }
  return faults;
}

std::vector<std::string> FindHudFaults(Canvas& canvas, const HudParts& parts) {
  canvas.Arrange();
  std::vector<Piece> pieces;
  CollectPieces(canvas.Object(), nullptr, pieces);

  std::vector<std::string> faults;
  for (const Piece& piece : pieces) {
    Box box = BoxOf(*piece.Object);
    std::string name = NameOf(*piece.Whole);
    for (const Piece& other : pieces) {
      // Pairs are compared on phones only. Reaching a piece of the same whole ends the search, as
      // all pieces of other wholes listed earlier have been met by then.
      if (!content.Phone || other.Whole == piece.Whole) break;
      if (Meet(box, BoxOf(*other.Object))) faults.push_back(fmt::format("{}: lies on {}", name, NameOf(*other.Whole)));
    }
    // What may lie over the car may also lie over the road.
    bool passing = IsPartOfAny(*piece.Object, parts.Passing) || IsPartOfAny(*piece.Object, parts.OverCar),
         control = piece.Object->Get<Selectable>();
    // Controls are held to the longer box of a standing car, other pieces to the shorter one.
    if (!IsPartOfAny(*piece.Object, parts.OverCar) && Meet(box, Car(canvas, control)))
      faults.push_back(name + ": hides the player's car");
    if (!passing && Meet(box, Road(canvas))) faults.push_back(name + ": stands on the road");
    if (!content.Phone) continue;
    // Measured on the screen: a side of 60 at a scale of 0.7 is 42 pixels, less than a thumb
    // needs.
    if (float pixels = std::min(box.Width(), box.Height()) * canvas.Scale(); control && pixels < Thumb)
      faults.push_back(fmt::format("{}: has only {:.0f} pixels for a thumb", NameOf(*piece.Object), pixels));
    // Asked once for each whole that is neither passing nor movable. Its box must lie within the
    // blocked areas, or a movable control could end up beneath it.
    if (piece.Object == piece.Whole && !passing && !IsPartOfAny(*piece.Object, parts.Movable) &&
        !IsCovered(box, parts.Blocked))
      faults.push_back(name + ": the editor of the layout lets controls be put under it");
  }
  return faults;
}

}  // namespace engine::ui
