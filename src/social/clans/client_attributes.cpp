#include "social/clans/client_attributes.h"

#include "social/chat/chat.h"
#include "social/chat/user_manager.h"
#include "social/chat_attributes.h"

namespace TesselChat::Attributes {

using Kelto::PrivilegeSystem::PrivilegeManager;
using Kelto::PrivilegeSystem::PrivilegePremiumHelper;

DESCRIBE(ClientAttributesController) {}

// The attributes that the chat server was told last in this run, and the id of their player.
static std::pair<std::string, Kelto::Nickname::NicknameManager::Attributes> s_Posted;

void ClientAttributesController::Initialize() {
  PrivilegeManager::OnPrivilegesChanged.Add(this, [this] { UpdateClientAttributes(true); });
  UpdateClientAttributes(true);
  // The login may come later, and may bring another identity.
  ChatClient::OnInitialized.Add(
      this, [this] { ChatClient::UserManager->OnUpdate(this, [](const UserModel*) { SendAttributesToServer(); }); });
}

void ClientAttributesController::UpdateClientAttributes(bool needSendToServer) {
  auto* privileges = Drav::EntryPoint::Get<PrivilegeManager>();
  bool premium = privileges && privileges->IsPrivilegeActive(Drav::PrivilegeType::Premium);
  ClientAttributes[ChatAttributesConsts::KEY_PREMIUM] = premium ? "True" : "False";
  ClientAttributes[ChatAttributesConsts::KEY_PREMIUM_NICKNAME_INDEX_COLOR] =
      std::to_string(PrivilegePremiumHelper::GetNicknameColorIndex());
  if (needSendToServer) SendAttributesToServer();
}
static engine::Task<void> Post(std::string user, Kelto::Nickname::NicknameManager::Attributes attributes) {
  for (auto& [key, value] : attributes)
    if (!co_await ChatAttributesApi::SaveUserAttribute(user, key, value))
      s_Posted = decltype(s_Posted)();  // so that the next call sends them again
}
void ClientAttributesController::SendAttributesToServer() {
  if (!ChatClient::UserManager || !ChatClient::UserManager->IsLoginSuccess()) return;
  const std::string user = ChatClient::UserManager->GetUser().UserId;
  if (s_Posted == std::pair(user, ClientAttributes)) return;
  s_Posted = {user, ClientAttributes};
  Post(user, ClientAttributes).Detach();
}

}  // namespace TesselChat::Attributes
