#pragma once
// The clans as the chat server sends them, and the player's requests about them. The server enforces the rules.
#include "net/service/clan.h"
#include "social/chat/chat.h"

namespace TesselChat::Modules::Clan::Scripts {

class ClanModule final : public IChatModule, public IEventListener {
 public:
  using ClanList = std::vector<Clan>;
  using JoinRequestList = std::vector<JoinRequest>;
  ClanModule();
  ~ClanModule() override { OnDetached(); }

  // A new handler gets the present list at once. All are ordered by id, the last one first.
  engine::ReplayEvent<const ClanList&> OnClansUpdate;
  engine::ReplayEvent<const JoinRequestList&> OnOutRequestsUpdate, OnIncomingRequestsUpdate;
  const ClanList& Clans() const { return m_Clans; }
  bool IsListed() const { return m_IsListed; }  // the chat has sent the clans since the last login
  bool IsMember(const std::string& clanId, const std::string& extId) const;
  const JoinRequestList& OutRequests() const { return m_OutRequests; }
  const JoinRequestList& IncomingRequests() const { return m_IncomingRequests; }

  // These wait for the server, and throw ChatException when it refuses.
  engine::Task<void> CreateClan(std::string name, std::string description, std::string tag, std::string icon);
  engine::Task<void> CreateJoinRequest(std::string clanId);
  engine::Task<void> UpdateDescriptionAndTag(std::string clanDesc);
  engine::Task<void> TransferOwnership(std::string newOwnerExtId);
  // With a `clanId`, the experience goes to that clan or, if the player has left it, to none.
  engine::Task<void> AddXp(int xp, const std::string& clanId = "", const std::string& requestId = "");
  // These don't wait. The server's next list shows the result.
  void RemoveJoinRequest(const std::string& clanId);
  void LeaveClan();
  void AcceptJoinRequest(const std::string& requestId);
  void DeclineJoinRequest(const std::string& requestId);
  void KickMember(const std::string& extId);

  void OnAttached() override;
  void OnDetached() override;
  void OnEvent(const Message& message) override;

 private:
  ClanList m_Clans;
  bool m_IsListed = false;
  JoinRequestList m_OutRequests, m_IncomingRequests;
};

}  // namespace TesselChat::Modules::Clan::Scripts

namespace TesselChat {
using Modules::Clan::Scripts::ClanModule;
}
