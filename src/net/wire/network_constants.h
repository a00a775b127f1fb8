/*
 * Gathers compile-time texts and numbers in one struct, so that both ends of a connection use the
 * same spelling and the same limits. A property key travels as text beside its value whenever a
 * property container is written, so a short key saves bytes in each such packet. Changing the text
 * of a key breaks the match with a program built from the old text: the value still arrives, but a
 * lookup under the new key doesn't find it. The alias at the end offers the same struct under a
 * second name.
 */
#pragma once
// Names and limits that client and server share: keys of room and player properties, time-outs, resource names.
#include <string_view>

#include "engine/core/in_content.h"

namespace Drav::Multiplayer::Other {

// Needs no object, because the constants are static. Being constexpr they are also implicitly
// inline, so many source files can include this header without defining them twice. Views of
// literals stay valid for the whole run and can be kept without a copy. Keys that go into the same
// container must differ in their text, since a container holds one value for each key and a second
// constant with the same text would overwrite the first one's value.
struct NetworkConstants {
  using Text = std::string_view;

  // Seconds until a request counts as unanswered.
  static constexpr int SERVER_TIMEOUT_JOIN_OR_CREATE_LOBBY = 10, SERVER_TIMEOUT_LEAVE_LOBBY = 10,
                       SERVER_TIMEOUT_CREATE_ROOM = 10, SERVER_TIMEOUT_JOIN_ROOM = 10,
                       SERVER_TIMEOUT_UPDATE_PROPERTIES_ROOM = 10, SERVER_TIMEOUT_LEAVE_ROOM = 10,
                       SERVER_TIMEOUT_SET_PLAYER_DATA = 10, SERVER_TIMEOUT_GET_PLAYERS_IN_ROOM = 10,
                       SERVER_TIMEOUT_GET_PROPERTIES_ROOM = 10;

  // The second name is the five-letter word, not a text of length zero, so a test with empty()
  // doesn't recognise it. Comparing views respects case: "default" and "Default" are two different
  // names.
  static constexpr Text DEFAULT_LOBBY_NAME = "Default", EMPTY_LOBBY_NAME = "empty";
  // Change these as a pair: the minimum must not rise above the maximum, or no number of players
  // lies between them.
  static constexpr int ROOM_MIN_PLAYERS = 2, ROOM_MAX_PLAYERS = 10;
  // Seconds that an empty room lives, before its first player and after its last one.
  static constexpr int ROOM_EMPTY_LIFE_TIME_WAIT_ENTER = 30, ROOM_EMPTY_LIFE_TIME_WAIT_LEAVE = 3;
  // Length needs a check of its own, because the pattern below puts no limit on it and matches a
  // text without any characters, too.
  static constexpr int ROOM_NAME_MIN_LENGTH = 3, ROOM_NAME_MAX_LENGTH = 20;
  // The anchors at both ends make the whole name count, not just a part of it. Inside the brackets
  // signs such as $, * and ( stand for themselves; the hyphen is escaped because it would
  // otherwise form a range from _ to +. The raw literal passes the backslashes on to the regular
  // expression as they are. "Night Run #2" matches, while "a/b" and "Room.1" don't, as neither
  // slash nor dot is in the set. The space is the only white space allowed.
  static constexpr Text ROOM_NAME_PATTER = R"(^[\w!@#$%&*()_\-+ ]*$)";  // \w holds the letters of every script

  // Room properties.
  static constexpr Text ROOM_ROPRETIES_ROOM_OBJECTS = "ro", ROOM_ROPRETIES_ROOM_OBJECTS_LAST_USED_VIEW_ID = "rolid",
                        TRANSFER_DATA_LEVEL_ID = "m", TRANSFER_DATA_ROOM_ID = "idr",
                        TRANSFER_DATA_ROOM_CREATION_TIME = "rct", TRANSFER_DATA_MUTED_PLAYERS = "mp",
                        TRANSFER_DATA_KICK_PLAYERS = "kp", SERVER_RPC_KEY = "rpc",
                        TRANSFER_DATA_TRAFFIC_LIGHT_DIRECTION = "tld",
                        ROOM_PROPERTIES_HOST = "host";  // the host's user id; only the server changes it

