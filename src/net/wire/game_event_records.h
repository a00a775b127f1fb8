#pragma once
// The records of a room's timed events, for client and server: their setup, members and props, and the flags that name
// their values on the wire.
#include <algorithm>

#include "engine/core/in_content.h"
#include "engine/types/type.h"
#include "net/wire/binary_converter.h"
#include "net/wire/network_validator.h"

namespace Drav::Multiplayer::Common::GameEvents {

using ValueMap = Nox::Serialization::Dictionary<uint8_t>;

// The comment behind each flag gives the type of its value.
enum class EventDataFlags : uint8_t {
  UniqueEventId,       // text
  NextUniqueEventId,   // text, may be null
  ClientState,         // State
  WaitRemainingTime,   // int32 seconds, until the next event
  StartRemainingTime,  // int32 seconds, of the countdown
  EndRemainingTime,    // int32 seconds, of play
  EventMembers,        // array of EventMember, best first
  CustomEventData      // ValueMap by EventCustomDataFlags
};
enum class EventCustomDataFlags : uint8_t {
  Props,              // array of EventProp
  SpawnPointIndex,    // int32
  TargetPointIndex,   // int32
  TargetPointIndeces  // array of int32
};
enum class EventClientDataFlags : uint8_t {
  AddScore,     // int32, ignored below 1
  SetScore,     // int32, ignored below 1
  DestroyProp,  // int32 id
  LastPosition  // Vec3
};
enum class EventClientCmdFlags : uint8_t {
  SetPropOwner,    // text: who takes the cargo
  UnsetPropOwner,  // text: who drops it
  DeliveredProp,   // int32 id
  CollectedProp    // int32 id
};
enum class EventPropFlags : uint8_t {
  Pose,         // never set
  Position,     // Vec3
  Reward,       // int32
  Collected,    // bool
  Delivered,    // bool
  IsDestroyed,  // bool
  State         // EventDeliveryCargoState
};
ENUM(EventPropFlags, Pose, Position, Reward, Collected, Delivered, IsDestroyed, State)
enum class EventDeliveryCargoState : uint8_t { None, Spawned, Delivering, Delivered };
enum class EventRewardType : uint8_t { None, Soft };

// The value that stands under a flag, if there is one and it has this type.
template <class T, class Flag> const T* FindFlag(const ValueMap& values, Flag flag) {
  const auto* value = values.Find(uint8_t(flag));
  return value ? value->template If<T>() : nullptr;
}

struct EventSetup {  // of one kind of event; times in seconds
  std::string UnqueEventId;
  bool IsEnabled = false;
  int32_t DurationPreparation = 0, DurationGameplay = 0;
  int32_t MinPlayersForLaunch = 0;
};

struct EventSystemSetup {  // of one room
  bool IsEnabled = false;
  int32_t RewardForFirstPlace = 0, RewardForSecondPlace = 0, RewardForThirdPlace = 0, RewardForOtherPlaces = 0;
  int32_t DurationCooldownBetweenEvents = 0;  // seconds
  int32_t MinPlayers = 0;
  std::vector<EventSetup> Events;
  Nox::Serialization::Dictionary<std::string> Playload;

  const EventSetup* TryGetEventById(std::string_view unqueEventId) const;
  bool IsValid() const;
  template <class T> T GetValuePayload(std::string_view key, const T& defaultValue) const {
    const auto* value = Playload.Find(key);  // made by a player's program: it may hold anything
    const T* held = value ? value->template If<T>() : nullptr;
    return held ? NetworkValidator::Sanitize(*held) : defaultValue;
  }
};

struct EventMember {
  std::string UserId, UserName;
  int32_t ScoreValue = 0, RewardValue = 0;
  EventRewardType RewardType = EventRewardType::None;

  bool EqualsByUserId(std::string_view otherId) const;
  std::string ToDebugString() const;
};

struct EventProp {  // a target, a package or the cargo
  int32_t UniquePropId = -1;
  std::string OwnerUserId;  // empty: nobody
  ValueMap PropData;        // by EventPropFlags

