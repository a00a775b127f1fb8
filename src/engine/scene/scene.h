#pragma once
// Scene objects, their components, and the world that steps them.
//
// Hooks run only while the object is active and the component enabled, in this order:
//   OnCreate (once) > OnEnable > OnStart (once, before the first step) > OnPhysicsStep, OnUpdate, OnLateUpdate
//   > OnDisable > OnDestroy (only after OnCreate).
// Derived classes keep hooks protected when others derive from them. An exception that leaves a hook is logged, and the
// frame goes on.
#include "engine/core/event.h"
#include "engine/core/log.h"
#include "engine/loop/task.h"
#include "engine/math/rotation.h"
#include "engine/types/type.h"

namespace engine {

class SceneObject;

class Component : public Living {
  CLASS(Component, void)
 public:
  SceneObject& Object() const { return *m_Object; }
  const TypeInfo& Type() const { return *m_Type; }
  template <class T> T* Get() const;  // of the same object

  bool Enabled() const { return m_Enabled; }
  void SetEnabled(bool enabled);              // hooks run inside
  bool Running() const { return m_Running; }  // enabled, and the object is active in the hierarchy

  RoutineHandle StartRoutine(Routine routine);  // its first step runs inside; refused while the object is inactive
  void StopRoutines();

 protected:
  Component() = default;  // constructors touch nothing outside the component
  virtual void OnCreate() {}
  virtual void OnEnable() {}
  virtual void OnStart() {}
  virtual void OnPhysicsStep() {}
  virtual void OnUpdate() {}
  virtual void OnLateUpdate() {}
  virtual void OnDisable() {}
  virtual void OnDestroy() {}
  // The object got another parent; a child came, went, moved among its siblings, or was switched on or off. They also
  // reach components that are switched off.
  virtual void OnParentChanged() {}
  virtual void OnChildrenChanged() {}

  template <class C> static constexpr bool Overrides(void (C::*)()) { return !std::is_same_v<C, Component>; }

 private:
  friend class SceneObject;
  friend class World;
  friend struct ComponentCast;

  SceneObject* m_Object = nullptr;
  const TypeInfo* m_Type = nullptr;
  Link m_Routines;
  uint32_t m_LivingAt = 0, m_SteppedAt = 0;  // places in the lists of the type
  bool m_Enabled = true, m_Created = false, m_Running = false, m_Started = false;
  bool m_AwaitsStart = false, m_Listed = false, m_Dying = false, m_Destroyed = false;
};

// From a component to a class or interface: one dynamic_cast for each pair of classes, then a look into a table.
struct ComponentCast {
  static constexpr int32_t Unknown = INT32_MIN, None = INT32_MIN + 1;
  template <class T> static inline std::vector<int32_t> s_Offsets;

  template <class T> static T* To(Component* component) {
    auto& offsets = s_Offsets<T>;
    uint32_t type = component->m_Type->Index;
    if (type >= offsets.size()) offsets.resize(AllTypes().size(), Unknown);
    char* start = reinterpret_cast<char*>(component);
    if (offsets[type] == Unknown) {
      T* target = dynamic_cast<T*>(component);
      offsets[type] = target ? int32_t(reinterpret_cast<char*>(target) - start) : None;
    }
    return offsets[type] == None ? nullptr : reinterpret_cast<T*>(start + offsets[type]);
  }
};

class SceneObject final : public Living {
 public:
  std::string Name, Tag;
  int Layer = 0;

  bool ActiveSelf() const { return m_ActiveSelf; }
  bool Active() const { return m_Active; }  // in the hierarchy
  void SetActive(bool active);              // create, enable and disable hooks of the whole tree run inside

  SceneObject* Parent() const { return m_Parent; }
  void SetParent(SceneObject* parent, bool keepWorldPose = true);  // nullptr: root; also saves it from a dying tree
  SceneObject& Root();
  std::vector<SceneObject*> Children() const;  // a copy, safe while children come and go
  int ChildCount() const { return m_ChildCount; }
  SceneObject* FirstChild() const { return m_FirstChild; }
  SceneObject* NextSibling() const { return m_Next; }
  SceneObject* FindChild(std::string_view name) const;  // depth first, inactive ones too
  int SiblingIndex() const;
  void SetSiblingIndex(int index);
  void Persist();  // becomes a root that survives scene changes

