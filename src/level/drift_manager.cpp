/*
 * Connects the level's drift tracker with the drift panel and the gameplay events. Initialize just
 * waits for the signal that drift physics was set; InitializeDriftPhysics then fetches tracker and
 * panel. From there the tracker's events drive Start, Refresh and End.
 */
#include "level/drift_manager.h"

#include "foundation/extensions.h"
#include "level/drift_tracker.h"
#include "level/level_manager.h"
#include "vehicle/gameplay_events.h"

namespace Drav::Gameplay::Drift {

using Events::GameplayEvents;

DESCRIBE(DriftManager) {}

namespace UI {

DESCRIBE(DriftScorePanel) { FIELDS(m_TextScore, m_TextMultiplayer, m_SliderWaitTime, m_UiAnimatorMultiplayer); }
DESCRIBE(DriftPanel) { FIELDS(DriftScorePanel, Mode); }

DriftScorePanel& DriftScorePanel::SetTextScore(std::string_view text) {
  m_TextScore->ShowPlain(text);
  return *this;
}
DriftScorePanel& DriftScorePanel::SetTextMultiplayer(std::string_view text) {
  m_TextMultiplayer->ShowPlain(text);
  return *this;
}
DriftScorePanel& DriftScorePanel::PlayAnimationMultiplayer() {
  m_UiAnimatorMultiplayer->Play();
  return *this;
}
DriftScorePanel& DriftScorePanel::SetValieSliderWaitTime(float value) {
  // The tracker's value can leave the range: if a break of 2 s has run to 2.02 s, it sends -0.01,
  // which shows as 0.
  m_SliderWaitTime->Set(engine::Clamp01(value));
  return *this;
}

}  // namespace UI

void DriftManager::Initialize() {
  GameplayEvents::OnSetVehicleDriftPhysics.Add(this, &DriftManager::InitializeDriftPhysics);
}

void DriftManager::InitializeDriftPhysics() {
  VehicleDriftTracker& tracker = EntryPoint::Get<LevelManager>()->GetOrAddDriftTracker();
  // This method runs on every such signal. Attaching the handlers again would report the same
  // points twice.
  if (!m_DriftTracker) {
    m_DriftTracker = tracker;
    tracker.OnDriftStart.Add(this, &DriftManager::Start);
    tracker.OnDriftEnd.Add(this, &DriftManager::End);
    tracker.OnAddScore.Add(this, [](float points) { GameplayEvents::DriftAddScore(points); });
    tracker.OnChangeScore.Add(this, [this](float) { Refresh(); });
    tracker.OnChangeDriftTimePercent.Add(this, [this](float) { Refresh(); });
    tracker.OnChangeMultiplier.Add(this, [this](float) {
      // The tracker also sends a multiplier when it resets after a drift. End has closed the panel
      // by then, so nothing is animated.
      if (!m_DriftPanel->IsOpen()) return;
      Refresh();
      m_DriftPanel->DriftScorePanel->PlayAnimationMultiplayer();
    });
  }
  if (!m_DriftPanel) m_DriftPanel = Drav::UI::Panels::Get<UI::DriftPanel>();
  m_DriftPanel->Mode = EntryPoint::Get<LevelManager>()->CurrentMode;
  m_DriftPanel->Close();
  // A drift that already runs won't raise OnDriftStart again, so the panel is reopened by hand.
  if (tracker.IsDrifting) Start();
}

void DriftManager::Start() {
  GameplayEvents::StartDrift();
  m_DriftPanel->Open();
  Refresh();
}

void DriftManager::Refresh() {
  // The tracker sends its waiting percentage between drifts, too; those calls end here.
  if (!m_DriftPanel->IsOpen() || !m_DriftTracker->IsDriftingTime) return;
  m_DriftPanel->DriftScorePanel
      ->SetTextScore(IntExtensions::ToNumberString(engine::RoundToInt(m_DriftTracker->CurrentScore)))
      .SetTextMultiplayer(fmt::format("x{}", m_DriftTracker->CurrentMultiplier))
      .SetValieSliderWaitTime(m_DriftTracker->DriftTimePercent);
}

void DriftManager::End() {
  GameplayEvents::EndDrift();
  // The tracker updates BestScore before it raises OnDriftEnd, so this drift is already
  // considered.
  GameplayEvents::LeaderboardDriftScore(int(m_DriftTracker->BestScore));
  m_DriftPanel->Close();
}

}  // namespace Drav::Gameplay::Drift
