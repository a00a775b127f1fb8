#include "social/ui/user_label.h"

#include "app/data_transfer.h"
#include "engine/input/input.h"
#include "engine/text/localization.h"
#include "social/ui/chat_dialogs.h"

namespace TesselChat::Modules::UserEditor::UI {

DESCRIBE(UserLabelController) {
  FIELDS(idText, nameText, edit);
  METHOD(ShowEditDialog);
  METHOD(CopyId);
}

void UserLabelController::OnStart() {
  Drav::SceneMode mode = Drav::DataTransfer::CurrentMode();
  edit->SetInteractable(mode != Drav::SceneMode::Single && mode != Drav::SceneMode::Multiplayer);
}

void UserLabelController::OnChatInitialized() {
  if (NeedModule<UserEditorModule>())
    m_Listening += UserEditorModule::OnUserUpdate(this, [this](const UserModel* user) { OnUpdateUserData(user); });
}

void UserLabelController::OnUpdateUserData(const UserModel* user) {
  if (user) UpdateUserData(user->ExtId, user->UserName);
}
void UserLabelController::UpdateUserData(const std::string& userId, const std::string& username) {
  if (userId.empty() || username.empty()) return;
  idText->ShowPlain(engine::Translate("chat_user_id_prefix") + userId);
  nameText->ShowPlain(username);
}

void UserLabelController::ShowEditDialog() {
  TesselChat::UI::ChatDialog::New<EditUserDialog>().Show(UserEditorModule::CurrentUser().UserName);
}
void UserLabelController::CopyId() {
  engine::input.SetClipboard(UserEditorModule::CurrentUser().ExtId);
  TesselChat::UI::ShowToast(engine::Translate("chat_id_copied"));
}

}  // namespace TesselChat::Modules::UserEditor::UI
