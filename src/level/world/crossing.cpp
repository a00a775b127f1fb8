/*
 * Runs a level crossing from the progress of one train. Each report of progress is checked against
 * the listed paths and stretches, and only a change between outside and inside leads to Enter or
 * Exit. These move the barriers, fire the wired events and start or stop the blinking. TownRailway
 * supplies the rails from the town.
 */
#include "level/world/crossing.h"

#include "recipes/town.h"

namespace Drav::Gameplay::Environment::SplineTraffic {

DESCRIBE(CsrossindData) { FIELDS(Path, m_ProgressStart, m_ProgressEnd); }
DESCRIBE(TrainsCrossing) {
  FIELDS(m_Vehicle, m_Data, m_BarriersAnimatorsOpen, m_BarriersAnimatorsClose, m_LightObjects);
  FIELDS(m_BlinkingRate, m_OnEnter, m_OnExit);
}
DESCRIBE(TownRailway) { d.Order(55); }  // after the town

void TownRailway::OnCreate() {
  // Each town found overwrites Points, so the last one counts.
  for (auto* town : engine::world.FindAll<engine::Town>()) Points = town->Railway();
}

void TrainsCrossing::OnStart() {
  m_CullingObject = Object().GetOrAdd<CullingObject>();
  if (m_LightObjects.empty()) m_LightObjects = Props::FindLamp(Object(), "signal red");
  m_Vehicle->OnProgressChanged.Add(this, &TrainsCrossing::VehicleProgressChanged);
  // Comes after the search for lamps, so that those found by default start dark too.
  SetValue(false);
}

bool TrainsCrossing::IsValidPath(const SplinePath* path) const {
  for (const CsrossindData& data : m_Data)
    if (data.Path == path) return true;
  return false;
}
bool TrainsCrossing::IsInside(float progress) const {
  for (const CsrossindData& data : m_Data)
    if (data.Inside(progress)) return true;
  return false;
}

void TrainsCrossing::VehicleProgressChanged(float progress) {
  // Progress on a path not listed changes nothing, not even the remembered state.
  if (!IsValidPath(m_Vehicle->CurrentPath.get())) return;
  m_IsInside = IsInside(progress);
  // The exchange stores the new state and gives back the old one. For a stretch from 0.4 to 0.6,
  // progress 0.39, 0.41, 0.5, 0.61 calls Enter at 0.41, nothing at 0.5 and Exit at 0.61.
  if (m_IsInside == std::exchange(m_PreviouseIsInside, m_IsInside)) return;
  if (m_IsInside)
    Enter();
  else
    Exit();
}

void TrainsCrossing::Enter() {
  m_OnEnter();
  for (auto& barrier : m_BarriersAnimatorsClose) barrier->Play();
  Blink(m_Blinking.Restart());
  m_IsOpened = true;
}
void TrainsCrossing::Exit() {
  m_IsOpened = false;
  m_OnExit();
  // Cancelled before the lamps go dark below, so that no later blink lights them again.
  m_Blinking.Cancel();
  for (auto& barrier : m_BarriersAnimatorsOpen) barrier->Play();
  SetValue(false);
}

engine::Task<void> TrainsCrossing::Blink(engine::CancelToken token) {
  // Has no end of its own and stops through the token. The state flips even while culled, so the
  // rhythm is kept; at a rate of 0.5 a full cycle takes one second.
  for (bool isOn = true;; isOn = !isOn) {
    if (!m_CullingObject->IsCulled) SetValue(isOn);
    co_await engine::Delay(m_BlinkingRate, engine::Clock::Game, token);
  }
}

std::vector<engine::Pose> TrainsCrossing::Barriers() const {
  std::vector<engine::Pose> poses;
  if (!m_IsOpened) return poses;
  for (const auto& barrier : m_BarriersAnimatorsClose) poses.push_back(barrier->Object().Pose());
  return poses;
}

}  // namespace Drav::Gameplay::Environment::SplineTraffic
