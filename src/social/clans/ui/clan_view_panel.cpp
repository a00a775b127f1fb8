/*
 * Shows one clan with its members, its description and the actions open to the player. Setup
 * borrows the trophy preview, subscribes to the manager's updates and calls Rebuild, which looks
 * the clan up by its id and fills the parts again after each update. Clicks go through
 * OnActionClick or the menu of a member to the manager, the chat modules or a panel lent by the
 * window. The results of clan actions come back as updates, so the handlers here don't change the
 * shown clan themselves. Release undoes Setup and must come before another clan is shown, which
 * Setup sees to.
 */
#include "social/clans/ui/clan_view_panel.h"

#include "app/panels/dialog_message.h"
#include "engine/text/localization.h"
#include "net/wire/network_logger.h"
#include "social/clans/ui/clan_panel.h"
#include "social/ui/chat_dialogs.h"

namespace Drav::Clans::UI {

using TesselChat::ChatClient;
using TesselChat::UI::AskAbout, TesselChat::UI::TellOutcome, TesselChat::UI::TextAbout;

DESCRIBE(MemberListItem) {
  FIELDS(m_Button, m_TextName, m_TextExperience, m_Frame, m_ColorIsMe, m_ColorAnotherPlayer);
  FIELDS(m_OwnerObjects, m_MemberObjects, m_ThisPlayerObjects, m_AnotherPlayerObjects);
  FIELD(m_TargetObjectForPopup).Optional();
  METHOD(Click);
}
DESCRIBE(ClanViewPanel) {
  FIELDS(m_TitlePanel, m_ActionsPanel, m_OutlineManager, m_TextDescription, m_TextMembers, m_InputClanDescription);
  FIELDS(m_ButtonEdit, m_Reading, m_Editing, m_Members);
  METHOD(ToEditing);
  METHOD(ApplyEditing);
  METHOD(CancelEditing);
}

void MemberListItem::Initialize(const ClanMemberInfo& member, OnClick onClick) {
  Member = member;
  m_OnClick = std::move(onClick);
  _isThisPlayer = member.IsMe;
  m_TextName->Show(member.ModifiedName());
  m_TextExperience->Show("[" + IntExtensions::ToNumberString(member.Experience) + "]");
  // Sets each group of objects both on and off, so filling a row a second time leaves nothing of
  // the member before.
  auto show = [](const Objects& objects, bool shown) {
    for (auto& object : objects) object->SetActive(shown);
  };
  show(m_OwnerObjects, member.IsOwner);
  show(m_MemberObjects, !member.IsOwner);
  show(m_ThisPlayerObjects, _isThisPlayer);
  show(m_AnotherPlayerObjects, !_isThisPlayer);
  m_Frame->SetFill(_isThisPlayer ? m_ColorIsMe : m_ColorAnotherPlayer);
  Deselected();
}

// ---- The clan ----

void ClanViewPanel::Setup(ClanPanel& clanPanel, std::string clanId, bool force) {
  // A window kept in m_ClanPanel means that the view is in use. Without force it then stays with
  // its present clan.
  if (m_ClanPanel && !force) return Multiplayer::Common::NetworkLogger::LogError("ClanViewPanel is already setuped!");
  // Returns the trophy preview before it is borrowed again below, as the window wouldn't lend it
  // while open. The id was taken by value, so clearing m_CurrentClanId can't empty it.
  Release();
  m_ClanPanel = clanPanel;
  m_CurrentClanId = std::move(clanId);
  for (auto* update : {&Manager().OnClansUpdate, &Manager().OnIncomingRequestsUpdate, &Manager().OnOutRequestsUpdate})
    m_Listening += update->Add(this, &ClanViewPanel::Rebuild);
  // The player's own clan only serves to open the preview; Rebuild then gives it the clan on view.
  // The result is null if the window refuses.
  m_TrophyPreviewPanel = clanPanel.GetClanTrophyPreviewPanel(Manager().MyClan());
  Rebuild();
}

void ClanViewPanel::Release() {
  // Stops listening first, because Rebuild needs m_ClanPanel, which is cleared at the end.
  m_Listening.Clear();
  m_ActionsPanel->Release();
  m_CurrentClanId.clear();
  CancelEditing();
  // Setup calls Release even on a view that has never been set up, when there is no window to
  // return panels to.
  if (!m_ClanPanel) return;
  m_ClanPanel->ReleaseModalPanels();
  m_ClanPanel->ReleaseClanTrophyPreviewPanel();
  m_ClanPanel = nullptr;
}

void ClanViewPanel::Rebuild() {
  // Looks the clan up anew instead of keeping the old pointer, since an update may have brought
  // another object for the same id. Once this is null, the actions and the editing of the
  // description do nothing.
  m_CurrentClanInfo = Manager().TryGetClanById(m_CurrentClanId);
  if (!m_CurrentClanInfo) return m_ClanPanel->ReleaseModalPanels();  // the clan is gone, but stays on the screen
  const ClanInfo& clan = *m_CurrentClanInfo;
  m_TextDescription->ShowPlain(clan.Description);
  m_TextMembers->Show(fmt::format("{} / {}", clan.MembersCount(), clan.MaxMembers));
  m_Members->Fill<MemberListItem>(clan.MembersCount(), [&](MemberListItem& row, int index) {
    // The handler captures only this, because the local clan reference is gone by the time of a
    // click.
    row.Initialize(clan.Members[size_t(index)], [this](MemberListItem& item) { ShowMenu(item); });
  });
  m_ButtonEdit->SetActive(clan.IsOwner);
  // Ownership may have passed on while the player was typing. An owner's typing goes on
  // undisturbed through updates.
  if (!clan.IsOwner) CancelEditing();
  if (m_TrophyPreviewPanel) m_TrophyPreviewPanel->Setup(m_CurrentClanInfo);
  m_TitlePanel->Setup(clan);
  m_ActionsPanel->Setup(clan, [this](ActionType action) { OnActionClick(action); });
  // The pointer stays set after the panel has closed, so IsOpen decides whether it needs the new
  // numbers.
  if (m_DonateExpPanel && m_DonateExpPanel->IsOpen()) m_DonateExpPanel->Resetup(clan);
}

void ClanViewPanel::OnActionClick(ActionType actionType) {
  if (!m_CurrentClanInfo) return m_OutlineManager->ClearCurrentOutline();
  switch (actionType) {
    case ActionType::Requests: m_ClanPanel->GetRequestPanel(); return;
    case ActionType::Level: m_DonateExpPanel = m_ClanPanel->GetDonateExpPanel(*m_CurrentClanInfo); return;
    case ActionType::Progress:
      // Null means that the level panel is already open; it then keeps the action it has.
      if (ClanLevelPanel* levels = m_ClanPanel->GetClanLevelPanel(*m_CurrentClanInfo))
        levels->SetLvlUpAction([this] {
          // Closes this panel before opening the other, because closing hides the shadow that both
          // use. The other way round, the panel for donating would stand without it.
          m_ClanPanel->ReleaseClanLevelPanel();
          OnActionClick(ActionType::Level);
        });
      return;
    case ActionType::Trophies: m_ClanPanel->GetTrophyHistoryPanel(m_CurrentClanInfo); return;
    case ActionType::Leave: return AskToLeave().Detach();
    case ActionType::Join:
      // A request to whichever clan counts, so the player can have just one waiting at a time.
      if (!Manager().HasAnyOutJoinRequests()) Manager().CreateJoinRequest(m_CurrentClanId).Detach();
      return;
    case ActionType::CancelJoinRequest: Manager().CancelJoinRequest(m_CurrentClanId); return;
  }
  // Each case returns, so only a value outside the enum's handled actions gets here.
  engine::LogError("Uncknown action type: {}", int(actionType));
}

void ClanViewPanel::DonateExperience(int32_t amount) {
  if (Manager().IsInClan()) Manager().AddClanExperience(amount).Detach();
}

// When the player has left, the server sends a new list, and the window changes its pages by itself.
engine::Task<void> ClanViewPanel::AskToLeave() {
  using engine::Translate;
  // An owner with other members is only told to hand the clan over first. Alone in it, with a
  // count of 1, the owner gets the question below, with the text that the clan will be disbanded.
  // A player without a clan sees no dialog.
  if (Manager().IsOwner() && Manager().MyClan()->MembersCount() > 1) {
    co_await DialogMessage::ShowAsync(DialogMessage::WithExitPath,
                                      Translate("key_leader_cannot_leave_gang_transfer_first"), {}, {});
  } else if (Manager().IsInClan()) {
    DialogMessage::Actions answers{DialogMessage::CreateCancelAction({}, DialogSystem::Style::Negative),
                                   DialogMessage::CreateYesAction([] { Manager().LeaveClanAsync(); })};
    co_await DialogMessage::ShowAsync(
        Translate(Manager().IsOwner() ? "key_confirm_leave_gang_will_disband" : "key_confirm_leave_gang"), answers);
  }
  m_OutlineManager->ClearCurrentOutline();
}

// ---- Its description ----

void ClanViewPanel::SetEditing(bool editing) {
  m_IsEditing = editing;
  m_Reading->SetActive(!editing);
  m_Editing->SetActive(editing);
}
void ClanViewPanel::ToEditing() {
  if (!m_CurrentClanInfo) return;
  SetEditing(true);
  m_InputClanDescription->SetValue(m_CurrentClanInfo->Description);
  m_InputClanDescription->OnSelect(true);  // begins typing, with all of it marked
}
void ClanViewPanel::CancelEditing() { SetEditing(false); }

void ClanViewPanel::ApplyEditing() {  // the old text is seen until the server has taken the new one
  const std::string& text = m_InputClanDescription->Value();
  // Worked out before CancelEditing, which resets m_IsEditing. An unchanged text is not sent, nor
  // is one applied while no editing is going on.
  const bool isNew = m_IsEditing && m_CurrentClanInfo && text != m_CurrentClanInfo->Description;
  CancelEditing();
  if (isNew) Describe(m_CurrentClanId, text).Detach();
}
// Takes both strings by value, as the coroutine needs them after the caller's references may have
// changed, such as the text of the input field.
engine::Task<void> ClanViewPanel::Describe(std::string clanId, std::string text) {
  const auto token = LifeToken();
  // Ends here if the server took the text. After a refusal the token is tested before any member
  // is touched, because the panel may have been destroyed during the wait.
  if (co_await Manager().UpdateClanDescriptionAsync(text) || token.Cancelled()) co_return;
  // Leaves the field alone if the player has begun a new text meanwhile, or is looking at another
  // clan.
  if (m_IsEditing || m_CurrentClanId != clanId) co_return;
  SetEditing(true);  // the field keeps the refused text, so that the player can mend it
  m_InputClanDescription->SetValue(text);
}

// ---- Its members ----

void ClanViewPanel::ShowMenu(MemberListItem& item) {
  if (!item.Member || item.Member->ExtId.empty() || item.Member->IsMe) return;
  // Copies, because the menu's actions run later, when an update may have put another member in
  // this row.
  const std::string id = item.Member->ExtId, name = item.Member->Name;
  const bool isOwner = m_CurrentClanInfo && m_CurrentClanInfo->IsOwner;
  TesselChat::UI::PlayerMenu menu(*this);
  // The actions that are static take just the copied strings and don't need this panel; only the
  // report captures it.
  if (isOwner) menu.Add("key_transfer_gang", [id, name] { TransferOwnership(id, name); });
  if (!TesselChat::UI::IsFriend(id)) menu.Add("chat_add_to_friend", [id, name] { AddFriend(id, name); });
  menu.AddIgnoring(id, [id, name] { AddBlacklist(id, name); }, [id, name] { RemoveBlacklist(id, name); });
  if (isOwner) menu.Add("key_kick_player", [id] { ExcludeMember(id); });
  menu.AddNegative("chat_report", [this, id, name] { Report(id, name); });
  item.Selected();
  // The row may be gone when the menu closes, so it is held by a Ref and tested first.
  menu.Show(item.PopupTarget(), [row = engine::Ref(&item)] {
    if (row) row->Deselected();
  });
}

void ClanViewPanel::ExcludeMember(const std::string& extId) { Manager().ExcludeMember(extId); }
// Asks first, because the player can't take this back, and its button stands beside harmless ones.
void ClanViewPanel::TransferOwnership(const std::string& extId, const std::string& name) {
  // The answer comes after this function has returned, so the id is captured by value.
  AskAbout("clans_transfer_question", name, [extId] { Manager().TransferOwnership(extId).Detach(); });
}
// Asks nothing first, unlike a transfer. The click doesn't wait for the request; TellOutcome gets
// it together with a text that names the player, as in the two functions for ignoring.
void ClanViewPanel::AddFriend(const std::string& extId, const std::string& name) {
  TellOutcome(ChatClient::GetModule<TesselChat::FriendsModule>().SendFriendRequest(extId),
              TextAbout("chat_friend_asked", name))
      .Detach();
}
void ClanViewPanel::AddBlacklist(const std::string& extId, const std::string& name) {
  TellOutcome(ChatClient::GetModule<TesselChat::BlacklistModule>().AddBlacklist(extId),
              TextAbout("chat_now_ignored", name))
      .Detach();
}
void ClanViewPanel::RemoveBlacklist(const std::string& extId, const std::string& name) {
  TellOutcome(ChatClient::GetModule<TesselChat::BlacklistModule>().RemoveBlacklist(extId),
              TextAbout("chat_now_heard", name))
      .Detach();
}
void ClanViewPanel::Report(const std::string& extId, const std::string& name) {
  using TesselChat::Modules::Chat::UI::ReportDialogController;
  TesselChat::UI::ChatDialog::New<ReportDialogController>().Show(extId, "CLAN", "CLAN", name);
}

}  // namespace Drav::Clans::UI
