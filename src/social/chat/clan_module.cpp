#include "social/chat/clan_module.h"

#include <algorithm>

#include "engine/core/log.h"

namespace TesselChat::Modules::Clan::Scripts {

ClanModule::ClanModule() {
  OnClansUpdate(m_Clans);
  OnOutRequestsUpdate(m_OutRequests);
  OnIncomingRequestsUpdate(m_IncomingRequests);
}
void ClanModule::OnAttached() {
  m_IsListed = false;
  ChatClient::EventManager.Subscribe({TypeMessage::LOGIN_SUCCESS, TypeMessage::CLAN_LIST,
                                      TypeMessage::CLAN_PLAYER_JOIN_REQUEST, TypeMessage::CLAN_ADMIN_REQUEST_LIST},
                                     this);
}
void ClanModule::OnDetached() { ChatClient::EventManager.Unsubscribe(this); }

template <class T> static std::vector<T> ReadSorted(const engine::JsonValue& content) {
  if (!content.IsList()) throw std::runtime_error("wanted a list");
  auto list = ReadContent<std::vector<T>>(content);
  std::ranges::stable_sort(list, std::greater(), &T::ID);
  return list;
}

void ClanModule::OnEvent(const Message& message) {
  if (message.Type == TypeMessage::LOGIN_SUCCESS) {
    m_IsListed = false;
  } else if (message.Type == TypeMessage::CLAN_LIST) {
    try {
      m_Clans = ReadSorted<Clan>(message.Content);
    } catch (const std::exception& error) {
      return engine::LogError("Failed to deserialize clans: {}", error.what());
    }
    m_IsListed = true;
    OnClansUpdate(m_Clans);
  } else if (message.Type == TypeMessage::CLAN_PLAYER_JOIN_REQUEST) {
    m_OutRequests = ReadSorted<JoinRequest>(message.Content);
    OnOutRequestsUpdate(m_OutRequests);
  } else if (message.Type == TypeMessage::CLAN_ADMIN_REQUEST_LIST) {
    m_IncomingRequests = ReadSorted<JoinRequest>(message.Content);
    OnIncomingRequestsUpdate(m_IncomingRequests);
  }
}

bool ClanModule::IsMember(const std::string& clanId, const std::string& extId) const {
  auto clan = std::ranges::find(m_Clans, clanId, &Clan::ID);
  return clan != m_Clans.end() && std::ranges::count(clan->MembersExt, extId, &ClanMember::ExtId) > 0;
}

// Sends a request, and throws ChatException if the server refuses it. Its answer names the reason; a reason that
// doesn't belong to this request counts as unknown.
static engine::Task<void> AskServer(TypeMessage type, engine::JsonValue content, std::vector<Reason> expected) {
  auto reply = co_await ChatClient::SendRequest(type, std::move(content));
  if (!reply) throw ChatUnreachable();
  if (reply->Content.Status == Status::SUCCESS) co_return;
  const std::string& word = reply->Content.Description;
  auto reason = engine::ParseEnum<Reason>(word);
  bool known = reason && std::ranges::count(expected, *reason) > 0;
  throw ChatException(known ? *reason : Reason::UNKNOWN, word);
}

engine::Task<void> ClanModule::CreateClan(std::string name, std::string description, std::string tag,
                                          std::string icon) {
  return AskServer(
      TypeMessage::CLAN_CREATE,
      Content({{"clanName", name}, {"clanDesc", description}, {"clanIcon", icon}, {"clanTag", tag}}),
      {Reason::CLAN_REQUEST_ACTIVE, Reason::CLAN_TAG_TOO_LONG, Reason::CLAN_DESC_OBSCENE, Reason::CLAN_DESC_TOO_LONG,
       Reason::CLAN_TAG_OBSCENE, Reason::CLAN_NAME_INVALID, Reason::CLAN_USER_IN_CLAN, Reason::CLAN_TOO_MANY});
}
engine::Task<void> ClanModule::CreateJoinRequest(std::string clanId) {
  return AskServer(TypeMessage::CLAN_JOIN_REQUEST, Content({{"clanId", clanId}}),
                   {Reason::CLAN_NOT_FOUND, Reason::CLAN_USER_IN_CLAN, Reason::CLAN_REQUEST_ACTIVE});
}
engine::Task<void> ClanModule::UpdateDescriptionAndTag(std::string clanDesc) {
  return AskServer(TypeMessage::CLAN_ADMIN_UPDATE_DESCRIPTION, Content({{"clanDesc", clanDesc}}),
                   {Reason::CLAN_DESC_EMPTY, Reason::CLAN_NO_CHANGES, Reason::CLAN_NOT_OWNER, Reason::CLAN_TAG_TOO_LONG,
                    Reason::CLAN_DESC_OBSCENE, Reason::CLAN_DESC_TOO_LONG, Reason::CLAN_TAG_OBSCENE});
}
engine::Task<void> ClanModule::TransferOwnership(std::string newOwnerExtId) {
  return AskServer(TypeMessage::CLAN_ADMIN_TRANSFER_OWNERSHIP, Content({{"newOwnerExtId", newOwnerExtId}}),
                   {Reason::CLAN_NOT_OWNER, Reason::CLAN_USER_NOT_MEMBER, Reason::CLAN_TRANSFER_TO_SELF});
}
engine::Task<void> ClanModule::AddXp(int xp, const std::string& clanId, const std::string& requestId) {
  return ChatClient::Tell(TypeMessage::CLAN_ADD_XP, Content({{"xp", xp}, {"clanId", clanId}}), "", requestId);
}

static void TellServer(TypeMessage type, engine::JsonValue content) {
  ChatClient::SendRequest(type, std::move(content), "", false).Detach();
}
void ClanModule::RemoveJoinRequest(const std::string& clanId) {
  TellServer(TypeMessage::CLAN_REMOVE_JOIN_REQUEST, Content({{"clanId", clanId}}));
}
void ClanModule::LeaveClan() { TellServer(TypeMessage::CLAN_LEAVE, ""); }
void ClanModule::AcceptJoinRequest(const std::string& requestId) {
  TellServer(TypeMessage::CLAN_ADMIN_REQUEST_ACCEPT, Content({{"requestId", requestId}}));
}
void ClanModule::DeclineJoinRequest(const std::string& requestId) {
  TellServer(TypeMessage::CLAN_ADMIN_REQUEST_DECLINE, Content({{"requestId", requestId}}));
}
void ClanModule::KickMember(const std::string& extId) {
  TellServer(TypeMessage::CLAN_ADMIN_KICK, Content({{"userId", extId}}));
}

}  // namespace TesselChat::Modules::Clan::Scripts
