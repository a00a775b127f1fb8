/*
 * Draws the state of the current mission on a card and passes the player's claim back to the
 * missions manager. MissionPanel listens for changes of mission and language and then fills the
 * card anew through Refresh, while the moving progress is fetched in each frame. Two flags
 * remember whether the card is covered and whether it should return afterwards. MiniMissionPanel
 * holds the widgets and switches them between three looks.
 */
#include "level/missions/mission_panels.h"

#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "level/ui/gameplay_ui_events.h"

namespace Drav::Gameplay::Missions::Ui {

using UI::GameplayUiEvents;

DESCRIBE(MiniMissionPanel) {
  FIELDS(m_DescriptionNormal, m_DescriptionCompleted, m_TextDescription, m_TextDescriptionCompleted, m_TextProgress,
         m_TextReward, m_SliderProgressBar, m_ButtonClaim);
  // Show tests these two for null, so a card can do without them.
  FIELD(m_ImageAd).Optional();
  FIELD(m_Frame).Optional();
  METHOD(Claim);
}
DESCRIBE(MissionPanel) { FIELD(MiniPanel); }

// Sets every part on each call, so nothing of the former look stays behind. DayDone is neither
// simple nor claim: it has the completed text, but no progress and no button.
void MiniMissionPanel::Show(Look look) {
  bool simple = look == Look::Simple, claim = look == Look::Completed;
  m_TextDescriptionCompleted->Object().SetActive(!simple);
  m_TextDescription->SetColor(claim ? m_DescriptionCompleted : m_DescriptionNormal);
  m_TextProgress->Object().SetActive(simple);
  m_SliderProgressBar->Object().SetActive(simple);
  m_ButtonClaim->Object().SetActive(claim);
  if (m_ImageAd) m_ImageAd->SetActive(claim);
  if (m_Frame) m_Frame->SetActive(claim);
}
void MiniMissionPanel::SetSimpleView() { Show(Look::Simple); }
void MiniMissionPanel::SetDailyCompletedView() { Show(Look::DayDone); }
void MiniMissionPanel::SetCompletedViewWithButton(const std::string& descriprion, std::function<void()> onClick) {
  m_OnClickClaim = std::move(onClick);
  SetTextDescriptionCompleted(descriprion);
  Show(Look::Completed);
}
void MiniMissionPanel::Claim() {
  // The callback is taken out before it runs, so a second tap finds nothing, and a new one set
  // during the call isn't lost.
  if (auto claim = std::exchange(m_OnClickClaim, nullptr)) claim();
}

void MissionPanel::OnStart() {
  m_Missions = EntryPoint::Get<MissionsManager>();
  for (auto* hidden : {&GameplayUiEvents::OnPauseEvent, &GameplayUiEvents::OnMainPanelClose})
    hidden->Add(this, &MissionPanel::Hide);
  for (auto* shown : {&GameplayUiEvents::OnUnpauseEvent, &GameplayUiEvents::OnMainPanelOpen})
    shown->Add(this, &MissionPanel::Restore);
  m_Missions->OnMissionChanged.Add(this, &MissionPanel::Refresh);
  engine::localization.OnLanguageChanged.Add(this, &MissionPanel::Refresh);
  m_Missions->OnRewarded.Add(this, [](int reward) {
    Toast::Show(engine::Translate("mission_done"), TextLocalizePresets::GetEarnedCurrencyText(reward, "Soft"), 3.f);
  });
  // A mission may already be running by now, and its change event would have gone unheard.
  Refresh();
}

void MissionPanel::Hide() {
  m_IsCovered = true;
  // Read before closing. The |= matters when a second cover comes while the card is already
  // closed: a plain assignment would forget that it was open.
  m_IsMiniPanelOpenPause |= MiniPanel->IsOpen();
  MiniPanel->Close();
}
void MissionPanel::Restore() {
  m_IsCovered = false;
  if (std::exchange(m_IsMiniPanelOpenPause, false)) MiniPanel->Open();
}
// While the road is covered just the wish is noted for Restore, so a new mission doesn't open the
// card during a pause.
void MissionPanel::SetShown(bool shown) {
  if (m_IsCovered)
    m_IsMiniPanelOpenPause = shown;
  else if (shown)
    MiniPanel->Open();
  else
    MiniPanel->Close();
}

void MissionPanel::Refresh() {
  BaseHandler* mission = m_Missions->CurrentHandler();
  // Without a mission the card shows just when the day's targets are reached.
  SetShown(mission || m_Missions->IsDailyTargetsReached);
  if (!mission) {
    MiniPanel->SetTextDescription(engine::Translate("mission_day_done"));
    MiniPanel->SetTextDescriptionCompleted("");
    return MiniPanel->SetDailyCompletedView();
  }
  MiniPanel->SetTextDescription(mission->Description());
  MiniPanel->SetTextReward(mission->Target()->Reward);
  if (mission->State != State::Completed) return MiniPanel->SetSimpleView();
  MiniPanel->SetCompletedViewWithButton(engine::Translate("key_tap_to_collect"),
                                        [this] { m_Missions->HandelerTargetReached(); });
}

void MissionPanel::OnUpdate() {
  BaseHandler* mission = m_Missions->CurrentHandler();
  if (!mission || mission->State != State::InProgress || !MiniPanel->IsOpen()) return;
  MiniPanel->SetTextProgress(mission->ProgressText());
  MiniPanel->SetProgressBarValue01(mission->Progress());
}

}  // namespace Drav::Gameplay::Missions::Ui
