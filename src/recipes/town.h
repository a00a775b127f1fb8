#pragma once
// A whole town in the scene, made from its plan: ground, houses, plants and things in the street, in cells of 100
// metres that are drawn and left out together.
#include "engine/render/device.h"
#include "engine/scene/preparation.h"
#include "engine/scene/scene.h"
#include "recipes/layout.h"

namespace engine {

namespace recipes {
class TownParts;
}
class Camera;
class LevelsOfDetail;
class MeshRenderer;

class Town : public Component, public IPrepared {
  CLASS(Town, Component)
 public:
  void Build(const std::string& plan);  // "port-merrow": content/recipes/towns/port-merrow.json
  const recipes::TownPlan& Plan() const;
  float Height(const Vec3& place) const;
  const recipes::TownLayout& Layout() const;
  Shared<Texture> Map() const;  // the square from [0, 0] to Plan().Size, north up
  recipes::Surface SurfaceAt(const Vec3& place) const;
  std::vector<Vec3> Railway() const;  // the top of the rails along their middle; empty without any
  // "spawn", "repair", "gasoline", "electro", "nitro", "garage", "derby", "ramp". An object with this tag is at each.
  std::vector<recipes::Place> Places(std::string_view kind) const;

 private:
  struct NearPiece {
    size_t Number;
    MeshRenderer* Renderer;
    LevelsOfDetail* Levels;
  };
  float PrepareSome() override;
  void OnCreate() override;
  void AddPiece(size_t number);
  void AddWalls(const recipes::House& house);
  void AddSolid(const std::string& name, const Pose& middle, const Vec3& size);
  void AddLamp(const Vec3& place);
  void FollowCamera(const Camera& camera);

  std::string m_PlanName;
  std::vector<std::string> m_Loose;  // kinds of things that the level places itself, because cars can knock them over
  std::shared_ptr<recipes::TownParts> m_Parts;
  std::vector<NearPiece> m_NearPieces;
  bool m_Stands = false;
};

}  // namespace engine
