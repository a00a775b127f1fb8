#pragma once
// Makes the CustomValue that most types need: it copies by =, compares by == (else by address), and uses the type's own
// Read and Write.
#include "engine/types/document.h"

namespace engine {

// bool Read(T& to, const JsonValue& from, FieldReader& reader); void Write(const T& from, std::string& to).
template <class T, auto Read = nullptr, auto Write = nullptr> CustomValue CustomOf(const char* name) {
  CustomValue custom{name, [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); },
                     [](const void* a, const void* b) {
                       if constexpr (requires(const T& value) { value == value; })
                         return *static_cast<const T*>(a) == *static_cast<const T*>(b);
                       else
                         return a == b;
                     }};
  if constexpr (!std::is_null_pointer_v<decltype(Read)>)
    custom.Read = [](void* to, const JsonValue& from, FieldReader& reader) {
      return Read(*static_cast<T*>(to), from, reader);
    };
  if constexpr (!std::is_null_pointer_v<decltype(Write)>)
    custom.Write = [](const void* from, std::string& to) { Write(*static_cast<const T*>(from), to); };
  return custom;
}

}  // namespace engine
