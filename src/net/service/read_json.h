#pragma once
// Reads what a service has sent, for those who tell in their own words what was wrong with it.
#include "engine/types/document.h"

namespace Drav {

template <class T> std::string ReadJson(T& value, std::string_view text) {  // the fault; then the value is as it was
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
