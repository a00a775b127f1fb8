#pragma once
// The root of a level's world. It knows the traffic lights, the regions and the derby arena, and wakes the props that
// stand up again. EnvironmentEvents reports what the player's car does to props.
#include "engine/physics/rigid_body.h"
#include "level/level_manager.h"
#include "level/world/traffic_lights.h"

namespace Drav::Gameplay::Environment {

class BaseProp;
class DynamicProp;
class DerbyArenaTrigger;
namespace Regions {
class RegionManager;
}

struct EnvironmentEvents {
  static inline engine::Event<BaseProp&, const engine::Collision&> OnPropCollisionEnter;
  static inline engine::Event<BaseProp&, engine::Collider&> OnPropCollisionExit;
  static inline engine::Event<BaseProp&> OnPropRecovered;
  static inline engine::Event<> OnDerbyArenaEntered, OnDerbyArenaLeft;

  static void PropCollisionEnter(BaseProp& prop, const engine::Collision& hit) { OnPropCollisionEnter(prop, hit); }
  static void PropCollisionExit(BaseProp& prop, engine::Collider& other) { OnPropCollisionExit(prop, other); }
  static void PropRecovered(BaseProp& prop) { OnPropRecovered(prop); }
  static void DerbyArenaEntered() { OnDerbyArenaEntered(); }
  static void DerbyArenaLeft() { OnDerbyArenaLeft(); }
};

class Environment : public engine::Component, public IInitializable {  // "LevelEnvironment" in content
  CLASS(Environment, engine::Component)
 public:
  engine::Ref<Props::DragTrafficLight> DragTrafficLight;
  std::vector<engine::Ref<Props::TrafficLight>> TrafficLights;
  float TimeTrafficLightCycle = 10;  // seconds
  std::vector<engine::Ref<DynamicProp>> DynamicProps;
  float DynamicPropsUpdateRateSecons = 0.2f;
  engine::Ref<Regions::RegionManager> RegionManager;
  engine::Ref<DerbyArenaTrigger> DerbyTrigger;
  engine::Ref<Drav::LevelManager> LevelManager;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void RegDynamicProp(DynamicProp& prop);
  void UnregDynamicProp(DynamicProp& prop);
  void SetDerbyTrigger(DerbyArenaTrigger* trigger);

 protected:
  void OnUpdate() override;

 private:
  float m_Timer = 0;
};

}  // namespace Drav::Gameplay::Environment
