/*
 * Shows the instructions for one of two modes and closes itself once the closing animation has
 * finished.
 */
#include "level/ui/how_to_play_panel.h"

#include <stdexcept>

#include "app/data_transfer.h"

namespace Drav::Gameplay::UI {

DESCRIBE(HowToPlayPanel) {
  FIELDS(m_ContentSingleplayer, m_ContentMultiplayer, m_AnimatorClose);
  METHOD(CloseWithAnimation);
}

void HowToPlayPanel::SetContentWithMode(SceneMode mode) {
  m_ContentSingleplayer->SetActive(mode == SceneMode::Single);
  m_ContentMultiplayer->SetActive(mode == SceneMode::Multiplayer);
  // Both contents are already hidden when this throws.
  if (mode != SceneMode::Single && mode != SceneMode::Multiplayer)
    throw std::out_of_range("mode: nobody plays in the garage");
}
BasePanel& HowToPlayPanel::Open() {
  // Every mode but Multiplayer is turned into Single, so opening the panel in the garage shows the
  // single-player page and never reaches the throw.
  SetContentWithMode(DataTransfer::CurrentMode() == SceneMode::Multiplayer ? SceneMode::Multiplayer
                                                                           : SceneMode::Single);
  return BasePanel::Open();
}

void HowToPlayPanel::CloseWithAnimation() {
  m_AnimatorClose->Play({}, {}, [this] { Close(); });
}

}  // namespace Drav::Gameplay::UI
