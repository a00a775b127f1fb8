#include "level/lowrider/vehicle_lowrider.h"

#include <stdexcept>

#include "vehicle/vehicle.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/wheel.h"

namespace Drav::Gameplay::LowriderGame {

static constexpr float LOWRIDER_GAME_WHEEL_SUSPENSION_RANGE = 0.3f;  // metres that a jump moves a wheel

DESCRIBE(VehicleLowrider) {}

void VehicleLowrider::Initialize(Drav::VehicleManagment::Vehicle& vehicle) {
  m_Vehicle = vehicle;
  InitializeWheels();
}

void VehicleLowrider::OnDestroy() {  // in the middle of a hop the car would stay lopsided
  for (TypeItem end : {TypeItem::Up, TypeItem::Down})
    for (auto& wheel : Group(end))
      if (wheel && wheel->Running() && m_Stepruns.contains(wheel.get())) wheel->ChangeWheelCenter(wheel->InitialCenter);
}

void VehicleLowrider::InitializeWheels() {
  for (auto& group : m_Groups) group.clear();
  for (auto& wheel : m_Vehicle->CarController->Wheels) {
    auto join = [&](TypeItem type) { m_Groups[size_t(type)].push_back(wheel); };
    float side = wheel->Object().LocalPosition().x;
    join(wheel->ForwardWheel ? TypeItem::Up : TypeItem::Down);
    if (side == 0) continue;
    join(side < 0 ? TypeItem::Left : TypeItem::Right);
    if (wheel->ForwardWheel)
      join(side < 0 ? TypeItem::UpLeft : TypeItem::UpRight);
    else
      join(side < 0 ? TypeItem::DownLeft : TypeItem::DownRight);
  }
}
const std::vector<engine::Ref<Kiv::Wheel>>& VehicleLowrider::Group(TypeItem type) const {
  if (type == TypeItem::None || type > TypeItem::DownRight) throw std::out_of_range("type: no wheels jump for it");
  return m_Groups[size_t(type)];
}
void VehicleLowrider::Jump(TypeItem type, float duration) {
  for (auto& wheel : Group(type)) {
    if (!wheel) continue;
    m_Stepruns[wheel.get()].Stop();
    m_Stepruns[wheel.get()] = StartRoutine(Hop(wheel, duration));
  }
}
engine::Routine VehicleLowrider::Hop(engine::Ref<Kiv::Wheel> wheel, float duration) {
  const engine::Vec3 rest = wheel->InitialCenter;
  const engine::Vec3 pressed = rest - engine::Vec3::Up * LOWRIDER_GAME_WHEEL_SUSPENSION_RANGE;
  for (auto [target, seconds] : {std::pair(pressed, duration), std::pair(rest, duration * 0.125f)}) {
    for (float t = 0; seconds > 0 && t < 1 && wheel;) {
      t = std::min(1.f, t + engine::loop.Time.Delta / seconds);
      wheel->ChangeWheelCenter(Lerp(wheel->Center(), target, t));
      co_await engine::NextFrame();
    }
    if (wheel) wheel->ChangeWheelCenter(target);
  }
}

}  // namespace Drav::Gameplay::LowriderGame
