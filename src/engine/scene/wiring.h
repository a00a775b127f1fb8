#pragma once
// Calls that content binds to something that happens: "click": "Buy", ["Show", "daily"] or "lamp.Switch". They go to
// the nearest component above that has the method, or to a part's; the values are checked when content is loaded.
#include "engine/scene/scene.h"
#include "engine/types/json.h"

namespace engine {

class Wiring {
 public:
  void operator()() const;
  bool Empty() const { return m_Calls.empty(); }
  static const CustomValue& Custom();

 private:
  struct Call {
    Ref<Component> Target;
    const Method* Called = nullptr;
    JsonValue Values;
    bool operator==(const Call&) const = default;
  };
  static bool Read(void* to, const JsonValue& from, FieldReader& reader);
  std::vector<Call> m_Calls;
};

}  // namespace engine
