#pragma once
// Clans as the player sees them: read-only views of the chat server's records, made anew with each of its lists.
#include <memory>

#include "net/service/clan.h"
#include "net/wire/clan_tournament_records.h"
#include "social/clans/clan_levels.h"

namespace Drav::Clans {

using ClanRecord = TesselChat::Modules::Clan::Scripts::Clan;
using ClanMember = TesselChat::Modules::Clan::Scripts::ClanMember;
using JoinRequest = TesselChat::Modules::Clan::Scripts::JoinRequest;
using Network::Common::Clans::Tournaments::ClanEventHistoryEntry;

struct ClanMemberInfo {
  explicit ClanMemberInfo(const ClanMember& member);
  std::string ExtId, Name, Role;
  int32_t Experience = 0;
  std::map<std::string, std::string> Attributes;
  bool IsOwner = false, IsMe = false;
  std::string ModifiedName() const;  // rich text, without the tag
  std::string ToString() const;
};

struct TournamentHistoryInfo {
  TournamentHistoryInfo(ClanEventHistoryEntry entry, int32_t orderedIndex);
  ClanEventHistoryEntry Entry;
  int32_t OrderedIndex;                        // from 1
  std::string Title, TitleShort, Description;  // empty for an unknown event
  std::string GetRewardIconAsync() const;      // a picture's name
};

class ClanInfo {
 public:
  ClanInfo(const ClanRecord& clan, int32_t rank, const ClanLevelsSet& levels);

  std::string Id, Name, Description, Tag, IconIndex;
  int32_t Rank;  // the clan's place in ClanModule's list, from 0
  int32_t TotalExperience, MaxLevel, CurrentLevel, TargetExpForNextLevel, ExpForMaxLevel, MaxMembers = 0;
  std::vector<ClanMemberInfo> Members;
  std::map<std::string, std::string> Attributes;
  std::vector<TournamentHistoryInfo> TournametsHistory;
  bool IsOwner = false, IsMember = false;  // about the player himself

  bool IsValid() const { return !Id.empty(); }
  bool HasTag() const;
  int32_t MembersCount() const { return int32_t(Members.size()); }
  bool IsFull() const { return MembersCount() >= MaxMembers; }
  bool IsOwnerByExtId(const std::string& userId) const;
  std::string TagInBrackets() const;  // "" without a tag
  std::string NameWithTagInBrackets() const;
  std::string GetIconAsync() const;  // a picture's name
  std::string ToDebugString() const;

  static int32_t CalculateLevel(int32_t totalExperience, int32_t maxLevel);
  static int32_t CalculateTargetExpForNextLevel(int32_t level);
  static int32_t CalculateMaxMembersByLevel(int32_t level, const std::vector<const BaseClanLevelReward*>& rewards);

 private:
  void ReadTournamentsHistory();
  const ClanMemberInfo* Owner() const;
};
using ClanPtr = std::shared_ptr<const ClanInfo>;

}  // namespace Drav::Clans
