/*
 * Finds or makes a pool for a template and parent, then hands out its first inactive copy, making
 * another when none is free. Whether a copy is in use isn't stored anywhere but in the active
 * state of its object. The system owns the pools in objectPools, while m_ByProtoform holds plain
 * pointers to the same pools for the lookup by template.
 */
#include "foundation/object_pool_system.h"

namespace Drav {

using engine::SceneObject;

DESCRIBE(ObjectPoolItem) {}
DESCRIBE(ObjectPoolSystem) {}

void ObjectPoolItem::Enable() {
  // Returning early keeps the pool event to real changes of state.
  if (IsEnable()) return;
  Object().SetActive(true);
  OnPoolEnableEvent();
}
void ObjectPoolItem::Disable() {
  if (!IsEnable()) return;
  Object().SetActive(false);
  OnPoolDisableEvent();
}

ObjectPoolSystem::ObjectPool* ObjectPoolSystem::CheckProtoform(const SceneObject& protoform, SceneObject* parent) {
  // Without a wanted parent, the oldest pool that still has a parent is taken. A pool whose parent
  // is gone is passed over, since new copies couldn't be placed under it.
  for (ObjectPool* pool : m_ByProtoform[engine::Ref<const SceneObject>(&protoform)])
    if (pool->parrent && (!parent || pool->parrent == parent)) return pool;
  return nullptr;
}

ObjectPoolSystem::ObjectPool& ObjectPoolSystem::FindOrCreate(const SceneObject& protoform, SceneObject* parent) {
  ObjectPool* pool = CheckProtoform(protoform, parent);
  return pool ? *pool : InitPool(protoform, 0, parent);
}

ObjectPoolSystem::ObjectPool& ObjectPoolSystem::InitPool(const SceneObject& protoform, int amount,
                                                         SceneObject* parent) {
  // The number in the name is the count before this pool is added, so the first pool is New
  // Pool_0.
  if (!parent)
    parent = &engine::world.Create(fmt::format("New Pool_{} - [{}]", objectPools.size(), protoform.Name), &Object());
  // Each pool is allocated on its own, so that the pointers in m_ByProtoform stay valid when the
  // vector grows.
  objectPools.push_back(std::make_unique<ObjectPool>());
  ObjectPool& pool = *objectPools.back();
  pool.parrent = parent;
  pool.protoform = &protoform;
  m_ByProtoform[pool.protoform].push_back(&pool);
  for (int i = 0; i < amount; ++i) CreateItem(pool);
  return pool;
}

ObjectPoolItem& ObjectPoolSystem::CreateItem(ObjectPool& pool) {
  SceneObject& copy = engine::world.Instantiate(*pool.protoform, pool.parrent.get());
  ObjectPoolItem& item = copy.GetOrAdd<ObjectPoolItem>();
  // A new copy has to be switched off, or GetObjInPool would take it for one in use.
  item.Disable();
  pool.Objects.push_back(item);
  return item;
}

SceneObject& ObjectPoolSystem::Instantiate(const SceneObject& protoform, SceneObject* parent) {
  return GetObjInPool(Instance().FindOrCreate(protoform, parent));
}

SceneObject& ObjectPoolSystem::GetObjInPool(ObjectPool& pool) {
  // Copies may have been destroyed from outside; their empty references must go before the loop
  // below dereferences them.
  std::erase_if(pool.Objects, [](const auto& item) { return !item; });
  ObjectPoolItem* free = nullptr;
  for (auto& item : pool.Objects) {
    if (item->IsEnable()) continue;
    free = item.get();
    break;
  }
  if (!free) free = &CreateItem(pool);
  free->Enable();
  return free->Object();
}

void ObjectPoolSystem::Create(const SceneObject& protoform, SceneObject* parent, int poolSize) {
  ObjectPool& pool = Instance().FindOrCreate(protoform, parent);
  while (int(pool.Objects.size()) < poolSize) CreateItem(pool);
}

void ObjectPoolSystem::Disable(SceneObject* object) {
  if (!object) return;
  // The pose is reset but the parent stays. Since the object is switched off directly,
  // OnPoolDisableEvent isn't raised, yet the copy counts as free.
  object->SetPose(engine::Vec3::Zero, {});
  object->SetActive(false);
}

}  // namespace Drav
