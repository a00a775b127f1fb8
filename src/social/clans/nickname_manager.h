#pragma once
// Names of players as others see them: the clan's tag, the mark of premium players and their colour. Rich text.
#include <functional>
#include <map>
#include <string>

#include "engine/math/vector.h"

namespace Kelto::Nickname {

class NicknameManager {
 public:
  using Attributes = std::map<std::string, std::string>;  // of a chat user

  static std::string GetModifiedNickname(const std::string& extId, const std::string& userName,
                                         const Attributes* attributes = nullptr, bool tryAddClanTag = true);
  static std::string GetClientModifiedNickname();  // the player's own
  static std::string GetClientNickname();          // without decoration
  static bool IsThisPlayer(const std::string& extId);
  static void LogAttributes(const std::string& userName, const Attributes* attributes);
};

}  // namespace Kelto::Nickname
