/*
 * Pays a bonus for sliding close to a wall, by switching between two states. While the car drifts,
 * triggers on both sides look for an obstacle; the side that finds one then casts a ray each
 * frame, and points grow as long as the wall is near. Leaving the ray state pays the points out to
 * the drift tracker. The label on screen is driven only through the tracker's events.
 */
#include "level/close_drift_tracker.h"

#include "engine/render/camera.h"
#include "engine/ui/canvas.h"
#include "foundation/utility.h"
#include "level/drift_tracker.h"
#include "level/level_manager.h"
#include "vehicle/gameplay_events.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::Drift::CloseDrift {

using engine::Clamp01;
using engine::Vec3;

DESCRIBE(VehicleCloseDriftTracker) { FIELD(m_ProtoformLineRenderer); }

void VehicleCloseDriftTracker::OnStart() {
  auto* panel = &Drav::UI::Panels::Get<UI::CloseDriftPanel>();
  panel->Close();
  OnTracking.Add(panel, &UI::CloseDriftPanel::SetInfo);
  OnHideVisuals.Add(panel, &UI::CloseDriftPanel::Hide);
  OnEndingCloseDrift.Add(this, [this](int score) {  // it belongs to the drift that earned it, never to the next one
    if (m_DriftTracker->IsDriftingTime) m_DriftTracker->AddCloseScore(float(score));
  });
  auto follow = [this] { InitAsync(EntryPoint::Get<LevelManager>(), LifeToken()).Detach(); };
  Events::GameplayEvents::OnSetNewVehicle.Add(this, [follow](Vehicle&) { follow(); });
  follow();
}

engine::Task<void> VehicleCloseDriftTracker::InitAsync(engine::Ref<LevelManager> levelManager,
                                                       engine::CancelToken token) {
  co_await engine::Until([levelManager] { return bool(levelManager->SelectedVehicle); }, token);
  // The old car's triggers and connections go before m_Holder is replaced; afterwards they would
  // be out of reach.
  SetTriggers(false);
  m_Triggers.Clear();
  m_Vehicle = levelManager->SelectedVehicle;
  m_DriftTracker = levelManager->GetOrAddDriftTracker();
  m_Holder = m_Vehicle->VehicleHolderCloseDrift;
  if (m_LineRendererInstance) engine::world.Destroy(&m_LineRendererInstance->Object());
  m_LineRendererInstance = engine::world.Instantiate(*m_ProtoformLineRenderer, &m_Holder->Object());
  m_Triggers += m_Holder->m_TriggerR->OnStay.Add(this, [this](auto found) { Found(found, true); });
  m_Triggers += m_Holder->m_TriggerL->OnStay.Add(this, [this](auto found) { Found(found, false); });
  // This comes last because it may end a bonus still running from the previous car, and hiding the
  // visuals needs the new line.
  SetState(CloseDriftState::TriggerFinding);
}

void VehicleCloseDriftTracker::SetTriggers(bool active) {
  if (!m_Holder) return;  // it goes with its car
  for (auto& trigger : {m_Holder->m_TriggerR, m_Holder->m_TriggerL}) trigger->Object().SetActive(active);
}

void VehicleCloseDriftTracker::SetState(CloseDriftState state) {
  ExitState();
  m_CurState = state;
  EnterState();
}

void VehicleCloseDriftTracker::EnterState() {
  // Only switching off happens here. OnUpdate switches the triggers on, and only during a drift.
  if (m_CurState == CloseDriftState::Raycasting)
    SetTriggers(false);
  else
    HideVisuals();
}

void VehicleCloseDriftTracker::ExitState() {
  if (m_CurState != CloseDriftState::Raycasting) return;
  // Cleared before the events, so listeners already see 0. With a total of 100 and 40 just
  // finished, they get 40 and then 140; with nothing finished, only the total of 100 is sent.
  int finished = std::exchange(CurrentScore, 0);
  m_TotalScore = std::max(finished + m_TotalScore, 0);
  if (finished > 0) OnEndingCloseDrift(finished);
  if (m_TotalScore > 0) OnChangeTotalScore(m_TotalScore);
}

void VehicleCloseDriftTracker::HideVisuals() {
  OnHideVisuals();
  m_LineRendererInstance->SetEnabled(false);
}

void VehicleCloseDriftTracker::Found(std::span<engine::Collider* const> colliders, bool isRight) {
  // The first side to find something wins: the state changes at once, and the other side's report
  // is ignored until the ray state ends.
  if (m_CurState != CloseDriftState::TriggerFinding) return;
  bool obstacle = std::ranges::any_of(colliders, [this](engine::Collider* collider) {
    return collider && !collider->IsTrigger() && !m_Vehicle->IsMyColliderAll(collider);
  });
  if (!obstacle) return;
  m_IsRightSide = isRight;
  SetState(CloseDriftState::Raycasting);
}

void VehicleCloseDriftTracker::FollowDrift(float seconds) {
  if (m_DriftTracker->IsDrifting) {
    m_CurrentWaitDriftTime = 0;
    m_IsDrifting = true;
  } else if (m_IsDrifting) {
    m_CurrentWaitDriftTime += seconds;
    // A short break doesn't end the drift. With a wait time of 1 second, two breaks of 0.6 with
    // drifting between them both pass, because drifting sets the wait back to 0.
    if (m_CurrentWaitDriftTime <= m_Holder->Config->DriftWaitTime) return;
    m_IsDrifting = false;
    m_CurrentWaitDriftTime = 0;
  }
}

void VehicleCloseDriftTracker::OnUpdate() {
  if (!m_Vehicle) return;  // it is still being made
  float seconds = engine::loop.Time.Delta;
  FollowDrift(seconds);
  if (m_CurState == CloseDriftState::TriggerFinding)
    SetTriggers(m_IsDrifting);
  else
    Raycast(seconds);
}

