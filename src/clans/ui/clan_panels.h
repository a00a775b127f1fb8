/*
 * Declares the gangs' window and the components inside it. ClanPanel is the frame: it selects
 * between ClanCreate, ClanListPanel and ClanViewPanel, and the smaller item classes are rows that
 * those pages and the side panels fill through lists. The Ref members point to parts of the scene,
 * while the remaining state is little more than ids, pointers to the manager's gang data and the
 * current choice. Components that listen to the manager keep their connections in a member which
 * is cleared on disable, so a hidden page does no redrawing.
 */
#pragma once
// The window of the gangs: found one, look after the player's own, find others, and see who leads.
#include "clans/clan_manager.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/helpers.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Clans::UI {

// The order matters: ClanPanel::Select uses the value as an index into its table of titles.
enum class ClanPanelCategory : uint8_t { CreateClan, MyClan, ClanList, RatingClan };
enum class RatingClanFilterBy : uint8_t { ClanLevel, ClanTrophies };

class ClanLevelProgressView : public engine::Component {
  CLASS(ClanLevelProgressView, engine::Component)
 public:
  void Setup(const ClanInfo& clan);
  // The result is not limited to the range from 0 to 1; Setup clamps it for the bar.
  static float Fraction(const ClanInfo& clan);  // of the way from its level to the next

 private:
  engine::Ref<engine::ui::Text> m_TextLevel, m_TextExp;
  engine::Ref<engine::ui::Progress> m_Slider;
};

class ClanListItem : public engine::Component {
  CLASS(ClanListItem, engine::Component)
 public:
  void Setup(ClanPtr clan, const std::string& value, int place);  // "" and 0 in the list, which offers to join instead
  void Show();                                                    // "click" of the row
  void Join();

 private:
  engine::Ref<engine::ui::Image> m_SpriteIcon;
  engine::Ref<engine::ui::Text> m_TextClanRank, m_TextClanName, m_TextMembersCount, m_TextClanValue;
  engine::Ref<engine::ui::Button> m_ButtonJoinRequest;
  // Set by Setup, which must run before Show or Join can be used.
  ClanPtr m_Clan;
};

// All gangs in the server's order with a search, or the best first.
class ClanListPanel : public engine::Component {
  CLASS(ClanListPanel, engine::Component)
 public:
  void Show(ClanPanelCategory category);
  // Redraws the list at once, even if the filter stays the same.
  void SetFilter(RatingClanFilterBy filter);
  void ByLevel() { SetFilter(RatingClanFilterBy::ClanLevel); }
  void ByTrophies() { SetFilter(RatingClanFilterBy::ClanTrophies); }

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  void UpdateClanList();
  engine::Ref<engine::ui::List> m_Content;
  engine::Ref<engine::ui::InputField> m_Search;
  engine::Ref<engine::SceneObject> m_Filters;
  engine::Ref<engine::ui::Button> m_ButtonLevel, m_ButtonTrophies;
  ClanPanelCategory m_Category = ClanPanelCategory::ClanList;
  RatingClanFilterBy m_FilterBy = RatingClanFilterBy::ClanLevel;
  // The gangs as displayed, after sorting and searching; a row's index is an index into this
  // vector.
  std::vector<ClanPtr> m_Shown;
  // Filled in OnEnable and cleared in OnDisable, so that enabling the page again does not double
  // the handlers.
  engine::Connections m_WhileEnabled;
};

class ClanCreate : public engine::Component {
  CLASS(ClanCreate, engine::Component)
 public:
  static constexpr int Price = 1000;  // crystals, paid when the gang exists
  void Next() { Choose(1); }
  void Previous() { Choose(-1); }
  void Create();

 protected:
  void OnEnable() override;

 private:
  // Moves through the icons by step and wraps around at both ends.
  void Choose(int step);
  engine::Task<void> CreateClanAsync();
  engine::Ref<engine::ui::InputField> m_InputName, m_InputDescription, m_InputTag;
  engine::Ref<engine::ui::Image> m_ImagePreview;
  engine::Ref<engine::ui::Text> m_TextPrice;
  engine::Ref<engine::ui::Button> m_ButtonCreate;
  // Index into ClanIconUtils::AllVariants, kept within its size by Choose and sent as the
  // ClanIconVariant of the new gang.
  int m_CurrentIconIndex = 0;
};

class MemberListItem : public engine::Component {
  CLASS(MemberListItem, engine::Component)
 public:
  void Initialize(const ClanMemberInfo& member, const ClanInfo& clan);
  void ShowMenu();

 private:
  engine::Ref<engine::ui::Text> m_TextName, m_TextExperience;
  engine::Ref<engine::SceneObject> m_OwnerObject;
  std::string m_ExtId, m_Name;
  // Both flags concern the local player: whether this row is his own, and whether he owns the
  // gang. Together they decide if there is a menu and if it offers transfer and kick.
  bool _isThisPlayer = false, m_PlayerOwns = false;
};

class TrophyItem : public engine::Component {
  CLASS(TrophyItem, engine::Component)
 public:
  void Initialize(const TournamentHistoryInfo& info);

 private:
  engine::Ref<engine::ui::Image> m_ImageTrophy;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription;
};

class JoinRequestListItem : public engine::Component {
  CLASS(JoinRequestListItem, engine::Component)
 public:
  void Initialize(const JoinRequest& request);
  void Accept() { Answer(true); }
  void Decline() { Answer(false); }

