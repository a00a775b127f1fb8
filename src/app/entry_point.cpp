#include "app/entry_point.h"

#include <algorithm>

namespace Drav::InitializeManagment {

DESCRIBE(EntryPoint) {
  FIELD(m_IsFindOnAwake);
  FIELD(m_Components);
  FIELD(m_LateComponents);
  d.Order(-100);  // before the managers that ask it for each other
}

static void AddOnce(std::vector<engine::Ref<engine::Component>>& list, engine::Component* component) {
  if (std::ranges::none_of(list, [&](auto& known) { return known == component; })) list.push_back(component);
}

void EntryPoint::OnCreate() {
  if (RemoveIfSurplus() || !m_IsFindOnAwake) return;
  for (auto* found : engine::world.FindAll<IInitializable>(true))
    AddOnce(m_Components, dynamic_cast<engine::Component*>(found));
  for (auto* found : engine::world.FindAll<IInitializableLate>(true))
    AddOnce(m_LateComponents, dynamic_cast<engine::Component*>(found));
}

void EntryPoint::OnStart() { StartRoutine(Initialization()); }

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

engine::Routine EntryPoint::Initialization() {
  m_InProcess = true;
  m_Components = WithoutRepeats(m_Components);
  m_LateComponents = WithoutRepeats(m_LateComponents);
  for (size_t i = 0; i < m_Components.size(); ++i) {
    engine::Ref<engine::Component> component = m_Components[i];
    if (!component) continue;
    auto* manager = dynamic_cast<IInitializable*>(component.get());
    if (!manager) {
      engine::LogError("EntryPoint: Component {} does not implement IInitializable", component->Object().Name);
      co_await engine::NextFrame();
      continue;
    }
    manager->Initialize();
    co_await engine::Until([=] { return !component || manager->IsInitialized(); });
  }
  for (size_t i = 0; i < m_LateComponents.size(); ++i) {
    engine::Ref<engine::Component> component = m_LateComponents[i];
    if (!component) continue;
    auto* manager = dynamic_cast<IInitializableLate*>(component.get());
    if (!manager) {
      engine::LogError("EntryPoint: Component {} does not implement IInitializableLate", component->Object().Name);
      co_await engine::NextFrame();
      continue;
    }
    manager->InitializeLate();
    co_await engine::Until([=] { return !component || manager->IsInitialized(); });
  }
  m_InProcess = false;
}

}  // namespace Drav::InitializeManagment
