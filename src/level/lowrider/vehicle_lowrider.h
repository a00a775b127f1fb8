#pragma once
// Lets a car hop: the wheels of one side, end or corner are pushed down, and let go.
#include <map>
#include <vector>

#include "engine/scene/scene.h"
#include "vehicle/lowrider_events.h"

namespace Kiv {
class Wheel;
}

namespace Drav::Gameplay::LowriderGame {

class VehicleLowrider : public engine::Component, public IVehicleLowrider {
  CLASS(VehicleLowrider, engine::Component)
 public:
  void Initialize(Drav::VehicleManagment::Vehicle& vehicle) override;
  void InitializeWheels();                            // sorts them by the jumps that move them
  void Jump(TypeItem type, float duration) override;  // throws std::out_of_range for none
  size_t WheelsOf(TypeItem type) const { return Group(type).size(); }

 protected:
  void OnDestroy() override;

 private:
  const std::vector<engine::Ref<Kiv::Wheel>>& Group(TypeItem type) const;
  engine::Routine Hop(engine::Ref<Kiv::Wheel> wheel, float duration);
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  std::vector<engine::Ref<Kiv::Wheel>> m_Groups[9];  // by TypeItem
  std::map<Kiv::Wheel*, engine::RoutineHandle> m_Stepruns;
};

}  // namespace Drav::Gameplay::LowriderGame
