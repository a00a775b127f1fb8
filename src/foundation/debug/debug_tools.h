#pragma once
// Tools for developers: boxes drawn into the world, read-outs of moving things, and a search through the scene. Players
// never see them unless a scene holds one.
#include "engine/debug/debug_window.h"
#include "engine/physics/rigid_body.h"
#include "engine/render/material.h"

namespace Drav {

struct DebugExt {
  static void DrawWireCube(const engine::Vec3& center, const engine::Vec3& size, const engine::Color& color,
                           float duration);
};

class RigibodyInfo : public engine::Component, public engine::IDebugWindow {
  CLASS(RigibodyInfo, engine::Component)
 public:
  bool IsSleeping = false;
  float Velocity = 0, SpeedKmH = 0;  // metres a second
  std::string DebugTitle() const override { return "RigibodyInfo " + Object().Name; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnUpdate() override;

 private:
  engine::Ref<engine::RigidBody> m_Rigibody;
};

// What the running level thinks of itself. Whoever knows a fact adds it.
class GameplayDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(GameplayDebugWindow, engine::Component)
 public:
  struct Fact {
    std::string Name;
    std::function<std::string()> Value;
  };
  static inline std::vector<Fact> Facts;
  std::string DebugTitle() const override { return "GameplayDebugWindow"; }
  void DrawDebug(engine::DebugGui& gui) override {
    for (const Fact& fact : Facts) gui.Label("{}: {}", fact.Name, fact.Value());
  }
};

// Shows the colours of a mesh's corners as small crosses.
class VertexColorGizmos : public engine::Component {
  CLASS(VertexColorGizmos, engine::Component)
 protected:
  void OnUpdate() override;
};

// Finds things in a level by name, material, shader or component.
class EditorExt : public engine::Component, public engine::IDebugWindow {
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
  std::vector<engine::Ref<engine::SceneObject>> ObjectsForReplace;  // what was found
  void Search();
  std::string DebugTitle() const override { return "Search"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  int Matches(const engine::SceneObject& object) const;
  bool MatchesName(const std::string& name) const;
};

}  // namespace Drav
