#include "vehicle/vehicle_bridge_notifier.h"

#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "vehicle/fuel.h"
#include "vehicle/vehicle.h"

namespace Drav::Gameplay::VehicleManagment {

DESCRIBE(VehicleBridgeNotifier) {}

static std::string InRed(const std::string& text) {
  return Kelto::Utils::TextHelper::MarkupColorText(text, engine::Color{1, 0.35f, 0.3f, 1});
}

void VehicleBridgeNotifier::OnStart() {
  auto* vehicle = Get<Drav::VehicleManagment::Vehicle>();
  auto* level = engine::world.FindFirst<Drav::VehicleManagment::ILevelOfVehicles>();
  if (!vehicle || !level || !level->IsPlayerVehicle(*vehicle)) return engine::world.Destroy(this);
  m_Vehicle = vehicle;
  OnEnable();
}

void VehicleBridgeNotifier::OnEnable() {
  if (!m_Vehicle) return;
  m_Listeners.Clear();
  m_Listeners += m_Vehicle->OnDead.Add(this, [this](bool) { TryAlertEngineEmpty(); });
  if (m_Vehicle->EngineFuel)
    m_Listeners += m_Vehicle->EngineFuel->OnFuelEmpty.Add(this, [this] { TryAlertEngineEmpty(); });
  if (m_Vehicle->NitroFuel) m_Listeners += m_Vehicle->NitroFuel->OnFuelEmpty.Add(this, [this] { AlertNitroEmpty(); });
  TryAlertEngineEmpty();
}

void VehicleBridgeNotifier::TryAlertEngineEmpty() {
  engine::Ref<Drav::VehicleManagment::Fuel::AbstractFuel> tank = m_Vehicle->EngineFuel;
  if (!tank || !tank->IsEmpty) return;
  engine::Ref<VehicleBridgeNotifier> self = this;
  Toast::Show(InRed(tank->GetTextEmptyFuelNotify()), tank.get(),
              [self, tank] { return !self || !self->Running() || !tank || !tank->IsEmpty; });
}

void VehicleBridgeNotifier::AlertNitroEmpty() {
  Toast::Show(InRed(m_Vehicle->NitroFuel->GetTextEmptyFuelNotify()), 2.f);
}

}  // namespace Drav::Gameplay::VehicleManagment
