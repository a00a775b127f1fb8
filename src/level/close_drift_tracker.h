#pragma once
// Points for drifting close along walls and barriers: the nearer side of the car feels for an obstacle, and as long as
// the slide goes on beside it a bonus grows, with a line from the car to the wall.
#include "engine/render/effects.h"
#include "engine/ui/graphics.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/layout_helpers.h"
#include "vehicle/close_drift.h"
#include "vehicle/vehicle.h"

namespace Drav::Gameplay::Drift {
class VehicleDriftTracker;
}
namespace Drav::Gameplay::VehicleManagment {
class LevelManager;
}

namespace Drav::Gameplay::Drift::CloseDrift {

enum class CloseDriftState : uint8_t { TriggerFinding, Raycasting };

class VehicleCloseDriftTracker : public engine::Component {
  CLASS(VehicleCloseDriftTracker, engine::Component)
 public:
  using Vehicle = Drav::VehicleManagment::Vehicle;
  int CurrentScore = 0;                         // since the car came close to this wall
  engine::Event<engine::Vec3, int> OnTracking;  // where the label belongs, and the bonus so far
  engine::Event<> OnHideVisuals;
  engine::Event<int> OnEndingCloseDrift, OnChangeTotalScore;

  // Follows the level's car, as soon as there is one.
  engine::Task<void> InitAsync(engine::Ref<VehicleManagment::LevelManager> levelManager, engine::CancelToken token);
  void SetState(CloseDriftState state);
  CloseDriftState State() const { return m_CurState; }

 protected:
  void OnStart() override;
  void OnUpdate() override;

 private:
  void EnterState();
  void ExitState();
  void FollowDrift(float seconds);
  void Raycast(float seconds);
  void Found(std::span<engine::Collider* const> colliders, bool isRight);
  void SetTriggers(bool active);
  void HideVisuals();

  engine::Ref<Drav::VehicleManagment::Drift::CloseDrift::VehicleCloseDriftHolder> m_Holder;
  engine::Ref<Vehicle> m_Vehicle;
  engine::Ref<VehicleDriftTracker> m_DriftTracker;
  engine::Ref<engine::LineRenderer> m_ProtoformLineRenderer, m_LineRendererInstance;
  engine::Connections m_Triggers;
  CloseDriftState m_CurState = CloseDriftState::TriggerFinding;
  int m_TotalScore = 0;
  float m_ScoreRest = 0;  // the fraction of a point that a frame left over
  float m_CurrentWaitDriftTime = 0, m_RigntLerpValueByAngle = 0.5f, m_LeftLerpValueByAngle = 0.5f;
  bool m_IsDrifting = false, m_IsRightSide = false;
};

namespace UI {

class CloseDriftPanel : public Drav::UI::BasePanel {  // the number beside the wall
  CLASS(CloseDriftPanel, Drav::UI::BasePanel)
 public:
  void SetInfo(const engine::Vec3& targetPosition, int score);
  void Hide();

 private:
  engine::Routine Fade(bool in);
  float m_DurationShow = 1, m_DurationHide = 2;  // seconds
  float m_SizePanelInPercent = 10;               // of the screen's height
  engine::Ref<ClampedRectScreenBounds> m_ScreenBounds;
  engine::Ref<engine::ui::RectTransform> m_RectTransform;
  engine::Ref<engine::ui::Text> m_TextScore;
  engine::RoutineHandle m_Fading;
  bool m_IsHiding = false;
};

}  // namespace UI
}  // namespace Drav::Gameplay::Drift::CloseDrift
