/*
 * Puts the store's review flow behind an interface and gives the game one static entry point,
 * which owns the provider. Before Init has created that provider, CanReview and RequestReview both
 * answer false.
 */
#pragma once
// The bridge's module for reviews in the store.
#include "engine/loop/task.h"

namespace Spanlet::Modules {

class IAppReviewProvider {
 public:
  virtual ~IAppReviewProvider() = default;
  virtual engine::Task<void> Init() = 0;
  virtual bool CanReview() = 0;
  virtual engine::Task<bool> RequestReview() = 0;
};
class GooglePlayAppReviewProvider final : public IAppReviewProvider {
 public:
  engine::Task<void> Init() override { return GetReviewInfo(); }
  bool CanReview() override { return _playReviewInfo; }
  engine::Task<bool> RequestReview() override;

 private:
  engine::Task<void> GetReviewInfo();
  // True from a successful request until the next launch returns; a failed request leaves it as it
  // was.
  bool _playReviewInfo = false;
};
class XAppReview {
 public:
  static engine::Task<void> Init();
  static bool IsInitialized() { return s_IsInitialized; }
  static engine::Task<bool> CanReview() { co_return _reviewProvider && _reviewProvider->CanReview(); }
  static engine::Task<bool> RequestReview();

 private:
  static inline std::unique_ptr<IAppReviewProvider> _reviewProvider;
  static inline bool s_IsInitialized = false;
};

}  // namespace Spanlet::Modules

namespace Drav {

using Spanlet::Modules::XAppReview;

}  // namespace Drav