  // Player properties: who the player is, ...
  static constexpr Text PROPERTY_PLAYER_NAME = "p2", PROPERTY_PLAYER_USER_ID = "p3", PROPERTY_PLAYER_EXT_ID = "p4",
                        PROPERTY_PLAYER_MODIFIED_NAME = "mPMN";
  // ... the car and where it was spawned, ...
  static constexpr Text TRANSFER_DATA_VEHICLE_ID = "vi", TRANSFER_DATA_SPAWN_POSITION = "sp",
                        TRANSFER_DATA_SPAWN_ROTATION = "sr";
  // Lists the three keys above so that code can go through them in one loop. It names the
  // constants instead of repeating their texts, so a changed key is taken over here by itself, but
  // they have to be declared before it. Another key that loses its meaning with the room must be
  // added by hand.
  static constexpr Text TRANSFER_DATA_CAR[] = {TRANSFER_DATA_VEHICLE_ID, TRANSFER_DATA_SPAWN_POSITION,
                                               TRANSFER_DATA_SPAWN_ROTATION};  // valid in one room only
  // ... its tuning, ...
  static constexpr Text TRANSFER_DATA_COROR_VEHICLE = "t_cv", TRANSFER_DATA_LIVERY_VEHICLE = "t_lv",
                        TRANSFER_DATA_COLOR_WINDOW_VEHICLE = "t_cw",
                        TRANSFER_DATA_COLOR_WINDOW_SATURATION_VEHICLE = "t_cws",
                        TRANSFER_DATA_COLOR_NEON_VEHICLE = "t_cn", TRANSFER_DATA_WHEEL_VEHICLE = "t_w",
                        TRANSFER_DATA_SPOILER_VEHICLE = "t_s", TRANSFER_DATA_PLATE_VEHICLE = "t_p",
                        TRANSFER_DATA_PLATE_NUMBER_VEHICLE = "t_pn", TRANSFER_DATA_PLATE_AREA_VEHICLE = "t_pa",
                        TRANSFER_DATA_WHEEL_SIZE_FRONT_VEHICLE = "t_wsf",
                        TRANSFER_DATA_WHEEL_SIZE_REAR_VEHICLE = "t_wsr",
                        TRANSFER_DATA_WHEEL_SIZE_OVERALL_VEHICLE = "t_wso",
                        TRANSFER_DATA_WHEEL_ANGLE_FRONT_VEHICLE = "t_waf",
                        TRANSFER_DATA_WHEEL_ANGLE_REAR_VEHICLE = "t_war",
                        TRANSFER_DATA_WHEEL_ANGLE_OVERALL_VEHICLE = "t_wao",
                        TRANSFER_DATA_SUSPENSION_HEIGHT_FRONT_VEHICLE = "t_shf",
                        TRANSFER_DATA_SUSPENSION_HEIGHT_REAR_VEHICLE = "t_shr",
                        TRANSFER_DATA_SUSPENSION_HEIGHT_OVERALL_VEHICLE = "t_sho",
                        TRANSFER_DATA_COLOR_SMOKE_VEHICLE = "t_cs", TRANSFER_DATA_BEEP_VEHICLE = "t_b",
                        TRANSFER_DATA_DECALS_VEHICLE = "t_dls";
  // ... its lights and passive mode.
  static constexpr Text TRANSFER_DATA_VEHICLE_LIGHT_HEAD = "vlh", TRANSFER_DATA_VEHICLE_LIGHT_LEFT = "vll",
                        TRANSFER_DATA_VEHICLE_LIGHT_RIGHT = "vlr", TRANSFER_DATA_VEHICLE_LIGHT_WARN = "vlw",
                        TRANSFER_DATA_VEHICLE_LIGHT_POLICE_FLASH = "vlpf", TRANSFER_DATA_VEHICLE_PASSIVE_MODE = "vpm",
                        TRANSFER_DATA_VEHICLE_PASSIVE_MODE_TRANSPARENCY = "vpmt",
                        TRANSFER_DATA_VEHICLE_PASSIVE_MODE_WAIT_SECONDS = "vpms";

