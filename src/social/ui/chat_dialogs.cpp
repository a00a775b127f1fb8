#include "social/ui/chat_dialogs.h"

#include "app/panels/dialog_message.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"

namespace TesselChat::UI {

DESCRIBE(ChatDialog) {
  FIELDS(title, input, confirm, cancel);
  METHOD(Close);
}

void ChatDialog::OnCreate() {
  auto confirmed = [this](auto&&...) {
    if (confirm->Interactable()) OnConfirm();
  };
  confirm->OnClick.Add(this, confirmed);
  input->OnSubmit.Add(this, confirmed);
  cancel->OnClick.Add(this, &ChatDialog::Close);
}

bool ChatDialog::OnPointer(const engine::ui::PointerEvent& event) {
  if (event.What != engine::ui::PointerEvent::Kind::Click) return event.What == engine::ui::PointerEvent::Kind::Down;
  if (event.Hit == &Object() && input->Value() == m_Offered) Close();  // the player's own text isn't thrown away
  return true;
}

void ChatDialog::Ask(std::string_view text) {
  input->SetValue(m_Offered = text);
  input->OnSelect(true);  // begins typing, with all of it marked
}
std::string ChatDialog::Answer() const { return std::string(engine::Trim(input->Value())); }

engine::Task<void> ChatDialog::Finish(engine::Task<void> request, std::string done) {
  confirm->SetInteractable(false);
  co_await TellOutcome(std::move(request), std::move(done));
  Close();
}

}  // namespace TesselChat::UI

namespace TesselChat::Modules::Chat::UI {

DESCRIBE(ReportDialogController) {}

void ReportDialogController::Show(const ChatEntry& chatMessage) {
  auto* words = dynamic_cast<const UserMessage*>(chatMessage.Content.get());
  Show(chatMessage.From, chatMessage.ID.value_or(""), chatMessage.To, words ? words->Name : "");
}
void ReportDialogController::Show(std::string toExtID, std::string messageID, std::string messageTo,
                                  const std::string& name) {
  title->ShowTerm("chat_report_whom", engine::ui::Escaped(name));
  _toExtID = std::move(toExtID);
  _messageID = std::move(messageID);
  _messageTo = std::move(messageTo);
  Ask();
}
void ReportDialogController::OnConfirm() {
  CloseAfter(ChatClient::GetModule<ChatModule>().Report(_toExtID, Answer(), _messageID, _messageTo),
             engine::Translate("chat_report_sent"));
}

}  // namespace TesselChat::Modules::Chat::UI

namespace TesselChat::Modules::Friends::UI {

DESCRIBE(AddFriendDialogController) {}

void AddFriendDialogController::OnConfirm() {
  CloseAfter(ChatClient::GetModule<FriendsModule>().SendFriendRequest(Answer()),
             engine::Translate("chat_request_sent"));
}

void RemoveFriendDialogController::Show(const User& user) {
  using Drav::DialogMessage;
  std::string question =
      engine::FormatText(engine::Translate("chat_remove_friend_confirm_placeholder"), engine::ui::Escaped(user.Name));
  auto remove = [id = user.ExtID] {
    TesselChat::UI::TellFailure(ChatClient::GetModule<FriendsModule>().RemoveFriend(id)).Detach();
  };
  DialogMessage::ShowAsync(question, {DialogMessage::CreateCancelAction({}, Drav::DialogSystem::Style::Negative),
                                      DialogMessage::CreateYesAction(remove)})
      .Detach();
}

}  // namespace TesselChat::Modules::Friends::UI

namespace TesselChat::Modules::Blacklist::UI {

DESCRIBE(AddBlacklistDialogController) {}

void AddBlacklistDialogController::Show(const User& user) {
  m_ExtId = user.ExtID;
  m_Name = user.Name;
  title->ShowTerm("chat_blacklist_add_placeholder", engine::ui::Escaped(user.Name));
}
void AddBlacklistDialogController::OnConfirm() {
  CloseAfter(ChatClient::GetModule<BlacklistModule>().AddBlacklist(m_ExtId),
             TesselChat::UI::TextAbout("chat_now_ignored", m_Name));
}

}  // namespace TesselChat::Modules::Blacklist::UI

namespace TesselChat::Modules::UserEditor::UI {

DESCRIBE(EditUserDialog) { FIELD(errorMessage); }

void EditUserDialog::Show(const std::string& username) {
  Ask(username);
  ValidateUsername(username);
  input->OnChanged.Add(this, &EditUserDialog::ValidateUsername);
}

void EditUserDialog::ValidateUsername(const std::string& text) {
  confirm->SetInteractable(!text.empty());
  errorMessage->Show("");
}

void EditUserDialog::OnConfirm() {
  if (!Answer().empty()) Rename(engine::Ref(this), Answer()).Detach();
}

engine::Task<void> EditUserDialog::Rename(engine::Ref<EditUserDialog> dialog, std::string name) {
  dialog->confirm->SetInteractable(false);
  std::string failure;
  bool mayTryAgain = false;  // false: the player must change the text first
  try {
    co_await UserEditorModule::UpdateUserName(std::move(name));
  } catch (const ChatException& refusal) {
    failure = TesselChat::UI::TextOfRefusedName(refusal);
  } catch (const ChatUnreachable& error) {
    failure = TesselChat::UI::FailureText(error);
    mayTryAgain = true;
  }
  if (!dialog) {  // the player has closed the dialog before the answer came
    if (!failure.empty()) TesselChat::UI::ShowToast(failure);
  } else if (failure.empty()) {
    dialog->Close();
  } else {
    dialog->errorMessage->ShowPlain(failure);
    dialog->confirm->SetInteractable(mayTryAgain);
    // After Return the cursor goes back into the field, so that the player can type on. Not on a phone, where the
    // keyboard would hide the reason for the refusal.
    if (!ChatClient::IsMobilePlatform && !dialog->input->IsTyping()) dialog->input->OnSelect(true);
  }
}

}  // namespace TesselChat::Modules::UserEditor::UI
