#pragma once
// The player's public id, and a button that copies it.
#include "engine/render/effects.h"
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"

namespace Kelto::Utils {

// The id that friends find a player by. Whoever knows it (the chat) says it here.
struct PublicUserId {
  static inline engine::ReplayEvent<const std::string&> OnKnown;
};

class ButtonUserID : public engine::Component {  // shows the id, and copies it when it is pressed
  CLASS(ButtonUserID, engine::Component)
 public:
  void CopyUserID();

 protected:
  void OnEnable() override;
  void OnStart() override;

 private:
  void UpdateTextUserID();
  engine::Ref<engine::ui::Text> _textUserID;
  UniversalString _formatUserID{"ID: {0} <sprite name=Copy>"};
  std::string _userID;
  bool _inited = false;
};

}  // namespace Kelto::Utils
