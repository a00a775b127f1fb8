#pragma once
// Draws a mesh at its object's place. Shared meshes and materials are drawn together; overrides cost nothing extra.
#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene.h"

namespace engine {

enum class ShadowMode : uint8_t { Off, On, Only };  // Only: seen as a shadow, for simple stand-ins
ENUM(ShadowMode, Off, On, Only)

class LevelsOfDetail;

// What the graphics card gets for a material with its overrides, worked out when one of them changes.
struct SurfaceLook {
  Vec4 Color, Params, TexturePlace, Extra;
};
struct SurfaceSlot {
  Shared<engine::Material> Material;
  PropertyBlock Block;
  SurfaceLook Ready;
  uint32_t MaterialVersion = 0;
  uint32_t Group = 0;  // slots of the same group and mesh are drawn together
};
struct Placement {  // where a mesh stands, and the ball around it
  Mat4 Matrix;
  Vec3 Center;
  float Radius = 0;
  static Placement Of(const Mesh& mesh, const Vec3& position, const Quat& rotation, const Vec3& scale);
};

class MeshRenderer : public Component {
  CLASS(MeshRenderer, Component)
 public:
  const Shared<engine::Mesh>& Mesh() const { return m_Mesh; }
  void SetMesh(Shared<engine::Mesh> mesh);  // materials of its slots come from the library, unless they were set
  engine::Mesh& OwnMesh();  // a copy for this renderer alone, made on the first call; has to have a mesh

  int SlotCount() const { return int(m_Slots.size()); }
  const Shared<engine::Material>& Material(int slot = 0) const { return m_Slots[size_t(slot)].Material; }
  std::vector<Shared<engine::Material>> Materials() const;
  void SetMaterial(int slot, Shared<engine::Material> material);
  void SetMaterials(const std::vector<Shared<engine::Material>>& materials);

  // Replaces all overrides of a slot, or of the whole renderer. A slot's own block holds over the renderer's.
  void SetPropertyBlock(const PropertyBlock& block, int slot = -1);
  PropertyBlock GetPropertyBlock(int slot = -1) const;

  engine::Bounds Bounds() const;  // in the world
  bool Visible() const;           // some camera drew it in the last frame

  ShadowMode Shadows = ShadowMode::On;

 private:
  friend class Renderer;
  friend class LevelsOfDetail;

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void Place();

  std::string m_MeshName;  // content
  std::vector<std::string> m_MaterialNames;
  Shared<engine::Mesh> m_Mesh;
  bool m_OwnsMesh = false;
  std::vector<SurfaceSlot> m_Slots;
  PropertyBlock m_Block;

  uint32_t m_PoseVersion = 0;  // that the placement was worked out for
  Placement m_Placement;
  uint32_t m_ListedAt = 0;
  uint64_t m_SeenIn = 0;
  LevelsOfDetail* m_Levels = nullptr;
  uint8_t m_Level = 0;
};

// Shows one of several sets of renderers by distance from the camera. Their shadows come from the level that is shown.
class LevelsOfDetail : public Component {
  CLASS(LevelsOfDetail, Component)
 public:
  struct Level {
    CLASS(Level, void)
    float Distance = 100;  // shown nearer than this; beyond the last one nothing is
    std::vector<Ref<MeshRenderer>> Renderers;
  };
  void SetLevels(std::vector<Level> levels);
  void SetDistance(int level, float distance) { m_Levels[size_t(level)].Distance = distance; }
  static float Bias;  // multiplies all distances

 private:
  friend class Renderer;
  void OnEnable() override { SetLevels(std::move(m_Levels)); }
  void OnDisable() override;
  int LevelFor(const Vec3& eye, uint64_t view);

  std::vector<Level> m_Levels;
  uint64_t m_ForView = 0;
  int m_Shown = 0;
};

}  // namespace engine
