#pragma once
// The messages between client and chat server. Each is a JSON object in a websocket text frame: an envelope, whose type
// tells what its content is.
#include <map>
#include <optional>
#include <stdexcept>

#include "engine/types/document.h"

namespace TesselChat {

inline constexpr const char* GlobalRoomId = "global";  // everybody's room

enum class TypeMessage : int32_t {
  PING_PONG,
  DATE_TIME,
  LOGIN_SUCCESS,
  UPDATE_USER_INFO,
  RESULT,
  MSG,
  MSG_PRIVATE,
  CONNECT_TO_ROOM,
  DISCONNECT_FROM_ROOM,
  GET_USER_ROOM,
  VOTE_KICK_USER,
  KICK_USER,
  GET_FRIENDS,
  GET_FRIENDS_REQUEST,
  GET_SEND_FRIENDS_REQUEST,
  SEND_FRIENDS_REQUEST,
  ACCEPT_FRIENDS_REQUEST,
  DECLINE_FRIENDS_REQUEST,
  REMOVE_FRIEND,
  REMOVE_SEND_FRIENDS_REQUEST,
  ADD_BLACK_LIST,
  REMOVE_BLACK_LIST,
  GET_BLACK_LIST,
  REPORT_USER,
  REMOVE_MSG,
  CHECK_OBSCENT,
  CHECK_NICKNAME,
  CHANGE_LOCATION,
  SHOW_INTER,
  CLAN_CREATE,
  CLAN_JOIN_REQUEST,
  CLAN_REMOVE_JOIN_REQUEST,
  CLAN_LEAVE,
  CLAN_ADD_XP,
  CLAN_ADMIN_REQUEST_ACCEPT,
  CLAN_ADMIN_REQUEST_DECLINE,
  CLAN_ADMIN_KICK,
  CLAN_LIST,
  CLAN_HALL_LIST,
  CLAN_PLAYER_JOIN_REQUEST,
  CLAN_ADMIN_REQUEST_LIST,
  CLAN_ADMIN_UPDATE_DESCRIPTION,
  CLAN_ADMIN_TRANSFER_OWNERSHIP,
  EVENT,
  USER_PROFILE,
  WHO_IS_THERE,
  LOGIN,
};
ENUM(TypeMessage, PING_PONG, DATE_TIME, LOGIN_SUCCESS, UPDATE_USER_INFO, RESULT, MSG, MSG_PRIVATE, CONNECT_TO_ROOM,
     DISCONNECT_FROM_ROOM, GET_USER_ROOM, VOTE_KICK_USER, KICK_USER, GET_FRIENDS, GET_FRIENDS_REQUEST,
     GET_SEND_FRIENDS_REQUEST, SEND_FRIENDS_REQUEST, ACCEPT_FRIENDS_REQUEST, DECLINE_FRIENDS_REQUEST, REMOVE_FRIEND,
     REMOVE_SEND_FRIENDS_REQUEST, ADD_BLACK_LIST, REMOVE_BLACK_LIST, GET_BLACK_LIST, REPORT_USER, REMOVE_MSG,
     CHECK_OBSCENT, CHECK_NICKNAME, CHANGE_LOCATION, SHOW_INTER, CLAN_CREATE, CLAN_JOIN_REQUEST,
     CLAN_REMOVE_JOIN_REQUEST, CLAN_LEAVE, CLAN_ADD_XP, CLAN_ADMIN_REQUEST_ACCEPT, CLAN_ADMIN_REQUEST_DECLINE,
     CLAN_ADMIN_KICK, CLAN_LIST, CLAN_HALL_LIST, CLAN_PLAYER_JOIN_REQUEST, CLAN_ADMIN_REQUEST_LIST,
     CLAN_ADMIN_UPDATE_DESCRIPTION, CLAN_ADMIN_TRANSFER_OWNERSHIP, EVENT, USER_PROFILE, WHO_IS_THERE, LOGIN)

enum class Status : int32_t { SUCCESS, ERROR };
ENUM(Status, SUCCESS, ERROR)
enum class UserRole : int32_t { PLAYER };
ENUM(UserRole, PLAYER)

// The wire format writes every member, also those at their default, and enumerations by name.
inline constexpr engine::Format WireFormat{.Omit = engine::Omit::Nothing, .EnumNames = true};

// True for requests that would take effect again if a client repeated them.
constexpr bool CountsEachTime(TypeMessage type) {
  using enum TypeMessage;
  return type == MSG || type == MSG_PRIVATE || type == CLAN_ADD_XP || type == CLAN_CREATE;
}

struct Message {  // the envelope
  CLASS(Message, void)
  std::optional<std::string> ID;  // the server's number for a chat line
  std::string From, To;
  engine::JsonValue Content;
  TypeMessage Type = TypeMessage::PING_PONG;
  std::string RequestId;  // of every client frame; a reply repeats it
  int64_t SendTime = 0;   // Unix milliseconds, set by the server
};

// An envelope whose content was read.
template <class T> struct WrappedContent {
  std::optional<std::string> ID;
  std::string From, To;
  T Content{};
  TypeMessage Type = TypeMessage::PING_PONG;
  std::string RequestId;
  int64_t SendTime = 0;

  static WrappedContent WrapMessage(const Message& message, T content) {
    return {message.ID,   message.From,      message.To,      std::move(content),
            message.Type, message.RequestId, message.SendTime};
  }
};

struct ResultModel {
  CLASS(ResultModel, void)
  TesselChat::Status Status = TesselChat::Status::SUCCESS;
  std::string Description;  // of an error: the reason word
};
struct DateRequestModel : ResultModel {
  CLASS(DateRequestModel, ResultModel)
  int64_t Date = 0;
};
struct UserUpdateModel {
  CLASS(UserUpdateModel, void)
  std::string UserName;  // as the server accepted it
  TesselChat::Status Status = TesselChat::Status::SUCCESS;
  std::string Description;
  std::vector<std::string> InvalidSymbols;
};

// If the game connects with "question=TEXT" in the address, the chat first sends this in WHO_IS_THERE, to prove which
// chat it is. Then the game sends LOGIN, with the login that this chat gave it, or with none for a new player.
struct ChatIdentity {
  CLASS(ChatIdentity, void)
  std::string Answer;   // to that question; engine::WhoAnswered tells the chat's id
  std::string KnownAs;  // the external id of the player found by "known=" in the address, his login's fingerprint
  // The chat answers every request. Earlier versions don't answer chat lines, reports, gifts and changes of the ignore
  // list. A game that repeats a request of CountsEachTime under the same id gets the answer that it missed.
  bool AnswersAll = false;
};

struct UserModel {  // the player as a chat user
  CLASS(UserModel, void)
  std::string UserId;  // the only login there is: never shown, never logged
  std::string UserName;
  std::string ExtId;  // by which others know him
  UserRole Role = UserRole::PLAYER;
  std::vector<std::string> IgnoreList, Friends;
  std::string GlobalRoomId;
};

// True if the chat itself made up this name, for a new player who has no name yet.
bool IsGivenName(const std::string& name, const std::string& extId);

struct UserLocation {
  CLASS(UserLocation, void)
  std::optional<std::string> LocationId, RoomId, Name;
  int32_t PlayersCount = 0, MaxPlayers = 0;
  static UserLocation Offline() { return {"$OFFLINE$", ""}; }
  bool IsOffline() const { return LocationId == "$OFFLINE$"; }
};

enum class Reason : int32_t {
  UNKNOWN,
  OBSCENT,
  INVALID_SYMBOLS,
  FORBIDDEN_WORD,
  TOO_LONG,
  TOO_SHORT,
  OTHER,
  CLAN_USER_IN_CLAN,
  CLAN_REQUEST_ACTIVE,
  CLAN_NAME_INVALID,
  CLAN_DESC_TOO_LONG,
  CLAN_DESC_OBSCENE,
  CLAN_NOT_FOUND,
  CLAN_NOT_OWNER,
  CLAN_USER_NOT_MEMBER,
  CLAN_TRANSFER_TO_SELF,
  CLAN_DESC_EMPTY,
  CLAN_TAG_TOO_LONG,
  CLAN_TAG_OBSCENE,
  CLAN_NO_CHANGES,
  CLAN_TOO_MANY,
};
ENUM(Reason, UNKNOWN, OBSCENT, INVALID_SYMBOLS, FORBIDDEN_WORD, TOO_LONG, TOO_SHORT, OTHER, CLAN_USER_IN_CLAN,
     CLAN_REQUEST_ACTIVE, CLAN_NAME_INVALID, CLAN_DESC_TOO_LONG, CLAN_DESC_OBSCENE, CLAN_NOT_FOUND, CLAN_NOT_OWNER,
     CLAN_USER_NOT_MEMBER, CLAN_TRANSFER_TO_SELF, CLAN_DESC_EMPTY, CLAN_TAG_TOO_LONG, CLAN_TAG_OBSCENE, CLAN_NO_CHANGES,
     CLAN_TOO_MANY)

// The server's refusal of a request. Its text is the server's word for it.
struct ChatException : std::runtime_error {
  ChatException(TesselChat::Reason reason, const std::string& message, std::vector<std::string> extra = {})
      : std::runtime_error(message), Reason(reason), Extra(std::move(extra)) {}
  TesselChat::Reason Reason;
  std::vector<std::string> Extra;  // the refused characters of INVALID_SYMBOLS
};

// The server didn't hear a request, or didn't answer. The text is for the log.
struct ChatUnreachable : std::runtime_error {
  explicit ChatUnreachable(const std::string& text = "The chat isn't connected") : std::runtime_error(text) {}
};

// The content of a message: values by name.
engine::JsonValue Content(std::initializer_list<std::pair<const char*, engine::JsonValue>> members);

template <class T> T ReadContent(const engine::JsonValue& content) {  // throws when it has another form
  T value{};
  engine::FieldReader reader("a chat message", WireFormat);
  if (!content.IsNull() && !reader.Read(value, content)) throw std::runtime_error(reader.Problems.front().What);
  return value;
}

}  // namespace TesselChat

namespace TesselChat::Common {

struct User {  // another player
  CLASS(User, void)
  std::string ExtID, Name;
  bool Online = false;
  std::optional<TesselChat::UserLocation> UserLocation;
  std::map<std::string, std::string> Attributes;  // public ones
};

struct Location {
  CLASS(Location, void)
  bool Id = false;
  std::string Name;
};

}  // namespace TesselChat::Common

namespace TesselChat {
using Common::User;
}
