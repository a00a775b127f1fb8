#pragma once
// Short questions of the chat: one window that asks for a text or for a yes.
//
//   AddFriendDialogController::Show();
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"

namespace TesselChat::UI {

// What went wrong, in the player's words.
std::string FailureText(const std::exception& error);
void ShowToast(const std::string& text);  // "" shows nothing
// Waits for a request to the chat server, and tells the player when it is refused.
engine::Task<void> TellFailure(engine::Task<void> request);

class ChatDialog : public Drav::UI::BasePanel {
  CLASS(ChatDialog, BasePanel)
 public:
  // Answers what is wrong with the text, for the player to mend; "" closes the dialog.
  using ConfirmAction = std::function<engine::Task<std::string>(std::string text)>;
  struct Question {
    std::string Title;           // translated
    std::string Hint;            // a term; "" asks for no text
    std::string Text;            // to begin with
    std::string Yes = "key_ok";  // a term
    bool NeedsText = false;
    int Limit = 0;  // characters
  };
  static void Ask(Question question, ConfirmAction confirm);
  void Confirm();  // from content
  void Close() override;

 private:
  void Show(Question question, ConfirmAction confirm);
  engine::Task<void> Answer(std::string text);
  void Update();

  engine::Ref<engine::ui::Text> m_Title, m_ErrorMessage;
  engine::Ref<engine::ui::InputField> m_Input;
  engine::Ref<engine::ui::Button> m_ButtonConfirm;
  ConfirmAction m_Confirm;
  bool m_NeedsText = false, m_Asking = false, m_Refused = false;
};

}  // namespace TesselChat::UI

namespace TesselChat::Modules::Chat::UI {
struct ReportDialogController {
  static void Show(const ChatEntry& message) { Show(message.From, message.ID.value_or(""), message.To); }
  static void Show(const std::string& toExtID, const std::string& messageID, const std::string& messageTo);
};
}  // namespace TesselChat::Modules::Chat::UI

namespace TesselChat::Modules::Friends::UI {
struct AddFriendDialogController {
  static void Show();
};
struct RemoveFriendDialogController {
  static void Show(const User& user);
};
}  // namespace TesselChat::Modules::Friends::UI

namespace TesselChat::Modules::Blacklist::UI {
struct AddBlacklistDialogController {
  static void Show(const User& user);
};
}  // namespace TesselChat::Modules::Blacklist::UI

namespace TesselChat::Modules::UserEditor::UI {
struct EditUserDialog {
  static void Show(const std::string& username);
};
}  // namespace TesselChat::Modules::UserEditor::UI
