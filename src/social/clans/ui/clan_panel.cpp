/*
 * Runs the window of the clans: its tabs, its title, its close button and the panels that its
 * pages borrow. Open starts Rebuild, which waits for the clan manager, subscribes to its updates
 * and builds the tabs; a later update either builds them anew or only refreshes the badges. A page
 * that is selected makes itself the current panel, and from this the window takes its title and
 * what the back button does. Shared panels go out through Lend, which refuses one that is still
 * open, so a borrower has to release what it got. The last class keeps the mark on the garage's
 * button in step with gifts and join requests.
 */
#include "social/clans/ui/clan_panel.h"

#include <algorithm>

#include "engine/text/localization.h"
#include "engine/ui/compound_widgets.h"

namespace Drav::Clans::UI {

DESCRIBE(BaseClanPanel) {
  FIELD(m_PageContent).Optional();
  FIELD(m_CategoryIcon);
}
DESCRIBE(MyClanPanel) {}
DESCRIBE(ClanPanel) {
  FIELDS(OnClickBackButton, m_ClanPanels, m_CategoryPanel, m_ConnectionPanel, m_Shadow, m_Title, m_TextTitle);
  FIELDS(m_SearchPanel, m_ClanTrophyPreviewPanel, m_ClanViewPanel, m_GiftPanel, m_RequestPanel, m_TrophyHistoryPanel);
  FIELDS(m_DonateExpPanel, m_ClanLevelPanel, m_TextButtonClose, m_StringClose, m_StringBack);
  METHOD(ClickBackButton);
  METHOD(ClickShadowButton);
}
DESCRIBE(MainMenuClanNotifications) { FIELD(m_BadgeObject).Optional(); }

// ---- Pages ----

void BaseClanPanel::Initialize(ClanPanel& clanPanel) {
  m_ClanPanel = clanPanel;
  Close();
}
void BaseClanPanel::OnSelected() {
  m_ClanPanel->SetCurrentPanel(this);
  ShowContent();
}
// Takes the window's title away together with the page's own content, which makes room for a
// borrowed panel. ShowContent brings both back.
void BaseClanPanel::HideContent() {
  if (m_PageContent) m_PageContent->SetActive(false);
  m_ClanPanel->HidePanelContextContent();
}
void BaseClanPanel::ShowContent() {
  if (m_PageContent) m_PageContent->SetActive(true);
  m_ClanPanel->ShowPanelContextContent();
}

std::string MyClanPanel::CategoryName() const { return engine::Translate("key_my_gang"); }
void MyClanPanel::OnSelected() {
  BaseClanPanel::OnSelected();
  // Dereferences the player's clan, so the page may be selected only while there is one;
  // CanBeVisible states the same condition.
  m_ClanPanel->GetClanViewPanel(*Manager().MyClan(), false, false);
}
void MyClanPanel::OnDeselected() {
  BaseClanPanel::OnDeselected();
  // Gives the view back, or the next page to ask for it without force would be refused.
  m_ClanPanel->ReleaseClanViewPanel();
}

// ---- The window ----

void ClanPanel::Initialize() {
  m_IsInitialized = true;
  // Lend refuses a panel that is open, so these are closed before a page can ask for one.
  for (BasePanel* lent : std::initializer_list<BasePanel*>{m_SearchPanel.get(), m_ClanTrophyPreviewPanel.get(),
                                                           m_ClanViewPanel.get(), m_GiftPanel.get()})
    lent->Close();
  for (auto& page : m_ClanPanels) page->Initialize(*this);
  // These two subscriptions are made once and outlive a closing of the window, unlike those in
  // m_WhileOpen.
  m_CategoryPanel->OnCategoryPreSelected.Add(this, &ClanPanel::OnCategoryPreSelected);
  m_GiftPanel->OnChangeState.Add(this, [this](bool) { UpdateBadges(); });
}

BasePanel& ClanPanel::Open() {
  if (IsOpen()) return *this;
  if (!m_IsInitialized) Initialize();
  BasePanel::Open();
  // Clears the title and the back action that an earlier visit may have left, since the tabs may
  // have to wait for the manager.
  SetCurrentPanel(nullptr);
  Rebuild().Detach();
  return *this;
}

void ClanPanel::Close() {
  if (!IsOpen()) return;
  BasePanel::Close();
  m_WhileOpen.Clear();
  m_CategoryPanel->Release();
  // Closes the view even when no page is selected to do so. If a page has already released it,
  // this only resets the flag for the way back.
  ReleaseClanViewPanel();
}

// An empty string stands for no clan, so joining, leaving and changing clans can all be found by
// comparing two strings.
static std::string MyClanId() { return Manager().IsInClan() ? Manager().MyClan()->Id : ""; }

engine::Task<void> ClanPanel::Rebuild() {
  auto isReady = [] { return ClanManager::Instance() && Manager().IsInitialized; };
  m_ConnectionPanel->SetActive(!isReady());
  m_CategoryPanel->Object().SetActive(isReady());
  // The wait is tied to the closing of the window, so that a window closed early doesn't go on to
  // subscribe and build tabs.
  co_await engine::Until(isReady, closeCancellationToken());
  m_ConnectionPanel->SetActive(false);
  m_CategoryPanel->Object().SetActive(true);
  // Drops the earlier subscriptions first, so calling Rebuild again doesn't make the handlers run
  // twice for one update.
  m_WhileOpen.Clear();
  m_WhileOpen += Manager().OnClansUpdate.Add(this, &ClanPanel::ClanUpdateHandler);
  m_WhileOpen += Manager().OnIncomingRequestsUpdate.Add(this, &ClanPanel::UpdateBadges);
  RebuildCategories();
}

int ClanPanel::LaunchIndex() const {
  auto category = Manager().IsInClan() ? ClanPanelCategory::MyClan : ClanPanelCategory::ClanList;
  // Turns the position found into an index. With pages for MyClan, ClanList and RatingClan in this
  // order, a player without a clan starts at 1. If no page had the category, the result would be
  // the number of pages, which is no valid index.
  return int(std::ranges::find(m_ClanPanels, category, [](auto& page) { return page->Category(); }) -
             m_ClanPanels.begin());
}

void ClanPanel::RebuildCategories() {
  m_PreviousClanId = MyClanId();
  std::vector<Drav::UI::ICategoryPanel*> pages;
  for (auto& page : m_ClanPanels) pages.push_back(page.get());
  m_CategoryPanel->Initialize(std::move(pages), LaunchIndex());
  UpdateBadges();
}

// Builds the tabs anew only when the player's clan has changed, since that decides which pages are
// offered and which one comes first. Other news, such as a new member, leaves the id equal and
// must not throw the player off the page being read.
void ClanPanel::ClanUpdateHandler() {
  if (MyClanId() == m_PreviousClanId)
    UpdateBadges();
  else
    RebuildCategories();
}

void ClanPanel::UnselectCategory() {
  m_CategoryPanel->SelectCategory(-1);
  // The index -1 means no tab. The row of tabs is set separately from the category panel, here and
  // in OnCategoryPreSelected, to keep the two in step.
  m_CategoryPanel->Object().GetInChildren<engine::ui::Tabs>()->Select(-1, false);
  SetCurrentPanel(nullptr);
}

void ClanPanel::OnCategoryPreSelected(int prevIndex, int index) {
  m_CategoryPanel->Object().GetInChildren<engine::ui::Tabs>()->Select(index, false);
  // With no tab selected before, no page's OnDeselected will close a view that was opened from
  // elsewhere. It has to go here, or MyClanPanel couldn't borrow it.
  if (prevIndex == -1) ReleaseClanViewPanel();
}

// Sets the badges of all tabs again after each change, because a tab's button may belong to another page by then.
void ClanPanel::UpdateBadges() {
  for (auto& page : m_ClanPanels) {
    Drav::UI::CategoryButton* button = m_CategoryPanel->GetCategoryButtonBy(page.get());
    // A page may have no button at the moment, and a button may have no badge.
    if (!button || !button->Badge()) continue;
    button->Badge()->SetActive(page->Category() == ClanPanelCategory::MyClan
                                   ? Manager().HasRequestsToAnswer()
                                   : page->Category() == ClanPanelCategory::RatingClan && m_GiftPanel->CanClaim());
  }
}

void ClanPanel::SetCurrentPanel(BaseClanPanel* panel) {
  m_CurrentPanel = panel;
  m_TextTitle->Show(panel ? panel->CategoryTitle() : "");
  ShowTitle(true);
}
void ClanPanel::ShowTitle(bool shown) {
  // A page with an empty title, such as MyClanPanel, gets no title bar even when its content is
  // shown.
  m_Title->SetActive(shown && !m_TextTitle->Shown().empty());
  UpdateButtonClose();
}

void ClanPanel::ClickBackButton() {
  // Calls a copy of the action, because going back may clear or replace ActionOnBack, and a
  // std::function must not be destroyed while it runs.
  if (auto back = m_CurrentPanel ? m_CurrentPanel->ActionOnBack : nullptr)
    back();
  else
    OnClickBackButton();
  UpdateButtonClose();
}
void ClanPanel::UpdateButtonClose() {
  bool leadsBack = m_CloseLeadsBack || (m_CurrentPanel && m_CurrentPanel->ActionOnBack);
  m_TextButtonClose->Show((leadsBack ? m_StringBack : m_StringClose).ToString());
}

// ---- Shared panels ----

bool ClanPanel::Lend(BasePanel& panel, const char* name, std::function<void()> onClose) {
  if (panel.IsOpen()) {
    engine::LogError("You can't open the {} panel while it's already open!", name);
    return false;
  }
  panel.Open(std::move(onClose));
  return true;
}

bool ClanPanel::LendModal(BasePanel& panel, const char* name) {
  bool lent = Lend(panel, name, [this] {
    // Hangs on the panel's own closing, so the shadow goes whichever way the panel is closed.
    m_Shadow->SetActive(false);
    // While the window is being destroyed, it has no buttons any more.
    if (auto* buttons = Object().GetInChildren<ButtonsOutlineManager>()) buttons->ClearCurrentOutline();
  });
  // A refused panel leaves the shadow as it was.
  if (lent) m_Shadow->SetActive(true);
  return lent;
}

SearchPanel* ClanPanel::GetSearchPanel(const std::string& title, std::function<void(const std::string&)> onSearch) {
  if (!Lend(*m_SearchPanel, "search")) return nullptr;
  m_SearchPanel->Setup(title, std::move(onSearch));
  return m_SearchPanel.get();
}

TrophyPanel* ClanPanel::GetClanTrophyPreviewPanel(ClanPtr clanInfo) {
  if (!Lend(*m_ClanTrophyPreviewPanel, "TrophyPreview")) return nullptr;
  m_ClanTrophyPreviewPanel->Setup(std::move(clanInfo));
  return m_ClanTrophyPreviewPanel.get();
}

ClanViewPanel* ClanPanel::GetClanViewPanel(const ClanInfo& clanInfo, bool closeClanPanelAction, bool force) {
  // With force, a view that is open is taken over and set up for another clan; one that is closed
  // is still opened through Lend.
  if (!(force && m_ClanViewPanel->IsOpen()) && !Lend(*m_ClanViewPanel, "ClanView")) return nullptr;
  m_ClanViewPanel->Setup(*this, clanInfo.Id, force);
  // Only adds to the flag, so a forced change of clan doesn't lose the way back that an earlier
  // caller asked for. ReleaseClanViewPanel resets it.
  m_CloseLeadsBack |= closeClanPanelAction;
  UpdateButtonClose();
  return m_ClanViewPanel.get();
}
void ClanPanel::ReleaseClanViewPanel() {
  m_CloseLeadsBack = false;
  if (!m_ClanViewPanel->IsOpen()) return;
  // Has the view return the panels it borrowed and stop listening before it is closed.
  m_ClanViewPanel->Release();
  m_ClanViewPanel->Close();
}

GiftPanel* ClanPanel::GetGiftPanel() { return Lend(*m_GiftPanel, "Gift") ? m_GiftPanel.get() : nullptr; }

RequestPanel* ClanPanel::GetRequestPanel() {
  if (!LendModal(*m_RequestPanel, "Request")) return nullptr;
  m_RequestPanel->Setup();
  return m_RequestPanel.get();
}

TrophyHistoryPanel* ClanPanel::GetTrophyHistoryPanel(ClanPtr clanInfo) {
  if (!LendModal(*m_TrophyHistoryPanel, "TrophyHistory")) return nullptr;
  m_TrophyHistoryPanel->Setup(std::move(clanInfo));
  return m_TrophyHistoryPanel.get();
}

DonateExpPanel* ClanPanel::GetDonateExpPanel(const ClanInfo& info) {
  if (!LendModal(*m_DonateExpPanel, "DonateExp")) return nullptr;
  m_DonateExpPanel->Setup(info);
  return m_DonateExpPanel.get();
}

ClanLevelPanel* ClanPanel::GetClanLevelPanel(const ClanInfo& clanInfo) {
  if (!LendModal(*m_ClanLevelPanel, "ClanLevel")) return nullptr;
  m_ClanLevelPanel->Setup(clanInfo);
  return m_ClanLevelPanel.get();
}

void ClanPanel::ReleaseModalPanels() {
  ReleaseRequestPanel();
  ReleaseTrophyHistoryPanel();
  ReleaseDonateExpPanel();
  ReleaseClanLevelPanel();
}

// ---- The mark on the garage's button ----

void MainMenuClanNotifications::Initialize() {
  m_GiftPanel = engine::world.FindFirst<GiftPanel>();
  if (m_GiftPanel) m_GiftPanel->OnChangeState.Add(this, [this](bool) { CheckVisible(); });
  if (ClanManager* clans = ClanManager::Instance()) {
    clans->OnIncomingRequestsUpdate.Add(this, &MainMenuClanNotifications::CheckVisible);
    clans->OnClansUpdate.Add(this, &MainMenuClanNotifications::CheckVisible);  // the leader may have changed
  }
  // The events tell only of changes, so the first state has to be read here.
  CheckVisible();
}

bool MainMenuClanNotifications::ShouldBeVisible() const {
  // Tests the instance before using the manager, because the gift panel's event can bring us here
  // without one.
  return (m_GiftPanel && m_GiftPanel->CanClaim()) || (ClanManager::Instance() && Manager().HasRequestsToAnswer());
}

}  // namespace Drav::Clans::UI
