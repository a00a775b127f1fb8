#pragma once
// Finds references that content must set, but has left out.
#include <algorithm>

#include "engine/types/type.h"

namespace engine {

// True if the field is an empty reference that must be set, or a record that holds one.
inline bool LacksReference(const Field& field, const void* value) {
  if (field.Optional) return false;
  if (field.Value->Kind == Kind::Ref) return !field.Value->Target(value);
  return field.Value->Kind == Kind::Record && std::ranges::any_of(field.Value->Type().Fields, [&](const Field& inner) {
           return LacksReference(inner, static_cast<const char*>(value) + inner.Offset);
         });
}

}  // namespace engine