  bool HasFlag(EventPropFlags flag) const { return PropData.Contains(uint8_t(flag)); }
  template <class T> bool HasFlag(EventPropFlags flag) const { return FindFlag<T>(PropData, flag); }
  template <class T> T GetFlagValue(EventPropFlags flag, const T& defaultValue = {}) const {
    const auto* value = PropData.Find(uint8_t(flag));
    return value ? value->template As<T>() : defaultValue;
  }
  std::string ToDebugString() const;
  std::string ToDebugStringFull() const;
};

struct StringKeyValue {
  std::string Key, Value;
};

struct IEvent {
  virtual ~IEvent() = default;
  virtual std::string_view UniqueEventId() const = 0;
};

struct Const {
  static constexpr int INVALID_VALUE = -1;
  static const EventSystemSetup& DEFAULT_SETUP();
  static constexpr std::string_view UNQUIE_ID_EVENT_TARGET_SMASH = "tch", UNQUIE_ID_EVENT_DRIFT = "drf",
                                    UNQUIE_ID_EVENT_MEGA_CRASH = "mcr", UNQUIE_ID_EVENT_COURIER = "cur",
                                    UNQUIE_ID_EVENT_DELIVERY = "del";
  static constexpr int DURATION_SHOW_UI_END_PANEL = 60, DURATION_SHOW_UI_STATUS_PANEL = 3;  // seconds
  static constexpr engine::Color TOAST_TEXT_REWAR_COLOR{0.2f, 0.7f, 0.2f, 1},
      DEFAULT_NAVIGATION_LINE_COLOR{0.07f, 0.55f, 1, 1}, DEFAULT_TRIGGER_TARGET_COLOR{1, 0.43f, 0.03f, 1},
      DEFAULT_TRIGGER_PICKUP_COLOR{0.07f, 0.55f, 1, 1}, MINIMAP_ICON_COLOR_DEFAULT{0.07f, 0.55f, 1, 1},
      MINIMAP_ICON_COLOR_PLAYER_COURIER{1, 0.27f, 0.31f, 1}, MINIMAP_ICON_COLOR_CARGO{1, 0.27f, 0.31f, 1};
  // Addresses of the events' content.
  static constexpr std::string_view RESOURCE_NAME_CANVAS_STATUS = "game_events/status"_inContent,
                                    RESOURCE_NAME_CANVAS_STARTED_INFO = "game_events/announcement"_inContent,
                                    RESOURCE_NAME_CANVAS_ENDED_INFO = "game_events/results"_inContent,
                                    RESOURCE_NAME_CANVAS_START_MOBILE = "game_events/next_touch"_inContent,
                                    RESOURCE_NAME_CANVAS_GAMEPLAY_MOBILE = "game_events/score_touch"_inContent,
                                    RESOURCE_NAME_CANVAS_START_PC = "game_events/next"_inContent,
                                    RESOURCE_NAME_CANVAS_GAMEPLAY_PC = "game_events/score"_inContent,
                                    RESOURCE_NAME_TARGET_SMASH_EVENT_POSES = "game_events/smash_poses"_inContent,
                                    RESOURCE_NAME_TARGET_SMASH_EVENT_OBSTACLE = "game_events/smash_obstacle"_inContent,
                                    RESOURCE_NAME_EVENT_TRIGGER = "game_events/trigger"_inContent,
                                    RESOURCE_NAME_COURIER_EVENT_POSITION = "game_events/courier_places"_inContent,
                                    RESOURCE_NAME_DELIVERY_EVENT_POSITION = "game_events/cargo_places"_inContent,
                                    RESOURCE_NAME_MINIMAP_ICON_CARGO = "icons/cargo"_inContent,
                                    RESOURCE_NAME_MINIMAP_ICON_BOX = "icons/box"_inContent;
  static constexpr float UPDATE_BY_TIMER_DRIFT_EVENT = 0.5f;               // seconds between reports of the drift score
  static constexpr int32_t EVENT_DELIVERY_POINT_PER_DELIVERY = INT32_MAX;  // shown as "delivered"; never awarded
  static constexpr int32_t EVENT_DELIVERY_POINT_PER_DELIVERING = 1;        // a second with the cargo

