/*
 * The widget side of the car choice. Most methods write one text, face or visibility and return
 * the panel, so that VehicleSelectionManager can chain them; which car is shown and what the
 * button does is decided there. Opening does more: it reports the event and, until the car
 * prototypes are cached, keeps a loading overlay up.
 */
#include "garage/vehicle_selection_panel.h"

#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "foundation/ui/loading_resources_panel.h"
#include "garage/button_ad_money.h"
#include "garage/choice_panels.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "platform/statwell.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::Garage::UI {

DESCRIBE(VehicleSelectionPanel) {
  FIELDS(ButtonClose, ButtonUse, ButtonCollectible, Categories, Content, TextDescCategory, TextAmountCar, m_TextName,
         m_TextKind, m_TextRest);
  FIELDS(ButtonNextCategory, ButtonPrevCategory, m_Speed, m_Grip, m_Strength, PanelCollectible,
         m_TextPanelCollectibleDesc);
}

BasePanel& VehicleSelectionPanel::Open() {
  BasePanel::Open();
  StatwellSender::SendEvent("cars_tab_open");
  // Detached, so Open returns at once and the overlay lives on by itself.
  if (!Drav::VehicleManagment::VehicleResourceContainer::IsCachedProtoformVehicles) WaitForCars().Detach();
  return *this;
}
// Waits for the prototypes, a different condition from the configs that the manager's build waits
// for, so either wait can outlast the other. The token is the panel's closing one, so the wait
// doesn't outlive an open panel.
engine::Task<void> VehicleSelectionPanel::WaitForCars() {
  using Drav::UI::Common::LoadingResourcesPanel;
  engine::CancelToken token = closeCancellationToken();
  LoadingResourcesPanel::HideAtEnd overlay{token};
  auto shown = LoadingResourcesPanel::ShowAsync(token);
  co_await shown;
  LoadingResourcesPanel::StartStagedProgress(LoadingResourcesPanel::Profile::Vehicles, token, 2000).Detach();
  co_await engine::Delay(0.1, engine::Clock::Game, token);
  co_await engine::Until([] { return Drav::VehicleManagment::VehicleResourceContainer::IsCachedProtoformVehicles; },
                         token);
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextAmountCar(const std::string& text) {
  TextAmountCar->Show(text);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetActiveButtonUse(bool active) {
  ButtonUse->Object().SetActive(active);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextCategoryDesc(const std::string& text) {
  TextDescCategory->Show(text);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextButtonUse(const std::string& text, std::string_view face) {
  ButtonUse->SetText(text);
  ButtonUse->SetFace(face);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetActivePanelCollectible(bool active) {
  PanelCollectible->SetActive(active);
  return *this;
}
VehicleSelectionPanel& VehicleSelectionPanel::SetTextPanelCollectibleDesc(const std::string& text) {
  m_TextPanelCollectibleDesc->Show(text);
  return *this;
}
// Adds to the listeners already there. Call RemoveAllListenersButtonUse first when the action is
// to be replaced.
VehicleSelectionPanel& VehicleSelectionPanel::AddListenerButtonUse(std::function<void()> onClick) {
  ButtonUse->OnClick.Add(this, std::move(onClick));
  return *this;
}
// Clears the whole event and not just what this panel added, so a listener hooked to ButtonUse
// elsewhere is lost too.
VehicleSelectionPanel& VehicleSelectionPanel::RemoveAllListenersButtonUse() {
  ButtonUse->OnClick.Clear();
  return *this;
}
// The texts change at once, while both bars get 0.3 seconds to reach their new values. Grip and
// strength are passed on as they come, so the caller has to scale them.
void VehicleSelectionPanel::ShowVehicle(const std::string& name, const std::string& kind, const std::string& speed,
                                        float grip, float strength) {
  constexpr float seconds = 0.3f;
  m_TextName->Show(name);
  m_TextKind->Show(kind);
  m_Speed->Show(speed);
  m_Grip->Set(grip, seconds);
  m_Strength->Set(strength, seconds);
}

}  // namespace Drav::Garage::UI
