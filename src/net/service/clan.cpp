#include "net/service/clan.h"

#include <fmt/format.h>

namespace TesselChat::Modules::Clan::Scripts {

DESCRIBE(ClanMember) {
  FIELD(ExtId).As("extId");
  FIELD(Name).As("name");
  FIELD(Role).As("role");
  FIELD(Experience).As("experience");
  FIELD(Attributes).As("attributes");
}
DESCRIBE(Clan) {
  FIELD(ID).As("id");
  FIELD(Name).As("name");
  FIELD(Icon).As("icon");
  FIELD(ClanTag).As("tag");
  FIELD(Description).As("description");
  FIELD(MembersExt).As("membersExt");
  FIELD(Attributes).As("attributes");
  FIELD(Experience).As("experience");
}
DESCRIBE(JoinRequest) {
  FIELD(ID).As("id");
  FIELD(ClanID).As("clanId");
  FIELD(From).As("from");
  FIELD(FromName).As("fromName");
}

std::string ClanMember::ToDebugString() const {
  return fmt::format("Name: {}|Role: {}|exp {}", Name, Role, Experience);
}
std::string JoinRequest::ToDebugString() const {
  return fmt::format("Id: {}|ClanID: {}|From: {}| FromName: {}", ID, ClanID, From, FromName);
}

}  // namespace TesselChat::Modules::Clan::Scripts
