#include "level/world/traffic_lights.h"

#include "foundation/clock.h"
#include "records/shader_names.h"

namespace Drav::Gameplay::Props {

DESCRIBE(TrafficLight) {
  FIELDS(TrafficDirection, m_RedLight, m_YellowLight, m_GreenLight);
  d.Order(10);  // after its mesh
}
DESCRIBE(TrafficLightController) {}
DESCRIBE(TrafficLightControllerMultiplayer) {}
DESCRIBE(DragTrafficLight) {
  FIELDS(m_MaterialIndexes);
  d.Order(10);  // after its mesh
}
DESCRIBE(DragController) {}
DESCRIBE(DragControllerMultiplayer) {}

void SetLamp(const std::vector<MaterialData>& lamp, float emission) {
  for (const MaterialData& part : lamp)
    for (int index : part.MaterialsIndexes) {
      engine::PropertyBlock block = part.MeshRenderer->GetPropertyBlock(index);
      block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, emission);
      part.MeshRenderer->SetPropertyBlock(block, index);
    }
}

std::vector<MaterialData> FindLamp(engine::SceneObject& object, std::string_view material) {
  std::vector<MaterialData> lamp;
  for (auto* renderer : object.GetAllInChildren<engine::MeshRenderer>()) {
    MaterialData part;
    part.MeshRenderer = renderer;
    for (int i = 0; i < renderer->SlotCount(); ++i)
      if (renderer->Mesh()->Slots()[size_t(i)].Material == material) part.MaterialsIndexes.push_back(i);
    if (!part.MaterialsIndexes.empty()) lamp.push_back(std::move(part));
  }
  return lamp;
}

// ---- Streets

void TrafficLight::OnCreate() {
  m_CullingObject = Object().GetOrAdd<CullingObject>();
  if (m_RedLight.empty()) m_RedLight = FindLamp(Object(), "signal red");
  if (m_YellowLight.empty()) m_YellowLight = FindLamp(Object(), "signal amber");
  if (m_GreenLight.empty()) m_GreenLight = FindLamp(Object(), "signal green");
}

void TrafficLight::Initialize() {
  m_CullingObject->OnUnCulling.Add(this, [this] {
    AllOff();
    if (m_CurrentLight) SetEmissionValue(*m_CurrentLight, m_CurrentValue, true);
  });
}

void TrafficLight::AllOff() {
  RedOff(false);
  YellowOff(false);
  GreenOff(false);
}

void TrafficLight::SetEmissionValue(const std::vector<MaterialData>& lamp, float value, bool remember) {
  if (lamp.empty()) return;
  if (remember) {
    m_CurrentLight = &lamp;
    m_CurrentValue = value;
  }
  if (!m_CullingObject->IsCulled) SetLamp(lamp, value);
}

void TrafficLightController::Initialize(float timeCycle, const std::vector<engine::Ref<TrafficLight>>& trafficLights) {
  TrafficLights = trafficLights;
  m_TimeCycle = timeCycle;
  for (const auto& light : TrafficLights) {
    if (!light) return TrafficLights.clear();
    light->Initialize();
    light->AllOff();
  }
}

std::vector<TrafficLight*> TrafficLightController::InGroup(Props::TrafficDirection trafficDirection) const {
  std::vector<TrafficLight*> group;
  for (const auto& light : TrafficLights)
    if (light && light->TrafficDirection == trafficDirection) group.push_back(light.get());
  return group;
}

void TrafficLightController::Play(bool delayInStart) {
  m_Cycle.Stop();
  m_Cycle = StartRoutine(Cycle(delayInStart));
}

engine::Routine TrafficLightController::Cycle(bool delayInStart) {
  using enum Props::TrafficDirection;
  while (true) {
    if (delayInStart) co_await engine::Delay(m_TimeCycle);
    InDirection(TrafficDirection == X ? Z : X);
    co_await engine::Delay(m_TimeCycle);
  }
}

void TrafficLightController::InDirection(Props::TrafficDirection trafficDirection) {
  PreviousTrafficDirection = TrafficDirection;
  TrafficDirection = trafficDirection;
  SwichInRed(PreviousTrafficDirection);
  SwichInGreen(trafficDirection);
}

void TrafficLightController::SwichInRed(Props::TrafficDirection trafficDirection) {
  m_Red.Stop();
  m_Red = StartRoutine(Switch(trafficDirection, false));
}
void TrafficLightController::SwichInGreen(Props::TrafficDirection trafficDirection) {
  m_Green.Stop();
  m_Green = StartRoutine(Switch(trafficDirection, true));
}

engine::Routine TrafficLightController::Switch(Props::TrafficDirection trafficDirection, bool toGreen) {
  if (InGroup(trafficDirection).empty()) co_return;
  for (TrafficLight* light : InGroup(trafficDirection)) light->YellowOn();
  co_await engine::Delay(m_DelayTimeForSwitching);
  for (TrafficLight* light : InGroup(trafficDirection)) {
    light->AllOff();
    if (toGreen)
      light->GreenOn();
    else
      light->RedOn();
  }
}

void TrafficLightControllerMultiplayer::OnUpdate() {
  using enum Props::TrafficDirection;
  const int64_t turn = ServerClock::Timestamp() / std::max<int64_t>(1, int64_t(m_TimeCycle));
  const auto [open, closed] = turn % 2 ? std::pair(Z, X) : std::pair(X, Z);
  if (m_Shown == open) return;
  m_Shown = open;
  TrafficDirection = closed;  // so that InDirection turns this one red
  InDirection(open);
}

// ---- The drag strip

void DragTrafficLight::OnCreate() {
  m_CullingObject = Object().GetOrAdd<CullingObject>();
  m_MeshRenderer = Object().GetInChildren<engine::MeshRenderer>();
  if (m_MaterialIndexes.empty())
    for (const MaterialData& part : FindLamp(Object(), "signal green")) m_MaterialIndexes = part.MaterialsIndexes;
  SetEmission(IsOn ? 1.f : 0.f);
  m_CullingObject->OnUnCulling.Add(this, [this] { SetEmission(IsOn ? 1.f : 0.f); });
}
void DragTrafficLight::On(bool force) {
  if (IsOn && !force) return;
  IsOn = true;
  if (!m_CullingObject->IsCulled) SetEmission(1);
}
void DragTrafficLight::Off(bool force) {
  if (!IsOn && !force) return;
  IsOn = false;
  if (!m_CullingObject->IsCulled) SetEmission(0);
}
void DragTrafficLight::SetEmission(float value) {
  MaterialData lamp;
  lamp.MeshRenderer = m_MeshRenderer;
  lamp.MaterialsIndexes = m_MaterialIndexes;
  SetLamp({lamp}, engine::Clamp01(value));
}

void DragController::Initialize(std::vector<engine::Ref<DragTrafficLight>> dragTrafficLight) {
  m_DragTrafficLight = std::move(dragTrafficLight);
  Off();
}
void DragController::On() {
  for (auto& light : m_DragTrafficLight)
    if (light) light->On(false);
}
void DragController::Off() {
  for (auto& light : m_DragTrafficLight)
    if (light) light->Off(false);
}
void DragController::Show(int countdown) {
  Off();
  m_Running.Stop();
  if (countdown >= 0) m_Running = StartRoutine(Flash(countdown > 0 ? 0.5f : 2));
}
engine::Routine DragController::Flash(float seconds) {
  On();
  co_await engine::Delay(seconds);
  Off();
}

}  // namespace Drav::Gameplay::Props
