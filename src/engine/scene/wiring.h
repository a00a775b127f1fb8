#pragma once
// Calls that content binds to something that happens: "click": "Buy", ["Show", "daily"] or "lamp.Switch". They go to
// the nearest component above that has the method, or to a part's; the values are checked when content is loaded.
#include "engine/scene/scene.h"
#include "engine/types/json.h"

namespace engine {

class Wiring {
 public:
  void operator()() const { Call({}); }
  bool Empty() const { return m_Calls.empty(); }
  static const CustomValue& Custom();

 protected:
  void Call(const JsonValue* last) const;
  static CustomValue Description(size_t own);  // how many values the caller adds

 private:
  struct Wire {
    Ref<Component> Target;
    const Method* Called = nullptr;
    JsonValue Values;
    bool operator==(const Wire&) const = default;
  };
  template <size_t Own> static bool Read(void* to, const JsonValue& from, FieldReader& reader);
  static bool Read(Wiring& wiring, const JsonValue& from, FieldReader& reader, size_t own);
  std::vector<Wire> m_Calls;
};

// Hands its own value to the method, behind those that content wrote: "change": "SetVolume" with m_Change(0.5f).
class ValueWiring : public Wiring {
 public:
  void operator()(const JsonValue& value) const { Call(&value); }
  static const CustomValue& Custom();
};

}  // namespace engine
