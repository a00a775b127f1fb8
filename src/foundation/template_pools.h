#pragma once
// Copies of templates that are reused instead of created and destroyed: list items, markers, views. Each template has
// one pool. A copy that is given back waits, switched off, under the pool's own container; the one that waited longest
// is handed out first.
#include <deque>
#include <memory>
#include <unordered_map>

#include "foundation/collections.h"

namespace Kelto::Utils {

class ObjectPool;

class ScenodePoolItem : public engine::Component {  // on every copy: where it belongs
  CLASS(ScenodePoolItem, engine::Component)
 public:
  void Initialize(engine::Ref<const engine::SceneObject> originalProtoform, ObjectPool* parentPool) {
    OriginalProtoform = originalProtoform;
    ParentPool = parentPool;
  }
  void Return();
  engine::Ref<const engine::SceneObject> OriginalProtoform;
  ObjectPool* ParentPool = nullptr;
};

class ObjectPool {
 public:
  ObjectPool(const engine::SceneObject& protoform, engine::SceneObject& parent, int initialCount);
  engine::SceneObject& GetObject(engine::SceneObject* parent, bool worldPositionStays = false);
  void ReturnObject(engine::SceneObject& object);  // a second call changes nothing
  void CreateObjects(int count);                   // ahead of their use
  void Clear();                                    // destroys all copies, also those in use
  int TotalCount() const { return int(_allObjects.size()); }
  int AvailableCount() const { return int(_availableObjects.size()); }
  int ActiveCount() const { return TotalCount() - AvailableCount(); }
  engine::SceneObject& Parent() const { return *_parent; }

 private:
  void CreateObject();
  void DropDestroyed();

  engine::Ref<const engine::SceneObject> _protoform;
  engine::Ref<engine::SceneObject> _parent;
  std::deque<engine::Ref<engine::SceneObject>> _availableObjects;
  std::vector<engine::Ref<engine::SceneObject>> _allObjects;
};

class ObjectPoolManager : public engine::Component {
  CLASS(ObjectPoolManager, engine::Component)
 public:
  static ObjectPoolManager& Instance();  // of this scene; made when there is none
  static void CreatePool(const engine::SceneObject& protoform, int count = 1);
  static engine::SceneObject& Get(const engine::SceneObject& protoform, engine::SceneObject* parent = nullptr,
                                  bool worldPositionStays = false);
  template <class T>
    requires std::is_base_of_v<engine::Component, T>
  static T& Get(const T& protoform, engine::SceneObject* parent = nullptr, bool worldPositionStays = false) {
    return *Get(protoform.Object(), parent, worldPositionStays).template Get<T>();
  }
  static void ReturnObject(engine::SceneObject* object);
  static void ReturnObject(engine::Component* component) {
    if (component) ReturnObject(&component->Object());
  }
  template <class C> static void ReturnObjects(const C& objects) {
    CollectionHelper::ForEachSafe(objects, [](const auto& object) { ReturnObject(&*object); });
  }
  static void ClearPool(const engine::SceneObject& protoform);
  static void ClearAllPools();
  static int GetActiveCount(const engine::SceneObject& protoform);
  static int GetTotalCount(const engine::SceneObject& protoform);

 protected:
  void OnCreate() override;

 private:
  engine::SceneObject& CreatePoolParent(const std::string& protoformName);
  ObjectPool* FindPool(const engine::SceneObject& protoform);
  static inline engine::Ref<ObjectPoolManager> _instance;
  std::unordered_map<engine::Ref<const engine::SceneObject>, std::unique_ptr<ObjectPool>> _pools;
};

}  // namespace Kelto::Utils
