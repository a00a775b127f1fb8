#pragma once
// The game's access to clans. The chat server keeps them and sends their lists. Commands only ask the server; their
// effect arrives with its next list. A command returns whether it was sent or, if it waits for the server, whether the
// server agreed. If it didn't, the player has been told why.
#include <set>

#include "foundation/singletons.h"
#include "social/chat/chat_module.h"
#include "social/chat/clan_module.h"
#include "social/chat/user_manager.h"
#include "social/clans/clan_icons.h"
#include "social/clans/clan_info.h"
#include "social/clans/tournaments.h"

namespace Drav::Clans {

struct ClanGift {  // a paid gift that the chat hasn't answered yet
  CLASS(ClanGift, void)
  std::string RequestId, ClanId;
  int32_t Experience = 0, Price = 0;
  bool IsInCrystals = false;
};

class ClanManager : public SingletoneNulleble<ClanManager> {
  CLASS(ClanManager, engine::Component)
 public:
  using Tournaments = Network::Client::Clans::Tournaments::TournamentManager;

  std::string LocalUsedExtId;  // the player as others know him in the chat
  bool IsInitialized = false;

  engine::Event<> OnClansUpdate, OnOutRequestsUpdate, OnIncomingRequestsUpdate;
  engine::Event<> OnClanJoinOrSet, OnClanUpdated, OnClanLeaved;  // the player's own clan
  engine::Event<int32_t> OnClanLocalUserExpAdd;

  const std::vector<ClanPtr>& Clans() const { return m_Clans; }  // ordered by id, the last one first
  const std::set<std::string>& OutJoinRequests() const { return m_OutRequestsClanIds; }
  const std::vector<JoinRequest>& IncomingJoinRequests() const { return m_IncomingRequests; }
  const ClanPtr& MyClan() const { return m_MyClan; }
  bool IsInClan() const { return m_MyClan && m_MyClan->IsValid(); }
  bool IsOwner() const { return IsInClan() && m_MyClan->IsOwner; }
  bool HasRequestsToAnswer() const { return IsOwner() && !m_IncomingRequests.empty(); }
  bool HasAnyOutJoinRequests() const { return !m_OutRequestsClanIds.empty(); }
  Tournaments* TournamentManager() const { return m_TournamentManager.get(); }
  const Drav::Clans::ClanLevelManager& ClanLevelManager() const { return m_ClanLevelManager; }

  ClanPtr TryGetClanById(const std::string& clanId) const;  // none for an unknown one
  bool HasClanWithId(const std::string& clanId) const { return m_ClanById.contains(clanId); }
  ClanPtr GetClanByMemberExtId(const std::string& extId) const;
  bool HasJoinRequestInClan(const std::string& clanId) const { return m_OutRequestsClanIds.contains(clanId); }
  bool MyClanHasLevel(int32_t level) const { return IsInClan() && m_MyClan->CurrentLevel >= level; }
  bool IsOwnerInClan(const std::string& clanId, const std::string& userExtId) const;
  bool IsClanChatRoom(const std::string& roomId) const { return HasClanWithId(roomId); }  // it has the clan's id

  void GetUserNameWithClanTag(std::string& userName) const { GetUserNameWithClanTag(LocalUsedExtId, userName); }
  void GetUserNameWithClanTag(const std::string& userExtId, std::string& userName) const;  // the tag in front, if any

  // If the chat doesn't answer, the player's crystals come back once its next list shows that he has no clan.
  engine::Task<bool> CreateClanAsync(std::string name, std::string description, std::string tag, ClanIconVariant icon);
  engine::Task<bool> UpdateClanDescriptionAsync(std::string clanDesc);
  engine::Task<bool> CreateJoinRequest(std::string clanId);
  engine::Task<bool> TransferOwnership(std::string extId);
  engine::Task<bool> AddClanExperience(int32_t value);
  // The player pays at once, and gets his money back if the clan doesn't get the gift.
  void Give(int32_t experience, int price, bool isInCrystals);
  bool AcceptJoinRequest(const std::string& requestId);
  bool DeclineJoinRequest(const std::string& requestId);
  bool LeaveClanAsync();
  bool CancelJoinRequest(const std::string& clanId);
  void CancelAllOutJoinRequests();
  bool ExcludeMember(const std::string& extId);

 protected:
  void OnStart() override;

 private:
  engine::Task<void> Initialize(engine::CancelToken session);
  void ClansUpdateHandler(const std::vector<ClanRecord>& clans);
  void CheckMyClan();
  void RefundUnlessFounded() const;
  void AskForGifts();
  engine::Task<void> Deliver(ClanGift gift);
  void SetClanRoom(TesselChat::ChatRoom room);
  bool Send(const char* fault, const std::function<void()>& command);

  static TesselChat::ClanModule& Module() { return TesselChat::Chat::GetModule<TesselChat::ClanModule>(); }

  engine::CancelSource m_Session;  // ends when the chat starts again, perhaps with another user
  engine::Connections m_Listening;
  bool m_IsFounding = false;  // a request is on its way
  bool m_IsFounded = false;   // the chat has founded the player's clan, and sent no list since
  Drav::Clans::ClanLevelManager m_ClanLevelManager;
  std::unique_ptr<Tournaments> m_TournamentManager;
  std::vector<ClanPtr> m_Clans;
  std::map<std::string, ClanPtr> m_ClanById, m_ClanByMemberExtId;
  std::set<std::string> m_OutRequestsClanIds;
  std::vector<JoinRequest> m_IncomingRequests;
  ClanPtr m_MyClan;
};

}  // namespace Drav::Clans
