/*
 * Keeps a label in step with the player's public id, and copies the bare id, without the label's
 * format, on a press.
 */
#include "foundation/ui/user_id.h"

#include "foundation/ui/device_helpers.h"

namespace Kelto::Utils {

DESCRIBE(ButtonUserID) { FIELDS(_textUserID, _formatUserID); }

void ButtonUserID::OnEnable() { UpdateTextUserID(); }
void ButtonUserID::OnStart() {
  _inited = true;
  if (auto* button = Get<engine::ui::Button>()) button->OnClick.Add(this, &ButtonUserID::CopyUserID);
  PublicUserId::OnKnown.Add(this, [this](const std::string& id) {
    _userID = id;
    UpdateTextUserID();
  });
  UpdateTextUserID();
}
void ButtonUserID::UpdateTextUserID() {
  // OnEnable can run before OnStart, so nothing is written until _inited is set.
  if (_inited) _textUserID->Show(_formatUserID.Format(_userID));
}
void ButtonUserID::CopyUserID() { ClipboardCopy::CopyToBuffer(_userID); }

}  // namespace Kelto::Utils
