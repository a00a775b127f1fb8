#pragma once
// Where rails cross a street: barriers close and lamps blink while a train is near.
#include "foundation/ui/small_animations.h"
#include "level/world/spline_vehicle.h"
#include "level/world/traffic_lights.h"

namespace Drav::Gameplay::Environment::SplineTraffic {

// The rails of the level's town.
class TownRailway : public SplineContainer {
  CLASS(TownRailway, SplineContainer)
 protected:
  void OnCreate() override;
};

struct CsrossindData {
  CLASS(CsrossindData, void)
 public:
  engine::Ref<SplinePath> Path;
  bool Inside(float progress) const { return m_ProgressStart <= progress && progress <= m_ProgressEnd; }
  float m_ProgressStart = 0, m_ProgressEnd = 1;
};

class TrainsCrossing : public engine::Component {
  CLASS(TrainsCrossing, engine::Component)
 public:
  void VehicleProgressChanged(float progress);
  std::vector<engine::Pose> Barriers() const;  // the closed ones; their arms reach to the right

 protected:
  void OnStart() override;

 private:
  bool IsValidPath(const SplinePath* path) const;
  bool IsInside(float progress) const;
  void Enter();
  void Exit();
  void SetValue(bool isOn) { Props::SetLamp(m_LightObjects, isOn ? 1.f : 0.f); }
  engine::Task<void> Blink(engine::CancelToken token);

  engine::Ref<RigibodySplineVehicle> m_Vehicle;
  std::vector<CsrossindData> m_Data;
  std::vector<engine::Ref<Rotator>> m_BarriersAnimatorsOpen, m_BarriersAnimatorsClose;
  std::vector<Props::MaterialData> m_LightObjects;  // by default all red lamps below
  float m_BlinkingRate = 0.5f;
  engine::Ref<CullingObject> m_CullingObject;
  engine::Wiring m_OnEnter, m_OnExit;
  engine::CancelSource m_Blinking;
  bool m_IsInside = false, m_PreviouseIsInside = false;
  bool m_IsOpened = false;  // open to the train: the barriers are down
};

}  // namespace Drav::Gameplay::Environment::SplineTraffic
