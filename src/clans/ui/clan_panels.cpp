/*
 * Fills the gangs' window from ClanManager and turns its buttons into calls on that manager.
 * ClanPanel waits until the manager is ready and then shows one page at a time: the form for a new
 * gang, the list or rating, or the view of a single gang, which a click on a list row reaches
 * through ClanPanel::ShowClan. The pages connect to the manager's update events while enabled and
 * redraw from its current data. An action therefore mostly sends a request and leaves the
 * redrawing to the event that follows a change.
 */
#include "clans/ui/clan_panels.h"

#include <algorithm>
#include <charconv>

#include "app/panels/dialog_message.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "economy/offers/gift_panel.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/extensions.h"
#include "foundation/text_helper.h"
#include "foundation/ui/popup_controller.h"
#include "foundation/ui/toast.h"
#include "social/ui/chat_dialogs.h"

namespace Drav::Clans::UI {

using engine::FormatText;
using engine::Translate;
using engine::ui::Escaped;

DESCRIBE(ClanLevelProgressView) { FIELDS(m_TextLevel, m_TextExp, m_Slider); }
DESCRIBE(ClanListItem) {
  FIELDS(m_SpriteIcon, m_TextClanRank, m_TextClanName, m_TextMembersCount, m_TextClanValue, m_ButtonJoinRequest);
  METHOD(Show);
  METHOD(Join);
}
DESCRIBE(ClanListPanel) {
  FIELDS(m_Content, m_Search, m_Filters, m_ButtonLevel, m_ButtonTrophies);
  METHOD(ByLevel);
  METHOD(ByTrophies);
}
DESCRIBE(ClanCreate) {
  FIELDS(m_InputName, m_InputDescription, m_InputTag, m_ImagePreview, m_TextPrice, m_ButtonCreate);
  METHOD(Next);
  METHOD(Previous);
  METHOD(Create);
}
DESCRIBE(MemberListItem) {
  FIELDS(m_TextName, m_TextExperience, m_OwnerObject);
  METHOD(ShowMenu);
}
DESCRIBE(TrophyItem) { FIELDS(m_ImageTrophy, m_TextTitle, m_TextDescription); }
DESCRIBE(JoinRequestListItem) {
  FIELDS(m_TextName, m_ButtonAccept, m_ButtonDecline);
  METHOD(Accept);
  METHOD(Decline);
}
DESCRIBE(RequestPanel) { FIELD(m_Requests); }
DESCRIBE(DonateExpPanel) {
  FIELDS(m_InputFieldSoft, m_InputFieldHard);
  METHOD(TryAddSoftExp);
  METHOD(TryAddHardExp);
}
DESCRIBE(ClanLevelCell) { FIELDS(m_TextLevel, m_TextExp, m_Desc); }
DESCRIBE(ClanLevelPanel) { FIELD(m_Levels); }
DESCRIBE(ClanViewPanel) {
  FIELDS(m_ImageIcon, m_TextName, m_TextDescription, m_TextMembers, m_TextRequests, m_ProgressView);
  FIELDS(m_InputClanDescription, m_Editing, m_ButtonRequests, m_ButtonDonate, m_ButtonLeave, m_ButtonJoin);
  FIELDS(m_ButtonCancel, m_NoTrophies, m_Members, m_Trophies);
  FIELD(m_RequestPanel).Optional();  // beside it in the window
  FIELD(m_DonateExpPanel).Optional();
  FIELD(m_ClanLevelPanel).Optional();
  METHOD(Requests);
  METHOD(Donate);
  METHOD(Levels);
  METHOD(Leave);
  METHOD(Join);
  METHOD(CancelJoinRequest);
  METHOD(ApplyEditing);
}
DESCRIBE(ClanPanel) {
  FIELDS(m_ButtonCreate, m_ButtonMine, m_ButtonAll, m_ButtonRating, m_TextTitle, m_ConnectionPanel, m_Pages);
  FIELDS(m_RequestsBadge, m_ClanCreate, m_ClanList, m_ClanView);
  METHOD(Back);
  METHOD(Create);
  METHOD(Mine);
  METHOD(All);
  METHOD(Rating);
}
DESCRIBE(MainMenuClanNotifications) { FIELD(m_BadgeObject); }

// The pointer is not tested here, so code that can run before the manager exists, such as the main
// menu's mark, has to ask Instance() itself.
static ClanManager& Manager() { return *ClanManager::Instance(); }  // all of this is only open when it is ready
static std::string Grouped(int64_t value) { return IntExtensions::ToNumberString(value); }

// ---- Level ----

float ClanLevelProgressView::Fraction(const ClanInfo& clan) {
  // The target of the level before is where the current level begins, and level 1 begins at 0. If
  // level 2 ends at 1000 and level 3 at 3000, a level 3 gang with 1500 has done 500 of 2000, which
  // is 0.25.
  int32_t begin = clan.CurrentLevel > 1 ? ClanInfo::CalculateTargetExpForNextLevel(clan.CurrentLevel - 1) : 0;
  return float(std::abs(clan.TotalExperience - begin)) / float(clan.TargetExpForNextLevel - begin);
}
void ClanLevelProgressView::Setup(const ClanInfo& clan) {
  m_TextExp->Show(Grouped(clan.TotalExperience) + " / " + Grouped(clan.TargetExpForNextLevel));
  m_TextLevel->Show(fmt::format("{} {}", clan.CurrentLevel, Translate("key_lvl")));
  // A gang that has just reached its level still shows 3 percent of the bar, and experience beyond
  // the target stops at a full one.
  m_Slider->Set(std::clamp(Fraction(clan), 0.03f, 1.f));
}

void ClanLevelCell::Setup(int32_t level, const ClanLevelData* data, const ClanInfo& clan) {
  m_TextLevel->Show(std::to_string(level));
  // Level n is reached at the target of level n - 1, so the cell for level 5 shows the target of
  // level 4. Level 1 needs nothing and stays blank.
  m_TextExp->Show(level > 1 ? Grouped(ClanInfo::CalculateTargetExpForNextLevel(level - 1)) : "");
  m_Desc->Show(data ? data->Description() : "");
  if (auto* plate = Get<engine::ui::Plate>()) plate->Set(engine::ui::Plate::Selected, clan.CurrentLevel == level);
}
void ClanLevelPanel::Setup(ClanPtr clan) {
  // The gang has to be stored before the list is filled, because the row callback reads it from
  // the member.
  m_Clan = std::move(clan);
  m_Levels->Fill<ClanLevelCell>(m_Clan->MaxLevel, [this](ClanLevelCell& cell, int index) {
    // Rows count from 0 and levels from 1: row 4 is level 5. ShowRow below needs the same shift
    // backwards.
    cell.Setup(index + 1, Manager().ClanLevelManager().GetDataByLevel(index + 1), *m_Clan);
  });
  m_Levels->ShowRow(m_Clan->CurrentLevel - 1, 0);
}

// ---- Lists ----

static std::string Trophies(const ClanInfo& clan) {  // the first few, and how many more there are
  constexpr size_t most = 3;
  std::string text;
  size_t count = clan.TournametsHistory.size();
  // A record without an icon adds nothing to the text but still takes one of the three places.
  for (size_t i = 0; i < std::min(count, most); ++i)
    if (std::string icon = TournamentExtensions::GetIcon(clan.TournametsHistory[i].Entry.TournamentRewardType);
        !icon.empty())
      text += TextHelper::GetSpriteText(icon);
  // The remainder counts records, not icons drawn: a history of 5 ends in " [+2]", while one of 3
  // gets no suffix.
  return count > most ? text + fmt::format(" [+{}]", count - most) : text;
}

void ClanListItem::Setup(ClanPtr clan, const std::string& value, int place) {
  m_Clan = std::move(clan);
  m_SpriteIcon->Show(m_Clan->GetIcon());
  // Rank counts from 0, so a Rank of 0 is shown as 1. In the rating, place already counts from 1
  // and takes precedence.
  m_TextClanRank->Show(std::to_string(place > 0 ? place : m_Clan->Rank + 1));
  m_TextClanName->ShowPlain(m_Clan->NameWithTagInBrackets());
  // The same text field serves both modes: trophies in the rating, members out of the maximum in
  // the plain list.
  m_TextMembersCount->Show(place > 0 ? Trophies(*m_Clan)
                                     : fmt::format("{}/{}", m_Clan->MembersCount(), m_Clan->MaxMembers));
  m_TextClanValue->Show(value);
  bool asked = Manager().HasJoinRequestInClan(m_Clan->Id);
  m_ButtonJoinRequest->Object().SetActive(place == 0);
  m_ButtonJoinRequest->SetTerm(asked ? "key_cancel" : "key_join");
  // One request may be out at a time. While one to gang A is open, A's button cancels it and the
  // buttons of the others are disabled; a player who is in a gang can use none of them.
  m_ButtonJoinRequest->SetInteractable(!Manager().IsInClan() && (asked || !Manager().HasAnyOutJoinRequests()));
}
void ClanListItem::Show() {
  // The row holds no link to its window and looks it up in the world; if there is none, the click
  // does nothing.
  if (auto* panel = engine::world.FindFirst<ClanPanel>()) panel->ShowClan(m_Clan);
}
void ClanListItem::Join() {
  // The manager is asked again at the press, since the request may have come or gone after the row
  // was drawn.
  if (Manager().HasJoinRequestInClan(m_Clan->Id))
    Manager().CancelJoinRequest(m_Clan->Id);
  else
    Manager().CreateJoinRequest(m_Clan->Id).Detach();
}

void ClanListPanel::OnEnable() {
  // Nothing is drawn here. ClanPanel::Select enables the page first and then calls Show, which
  // fills the list.
  m_WhileEnabled += Manager().OnClansUpdate.Add(this, [this] { UpdateClanList(); });
  m_WhileEnabled += Manager().OnOutRequestsUpdate.Add(this, [this] { UpdateClanList(); });
  m_WhileEnabled += m_Search->OnChanged.Add(this, [this](const std::string&) { UpdateClanList(); });
}
void ClanListPanel::Show(ClanPanelCategory category) {
  m_Category = category;
  bool rating = category == ClanPanelCategory::RatingClan;
  m_Search->SetValue("", false);
  m_Search->Object().SetActive(!rating);
  m_Filters->SetActive(rating);
  // The refresh runs on its own, so the drawing below does not wait for the server's scores.
  if (rating && Manager().Tournaments()) Manager().Tournaments()->RefreshEvent().Detach();
  // Each visit starts with the level filter. SetFilter also draws the list, so it must come after
  // the category and the search are set.
  SetFilter(RatingClanFilterBy::ClanLevel);
}
void ClanListPanel::SetFilter(RatingClanFilterBy filter) {
  m_FilterBy = filter;
  m_ButtonLevel->SetSelected(filter == RatingClanFilterBy::ClanLevel);
  m_ButtonTrophies->SetSelected(filter == RatingClanFilterBy::ClanTrophies);
  UpdateClanList();
}

void ClanListPanel::UpdateClanList() {
  bool rating = m_Category == ClanPanelCategory::RatingClan;
  auto* tournaments = Manager().Tournaments();
  // Without a tournament manager the trophies filter falls through to the sort by level below.
  bool byScore = rating && m_FilterBy == RatingClanFilterBy::ClanTrophies && tournaments;
  // m_Shown is a vector of its own, so sorting and erasing leave the manager's order untouched,
  // and the row callback can index it after this method has returned.
  m_Shown = Manager().Clans();
  if (byScore)
    m_Shown = tournaments->OrderByClanScore(std::move(m_Shown));
  else if (rating)
    std::ranges::stable_sort(m_Shown, std::greater(), [](const ClanPtr& clan) { return clan->CurrentLevel; });
  // Blanks around the text are dropped, so a search of nothing but spaces lists every gang. Only
  // the name is compared, not the tag, and the rating ignores the search.
  std::string search(engine::Trim(m_Search->Value()));
  if (!rating && !search.empty())
    std::erase_if(m_Shown, [&](const ClanPtr& clan) { return !engine::ContainsIgnoringCase(clan->Name, search); });
  // The flags are captured by value because they are locals of this call. In the rating the first
  // row gets place 1; place 0 tells ClanListItem::Setup to offer the join button instead.
  m_Content->Fill<ClanListItem>(int(m_Shown.size()),
                                [this, rating, byScore, tournaments](ClanListItem& row, int index) {
                                  const ClanPtr& clan = m_Shown[size_t(index)];
                                  row.Setup(clan,
                                            byScore  ? tournaments->GetOrDefaultScoreByClan(*clan, "—")
                                            : rating ? fmt::format("{} {}", clan->CurrentLevel, Translate("key_lvl"))
                                                     : "",
                                            rating ? index + 1 : 0);
                                });
}

// ---- A new gang ----

void ClanCreate::OnEnable() {
  m_InputName->SetLimit(16);
  m_InputDescription->SetLimit(300);
  m_InputTag->SetLimit(5);
  for (auto& input : {m_InputName, m_InputDescription, m_InputTag}) input->SetValue("");
  m_TextPrice->Show(Grouped(Price));
  m_CurrentIconIndex = 0;
  // A step of 0 moves nothing and just draws the icon for the index that was reset above.
  Choose(0);
}
void ClanCreate::Choose(int step) {
  int count = int(ClanIconUtils::AllVariants.size());
  // Adding count keeps the sum from going negative at the first icon. With 8 variants, a step of
  // -1 from 0 gives (0 + 8 - 1) % 8 = 7, and a step of 1 from 7 gives 16 % 8 = 0.
  m_CurrentIconIndex = (m_CurrentIconIndex + count + step) % count;
  m_ImagePreview->Show(ClanIconUtils::GetIcon(ClanIconVariant(m_CurrentIconIndex)));
}
void ClanCreate::Create() { CreateClanAsync().Detach(); }
engine::Task<void> ClanCreate::CreateClanAsync() {
  // This is only a check. The crystals are taken at the end, after the gang has been created, so a
  // refused request costs nothing.
  if (!Data::PlayerData::Crystals().EnoughValue(Price)) co_return Toast::Show(Translate("key_not_enough_money"));
  m_ButtonCreate->SetInteractable(false);  // a second press would ask twice
  bool created = co_await Manager().CreateClanAsync(m_InputName->Value(), m_InputDescription->Value(),
                                                    m_InputTag->Value(), ClanIconVariant(m_CurrentIconIndex));
  // The button comes back after either answer, so a refused form can be corrected and sent again.
  m_ButtonCreate->SetInteractable(true);
  if (created) Data::PlayerData::Crystals().TrySpend(Price);
}

// ---- One gang ----

void MemberListItem::Initialize(const ClanMemberInfo& member, const ClanInfo& clan) {
  // What the menu needs later is copied, so the row does not rely on the member reference after
  // this call.
  m_ExtId = member.ExtId;
  m_Name = member.Name;
  _isThisPlayer = member.IsMe;
  // This tells whether the local player owns the gang and decides which actions the menu offers;
  // member.IsOwner below concerns the member in this row.
  m_PlayerOwns = clan.IsOwner;
  m_TextName->Show(member.ModifiedName());
  m_TextExperience->Show(Grouped(member.Experience));
  m_OwnerObject->SetActive(member.IsOwner);
  if (auto* plate = Get<engine::ui::Plate>()) plate->Set(engine::ui::Plate::Selected, _isThisPlayer);
}

void MemberListItem::ShowMenu() {
  using Drav::UI::PopupController;
  using Button = PopupController::PopupButton;
  using namespace TesselChat;
  // There is no menu for the player's own row, nor for a member without an id to act on.
  if (m_ExtId.empty() || _isThisPlayer) return;
  // Either module may be missing, and then its entries are left out of the menu.
  auto* friends = Chat::TryGetModule<FriendsModule>();
  auto* ignored = Chat::TryGetModule<BlacklistModule>();
  auto tell = [](engine::Task<void> task) { TesselChat::UI::TellFailure(std::move(task)).Detach(); };
  std::vector<Button> actions;
  // The actions capture this copy, not the row, so they still concern the same member if the row
  // is filled with another one while the menu is open.
  std::string id = m_ExtId;
  if (m_PlayerOwns)
    actions.push_back(
        Button::Neutral(Translate("key_transfer_gang"), [id] { Manager().TransferOwnership(id).Detach(); }));
  if (friends && std::ranges::count(friends->Friends(), id, &User::ExtID) == 0)
    actions.push_back(Button::Neutral(Translate("chat_add_to_friend"), [=] { tell(friends->SendFriendRequest(id)); }));
  // At most one of the two entries appears, whichever reverses the present state.
  if (ignored && ignored->IsIgnored(id))
    actions.push_back(Button::Neutral(Translate("chat_not_ignore"), [=] { tell(ignored->RemoveBlacklist(id)); }));
  else if (ignored)
    actions.push_back(Button::Neutral(Translate("chat_ignore"), [=] { tell(ignored->AddBlacklist(id)); }));
  if (m_PlayerOwns)
    actions.push_back(Button::Neutral(Translate("key_kick_player"), [id] { Manager().ExcludeMember(id); }));
  // Reporting needs neither a module nor ownership, so the menu has at least this one entry.
  actions.push_back(Button::Negative(Translate("chat_report"),
                                     [id] { Modules::Chat::UI::ReportDialogController::Show(id, "CLAN", "CLAN"); }));
  PopupController::Open(*this, actions);
}

void TrophyItem::Initialize(const TournamentHistoryInfo& info) {
  m_ImageTrophy->Show(TournamentExtensions::GetIcon(info.Entry.TournamentRewardType));
  m_TextTitle->Show(info.TitleShort);
  m_TextDescription->Show(info.Description);
}

void ClanViewPanel::OnEnable() {
  // One redraw serves all three events: the gang's own data, the number of requests waiting for
  // its owner, and the state of the join and cancel buttons.
  auto rebuild = [this] { Rebuild(); };
  m_WhileEnabled += Manager().OnClansUpdate.Add(this, rebuild);
  m_WhileEnabled += Manager().OnIncomingRequestsUpdate.Add(this, rebuild);
  m_WhileEnabled += Manager().OnOutRequestsUpdate.Add(this, rebuild);
}
void ClanViewPanel::Setup(std::string clanId) {
  // The id is kept instead of the gang itself, so that each Rebuild looks up the manager's current
  // data.
  m_CurrentClanId = std::move(clanId);
  m_InputClanDescription->SetLimit(300);
  Rebuild();
}

void ClanViewPanel::Rebuild() {
  ClanPtr clan = Manager().GetClanById(m_CurrentClanId);
  if (!clan) return;  // it is gone; the last state stays until the player goes on
  m_CurrentClanInfo = clan;
  m_ImageIcon->Show(clan->GetIcon());
  m_TextName->ShowPlain(clan->NameWithTagInBrackets());
  m_TextMembers->Show(fmt::format("{}/{}", clan->MembersCount(), clan->MaxMembers));
  m_TextDescription->ShowPlain(clan->Description);
  // The owner gets the input field in place of the plain text; everyone else sees the text alone.
  m_TextDescription->Object().SetActive(!clan->IsOwner);
  m_Editing->SetActive(clan->IsOwner);
  // An update that arrives while the owner is typing must not overwrite the unfinished text.
  if (!m_InputClanDescription->IsTyping()) m_InputClanDescription->SetValue(clan->Description, false);
  m_ProgressView->Setup(*clan);

  // The callback holds its own ClanPtr, so the row count and the member list come from the same
  // gang data even if the manager replaces it.
  m_Members->Fill<MemberListItem>(clan->MembersCount(), [clan](MemberListItem& row, int index) {
    row.Initialize(clan->Members[size_t(index)], *clan);
  });
  m_NoTrophies->SetActive(clan->TournametsHistory.empty());
  m_Trophies->Fill<TrophyItem>(int(clan->TournametsHistory.size()), [clan](TrophyItem& row, int index) {
    row.Initialize(clan->TournametsHistory[size_t(index)]);
  });

  bool asked = Manager().HasJoinRequestInClan(clan->Id);
  size_t requests = Manager().IncomingJoinRequests().size();
  m_ButtonRequests->SetActive(clan->IsOwner);
  m_TextRequests->Show(requests ? std::to_string(requests) : "");
  m_ButtonDonate->SetActive(clan->IsMember);
  m_ButtonLeave->SetActive(clan->IsMember);
  // Join disappears as soon as any request is out, while Cancel shows up only at the gang that was
  // asked. With a request out to another gang, neither button is visible here.
  m_ButtonJoin->SetActive(!Manager().IsInClan() && !Manager().HasAnyOutJoinRequests());
  m_ButtonCancel->SetActive(asked);
}

void ClanViewPanel::Levels() {
  if (!m_CurrentClanInfo) return;
  m_ClanLevelPanel->Open();
  m_ClanLevelPanel->Setup(m_CurrentClanInfo);
}
void ClanViewPanel::Join() { Manager().CreateJoinRequest(m_CurrentClanId).Detach(); }
void ClanViewPanel::CancelJoinRequest() { Manager().CancelJoinRequest(m_CurrentClanId); }

void ClanViewPanel::Leave() {
  // It is the player's own gang that is left, whichever gang the page shows.
  ClanPtr clan = Manager().MyClan();
  if (!clan) return;
  // An owner among 3 members is told to transfer the gang first. An owner who is the only member
  // may leave, but the question then warns that the gang will be disbanded.
  bool alone = clan->MembersCount() == 1;
  if (clan->IsOwner && !alone)
    return DialogMessage::ShowAsync(Translate("key_leader_cannot_leave_gang_transfer_first"),
                                    {DialogMessage::CreateOkAction()})
        .Detach();
  DialogMessage::ShowAsync(Translate(alone ? "key_confirm_leave_gang_will_disband" : "key_confirm_leave_gang"),
                           {DialogMessage::CreateCancelAction({}, DialogSystem::Style::Negative),
                            DialogMessage::CreateYesAction([] { Manager().LeaveClanAsync(); })})
      .Detach();
}

void ClanViewPanel::ApplyEditing() {
  // Closing the field without a change sends no request.
  if (m_CurrentClanInfo && m_InputClanDescription->Value() != m_CurrentClanInfo->Description)
    ChangeDescription(m_InputClanDescription->Value()).Detach();
}
engine::Task<void> ClanViewPanel::ChangeDescription(std::string text) {
  m_InputClanDescription->Deactivate();
  bool changed = co_await Manager().UpdateClanDescriptionAsync(std::move(text));
  // m_CurrentClanInfo is read after the wait, so a refused edit falls back to the newest
  // description that Rebuild has stored, not to the one from before the request.
  if (!changed) m_InputClanDescription->SetValue(m_CurrentClanInfo->Description, false);
}

// ---- Beside it ----

void JoinRequestListItem::Initialize(const JoinRequest& request) {
  m_RequestId = request.ID;
  m_TextName->ShowPlain(request.FromName);
  // Answer disables both buttons, so a row that is filled again for another request needs them
  // enabled here.
  m_ButtonAccept->SetInteractable(true);
  m_ButtonDecline->SetInteractable(true);
}
void JoinRequestListItem::Answer(bool accept) {  // the list changes when the server has sent it again
  // Both buttons are disabled before the call, so one request cannot be answered twice from this
  // row.
  m_ButtonAccept->SetInteractable(false);
  m_ButtonDecline->SetInteractable(false);
  accept ? Manager().AcceptJoinRequest(m_RequestId) : Manager().DeclineJoinRequest(m_RequestId);
}
void RequestPanel::OnEnable() {
  BasePanel::OnEnable();
  auto fill = [this] {
    const auto& requests = Manager().IncomingJoinRequests();
    m_Requests->Fill<JoinRequestListItem>(int(requests.size()), [](JoinRequestListItem& row, int index) {
      // The list is read anew for each row and may have become shorter than the count given to
      // Fill. With 3 rows asked for and 2 requests left, row 2 is skipped.
      const auto& now = Manager().IncomingJoinRequests();
      if (size_t(index) < now.size()) row.Initialize(now[size_t(index)]);
    });
  };
  // The event reports later changes only, so the requests already waiting are shown by this first
  // call.
  fill();
  m_WhileEnabled += Manager().OnIncomingRequestsUpdate.Add(this, fill);
}
void RequestPanel::OnDisable() {
  BasePanel::OnDisable();
  m_WhileEnabled.Clear();
}

void DonateExpPanel::OnEnable() {
  BasePanel::OnEnable();
  m_InputFieldSoft->SetContentType(engine::ui::ContentType::Integer);
  m_InputFieldHard->SetContentType(engine::ui::ContentType::Integer);
  m_InputFieldSoft->SetValue("1000");
  m_InputFieldHard->SetValue("10");
}
static void GiveExperience(const std::string& text, auto& currency, int64_t experienceEach) {
  int amount = 0;
  // Text that is no number, or one too large for an int, leaves amount at 0, and the next line
  // then drops it.
  std::from_chars(text.data(), text.data() + text.size(), amount);
  // The product is computed in 64 bits and has to fit the int32_t passed on. At 100 each, 21474836
  // crystals give 2147483600 and pass, while 21474837 are refused. Testing before TrySpend means
  // that a refused amount costs nothing.
  if (amount < 1 || amount * experienceEach > INT32_MAX) return;
  if (currency.TrySpend(amount))
    Manager().AddClanExperience(int32_t(amount * experienceEach));
  else
    Toast::Show(Translate("key_not_enough_money"));
}
void DonateExpPanel::TryAddSoftExp() { GiveExperience(m_InputFieldSoft->Value(), Data::PlayerData::Money(), 1); }
void DonateExpPanel::TryAddHardExp() {
  GiveExperience(m_InputFieldHard->Value(), Data::PlayerData::Crystals(), ExpPerCrystal);
}

// ---- The window ----

Drav::UI::BasePanel& ClanPanel::Open() {
  BasePanel::Open();
  // Open returns without waiting for the manager; the pages stay hidden until Rebuild gets past
  // its wait.
  Rebuild().Detach();
  return *this;
}
void ClanPanel::OnDisable() {
  BasePanel::OnDisable();
  m_WhileOpen.Clear();
}

engine::Task<void> ClanPanel::Rebuild() {
  auto isReady = [] { return ClanManager::Instance() && ClanManager::Instance()->IsInitialized; };
  m_ConnectionPanel->SetActive(!isReady());
  m_Pages->SetActive(false);
  co_await engine::Until(isReady, closeCancellationToken());
  m_ConnectionPanel->SetActive(false);
  m_Pages->SetActive(true);
  // Opening the window again without a disable in between would otherwise connect the handlers a
  // second time.
  m_WhileOpen.Clear();
  m_WhileOpen += Manager().OnIncomingRequestsUpdate.Add(this, [this] { CheckNeedShowRequestBadge(); });
  m_WhileOpen += Manager().OnClansUpdate.Add(this, [this] {
    // Only joining or leaving a gang switches the page. Other updates leave the player where he
    // is, and the visible page redraws itself.
    if (Manager().IsInClan() != m_PreviousIsInClan) RebuildCategories();
  });
  RebuildCategories();
}

void ClanPanel::RebuildCategories() {
  // The stored value has to be renewed here, since the update handler compares against it to
  // notice the next change.
  m_PreviousIsInClan = Manager().IsInClan();
  m_ButtonCreate->Object().SetActive(!m_PreviousIsInClan);
  m_ButtonMine->Object().SetActive(m_PreviousIsInClan);
  CheckNeedShowRequestBadge();
  Select(m_PreviousIsInClan ? ClanPanelCategory::MyClan : ClanPanelCategory::ClanList);
}
void ClanPanel::CheckNeedShowRequestBadge() {
  m_RequestsBadge->SetActive(Manager().IsOwner() && !Manager().IncomingJoinRequests().empty());
}

void ClanPanel::Select(ClanPanelCategory category) {
  m_Category = category;
  // A chosen category is a top page, from which Back closes the window; ShowClan sets the flag
  // again.
  m_ShowsClanOfList = false;
  m_ButtonCreate->SetSelected(category == ClanPanelCategory::CreateClan);
  m_ButtonMine->SetSelected(category == ClanPanelCategory::MyClan);
  m_ButtonAll->SetSelected(category == ClanPanelCategory::ClanList);
  m_ButtonRating->SetSelected(category == ClanPanelCategory::RatingClan);
  // The titles are indexed by the value of ClanPanelCategory, so both must keep the same order.
  static constexpr const char* titles[] = {"key_create_gang", "key_my_gang", "key_gangs", "key_gang_rating"};
  m_TextTitle->ShowTerm(titles[int(category)]);
  bool list = category == ClanPanelCategory::ClanList || category == ClanPanelCategory::RatingClan;
  m_ClanCreate->Object().SetActive(category == ClanPanelCategory::CreateClan);
  m_ClanView->Object().SetActive(category == ClanPanelCategory::MyClan);
  m_ClanList->Object().SetActive(list);
  // Show comes after the activation, so the list is already connected to its events when it is
  // drawn.
  if (list) m_ClanList->Show(category);
  // The membership test protects the access to MyClan(), because the page can be selected without
  // a gang.
  if (category == ClanPanelCategory::MyClan && Manager().IsInClan()) m_ClanView->Setup(Manager().MyClan()->Id);
}

void ClanPanel::ShowClan(const ClanPtr& clan) {
  if (!IsOpen()) Open();
  // m_Category stays as it was, so that Back returns to the page the player came from, the list or
  // the rating.
  m_ShowsClanOfList = true;
  m_ClanList->Object().SetActive(false);
  m_ClanCreate->Object().SetActive(false);
  m_ClanView->Object().SetActive(true);
  m_ClanView->Setup(clan->Id);
}
// Select clears the flag, so a second Back closes the window.
void ClanPanel::Back() { m_ShowsClanOfList ? Select(m_Category) : Close(); }

void MainMenuClanNotifications::OnUpdate() {
  // The mark is worked out on the ticker's beat, not every frame, since the check may search the
  // world for the gift panel.
  if (m_Second.Tick(engine::loop.Time.UnscaledDelta)) m_BadgeObject->SetActive(ShouldBeVisible());
}
bool MainMenuClanNotifications::ShouldBeVisible() const {
  ClanManager* clans = ClanManager::Instance();
  // The manager may not exist yet while the main menu is shown, hence the test for null.
  if (clans && clans->IsOwner() && !clans->IncomingJoinRequests().empty()) return true;
  auto* gift = engine::world.FindFirst<Drav::UI::GiftPanel>();  // in the gangs' window
  // The second reason for the mark is a gift whose countdown has less than a second left; it needs
  // loaded game data but no gang.
  return gift && Data::GameData::HasCurrent() && gift->SecondsLeft() < 1;
}

}  // namespace Drav::Clans::UI
