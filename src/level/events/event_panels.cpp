/*
 * Shows the event panels and decides when each may be on screen. Being in use and being visible
 * are separate: Initiliaze begins a use, ResetPanel ends it, and in between UpdateVisble follows
 * ShouldBeOpened as the main panel, the phone or an interaction comes and goes. Derived panels add
 * conditions to the base rule, and their listeners live in m_WhileUsed, which is emptied at the
 * start and end of a use. Texts and button handlers are therefore set after Initiliaze, and for
 * each use again.
 */
#include "level/events/event_panels.h"

#include "level/events/event_manager.h"
#include "level/interaction.h"
#include "level/ui/gameplay_ui_events.h"
#include "level/ui/ui_manager.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Characters::ChVariantExtension;
using Drav::Gameplay::UI::GameplayUiEvents;
using Kelto::InteractionSystem::InteractionController;

DESCRIBE(BaseGameEventPanel) {}
DESCRIBE(BaseGameEventsEventInfoPanel) { FIELDS(m_Time, m_Title, m_Desc); }
DESCRIBE(GameEventsEventInfoPCPanel) {}
DESCRIBE(GameEventsEventInfoMobilePanel) {}
DESCRIBE(GameEventsGameplayPanel) {
  FIELDS(m_TimeRemainingText, m_TitleText, m_RankText, m_ResultText, m_BestPlayerResultText, m_RewardText);
  FIELDS(m_InfoButton, m_RewardContent);
}
DESCRIBE(GameEventsStatusPanel) { FIELDS(m_TextStatus); }
DESCRIBE(ChOffset) { FIELDS(Variant, Offset); }
DESCRIBE(BaseCharacterEventPanel) {
  FIELDS(m_CharacterImage, m_Offsets, m_TextTitle, m_TextDesc, m_TextHint, m_Button);
}
DESCRIBE(GameEventsStartedInfoPanel) {
  FIELDS(m_TextCharacterTitle, m_Decline);
  METHOD(PutAway);
}
DESCRIBE(EndedPanelEntryItem) { FIELDS(m_TextRank, m_TextName, m_TextReward, m_ColorDefault, m_ColorSelected); }
DESCRIBE(GameEventsEndedInfoPanel) { FIELDS(m_ContentForEntries, m_EntryTemplate, m_EntryLocalUser); }

void BaseGameEventPanel::Initiliaze(EventManager& eventManager) {
  Context = eventManager;
  IsUsed = true;
  // Drops listeners left from a former use, so that taking a panel twice doesn't register them
  // twice.
  m_WhileUsed.Clear();
  for (auto* changed : {&GameplayUiEvents::OnMainPanelOpen, &GameplayUiEvents::OnMainPanelClose})
    m_WhileUsed += changed->Add(this, &BaseGameEventPanel::UpdateVisble);
  UpdateVisble();
}
void BaseGameEventPanel::ResetPanel() {
  IsUsed = false;
  m_ShouldBeOpened = {};
  m_WhileUsed.Clear();
}

// IsUsed is tested first, because Context is only set by the first Initiliaze. A missing extra
// condition counts as fulfilled.
bool BaseGameEventPanel::ShouldBeOpened() const {
  return IsUsed && Context->UiManager->MainPanel->IsOpen() && (!m_ShouldBeOpened || m_ShouldBeOpened());
}
void BaseGameEventPanel::SetVisible(bool shouldBeOpened) {
  if (shouldBeOpened)
    Open();
  else
    Close();
}

void BaseGameEventsEventInfoPanel::SetInfoEvent(const std::string& nameEvent, const std::string& descEvent) {
  m_Title->ShowPlain(nameEvent);
  m_Desc->ShowPlain(descEvent);
}
void BaseGameEventsEventInfoPanel::SetTime(int time) { m_Time->Show(EventManager::GetDescTime(time)); }

void GameEventsGameplayPanel::SetRemainingTime(int time) { m_TimeRemainingText->Show(EventManager::GetDescTime(time)); }
void GameEventsGameplayPanel::ResetPanel() {
  BaseGameEventPanel::ResetPanel();
  // Undoes a hidden reward, so that the next event starts with it visible.
  ShowReward(true);
}
void GameEventsGameplayPanel::ShowReward(bool shown) {
  // A transparent element would still catch clicks, so its raycasts are switched together with its
  // alpha.
  m_RewardContent->SetAlpha(shown ? 1 : 0);
  m_RewardContent->SetBlocksRaycasts(shown);
}

void GameEventsStatusPanel::Initiliaze(EventManager& eventManager) {
  // A delayed release from the former use would otherwise end the new one.
  m_CloseWithDelayCst.Cancel();
  BaseGameEventPanel::Initiliaze(eventManager);
  // Added after the base call, which empties m_WhileUsed.
  m_WhileUsed += engine::Ref(EntryPoint::Get<InteractionController>())
                     ->OnInteractionActiveEmpty.Add(this, &BaseGameEventPanel::UpdateVisble);
}
bool GameEventsStatusPanel::ShouldBeOpened() const {
  return BaseGameEventPanel::ShouldBeOpened() &&
         !engine::Ref(EntryPoint::Get<InteractionController>())->IsInteractionActive();
}
void GameEventsStatusPanel::ResetPanel() {
  BaseGameEventPanel::ResetPanel();
  SetTextStatus({});
  m_CloseWithDelayCst.Cancel();
}

