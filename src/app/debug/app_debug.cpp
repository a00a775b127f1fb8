/*
 * Draws two debug windows that read static state afresh at each drawing: one shows the choices
 * kept for the next scene, the other the readiness of the content and of three labels. The logging
 * toggle is the only control that changes something.
 */
#include "app/debug/app_debug.h"

#include "app/content_manager.h"
#include "app/data_transfer.h"
#include "records/content_addresses.h"

namespace Drav::SceneManagment {

DESCRIBE(DataTransferDebug) {}

void DataTransferDebug::DrawDebug(engine::DebugGui& gui) {
  gui.Label("CurrentMode: {}", engine::EnumText(DataTransfer::CurrentMode()));
  if (const LevelData* level = DataTransfer::SelectedLevelData()) {
    gui.Label("SelectedLevelData.Id: {}", level->Id);
    gui.Label("SelectedLevelData.BuildIndex: {}", level->BuildIndex);
  } else {
    gui.Label("SelectedLevelData: null");
  }
  if (DataTransfer::SelectedVehicleId().empty())
    gui.Label("SelectedVehicleProtoform: null");
  else
    gui.Label("SelectedVehicleProtoform.Id: {}", DataTransfer::SelectedVehicleId());
}

}  // namespace Drav::SceneManagment

namespace AssetsContent::Debug {

namespace GameConstants = Drav::GameConstants;

DESCRIBE(ContentManagerDebugWindow) { FIELD(m_LogEnabled); }

// The stored setting replaces the static switch either way, so a window with m_LogEnabled off also
// stops logging that was on before.
void ContentManagerDebugWindow::OnCreate() {
  Object().Persist();
  ContentManager::Logging = m_LogEnabled;
}
void ContentManagerDebugWindow::DrawDebug(engine::DebugGui& gui) {
  gui.Label("IsInitialized: {}", ContentManager::IsInitialized());
  gui.Space();
  ContentManager::Logging = gui.Toggle("Logging:", ContentManager::Logging);
  gui.Space();
  gui.Label("Labels:");
  for (std::string_view label : {GameConstants::RESOURCES_LABEL_PRELOAD, GameConstants::RESOURCES_LABEL_TUNING,
                                 GameConstants::RESOURCES_LABEL_BACKGROUND_LOADING}) {
    // A label without a status leaves the place after its name empty, which differs from the text
    // of LoadStatus::None, a label still loading.
    auto status = ContentManager::GetLabelLoadStatus(label);
    gui.Label("{}{} {}", label, label == GameConstants::RESOURCES_LABEL_PRELOAD ? ":" : " :",
              status ? engine::EnumText(*status) : "");
  }
}

}  // namespace AssetsContent::Debug
