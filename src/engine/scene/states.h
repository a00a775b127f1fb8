#pragma once
// The fields that differ in each state of an enumeration. Content lists them and code switches them:
//
//   States<Offer> m_Offer;                "offer": { "Owned": { "buy.text": "cars_drive", "price.active": false } }
//   m_Offer = Offer::Owned;
//
// Leaving a state gives every field back the value that it had before.
#include "engine/scene/scene.h"
#include "engine/types/json.h"

namespace engine {

// Implemented by components that must act when a state has changed their fields.
class IFieldsChanged {
 public:
  virtual ~IFieldsChanged() = default;
  virtual void OnFieldsChanged() = 0;
};

class StateSet {
 public:
  void Apply(int64_t state);
  int64_t Current() const { return m_Current; }

 protected:
  static bool Read(StateSet& to, const JsonValue& from, FieldReader& reader, std::span<const EnumName> names);
  static void Copy(StateSet& to, const StateSet& from);

 private:
  // A component of the target's class that only lends its fields to hold values.
  using Holder = std::shared_ptr<Component>;
  struct Change {
    int64_t State = 0;
    Ref<SceneObject> Object;
    Ref<Component> Target;  // none: the object itself is switched
    const engine::Field* Field = nullptr;
    Holder Value, Before;
    bool Active = true, WasActive = true;
  };
  void Enter(Change& change);
  void Leave(Change& change);
  std::vector<Change> m_Changes;
  int64_t m_Current = INT64_MIN;
};

template <class E> class States : public StateSet {
 public:
  void operator=(E state) { Apply(int64_t(state)); }
  E Now() const { return Current() == INT64_MIN ? E() : E(Current()); }
  bool operator==(E state) const { return Current() == int64_t(state); }

  static const CustomValue& Custom() {
    static const CustomValue custom{
        "states",
        [](void* to, const void* from) { Copy(*static_cast<States*>(to), *static_cast<const States*>(from)); },
        [](const void* a, const void* b) { return a == b; },
        [](void* to, const JsonValue& from, FieldReader& reader) {
          return Read(*static_cast<States*>(to), from, reader, EnumNames(static_cast<E*>(nullptr)));
        },
        nullptr};
    return custom;
  }
};

}  // namespace engine
