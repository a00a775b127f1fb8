#pragma once
// Reads JSON from a service, and gives the fault as a text, so that the caller can log it in its own words.
#include "engine/types/document.h"

namespace Drav {

// Checks a stranger's text before it is parsed. It may count too many values, but never too few.
inline bool HasAtMostValues(std::string_view json, size_t most) {
  size_t values = 1;
  bool mayBeText = true, isText = false;
  for (size_t i = 0; i < json.size() && values <= most; ++i) {
    const char c = json[i];
    if (isText && c == '\\')
      ++i;
    else if (c == '"' && mayBeText)
      isText = !isText;
    else if (!isText && c == '/')
      mayBeText = false;  // a comment may hold quotes
    else if (!isText && (c == ',' || c == '[' || c == '{'))
      ++values;
  }
  return values <= most;
}

// Returns the fault, or "". After a fault the value is unchanged.
template <class T> std::string ReadJson(T& value, std::string_view text) {
  engine::Problem problem;
  std::optional<engine::JsonValue> json = engine::ParseJson(text, &problem);
  if (!json) return problem.What;
  if (json->IsNull()) return {};
  T fresh{};
  engine::FieldReader reader("", engine::PlainFormat);
  if (!reader.Read(fresh, *json)) return reader.Problems.empty() ? "another form" : reader.Problems.front().What;
  value = std::move(fresh);
  return {};
}

}  // namespace Drav
