#include "net/service/chat_messages.h"

namespace TesselChat {

DESCRIBE_AS(Message, "ChatEnvelope") {
  FIELD(ID).As("id");
  FIELD(From).As("from");
  FIELD(To).As("to");
  FIELD(Content).As("content");
  FIELD(Type).As("type");
  FIELD(RequestId).As("requestId");
  FIELD(SendTime).As("sendTime");
}
DESCRIBE(ResultModel) {
  FIELD(Status).As("status");
  FIELD(Description).As("desc");
}
DESCRIBE(DateRequestModel) { FIELD(Date).As("date"); }
DESCRIBE(UserUpdateModel) {
  FIELD(UserName).As("userName");
  FIELD(Status).As("status");
  FIELD(Description).As("desc");
  FIELD(InvalidSymbols).As("invalid");
}
DESCRIBE(ChatIdentity) {
  FIELD(Answer).As("answer");
  FIELD(KnownAs).As("knownAs");
  FIELD(AnswersAll).As("answersAll");
}
DESCRIBE(UserModel) {
  FIELD(UserId).As("id");
  FIELD(UserName).As("name");
  FIELD(ExtId).As("extId");
  FIELD(Role).As("role");
  FIELD(IgnoreList).As("ignoreList");
  FIELD(Friends).As("friends");
  FIELD(GlobalRoomId).As("global_room_id");
}
DESCRIBE(UserLocation) {
  FIELD(LocationId).As("locationId");
  FIELD(RoomId).As("roomId");
  FIELD(Name).As("name");
  FIELD(PlayersCount).As("countPlayers");
  FIELD(MaxPlayers).As("maxPlayers");
}

bool IsGivenName(const std::string& name, const std::string& extId) {
  return name.starts_with("Player ") && ("Player " + extId).starts_with(name);
}

engine::JsonValue Content(std::initializer_list<std::pair<const char*, engine::JsonValue>> members) {
  engine::JsonValue content = engine::JsonValue::Record();
  for (auto& [name, value] : members) content.Set(name, value);
  return content;
}

}  // namespace TesselChat

namespace TesselChat::Common {

DESCRIBE_AS(User, "ChatUserRecord") {
  FIELD(ExtID).As("extId");
  FIELD(Name).As("name");
  FIELD(Online).As("online");
  FIELD(UserLocation).As("location");
  FIELD(Attributes).As("attributes");
}
DESCRIBE_AS(Location, "ChatLocation") {
  FIELD(Id).As("id");
  FIELD(Name).As("name");
}

}  // namespace TesselChat::Common