  // The pose. World scale multiplies along each axis; a turned child of an unevenly scaled parent isn't sheared.
  const Vec3& LocalPosition() const { return m_LocalPosition; }
  const Quat& LocalRotation() const { return m_LocalRotation; }
  const Vec3& LocalScale() const { return m_LocalScale; }
  void SetLocalPosition(const Vec3& position);
  void SetLocalRotation(const Quat& rotation);
  void SetLocalScale(const Vec3& scale);
  const Vec3& Position() const { return Placed().m_Position; }
  const Quat& Rotation() const { return Placed().m_Rotation; }
  const Vec3& Scale() const { return Placed().m_Scale; }
  engine::Pose Pose() const { return {Position(), m_Rotation}; }
  void SetPosition(const Vec3& position) { SetPose(position, Rotation()); }
  void SetRotation(const Quat& rotation) { SetPose(Position(), rotation); }
  void SetPose(const Vec3& position, const Quat& rotation);
  void SetPose(const engine::Pose& pose) { SetPose(pose.Position, pose.Rotation); }
  Vec3 Forward() const { return Rotation() * Vec3::Forward; }
  Vec3 Up() const { return Rotation() * Vec3::Up; }
  Vec3 Right() const { return Rotation() * Vec3::Right; }
  Vec3 ToWorld(const Vec3& localPoint) const { return Position() + m_Rotation * (m_Scale * localPoint); }
  Vec3 ToLocal(const Vec3& worldPoint) const;
  Mat4 Matrix() const { return Mat4::Transform(Position(), m_Rotation, m_Scale); }
  void SetWatched(bool watched) { m_Watched = watched; }           // World::MovedObjects lists it whenever it moves
  uint32_t PoseVersion() const { return Placed().m_PoseVersion; }  // another number after each change of the world pose

  // Searches skip what is being destroyed. Order: depth first, self first, components in the order they were added.
  const std::vector<Component*>& Components() const { return m_Components; }
  template <class T> T* Get() const {
    for (Component* component : m_Components)
      if (!component->m_Dying)
        if (T* found = ComponentCast::To<T>(component)) return found;
    return nullptr;
  }
  template <class T> T* GetInParents() const {  // self included
    for (auto* object = this; object; object = object->m_Parent)
      if (T* found = object->Get<T>()) return found;
    return nullptr;
  }
  template <class T> T* GetInChildren(bool inactive = true) const {  // self included
    if (!inactive && !m_Active) return nullptr;
    if (T* found = Get<T>()) return found;
    for (auto* child = m_FirstChild; child; child = child->m_Next)
      if (T* found = child->GetInChildren<T>(inactive)) return found;
    return nullptr;
  }
  template <class T> void Collect(std::vector<T*>& found, bool inactive = true) const {
    if (!inactive && !m_Active) return;
    for (Component* component : m_Components)
      if (!component->m_Dying)
        if (T* match = ComponentCast::To<T>(component)) found.push_back(match);
    for (auto* child = m_FirstChild; child; child = child->m_Next) child->Collect(found, inactive);
  }
  template <class T> std::vector<T*> GetAllInChildren(bool inactive = true) const {
    std::vector<T*> found;
    Collect(found, inactive);
    return found;
  }

  // Create and enable hooks run inside, after `prepare`.
  template <class T, class F> T& Add(F prepare) {
    static_assert(std::is_same_v<typename T::Self, T>, "CLASS(...) is missing in this class");
    T& component = static_cast<T&>(Construct(T::StaticType()));
    prepare(component);
    Admit(component);
    return component;
  }
  template <class T> T& Add() {
    return Add<T>([](T&) {});
  }
  template <class T> T& GetOrAdd() {
    T* found = Get<T>();
    return found ? *found : Add<T>();
  }
  Component& Add(const TypeInfo& type);
  void AddCompanions(const TypeInfo& type);  // the components that this class needs, when missing

 private:
  friend class World;
  friend class Component;

  Component& Construct(const TypeInfo& type);
  void Admit(Component& component);
  void LinkTo(SceneObject* parent, SceneObject* before);
  void Unlink();
  void TellChildrenChanged();
  const SceneObject& Placed() const {
    if (m_Moved) Place();
    return *this;
  }
  void Place() const;
  void Moved();

  SceneObject *m_Parent = nullptr, *m_FirstChild = nullptr, *m_LastChild = nullptr;
  SceneObject *m_Previous = nullptr, *m_Next = nullptr;
  int m_ChildCount = 0;
  std::vector<Component*> m_Components;
  Vec3 m_LocalPosition, m_LocalScale = Vec3::One;
  Quat m_LocalRotation;
  mutable Vec3 m_Position, m_Scale = Vec3::One;  // in the world, while m_Moved is false
  mutable Quat m_Rotation;
  mutable uint32_t m_PoseVersion = 0;
  mutable bool m_Moved = false;
  bool m_ActiveSelf = true, m_Active = false, m_Persistent = false;
  bool m_Watched = false;
  bool m_Stored = false;  // part of a template: no search finds it and no hook reaches it
  bool m_Dying = false;
};

template <class T> T* Component::Get() const { return m_Object->Get<T>(); }

class World {
 public:
  SceneObject& Create(std::string name = {}, SceneObject* parent = nullptr);

