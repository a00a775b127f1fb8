#pragma once
// Weak references to scene objects, components and assets. A Ref reads as none as soon as its target is destroyed, so
// nobody has to clean up behind a destroyed object. Main thread only.
#include <cstddef>
#include <cstdint>
#include <functional>
#include <type_traits>

#include "engine/core/expect.h"

namespace engine {

// Base of everything that a Ref can point to. Each object holds a slot in a table of generations; a reference is good
// while the generation it remembers is the slot's current one.
class Tracked {
 public:
  Tracked(const Tracked&) = delete;
  Tracked& operator=(const Tracked&) = delete;

  bool Alive() const { return s_Generations[m_Slot] == m_Generation; }

  // While a tree is cloned, each original knows its copy, so that references inside the tree can follow.
  Tracked* Mirror = nullptr;

 protected:
  Tracked();
  virtual ~Tracked();
  void Retire();  // from here on every Ref to this object reads as none

 private:
  template <class T> friend class Ref;
  friend class OwnerKey;

  static uint32_t* s_Generations;  // slot 0 belongs to nobody and matches no Ref
  uint32_t m_Slot, m_Generation;
};

// 16 bytes, trivially copyable, usable as a map key and with an incomplete T, also with an interface that the target's
// class implements.
template <class T> class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* target) {
    if (target) Aim(target, ToTracked(target));
  }
  Ref(T& target) : Ref(&target) {}
  template <class U>
    requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>)
  Ref(const Ref<U>& other) {
    if (U* target = other.get()) {
      m_Target = target;
      m_Slot = other.m_Slot;
      m_Generation = other.m_Generation;
    }
  }

  T* get() const { return Tracked::s_Generations[m_Slot] == m_Generation ? m_Target : nullptr; }
  T* operator->() const { return Followed(); }
  T& operator*() const { return *Followed(); }
  explicit operator bool() const { return get() != nullptr; }

  friend bool operator==(const Ref& a, std::nullptr_t) { return !a; }
  friend bool operator==(const Ref& a, const T* b) { return a.get() == b; }
  // Identity, which stays after the target's end. Test for none with !ref or == nullptr.
  friend bool operator==(const Ref& a, const Ref& b) {
    return a.m_Slot == b.m_Slot && a.m_Generation == b.m_Generation;
  }
  size_t Hash() const {
    uint64_t mixed = (uint64_t(m_Generation) << 32 | m_Slot) * 0x9E3779B97F4A7C15ull;
    return size_t(mixed ^ mixed >> 32);
  }

  // Turns a reference to an original into one to its copy; keeps any other.
  void FollowMirror() {
    T* target = get();
    const Tracked* original = target ? ToTracked(target) : nullptr;
    if (!original || !original->Mirror) return;
    // Original and copy are of one class, so the interface lies at the same distance in both.
    auto distance = reinterpret_cast<const char*>(target) - reinterpret_cast<const char*>(original);
    Tracked* copy = original->Mirror;
    Aim(reinterpret_cast<T*>(reinterpret_cast<char*>(copy) + distance), copy);
  }

 private:
  template <class U> friend class Ref;

  T* Followed() const {
    T* target = get();
#ifndef NDEBUG
    if (!target) [[unlikely]]
      StopAtMistake("an empty reference was followed, in ", __PRETTY_FUNCTION__);
#endif
    return target;
  }
  template <class U> static const Tracked* ToTracked(U* target) {
    if constexpr (std::is_convertible_v<U*, const Tracked*>)
      return target;
    else
      return dynamic_cast<const Tracked*>(target);  // an interface
  }
  void Aim(T* target, const Tracked* tracked) {
    if (!tracked || !tracked->Alive()) return;
    m_Target = target;
    m_Slot = tracked->m_Slot;
    m_Generation = tracked->m_Generation;
  }

  T* m_Target = nullptr;
  uint32_t m_Slot = 0, m_Generation = 0;
};
template <class T> Ref(T*) -> Ref<T>;

// Remembers whether an owner was given and whether it still lives, without its type.
class OwnerKey {
 public:
  OwnerKey() = default;
  explicit OwnerKey(const Tracked* owner) {
    if (owner) m_Slot = owner->m_Slot, m_Generation = owner->m_Generation;
  }
  bool Gone() const { return m_Slot != 0 && Tracked::s_Generations[m_Slot] != m_Generation; }
  friend bool operator==(const OwnerKey&, const OwnerKey&) = default;

 private:
  uint32_t m_Slot = 0, m_Generation = 0;
};

// A shared pointer without atomics, for the small states behind events, tokens and tasks.
struct Counted {
  uint32_t References = 0;
};
template <class T> class Shared {
 public:
  Shared() = default;
  explicit Shared(T* target) : m_Target(target) {
    if (m_Target) ++m_Target->References;
  }
  Shared(const Shared& other) : Shared(other.m_Target) {}
  Shared(Shared&& other) noexcept : m_Target(other.m_Target) { other.m_Target = nullptr; }
  Shared& operator=(Shared other) noexcept {
    std::swap(m_Target, other.m_Target);
    return *this;
  }
  ~Shared() {
    if (m_Target && --m_Target->References == 0) delete m_Target;
  }
  T* get() const { return m_Target; }
  T* operator->() const { return m_Target; }
  T& operator*() const { return *m_Target; }
  explicit operator bool() const { return m_Target != nullptr; }
  friend bool operator==(const Shared&, const Shared&) = default;

 private:
  T* m_Target = nullptr;
};

}  // namespace engine

template <class T> struct std::hash<engine::Ref<T>> {
  size_t operator()(const engine::Ref<T>& ref) const { return ref.Hash(); }
};
