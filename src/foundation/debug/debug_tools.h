#pragma once
// Tools for developers: boxes drawn into the world, read-outs of moving things, and a search through the scene. Players
// never see them unless a scene holds one.
#include "engine/core/hook.h"
#include "engine/physics/rigid_body.h"
#include "engine/render/material.h"
#include "engine/scene/debug_window.h"
#include "engine/scene/states.h"
#include "foundation/attributes.h"

namespace Drav {

struct DebugExt {
  static void DrawWireCube(const engine::Vec3& center, const engine::Vec3& size, const engine::Color& color,
                           float duration);
};

// Ready, but no scene has it yet.
class RigibodyInfo : public engine::Component, public engine::IDebugWindow {
  CLASS(RigibodyInfo, engine::Component)
 public:
  bool IsSleeping = false;
  float Velocity = 0, SpeedKmH = 0;  // Velocity is in metres a second
  std::string DebugTitle() const override { return "RigibodyInfo " + Object().Name; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnUpdate() override;

 private:
  engine::Ref<engine::RigidBody> m_Rigibody;
};

// Shows facts about the running level.
// Ready, but no scene has it yet.
class GameplayDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(GameplayDebugWindow, engine::Component)
 public:
  static inline engine::Hook<void(engine::DebugGui&)> ShowLevelFacts{"GameplayDebugWindow::ShowLevelFacts"};
  std::string DebugTitle() const override { return "GameplayDebugWindow"; }
  void DrawDebug(engine::DebugGui& gui) override;
};

// Shows the colours of a mesh's corners as small crosses.
// Ready, but no scene has it yet.
class VertexColorGizmos : public engine::Component {
  CLASS(VertexColorGizmos, engine::Component)
 protected:
  void OnUpdate() override;
};

// Finds things in a level by name, material, shader or component.
// Ready, but no scene has it yet.
class EditorExt : public engine::Component, public engine::IDebugWindow, public engine::IFieldsChanged {
  CLASS(EditorExt, engine::Component)
 public:
  enum class SearchType : int32_t {
    constrainsName = 0,
    constrainsMaterial = 1,
    constrainsMaterialName = 2,
    constrainsNameComponent = 3,
    constrainsShaderName = 4
  };
  SearchType searchType = SearchType::constrainsName;
  std::string nameObject;
  engine::Shared<engine::Material> MaterialObject;
  bool IsPartialMatch = false, SearchInDeactivateObjects = true, ExCludeChildObjects = true;
  bool OnValidateSearch = false;     // searches whenever a setting changes
  bool ObjectToReplaceName = false;  // searches for the name of ObjectToReplace
  engine::Ref<engine::SceneObject> ObjectToReplace;
  std::vector<engine::Ref<engine::SceneObject>> ObjectsForReplace;  // what was found
  void Search();
  void OnFieldsChanged() override;
  std::string DebugTitle() const override { return "Search"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  int Matches(const engine::SceneObject& object) const;
  bool MatchesName(const std::string& name) const;
};
ENUM(EditorExt::SearchType, constrainsName, constrainsMaterial, constrainsMaterialName, constrainsNameComponent,
     constrainsShaderName)

// An example of fields with conditions, and of methods with arguments that content or a debug window calls.
// Ready, but no scene has it yet.
class TestingAttributes : public engine::Component, public engine::IDebugWindow {
  CLASS(TestingAttributes, engine::Component)
 public:
  void Method1() { engine::LogInfo("Call: Method1"); }
  void Method1(int a1) { engine::LogInfo("Call: Method1(a1:{})", a1); }
  void Method1(int a1, engine::Vec3 vector3);
  void ExampleMethod(engine::Color color, engine::Vec2 vector2, engine::Vec3 vector3);
  void ExampleMethodDefultParamets(int whole = 1, float single = 1.5f, double precise = 2.4, bool flag = true,
                                   std::string text = "empty");
  std::string DebugTitle() const override { return "TestingAttributes"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  RangeValidationAttribute<int, 0, 10> m_Range;
  engine::Ref<engine::SceneObject> m_NotNull;
};

}  // namespace Drav

// Marks for tools that lay out levels; the search finds them by their class.
namespace EditorHelpers {

// Ready, but no scene has it yet.
class ProtoformPlacerVolume : public engine::Component {
  CLASS(ProtoformPlacerVolume, engine::Component)
};
class Prop : public engine::Component {
  CLASS(Prop, engine::Component)
};

}  // namespace EditorHelpers
