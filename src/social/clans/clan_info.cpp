/*
 * Builds the client's view of a clan from its server record. The ClanInfo constructor does nearly
 * all the work: it derives level and member limit from experience, wraps each member, works out
 * the local player's standing and reads the trophy history out of the attributes. The order of
 * these steps matters, since later ones read fields that earlier ones fill. The results are not
 * refreshed when the record or the local player changes, so a new object is needed then.
 */
#include "social/clans/clan_info.h"

#include <algorithm>

#include "engine/text/date.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/ui/typeset.h"
#include "net/service/read_json.h"
#include "net/wire/network_logger.h"
#include "records/clan_rules.h"
#include "social/clans/clan_icons.h"
#include "social/clans/clan_manager.h"
#include "social/clans/nickname_manager.h"

namespace Drav::Clans {

using engine::Translate;
using Multiplayer::Common::NetworkLogger;
using Network::Common::Clans::Tournaments::Const;

static std::string PlayersExtId() {
  ClanManager* manager = ClanManager::Instance();
  return manager ? manager->LocalUsedExtId : std::string();
}

ClanMemberInfo::ClanMemberInfo(const ClanMember& member)
    : ExtId(member.ExtId),
      Name(member.Name),
      Role(member.Role),
      Experience(member.Experience),
      Attributes(member.Attributes),
      IsOwner(member.Role == "owner") {
  // PlayersExtId() gives an empty string while there is no ClanManager. Without the first test, a
  // member with an empty id would then count as the local player.
  IsMe = !ExtId.empty() && ExtId == PlayersExtId();
}
std::string ClanMemberInfo::ModifiedName() const {
  return Kelto::Nickname::NicknameManager::GetModifiedNickname(ExtId, engine::ui::Escaped(Name), &Attributes, false);
}
std::string ClanMemberInfo::ToString() const {
  return fmt::format(
      "ClanMemberInfo(ExtId: {}, Name: {}, ModifiedName: {}, Role: {}, Experience: {}, IsOwner: {}, "
      "IsMe: {})",
      ExtId, Name, ModifiedName(), Role, Experience, IsOwner, IsMe);
}

TournamentHistoryInfo::TournamentHistoryInfo(ClanEventHistoryEntry entry, int32_t orderedIndex)
    : Entry(std::move(entry)), OrderedIndex(orderedIndex) {
  auto event = Network::Client::Clans::Tournaments::TournamentManager::GetEventById(Entry.EventId);
  // With an unknown event the entry and its index are kept, so the reward icon still works, but
  // the three texts below are not filled in.
  if (!event) {
    NetworkLogger::LogError("[TournamentHistoryInfo] not found event with id: {}", Entry.EventId);
    return;
  }
  std::string date =
      engine::FormatDate(engine::DateTime::FromUnix(Entry.ReceivedAt), "dd.MM.yyyy", engine::Culture::Invariant());
  Title = fmt::format("[{} {}]", Translate("key_claimed"), date);
  TitleShort = fmt::format("{} {}", Translate("key_cup"), OrderedIndex);
  Description = Translate("key_for_tournament") + " " + event->EventName();
}
std::string TournamentHistoryInfo::GetRewardIconAsync() const {
  return TournamentExtensions::GetIconAsync(Entry.TournamentRewardType);
}

ClanInfo::ClanInfo(const ClanRecord& clan, int32_t rank, const ClanLevelsSet& levels)
    : Id(clan.ID),
      Name(clan.Name),
      Description(clan.Description),
      Tag(clan.ClanTag),
      IconIndex(clan.Icon),
      Rank(rank),
      TotalExperience(clan.Experience),
      MaxLevel(levels.MaxLevel()),
      Attributes(clan.Attributes) {
  ExpForMaxLevel = CalculateTargetExpForNextLevel(MaxLevel);
  CurrentLevel = CalculateLevel(TotalExperience, MaxLevel);
  TargetExpForNextLevel = CalculateTargetExpForNextLevel(CurrentLevel);
  std::vector<const BaseClanLevelReward*> rewards;
  // IsReached() gets this object half built: experience and level are set, but MaxMembers,
  // Members, IsMember and IsOwner are not. A level condition must not depend on those.
  for (const ClanLevelData& level : levels.Levels())
    if (level.IsReached(*this)) rewards.push_back(level.Reward());
  MaxMembers = CalculateMaxMembersByLevel(CurrentLevel, rewards);
  for (const ClanMember& member : clan.MembersExt) Members.emplace_back(member);
  auto me = std::ranges::find(Members, true, &ClanMemberInfo::IsMe);
  IsMember = me != Members.end();
  // IsOwnerByExtId() searches Members, so the list has to be complete by now. Testing IsMember
  // first keeps me from being dereferenced when it is the end iterator.
  IsOwner = IsMember && IsOwnerByExtId(me->ExtId);
  ReadTournamentsHistory();
}

int32_t ClanInfo::CalculateLevel(int32_t totalExperience, int32_t maxLevel) {
  const int32_t beyondFirst = totalExperience - GameConstants::CLAN_BASE_EXP;
  // Exactly CLAN_BASE_EXP gives 0 / step + 2 = level 2, and one full step more gives level 3. The
  // negative case needs its own branch because integer division rounds toward zero: a shortfall
  // smaller than a step would also come out as level 2.
  return beyondFirst < 0 ? 1 : std::min(maxLevel, beyondFirst / GameConstants::CLAN_EXP_STEP + 2);
}
int32_t ClanInfo::CalculateTargetExpForNextLevel(int32_t level) {
  // Mirrors CalculateLevel(): the result is the total experience, not the remainder, at which the
  // next level starts. Level 1 needs the base, level 2 the base plus one step.
  return GameConstants::CLAN_BASE_EXP + std::max(level - 1, 0) * GameConstants::CLAN_EXP_STEP;
}
int32_t ClanInfo::CalculateMaxMembersByLevel(int32_t level, const std::vector<const BaseClanLevelReward*>& rewards) {
  // Level 1 already adds one share of CLAN_MEMBERS_PER_LEVEL. Rewards of other kinds, and null
  // ones, fail the cast below and add nothing.
  int32_t count = GameConstants::CLAN_DEFAULT_COUNT_MEMBERS + level * GameConstants::CLAN_MEMBERS_PER_LEVEL;
  for (const BaseClanLevelReward* reward : rewards)
    if (auto* members = dynamic_cast<const MembersCountReward*>(reward)) count += members->AdditionalMembersCount();
  return count;
}

void ClanInfo::ReadTournamentsHistory() {
  auto found = Attributes.find(std::string(Const::EVENT_CLAN_HISTORY_KEY));
  if (found == Attributes.end()) return;
  // A missing key is normal and passes silently, but a key with an empty value is logged. In both
  // cases the history stays empty.
  if (found->second.empty())
    return NetworkLogger::LogError(
        "[ClanInfo] DeserializeTournamentsHistory failed, tournamentsHistoryJson is null or empty");
  std::vector<ClanEventHistoryEntry> entries;
  // ReadJson() returns the fault as text, and an empty text means success. After a fault no entry
  // is taken over, even if some were read.
  if (std::string fault = ReadJson(entries, found->second); !fault.empty())
    return NetworkLogger::LogError("[ClanInfo] DeserializeTournamentsHistory failed, Exception: {}", fault);
  // The server also lists weeks in which the clan scored but didn't reach the first three places. Those are no
  // trophies.
  std::erase_if(entries, [](auto& entry) { return entry.TournamentRewardType == TournamentExtensions::Reward::None; });
  // Sorting comes after the filter and before numbering, so the numbers have no gaps. Reward
  // values 1, 3, 1 become 3, 1, 1 with indexes 1, 2, 3, and equal rewards keep the server's order.
  std::ranges::stable_sort(entries, std::greater(), &ClanEventHistoryEntry::TournamentRewardType);
  for (size_t i = 0; i < entries.size(); ++i) TournametsHistory.emplace_back(std::move(entries[i]), int32_t(i) + 1);
}

// A tag of nothing but whitespace counts as no tag. Trimming serves this test only;
// TagInBrackets() shows the tag as stored.
bool ClanInfo::HasTag() const { return !engine::Trim(Tag).empty(); }
const ClanMemberInfo* ClanInfo::Owner() const {
  auto owner = std::ranges::find(Members, true, &ClanMemberInfo::IsOwner);
  // The pointer leads into Members, so it must not be kept beyond a change to that list or the
  // life of this object.
  return owner == Members.end() ? nullptr : &*owner;
}
bool ClanInfo::IsOwnerByExtId(const std::string& userId) const {
  const ClanMemberInfo* owner = Owner();
  return !userId.empty() && owner && owner->ExtId == userId;
}
std::string ClanInfo::TagInBrackets() const { return HasTag() ? "[" + Tag + "]" : ""; }
std::string ClanInfo::NameWithTagInBrackets() const { return HasTag() ? TagInBrackets() + " " + Name : Name; }
std::string ClanInfo::GetIconAsync() const { return ClanIconUtils::GetOrDefaultIconAsync(IconIndex); }
std::string ClanInfo::ToDebugString() const {
  return fmt::format(
      "Id: {},\nName: {}, Description: {}, IconIndex: {},\nMembersCount: {}, Attributes: {}\n"
      "TournamentsHistory: {}\n",
      Id, Name, Description, IconIndex, MembersCount(), Attributes.size(), TournametsHistory.size());
}

}  // namespace Drav::Clans
