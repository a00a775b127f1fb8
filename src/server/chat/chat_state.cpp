/*
 * Reads the clock, builds the two standard answers and keeps attribute maps within a byte limit.
 * SetAttribute measures the map as the JSON that ToJson makes of it, and KeepWhatFits refills a
 * stored map through SetAttribute, so both apply the same rules.
 */
#include "server/chat/chat_state.h"

#include <algorithm>
#include <chrono>

namespace ChatHost {

using engine::JsonValue;
using TesselChat::Content;

DESCRIBE(UserRecord) { FIELDS(Id, ExtId, Name, FriendIds, Ignored, Asked, Attributes, FirstVisit, LastVisit, Address); }
DESCRIBE(GangRecord) { FIELDS(Clan, Requests, Gifts, Founded); }

int64_t UnixMilliseconds() {
  auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}
int64_t Today() { return UnixMilliseconds() / 86400000; }
JsonValue Success() { return Content({{"status", "SUCCESS"}, {"desc", ""}}); }
JsonValue Refusal(const char* word) { return Content({{"status", "ERROR"}, {"desc", word}}); }

std::array<std::string, 2> ShownNames(const Clan& clan) { return {clan.Name, "[" + clan.ClanTag + "] " + clan.Name}; }

JsonValue ToJson(const Attributes& attributes) {
  JsonValue json = JsonValue::Record();
  for (auto& [key, value] : attributes) json.Set(key, value);
  return json;
}

bool SetAttribute(Attributes& attributes, const std::string& key, const std::string& value, size_t most) {
  auto isOfWord = [](char c) { return std::isalnum(uint8_t(c)) || c == '_' || c == '-'; };
  if (key.empty() || key.starts_with('_') || !std::ranges::all_of(key, isOfWord)) return false;
  // The change is tried on a copy, so a refusal leaves the caller's map as it was. Quotes, commas
  // and escapes of the JSON count towards the limit, too.
  Attributes changed = attributes;
  changed[key] = value;
  if (engine::WriteJson(ToJson(changed)).size() > most) return false;
  attributes = std::move(changed);
  return true;
}

void KeepWhatFits(Attributes& attributes, size_t most) {
  // The map is emptied first and refilled in key order. An entry that is too long is dropped, but
  // a shorter one after it may still fit.
  for (auto& [key, value] : std::exchange(attributes, {})) SetAttribute(attributes, key, value, most);
}

}  // namespace ChatHost
