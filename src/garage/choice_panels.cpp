#include "garage/choice_panels.h"

#include "app/entry_point.h"
#include "garage/ui_garage_controller.h"

namespace Drav::Garage::UI {

DESCRIBE(NavigationPanel) { METHOD(Back); }
DESCRIBE(ChoicePanel) { FIELDS(Content); }
DESCRIBE_AS(ModePanel, "GarageModePanel") {}
DESCRIBE_AS(LevelsPanel, "GarageLevelsPanel") {}
DESCRIBE(StorePanel) {
  FIELDS(Content, m_ButtonClose);
  FIELD(m_AnimatorClose).Optional();
}

void NavigationPanel::Back() {
  if (auto* controller = EntryPoint::Get<UiGarageController>()) controller->Click(ButtonKey::Back);
}
void StorePanel::OnStart() {
  m_ButtonClose->OnClick.Add(this, [this] {
    if (m_AnimatorClose)
      m_AnimatorClose->Play({}, {}, [this] { Close(); });
    else
      Close();
  });
}

}  // namespace Drav::Garage::UI
