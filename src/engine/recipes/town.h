#pragma once
// A whole town in the scene, made from its plan: ground, houses, plants and things in the street, in cells of 100
// metres that are drawn and left out together.
#include "engine/recipes/town_plan.h"
#include "engine/scene/scene.h"

namespace engine {

class Town : public Component {
  CLASS(Town, Component)
 public:
  void Build(const std::string& plan);  // "port-merrow": content/recipes/towns/port-merrow.json
  const recipes::TownPlan& Plan() const { return *m_Plan; }
  float Height(const Vec3& place) const;
  // "spawn", "repair", "gasoline", "electro", "nitro", "garage", "ramp". An object tagged with the kind stands at each.
  std::vector<recipes::Place> Places(std::string_view kind) const;

 private:
  void OnCreate() override;
  void AddPlaces();
  void AddMesh(const std::string& name, struct MeshData data, bool solid, float distance);

  std::string m_PlanName;
  std::shared_ptr<recipes::TownPlan> m_Plan;
  std::shared_ptr<class TownParts> m_Parts;
};

}  // namespace engine
