/*
 * Restricts an input field to letters and digits, with a validator that returns zero in place of
 * other characters.
 */
#include "foundation/ui/alphanumeric_input_field.h"

#include "engine/text/unicode.h"

namespace Drav {

DESCRIBE(AlphanumericInputField) { FIELD(m_GlykInputField).Optional(); }

void AlphanumericInputField::OnStart() {
  // A field set in content wins over the one on this object; with neither, nothing happens.
  if (!m_GlykInputField) m_GlykInputField = Get<engine::ui::InputField>();
  if (!m_GlykInputField) return;
  m_GlykInputField->SetContentType(engine::ui::ContentType::Custom);
  m_GlykInputField->Validate = [](const std::string&, int, char32_t typed) {
    return engine::IsLetter(typed) || engine::IsDigit(typed) ? typed : U'\0';
  };
}

}  // namespace Drav
