#include "app/panels/app_panels.h"

#include "app/loader.h"
#include "app/services.h"
#include "app/session.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/extensions.h"
#include "foundation/game_events.h"
#include "foundation/ui/toast.h"
#include "platform/bridge/device.h"
#include "platform/statwell.h"

namespace Drav::UI {

using Data::GameData;
using engine::Translate;

DESCRIBE(ProgressBar) { FIELDS(m_Slider, m_Ease); }
DESCRIBE(RateUsPanel) {
  FIELDS(m_ButtonRate, m_ButtonClose, m_ButtonGetReward);
  METHOD(OnRate);
  METHOD(Reward);
}
DESCRIBE(SaveConflictPanel) {
  FIELDS(m_LocalButton, m_CloudButton, m_ConfirmButton, m_LocalDescription, m_CloudDescription, m_LocalHint,
         m_CloudHint);
  METHOD(SelectLocal);
  METHOD(SelectCloud);
  METHOD(Resolve);
}

// ---- Bar ----

void ProgressBar::SetValue(float value, float duration, bool force) {
  if (std::abs(value - m_LastTargetValue) <= 0.00001f) return;
  m_Steprun.Stop();
  m_LastTargetValue = value;
  if (force || !Object().Active() || duration <= 0)
    SetValueSlider(value);
  else
    m_Steprun = StartRoutine(Animate(value, duration));
}
engine::Routine ProgressBar::Animate(float value, float duration) {
  auto ease = EasingFunction::GetEasingFunction(m_Ease);
  for (float t = 0; t < 1;) {
    t += engine::loop.Time.UnscaledDelta / duration;
    if (t < 1) SetValueSlider(ease(m_Slider->Value(), value, t));
    co_await engine::NextFrame();
  }
  SetValueSlider(value);
}

// ---- Rating ----

void RateUsPanel::OnStart() {
  bool wasOpened = closeCancellationToken() != engine::CancelToken();
  if (!wasOpened) Close();  // it stands active in its scene only to ask, and now waits for the garage's turn for popups
}
engine::Task<void> RateUsPanel::AskWhetherPossible() {
  m_CanReview = co_await XAppReview::CanReview();
  m_CanReviewUpdated = true;
}
bool RateUsPanel::CanShowPopup() const { return XAppReview::IsInitialized() && m_CanReviewUpdated && m_CanReview; }

void RateUsPanel::OnRate() {
  SetViewedPopup();
  Rate().Detach();
}
engine::Task<void> RateUsPanel::Rate() {
  StatwellSender::SendEvent("rate_us");
  bool reviewed = co_await XAppReview::RequestReview();
  if (!reviewed) co_return;
  m_ButtonGetReward->SetActive(true);
  m_ButtonRate->SetActive(false);
  m_ButtonClose->SetActive(false);
}
void RateUsPanel::Reward() {
  StatwellSender::SendEvent("rate_us_claim_reward");
  services.ShowReward(10000, 100);
  Close();
}

// ---- Two saves ----

bool SaveConflictPanel::CanShowPopup() const { return GameData::ConflictData(); }

static std::string FormattingDescription(const std::vector<std::string>& vehicles, Data::ISaveProvider* save) {
  std::string money = "—", owned = "—/—";
  if (save && !vehicles.empty()) {
    money = IntExtensions::ToNumberString(save->GetInt("player_money", 0));
    auto isOwned = [save](const std::string& id) {
      return !id.empty() && save->GetBool("purchased_vehicle" + id, false);
    };
    owned = fmt::format("{}/{}", std::ranges::count_if(vehicles, isOwned), vehicles.size());
  }
  return Translate("key_in_game_currency_amount") + ": $" + money + "\n" + Translate("key_available_vehicles") + ": " +
         owned;
}

BasePanel& SaveConflictPanel::Open() {
  BasePanel::Open();
  std::vector<std::string> vehicles = services.VehicleIds();
  m_LocalDescription->Show(FormattingDescription(vehicles, GameData::SetupCurrent()));
  m_CloudDescription->Show(FormattingDescription(vehicles, GameData::SetupExpected()));
  m_IsCloud = m_IsSelected = false;
  ShowChoice();
  return *this;
}
void SaveConflictPanel::Select(bool cloud) {
  m_IsCloud = cloud;
  m_IsSelected = true;
  ShowChoice();
}
void SaveConflictPanel::ShowChoice() {
  bool local = m_IsSelected && !m_IsCloud, cloud = m_IsSelected && m_IsCloud;
  m_LocalButton->SetSelected(local);
  m_CloudButton->SetSelected(cloud);
  m_LocalHint->ShowTerm(local ? "key_selected" : "key_tap_to_select_local_data");
  m_CloudHint->ShowTerm(cloud ? "key_selected" : "key_tap_to_select_cloud_data");
  m_ConfirmButton->SetFace(m_IsSelected ? "main" : "other");
}
void SaveConflictPanel::Resolve() {
  if (!m_IsSelected) return Toast::Show(Translate("key_please_choose_which_data_to_use"), 2);
  if (m_IsCloud)
    GameData::ResolveConflictUseExpected();
  else
    GameData::ResolveConflictUseCurrent();
  Session::Instance().ReinitializeAfterConflictGameData();
  engine::content.LoadScene(Loader::GarageAddress);
}

}  // namespace Drav::UI
