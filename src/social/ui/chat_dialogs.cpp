#include "social/ui/chat_dialogs.h"

#include "app/panels/dialog_message.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/ui/toast.h"

namespace TesselChat::UI {

using engine::Translate;

DESCRIBE(ChatDialog) {
  FIELDS(m_Title, m_ErrorMessage, m_Input, m_ButtonConfirm);
  METHOD(Confirm);
}

static std::string RefusalOfName(const ChatException& refusal) {
  switch (refusal.Reason) {
    case Reason::OBSCENT: return Translate("chat_username_obscent");
    case Reason::INVALID_SYMBOLS: {
      std::string text = Translate("chat_username_invalid_symbols_prefix") + " ";
      for (size_t i = 0; i < refusal.Extra.size(); ++i) text += (i ? ", " : "") + refusal.Extra[i];
      return text;
    }
    case Reason::FORBIDDEN_WORD: return Translate("chat_username_forbidden_world");
    case Reason::TOO_LONG: return Translate("chat_username_too_long");
    case Reason::TOO_SHORT: return Translate("chat_username_too_short");
    case Reason::OTHER: return Translate("chat_username_invalid");
    default: return refusal.what();
  }
}

std::string FailureText(const std::exception& error) {
  std::string_view word = error.what();
  if (word == "USER_NOT_FOUND") return Translate("chat_user_not_found");
  if (word == "CANT_ADD_YOURSELF") return Translate("chat_add_friend_error_yourself");
  return std::string(word);
}
void ShowToast(const std::string& text) {
  if (!text.empty()) Drav::Toast::Show(engine::ui::Escaped(text));
}
engine::Task<void> TellFailure(engine::Task<void> request) {
  try {
    co_await request;
  } catch (const std::exception& error) {
    ShowToast(FailureText(error));
  }
}

// ---- The window ----

void ChatDialog::Ask(Question question, ConfirmAction confirm) {
  Drav::UI::Panels::New<ChatDialog>().Show(std::move(question), std::move(confirm));
}

void ChatDialog::Show(Question question, ConfirmAction confirm) {
  Open();
  Drav::UI::Panels::BringToFront(*this);
  m_Title->ShowPlain(question.Title);
  m_ButtonConfirm->SetTerm(question.Yes);
  m_ErrorMessage->Show("");
  m_Confirm = std::move(confirm);
  m_NeedsText = question.NeedsText;
  m_Input->Object().SetActive(!question.Hint.empty());
  if (!question.Hint.empty()) {
    m_Input->SetHint(question.Hint);
    m_Input->SetLimit(question.Limit);
    m_Input->SetValue(question.Text, false);
    m_Input->OnChanged.Add(this, [this](const std::string&) {
      m_Refused = false;
      m_ErrorMessage->Show("");
      Update();
    });
    m_Input->Activate();
  }
  Update();
}
void ChatDialog::Update() {
  m_ButtonConfirm->SetInteractable(!m_Asking && !m_Refused && (!m_NeedsText || !m_Input->Value().empty()));
}

void ChatDialog::Confirm() {
  std::string text(engine::Trim(m_Input->Value()));
  if (m_Asking || m_Refused || (m_NeedsText && text.empty())) return;
  Answer(std::move(text)).Detach();
}
engine::Task<void> ChatDialog::Answer(std::string text) {
  m_Asking = true;
  Update();
  std::string fault = co_await m_Confirm(std::move(text));
  m_Asking = false;
  if (fault.empty()) co_return Close();
  m_Refused = true;  // until the text changes
  m_ErrorMessage->ShowPlain(fault);
  Update();
}
void ChatDialog::Close() { engine::world.Destroy(&Object()); }

}  // namespace TesselChat::UI

namespace TesselChat::Modules {

using engine::Task;
using engine::Translate;
using TesselChat::UI::ChatDialog;
using TesselChat::UI::TellFailure;

static Task<std::string> Closing(Task<void> request) {  // the dialog closes, however the request ends
  co_await TellFailure(std::move(request));
  co_return "";
}

void Chat::UI::ReportDialogController::Show(const std::string& toExtID, const std::string& messageID,
                                            const std::string& messageTo) {
  ChatDialog::Ask(
      {.Title = Translate("chat_report"), .Hint = "chat_report_hint", .Yes = "chat_report", .Limit = 200},
      [=](std::string description) {
        return Closing(ChatClient::GetModule<ChatModule>().Report(toExtID, description, messageID, messageTo));
      });
}

void Friends::UI::AddFriendDialogController::Show() {
  ChatDialog::Ask({.Title = Translate("chat_add_to_friend"), .Hint = "chat_friend_id", .Yes = "chat_add_to_friend"},
                  [](std::string id) { return Closing(ChatClient::GetModule<FriendsModule>().SendFriendRequest(id)); });
}

void Friends::UI::RemoveFriendDialogController::Show(const User& user) {
  using Drav::DialogMessage;
  std::string question =
      engine::FormatText(Translate("chat_remove_friend_confirm_placeholder"), engine::ui::Escaped(user.Name));
  auto remove = [id = user.ExtID] { TellFailure(ChatClient::GetModule<FriendsModule>().RemoveFriend(id)).Detach(); };
  DialogMessage::ShowAsync(question, {DialogMessage::CreateCancelAction({}, Drav::DialogSystem::Style::Negative),
                                      DialogMessage::CreateYesAction(remove)})
      .Detach();
}

void Blacklist::UI::AddBlacklistDialogController::Show(const User& user) {
  ChatDialog::Ask(
      {.Title = engine::FormatText(Translate("chat_blacklist_add_placeholder"), user.Name), .Yes = "key_yes"},
      [id = user.ExtID](std::string) { return Closing(ChatClient::GetModule<BlacklistModule>().AddBlacklist(id)); });
}

static Task<std::string> Rename(std::string name) {
  try {
    co_await UserEditorModule::UpdateUserName(std::move(name));
    co_return "";
  } catch (const ChatException& refusal) {
    co_return TesselChat::UI::RefusalOfName(refusal);
  } catch (const std::exception& error) {
    co_return TesselChat::UI::FailureText(error);
  }
}
void UserEditor::UI::EditUserDialog::Show(const std::string& username) {
  ChatDialog::Ask({.Title = Translate("chat_new_name"), .Hint = "chat_new_name", .Text = username, .NeedsText = true},
                  [](std::string name) { return Rename(std::move(name)); });
}

}  // namespace TesselChat::Modules