 private:
  // Shared by both buttons; it locks the row and hands the stored request id to the manager.
  void Answer(bool accept);
  engine::Ref<engine::ui::Text> m_TextName;
  engine::Ref<engine::ui::Button> m_ButtonAccept, m_ButtonDecline;
  // Copied from the request, so an answer still names the right one if the manager's list has
  // moved on.
  std::string m_RequestId;
};
class RequestPanel : public Drav::UI::BasePanel {  // who wants to join
  CLASS(RequestPanel, BasePanel)
 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Ref<engine::ui::List> m_Requests;
  engine::Connections m_WhileEnabled;
};

class DonateExpPanel : public Drav::UI::BasePanel {  // money becomes experience of the gang
  CLASS(DonateExpPanel, BasePanel)
 public:
  // Donating 10 crystals therefore gives 1000 experience, whereas soft money converts one to one.
  static constexpr int ExpPerCrystal = 100;
  void TryAddSoftExp();
  void TryAddHardExp();

 protected:
  void OnEnable() override;

 private:
  engine::Ref<engine::ui::InputField> m_InputFieldSoft, m_InputFieldHard;
};

class ClanLevelCell : public engine::Component {
  CLASS(ClanLevelCell, engine::Component)
 public:
  // A level without data may pass null and gets an empty description.
  void Setup(int32_t level, const ClanLevelData* data, const ClanInfo& clan);

 private:
  engine::Ref<engine::ui::Text> m_TextLevel, m_TextExp, m_Desc;
};
class ClanLevelPanel : public Drav::UI::BasePanel {
  CLASS(ClanLevelPanel, BasePanel)
 public:
  void Setup(ClanPtr clan);

 private:
  engine::Ref<engine::ui::List> m_Levels;
  // Kept beyond Setup because the rows of m_Levels read it when they are filled.
  ClanPtr m_Clan;
};

// One gang: what it says of itself, its trophies and members, and what the player may do with it.
class ClanViewPanel : public engine::Component {
  CLASS(ClanViewPanel, engine::Component)
 public:
  // Switches the page to the gang with this id and draws it; later updates look the same id up
  // again.
  void Setup(std::string clanId);
  void Requests() { m_RequestPanel->Open(); }
  void Donate() { m_DonateExpPanel->Open(); }
  void Levels();
  void Leave();
  void Join();
  void CancelJoinRequest();
  // Sends the description only if it differs from the one last seen.
  void ApplyEditing();

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  void Rebuild();
  engine::Task<void> ChangeDescription(std::string text);
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<engine::ui::Text> m_TextName, m_TextDescription, m_TextMembers, m_TextRequests;
  engine::Ref<ClanLevelProgressView> m_ProgressView;
  engine::Ref<engine::ui::InputField> m_InputClanDescription;
  engine::Ref<engine::SceneObject> m_Editing, m_ButtonRequests, m_ButtonDonate, m_ButtonLeave, m_ButtonJoin,
      m_ButtonCancel, m_NoTrophies;
  engine::Ref<engine::ui::List> m_Members, m_Trophies;
  engine::Ref<RequestPanel> m_RequestPanel;
  engine::Ref<DonateExpPanel> m_DonateExpPanel;
  engine::Ref<ClanLevelPanel> m_ClanLevelPanel;
  std::string m_CurrentClanId;
  // The gang data of the last successful Rebuild. It is empty before the first one, and it stays
  // in place when the gang can no longer be found.
  ClanPtr m_CurrentClanInfo;
  engine::Connections m_WhileEnabled;
};

// Opening leads through Rebuild, which waits for the manager, and RebuildCategories, which picks
// the start page by membership, to Select, which shows it. The page buttons enter at Select
// directly.
class ClanPanel : public Drav::UI::BasePanel {
  CLASS(ClanPanel, BasePanel)
 public:
  BasePanel& Open() override;
  void ShowClan(const ClanPtr& clan);  // also from elsewhere
  void Back();                         // from a gang to the list, else out of the window
  void Create() { Select(ClanPanelCategory::CreateClan); }
  void Mine() { Select(ClanPanelCategory::MyClan); }
  void All() { Select(ClanPanelCategory::ClanList); }
  void Rating() { Select(ClanPanelCategory::RatingClan); }

 protected:
  void OnDisable() override;

 private:
  engine::Task<void> Rebuild();
  void RebuildCategories();
  void CheckNeedShowRequestBadge();
  void Select(ClanPanelCategory category);

  engine::Ref<engine::ui::Button> m_ButtonCreate, m_ButtonMine, m_ButtonAll, m_ButtonRating;
  engine::Ref<engine::ui::Text> m_TextTitle;
  engine::Ref<engine::SceneObject> m_ConnectionPanel, m_Pages, m_RequestsBadge;
  engine::Ref<ClanCreate> m_ClanCreate;
  engine::Ref<ClanListPanel> m_ClanList;
  engine::Ref<ClanViewPanel> m_ClanView;
  ClanPanelCategory m_Category = ClanPanelCategory::ClanList;
  // The first remembers the membership last drawn, so that only a change of it resets the page.
  // The second is true while a gang opened through ShowClan covers the category, and it tells Back
  // what to do.
  bool m_PreviousIsInClan = false, m_ShowsClanOfList = false;
  // Lives from the end of the wait in Rebuild until the window is disabled.
  engine::Connections m_WhileOpen;
};

// The mark on the garage's button for gangs.
class MainMenuClanNotifications : public engine::Component {
  CLASS(MainMenuClanNotifications, engine::Component)
 protected:
  // The mark stays hidden until the first tick has worked out whether it is needed.
  void OnStart() override { m_BadgeObject->SetActive(false); }
  void OnUpdate() override;

 private:
  bool ShouldBeVisible() const;
  engine::Ref<engine::SceneObject> m_BadgeObject;
  SecondTicker m_Second;
};

}  // namespace Drav::Clans::UI
