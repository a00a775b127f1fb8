#include "social/clans/client_attributes.h"

#include "social/chat/chat.h"
#include "social/chat/user_manager.h"
#include "social/chat_attributes.h"

namespace TesselChat::Attributes {

using Kelto::PrivilegeSystem::PrivilegeManager;
using Kelto::PrivilegeSystem::PrivilegePremiumHelper;

DESCRIBE(ClientAttributesController) {}

void ClientAttributesController::Initialize() {
  if (auto* privileges = Drav::EntryPoint::Get<PrivilegeManager>())
    privileges->OnPrivilegesChanged.Add(this, [this] { UpdateClientAttributes(true); });
  UpdateClientAttributes(true);
}
void ClientAttributesController::UpdateClientAttributes(bool needSendToServer) {
  auto before = ClientAttributes;
  auto* privileges = Drav::EntryPoint::Get<PrivilegeManager>();
  bool premium = privileges && privileges->IsPrivilegeActive(Drav::PrivilegeType::Premium);
  ClientAttributes[ChatAttributesConsts::KEY_PREMIUM] = premium ? "True" : "False";
  ClientAttributes[ChatAttributesConsts::KEY_PREMIUM_NICKNAME_INDEX_COLOR] =
      std::to_string(PrivilegePremiumHelper::GetNicknameColorIndex());
  if (needSendToServer && ClientAttributes != before) SendAttributesToServer();
}
void ClientAttributesController::SendAttributesToServer() {
  std::string user = ChatClient::UserManager ? ChatClient::UserManager->GetUser().UserId : "";
  if (user.empty()) return;  // without the chat nobody else sees the name
  for (auto& [key, value] : ClientAttributes) ChatAttributesApi::SaveUserAttribute(user, key, value);
}

}  // namespace TesselChat::Attributes
