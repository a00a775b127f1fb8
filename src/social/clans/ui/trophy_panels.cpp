/*
 * Shows a clan's past tournament rewards as lists of items. TrophyPanel keeps the clan, sorts a
 * copy of its history and fills the rows. Each item sets its picture and then lets its subclass
 * add the words through OnRebuild. TrophyListPanel replaces Rebuild to show a limited number.
 */
#include "social/clans/ui/trophy_panels.h"

#include <algorithm>

namespace Drav::Clans::UI {

DESCRIBE(BaseClanTrophyItem) { FIELD(m_ImageTrophy); }
DESCRIBE(TrophyClanPreviewListItem) {}
DESCRIBE(TrophyClanPreviewItem) { FIELD(m_TextTitle); }
DESCRIBE(TrophyClanHistoryItem) { FIELDS(m_TextTitle, m_TextDescription); }
DESCRIBE(TrophyPanel) { FIELDS(m_SortType, m_Items); }
DESCRIBE(TrophyListPanel) { FIELDS(m_MaxVisibleItems, m_TextAdditionalTrophies); }
DESCRIBE(TrophyHistoryPanel) {}

void BaseClanTrophyItem::Rebuild(const TournamentHistoryInfo& info) {
  m_ImageTrophy->Show(info.GetRewardIconAsync());
  OnRebuild(info);
}

void TrophyClanHistoryItem::OnRebuild(const TournamentHistoryInfo& info) {
  m_TextTitle->Show(info.Title);
  m_TextDescription->Show(info.Description);
}

void TrophyPanel::Setup(ClanPtr clan) {
  m_ClanInfo = std::move(clan);
  Rebuild();
}
// The sorted copy lives until ShowItems returns, so the rows have to be filled by then.
void TrophyPanel::Rebuild() { ShowItems(SortHistory(ClansHistory(), m_SortType)); }

const TrophyPanel::History& TrophyPanel::ClansHistory() const {
  // Static, because a reference to it is returned.
  static const History none;
  return m_ClanInfo ? m_ClanInfo->TournametsHistory : none;
}

void TrophyPanel::ShowItems(std::span<const TournamentHistoryInfo> history) {
  m_Items->Fill<BaseClanTrophyItem>(int(history.size()),
                                    [&](auto& item, int index) { item.Rebuild(history[size_t(index)]); });
}

TrophyPanel::History TrophyPanel::SortHistory(History history, SortType sortType) {
  // Sorts by a pair. ByReward puts lower reward types first and older trophies first among equals.
  // Otherwise the first part is 0 and time alone decides, negated to put the newest first.
  std::ranges::stable_sort(history, {}, [sortType](const TournamentHistoryInfo& info) {
    return std::pair(sortType == SortType::ByReward ? int(info.Entry.TournamentRewardType) : 0,
                     sortType == SortType::NewestFirst ? -info.Entry.ReceivedAt : info.Entry.ReceivedAt);
  });
  return history;
}

void TrophyListPanel::Rebuild() {
  std::span history(ClansHistory());
  // With five trophies and a limit of three, the first three appear with "[+2]". With two, the
  // text is hidden.
  size_t shown = std::min(history.size(), size_t(m_MaxVisibleItems));
  ShowItems(history.first(shown));
  m_TextAdditionalTrophies->Object().SetActive(shown < history.size());
  m_TextAdditionalTrophies->Show(fmt::format("[+{}]", history.size() - shown));
}

}  // namespace Drav::Clans::UI
