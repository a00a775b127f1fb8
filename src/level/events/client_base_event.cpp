/*
 * Supplies what the kinds of timed event have in common: their life cycle, their reports and the
 * question whose car was hit. Reports and car checks go through Context, so they may only be used
 * between InitializeAsync and Dispose.
 */
#include "level/events/client_base_event.h"

#include "foundation/extensions.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "level/events/event_manager.h"
#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Client::GameEvents {

engine::Task<void> ClientBaseEvent::InitializeAsync(EventManager& context) {
  Context = &context;
  co_return;
}
void ClientBaseEvent::EndEvent() {
  IsActive = false;
  m_WhileActive.Clear();
}
void ClientBaseEvent::Dispose() {
  // Comes while Context is still set, since an override of EndEvent may need it to clear up. The
  // payload is emptied below because the same object serves the next event of its kind.
  if (IsActive) EndEvent();
  IsFinished = false;
  Context = nullptr;
  ClearPayload();
}

bool ClientBaseEvent::TrySendPayload(bool clearAfterSend) {
  bool sent = Context->TrySendEventData(*this, m_ClientEventPayload);
  // A report that could not be sent keeps its values for the next try.
  if (sent && clearAfterSend) ClearPayload();
  return sent;
}
bool ClientBaseEvent::TrySendCmd(EventClientCmdFlags flag, Value value) {
  return Context->TrySendEventCmd(*this, flag, std::move(value));
}

bool ClientBaseEvent::IsPlayersCar(const engine::Collider& collider) const {
  return Context->LevelManager->IsPlayerVehicle(&collider);
}
Drav::VehicleManagment::Vehicle* ClientBaseEvent::FindOtherCar(const engine::Collider* collider) const {
  const LevelManager& level = *Context->LevelManager;
  Drav::VehicleManagment::Vehicle* car = nullptr;
  // The order matters: `car` is filled by IsVehicleByCollider and may be dereferenced only after
  // that has succeeded. The player's own car, and things that are no car, give null.
  return level.SelectedVehicle && level.IsVehicleByCollider(collider, car, true) && !level.IsPlayerVehicle(*car)
             ? car
             : nullptr;
}

void ClientBaseEvent::LogMissingContent() {
  Common::NetworkLogger::LogError("UpdateProps сan't update props, obstacles collection is null or empty");
}

std::string ClientBaseEvent::ToDebugString() const {
  auto text = [](bool flag) { return flag ? "True" : "False"; };
  return fmt::format("UniqueId: {},\nIsActive: {},\nIsFinished: {},\n", UniqueEventId(), text(IsActive),
                     text(IsFinished));
}

std::string PlusPoints(int points) {
  return engine::FormatText(engine::Translate("key_plus_{0}_points"), IntExtensions::ToNumberString(points));
}
void ToastPoints(std::string_view term, int points) {
  Toast::Show(engine::Translate(term), Utility::RichTextColorize(PlusPoints(points), Const::TOAST_TEXT_REWAR_COLOR));
}

}  // namespace Drav::Multiplayer::Client::GameEvents
