#pragma once
// A field for letters and digits.

#include "engine/ui/input_field.h"

namespace Drav {

// Ready, but no scene has it yet.
class AlphanumericInputField : public engine::Component {
  CLASS(AlphanumericInputField, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::InputField> m_GlykInputField;
};

}  // namespace Drav
