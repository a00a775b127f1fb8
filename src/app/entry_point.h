#pragma once
// Brings up a scene's managers one after another, and finds them for everybody: EntryPoint::Get<LevelManager>().
#include <typeindex>
#include <unordered_map>

#include "foundation/singletons.h"

namespace Drav::InitializeManagment {

struct IBaseInitializable {
  virtual ~IBaseInitializable() = default;
};
// First pass: the next manager waits until this one reports that it is ready.
struct IInitializable : IBaseInitializable {
  virtual void Initialize() = 0;
  virtual bool IsInitialized() const = 0;
};
// Second pass, after all of the first.
struct IInitializableLate : IBaseInitializable {
  virtual void InitializeLate() = 0;
  virtual bool IsInitialized() const = 0;
};

class EntryPoint : public SingletoneNulleble<EntryPoint> {
  CLASS(EntryPoint, engine::Component)
 public:
  // The scene's manager of this class, or none; also before it was initialized.
  template <class T> static T* Get() {
    EntryPoint* entry = Instance();
    if (!entry) return nullptr;
    auto& known = entry->CachedInitializableComponents[typeid(T)];
    if (!known)
      known = entry->Find([](engine::Component& c) { return dynamic_cast<T*>(&c) != nullptr; },
                          std::is_base_of_v<IInitializable, T>, std::is_base_of_v<IInitializableLate, T>);
    return dynamic_cast<T*>(known.get());
  }
  bool IsInProcessInitialization() const { return m_InProcess; }

 protected:
  void OnCreate() override;
  void OnStart() override;

 private:
  engine::Component* Find(bool (*matches)(engine::Component&), bool first, bool late) const;
  engine::Routine Initialization();

  bool m_IsFindOnAwake = true;
  bool m_InProcess = false;
  std::vector<engine::Ref<engine::Component>> m_Components, m_LateComponents;
  std::unordered_map<std::type_index, engine::Ref<engine::Component>> CachedInitializableComponents;
};

}  // namespace Drav::InitializeManagment

namespace Drav {
using InitializeManagment::EntryPoint;
using InitializeManagment::IInitializable;
using InitializeManagment::IInitializableLate;
}  // namespace Drav
