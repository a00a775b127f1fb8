/*
 * Lets a text field of the page stand in for a game field while that one is selected. Selecting
 * subscribes to the page's events and describes the field to the page; from then on changes travel
 * both ways. Deselecting drops the subscriptions and hides the page's field. The events are shared
 * by all fields, so each handler first compares the id.
 */
#include "foundation/ui/web_gl_styled_input.h"

#include "engine/ui/pictures.h"
#include "foundation/game_settings.h"

namespace WebGLStyledInput {

DESCRIBE(WebGLInputStyle) { FIELDS(overlayStyle, containerStyle, inputStyle, submitStyle, closeStyle); }
DESCRIBE(WebGLStyledInput) {
  FIELD(styles).Optional();  // OnCreate finds the default styles and icons
  FIELDS(submitIcon, closeIcon, type, imeAction);
}

void WebGLInputHelper::UsePage(IInputPage* page) {
  static engine::Connections serving;
  // Dropping the former subscription first keeps a second call from serving each field twice. The
  // page isn't owned: it must live until another call replaces it.
  serving.Clear();
  Page = page;
  if (!page) return;
  // GetOrAdd keeps a component that content has already placed, along with its styles.
  serving += engine::ui::InputField::OnAnyActivating.Add(
      [](engine::ui::InputField& field) { field.Object().GetOrAdd<WebGLStyledInput>(); });
}

engine::Image WebGLInputHelper::SpriteToTexture(engine::ui::Picture sprite) { return engine::ui::PixelsOf(sprite); }

void WebGLStyledInput::OnCreate() {
  // Without a page _inputField stays null too, which makes OnSelect return at once.
  if (!IsMobileWebGL()) return SetEnabled(false);
  static int lastId = 0;
  // Ids start at 1, so the 0 of a component that was never set up belongs to no field.
  _inputId = ++lastId;
  _inputField = Get<engine::ui::InputField>();
  if (!styles) styles = engine::content.Find<WebGLInputStyle>("WebGLInputStyleDefault"_inContent);
  if (!submitIcon) submitIcon = engine::ui::FindPicture("icons/field_submit"_inContent);
  if (!closeIcon) closeIcon = engine::ui::FindPicture("icons/field_close"_inContent);
}
// The event system calls this when the player selects the game's field, which is on the same object.
void WebGLStyledInput::OnSelect(bool) {
  if (!_inputField) return;
  // A second selection without a deselection between must not subscribe twice.
  _handlers.Clear();
  _handlers += WebGLInputHelper::OnInputChanged.Add(this, &WebGLStyledInput::HandleWebInputChange);
  _handlers += WebGLInputHelper::OnSubmit.Add(this, &WebGLStyledInput::HandleWebInputSubmit);
  _handlers += WebGLInputHelper::OnInputBlur.Add(this, &WebGLStyledInput::HandleWebInputBlur);
  // The page's field must get each change that the game makes, or the next typed letter would undo it.
  _handlers +=
      _inputField->OnChanged.Add(this, [this](const std::string& text) { WebGLInputHelper::SetValue(_inputId, text); });
  InputOverlay overlay{.inputId = _inputId,
                       .type = type,
                       .imeAction = imeAction,
                       .placeholder = _inputField->Hint(),
                       .text = _inputField->Value(),
                       .maxLength = _inputField->Limit(),
                       .isMultiline = _inputField->IsMultiline(),
                       .styles = styles.get()};
  // The field's own content type wins over the type set in content.
  if (_inputField->Content() == engine::ui::ContentType::Password) overlay.type = InputType::Password;
  if (_inputField->Content() == engine::ui::ContentType::Integer) overlay.type = InputType::Number;
  overlay.submitSprite = WebGLInputHelper::SpriteToTexture(submitIcon);
  overlay.closeSprite = WebGLInputHelper::SpriteToTexture(closeIcon);
  WebGLInputHelper::CreateInput(overlay);
}
void WebGLStyledInput::OnDeselect() {
  _handlers.Clear();
  WebGLInputHelper::HideInput(_inputId);
}
void WebGLStyledInput::HandleWebInputChange(int id, const std::string& value) {
  if (id == _inputId) _inputField->Retype(value);
}
void WebGLStyledInput::HandleWebInputSubmit(int id, const std::string& value) {
  if (id != _inputId) return;
  // Retype may run listeners that destroy this component or the field, so what follows uses a
  // local reference and no member.
  engine::Ref<engine::ui::InputField> field = _inputField;
  field->Retype(value);
  if (field) field->Submit();  // which clears the selection
}
void WebGLStyledInput::HandleWebInputBlur(int id) {
  if (id != _inputId) return;
  _inputField->Deactivate();
  engine::ui::events.Select(nullptr);
}

}  // namespace WebGLStyledInput

namespace Drav::UI {

DESCRIBE(WebGlInputWrapper) {}

void WebGlInputWrapper::OnCreate() {
  // This asks for the platform only; the added component checks for a page itself, and switches
  // off without one.
  if (Kiv::GameSettings::IsMobilePlatform()) Object().GetOrAdd<WebGLStyledInput::WebGLStyledInput>();
}

}  // namespace Drav::UI
