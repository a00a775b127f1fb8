/*
 * Keeps a pooled icon on the screen for each listed target. Showing or hiding a target adds it to
 * the manager's list or takes it out; from then on the manager polls. In each late update it drops
 * targets whose component has died, shrinks the icons of invisible ones and places the rest.
 * Placing picks the inside or outside look, clamps the icon into the view, turns the arrow and
 * sizes the icon by distance. An icon from the pool may carry its last state, so Init has to run
 * first.
 */
#include "foundation/ui/screen_space_target_indicator.h"

#include <cmath>

#include "engine/input/display.h"
#include "foundation/object_pool_system.h"

namespace ScreenSpaceTargetIndicator {

using Drav::ObjectPoolSystem;
using engine::Vec2;
using engine::Vec3;

DESCRIBE_AS(Target, "ScreenSpaceTarget") { FIELDS(m_Offset); }
DESCRIBE(UiPointerIcon) {
  FIELDS(m_Rect, m_Content, m_InCamViewParent, m_OutOfCamViewParent, m_ImageInCamViewTarget, m_ImageOutOfCamViewArrow);
  FIELDS(m_ImageOutOfCamViewTarget);
}
DESCRIBE(PointerManager) {
  FIELDS(m_TargetInCamView, m_TargetOutOfCamView, m_ArrowOutOfCamView, m_PointerProtoform, m_StartingPoolSize);
  FIELDS(m_MinSizePointerInPercent, m_MaxSizePointerInPercent, m_AddAngle, m_OffsetViewRightLeftInPercent);
  FIELDS(m_OffsetViewUpDownInPercent, m_IsShowDebug);
}

void Target::Show() {
  if (!IsHide) return;
  IsHide = false;
  if (auto* manager = PointerManager::Instance()) manager->AddToList(this);
}
// The icon goes straight back to the pool, without shrinking; that is for targets that stay listed
// but report themselves invisible.
void Target::Hide() {
  if (IsHide) return;
  IsHide = true;
  if (auto* manager = PointerManager::Instance()) manager->RemoveFromList(this);
}

// ---- Icons ----

void UiPointerIcon::Init(engine::ui::Picture inCamViewTarget, engine::ui::Picture outOfCamViewArrow,
                         engine::ui::Picture outOfCamViewTarget) {
  m_ImageInCamViewTarget->Show(inCamViewTarget);
  m_ImageOutOfCamViewArrow->Show(outOfCamViewArrow);
  m_ImageOutOfCamViewTarget->Show(outOfCamViewTarget);
  // The pool may have taken it back while it grew or shrank.
  m_ScaleSteprun.Stop();
  // Set directly, so the icon stands at full size at once and the next Show has nothing to start.
  IsShow = true;
  m_Content->Object().SetActive(true);
  m_Content->SetScale(1);
}
void UiPointerIcon::Show() {
  if (IsShow) return;
  IsShow = true;
  m_ScaleSteprun.Stop();
  m_ScaleSteprun = StartRoutine(Scale(true));
}
void UiPointerIcon::Hide() {
  if (!IsShow) return;
  IsShow = false;
  // A routine still growing the icon would set the scale against the new one.
  m_ScaleSteprun.Stop();
  m_ScaleSteprun = StartRoutine(Scale(false));
}
engine::Routine UiPointerIcon::Scale(bool show) {
  constexpr float speed = 4;  // a quarter of a second
  // An earlier shrink left the content switched off.
  if (show) m_Content->Object().SetActive(true);
  for (float t = 0; t < 1; t += engine::loop.Time.Delta * speed) {
    m_Content->SetScale(show ? t : 1 - t);
    co_await engine::NextFrame();
  }
  if (show)
    m_Content->SetScale(1);
  else
    m_Content->Object().SetActive(false);
}
void UiPointerIcon::UpdateState(PointerState state) {
  m_State = state;
  m_InCamViewParent->SetActive(state == PointerState::InCameraView);
  m_OutOfCamViewParent->SetActive(state == PointerState::OutOfCameraView);
}

// ---- The manager ----

void PointerManager::OnCreate() {
  if (RemoveIfSurplus()) return;
  m_Camera = engine::Camera::Main();
  ObjectPoolSystem::Create(*m_PointerProtoform, &Object(), m_StartingPoolSize);
}
void PointerManager::AddToList(ITarget* target) {
  if (!target || IconOf(target)) return;
  auto* icon = ObjectPoolSystem::Instantiate(*m_PointerProtoform, &Object()).Get<UiPointerIcon>();
  icon->Init(m_TargetInCamView, m_ArrowOutOfCamView, m_TargetOutOfCamView);
  // A target that is no component can't be watched for its death, so its owner has to call
  // RemoveFromList before deleting it.
  auto* component = dynamic_cast<engine::Component*>(target);
  m_Dictionary.push_back({target, component, component != nullptr, icon});
}
UiPointerIcon* PointerManager::IconOf(ITarget* target) const {
  for (const Entry& entry : m_Dictionary)
    if (entry.Target == target) return entry.Icon.get();
  return nullptr;
}
void PointerManager::Remove(Entry& entry) {
  if (entry.Icon) ObjectPoolSystem::Disable(entry.Icon.get());
  // Only marks the entry. Erasing here would break the loops of the callers, which sweep out
  // marked entries afterwards.
  entry.Target = nullptr;
}
void PointerManager::RemoveFromList(ITarget* target) {
  for (Entry& entry : m_Dictionary)
    if (entry.Target == target) Remove(entry);
  std::erase_if(m_Dictionary, [](const Entry& entry) { return !entry.Target; });
}
bool PointerManager::IsBehind(const Vec3& point) const {
  // The dot product is negative against the viewing direction: facing (0, 0, 1), a point 5 units
  // behind gives -5. Without a camera nothing counts as behind.
  return m_Camera && Dot(m_Camera->Object().Forward(), point - m_Camera->Object().Position()) < 0;
}

void PointerManager::OnLateUpdate() {
  if (!m_Camera) m_Camera = engine::Camera::Main();
  if (!m_Camera) return;
  Vec2 screen{float(engine::display.Width), float(engine::display.Height)};
  for (Entry& entry : m_Dictionary) {
    // This has to be tested first, because Target is a plain pointer that dangles once its
    // component is gone.
    if (entry.IsComponent && !entry.Alive)
      Remove(entry);
    else if (!entry.Target->IsVisible())
      entry.Icon->Hide();
    else
      entry.Icon->Show(), Place(entry, screen);
  }
  std::erase_if(m_Dictionary, [](const Entry& entry) { return !entry.Target; });
}

void PointerManager::Place(const Entry& entry, Vec2 screen) {
  const float least = m_MinSizePointerInPercent / 100 * screen.y, most = m_MaxSizePointerInPercent / 100 * screen.y;
  const float offsetX = m_OffsetViewRightLeftInPercent / 100 * screen.x,
              offsetY = m_OffsetViewUpDownInPercent / 100 * screen.y;
  // Half of each offset goes to either side: 30 percent of 1000 pixels is 300, so the view runs
  // from 150 to 850.
  const engine::Rect view{offsetX / 2, offsetY / 2, screen.x - offsetX, screen.y - offsetY};
  ShowDebug(view);

  UiPointerIcon& icon = *entry.Icon;
  Vec3 place = entry.Target->Position(), eye = m_Camera->Object().Position(), seen = m_Camera->WorldToScreen(place);
  Vec2 reference{seen.x, seen.y}, at = reference;
  float upDown = 1;
  if (IsBehind(place)) {
    icon.UpdateState(PointerState::OutOfCameraView);
    // The camera sees mirrored what is behind it. Straight behind counts as left, or the icon would jump to and fro
    // while somebody follows the player.
    const bool isRight = seen.x < screen.x / 4;
    // On a screen 1000 wide, seen.x = 200 gives 1800 and ends at the right edge, while 600 gives
    // -600 and ends at the left.
    reference = {(isRight ? 2 * screen.x : 0) - seen.x, -seen.y};
    at = {reference.x, 0};
    if (eye.y <= place.y) at.y = screen.y - offsetY, upDown = -1;
  } else {
    icon.UpdateState(view.Contains(at) ? PointerState::InCameraView : PointerState::OutOfCameraView);
  }

  // std::clamp must not be given a low bound above the high one, which happens when the icon is
  // larger than the view. This version then still returns one of the two bounds.
  auto clampInside = [](float value, float low, float high) { return value < low ? low : value > high ? high : value; };
  float halfWidth = icon.Rect().Width() / 2, halfHeight = icon.Rect().Height() / 2;
  at.x = clampInside(at.x, view.x + halfWidth, view.Max().x - halfWidth);
  at.y = clampInside(at.y, view.y + halfHeight, view.Max().y - halfHeight);

  // The arrow points from the clamped icon towards the unclamped point. For a point in front and
  // straight to the right atan2 gives 0, so with m_AddAngle at 180 the turn is -180.
  float angle = std::atan2(reference.y - at.y, reference.x - at.x) * engine::RadToDeg * upDown - m_AddAngle;
  icon.Arrow().SetTurn(angle);
  constexpr float shrinkPerMeter = 0.25f;
  // On a screen 1000 high the default bounds are 250 and 500: a distance of 400 gives 500 - 100 =
  // 400, and from 1000 on the side stays 250. The minimum must not exceed the maximum, as
  // std::clamp requires.
  float side = std::clamp(most - shrinkPerMeter * Distance(eye, place), least, most);
  icon.Rect().SetSizeDelta({side, side});
  icon.Content().SetSizeDelta({side, side});
  icon.Content().SetAnchoredPosition({-side / 2, -side / 2});
  icon.Rect().SetAnchoredPosition(at);
}

void PointerManager::ShowDebug(const engine::Rect& view) {
  if (!m_IsShowDebug) {
    if (m_DebugRectTransform) m_DebugRectTransform->Object().SetActive(false);
    return;
  }
  if (!m_DebugRectTransform) {
    engine::SceneObject& object = engine::world.Create("rect debug", &Object());
    m_DebugRectTransform = object.Add<engine::ui::RectTransform>();
    object.Add<engine::ui::Plate>().SetFill(engine::Color{0, 0.6f, 1, 0.4f});
  }
  m_DebugRectTransform->Object().SetActive(true);
  // With both anchors and the pivot at zero, position and size are plain offsets from the parent's
  // corner.
  m_DebugRectTransform->SetAnchors({{0, 0}, {0, 0}, {0, 0}, view.Min(), view.Size()});
}

}  // namespace ScreenSpaceTargetIndicator
