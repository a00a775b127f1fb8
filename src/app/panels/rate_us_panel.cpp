#include "app/panels/rate_us_panel.h"

#include "app/services.h"
#include "foundation/game_events.h"
#include "platform/bridge/app_review.h"
#include "platform/statwell.h"
#include "records/prices.h"

namespace Drav::UI {

DESCRIBE(RateUsPanel) {
  FIELDS(m_ButtonRate, m_ButtonClose, m_ButtonGetReward);
  METHOD(OnRate);
  METHOD(Reward);
}

void RateUsPanel::OnStart() {
  bool wasOpened = closeCancellationToken() != engine::CancelToken();
  if (!wasOpened) Close();  // it was active only to ask the store; the garage opens it when a popup may come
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
  services.ShowReward(GameConstants::SAVE_KEY_MONEY_AD, GameConstants::SAVE_KEY_CRYSTALS_AD);
  Close();
}

}  // namespace Drav::UI
