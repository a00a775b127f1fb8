#pragma once
// Shows an advert every few minutes to a player in the garage, but only when he isn't busy. The time also runs between
// visits.
#include <optional>

#include "engine/scene/scene.h"

namespace Drav::UI {

class GarageAdManager : public engine::Component {
  CLASS(GarageAdManager, engine::Component)
 public:
  static constexpr float AD_INTERVAL_SECONDS = 300;

 protected:
  void OnEnable() override { StartRoutine(CountDown()); }

 private:
  engine::Routine CountDown();
  static bool IsPlayerBusy();
  static inline std::optional<double> s_Since;  // real seconds: the first visit of this run, or the last advert
};

}  // namespace Drav::UI
