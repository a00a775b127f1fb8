/*
 * Writes the cap text for a control into a label, on enabling and after each language change until
 * it is disabled.
 */
#include "foundation/ui/key_cap.h"

#include "engine/text/localization.h"

namespace Drav::UI {

DESCRIBE(KeyCap) { FIELDS(m_Control, m_Label); }

void KeyCap::OnEnable() {
  Show();
  m_Language = engine::localization.OnLanguageChanged.Add(this, &KeyCap::Show);
}
void KeyCap::Show() { m_Label->Show(CapOf(m_Control)); }

}  // namespace Drav::UI
