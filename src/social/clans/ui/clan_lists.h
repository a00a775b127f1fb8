/*
 * Declares the rows and the pages that show many clans. A page passes the clans through
 * FilteringClans, shows one page of the result at a time, and has InstantiateListItem make the
 * rows; a derived page overrides these two to choose its clans and its kind of row. A row holds
 * its clan and the function to call on a click, so it reports back without knowing the page it
 * stands in. Setup gives a row its clan, while Rebuild fills its texts and buttons.
 */
#pragma once
// All clans, page by page: to search and join, or the best first. A row opens its clan in the place of the list.
#include "engine/ui/compound_widgets.h"
#include "foundation/helpers.h"
#include "foundation/ui/pagination_controller.h"
#include "social/clans/ui/clan_panel.h"

namespace Drav::Clans::UI {

using ClanPtrs = std::vector<ClanPtr>;

// OnClick takes the row as its base type, so one handler such as OnItemClick can serve the
// different kinds of rows. Rebuild is left to the derived rows, because their data differ.
class BaseClanListItem : public engine::Component {
  CLASS(BaseClanListItem, engine::Component)
 public:
  using OnClick = std::function<void(BaseClanListItem&)>;
  ClanPtr Clan;
  void Setup(ClanPtr clan);
  void Click();

 protected:
  OnClick m_OnClick;
};

class ClanListItem : public BaseClanListItem {  // its only button asks to join
  CLASS(ClanListItem, BaseClanListItem)
 public:
  bool LocalUserRequestedThisClan = false;
  void Rebuild(bool localUserInClan, bool localUserHasAnyJoinRequest, bool localUserRequestedThisClan, OnClick onClick);

 private:
  engine::Ref<engine::ui::Image> m_SpriteIcon;
  engine::Ref<engine::ui::Text> m_TextClanRank, m_TextClanName, m_TextMembersCount;
  engine::Ref<engine::ui::Button> m_ButtonJoinRequest;
};

class ClanListItemClickable : public ClanListItem {  // the whole row is a button too
  CLASS(ClanListItemClickable, ClanListItem)
 public:
  // Hides the inherited Rebuild, which has no function for joining. The two aren't virtual, so a
  // call through a ClanListItem reference runs the inherited one and leaves m_OnClickJoinRequest
  // as it was.
  void Rebuild(bool localUserInClan, bool localUserHasAnyJoinRequest, bool localUserRequestedThisClan, OnClick onClick,
               std::function<void(ClanListItem&)> onClickJoinRequest);
  void ClickJoinRequest() { m_OnClickJoinRequest(*this); }

 private:
  std::function<void(ClanListItem&)> m_OnClickJoinRequest;
};

class ClanRatingListItem : public BaseClanListItem {
  CLASS(ClanRatingListItem, BaseClanListItem)
 public:
  void Rebuild(const std::string& textValue, int rank, OnClick onClick);

 private:
  engine::Ref<engine::ui::Text> m_TextClanName, m_TextClanValue, m_TextClanNumber;
  engine::Ref<TrophyListPanel> m_TrophyListPanel;
};

class BaseClanListPanel : public BaseClanPanel {
  CLASS(BaseClanListPanel, BaseClanPanel)
 public:
  void Initialize(ClanPanel& clanPanel) override;
  void UpdateClanList();
  void RefreshCurrentPage();
  // Goes round from the last page to the first: of 3 pages, page 2 leads to (2 + 1) % 3 = 0. The
  // max keeps the divisor from being 0 while there are no pages.
  void NextPage() { InPage((m_CurrentPage + 1) % std::max(m_TotalPages, 1)); }
  // Adds m_TotalPages before the remainder, since -1 % 3 is -1 in C++. On page 0 of 3 this gives
  // (0 + 3 - 1) % 3 = 2, the last page.
  void PrevPage() { InPage((m_CurrentPage + m_TotalPages - 1) % std::max(m_TotalPages, 1)); }
  void InPage(int page);
  // Takes the vector by value, so the caller's own order stays as it is.
  static ClanPtrs SortingClans(ClanPtrs clans);  // by name

 protected:
  bool CanBeVisible() const override { return true; }
  void OnSelected() override;
  void OnDeselected() override;
  virtual ClanPtrs FilteringClans(ClanPtrs clans) const { return clans; }
  virtual BaseClanListItem* InstantiateListItem(const ClanPtr& clan, int index);  // `index` counts through all pages
  void OnItemClick(BaseClanListItem& item);
  void RestoreContent();
  engine::Connections m_WhileSelected;

 private:
  void SetPagination();
  void ReleaseActiveClanListItems() { m_ActiveClanListItem.Clear(); }

  int m_PageSize = 10;
  engine::Ref<BaseClanListItem> m_TemplateListItem;
  engine::Ref<engine::ui::ScrollView> m_Scroll;
  engine::Ref<engine::SceneObject> m_TextListEmpty;
  engine::Ref<Drav::UI::PaginationController> m_PaginationController;

  RowList<BaseClanListItem> m_ActiveClanListItem;
  ClanPtrs m_FilteredClans;
  int m_CurrentPage = 0, m_TotalPages = 0;
};

class ClanListPanel : public BaseClanListPanel {
  CLASS(ClanListPanel, BaseClanListPanel)
 public:
  ClanPanelCategory Category() const override { return ClanPanelCategory::ClanList; }
  std::string CategoryName() const override;
  std::string CategoryTitle() const override;
  void HideContent() override;
  void ShowContent() override;
  void OnSearch(const std::string& search);

 protected:
  void OnSelected() override;
  void OnDeselected() override;
  ClanPtrs FilteringClans(ClanPtrs clans) const override;
  BaseClanListItem* InstantiateListItem(const ClanPtr& clan, int index) override;

 private:
  // Static, so it has to find what it needs in the row itself.
  static void OnJoinClick(ClanListItem& clanItem);
  std::string m_SearchQuery;
};

enum class RatingClanFilterBy : uint8_t { ClanLevel, ClanTrophies };
ENUM(RatingClanFilterBy, ClanLevel, ClanTrophies)

class RatingClan : public BaseClanListPanel {
  CLASS(RatingClan, BaseClanListPanel)
 public:
  ClanPanelCategory Category() const override { return ClanPanelCategory::RatingClan; }
  std::string CategoryName() const override;
  void Initialize(ClanPanel& clanPanel) override;
  void HideContent() override;
  void ShowContent() override;
  void SetFilter(RatingClanFilterBy filter, bool updateList);

 protected:
  // Returns without waiting for the task to end. The token goes along by value, so the coroutine
  // keeps its own copy while it is suspended.
  void OnSelected() override { OnSelectedAsync(ActivePanelToken()).Detach(); }
  void OnDeselected() override;
  ClanPtrs FilteringClans(ClanPtrs clans) const override;
  BaseClanListItem* InstantiateListItem(const ClanPtr& clan, int index) override;

 private:
  engine::Task<void> OnSelectedAsync(engine::CancelToken token);

  engine::Ref<engine::SceneObject> m_LoadingPanel;
  engine::Ref<engine::ui::Tabs> m_Filters;  // in the order of RatingClanFilterBy
  // Must name the tab that m_Filters shows at first, because the tabs follow the order of the
  // enum.
  RatingClanFilterBy m_FilterBy = RatingClanFilterBy::ClanLevel;
};

}  // namespace Drav::Clans::UI
