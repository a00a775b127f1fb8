#include "social/clans/ui/clan_lists.h"

#include <algorithm>

#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/ui/input_field.h"
#include "engine/ui/meaning.h"
#include "records/text_formats.h"

namespace Drav::Clans::UI {

DESCRIBE(BaseClanListItem) { METHOD(Click); }
DESCRIBE(ClanListItem) {
  FIELD(m_SpriteIcon).Optional();
  FIELDS(m_TextClanRank, m_TextClanName, m_TextMembersCount, m_ButtonJoinRequest);
}
DESCRIBE(ClanListItemClickable) { METHOD(ClickJoinRequest); }
DESCRIBE(ClanRatingListItem) { FIELDS(m_TextClanName, m_TextClanValue, m_TextClanNumber, m_TrophyListPanel); }
DESCRIBE(BaseClanListPanel) {
  FIELDS(m_PageSize, m_TemplateListItem, m_Scroll);
  FIELD(m_TextListEmpty).Optional();
  FIELD(m_PaginationController).Optional();
}
DESCRIBE(ClanListPanel) {}
DESCRIBE(RatingClan) {
  FIELD(m_LoadingPanel).Optional();
  FIELD(m_Filters);
}

// ---- Rows ----

void BaseClanListItem::Setup(ClanPtr clan) {
  Object().GetOrAdd<engine::ui::Meaning>().StandFor(clan->Id);
  Clan = std::move(clan);
}
void BaseClanListItem::Click() {
  if (OnClick onClick = m_OnClick) onClick(*this);
}

void ClanListItem::Rebuild(bool localUserInClan, bool localUserHasAnyJoinRequest, bool localUserRequestedThisClan,
                           OnClick onClick) {
  m_OnClick = std::move(onClick);
  LocalUserRequestedThisClan = localUserRequestedThisClan;
  if (m_SpriteIcon) m_SpriteIcon->Show(Clan->GetIconAsync());
  m_TextClanRank->Show(std::to_string(Clan->Rank + 1));
  m_TextClanName->ShowPlain(Clan->NameWithTagInBrackets());
  m_TextMembersCount->Show(std::to_string(Clan->MembersCount()));
  m_ButtonJoinRequest->SetTerm(!localUserInClan && localUserRequestedThisClan ? "key_cancel" : "key_join");
  m_ButtonJoinRequest->SetInteractable(!localUserInClan && (localUserRequestedThisClan || !localUserHasAnyJoinRequest));
}

void ClanListItemClickable::Rebuild(bool localUserInClan, bool localUserHasAnyJoinRequest,
                                    bool localUserRequestedThisClan, OnClick onClick,
                                    std::function<void(ClanListItem&)> onClickJoinRequest) {
  ClanListItem::Rebuild(localUserInClan, localUserHasAnyJoinRequest, localUserRequestedThisClan, std::move(onClick));
  m_OnClickJoinRequest = std::move(onClickJoinRequest);
}

void ClanRatingListItem::Rebuild(const std::string& textValue, int rank, OnClick onClick) {
  m_OnClick = std::move(onClick);
  m_TextClanName->ShowPlain(Clan->NameWithTagInBrackets());
  m_TextClanValue->Show(textValue);
  m_TextClanNumber->Show(std::to_string(rank));
  m_TrophyListPanel->Setup(Clan);
}

// ---- Pages of them ----

void BaseClanListPanel::Initialize(ClanPanel& clanPanel) {
  BaseClanPanel::Initialize(clanPanel);
  m_ActiveClanListItem.Setup(*m_TemplateListItem, m_Scroll->Content()->Object());
  if (!m_PaginationController) return;
  m_PaginationController->Initialize();
  m_PaginationController->OnPageChanged.Add(this, &BaseClanListPanel::InPage);
}

void BaseClanListPanel::OnSelected() {
  BaseClanPanel::OnSelected();
  UpdateClanList();
  m_WhileSelected += Manager().OnClansUpdate.Add(this, &BaseClanListPanel::UpdateClanList);
}

void BaseClanListPanel::OnDeselected() {
  BaseClanPanel::OnDeselected();
  m_WhileSelected.Clear();
  ReleaseActiveClanListItems();
  m_ClanPanel->ReleaseClanViewPanel();
}

ClanPtrs BaseClanListPanel::SortingClans(ClanPtrs clans) {
  std::ranges::stable_sort(clans, [](auto& a, auto& b) { return engine::CompareNames(a->Name, b->Name) < 0; });
  return clans;
}

void BaseClanListPanel::UpdateClanList() {
  if (!IsSelected()) return;
  m_FilteredClans = FilteringClans(Manager().Clans());
  m_TotalPages = (int(m_FilteredClans.size()) + m_PageSize - 1) / m_PageSize;
  RefreshCurrentPage();
}

void BaseClanListPanel::RefreshCurrentPage() {
  ReleaseActiveClanListItems();
  m_CurrentPage = std::clamp(m_CurrentPage, 0, std::max(m_TotalPages - 1, 0));
  const int first = m_CurrentPage * m_PageSize, end = std::min(first + m_PageSize, int(m_FilteredClans.size()));
  for (int index = first; index < end; ++index) InstantiateListItem(m_FilteredClans[size_t(index)], index);
  if (m_TextListEmpty) m_TextListEmpty->SetActive(m_FilteredClans.empty());
  SetPagination();
}

void BaseClanListPanel::SetPagination() {
  if (!m_PaginationController) return;
  m_PaginationController->SetPagination(m_CurrentPage, m_TotalPages);
  m_PaginationController->Object().SetActive(m_TotalPages > 1);
}

void BaseClanListPanel::InPage(int page) {
  m_CurrentPage = page;
  RefreshCurrentPage();
  m_Scroll->ScrollTo({});
}

BaseClanListItem* BaseClanListPanel::InstantiateListItem(const ClanPtr& clan, int) {
  BaseClanListItem* item = m_ActiveClanListItem.Add();
  if (item) item->Setup(clan);
  return item;
}

void BaseClanListPanel::OnItemClick(BaseClanListItem& item) {
  m_ClanPanel->ReleaseClanViewPanel();
  m_ClanPanel->GetClanViewPanel(*item.Clan, false, false);
  ActionOnBack = [this] { RestoreContent(); };
  HideContent();
}

void BaseClanListPanel::RestoreContent() {
  m_ClanPanel->ReleaseClanViewPanel();
  ActionOnBack = nullptr;
  ShowContent();
}

// ---- To search and join ----

std::string ClanListPanel::CategoryName() const { return engine::Translate("key_gang_list"); }
std::string ClanListPanel::CategoryTitle() const { return engine::Translate("key_gangs"); }

void ClanListPanel::OnSelected() {
  BaseClanListPanel::OnSelected();
  m_WhileSelected += Manager().OnOutRequestsUpdate.Add(this, &ClanListPanel::UpdateClanList);
}
void ClanListPanel::OnDeselected() {
  BaseClanListPanel::OnDeselected();
  m_ClanPanel->ReleaseSearchPanel();
  m_SearchQuery.clear();
}

void ClanListPanel::HideContent() {
  BaseClanListPanel::HideContent();
  m_ClanPanel->ReleaseSearchPanel();
}
void ClanListPanel::ShowContent() {
  BaseClanListPanel::ShowContent();
  if (auto* search = m_ClanPanel->GetSearchPanel(CategoryName(), [this](const std::string& text) { OnSearch(text); }))
    search->Object().GetInChildren<engine::ui::InputField>()->SetValue(m_SearchQuery);  // still filters the list
}

void ClanListPanel::OnSearch(const std::string& search) {
  m_SearchQuery = search;
  UpdateClanList();
  InPage(0);
}

ClanPtrs ClanListPanel::FilteringClans(ClanPtrs clans) const {
  if (!engine::IsBlank(m_SearchQuery))
    std::erase_if(clans, [&](const ClanPtr& clan) { return !engine::ContainsIgnoringCase(clan->Name, m_SearchQuery); });
  return clans;
}

BaseClanListItem* ClanListPanel::InstantiateListItem(const ClanPtr& clan, int index) {
  auto* row = dynamic_cast<ClanListItemClickable*>(BaseClanListPanel::InstantiateListItem(clan, index));
  if (row)
    row->Rebuild(
        Manager().IsInClan(), Manager().HasAnyOutJoinRequests(), Manager().HasJoinRequestInClan(clan->Id),
        [this](BaseClanListItem& item) { OnItemClick(item); }, OnJoinClick);
  return row;
}

void ClanListPanel::OnJoinClick(ClanListItem& clanItem) {
  if (clanItem.LocalUserRequestedThisClan)
    Manager().CancelJoinRequest(clanItem.Clan->Id);
  else
    Manager().CreateJoinRequest(clanItem.Clan->Id).Detach();
}

// ---- The best first ----

std::string RatingClan::CategoryName() const { return engine::Translate("key_gang_rating"); }

void RatingClan::Initialize(ClanPanel& clanPanel) {
  BaseClanListPanel::Initialize(clanPanel);
  m_Filters->OnChanged.Add(this, [this](int filter) { SetFilter(RatingClanFilterBy(filter), true); });
}

engine::Task<void> RatingClan::OnSelectedAsync(engine::CancelToken token) {
  if (m_LoadingPanel) m_LoadingPanel->SetActive(true);
  engine::Task<void> refreshing = Manager().TournamentManager()->RefreshEvent();
  co_await refreshing.With(token);
  if (m_LoadingPanel) m_LoadingPanel->SetActive(false);
  SetFilter(RatingClanFilterBy::ClanLevel, false);
  BaseClanListPanel::OnSelected();
}
void RatingClan::OnDeselected() {
  BaseClanListPanel::OnDeselected();
  m_ClanPanel->ReleaseGiftPanel();
}

void RatingClan::HideContent() {
  BaseClanListPanel::HideContent();
  m_ClanPanel->ReleaseGiftPanel();
}
void RatingClan::ShowContent() {
  BaseClanListPanel::ShowContent();
  m_ClanPanel->GetGiftPanel();
}

void RatingClan::SetFilter(RatingClanFilterBy filter, bool updateList) {
  m_FilterBy = filter;
  m_Filters->Select(int(filter), false);
  if (updateList) UpdateClanList();
}

ClanPtrs RatingClan::FilteringClans(ClanPtrs clans) const {
  if (m_FilterBy == RatingClanFilterBy::ClanTrophies)
    return Manager().TournamentManager()->OrderByClanScore(std::move(clans));
  std::ranges::stable_sort(clans, std::greater(), &ClanInfo::CurrentLevel);
  return clans;
}

BaseClanListItem* RatingClan::InstantiateListItem(const ClanPtr& clan, int index) {
  auto* row = dynamic_cast<ClanRatingListItem*>(BaseClanListPanel::InstantiateListItem(clan, index));
  if (row)
    row->Rebuild(m_FilterBy == RatingClanFilterBy::ClanTrophies
                     ? Manager().TournamentManager()->GetOrDefaultScoreByClan(*clan, GameConstants::Glyk_SYMBOL_DASH)
                     : std::to_string(clan->CurrentLevel),
                 index + 1, [this](BaseClanListItem& item) { OnItemClick(item); });
  return row;
}

}  // namespace Drav::Clans::UI
