/*
 * Joins an event with calls wired in content, so that one invocation reaches both. The content
 * system handles it through Custom, which passes the work on to the wired part.
 */
#pragma once
// An event whose listeners may also be named in content: "onOpen": "Refresh". Those come first.
#include "engine/core/event.h"
#include "engine/scene/wiring.h"

namespace Drav {

template <class... A> class BoundEvent : public engine::Event<A...> {
  // Without an argument the calls are a Wiring, with one a ValueWiring; there is no form for two.
  static_assert(sizeof...(A) <= 1);
  using Calls = std::conditional_t<sizeof...(A) == 0, engine::Wiring, engine::ValueWiring>;

 public:
  void operator()(A... arguments) const {
    if (!m_Bound.Empty()) m_Bound(arguments...);
    engine::Event<A...>::operator()(arguments...);
  }
  static const engine::CustomValue& Custom() {
    static const engine::CustomValue custom = [] {
      // These three functions expect a pointer to the calls, but get one to the whole event, so
      // each steps to m_Bound first. Listeners added in code are neither copied nor compared.
      engine::CustomValue value = Calls::Custom();
      value.Copy = [](void* to, const void* from) {
        Calls::Custom().Copy(&static_cast<BoundEvent*>(to)->m_Bound, &static_cast<const BoundEvent*>(from)->m_Bound);
      };
      value.Same = [](const void* a, const void* b) {
        return Calls::Custom().Same(&static_cast<const BoundEvent*>(a)->m_Bound,
                                    &static_cast<const BoundEvent*>(b)->m_Bound);
      };
      value.Read = [](void* to, const engine::JsonValue& from, engine::FieldReader& reader) {
        return Calls::Custom().Read(&static_cast<BoundEvent*>(to)->m_Bound, from, reader);
      };
      return value;
    }();
    return custom;
  }

 private:
  Calls m_Bound;
};

}  // namespace Drav
