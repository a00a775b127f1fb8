#pragma once
// A whole town in the scene, made from its plan: ground, houses, plants and things in the street, in cells of 100
// metres that are drawn and left out together.
#include "engine/render/device.h"
#include "engine/scene/scene.h"
#include "recipes/layout.h"
#include "recipes/road_graph.h"

namespace engine {

class Town : public Component {
  CLASS(Town, Component)
 public:
  void Build(const std::string& plan);  // "port-merrow": content/recipes/towns/port-merrow.json
  const recipes::TownPlan& Plan() const { return *m_Plan; }
  float Height(const Vec3& place) const;
  const recipes::TownLayout& Layout() const { return m_Layout; }
  Shared<Texture> Map();  // the square from [0, 0] to Plan().Size, north up; drawn on the first call
  recipes::Surface SurfaceAt(const Vec3& place) const;
  const recipes::RoadGraph& Roads();
  std::vector<Vec3> Railway() const;  // the top of the rails along their middle; empty without any
  std::vector<Vec3> Drive(const std::vector<Vec2>& through, float aside) { return Roads().Drive(through, aside); }
  // "spawn", "repair", "gasoline", "electro", "nitro", "garage", "ramp". An object tagged with the kind stands at each.
  std::vector<recipes::Place> Places(std::string_view kind) const;

 private:
  void OnCreate() override;
  void AddPlaces();
  void AddStation(SceneObject& object, const std::string& kind);
  void AddLamp(const Vec3& place);
  struct Layer {
    MeshData Mesh;
    float Distance;
  };
  // Levels of one piece of town; solid: cars hit the first one.
  void AddPiece(const std::string& name, std::vector<Layer> levels, bool solid);
  void AddHouses(const recipes::TownLayout& layout);
  void AddPlants(const recipes::TownLayout& layout);
  void AddThings(const recipes::TownLayout& layout);
  void AddSolids(const std::string& name, std::vector<MeshData>& cells);
  size_t CellOf(const Vec2& place) const;

  std::string m_PlanName;
  std::vector<std::string> m_Loose;  // kinds of things that somebody else puts up, because they can be knocked over
  std::shared_ptr<recipes::TownPlan> m_Plan;
  std::shared_ptr<class TownParts> m_Parts;
  recipes::TownLayout m_Layout;
  Shared<Texture> m_Map;
  std::shared_ptr<recipes::RoadGraph> m_Roads;
};

}  // namespace engine
