/*
 * Starts a scene's managers one at a time, in two passes over two lists. OnCreate completes the
 * lists, and the routine begun by OnStart calls a manager, then waits over as many frames as it
 * takes until that one is ready. Find searches the same lists for EntryPoint::Get, whether or not
 * a manager has had its turn.
 */
#include "app/entry_point.h"

#include <algorithm>

namespace Drav::InitializeManagment {

DESCRIBE(EntryPoint) {
  FIELD(m_IsFindOnAwake);
  FIELD(m_Components);
  FIELD(m_LateComponents);
  d.Order(-100);  // starts before the managers, which find each other through it
}

// Keeps the order of first appearance, which is the order of initialization. With A and B set in
// the scene and B and C found, the list becomes A, B, C.
static void AddOnce(std::vector<engine::Ref<engine::Component>>& list, engine::Component* component) {
  if (std::ranges::none_of(list, [&](auto& known) { return known == component; })) list.push_back(component);
}

void EntryPoint::OnCreate() {
  if (RemoveIfSurplus()) return;
  m_InProcess = true;  // already now: before its first frame a scene must not pass for ready
  if (!m_IsFindOnAwake) return;
  for (auto* found : engine::world.FindAll<IInitializable>(true))
    AddOnce(m_Components, dynamic_cast<engine::Component*>(found));
  for (auto* found : engine::world.FindAll<IInitializableLate>(true))
    AddOnce(m_LateComponents, dynamic_cast<engine::Component*>(found));
}

void EntryPoint::OnStart() { StartRoutine(Initialization()); }

// A class that belongs to both passes is looked up in the first list only, and one that belongs to
// neither is never found.
engine::Component* EntryPoint::Find(bool (*matches)(engine::Component&), bool first, bool late) const {
  if (!first && !late) return nullptr;
  for (auto& component : first ? m_Components : m_LateComponents)
    if (component && matches(*component)) return component.get();
  return nullptr;
}

static std::vector<engine::Ref<engine::Component>> WithoutRepeats(
    const std::vector<engine::Ref<engine::Component>>& list) {
  std::vector<engine::Ref<engine::Component>> result;
  for (auto& component : list)
    if (component) AddOnce(result, component.get());
  return result;
}

// Initializes a manager. If it throws, the ones after it are never initialized, and the log names it.
template <class Pass> static void Begin(Pass& manager, void (Pass::*initialize)(), const engine::Component& component) {
  try {
    (manager.*initialize)();
  } catch (const std::exception&) {
    engine::LogError("EntryPoint: {} failed, so the managers after it are not initialized", component.Type().Name);
    // The exception ends the routine before m_InProcess is cleared, so the scene keeps counting as
    // still initializing.
    throw;
  }
}

engine::Routine EntryPoint::Initialization() {
  m_Components = WithoutRepeats(m_Components);
  m_LateComponents = WithoutRepeats(m_LateComponents);

  for (bool late : {false, true}) {
    auto& components = late ? m_LateComponents : m_Components;
    for (size_t i = 0; i < components.size(); ++i) {
      engine::Ref<engine::Component> component = components[i];
      if (!component) continue;
      auto* first = late ? nullptr : dynamic_cast<IInitializable*>(component.get());
      auto* second = late ? dynamic_cast<IInitializableLate*>(component.get()) : nullptr;
      if (first) {
        Begin(*first, &IInitializable::Initialize, *component);
      } else if (second) {
        Begin(*second, &IInitializableLate::InitializeLate, *component);
      } else {
        engine::LogError("EntryPoint: Component {} does not implement {}", component->Object().Name,
                         late ? "IInitializableLate" : "IInitializable");
        co_await engine::NextFrame();
        continue;
      }
      // The component may be destroyed during the wait. Asking the reference first ends the wait
      // then, before the plain pointers to it are used.
      co_await engine::Until([=] { return !component || (first ? first->IsInitialized() : second->IsInitialized()); });
    }
  }
  m_InProcess = false;
}

}  // namespace Drav::InitializeManagment
