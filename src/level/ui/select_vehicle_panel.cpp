#include "level/ui/select_vehicle_panel.h"

#include "engine/text/localization.h"
#include "level/ui/ui_manager.h"

namespace Drav::Gameplay::UI {

DESCRIBE(SelectVehiclePanel) {
  FIELDS(ButtonClose, ButtonNext, ButtonPrevious, ButtonSelect, m_CarCounterText, _formatCarCounter, _hideEdgeButtons);
  METHOD(Back);
}

void SelectVehiclePanel::OnCreate() {
  ButtonNext->OnClick.Add(this, [this] { OnNext(); });
  ButtonPrevious->OnClick.Add(this, [this] { OnPrevious(); });
  ButtonSelect->OnClick.Add(this, [this] { OnSelect(); });
}
void SelectVehiclePanel::SetupVehicleManager(VehicleManagment::LevelVehicleManager& levelVehicleManager) {
  m_LevelVehicleManager = &levelVehicleManager;
  auto update = [this](int) {
    UpdateCarCounter();
    UpdateButtons();
  };
  levelVehicleManager.OnChangeVehicleIndex.Add(this, update);
  update(0);
}

void SelectVehiclePanel::UpdateCarCounter() {
  if (!m_LevelVehicleManager) return;
  const engine::FormatValue position[] = {m_LevelVehicleManager->CurrentVehicleIndex() + 1,
                                          m_LevelVehicleManager->QuantityVehicle()};
  m_CarCounterText->Show(_formatCarCounter.FormatWithArgs(position));
}

void SelectVehiclePanel::UpdateButtons() {
  if (!_hideEdgeButtons || !m_LevelVehicleManager) return;
  int index = m_LevelVehicleManager->CurrentVehicleIndex();
  ButtonPrevious->Object().SetActive(index > 0);
  ButtonNext->Object().SetActive(index + 1 < m_LevelVehicleManager->QuantityVehicle());
}
BasePanel& SelectVehiclePanel::Open() {
  if (IsOpen()) return *this;
  if (auto* hud = EntryPoint::Get<UiManager>()) hud->CloseInputUi();
  BasePanel::Open();
  OnPanelOpened();
  return *this;
}
void SelectVehiclePanel::Close() {
  if (!IsOpen()) return;
  if (auto* hud = EntryPoint::Get<UiManager>()) hud->OpenInputUi();
  BasePanel::Close();
  OnPanelClosed();
}

}  // namespace Drav::Gameplay::UI
