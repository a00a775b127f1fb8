/*
 * Builds a menu of buttons beside a target and takes it down after a choice or a click elsewhere.
 * Open makes the menu under the target's canvas, then fills it and places it; filling comes first
 * because the placing measures the finished list. A button and a click outside both end in Close,
 * which tells the listeners of OnClose before the object is destroyed.
 */
#include "foundation/ui/popup_controller.h"

#include <stdexcept>

#include "engine/scene/content.h"
#include "engine/ui/canvas.h"

namespace Drav::UI {

using engine::ui::RectTransform;

DESCRIBE(PopupController) {
  FIELDS(actionsContainer, neutralButtonProtoform, negativeButtonProtoform);
  FIELD(chevron).Optional();
  METHOD(Close);
}

// Gives null when the target has no rectangle or no canvas, so callers have to check the result.
PopupController* PopupController::Open(const engine::Component& target, const std::vector<PopupButton>& actions) {
  auto* area = target.Get<RectTransform>();
  auto* canvas = area ? area->Canvas() : nullptr;
  auto* menu = canvas ? engine::content.New<PopupController>(&canvas->Object()) : nullptr;
  if (!menu) return nullptr;
  menu->SetActions(actions);
  menu->Show(target.Object());
  return menu;
}

void PopupController::SetActions(const std::vector<PopupButton>& actions) {
  for (const PopupButton& action : actions) {
    if (action.What == PopupButton::Kind::None) throw std::invalid_argument("Unknown popup action");
    auto& protoform = action.What == PopupButton::Kind::Negative ? negativeButtonProtoform : neutralButtonProtoform;
    engine::SceneObject& object = engine::world.Instantiate(*protoform, actionsContainer.get());
    object.GetInChildren<engine::ui::Text>()->Show(action.Title);
    auto* button = object.Get<engine::ui::Button>();
    button->SetInteractable(action.IsActive);
    object.SetActive(true);
    button->OnClick.Add(this, [this, onClick = action.OnClick] {
      engine::Ref<PopupController> self = this;
      if (onClick) onClick();
      // The action may have taken the menu down itself, so the reference is asked first.
      if (self) Close();
    });
  }
}

void PopupController::Show(const engine::SceneObject& target) {
  auto *place = target.Get<RectTransform>(), *list = actionsContainer->Get<RectTransform>();
  if (!place || !list) return;
  engine::Vec2 position = place->ScreenPosition();
  list->RebuildNow();
  list->SetScreenPosition(position);
  if (auto* tip = chevron ? chevron->Get<RectTransform>() : nullptr) tip->SetScreenPosition(position);
  FixY();

  // Keeps the list inside the canvas at the sides and the bottom, too.
  auto* canvas = list->Canvas();
  list->RebuildNow();
  engine::ui::Box box = list->OnCanvas();
  engine::Vec2 size = canvas->Size(), way;
  constexpr float margin = 8;
  if (box.Left < margin) way.x = margin - box.Left;
  // On a canvas 800 wide, a right edge at 820 gives 800 - 8 - 820 = -28. This test comes after the
  // left one, so a list too wide for both margins keeps to the right.
  if (box.Right > size.x - margin) way.x = size.x - margin - box.Right;
  if (box.Bottom > size.y - margin) way.y = box.Bottom - size.y + margin;
  if (way != engine::Vec2{}) list->SetAnchoredPosition(list->AnchoredPosition() + way);
}

void PopupController::FixY() {
  auto* list = actionsContainer->Get<RectTransform>();
  list->RebuildNow();
  auto anchors = list->Anchors();
  // With height 200, pivot 0.5 and position -50 the top is -50 + 100 = 50; against a limit of 0
  // the list goes down by 50.
  float top = anchors.Position.y + list->Height() * (1 - anchors.Pivot.y);
  // Positions count from the list's anchor, so this is where the parent's top is.
  float limit = list->Parent() ? list->Parent()->Height() * (1 - anchors.Max.y) : 0;
  if (top > limit) list->SetLocalPosition(list->LocalPosition() - engine::Vec2{0, top - limit});
}

bool PopupController::OnPointer(const engine::ui::PointerEvent& event) {
  using Kind = engine::ui::PointerEvent::Kind;
  // A click that hits the container itself leaves the menu open.
  if (event.What == Kind::Click && event.Hit != actionsContainer.get()) Close();
  return event.What != Kind::Enter && event.What != Kind::Exit;
}

void PopupController::Close() {
  engine::Ref<PopupController> self = this;
  OnClose();
  // A listener of OnClose may already have destroyed the menu.
  if (self) engine::world.Destroy(&Object());
}

}  // namespace Drav::UI
