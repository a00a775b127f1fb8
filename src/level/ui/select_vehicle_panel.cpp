#include "level/ui/select_vehicle_panel.h"

#include "engine/text/localization.h"
#include "level/ui/ui_manager.h"

namespace Drav::Gameplay::UI {

DESCRIBE(SelectVehiclePanel) {
  FIELDS(ButtonClose, ButtonNext, ButtonPrevious, ButtonSelect, m_CarNameText, m_CarCounterText, _formatCarCounter);
  METHOD(Back);
}

void SelectVehiclePanel::OnCreate() {
  ButtonNext->OnClick.Add(this, [this] { OnNext(); });
  ButtonPrevious->OnClick.Add(this, [this] { OnPrevious(); });
  ButtonSelect->OnClick.Add(this, [this] { OnSelect(); });
}
void SelectVehiclePanel::SetupVehicleManager(VehicleManagment::LevelVehicleManager& levelVehicleManager) {
  m_LevelVehicleManager = &levelVehicleManager;
  levelVehicleManager.OnChangeVehicleIndex.Add(this, [this](int) { UpdateCarCounter(); });
  UpdateCarCounter();
}

void SelectVehiclePanel::UpdateCarCounter() {
  const engine::FormatValue position[] = {m_LevelVehicleManager->CurrentVehicleIndex() + 1,
                                          m_LevelVehicleManager->QuantityVehicle()};
  m_CarCounterText->Show(_formatCarCounter.FormatWithArgs(position));
  m_CarNameText->ShowTerm(m_LevelVehicleManager->CurrentName());
}

BasePanel& SelectVehiclePanel::Open() {
  if (IsOpen()) return *this;
  engine::Ref(EntryPoint::Get<UiManager>())->CloseInputUi();
  BasePanel::Open();
  OnPanelOpened();
  return *this;
}
void SelectVehiclePanel::Close() {
  if (!IsOpen()) return;
  engine::Ref(EntryPoint::Get<UiManager>())->OpenInputUi();
  BasePanel::Close();
  OnPanelClosed();
}

}  // namespace Drav::Gameplay::UI
