/*
 * Carries the player's choices in static fields across a change of scene, and tells the rest of
 * the game when the mode changes. It also lists the stored fields of the level and mode classes.
 */
#include "app/data_transfer.h"

#include "engine/core/reset.h"
#include "foundation/game_events.h"

namespace Drav::Levels {

DESCRIBE(LevelData) {
  FIELDS(Id, m_RefIconButton, IsGameplayScene, UseCatalogued, BuildIndex, Address, LeaderboardIdentifierTime,
         LeaderboardIdentifierScore);
}
engine::Task<engine::ui::Picture> LevelData::GetIconButtonAsync() const {
  co_return m_RefIconButton.empty() ? engine::ui::Picture() : engine::ui::FindPicture(m_RefIconButton);
}

}  // namespace Drav::Levels

namespace Drav::SceneManagment {

DESCRIBE(SceneModeSetter) { FIELD(m_SceneMode); }
static const engine::AtReset s_AtReset{&DataTransfer::Clear};

void DataTransfer::SetSceneMode(SceneMode mode) {
  s_CurrentMode = mode;
  Events::GameEvents::InvokeChangeMode(mode);
}

// A visit keeps a copy of the current mode, level and car, so it must be recorded before Clear
// empties these; false forgets an earlier visit.
void DataTransfer::SetIsCarRepairShop(bool isCarRepairShop) {
  s_CarRepairShopData = {};
  if (isCarRepairShop) s_CarRepairShopData = {true, s_CurrentMode, s_SelectedLevelData, s_SelectedVehicleId};
}

void DataTransfer::Clear() {
  s_SelectedVehicleId.clear();
  s_SelectedLevelData = nullptr;
  SetSceneMode(SceneMode::Garage);
  s_StatwellEventNameLoadedScene.clear();
  s_LeftByDoor = false;
}

}  // namespace Drav::SceneManagment
