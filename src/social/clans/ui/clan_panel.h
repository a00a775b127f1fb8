#pragma once
// The window of the clans. Its pages share some panels, such as the view of one clan, and each of these can be open
// only once. Get... opens one, or logs an error and returns none if it is open already; Release... closes it.
#include "economy/gift_panel.h"
#include "foundation/ui/category_panel.h"
#include "foundation/ui/search_panel.h"
#include "social/clans/ui/clan_view_panel.h"

namespace Drav::Clans::UI {

using Drav::UI::GiftPanel;
using Drav::UI::SearchPanel;

enum class ClanPanelCategory : uint8_t { CreateClan, MyClan, ClanList, RatingClan };

class BaseClanPanel : public Drav::UI::BaseCategoryPanel {  // a page
  CLASS(BaseClanPanel, BaseCategoryPanel)
 public:
  std::function<void()> ActionOnBack;  // set while the page shows a panel that it has opened

  virtual ClanPanelCategory Category() const = 0;
  virtual std::string CategoryTitle() const { return CategoryName(); }
  engine::ui::Picture CategoryIcon() const override { return m_CategoryIcon; }
  virtual void Initialize(ClanPanel& clanPanel);
  virtual void HideContent();
  virtual void ShowContent();

 protected:
  void OnSelected() override;
  void OnDeselected() override { ActionOnBack = nullptr; }
  void OnDestroy() override {}  // OnDeselected would close shared panels, which may be gone already
  engine::Ref<ClanPanel> m_ClanPanel;

 private:
  engine::Ref<engine::SceneObject> m_PageContent;
  engine::ui::Picture m_CategoryIcon;
};

class MyClanPanel : public BaseClanPanel {
  CLASS(MyClanPanel, BaseClanPanel)
 public:
  ClanPanelCategory Category() const override { return ClanPanelCategory::MyClan; }
  std::string CategoryName() const override;
  std::string CategoryTitle() const override { return {}; }

 protected:
  bool CanBeVisible() const override { return Manager().IsInClan(); }
  void OnSelected() override;
  void OnDeselected() override;
};

class ClanPanel : public BasePanel {
  CLASS(ClanPanel, BasePanel)
 public:
  BoundEvent<> OnClickBackButton;  // raised when the window itself has nothing to go back to

  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  engine::Task<void> Rebuild();
  void RebuildCategories();
  void UnselectCategory();

  void SetCurrentPanel(BaseClanPanel* panel);
  void ShowPanelContextContent() { ShowTitle(true); }
  void HidePanelContextContent() { ShowTitle(false); }
  void ClickBackButton();
  void ClickShadowButton() { ReleaseModalPanels(); }
  void UpdateButtonClose();

  SearchPanel* GetSearchPanel(const std::string& title, std::function<void(const std::string&)> onSearch);
  TrophyPanel* GetClanTrophyPreviewPanel(ClanPtr clanInfo);
  // `closeClanPanelAction`: closing the window leads back to another panel. `force`: the view may be open already.
  ClanViewPanel* GetClanViewPanel(const ClanInfo& clanInfo, bool closeClanPanelAction, bool force);
  GiftPanel* GetGiftPanel();
  void ReleaseSearchPanel() { m_SearchPanel->Close(); }
  void ReleaseClanTrophyPreviewPanel() { m_ClanTrophyPreviewPanel->Close(); }
  void ReleaseClanViewPanel();
  void ReleaseGiftPanel() { m_GiftPanel->Close(); }

  // These panels lie over a shadow.
  RequestPanel* GetRequestPanel();
  TrophyHistoryPanel* GetTrophyHistoryPanel(ClanPtr clanInfo);
  DonateExpPanel* GetDonateExpPanel(const ClanInfo& info);
  ClanLevelPanel* GetClanLevelPanel(const ClanInfo& clanInfo);
  void ReleaseRequestPanel() { m_RequestPanel->Close(); }
  void ReleaseTrophyHistoryPanel() { m_TrophyHistoryPanel->Close(); }
  void ReleaseDonateExpPanel() { m_DonateExpPanel->Close(); }
  void ReleaseClanLevelPanel() { m_ClanLevelPanel->Close(); }
  void ReleaseModalPanels();

 private:
  void Initialize();
  bool Lend(BasePanel& panel, const char* name, std::function<void()> onClose = {});
  bool LendModal(BasePanel& panel, const char* name);
  int LaunchIndex() const;
  void ClanUpdateHandler();
  void OnCategoryPreSelected(int prevIndex, int index);
  void UpdateBadges();
  void ShowTitle(bool shown);

  std::vector<engine::Ref<BaseClanPanel>> m_ClanPanels;  // in the order of the tabs
  engine::Ref<Drav::UI::CategoryPanel> m_CategoryPanel;
  engine::Ref<engine::SceneObject> m_ConnectionPanel, m_Shadow, m_Title;
  engine::Ref<SearchPanel> m_SearchPanel;
  engine::Ref<TrophyPanel> m_ClanTrophyPreviewPanel;
  engine::Ref<ClanViewPanel> m_ClanViewPanel;
  engine::Ref<GiftPanel> m_GiftPanel;
  engine::Ref<RequestPanel> m_RequestPanel;
  engine::Ref<TrophyHistoryPanel> m_TrophyHistoryPanel;
  engine::Ref<DonateExpPanel> m_DonateExpPanel;
  engine::Ref<ClanLevelPanel> m_ClanLevelPanel;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextButtonClose;
  UniversalString m_StringClose, m_StringBack;

  engine::Ref<BaseClanPanel> m_CurrentPanel;
  bool m_IsInitialized = false;
  std::string m_PreviousClanId;
  bool m_CloseLeadsBack = false;
  engine::Connections m_WhileOpen;
};

// The mark on the garage's button for clans.
class MainMenuClanNotifications : public engine::Component, public IInitializable {
  CLASS(MainMenuClanNotifications, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool ShouldBeVisible() const;
  void CheckVisible() {
    if (m_BadgeObject) m_BadgeObject->SetActive(ShouldBeVisible());
  }

 private:
  engine::Ref<engine::SceneObject> m_BadgeObject;
  engine::Ref<GiftPanel> m_GiftPanel;
};

}  // namespace Drav::Clans::UI
