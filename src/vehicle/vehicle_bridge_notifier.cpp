#include "vehicle/vehicle_bridge_notifier.h"

#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "vehicle/fuel.h"
#include "vehicle/vehicle.h"

namespace Drav::Gameplay::VehicleManagment {

DESCRIBE(VehicleBridgeNotifier) {}

static std::string InRed(const std::string& text) {
  return Kelto::Utils::TextHelper::MarkupColorText(text, engine::Color{1, 0, 0, 1});
}

void VehicleBridgeNotifier::OnStart() {
  const engine::Ref vehicle = Get<Drav::VehicleManagment::Vehicle>();
  auto* level = engine::world.FindFirst<Drav::VehicleManagment::ILevelOfVehicles>();  // the garage is none
  if (!level || !level->IsPlayerVehicle(*vehicle)) return engine::world.Destroy(this);
  m_Vehicle = vehicle;
  OnEnable();
}

void VehicleBridgeNotifier::OnEnable() {
  if (!m_Vehicle) return;  // it isn't known yet whose car this is
  m_Listeners += m_Vehicle->OnDead.Add(this, [this](bool) { Refresh(); });
  m_Listeners += m_Vehicle->EngineFuel->OnFuelEmpty.Add(this, [this] { TryAlertEngineEmpty(); });
  m_Listeners += m_Vehicle->NitroFuel->OnFuelEmpty.Add(this, [this] { AlertNitroEmpty(); });
  Refresh();
}

void VehicleBridgeNotifier::Refresh() {
  TryAlertBroken();
  TryAlertEngineEmpty();
}

void VehicleBridgeNotifier::TryAlertBroken() {
  if (!m_Vehicle->IsDead) return;
  Toast::Show(InRed(engine::Translate("key_vehicle_broken_notify")), m_Vehicle.get(),
              [self = engine::Ref(this)] { return !self || !self->Running() || !self->m_Vehicle->IsDead; });
}

void VehicleBridgeNotifier::TryAlertEngineEmpty() {
  const engine::Ref tank = m_Vehicle->EngineFuel;
  if (!tank->IsEmpty) return;
  Toast::Show(InRed(tank->GetTextEmptyFuelNotify()), tank.get(),
              [self = engine::Ref(this), tank] { return !self || !self->Running() || !tank->IsEmpty; });
}

void VehicleBridgeNotifier::AlertNitroEmpty() {
  Toast::Show(InRed(m_Vehicle->NitroFuel->GetTextEmptyFuelNotify()), 2.f);
}

}  // namespace Drav::Gameplay::VehicleManagment