// Until the delay is over the panel still counts as used, though GetStatusPanel may take it over.
// In that case the wait is cancelled and onEnd isn't called.
void GameEventsStatusPanel::ReleaseWithDelay(float delay, std::function<void()> onEnd) {
  ReleaseAfter(delay, std::move(onEnd), m_CloseWithDelayCst.Restart()).Detach();
}
engine::Task<void> GameEventsStatusPanel::ReleaseAfter(float delay, std::function<void()> onEnd,
                                                       engine::CancelToken token) {
  co_await engine::Delay(delay, engine::Clock::Real, token);
  // The panel is free before onEnd runs, so onEnd may ask for it again.
  Context->ReleaseStatusPanel(this);
  if (onEnd) onEnd();
}

void BaseCharacterEventPanel::Initiliaze(EventManager& eventManager) {
  BaseGameEventPanel::Initiliaze(eventManager);
  Drav::UI::BasePanel& phone = *eventManager.UiManager->GamePhone;
  for (auto* changed : {&phone.OnOpen, &phone.OnClose})
    m_WhileUsed += changed->Add(this, &BaseGameEventPanel::UpdateVisble);
}
bool BaseCharacterEventPanel::ShouldBeOpened() const {
  return BaseGameEventPanel::ShouldBeOpened() && !Context->UiManager->GamePhone->IsOpen();
}

void BaseCharacterEventPanel::SetInfoEvent(const std::string& title, const std::string& description,
                                           const std::string& hint, const std::string& buttonText,
                                           std::function<void()> onClick) {
  m_TextTitle->Show(title);
  m_TextDesc->Show(description);
  m_TextHint->Show(hint);
  m_Button->SetText(buttonText);
  // The handler goes into m_WhileUsed and so ends with this use. Otherwise the next event's click
  // would also run this event's action.
  m_WhileUsed += m_Button->OnClick.Add(this, std::move(onClick));
}
void BaseCharacterEventPanel::ResetPanel() {
  BaseGameEventPanel::ResetPanel();
  // Tells the holders of this use's token, such as the request in ShowAtNextStop, that the panel
  // is no longer wanted.
  m_Use.Cancel();
  // Keeps a portrait that loads late from appearing in the next use.
  m_IconLoad.Cancel();
}

// Loads the portrait also while a menu hides the panel, because the panel appears again afterwards.
engine::Task<void> BaseCharacterEventPanel::SetCharacterAsync(ChVariant variant) {
  SetCharacterName(variant);
  SetCharacterOffset(variant);
  return SetCharacterIcon(variant, m_IconLoad.Restart());
}
// A variant without an entry keeps the margin that the image has now. If a variant is listed
// twice, the last entry wins.
void BaseCharacterEventPanel::SetCharacterOffset(ChVariant variant) {
  for (const ChOffset& entry : m_Offsets)
    if (entry.Variant == variant) m_CharacterImage->Get<engine::ui::RectTransform>()->SetMargin(entry.Offset);
}
engine::Task<void> BaseCharacterEventPanel::SetCharacterIcon(ChVariant variant, engine::CancelToken token) {
  // Hides the former portrait during the load. The image stays hidden if the loaded picture is
  // empty.
  m_CharacterImage->Object().SetActive(false);
  engine::ui::Picture portrait = co_await ChVariantExtension::GetIconAsync(variant).With(token);
  m_CharacterImage->Show(portrait);
  m_CharacterImage->Object().SetActive(bool(portrait));
}

void GameEventsStartedInfoPanel::SetCharacterName(ChVariant variant) {
  m_TextCharacterTitle->ShowTerm("key_event_from_{0}", ChVariantExtension::GetLocalizedName(variant));
}

// Releases the panel without calling TakePart, so the player's answer stays as it was.
void GameEventsStartedInfoPanel::PutAway() { Context->ReleaseStartedInfoPanel(); }

void EndedPanelEntryItem::SetInfo(const EndedEntryData& data) {
  m_TextRank->Show(data.Rank);
  m_TextName->ShowPlain(data.Name);
  m_TextReward->Show(data.Value);
  Get<engine::ui::Plate>()->SetFill(data.IsLocalUser ? m_ColorSelected : m_ColorDefault);
}

void GameEventsEndedInfoPanel::Initiliaze(EventManager& eventManager) {
  BaseCharacterEventPanel::Initiliaze(eventManager);
  // The template is only the pattern for the rows and must not show up as a row itself.
  m_EntryTemplate->Object().SetActive(false);
  m_EntryInstances.Setup(*m_EntryTemplate, *m_ContentForEntries);
}
void GameEventsEndedInfoPanel::SetEntries(const std::vector<EndedEntryData>& entries) {
  m_EntryInstances.Rebuild(entries, [](EndedPanelEntryItem& row, const EndedEntryData& entry) { row.SetInfo(entry); });
  // The player's own result is shown a second time in a separate row, which is hidden if he isn't
  // among the entries.
  auto own = std::ranges::find_if(entries, &EndedEntryData::IsLocalUser);
  m_EntryLocalUser->Object().SetActive(own != entries.end());
  if (own != entries.end()) m_EntryLocalUser->SetInfo(*own);
}

}  // namespace Drav::Multiplayer::Client::GameEvents
