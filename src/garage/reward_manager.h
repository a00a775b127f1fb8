#pragma once
// The player's progress in the two offers that pay once: joining the game's channel, and putting the game on the home
// screen. Their panels show the steps and pay; this class only saves the state.
#include "app/entry_point.h"

namespace Drav::Garage {

class RewardManager : public engine::Component, public IInitializable {
  CLASS(RewardManager, engine::Component)
 public:
  bool IsSubscribedTg = false, IsRewardTgClaimed = false, IsSubscribedShort = false, IsRewardShortClaimed = false;

  void Initialize() override;  // before the garage's interface, whose header shows what is still offered
  bool IsInitialized() const override { return true; }
  void SetSubscribedTg();
  void SetRewardTgClaimed();
  void SetSubscribedShort();
  void SetRewardShortClaimed();
};

}  // namespace Drav::Garage
