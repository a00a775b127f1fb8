#include "level/world/environment.h"

#include "engine/types/type.h"
#include "level/world/props.h"
#include "level/world/regions.h"
#include "level/world/triggers.h"

namespace Drav::Gameplay::Environment {

DESCRIBE_AS(Environment, "LevelEnvironment") {
  FIELD(DragTrafficLight).Optional();  // not every level has a drag strip
  FIELDS(RegionManager, TrafficLights, TimeTrafficLightCycle, DynamicPropsUpdateRateSecons);
}

void Environment::Initialize() {
  LevelManager = EntryPoint::Get<Drav::LevelManager>();
  const SceneMode mode = LevelManager->CurrentMode;
  Object().Add<Props::DragController>().Initialize({DragTrafficLight});
  if (mode == SceneMode::Multiplayer) {
    Object().Add<Props::TrafficLightControllerMultiplayer>().Initialize(TimeTrafficLightCycle, TrafficLights);
    return;
  }
  if (mode != SceneMode::Single) throw std::out_of_range(fmt::format("{} not supported", engine::EnumText(mode)));
  auto& lights = Object().Add<Props::TrafficLightController>();
  lights.Initialize(TimeTrafficLightCycle, TrafficLights);
  lights.Play(false);
}

void Environment::RegDynamicProp(DynamicProp& prop) {
  if (std::find(DynamicProps.begin(), DynamicProps.end(), &prop) == DynamicProps.end()) DynamicProps.push_back(prop);
}
void Environment::SetDerbyTrigger(DerbyArenaTrigger* trigger) { DerbyTrigger = trigger; }
void Environment::UnregDynamicProp(DynamicProp& prop) { std::erase(DynamicProps, &prop); }

void Environment::OnUpdate() {
  m_Timer += engine::loop.Time.Delta;
  if (m_Timer < DynamicPropsUpdateRateSecons) return;
  m_Timer = 0;
  for (size_t i = 0; i < DynamicProps.size(); ++i) DynamicProps[i]->TimePassed();
}

}  // namespace Drav::Gameplay::Environment