void VehicleCloseDriftTracker::Raycast(float seconds) {
  const auto& rules = *m_Holder->Config;
  const Kiv::CarController& car = *m_Vehicle->CarController;
  // Leaving the state here is what pays out the bonus.
  if (!m_IsDrifting || car.SpeedInHour() < rules.MinSpeedCar) return SetState(CloseDriftState::TriggerFinding);

  Vec3 way = Normalized(car.RB->Velocity());
  // Without height the ray runs level, even on a slope.
  way.y = 0;
  // The angle of the slide decides which point of the car's side is nearest to the wall.
  float angle = m_DriftTracker->VelocityAngle, widest = rules.VehacleDriftAngle;
  float follow = Clamp01(rules.SpeedRayMovement * seconds);
  // Maps the angle from -widest..widest to 0..1, mirrored for the left side, so widest must not be
  // 0. With widest at 60, an angle of 30 aims at 0.75 on the right and 0.25 on the left. Each
  // frame covers just a part of the way there, so the ray's origin glides along the side instead
  // of jumping.
  m_RigntLerpValueByAngle += (Clamp01((angle + widest) / (2 * widest)) - m_RigntLerpValueByAngle) * follow;
  m_LeftLerpValueByAngle += (Clamp01((widest - angle) / (2 * widest)) - m_LeftLerpValueByAngle) * follow;
  std::vector<Vec3> side;
  for (auto& point : m_IsRightSide ? m_Holder->m_LocalPointsR : m_Holder->m_LocalPointsL)
    side.push_back(point->Position());
  Vec3 origin =
      Utility::InterpolatePointsByLenght(side, m_IsRightSide ? m_RigntLerpValueByAngle : m_LeftLerpValueByAngle);
  Vec3 direction = engine::Quat::AngleAxis(m_IsRightSide ? rules.AddRayAngle : -rules.AddRayAngle, Vec3::Up) * way;

  engine::RayHit hit;
  bool near =
      RaycastWithIgnoreList(origin, direction, hit, rules.RayLenght, rules.LayerMask, m_Vehicle->VehicleAllColliders) &&
      Distance(origin, hit.Point) < rules.MaxRayLenght;
  // A gap in the wall only hides the visuals. The state and CurrentScore stay, so the bonus goes
  // on growing when the wall is near again.
  if (!near) return HideVisuals();
  m_LineRendererInstance->SetEnabled(true);
  const engine::SceneObject& line = m_LineRendererInstance->Object();
  m_LineRendererInstance->SetPosition(0, line.ToLocal(origin));
  m_LineRendererInstance->SetPosition(1, line.ToLocal(hit.Point));
  // Whole points are paid and the rest is carried over. At 100 points a second and frames of 0.016
  // seconds, the first frame gives 1.6: 1 is added and 0.6 kept; the next reaches 2.2 and adds 2.
  // Plain rounding down would lose the fractions.
  m_ScoreRest += seconds * float(rules.ScoreMultiplier);
  CurrentScore += int(m_ScoreRest);
  m_ScoreRest -= std::floor(m_ScoreRest);
  constexpr int worthShowing = 11;
  // Smaller scores still count, they just have no label.
  if (CurrentScore >= worthShowing)
    OnTracking(
        origin + Vec3::Up * rules.OffsetPositionTextY + Normalized(hit.Point - origin) * rules.OffsetPositionTextX,
        CurrentScore);
}

namespace UI {

DESCRIBE(CloseDriftPanel) {
  FIELDS(m_DurationShow, m_DurationHide, m_SizePanelInPercent, m_ScreenBounds, m_RectTransform, m_TextScore);
}

void CloseDriftPanel::SetInfo(const Vec3& targetPosition, int score) {
  engine::Camera* camera = engine::Camera::Main();
  if (!camera) {
    return engine::LogError("[CloseDriftPanel], No main camera found. You should add main camera to scene.");
  }
  // This is called every frame beside a wall, so the fade starts only if the panel is closed or on
  // its way out.
  if (!IsOpen() || m_IsHiding) {
    Open();
    m_IsHiding = false;
    m_Fading.Stop();
    m_Fading = StartRoutine(Fade(true));
  }
  float side = Utility::CalculatePercentage(m_RectTransform->Canvas()->Size().y, m_SizePanelInPercent);
  m_RectTransform->SetSizeDelta({side, side});
  Vec3 seen = camera->WorldToScreen(targetPosition);
  m_RectTransform->SetScreenPosition(m_ScreenBounds->Clamp({seen.x, seen.y}, *m_RectTransform));
  m_TextScore->Show(std::to_string(score));
}

void CloseDriftPanel::Hide() {
  // Every frame without a near wall calls this too; without the check the fade would restart each
  // time and never end.
  if (!IsOpen() || m_IsHiding) return;
  m_IsHiding = true;
  m_Fading.Stop();
  m_Fading = StartRoutine(Fade(false));
}

engine::Routine CloseDriftPanel::Fade(bool in) {
  float duration = in ? m_DurationShow : m_DurationHide;
  for (float passed = 0; passed < 1;) {
    // Passed is a share of the fade, not seconds: a duration of 2 and a frame of 0.02 add 0.01.
    // The cap makes it end exactly at full or no opacity.
    passed = std::min(1.f, passed + engine::loop.Time.Delta / duration);
    Get<engine::ui::CanvasGroup>()->SetAlpha(in ? passed : 1 - passed);
    co_await engine::NextFrame();
  }
  if (in) co_return;
  m_IsHiding = false;
  Close();
}

}  // namespace UI
}  // namespace Drav::Gameplay::Drift::CloseDrift
