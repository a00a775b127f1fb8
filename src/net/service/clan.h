#pragma once
// Clans as the chat server keeps them. The game's client and server both read these records.
#include <map>
#include <string>
#include <vector>

#include "engine/types/type.h"

namespace TesselChat::Modules::Clan::Scripts {

struct ClanMember {
  CLASS(ClanMember, void)
  std::string ExtId, Name;
  std::string Role;  // "owner" marks the owner
  int32_t Experience = 0;
  std::map<std::string, std::string> Attributes;
  std::string ToDebugString() const;
};

struct Clan {
  CLASS(Clan, void)
  std::string ID, Name, Icon, ClanTag, Description;
  std::vector<ClanMember> MembersExt;
  std::map<std::string, std::string> Attributes;
  int32_t Experience = 0;
};

struct JoinRequest {
  CLASS(JoinRequest, void)
  std::string ID, ClanID, From, FromName;
  std::string ToDebugString() const;
};

}  // namespace TesselChat::Modules::Clan::Scripts
