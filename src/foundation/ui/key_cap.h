#pragma once
// The picture of the key for a control, with the text that the player's keyboard has on it.
#include "engine/ui/graphics.h"
#include "foundation/controls/controls.h"

namespace Drav::UI {

class KeyCap : public engine::Component {
  CLASS(KeyCap, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { m_Language.Disconnect(); }

 private:
  void Show();
  Drav::Control m_Control = Drav::Control::None;
  engine::Ref<engine::ui::Text> m_Label;
  engine::Connection m_Language;
};

}  // namespace Drav::UI