  // Templates of the multiplayer scene objects.
  static constexpr Text RESOURCE_NAME_LOBBY_MANAGER = "LobbyManager", RESOURCE_NAME_ROOM_MANAGER = "RoomManager",
                        RESOURCE_NAME_COMMAND_TRANSFER = "CommandTransfer",
                        RESOURCES_NAME_VEHICLE_VIEW = "_MultiplayerVehicleView"_inContent,
                        RESOURCES_NAME_ROOM_PLAYER_KICKER = "_RoomPlayerKicker"_inContent, RPC_KICK = "RpcKick",
                        RESOURCE_NAME_MULTIPLAYER_MANAGER = "MULTIPLAYER_Manager",
                        RESOURCE_NAME_MULTIPLAYER_NICKNAME_MANAGER = "NICKNAME_Manager",
                        RESOURCE_NAME_MULTIPLAYER_CHAT_CONTROLLER = "CHAT_Controller",
                        RESOURCE_NAME_INFORMATION_PANEL = "InformationPanel/InformationPanel_Canvas",
                        RESOURCE_NAME_MULTIPLAYER_DISCONNECT_HANDLER = "MULTIPLAYER_DisconnectHandler",
                        RESOURCES_NAME_DRAG_CONTROLLER_MULTIPLAYER = "MULTIPLAYER_DragController",
                        RESOURCES_NAME_TRAFFIC_LIGHT_CONTROLLER_MULTIPLAYER = "MULTIPLAYER_TrafficLightController",
                        RESOURCE_NAME_MULTIPLAYER_NICKNAME_VIEW = "multiplayer/nickname_view"_inContent,
                        RESOURCE_NAME_MULTIPLAYER_CHAT_UI_MANAGER = "multiplayer/chat_canvas";

  // Remote configuration, with defaults.
  static constexpr Text RC_NAME_NETWORK_USE_DEV_SERVER_IN_DRAFT = "network_use_dev_server_in_draft",
                        RC_NAME_ANTISPAM_MESSAGE_LIMIT_TIME = "antispam_message_limit_time",
                        RC_NAME_ANTISPAM_MESSAGE_LIMIT_PER_TIME = "antispam_message_limit_per_time",
                        RC_NAME_ANTISPAM_CONSECUTIVE_MESSAGE_LIMIT = "antispam_consecutive_message_limit",
                        RC_NAME_ANTISPAM_PROFANITY_MUTED_TIME = "antispam_profanity_muted_time";
  // The first four share the rest of their name with a key above: the default for
  // RC_NAME_ANTISPAM_MESSAGE_LIMIT_TIME is 60, for example. Keep the pairs together when one is
  // renamed. ANTISPAM_MAX_AMOUNT_BAD_WORDS has no such key here, so another value for it takes a
  // new build.
  static constexpr int RC_DEFAULT_ANTISPAM_MESSAGE_LIMIT_TIME = 60, RC_DEFAULT_ANTISPAM_MESSAGE_LIMIT_PER_TIME = 30,
                       RC_DEFAULT_ANTISPAM_CONSECUTIVE_MESSAGE_LIMIT = 10,
                       RC_DEFAULT_ANTISPAM_PROFANITY_MUTED_TIME = 1800, ANTISPAM_MAX_AMOUNT_BAD_WORDS = 3;
};

}  // namespace Drav::Multiplayer::Other

namespace Multiplayer::Constants {
using MultiplayerConstans = Drav::Multiplayer::Other::NetworkConstants;
}
