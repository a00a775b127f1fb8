#include "social/clans/ui/clan_widgets.h"

#include <algorithm>

#include "engine/text/localization.h"
#include "engine/ui/meaning.h"

namespace Drav::Clans::UI {

DESCRIBE(ClanLevelProgressView) {
  FIELDS(m_TextLevel, m_TextExp);
  FIELD(m_Slider).Optional();
  FIELD(m_ImageProgress).Optional();
}
DESCRIBE_AS(TitlePanel, "ClanTitlePanel") { FIELDS(m_TextName, m_ImageIcon, m_ProgressView); }
DESCRIBE(ButtonsOutlineManager) { FIELD(buttons); }
DESCRIBE(ActionButton) {
  FIELDS(m_Button, m_ActionType, m_StringText);
  FIELD(m_BadgeObject).Optional();
}
DESCRIBE(ActionsPanel) { FIELD(m_Actions); }
DESCRIBE(JoinRequestListItem) {
  FIELDS(m_TextName, m_ButtonAccept, m_ButtonDecline);
  METHOD(Answer);
}
DESCRIBE(RequestPanel) { FIELDS(m_ScrollRectJoinRequests, m_Requests); }

float ClanLevelProgressView::Fraction(const ClanInfo& clan) {
  int32_t begin = clan.CurrentLevel > 1 ? ClanInfo::CalculateTargetExpForNextLevel(clan.CurrentLevel - 1) : 0;
  return float(std::abs(clan.TotalExperience - begin)) / float(clan.TargetExpForNextLevel - begin);
}

void ClanLevelProgressView::Setup(const ClanInfo& clan) {
  m_TextExp->Show(IntExtensions::ToNumberString(clan.TotalExperience) + " / " +
                  IntExtensions::ToNumberString(clan.TargetExpForNextLevel));
  m_TextLevel->Show(fmt::format("{} {}", clan.CurrentLevel, engine::Translate("key_lvl")));
  if (m_Slider) m_Slider->Set(std::clamp(Fraction(clan), 0.03f, 1.f));
  if (m_ImageProgress) m_ImageProgress->SetFill(Fraction(clan));
}

void TitlePanel::Setup(const ClanInfo& clan) {
  m_TextName->ShowPlain(clan.NameWithTagInBrackets());
  m_ImageIcon->Show(clan.GetIconAsync());
  m_ProgressView->Setup(clan);
}

void ButtonsOutlineManager::OnCreate() {
  for (int i = 0; i < int(buttons.size()); ++i)
    buttons[size_t(i)]->OnClick.Add(this, [this, i] { OnButtonClicked(i); });
}
void ButtonsOutlineManager::OnButtonClicked(int index) {
  bool wasMarked = index == _currentIndex;
  ClearCurrentOutline();
  if (wasMarked) return;
  _currentIndex = index;
  buttons[size_t(index)]->SetInteractable(false);
}
void ButtonsOutlineManager::ClearCurrentOutline() {
  for (auto& button : buttons)
    if (button) button->SetInteractable(true);
  _currentIndex = -1;
}

// ---- Actions ----

bool ActionTypeExtensions::CanVisible(ActionType button, const ClanInfo& info) {
  switch (button) {
    case ActionType::Requests: return info.IsOwner;
    case ActionType::Level:
    case ActionType::Leave: return info.IsMember;
    case ActionType::Progress:
    case ActionType::Trophies: return true;
    case ActionType::Join: return !info.IsMember && !Manager().IsInClan() && !Manager().HasAnyOutJoinRequests();
    case ActionType::CancelJoinRequest: return Manager().HasJoinRequestInClan(info.Id);
  }
  engine::LogError("Uncknown action type: {}", int(button));
  return false;
}
bool ActionTypeExtensions::HasNotification(ActionType button) {
  return button == ActionType::Requests && !Manager().IncomingJoinRequests().empty();
}
std::vector<engine::FormatValue> ActionTypeExtensions::GetStringArguments(ActionType button) {
  if (button != ActionType::Requests) return {};
  size_t count = Manager().IncomingJoinRequests().size();
  return {engine::FormatValue(count > 0 ? fmt::format("[+{}]", count) : std::string())};
}

void ActionButton::Setup(const ClanInfo& info) const {
  m_Button->Object().SetActive(ActionTypeExtensions::CanVisible(m_ActionType, info));
  if (m_BadgeObject) m_BadgeObject->SetActive(ActionTypeExtensions::HasNotification(m_ActionType));
  if (!m_StringText.Empty())
    m_Button->SetText(m_StringText.FormatWithArgs(ActionTypeExtensions::GetStringArguments(m_ActionType)));
}

void ActionsPanel::Setup(const ClanInfo& info, std::function<void(ActionType)> onClick) {
  Release();
  for (const ActionButton& action : m_Actions) {
    action.Setup(info);
    m_Clicks += action.m_Button->OnClick.Add(this, [onClick, type = action.m_ActionType] { onClick(type); });
  }
}
void ActionsPanel::Close() {
  BasePanel::Close();
  Release();
}

// ---- Requests to join ----

void JoinRequestListItem::Initialize(const JoinRequest& request) {
  Object().GetOrAdd<engine::ui::Meaning>().StandFor(request.ID);
  Request = request;
  m_TextName->ShowPlain(request.FromName);
  SetInteractivity(true);
}
void JoinRequestListItem::SetInteractivity(bool value) {
  m_ButtonAccept->SetInteractable(value);
  m_ButtonDecline->SetInteractable(value);
}
void JoinRequestListItem::Answer(bool accept) {  // the row goes when the server sends the next list
  SetInteractivity(false);
  if (accept)
    Manager().AcceptJoinRequest(Request.ID);
  else
    Manager().DeclineJoinRequest(Request.ID);
}

void RequestPanel::Setup() {
  Release();
  m_Listening += Manager().OnIncomingRequestsUpdate.Add(this, &RequestPanel::Rebuild);
  Rebuild();
  m_ScrollRectJoinRequests->ScrollTo({});
}
void RequestPanel::Rebuild() {
  const std::vector<JoinRequest>& requests = Manager().IncomingJoinRequests();
  m_Requests->Fill<JoinRequestListItem>(int(requests.size()),
                                        [&](auto& row, int index) { row.Initialize(requests[size_t(index)]); });
}
void RequestPanel::Close() {
  BasePanel::Close();
  Release();
}

}  // namespace Drav::Clans::UI
