#pragma once
// Traffic lights for two crossing directions, and the start light of the drag strip. A lamp is a part of a mesh whose
// glow is switched; while its object is culled, changes are only remembered.
#include "foundation/singletons.h"
#include "level/culling.h"
#include "vehicle/light_groups.h"

namespace Drav::Gameplay::Props {

using Drav::VehicleManagment::MaterialData;
using Environment::CullingObject;

enum class TrafficDirection : uint8_t { X, Z };
ENUM(TrafficDirection, X, Z)

// Sets the glow of all parts of a lamp.
void SetLamp(const std::vector<MaterialData>& lamp, float emission);
// The parts of a mesh that have one of the materials, as a lamp.
std::vector<MaterialData> FindLamp(engine::SceneObject& object, std::string_view material);

class TrafficLight : public engine::Component {
  CLASS(TrafficLight, engine::Component)
 public:
  Props::TrafficDirection TrafficDirection = Props::TrafficDirection::X;

  void Initialize();
  void RedOn() { SetEmissionValue(m_RedLight, 1, true); }
  void YellowOn() { SetEmissionValue(m_YellowLight, 1, true); }
  void GreenOn() { SetEmissionValue(m_GreenLight, 1, true); }
  void RedOff(bool remember) { SetEmissionValue(m_RedLight, 0, remember); }
  void YellowOff(bool remember) { SetEmissionValue(m_YellowLight, 0, remember); }
  void GreenOff(bool remember) { SetEmissionValue(m_GreenLight, 0, remember); }
  void AllOff();
  void SetEmissionValue(const std::vector<MaterialData>& lamp, float value, bool remember);

 protected:
  void OnCreate() override;

 private:
  std::vector<MaterialData> m_RedLight, m_YellowLight, m_GreenLight;  // by default found by their materials
  engine::Ref<CullingObject> m_CullingObject;
  const std::vector<MaterialData>* m_CurrentLight = nullptr;
  float m_CurrentValue = 0;
};

class TrafficLightController : public SingletoneNulleble<TrafficLightController> {
  CLASS(TrafficLightController, engine::Component)
 public:
  std::vector<engine::Ref<TrafficLight>> TrafficLights;
  Props::TrafficDirection TrafficDirection = Props::TrafficDirection::X;  // that has green
  Props::TrafficDirection PreviousTrafficDirection = Props::TrafficDirection::X;

  virtual void Initialize(float timeCycle, const std::vector<engine::Ref<TrafficLight>>& trafficLights);
  virtual void Play(bool delayInStart);
  virtual void SwichInRed(Props::TrafficDirection trafficDirection);
  virtual void SwichInGreen(Props::TrafficDirection trafficDirection);
  virtual void InDirection(Props::TrafficDirection trafficDirection);
  bool IsSwitching() const { return m_Green.Running(); }  // both directions show yellow

 protected:
  float m_TimeCycle = 10;

 private:
  engine::Routine Cycle(bool delayInStart);
  engine::Routine Switch(Props::TrafficDirection trafficDirection, bool toGreen);
  std::vector<TrafficLight*> InGroup(Props::TrafficDirection trafficDirection) const;
  float m_DelayTimeForSwitching = 1.5f;
  engine::RoutineHandle m_Cycle, m_Red, m_Green;
};
// Switches by the server's clock, so that all players of a room see the same.
class TrafficLightControllerMultiplayer : public TrafficLightController {
  CLASS(TrafficLightControllerMultiplayer, TrafficLightController)
 protected:
  void OnUpdate() override;

 private:
  std::optional<Props::TrafficDirection> m_Shown;
};

class DragTrafficLight : public engine::Component {
  CLASS(DragTrafficLight, engine::Component)
 public:
  bool IsOn = false;
  void On(bool force);
  void Off(bool force);
  void SetEmission(float value);

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::MeshRenderer> m_MeshRenderer;
  std::vector<int> m_MaterialIndexes;  // by default the green lamps
  engine::Ref<CullingObject> m_CullingObject;
};

class DragController : public SingletoneNulleble<DragController> {
  CLASS(DragController, engine::Component)
 public:
  virtual void Initialize(std::vector<engine::Ref<DragTrafficLight>> dragTrafficLight);
  void Show(int countdown);  // a flash for each second that is left, a longer one for the start; -1: dark
  virtual void On();
  virtual void Off();

 private:
  engine::Routine Flash(float seconds);
  std::vector<engine::Ref<DragTrafficLight>> m_DragTrafficLight;
  engine::RoutineHandle m_Running;
};
// Ready, but no scene has it yet.
class DragControllerMultiplayer : public DragController {
  CLASS(DragControllerMultiplayer, DragController)
};

}  // namespace Drav::Gameplay::Props
