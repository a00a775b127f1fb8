#pragma once
// The pools that markers, effects, triggers and most lists take their copies from. A copy is free while its object is
// switched off, so whoever holds one gives it back by deactivating it; it comes back where it was left. Pools differ by
// template and by the parent that copies are made under.
#include <unordered_map>

#include "foundation/singletons.h"

namespace Drav {

class ObjectPoolItem : public engine::Component {
  CLASS(ObjectPoolItem, engine::Component)
 public:
  engine::Event<> OnEnableEvent, OnDisableEvent;          // whatever switched it
  engine::Event<> OnPoolEnableEvent, OnPoolDisableEvent;  // only through Enable and Disable
  bool IsEnable() const { return Object().ActiveSelf(); }
  void Enable();
  void Disable();

 protected:
  void OnEnable() override { OnEnableEvent(); }
  void OnDisable() override { OnDisableEvent(); }
};

class ObjectPoolSystem : public SingletoneBase<ObjectPoolSystem> {
  CLASS(ObjectPoolSystem, engine::Component)
 public:
  static engine::SceneObject& Instantiate(const engine::SceneObject& protoform, engine::SceneObject* parent = nullptr);
  template <class T>
    requires std::is_base_of_v<engine::Component, T>
  static T& Instantiate(const T& protoform, engine::SceneObject* parent = nullptr) {
    return *Instantiate(protoform.Object(), parent).template Get<T>();
  }
  template <class T>
    requires std::is_base_of_v<engine::Component, T>
  static T& Instantiate(const T& protoform, const engine::Vec3& position, const engine::Quat& rotation,
                        engine::SceneObject* parent = nullptr) {
    T& copy = Instantiate(protoform, parent);
    copy.Object().SetPose(position, rotation);
    return copy;
  }
  // Makes copies ahead, until the pool has this many.
  static void Create(const engine::SceneObject& protoform, engine::SceneObject* parent = nullptr, int poolSize = 1);
  static void Create(const engine::Component& protoform, engine::SceneObject* parent = nullptr, int poolSize = 1) {
    Create(protoform.Object(), parent, poolSize);
  }
  // A pool of its own, also when there is one already; later calls find the older one.
  template <class T>
  static T& CreateNewPoolAndReturnFirst(const T& protoform, engine::SceneObject* parent = nullptr, int amount = 1) {
    return *GetObjInPool(Instance().InitPool(protoform.Object(), amount, parent)).template Get<T>();
  }
  // Puts any object back to the origin and switches it off.
  static void Disable(engine::SceneObject* object);
  static void Disable(engine::Component* component) { Disable(component ? &component->Object() : nullptr); }

 private:
  struct ObjectPool {
    engine::Ref<engine::SceneObject> parrent;
    engine::Ref<const engine::SceneObject> protoform;
    std::vector<engine::Ref<ObjectPoolItem>> Objects;
  };
  ObjectPool* CheckProtoform(const engine::SceneObject& protoform, engine::SceneObject* parent);
  ObjectPool& FindOrCreate(const engine::SceneObject& protoform, engine::SceneObject* parent);
  ObjectPool& InitPool(const engine::SceneObject& protoform, int amount, engine::SceneObject* parent);
  static ObjectPoolItem& CreateItem(ObjectPool& pool);
  static engine::SceneObject& GetObjInPool(ObjectPool& pool);

  std::vector<std::unique_ptr<ObjectPool>> objectPools;
  // The pools of each template, in the order of their creation.
  std::unordered_map<engine::Ref<const engine::SceneObject>, std::vector<ObjectPool*>> m_ByProtoform;
};

}  // namespace Drav
