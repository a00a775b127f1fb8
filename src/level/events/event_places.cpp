/*
 * Looks up event places by number and picks numbers at random. World positions go through
 * OnGround, which adds the town's height to the stored one.
 */
#include "level/events/event_places.h"

#include "engine/core/random.h"
#include "net/wire/game_event_records.h"
#include "recipes/town.h"

namespace Drav::Multiplayer::Common::GameEvents {

using engine::Vec3;

DESCRIBE(EventPositionContainer) { FIELDS(Positions); }
DESCRIBE_AS(EventPoseContainer::Item, "EventPose") { FIELDS(Position, Heading); }
DESCRIBE(EventPoseContainer) { FIELDS(Positions); }

// Without a town the stored height stays as it is.
static Vec3 OnGround(Vec3 place) {
  if (auto* town = engine::world.FindFirst<engine::Town>()) place.y += town->Height(place);
  return place;
}

Vec3 EventPositionContainer::GetPositionByIndex(int index) const {
  // The check for an empty list comes first, because std::clamp would otherwise get an upper bound
  // of -1. With three positions, index 7 becomes 2 and -4 becomes 0.
  return Positions.empty() ? Vec3{} : OnGround(Positions[size_t(std::clamp(index, 0, int(Positions.size()) - 1))]);
}
int EventPositionContainer::GetRndIndex() const { return engine::random.Range(0, int(Positions.size())); }
int EventPositionContainer::GetRndIndexOfPosition(int excludeIndex) const {
  return Positions.size() == 1 ? 0 : EventsUtility::GetRndIndexOfPosition(int(Positions.size()), excludeIndex);
}
Vec3 EventPositionContainer::GetRndPosition(int excludeIndex) const {
  int index = EventsUtility::GetRndIndexOfPosition(int(Positions.size()), excludeIndex);
  return index < 0 ? Vec3{} : GetPositionByIndex(index);
}

std::optional<engine::Pose> EventPoseContainer::FindPose(int index) const {
  // Unlike GetPositionByIndex, a wrong index gives no pose instead of the nearest one.
  if (index < 0 || size_t(index) >= Positions.size()) return {};
  const Item& item = Positions[size_t(index)];
  return engine::Pose{OnGround(item.Position), engine::Quat::Euler(0, item.Heading, 0)};
}

}  // namespace Drav::Multiplayer::Common::GameEvents
