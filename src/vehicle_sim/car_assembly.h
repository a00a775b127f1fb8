#pragma once
// Makes the car of a recipe drivable and breakable: springs and tyres under its wheels, colliders, panels that hang and
// fall off, glass and lamps that break. Content says how panels hang; where they hang follows from their shape. The
// recipe also places the driver's eyes, the steering wheel and the effects.
#include "engine/scene/content.h"
#include "recipes/car_model.h"
#include "vehicle_sim/detachable_object.h"

namespace Kiv {

class CarVFX;
class Wheel;

enum class PanelEdge : uint8_t { Front, Rear, Top, Left, Right };
ENUM(PanelEdge, Front, Rear, Top, Left, Right)
enum class PanelWay : uint8_t { Up, Out, Back, Down };  // where the free end of a hanging panel goes
ENUM(PanelWay, Up, Out, Back, Down)

struct PanelRule {
  CLASS(PanelRule, void)
 public:
  std::string Part;               // the beginning of the panel's name
  std::vector<PanelEdge> Hinges;  // one is taken at random; none: it falls off at once
  PanelWay Opens = PanelWay::Up;
  float MaxAngle = 70;
  float Mass = 10;
  float LooseForce = 12, BreakForce = 2500;
  float DetachSpeed = 0;             // m/s at which the wind tears it off; 0: never
  std::vector<std::string> Carries;  // parts that go with it, by the beginnings of their names
};

class PanelRules : public engine::Asset {
  CLASS(PanelRules, engine::Asset)
 public:
  std::vector<PanelRule> Panels;
  float GlassHealth = 4, LampHealth = 3;
};

// A joint for a panel with these bounds in its own space.
PartJoint HangPanel(const PanelRule& rule, PanelEdge edge, const engine::Bounds& bounds);

class CarAssembly : public engine::Component {
  CLASS(CarAssembly, engine::Component)
 public:
  const std::string& Recipe() const { return m_Recipe; }

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void MakeWheels(engine::CarModel& model);
  void MakeSolids(engine::CarModel& model);
  void MakePanels(engine::CarModel& model);
  void MakeGlass(engine::MeshRenderer& part);

  std::string m_Recipe;
  engine::Ref<PanelRules> m_Rules;
  engine::Ref<CarController> m_Car;
  engine::Ref<VehicleDamageController> m_Damage;
  engine::Ref<CarVFX> m_Effects;
  engine::Ref<engine::ParticleSystem> m_Shards;  // shared by all panes and lamps
  float m_SuspensionDistance = 0.2f, m_SuspensionRest = 0.5f;
  float m_MassHeight = 0.35f, m_MassInFront = 0.52f;  // shares of the height and of the wheelbase
  bool m_AllWheelSteering = false;
  std::vector<engine::Ref<Wheel>> m_Wheels;
};

}  // namespace Kiv
