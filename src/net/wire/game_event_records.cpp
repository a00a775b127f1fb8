/*
 * Builds the setup of a room's events from remote configuration, and supplies the lookups, debug
 * texts and random picks that go with the event records. One table of kinds feeds both the default
 * setup and the mapping between short ids and long names. Build walks the defaults, asks the
 * source for each value under a key made from the long name, and passes the default along as the
 * answer for unknown keys. If that fails with a standard exception, the plain defaults are
 * returned.
 */
#include "net/wire/game_event_records.h"

#include <cmath>

#include "engine/core/random.h"
#include "net/wire/network_logger.h"
#include "net/wire/property_container.h"

namespace Drav::Multiplayer::Common::GameEvents {
namespace {

struct KindName {
  std::string_view Id, LongName;
};
// The order here is the order of the default events. A kind missing from this table would map to
// an empty name, and its keys would come out as "ge__active".
constexpr KindName s_KindNames[] = {
    {Const::UNQUIE_ID_EVENT_TARGET_SMASH, Const::RC_KEY_GE_H_EVENT_ID_TARGET_SMASH},
    {Const::UNQUIE_ID_EVENT_DRIFT, Const::RC_KEY_GE_H_EVENT_ID_DRIFT},
    {Const::UNQUIE_ID_EVENT_MEGA_CRASH, Const::RC_KEY_GE_H_EVENT_ID_MEGA_CRASH},
    {Const::UNQUIE_ID_EVENT_COURIER, Const::RC_KEY_GE_H_EVENT_ID_COURIER},
    {Const::UNQUIE_ID_EVENT_DELIVERY, Const::RC_KEY_GE_H_EVENT_ID_DELIVERY},
};

}  // namespace

const EventSystemSetup& Const::DEFAULT_SETUP() {
  // Made once, on the first call, and kept until the program ends, so callers may hold the
  // reference.
  static const EventSystemSetup setup = [] {
    // Filled by position: rewards for first, second, third and other places, then the cooldown in
    // seconds and the least number of players. Reordering the fields of EventSystemSetup would
    // shift these numbers without an error. The payload stays empty.
    EventSystemSetup made{true, 25000, 15000, 10000, 2500, 895, 1, {}, {}};
    for (const KindName& kind : s_KindNames) made.Events.push_back({std::string(kind.Id), true, 5, 300, 1});
    return made;
  }();
  return setup;
}

std::string_view Const::MapIDToCustom(std::string_view id) {
  for (const KindName& kind : s_KindNames)
    if (kind.Id == id) return kind.LongName;
  return {};
}
std::string_view Const::MapCustomToID(std::string_view longName) {
  for (const KindName& kind : s_KindNames)
    if (kind.LongName == longName) return kind.Id;
  return {};
}

const EventSetup* EventSystemSetup::TryGetEventById(std::string_view unqueEventId) const {
  // The pointer leads into Events, so it is good only while that vector lives and is not changed.
  for (const EventSetup& event : Events)
    if (event.UnqueEventId == unqueEventId) return &event;
  return nullptr;
}

bool EventSystemSetup::IsValid() const {
  // RewardForOtherPlaces may be 0, and IsEnabled is not looked at: a setup that is switched off
  // can still be valid.
  return RewardForFirstPlace > 0 && RewardForSecondPlace > 0 && RewardForThirdPlace > 0 && MinPlayers > 0 &&
         DurationCooldownBetweenEvents > 0 && !Events.empty();
}

bool EventMember::EqualsByUserId(std::string_view otherId) const {
  // A blank id matches nobody, not even a member whose own id is blank.
  return !Hashtables::Extensions::IsBlank(otherId) && UserId == otherId;
}
std::string EventMember::ToDebugString() const {
  return fmt::format("UserId: {} | Name: {} | Score: {}", UserId, UserName, ScoreValue);
}

std::string EventProp::ToDebugString() const {
  return fmt::format("PROP Id: {}{}", UniquePropId, OwnerUserId.empty() ? "" : ", Owner: " + OwnerUserId);
}
std::string EventProp::ToDebugStringFull() const {
  std::string text = fmt::format("PROP Id: {}, Owner: {},\nProperties ({}) Key|Value:\n", UniquePropId,
                                 OwnerUserId.empty() ? "null" : OwnerUserId, PropData.Count());
  const char* before = "   ";
  for (const auto& [flag, value] : PropData) {
    text += fmt::format("{}{}: {}", before, engine::EnumText(EventPropFlags(flag)), value.ToString());
    before = ",\n   ";
  }
  return text;
}

std::vector<EventSetup> EventConfigBuilder::BuildEvents(const Source& source,
                                                        const std::vector<EventSetup>& defaultEvents) {
  std::vector<EventSetup> events;
  for (const EventSetup& kind : defaultEvents) {
    // The type of the default picks the bool or the int overload of Get. For "mcr" the pattern
    // "ge_{0}_active" becomes "ge_mega_crash_active".
    auto read = [&](std::string_view pattern, auto defaultValue) {
      return source.Get(fmt::format(fmt::runtime(pattern), Const::MapIDToCustom(kind.UnqueEventId)), defaultValue);
    };
    events.push_back({kind.UnqueEventId, read(Const::RC_KEY_GE_T_EVENT_ACTIVE, kind.IsEnabled),
                      read(Const::RC_KEY_GE_T_EVENT_DURATION_PREPARATION, kind.DurationPreparation),
                      read(Const::RC_KEY_GE_T_EVENT_DURATION_GAMEPLAY, kind.DurationGameplay),
                      read(Const::RC_KEY_GE_T_EVENT_MIN_PLAYERS_FOR_LAUNCH, kind.MinPlayersForLaunch)});
  }
  return events;
}

Nox::Serialization::Dictionary<std::string> EventConfigBuilder::GetPlayload(const Source& source) {
  constexpr std::string_view key = Const::RC_KEY_GE_EVENT_COURIER_POINTS_PER_DELIVERY;
  Nox::Serialization::Dictionary<std::string> payload;
  // Stored as int32_t, so readers must ask GetValuePayload for that type; with another they get
  // their own default.
  payload[key] = int32_t(source.Get(key, Const::RC_DEFAULT_GE_EVENT_COURIER_POINTS_PER_DELIVERING));
  return payload;
}

EventSystemSetup EventConfigBuilder::Build(const Source& source) {
  const EventSystemSetup& defaults = Const::DEFAULT_SETUP();
  // All or nothing: one failing read discards the values already read, so remote and default
  // values are not mixed by a failure.
  try {
    return {source.Get(Const::RC_KEY_GE_ACTIVE, defaults.IsEnabled),
            source.Get(Const::RC_KEY_GE_REWARD_FIRST_PLACE, defaults.RewardForFirstPlace),
            source.Get(Const::RC_KEY_GE_REWARD_SECOND_PLACE, defaults.RewardForSecondPlace),
            source.Get(Const::RC_KEY_GE_REWARD_THIRD_PLACE, defaults.RewardForThirdPlace),
            source.Get(Const::RC_KEY_GE_REWARD_OTHER_PLACES, defaults.RewardForOtherPlaces),
            source.Get(Const::RC_KEY_GE_COOLDOWN_BETWEEN_EVENTS, defaults.DurationCooldownBetweenEvents),
            source.Get(Const::RC_KEY_GE_MIN_PLAYERS, defaults.MinPlayers),
            BuildEvents(source, defaults.Events),
            GetPlayload(source)};
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[EventConfigBuilder] Failed, Exception: {}", error.what());
    return defaults;
  }
}

int EventsUtility::GetRndIndexOfPosition(int positionCount, int excludeIndex) {
  if (positionCount <= 0) return -1;
  // An index outside the range, such as -1, excludes nothing.
  if (excludeIndex < 0 || excludeIndex >= positionCount) return engine::random.Range(0, positionCount);
  if (positionCount == 1) return -1;
  // Draws from one position fewer and shifts the results from excludeIndex upwards by one, which
  // keeps the odds even without redrawing. With 5 positions and 2 excluded, a draw of 0 to 3 gives
  // 0, 1, 3 or 4.
  int index = engine::random.Range(0, positionCount - 1);
  return index < excludeIndex ? index : index + 1;
}

std::vector<int32_t> EventsUtility::GetRndPositions(int positionCount, float percentage) {
  // Written as a negated comparison so that NaN also ends here.
  if (positionCount <= 0 || !(percentage > 0)) return {};
  std::vector<int32_t> all = GetPositions(positionCount, {});
  engine::random.Shuffle(all);
  // The share is a fraction, 0.5 for half. Capping it at 1 keeps resize from growing the list and
  // padding it with zeros. A small share may round to none: 3 * 0.1 gives 0.
  all.resize(size_t(std::nearbyint(std::min(percentage, 1.0f) * float(positionCount))));  // halves to the even number
  return all;
}

std::vector<int32_t> EventsUtility::GetPositions(int positionCount, std::span<const int32_t> excludedIndices) {
  std::vector<int32_t> left;
  // Ascending order. Excluded indices that repeat or lie out of range have no effect.
  for (int32_t i = 0; i < positionCount; ++i)
    if (std::ranges::find(excludedIndices, i) == excludedIndices.end()) left.push_back(i);
  return left;
}

}  // namespace Drav::Multiplayer::Common::GameEvents
