#pragma once
// Lets the player choose between the progress on this machine and that on the server.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/small_animations.h"

namespace Drav::UI {

class SaveConflictPanel : public BasePopupPanel {
  CLASS(SaveConflictPanel, BasePopupPanel)
 public:
  bool CanShowPopup() const override;
  bool ItMayOpenInNotMainPanel() const override { return true; }
  void OpenAsPopup() override { Open(); }
  BasePanel& Open() override;
  void SelectLocal() { Select(false); }
  void SelectCloud() { Select(true); }
  void Resolve();

 private:
  void Select(bool cloud);
  void ShowChoice();
  engine::Ref<engine::ui::Button> m_LocalButton, m_CloudButton, m_ConfirmButton;
  engine::Ref<engine::ui::Text> m_Question, m_LocalDescription, m_CloudDescription, m_LocalHint, m_CloudHint;
  bool m_IsCloud = false, m_IsSelected = false;
};

}  // namespace Drav::UI
