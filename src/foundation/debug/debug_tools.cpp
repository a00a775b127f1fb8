/*
 * Draws debugging aids into the running world and searches its scene for objects. RigibodyInfo
 * takes its values in OnUpdate and prints them in DrawDebug; lines go to DebugLines together with
 * a game time until which they last. A search gathers whole object trees, asks Matches how often
 * an object fits, and leaves the hits in ObjectsForReplace for the window to list.
 */
#include "foundation/debug/debug_tools.h"

#include <algorithm>

#include "engine/render/mesh_renderer.h"
#include "engine/text/unicode.h"
#include "foundation/game_settings.h"

namespace engine {
ENUM(ShaderKind, Lit, Facade, Paint, Glass, Unlit, Dither, Foliage, Water)  // for the search by name
}

namespace Drav {

using engine::SceneObject;
using engine::Vec3;

void DebugExt::DrawWireCube(const Vec3& center, const Vec3& size, const engine::Color& color, float duration) {
  Vec3 corners[8];
  // The bits of the index choose the sides: bit 0 for x, bit 1 for z, bit 2 for y. Corner 5 is
  // therefore at +x, +y, -z. Corners 0 to 3 form the lower face and 4 to 7 the upper one, and the
  // last four edges join the two.
  for (int i = 0; i < 8; ++i)
    corners[i] = center + size * Vec3{i & 1 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f};
  constexpr int edges[12][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {4, 5}, {5, 7},
                                {7, 6}, {6, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  // With a duration of 0 the box has to be added again each frame to stay in view.
  double until = engine::loop.Time.Game + duration;
  for (auto [from, to] : edges) engine::DebugLines::Add(corners[from], corners[to], color, until);
}

DESCRIBE(RigibodyInfo) { FIELD(m_Rigibody).Optional(); }
DESCRIBE(GameplayDebugWindow) {}
DESCRIBE(VertexColorGizmos) {}
DESCRIBE(EditorExt) {
  FIELDS(searchType, nameObject, IsPartialMatch, OnValidateSearch, SearchInDeactivateObjects, ExCludeChildObjects,
         ObjectToReplaceName);
  FIELD(ObjectToReplace).Optional();
  METHOD(Search);
}
DESCRIBE(TestingAttributes) {
  FIELDS(m_Range, m_NotNull);
  METHOD(ExampleMethod);
  METHOD(ExampleMethodDefultParamets);
}

void RigibodyInfo::OnUpdate() {
  // Without a body the read-outs keep their last values.
  if (!m_Rigibody) return;
  IsSleeping = m_Rigibody->Sleeping();
  Velocity = Length(m_Rigibody->Velocity());
  SpeedKmH = Velocity * 3.6f;
}
void RigibodyInfo::DrawDebug(engine::DebugGui& gui) {
  gui.Label("IsSleeping: {}", IsSleeping);
  gui.Label("Velocity: {:.2f}", Velocity);
  gui.Label("SpeedKmH: {:.1f}", SpeedKmH);
}

void GameplayDebugWindow::DrawDebug(engine::DebugGui& gui) {
  gui.Label("IsMobilePlatform: {}", Kiv::GameSettings::IsMobilePlatform());
  ShowLevelFacts(gui);
}

void VertexColorGizmos::OnUpdate() {
  auto* renderer = Get<engine::MeshRenderer>();
  if (!renderer || !renderer->Mesh()) return;
  constexpr float radius = 0.02f;
  for (const engine::Vertex& vertex : renderer->Mesh()->Vertices()) {
    // The corner is moved into the world before the arms are added, so the object's scale and
    // rotation don't change the cross. Each corner costs three lines a frame, 3000 for a mesh of
    // 1000 corners.
    Vec3 at = Object().ToWorld(vertex.Position);
    for (const Vec3& axis : {Vec3::Right, Vec3::Up, Vec3::Forward})
      engine::DebugLines::Add(at - axis * radius, at + axis * radius, engine::UnpackColor(vertex.Color),
                              engine::loop.Time.Game);
  }
}

bool EditorExt::MatchesName(const std::string& name) const {
  // Only the partial search ignores case here; component names are compared without case either
  // way.
  return IsPartialMatch ? engine::ContainsIgnoringCase(name, nameObject) : name == nameObject;
}
// Returns how many times the object fits, and Search lists it that often. Two components that
// match give two entries.
int EditorExt::Matches(const SceneObject& object) const {
  if (searchType == SearchType::constrainsName) return MatchesName(object.Name);
  if (searchType == SearchType::constrainsNameComponent) {
    const auto& components = object.Components();
    return int(std::count_if(components.begin(), components.end(), [&](auto* component) {
      const std::string& name = component->Type().Name;
      return IsPartialMatch ? engine::ContainsIgnoringCase(name, nameObject)
                            : engine::EqualsIgnoringCase(name, nameObject);
    }));
  }
  auto* renderer = object.Get<engine::MeshRenderer>();
  if (!renderer) return 0;
  int found = 0;
  for (const auto& material : renderer->Materials()) {
    if (!material) continue;
    if (searchType == SearchType::constrainsMaterial)
      found |= material == MaterialObject;
    else if (searchType == SearchType::constrainsMaterialName)
      found += MatchesName(material->Name());
    else
      found += MatchesName(std::string(engine::EnumText(material->Shader())));
  }
  // With three slots that match by name, a partial search gives 3 and an exact one 1.
  return IsPartialMatch ? found : std::min(found, 1);
}

void EditorExt::OnFieldsChanged() {
  // The name is copied before the search so that the search uses it. This also replaces a name
  // just typed in the window while ObjectToReplaceName is on and an object is set.
  if (ObjectToReplaceName && ObjectToReplace) nameObject = ObjectToReplace->Name;
  if (OnValidateSearch) Search();
}

static void AddTree(SceneObject& object, bool inactive, std::vector<SceneObject*>& all) {
  // Leaves out the whole branch below an inactive object, not just the object.
  if (!inactive && !object.Active()) return;
  all.push_back(&object);
  for (auto* child = object.FirstChild(); child; child = child->NextSibling()) AddTree(*child, inactive, all);
}

void EditorExt::Search() {
  ObjectsForReplace.clear();
  if (searchType == SearchType::constrainsMaterial ? !MaterialObject : nameObject.empty()) return;
  std::set<SceneObject*> roots;
  // Roots are reached through components, so a tree without a single component isn't searched. The
  // set keeps a root from being walked once for each component in it.
  for (auto* component : engine::world.FindAll<engine::Component>(true)) roots.insert(&component->Object().Root());
  std::vector<SceneObject*> all;
  for (SceneObject* root : roots) AddTree(*root, SearchInDeactivateObjects, all);
  // The set orders roots by address, which says nothing to a reader; sorting by name gives a
  // useful list.
  std::stable_sort(all.begin(), all.end(), [](auto* a, auto* b) { return a->Name < b->Name; });
  for (SceneObject* object : all)
    for (int count = Matches(*object); count > 0; --count) ObjectsForReplace.push_back(object);
  if (searchType != SearchType::constrainsName || !ExCludeChildObjects) return;
  // Parents are looked up in a copy because erase_if moves elements while it runs. Only the direct
  // parent counts: in a chain of three matching objects just the top one stays, but a match below
  // a parent that doesn't match is kept.
  auto found = ObjectsForReplace;
  std::erase_if(ObjectsForReplace, [&](const auto& object) {
    return object->Parent() && std::find(found.begin(), found.end(), engine::Ref(object->Parent())) != found.end();
  });
}

void EditorExt::DrawDebug(engine::DebugGui& gui) {
  if (gui.TextField("name", nameObject)) OnFieldsChanged();
  // The toggles only store their value; the list changes with the next search.
  IsPartialMatch = gui.Toggle("partial", IsPartialMatch);
  SearchInDeactivateObjects = gui.Toggle("inactive, too", SearchInDeactivateObjects);
  if (gui.Button("by name")) searchType = SearchType::constrainsName, Search();
  gui.SameLine();
  if (gui.Button("by component")) searchType = SearchType::constrainsNameComponent, Search();
  gui.SameLine();
  if (gui.Button("by material")) searchType = SearchType::constrainsMaterialName, Search();
  gui.BeginScroll(200);
  for (const auto& object : ObjectsForReplace)
    if (object)
      gui.Label("{} {:.1f} {:.1f} {:.1f}", object->Name, object->Position().x, object->Position().y,
                object->Position().z);
  gui.EndScroll();
}

void TestingAttributes::Method1(int a1, Vec3 vector3) {
  engine::LogInfo("Call: Method1(a1:{}, vector3:{})", a1, engine::Save(vector3));
}
void TestingAttributes::ExampleMethod(engine::Color color, engine::Vec2 vector2, Vec3 vector3) {
  engine::LogInfo("Color argument: {}\nVector2 argument: {}\nVector3 argument: {}\n", engine::Save(color),
                  engine::Save(vector2), engine::Save(vector3));
}
void TestingAttributes::ExampleMethodDefultParamets(int whole, float single, double precise, bool flag,
                                                    std::string text) {
  engine::LogInfo("Int argument: {}\nFloat argument: {}\nDouble argument: {}\nBool argument: {}\nString argument: {}\n",
                  whole, single, precise, flag, text);
}
void TestingAttributes::DrawDebug(engine::DebugGui& gui) {
  if (gui.Button("Method1")) Method1();
  if (gui.Button("Method1(range)")) Method1(m_Range);
  // The button comes first in the test so that it is drawn even when no object is set.
  if (gui.Button("Method1(range, position)") && m_NotNull) Method1(m_Range, m_NotNull->Position());
  if (gui.Button("ExampleMethodDefultParamets")) ExampleMethodDefultParamets();
}

}  // namespace Drav

namespace EditorHelpers {
DESCRIBE(ProtoformPlacerVolume) {}
DESCRIBE_AS(Prop, "EditorProp") {}
}  // namespace EditorHelpers