  // Remote configuration. In the keys of single kinds {0} stands for the kind's long name.
  static constexpr std::string_view RC_KEY_GE_ACTIVE = "ge_active",
                                    RC_KEY_GE_REWARD_FIRST_PLACE = "ge_reward_first_place",
                                    RC_KEY_GE_REWARD_SECOND_PLACE = "ge_reward_second_place",
                                    RC_KEY_GE_REWARD_THIRD_PLACE = "ge_reward_third_place",
                                    RC_KEY_GE_REWARD_OTHER_PLACES = "ge_reward_other_places",
                                    RC_KEY_GE_COOLDOWN_BETWEEN_EVENTS = "ge_cooldown_between_events",
                                    RC_KEY_GE_MIN_PLAYERS = "ge_min_players",
                                    RC_KEY_GE_T_EVENT_ACTIVE = "ge_{0}_active",
                                    RC_KEY_GE_T_EVENT_DURATION_PREPARATION = "ge_{0}_duration_preparation",
                                    RC_KEY_GE_T_EVENT_DURATION_GAMEPLAY = "ge_{0}_duration_gameplay",
                                    RC_KEY_GE_T_EVENT_MIN_PLAYERS_FOR_LAUNCH = "ge_{0}_min_players";
  static constexpr std::string_view RC_KEY_GE_H_EVENT_ID_TARGET_SMASH = "big_smash",
                                    RC_KEY_GE_H_EVENT_ID_DRIFT = "drift_master",
                                    RC_KEY_GE_H_EVENT_ID_MEGA_CRASH = "mega_crash",
                                    RC_KEY_GE_H_EVENT_ID_COURIER = "wild_courier",
                                    RC_KEY_GE_H_EVENT_ID_DELIVERY = "fierce_delivery";
  static constexpr std::string_view RC_KEY_GE_EVENT_COURIER_POINTS_PER_DELIVERY = "ge_wild_courier_points_per_delivery",
                                    RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_FIRST_LEVEL =
                                        "ge_big_smash_points_per_first_level",
                                    RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_SECOND_LEVEL =
                                        "ge_big_smash_points_per_second_level",
                                    RC_KEY_GE_EVENT_TARGET_SMASH_POINTS_PER_THIRD_LEVEL =
                                        "ge_big_smash_points_per_third_level",
                                    RC_KEY_GE_EVENT_MEGA_CRASH_POINTS_PER_COLLISION = "ge_mega_crash_points_per_crash";
  static constexpr int RC_DEFAULT_GE_EVENT_COURIER_POINTS_PER_DELIVERING = 5000,
                       RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_FIRST_LEVEL = 1550,
                       RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_SECOND_LEVEL = 3250,
                       RC_DEFAULT_GE_EVENT_TARGET_SMASH_POINTS_PER_THIRD_LEVEL = 5500,
                       RC_DEFAULT_GE_EVENT_MEGA_CRASH_POINTS_PER_COLLISION = 1250;

  // "" for an unknown one.
  static std::string_view MapIDToCustom(std::string_view id);
  static std::string_view MapCustomToID(std::string_view longName);
};

class EventConfigBuilder {
 public:
  // The remote configuration, or another source of these values. Returns the default for unknown keys.
  struct Source {
    virtual ~Source() = default;
    virtual bool Get(std::string_view key, bool defaultValue) const = 0;
    virtual int Get(std::string_view key, int defaultValue) const = 0;
  };
  static EventSystemSetup Build(const Source& source);

 private:
  static std::vector<EventSetup> BuildEvents(const Source& source, const std::vector<EventSetup>& defaultEvents);
  static Nox::Serialization::Dictionary<std::string> GetPlayload(const Source& source);
};

// Random picks among numbered positions.
class EventsUtility {
 public:
  static int GetRndIndexOfPosition(int positionCount, int excludeIndex);             // -1 when none is left
  static std::vector<int32_t> GetRndPositions(int positionCount, float percentage);  // distinct, in the order drawn
  static std::vector<int32_t> GetPositions(int positionCount, std::span<const int32_t> excludedIndices);  // the others
};

namespace Converters {

using Nox::Serialization::RecordConverter;
struct EventSetupConvector : RecordConverter<EventSetup, EventSetupConvector> {
  static void Fields(auto& stream, auto& setup) {
    stream(setup.UnqueEventId, setup.IsEnabled, setup.DurationPreparation, setup.DurationGameplay,
           setup.MinPlayersForLaunch);
  }
};
struct EventSystemSetupConvector : RecordConverter<EventSystemSetup, EventSystemSetupConvector> {
  static void Fields(auto& stream, auto& setup) {
    stream(setup.IsEnabled, setup.RewardForFirstPlace, setup.RewardForSecondPlace, setup.RewardForThirdPlace,
           setup.RewardForOtherPlaces, setup.DurationCooldownBetweenEvents, setup.MinPlayers, setup.Events,
           setup.Playload);
  }
};
struct EventMemberConvector : RecordConverter<EventMember, EventMemberConvector> {
  static void Fields(auto& stream, auto& member) {
    stream(member.UserId, member.UserName, member.ScoreValue, member.RewardValue, member.RewardType);
  }
};
struct BaseEventPropConverter : RecordConverter<EventProp, BaseEventPropConverter> {
  static void Fields(auto& stream, auto& prop) { stream(prop.UniquePropId, prop.OwnerUserId, prop.PropData); }
};

}  // namespace Converters
}  // namespace Drav::Multiplayer::Common::GameEvents

namespace Drav::Multiplayer::Client::GameEvents {

enum class State : uint8_t { none, waiting, Start, Gameplay, End };  // what a client shows of a room's events

}  // namespace Drav::Multiplayer::Client::GameEvents
