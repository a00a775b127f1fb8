#pragma once
// Many copies of one thing: trees, lamps, containers. Costs one object for all of them, and chooses a mesh for each
// copy by its distance.
#include "engine/render/mesh_renderer.h"

namespace engine {

class Scatter : public Component {
  CLASS(Scatter, Component)
 public:
  struct Level {
    Shared<engine::Mesh> Mesh;
    float Distance = 100;  // shown nearer than this; beyond the last level nothing is
    ShadowMode Shadows = ShadowMode::On;
  };
  void SetLevels(std::vector<Level> levels);                                          // before copies are added
  void SetMaterial(std::string_view slot, const Shared<engine::Material>& material);  // instead of the library's
  void Add(const Vec3& place, float yaw, float size = 1);                             // in the world
  int Count() const { return int(m_Places.size()); }

 private:
  friend class ViewPainter;
  void OnEnable() override;
  void OnDisable() override;

  struct Shape {
    Level Of;
    Surfaces Looks;
  };
  std::vector<Shape> m_Levels;
  std::vector<Placement> m_Places;
  Bounds m_Bounds;
};

}  // namespace engine
