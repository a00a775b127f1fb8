#pragma once
// The player's own name beside the conversation.
#include "social/ui/chat_view.h"

namespace TesselChat::Modules::UserEditor::UI {

class UserLabelController : public TesselChat::UI::ChatView {
  CLASS(UserLabelController, ChatView)
 public:
  void ShowEditDialog();
  void UpdateUserData(const std::string& userId, const std::string& username);
  void CopyId();

 protected:
  void OnChatInitialized() override;
  void OnStart() override;

 private:
  void OnUpdateUserData(const UserModel* user);
  engine::Ref<engine::ui::Text> idText, nameText;
  engine::Ref<engine::ui::Button> edit;
};

}  // namespace TesselChat::Modules::UserEditor::UI
