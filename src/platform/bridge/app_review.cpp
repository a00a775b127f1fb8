/*
 * Asks the store for a review flow ahead of time, launches it on request, then asks for the next
 * one.
 */
#include "platform/bridge/app_review.h"

#include "platform/bridge/sdk.h"

namespace Spanlet::Modules {

engine::Task<void> GooglePlayAppReviewProvider::GetReviewInfo() {
  if (co_await Sdk::services.Review->RequestFlow()) _playReviewInfo = true;
}
engine::Task<bool> GooglePlayAppReviewProvider::RequestReview() {
  bool launched = co_await Sdk::services.Review->LaunchFlow();
  // Cleared before the new request, so CanReview answers no until that succeeds, and goes on doing
  // so if it fails.
  _playReviewInfo = false;
  co_await GetReviewInfo();
  co_return launched;
}
engine::Task<void> XAppReview::Init() {
  _reviewProvider = std::make_unique<GooglePlayAppReviewProvider>();
  co_await _reviewProvider->Init();
  s_IsInitialized = true;
}
engine::Task<bool> XAppReview::RequestReview() {
  if (!_reviewProvider) co_return false;
  co_return co_await _reviewProvider->RequestReview();
}

}  // namespace Spanlet::Modules
