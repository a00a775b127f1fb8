#include "level/ui/select_vehicle_panel.h"

#include "engine/text/localization.h"
#include "level/ui/ui_manager.h"

namespace Drav::Gameplay::UI {

DESCRIBE(SelectVehiclePanel) {
  FIELDS(ButtonClose, ButtonNext, ButtonPrevious, ButtonSelect, m_CarNameText, m_CarCounterText, m_FormatCarCounter,
         m_OnlyCar);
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
  const int count = m_LevelVehicleManager->QuantityVehicle();
  const engine::FormatValue position[] = {m_LevelVehicleManager->CurrentVehicleIndex() + 1, count};
  m_CarCounterText->Show(count > 1 ? m_FormatCarCounter.FormatWithArgs(position) : m_OnlyCar.ToString());
  m_CarNameText->ShowTerm(m_LevelVehicleManager->CurrentName());
  for (auto& button : {ButtonPrevious, ButtonNext}) button->Object().SetActive(count > 1);  // they go round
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
