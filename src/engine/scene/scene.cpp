/*
 * Keeps the tree of scene objects and leads their components through life: created, enabled,
 * started, stepped, disabled, destroyed. Objects change flags and links, then hand over to the
 * global world, which gathers the components concerned and calls their hooks. Frame drives the
 * rest: waiting starts, physics steps, updates, and last Sweep. Hooks may add, move or destroy
 * nearly anything, so flags are set before a hook is called and checked again after it. Dead
 * components and objects keep their memory until Sweep, which is why plain pointers gathered
 * earlier in a frame can still be read.
 */
#include "engine/scene/scene.h"

#include <algorithm>

namespace engine {

World world;
DESCRIBE(Component) {}

// ---- Components ----

void Component::SetEnabled(bool enabled) {
  // Without a change no hook is called. The flag is also kept while the object is inactive, where
  // Enable declines; Activate reads it later.
  if (m_Enabled == enabled) return;
  m_Enabled = enabled;
  if (enabled)
    world.Enable(*this);
  else
    world.Disable(*this);
}

// Needs an active object but not an enabled component: disabling a component alone leaves its
// routines running. They end when the object is deactivated or the component is buried.
RoutineHandle Component::StartRoutine(Routine routine) {
  if (m_Object && m_Object->m_Active && !m_Dying) return routine.Start(m_Routines);
  LogError("{}: a routine was not started, because '{}' is inactive", m_Type ? m_Type->Name : "component",
           m_Object ? m_Object->Name : "");
  return {};
}

void Component::StopRoutines() {
  // The head of the list is read anew on each pass, and a routine leaves the list before it ends,
  // so no pass depends on a neighbour that may be gone.
  while (m_Routines.Linked()) {
    auto* routine = static_cast<RoutineState*>(m_Routines.Next);
    routine->Unlink();
    routine->End();
  }
}

// Attaches a component without telling it anything: no list of the world knows it and no hook has
// run. Admit does that part, so fields can be filled in between.
Component& SceneObject::Construct(const TypeInfo& type) {
  AllTypes();  // numbers the classes, by which ComponentCast tells them apart
  // Companions are added completely before the component exists, so in an active object their
  // OnCreate runs ahead of its own. Stored objects get none here.
  if (!m_Stored) AddCompanions(type);
  auto* component = static_cast<Component*>(type.Create());
  component->m_Type = &type;
  component->m_Object = this;
  m_Components.push_back(component);
  return *component;
}

void SceneObject::Admit(Component& component) {
  if (m_Stored) return;
  world.Enlist(component);
  // In an inactive object OnCreate is put off until World::Activate finds m_Created still false.
  if (!m_Active || m_Dying) return;
  // Set before the call, so that an activation from inside OnCreate doesn't create it a second
  // time. Enable then checks whether the component is still alive and wanted.
  component.m_Created = true;
  world.Call(component, &Component::OnCreate, "OnCreate");
  world.Enable(component);
}

Component& SceneObject::Add(const TypeInfo& type) {
  Component& component = Construct(type);
  Admit(component);
  return component;
}

void SceneObject::AddCompanions(const TypeInfo& type) {
  for (auto* companion : type.Companions) {
    const TypeInfo& needed = *companion();
    // A dying component doesn't count as present, since it is about to leave the object.
    bool present = std::ranges::any_of(
        m_Components, [&](Component* component) { return !component->m_Dying && component->m_Type->Is(needed); });
    if (!present) Add(needed);
  }
}

// ---- The tree ----

void SceneObject::LinkTo(SceneObject* parent, SceneObject* before) {
  // These are references to the pointers themselves, so the same lines serve children and roots.
  // The object must not be linked anywhere, and before must be a child of the same parent; null
  // appends at the end. Active and stored flags are left to the caller.
  SceneObject*& first = parent ? parent->m_FirstChild : world.m_FirstRoot;
  SceneObject*& last = parent ? parent->m_LastChild : world.m_LastRoot;
  m_Parent = parent;
  m_Next = before;
  m_Previous = before ? before->m_Previous : last;
  (m_Previous ? m_Previous->m_Next : first) = this;
  (m_Next ? m_Next->m_Previous : last) = this;
  if (parent) ++parent->m_ChildCount;
  // The world pose depends on the parent, so a new place in the tree makes the cached one stale.
  Moved();
}

void SceneObject::Unlink() {
  SceneObject*& first = m_Parent ? m_Parent->m_FirstChild : world.m_FirstRoot;
  SceneObject*& last = m_Parent ? m_Parent->m_LastChild : world.m_LastRoot;
  (m_Previous ? m_Previous->m_Next : first) = m_Next;
  (m_Next ? m_Next->m_Previous : last) = m_Previous;
  if (m_Parent) --m_Parent->m_ChildCount;
  m_Parent = m_Previous = m_Next = nullptr;
}

void SceneObject::TellChildrenChanged() {
  if (m_Dying || m_Stored) return;
  // Counts by index and reads the size each time, because a hook may add components and so move
  // the vector's memory.
  for (size_t i = 0; i < m_Components.size(); ++i)
    if (!m_Components[i]->m_Dying) world.Call(*m_Components[i], &Component::OnChildrenChanged, "OnChildrenChanged");
}

SceneObject& SceneObject::Root() {
  SceneObject* object = this;
  while (object->m_Parent) object = object->m_Parent;
  return *object;
}

std::vector<SceneObject*> SceneObject::Children() const {
  std::vector<SceneObject*> children;
  children.reserve(size_t(m_ChildCount));
  for (auto* child = m_FirstChild; child; child = child->m_Next) children.push_back(child);
  return children;
}

// Searches depth first: a child, then everything below it, then its next sibling. Inactive objects
// are found as well, unlike in World::FindObject.
SceneObject* SceneObject::FindChild(std::string_view name) const {
  for (auto* child = m_FirstChild; child; child = child->m_Next) {
    if (child->Name == name) return child;
    if (SceneObject* found = child->FindChild(name)) return found;
  }
  return nullptr;
}

int SceneObject::SiblingIndex() const {
  int index = 0;
  for (auto* sibling = m_Previous; sibling; sibling = sibling->m_Previous) ++index;
  return index;
}

void SceneObject::SetSiblingIndex(int index) {
  SceneObject* parent = m_Parent;
  Unlink();
  // The index counts among the other siblings, as this one is unlinked already. With A, B, C,
  // moving A to 1 skips B and links before C, giving B, A, C. Zero or less means first, too large
  // means last.
  SceneObject* before = parent ? parent->m_FirstChild : world.m_FirstRoot;
  while (index-- > 0 && before) before = before->m_Next;
  LinkTo(parent, before);
  if (parent) parent->TellChildrenChanged();
}

void SceneObject::SetActive(bool active) {
  if (m_ActiveSelf == active) return;
  m_ActiveSelf = active;
  // Stored and dying objects just remember the flag. So does one below an inactive parent; Gather
  // looks at it when the parent is activated.
  if (m_Stored || m_Dying) return;
  // Hooks may destroy the parent or move this object away, so the former parent is held by a Ref
  // that can be tested afterwards.
  Ref<SceneObject> parent = m_Parent;
  if (active && (!m_Parent || m_Parent->m_Active))
    world.Activate({this});
  else if (!active && m_Active)
    world.Deactivate(*this);
  if (parent) parent->TellChildrenChanged();
}

void SceneObject::SetParent(SceneObject* parent, bool keepWorldPose) {
  if (parent == m_Parent) return;
  // Walks up from the new parent; meeting this object there would close a circle, and every walk
  // up or down the tree would run forever.
  for (auto* ancestor = parent; ancestor; ancestor = ancestor->m_Parent)
    if (ancestor == this) return LogError("'{}' can't become a child of itself", Name);

  // Read before Unlink, while the old parent still takes part in the world values.
  engine::Pose pose = Pose();
  Vec3 scale = Scale();
  Ref<SceneObject> before = m_Parent;
  Unlink();
  LinkTo(parent, nullptr);
  m_Persistent = false;
  if (keepWorldPose) {
    // The local scale is the wanted one divided by the parent's: 6 below a parent of 2 becomes 3.
    // Where the parent's is 0, no factor fits and the value stays 6.
    auto divide = [](float a, float b) { return b != 0 ? a / b : a; };
    Vec3 above = parent ? parent->Scale() : Vec3::One;
    m_LocalScale = {divide(scale.x, above.x), divide(scale.y, above.y), divide(scale.z, above.z)};
    SetPose(pose);
  }

  // A hook may save an object from a dying tree by moving it out. Below another dying parent it
  // stays doomed. This must precede the next line, which reads m_Dying.
  if (m_Dying && !(parent && parent->m_Dying)) world.Revive(*this);
  bool active = m_ActiveSelf && !m_Dying && (!parent || parent->m_Active);
  // The hooks below can destroy this very object, so members are touched afterwards only if self
  // still holds.
  Ref<SceneObject> self = this;
  if (active && !m_Active)
    world.Activate({this});
  else if (!active && m_Active)
    world.Deactivate(*this);
  if (self)
    for (size_t i = 0; i < m_Components.size(); ++i)
      if (!m_Components[i]->m_Dying) world.Call(*m_Components[i], &Component::OnParentChanged, "OnParentChanged");
  if (before) before->TellChildrenChanged();
  if (self && m_Parent) m_Parent->TellChildrenChanged();
}

void SceneObject::Persist() {
  SetParent(nullptr);
  // Comes after SetParent, which clears the flag on each real move. Just roots can be persistent,
  // and ClearScene looks at the flag of roots alone.
  m_Persistent = true;
}

// ---- Poses ----

void SceneObject::Moved() {
  // This rule keeps repeated moves cheap: a marked object has no unmarked one below it. Place
  // keeps it by settling the parent first.
  if (m_Moved) return;  // then everything below is marked, too
  m_Moved = true;
  if (m_Watched) world.MovedObjects.push_back(this);
  for (auto* child = m_FirstChild; child; child = child->m_Next) child->Moved();
}

// Computes the world pose from the local one. With a parent at x 10, unrotated and scaled by 2, a
// local x of 1 gives 10 + 2 * 1 = 12. The version rises with each computation, also if the result
// is the same.
void SceneObject::Place() const {
  if (m_Parent) {
    const SceneObject& parent = m_Parent->Placed();
    m_Position = parent.m_Position + parent.m_Rotation * (parent.m_Scale * m_LocalPosition);
    m_Rotation = parent.m_Rotation * m_LocalRotation;
    m_Scale = parent.m_Scale * m_LocalScale;
  } else {
    m_Position = m_LocalPosition;
    m_Rotation = m_LocalRotation;
    m_Scale = m_LocalScale;
  }
  m_Moved = false;
  ++m_PoseVersion;
}

void SceneObject::SetLocalPosition(const Vec3& position) {
  m_LocalPosition = position;
  Moved();
}
void SceneObject::SetLocalRotation(const Quat& rotation) {
  m_LocalRotation = rotation;
  Moved();
}
void SceneObject::SetLocalScale(const Vec3& scale) {
  m_LocalScale = scale;
  Moved();
}

// Takes world values and stores them relative to the parent. The scale isn't touched.
void SceneObject::SetPose(const Vec3& position, const Quat& rotation) {
  m_LocalPosition = m_Parent ? m_Parent->ToLocal(position) : position;
  m_LocalRotation = m_Parent ? Inverse(m_Parent->Rotation()) * rotation : rotation;
  Moved();
}

// Undoes Place in reverse order: move, rotate, then divide by the scale. For the parent at x 10
// with scale 2, the point 12 becomes 1. An axis scaled to 0 gives 0 instead of a division by zero.
Vec3 SceneObject::ToLocal(const Vec3& worldPoint) const {
  Vec3 point = Inverse(Rotation()) * (worldPoint - Position());
  auto divide = [](float a, float b) { return b != 0 ? a / b : 0; };
  return {divide(point.x, m_Scale.x), divide(point.y, m_Scale.y), divide(point.z, m_Scale.z)};
}

// ---- Lists of components ----

static uint32_t Append(TypeInfo::List& list, Component* component) {
  list.Items.push_back(component);
  return uint32_t(list.Items.size() - 1);
}
// Leaves a hole instead of closing up, so the places that other components remember stay right and
// a Step under way isn't disturbed.
static void Remove(TypeInfo::List& list, uint32_t at) {
  list.Items[at] = nullptr;
  ++list.Holes;
}
template <class F> static void CloseHoles(TypeInfo::List& list, F setPlace) {
  // Waits until there are 16 holes or they make up half the list: 3 of 10 stay, 5 of 10 are
  // closed. The order of the rest is kept, and setPlace tells each its new index.
  if (list.Holes == 0 || (list.Holes < 16 && list.Holes * 2 < list.Items.size())) return;
  size_t count = 0;
  for (Component* component : list.Items) {
    if (!component) continue;
    setPlace(*component, uint32_t(count));
    list.Items[count++] = component;
  }
  list.Items.resize(count);
  list.Holes = 0;
}

void World::Enlist(Component& component) {
  const TypeInfo& type = *component.m_Type;
  // A list can be empty again after its holes were closed, so the search prevents a second entry.
  // It is skipped while the list has items, for then the type is known.
  if (type.Living.Items.empty() && std::ranges::find(m_UsedTypes, &type) == m_UsedTypes.end())
    m_UsedTypes.push_back(&type);
  component.m_LivingAt = Append(type.Living, &component);
  component.m_Listed = true;
}
void World::Unlist(Component& component) {
  if (component.m_Listed) Remove(component.m_Type->Living, component.m_LivingAt);
  component.m_Listed = false;
}
// A component with step hooks is in the stepped list exactly while it is both running and started;
// m_SteppedAt has a meaning only then.
void World::BeginSteps(Component& component) {
  if (component.m_Type->Hooks) component.m_SteppedAt = Append(component.m_Type->Stepped, &component);
}
void World::EndSteps(Component& component) {
  if (component.m_Type->Hooks && component.m_Started) Remove(component.m_Type->Stepped, component.m_SteppedAt);
}

Component* World::Prototype(const TypeInfo& type) {
  auto* component = static_cast<Component*>(const_cast<void*>(type.Defaults()));
  component->m_Type = &type;
  return component;
}

// ---- Hooks ----

void World::Call(Component& component, Hook hook, const char* name) {
  // An error in one hook is logged and the others go on. The flags were set before, so a failed
  // OnCreate or OnStart isn't tried again.
  try {
    (component.*hook)();
  } catch (...) {
    LogError("error in {}.{} of '{}': {}", component.m_Type->Name, name, component.m_Object->Name, CurrentError());
  }
}

void World::Enable(Component& component) {
  // m_Running means created, enabled and in an active object. As it is checked first, callers may
  // call this freely without a second OnEnable.
  if (component.m_Running || !component.m_Created || !component.m_Enabled) return;
  if (component.m_Dying || !component.m_Object->m_Active) return;
  component.m_Running = true;
  if (component.m_Started) {
    BeginSteps(component);
  } else if (!component.m_AwaitsStart) {
    // A component that is enabled, disabled and enabled again before RunStarts stands in the queue
    // once.
    component.m_AwaitsStart = true;
    m_AwaitStart.push_back(&component);
  }
  Call(component, &Component::OnEnable, "OnEnable");
}

void World::Disable(Component& component) {
  if (!component.m_Running) return;
  // Cleared before OnDisable, so that a nested Disable from the hook ends at once.
  component.m_Running = false;
  EndSteps(component);
  Call(component, &Component::OnDisable, "OnDisable");
}

static void SortByOrder(std::vector<Component*>& components) {
  // The sort is stable: components of equal order keep the sequence of the tree, parents before
  // children.
  auto less = [](Component* a, Component* b) { return a->Type().Order < b->Type().Order; };
  if (!std::ranges::is_sorted(components, less)) std::ranges::stable_sort(components, less);
}

// Marks the active part of a tree and gathers its components.
static void Gather(SceneObject& object, std::vector<Component*>& components,
                   const std::function<void(SceneObject&)>& mark) {
  mark(object);
  components.insert(components.end(), object.Components().begin(), object.Components().end());
  for (auto* child = object.FirstChild(); child; child = child->NextSibling())
    if (child->ActiveSelf()) Gather(*child, components, mark);
}

void World::Activate(const std::vector<SceneObject*>& roots) {
  // Everybody can be found first; then all are created, then all enabled.
  std::vector<Component*> components;
  for (SceneObject* root : roots) Gather(*root, components, [](SceneObject& object) { object.m_Active = true; });
  SortByOrder(components);
  for (Component* component : components) {
    // OnCreate runs for disabled components too; only Enable looks at m_Enabled. An earlier hook
    // may have destroyed a component or deactivated its object, so both are checked here.
    if (component->m_Created || component->m_Dying || !component->m_Object->m_Active) continue;
    component->m_Created = true;
    Call(*component, &Component::OnCreate, "OnCreate");
  }
  for (Component* component : components) Enable(*component);
}

void World::Deactivate(SceneObject& root) {
  std::vector<Component*> components;
  Gather(root, components, [](SceneObject& object) { object.m_Active = false; });
  // A hook may have activated a part again, and that part is left running. Routines stop in a
  // second pass, after the OnDisable calls of the whole tree.
  for (Component* component : components)
    if (!component->m_Object->m_Active) Disable(*component);
  for (Component* component : components)
    if (!component->m_Object->m_Active) component->StopRoutines();
}

void World::RunStarts() {
  // OnStart may enable further components, which enter the emptied queue and are started in the
  // next pass, before any step of this frame.
  while (!m_AwaitStart.empty()) {
    auto components = std::move(m_AwaitStart);
    m_AwaitStart.clear();
    SortByOrder(components);
    for (Component* component : components) {
      component->m_AwaitsStart = false;
      // If it was disabled while waiting, it is dropped here and queued again by its next Enable.
      if (!component->m_Running || component->m_Started) continue;
      // Being started and listed comes before OnStart, so that a component which disables itself
      // there is taken out of the stepped list properly.
      component->m_Started = true;
      BeginSteps(*component);
      Call(*component, &Component::OnStart, "OnStart");
    }
  }
}

// Goes class by class, not object by object. A component that stops during the walk leaves a null
// and is skipped.
void World::Step(unsigned which, Hook hook, const char* name) {
  for (const TypeInfo* type : AllTypes()) {
    if (!(type->Hooks & which)) continue;
    auto& items = type->Stepped.Items;  // may grow inside; those that come now are stepped next time
    for (size_t i = 0, count = items.size(); i < count; ++i)
      if (items[i]) Call(*items[i], hook, name);
  }
}

// ---- The frame ----

void World::Frame(double deltaTime) {
  FrameTime& time = loop.Time;
  ++time.Frame;
  time.Real += deltaTime;
  // After a pause of 2 s with a MaxDelta of 0.1, the game advances by 0.1 before scaling, while
  // Real takes the full 2 s.
  time.UnscaledDelta = float(std::min(deltaTime, double(time.MaxDelta)));
  time.Delta = time.UnscaledDelta * time.Scale;
  time.Unscaled += time.UnscaledDelta;
  time.Game += time.Delta;
  // Holes are closed here, before any step of the frame, because it shifts indices that a running
  // Step relies on.
  for (const TypeInfo* type : m_UsedTypes) {
    CloseHoles(type->Living, [](Component& component, uint32_t at) { component.m_LivingAt = at; });
    CloseHoles(type->Stepped, [](Component& component, uint32_t at) { component.m_SteppedAt = at; });
  }

  // Physics advances in equal steps and the remainder is carried over: with 0.05 owed and steps of
  // 0.02, two run and 0.01 is left. A frame may have none, so RunStarts is called once more before
  // the updates.
  for (m_OwedTime += time.Delta; m_OwedTime >= time.FixedStep; m_OwedTime -= time.FixedStep) {
    RunStarts();
    Step(Hooks::PhysicsStep, &Component::OnPhysicsStep, "OnPhysicsStep");
    if (Simulate) Simulate(time.FixedStep);
    loop.Poll(Phase::Physics);
  }
  RunStarts();
  Step(Hooks::Update, &Component::OnUpdate, "OnUpdate");
  loop.RunPosted();
  loop.Poll(Phase::Update);
  Step(Hooks::LateUpdate, &Component::OnLateUpdate, "OnLateUpdate");
  loop.Poll(Phase::EndOfFrame);
  Sweep();
}

void World::Sweep() {
  loop.UnwindCancelled();  // tasks of destroyed components unwind while the memory is still there
  if (m_DeadComponents.empty() && m_DeadObjects.empty()) return;
  // The queue holds plain pointers, and RunStarts would read freed memory through them.
  std::erase_if(m_AwaitStart, [](Component* component) { return component->m_Destroyed; });
  // The lists are taken out first, so that whatever dies during the deletion goes into fresh ones
  // and waits for the next Sweep.
  auto components = std::exchange(m_DeadComponents, {});
  auto objects = std::exchange(m_DeadObjects, {});
  for (Component* component : components) delete component;
  for (SceneObject* object : objects) delete object;
}

// ---- Creation and destruction ----

SceneObject& World::Create(std::string name, SceneObject* parent) {
  auto* object = new SceneObject;
  object->Name = std::move(name);
  object->LinkTo(parent, nullptr);
  object->m_Stored = parent && parent->m_Stored;
  if (!object->m_Stored) ++m_ObjectCount;
  // The flag can be set directly, without Activate, as there are no components yet to be told.
  object->m_Active = !object->m_Stored && (!parent || parent->m_Active);
  if (parent) parent->TellChildrenChanged();
  return *object;
}

// Ends a component without OnDisable or OnDestroy; the callers have dealt with those. It doesn't
// take it out of its object's list.
void World::Bury(Component& component) {
  component.m_Dying = component.m_Destroyed = true;
  Unlist(component);
  component.StopRoutines();
  component.EndLife();
  m_DeadComponents.push_back(&component);
}

void World::Bury(SceneObject& object) {
  // Children go first, each unlinked before its own burial, so the loop always finds the next one
  // at the head.
  while (SceneObject* child = object.m_FirstChild) {
    child->Unlink();
    Bury(*child);
  }
  for (Component* component : std::exchange(object.m_Components, {})) Bury(*component);
  object.m_Dying = true;
  object.m_Active = false;
  object.EndLife();
  --m_ObjectCount;
  m_DeadObjects.push_back(&object);
}

void World::Destroy(Component* component) {
  if (!component || component->m_Dying) return;
  // Marked before any hook, which makes a nested Destroy harmless and keeps Enable from starting
  // it again.
  component->m_Dying = true;
  Disable(*component);
  // A component that never had OnCreate gets no OnDestroy either.
  if (component->m_Created && !component->m_Destroyed) {
    component->m_Destroyed = true;
    Call(*component, &Component::OnDestroy, "OnDestroy");
  }
  if (!component->Alive()) return;  // a hook destroyed the whole object meanwhile
  std::erase(component->m_Object->m_Components, component);
  Bury(*component);
}

static void ForTree(SceneObject& object, const std::function<void(SceneObject&)>& call) {
  call(object);
  for (auto* child = object.FirstChild(); child; child = child->NextSibling()) ForTree(*child, call);
}

void World::Destroy(SceneObject* object) {
  if (!object || object->m_Dying || object->m_Stored) return;
  std::vector<Component*> components;
  // The whole tree is marked before the first hook runs. Then come all OnDisable calls, then all
  // OnDestroy calls, and only then is the tree taken apart, so hooks still find their parents and
  // children.
  ForTree(*object, [&](SceneObject& part) {
    part.m_Dying = true;
    for (Component* component : part.m_Components) {
      component->m_Dying = true;
      components.push_back(component);
    }
  });
  if (object->m_Active) Deactivate(*object);
  for (Component* component : components)
    if (component->m_Dying) Disable(*component);  // those that a hook moved here while they ran
  for (Component* component : components) {
    // Skips those that were rescued by Revive or already told by a nested Destroy.
    if (!component->m_Dying || !component->m_Created || component->m_Destroyed) continue;
    component->m_Destroyed = true;
    Call(*component, &Component::OnDestroy, "OnDestroy");
  }
  if (!object->Alive() || !object->m_Dying) return;  // a hook destroyed its parent or rescued it meanwhile
  Ref<SceneObject> parent = object->m_Parent;
  object->Unlink();
  Bury(*object);
  if (parent) parent->TellChildrenChanged();
}

// A hook moved this tree out of a dying one. What was already told of its end stays dead.
void World::Revive(SceneObject& root) {
  ForTree(root, [this](SceneObject& object) {
    object.m_Dying = false;
    // Bury keeps the memory until Sweep, so m_Destroyed can still be read after it. The survivors
    // keep m_Created and get OnEnable, not a second OnCreate, when SetParent activates them.
    std::erase_if(object.m_Components, [this](Component* component) {
      if (component->m_Destroyed) Bury(*component);
      return component->m_Destroyed;
    });
    for (Component* component : object.m_Components) component->m_Dying = false;
  });
}

void World::ClearScene() {
  auto next = [this] {  // hooks may change the list, so each search starts anew
    SceneObject* root = m_FirstRoot;
    while (root && (root->m_Persistent || root->m_Dying)) root = root->m_Next;
    return root;
  };
  while (SceneObject* root = next()) Destroy(root);
}

void World::Quit() {
  OnQuit();
  while (m_FirstRoot) Destroy(m_FirstRoot);
  // Objects are freed before the loop shuts down; the second Sweep takes what died during the
  // shutdown.
  Sweep();
  loop.Shutdown();
  Sweep();
  m_OwedTime = 0;
}

static SceneObject* FindActive(SceneObject& object, std::string_view name) {
  // An inactive object hides everything below it, since nothing there can be active.
  if (!object.Active()) return nullptr;
  if (object.Name == name) return &object;
  for (SceneObject* child = object.FirstChild(); child; child = child->NextSibling())
    if (SceneObject* found = FindActive(*child, name)) return found;
  return nullptr;
}

SceneObject* World::FindObject(std::string_view name) const {
  for (auto* root = m_FirstRoot; root; root = root->m_Next)
    if (SceneObject* found = root->m_Dying ? nullptr : FindActive(*root, name)) return found;
  return nullptr;
}

// ---- Templates and copies ----

SceneObject& World::Store(SceneObject* parent) {
  auto* object = new SceneObject;
  object->m_Stored = true;
  if (parent) object->LinkTo(parent, nullptr);
  return *object;
}

// Deletes at once instead of waiting for Sweep, and calls no hooks. The object passed in isn't
// unlinked here; its children are.
void World::DropStored(SceneObject& object) {
  while (SceneObject* child = object.m_FirstChild) {
    child->Unlink();
    DropStored(*child);
  }
  for (Component* component : object.m_Components) delete component;
  delete &object;
}

// Builds the tree with its components but not their fields, and notes each copy in the original's
// Mirror. Dying parts are left out, so their Mirror stays null and CopyWithFields passes over
// them.
SceneObject& World::Copy(const SceneObject& source) {
  auto* object = new SceneObject;
  const_cast<SceneObject&>(source).Mirror = object;
  object->Name = source.Name;
  object->Tag = source.Tag;
  object->Layer = source.Layer;
  object->m_ActiveSelf = source.m_ActiveSelf;
  object->m_LocalPosition = source.m_LocalPosition;
  object->m_LocalRotation = source.m_LocalRotation;
  object->m_LocalScale = source.m_LocalScale;
  object->m_Components.reserve(source.m_Components.size());
  for (Component* component : source.m_Components) {
    if (component->m_Dying) continue;
    auto* copy = static_cast<Component*>(component->m_Type->Create());
    copy->m_Type = component->m_Type;
    copy->m_Object = object;
    copy->m_Enabled = component->m_Enabled;
    object->m_Components.push_back(copy);
    component->Mirror = copy;
  }
  for (auto* child = source.m_FirstChild; child; child = child->m_Next)
    if (!child->m_Dying) Copy(*child).LinkTo(object, nullptr);
  return *object;
}

SceneObject& World::Instantiate(const SceneObject& source, SceneObject* parent) {
  return Instantiate(source, source.m_LocalPosition, source.m_LocalRotation, parent);
}

SceneObject& World::CopyWithFields(const SceneObject& source) {
  SceneObject& object = Copy(source);
  // Fields go second: by now every original of the tree knows its copy.
  auto& original = const_cast<SceneObject&>(source);
  ForTree(original, [](SceneObject& part) {
    for (Component* component : part.m_Components)
      if (component->Mirror) CopyRecord(component->Mirror, component, *component->m_Type);
  });
  // A Mirror is valid for one copying only. Left set, it would be taken for a fresh copy next
  // time, even if its component had been skipped.
  ForTree(original, [](SceneObject& part) {
    part.Mirror = nullptr;
    for (Component* component : part.m_Components) component->Mirror = nullptr;
  });
  return object;
}

SceneObject& World::StoreCopy(const SceneObject& source, SceneObject* parent) {
  SceneObject& object = CopyWithFields(source);
  ForTree(object, [](SceneObject& part) { part.m_Stored = true; });
  if (parent) object.LinkTo(parent, nullptr);
  return object;
}

// Position and rotation are relative to parent. They can be written without Moved, because Admit
// links the object afterwards and LinkTo marks it.
SceneObject& World::Instantiate(const SceneObject& source, const Vec3& position, const Quat& rotation,
                                SceneObject* parent) {
  SceneObject& object = CopyWithFields(source);
  object.m_LocalPosition = position;
  object.m_LocalRotation = rotation;
  Admit({&object}, parent);
  return object;
}

// Links and lists all roots before it activates any, so that an OnCreate in one tree can already
// find the others. Below a stored parent they become stored themselves and nothing runs.
void World::Admit(const std::vector<SceneObject*>& roots, SceneObject* parent) {
  std::vector<SceneObject*> active;
  bool stored = parent && parent->m_Stored;
  for (SceneObject* root : roots) {
    root->LinkTo(parent, nullptr);
    ForTree(*root, [&](SceneObject& object) {
      object.m_Stored = stored;
      if (stored) return;
      ++m_ObjectCount;
      for (Component* component : object.m_Components) Enlist(*component);
    });
    if (!stored && root->m_ActiveSelf && (!parent || parent->m_Active)) active.push_back(root);
  }
  // One call for all roots, so that the order of the classes holds across them and not just within
  // each tree.
  Activate(active);
  if (parent) parent->TellChildrenChanged();
}

}  // namespace engine