  // Copies a tree from the scene or a template: described fields, with references inside the tree turned to the copies.
  SceneObject& Instantiate(const SceneObject& source, SceneObject* parent = nullptr);
  SceneObject& Instantiate(const SceneObject& source, const Vec3& position, const Quat& rotation,
                           SceneObject* parent = nullptr);
  template <class T> T& Instantiate(const T& component, SceneObject* parent = nullptr) {
    return *Instantiate(component.Object(), parent).template Get<T>();
  }

  // Disable and destroy hooks run inside. Afterwards every Ref to the object, its components and children is none, and
  // no search finds them; only the memory stays until the end of the frame, so that callers further up may finish.
  void Destroy(SceneObject* object);
  void Destroy(Component* component);

  // The first living component of a class or interface: by its class's first use, then by age. Takes constant time.
  template <class T> T* FindFirst(bool inactive = true) {
    for (const TypeInfo* type : TypesOf<T>())
      for (Component* component : type->Living.Items)
        if (component && Found(*component, inactive)) return ComponentCast::To<T>(component);
    return nullptr;
  }
  template <class T> std::vector<T*> FindAll(bool inactive = false) {
    std::vector<T*> result;
    for (const TypeInfo* type : TypesOf<T>())
      for (Component* component : type->Living.Items)
        if (component && Found(*component, inactive)) result.push_back(ComponentCast::To<T>(component));
    return result;
  }
  SceneObject* FindObject(std::string_view name) const;  // among active ones, depth first

  // One turn: [starts, physics hooks, Simulate, physics waits] as often as time asks for, then starts, updates, posted
  // calls, tasks and routines, late updates, end-of-frame waits; then cancelled tasks unwind and memory is freed.
  void Frame(double deltaTime);
  std::function<void(float step)> Simulate;
  double OwedTime() const { return m_OwedTime; }  // since the last physics step
  std::vector<Ref<SceneObject>> MovedObjects;     // watched ones, since somebody last emptied the list
  Event<> OnQuit;

  void ClearScene();  // destroys all roots but persistent ones
  void Quit();        // raises OnQuit, destroys everything and ends all tasks
  int ObjectCount() const { return m_ObjectCount; }

  // For loaders: objects of templates, and finished trees that join the scene together.
  SceneObject& Store(SceneObject* parent = nullptr);
  SceneObject& StoreCopy(const SceneObject& source, SceneObject* parent = nullptr);
  void DropStored(SceneObject& object);
  void Admit(const std::vector<SceneObject*>& roots, SceneObject* parent = nullptr);

 private:
  friend class SceneObject;
  friend class Component;
  using Hook = void (Component::*)();

  template <class T> const std::vector<const TypeInfo*>& TypesOf() {  // of those that ever had a component in the world
    static size_t seen = 0;
    static std::vector<const TypeInfo*> types;
    for (; seen < m_UsedTypes.size(); ++seen)
      if (ComponentCast::To<T>(Prototype(*m_UsedTypes[seen]))) types.push_back(m_UsedTypes[seen]);
    return types;
  }
  static Component* Prototype(const TypeInfo& type);
  static bool Found(const Component& component, bool inactive) {
    return !component.m_Dying && (inactive || component.m_Object->m_Active);
  }

  void Call(Component& component, Hook hook, const char* name);
  void Enlist(Component& component);
  void Unlist(Component& component);
  void BeginSteps(Component& component);
  void EndSteps(Component& component);
  void Enable(Component& component);
  void Disable(Component& component);
  void Activate(const std::vector<SceneObject*>& roots);
  void Deactivate(SceneObject& root);
  void RunStarts();
  void Step(unsigned which, Hook hook, const char* name);
  void Bury(Component& component);
  void Bury(SceneObject& object);
  void Revive(SceneObject& object);
  void Sweep();
  SceneObject& Copy(const SceneObject& source);
  SceneObject& CopyWithFields(const SceneObject& source);

  SceneObject *m_FirstRoot = nullptr, *m_LastRoot = nullptr;
  std::vector<const TypeInfo*> m_UsedTypes;
  std::vector<Component*> m_AwaitStart, m_DeadComponents;
  std::vector<SceneObject*> m_DeadObjects;
  double m_OwedTime = 0;
  int m_ObjectCount = 0;
};
extern World world;

}  // namespace engine
