#pragma once
// The places for things of events in a level. The server only knows their numbers. Content gives heights above the
// ground; the containers return positions in the world.
#include "engine/scene/content.h"

namespace Drav::Multiplayer::Common::GameEvents {

class EventPositionContainer : public engine::Asset {
  CLASS(EventPositionContainer, engine::Asset)
 public:
  std::vector<engine::Vec3> Positions;

  engine::Vec3 GetPositionByIndex(int index) const;  // the nearest valid index; zero for an empty list
  int GetRndIndex() const;
  int GetRndIndexOfPosition(int excludeIndex) const;  // -1 for an empty list; a single position is never excluded
  engine::Vec3 GetRndPosition(int excludeIndex = -1) const;  // zero if no place is left
};

class EventPoseContainer : public engine::Asset {
  CLASS(EventPoseContainer, engine::Asset)
 public:
  struct Item {
    CLASS(Item, void)
    engine::Vec3 Position;
    float Heading = 0;  // degrees
  };
  std::vector<Item> Positions;

  std::optional<engine::Pose> FindPose(int index) const;
};

}  // namespace Drav::Multiplayer::Common::GameEvents
