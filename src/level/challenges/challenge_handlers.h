#pragma once
// Each handler counts the player's progress in one challenge.
#include "level/challenges/vehicle_quests.h"

namespace Drav::Gameplay::Quests {

class FrendListHandler final : public BaseHandler {  // as many friends as the player has now
 public:
  using BaseHandler::BaseHandler;

 private:
  void OnActivate() override { InitializeAsync().Detach(); }
  engine::Task<void> InitializeAsync();
};
class GameCompletedHandler final : public BaseHandler {  // finished map quests
 public:
  using BaseHandler::BaseHandler;

 private:
  void OnActivate() override;
};
class VehicleRamHandler final : public BaseHandler {  // cars that the player drove into
 public:
  using BaseHandler::BaseHandler;

 private:
  void OnActivate() override;
};
class DragRaceStartedHandler final : public BaseHandler {
 public:
  using BaseHandler::BaseHandler;

 private:
  void OnActivate() override;
};

}  // namespace Drav::Gameplay::Quests
