/*
 * Combines the player's saved choice with the platform and tells the labels whether they may be
 * seen. The controller loads the choice in Initialize and announces the combined result; a label
 * reads that result when it starts or is enabled, then follows the event until it is disabled.
 */
#include "app/panels/keyboard_hints.h"

#include "data/game_data.h"
#include "foundation/game_settings.h"

namespace Kelto::KeyboardHintsSystem {

using Drav::Data::GameData;

DESCRIBE(KeyboardHintsController) {}
DESCRIBE(KeyboardHintUI) {
  FIELDS(_scenodeHint, _stringHint);
  FIELD(_textHint).Optional();
}

void KeyboardHintsController::Initialize() {
  _showKeyboardHints = GetSavedShowKeyboardHints();
  _isInitialized = true;
  OnShowKeyboardHintsChanged(CanShowKeyboardHints());
}
bool KeyboardHintsController::GetSavedShowKeyboardHints() const {
  return GameData::Current().GetBool(SAVE_SHOW_KEYBOARD_HINTS, DEFAULT_SHOW_KEYBOARD_HINTS);
}
bool KeyboardHintsController::CanShowKeyboardHints() const {
  return !Kiv::GameSettings::IsMobilePlatform() && _showKeyboardHints;
}
// The field is set before the event, because CanShowKeyboardHints reads it. On a mobile platform,
// choosing true is saved as true but announced as false.
void KeyboardHintsController::SetShowKeyboardHints(bool show) {
  _showKeyboardHints = show;
  GameData::Current().SetBool(SAVE_SHOW_KEYBOARD_HINTS, show);
  OnShowKeyboardHintsChanged(CanShowKeyboardHints());
}

void KeyboardHintUI::OnStart() {
  _controller = Drav::EntryPoint::Get<KeyboardHintsController>();
  AutoShowHint();
}
// Called from both OnStart and OnEnable, so clearing first keeps a single connection. Without a
// controller, or before it is initialized, the hint stays hidden; the event from Initialize then
// corrects it.
void KeyboardHintUI::AutoShowHint() {
  ShowHint(_controller && _controller->IsInitialized() && _controller->CanShowKeyboardHints());
  _whileEnabled.Clear();
  if (_controller) _whileEnabled += _controller->OnShowKeyboardHintsChanged.Add(this, &KeyboardHintUI::ShowHint);
}
void KeyboardHintUI::ShowHint(bool show) {
  _scenodeHint->SetActive(show);
  if (show && _textHint) _textHint->Show(_stringHint.ToString());
}

}  // namespace Kelto::KeyboardHintsSystem
