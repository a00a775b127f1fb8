#pragma once
// One clan: its description, trophies and members, and the buttons for what the player may do with them.
#include "engine/ui/input_field.h"
#include "social/clans/ui/level_panels.h"
#include "social/clans/ui/trophy_panels.h"

namespace Drav::Clans::UI {

class ClanPanel;

class MemberListItem : public engine::Component {
  CLASS(MemberListItem, engine::Component)
 public:
  using OnClick = std::function<void(MemberListItem&)>;
  std::optional<ClanMemberInfo> Member;

  void Initialize(const ClanMemberInfo& member, OnClick onClick);
  void Selected() { m_Button->SetInteractable(false); }  // while its menu is open
  void Deselected() { m_Button->SetInteractable(!_isThisPlayer); }
  void Click() { m_OnClick(*this); }
  const engine::SceneObject& PopupTarget() const { return m_TargetObjectForPopup ? *m_TargetObjectForPopup : Object(); }

 private:
  using Objects = std::vector<engine::Ref<engine::SceneObject>>;
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::ui::Text> m_TextName, m_TextExperience;
  engine::Ref<engine::ui::Plate> m_Frame;
  engine::Ref<engine::SceneObject> m_TargetObjectForPopup;
  engine::ui::Tint m_ColorIsMe = engine::ui::White, m_ColorAnotherPlayer = engine::ui::White;
  Objects m_OwnerObjects, m_MemberObjects, m_ThisPlayerObjects, m_AnotherPlayerObjects;
  OnClick m_OnClick;
  bool _isThisPlayer = false;
};

class ClanViewPanel : public BasePanel {  // updates itself when its clan changes
  CLASS(ClanViewPanel, BasePanel)
 public:
  void Setup(ClanPanel& clanPanel, std::string clanId, bool force);
  void Release();
  void Rebuild();
  void OnActionClick(ActionType actionType);
  void DonateExperience(int32_t amount);

  void ToEditing();
  void ApplyEditing();
  void CancelEditing();

  void ShowMenu(MemberListItem& item);
  static void ExcludeMember(const std::string& extId);
  static void TransferOwnership(const std::string& extId, const std::string& name);
  static void AddFriend(const std::string& extId, const std::string& name);
  static void AddBlacklist(const std::string& extId, const std::string& name);
  static void RemoveBlacklist(const std::string& extId, const std::string& name);
  void Report(const std::string& extId, const std::string& name);

 private:
  void SetEditing(bool editing);
  engine::Task<void> AskToLeave();
  engine::Task<void> Describe(std::string clanId, std::string text);

  engine::Ref<TitlePanel> m_TitlePanel;
  engine::Ref<ActionsPanel> m_ActionsPanel;
  engine::Ref<ButtonsOutlineManager> m_OutlineManager;
  engine::Ref<engine::ui::Text> m_TextDescription, m_TextMembers;
  engine::Ref<engine::ui::InputField> m_InputClanDescription;
  engine::Ref<engine::SceneObject> m_ButtonEdit, m_Reading, m_Editing;
  engine::Ref<engine::ui::Rows> m_Members;

  engine::Ref<ClanPanel> m_ClanPanel;  // from Setup to Release
  engine::Ref<TrophyPanel> m_TrophyPreviewPanel;
  engine::Ref<DonateExpPanel> m_DonateExpPanel;
  std::string m_CurrentClanId;
  ClanPtr m_CurrentClanInfo;
  bool m_IsEditing = false;
  engine::Connections m_Listening;
};

}  // namespace Drav::Clans::UI
