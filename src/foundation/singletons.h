#pragma once
// Managers that exist once: scene components that are reached through a static Instance of their own type. Extra copies
// destroy their whole scene object.
//
//   class Toast : public SingletoneBase<Toast> { CLASS(Toast, engine::Component) ... };
//
// A subclass with an OnCreate of its own begins with `if (RemoveIfSurplus()) return;`.
#include "engine/scene/scene.h"

namespace Drav {

std::string FullTypeName(const engine::TypeInfo& type);  // "Vandor.Utility.Toast"

template <class T> class SingletoneNulleble : public engine::Component {
 public:
  // The living instance, or none.
  static T* Instance() {
    if (T* known = s_Instance.get()) return known;
    auto all = engine::world.FindAll<T>(true);
    if (all.empty()) return nullptr;
    s_Instance = all.front();
    for (size_t i = 1; i < all.size(); ++i) engine::world.Destroy(&all[i]->Object());
    return s_Instance.get();
  }
  static T& GetOrCreateInstance() {
    T* existing = Instance();
    return existing ? *existing : Create(T::StaticType().Name);
  }
  // This component is a surplus copy.
  virtual bool IsExists() const {
    const T* instance = Instance();
    return instance && static_cast<const engine::Component*>(instance) != this;
  }
  virtual void SetDontDestroyOnLoad() { Object().Persist(); }

 protected:
  static T& Create(std::string objectName) {
    s_Instance = engine::world.Create(std::move(objectName)).template Add<T>();
    return *s_Instance;
  }
  bool RemoveIfSurplus() {
    if (!IsExists()) return false;
    engine::world.Destroy(&Object());
    return true;
  }
  void OnCreate() override { RemoveIfSurplus(); }

 private:
  static inline engine::Ref<T> s_Instance;
};

// The same, but Instance() creates what is missing.
template <class T> class SingletoneBase : public SingletoneNulleble<T> {
 public:
  static T& Instance() {
    T* existing = SingletoneNulleble<T>::Instance();
    return existing ? *existing : SingletoneBase::Create(FullTypeName(T::StaticType()));
  }
};

}  // namespace Drav
