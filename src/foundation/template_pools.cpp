/*
 * Keeps reusable copies of template objects in one ObjectPool for each template, and a manager
 * component finds the pool by its template. Get makes the pool at first need and takes a copy from
 * it; ReturnObject reads the template from the ScenodePoolItem on the copy and queues it again. A
 * pool lists all its copies and, separately, the waiting ones; the difference counts as in use.
 * References read as empty once their object is destroyed, which is how the code notices what went
 * away with a scene.
 */
#include "foundation/template_pools.h"

#include <algorithm>

namespace Kelto::Utils {

using engine::SceneObject;

DESCRIBE(ScenodePoolItem) {}
DESCRIBE(ObjectPoolManager) {}

void ScenodePoolItem::Return() { ObjectPoolManager::ReturnObject(&Object()); }

ObjectPool::ObjectPool(const SceneObject& protoform, SceneObject& parent, int initialCount)
    : _protoform(&protoform), _parent(parent) {
  CreateObjects(initialCount);
}

void ObjectPool::CreateObjects(int count) {
  for (int i = 0; i < count; ++i) CreateObject();
}

// A new copy enters both lists, so it counts as available until GetObject takes it from the queue.
void ObjectPool::CreateObject() {
  SceneObject& copy = engine::world.Instantiate(*_protoform, _parent.get());
  copy.SetActive(false);
  copy.GetOrAdd<ScenodePoolItem>().Initialize(_protoform, this);
  _allObjects.push_back(copy);
  _availableObjects.push_back(copy);
}

// Both lists are swept together, because ActiveCount is the difference of their sizes.
void ObjectPool::DropDestroyed() {
  auto gone = [](const engine::Ref<SceneObject>& object) { return !object; };
  std::erase_if(_allObjects, gone);
  std::erase_if(_availableObjects, gone);
}

SceneObject& ObjectPool::GetObject(SceneObject* parent, bool worldPositionStays) {
  while (!_availableObjects.empty() && !_availableObjects.front()) DropDestroyed();
  // An empty queue grows the pool by one copy, so a request is never refused and the initial count
  // is no limit.
  if (_availableObjects.empty()) CreateObject();
  SceneObject& object = *_availableObjects.front();
  _availableObjects.pop_front();
  object.SetActive(true);
  object.SetParent(parent, worldPositionStays);
  return object;
}

void ObjectPool::ReturnObject(SceneObject& object) {
  object.SetActive(false);
  object.SetParent(_parent.get(), false);
  object.SetLocalPosition(engine::Vec3::Zero);
  object.SetLocalRotation({});
  // A copy that was queued twice would be handed to two borrowers at once and would lower
  // ActiveCount twice.
  if (std::find(_availableObjects.begin(), _availableObjects.end(), engine::Ref<SceneObject>(object)) ==
      _availableObjects.end())
    _availableObjects.push_back(object);
}

void ObjectPool::Clear() {
  // The lists are emptied before anything is destroyed, so code that runs during the destruction
  // finds no old copies in them.
  auto all = std::move(_allObjects);
  _allObjects.clear();
  _availableObjects.clear();
  for (auto& object : all) engine::world.Destroy(object.get());
}

ObjectPoolManager& ObjectPoolManager::Instance() {
  // The cached reference is empty at first and again after the manager was destroyed, so the
  // search and the creation are repeated then.
  if (!_instance) _instance = engine::world.FindFirst<ObjectPoolManager>(false);
  if (!_instance) _instance = engine::world.Create("ObjectPoolManager").Add<ObjectPoolManager>();
  return *_instance;
}
// A second manager removes its whole object. One that finds none registered doesn't register
// itself; Instance does that.
void ObjectPoolManager::OnCreate() {
  if (_instance && _instance != this) engine::world.Destroy(&Object());
}

ObjectPool* ObjectPoolManager::FindPool(const SceneObject& protoform) {
  auto found = _pools.find(engine::Ref<const SceneObject>(&protoform));
  return found == _pools.end() ? nullptr : found->second.get();
}
SceneObject& ObjectPoolManager::CreatePoolParent(const std::string& protoformName) {
  return engine::world.Create("Pool_" + protoformName, &Object());
}
void ObjectPoolManager::CreatePool(const SceneObject& protoform, int count) {
  ObjectPoolManager& manager = Instance();
  // An existing pool is left alone, so `count` matters only in the call that creates it.
  if (manager.FindPool(protoform)) return;
  SceneObject& container = manager.CreatePoolParent(protoform.Name);
  manager._pools[engine::Ref<const SceneObject>(&protoform)] =
      std::make_unique<ObjectPool>(protoform, container, count);
}
SceneObject& ObjectPoolManager::Get(const SceneObject& protoform, SceneObject* parent, bool worldPositionStays) {
  // Guarantees that FindPool on the next line returns a pool.
  CreatePool(protoform);
  return Instance().FindPool(protoform)->GetObject(parent, worldPositionStays);
}

// The pool is looked up by template and not through ParentPool, a raw pointer that dangles once
// the pool is erased.
void ObjectPoolManager::ReturnObject(SceneObject* object) {
  if (!object) return;
  auto* item = object->Get<ScenodePoolItem>();
  if (!item) {
    engine::LogError("Object {} does not have ObjectPoolItem Component!!!", object->Name);
    return;
  }
  // The pool itself may be gone, together with a scene.
  ObjectPool* pool = item->OriginalProtoform ? Instance().FindPool(*item->OriginalProtoform) : nullptr;
  if (pool)
    pool->ReturnObject(*object);
  else
    engine::LogError("Pool for Protoform {} not Found!!!",
                     item->OriginalProtoform ? item->OriginalProtoform->Name : "Null");
}

static void ReportUsed(const SceneObject* protoform, const ObjectPool& pool) {
  if (pool.ActiveCount() > 0)
    engine::LogError("Destroying pool for {} with {} Active Objects!!!", protoform ? protoform->Name : "Null",
                     pool.ActiveCount());
}
void ObjectPoolManager::ClearPool(const SceneObject& protoform) {
  ObjectPoolManager& manager = Instance();
  ObjectPool* pool = manager.FindPool(protoform);
  if (!pool) return;
  ReportUsed(&protoform, *pool);
  pool->Clear();
  // The container is reached through the pool, so it must be destroyed before the erase below
  // frees the pool.
  engine::world.Destroy(&pool->Parent());
  manager._pools.erase(engine::Ref<const SceneObject>(&protoform));
}
void ObjectPoolManager::ClearAllPools() {
  ObjectPoolManager& manager = Instance();
  // The map is emptied first, so that a lookup made while copies are being destroyed finds no pool
  // that is about to go.
  auto pools = std::move(manager._pools);
  manager._pools.clear();
  for (auto& [protoform, pool] : pools) {
    ReportUsed(protoform.get(), *pool);
    pool->Clear();
  }
  for (SceneObject* child : manager.Object().Children()) engine::world.Destroy(child);
}
// Asking may create the manager, but never a pool: an unknown template gives 0. With 5 copies of
// which 3 wait, the answer is 2.
int ObjectPoolManager::GetActiveCount(const SceneObject& protoform) {
  ObjectPool* pool = Instance().FindPool(protoform);
  return pool ? pool->ActiveCount() : 0;
}
int ObjectPoolManager::GetTotalCount(const SceneObject& protoform) {
  ObjectPool* pool = Instance().FindPool(protoform);
  return pool ? pool->TotalCount() : 0;
}

}  // namespace Kelto::Utils
