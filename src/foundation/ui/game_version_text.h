#pragma once
// A text that shows the game's version.
#include "engine/render/effects.h"
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"

namespace Kelto::Utils {

class GameVersionAutoText : public engine::Component {
  CLASS(GameVersionAutoText, engine::Component)
 protected:
  void OnEnable() override;

 private:
  engine::Ref<engine::ui::Text> _text;
  UniversalString _versionText{"v. {0}"};
};

}  // namespace Kelto::Utils
