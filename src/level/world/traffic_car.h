#pragma once
// A car of the traffic as it stands in the scene: simple at a distance, with turning wheels and lamps from near. A hard
// blow makes it a loose body that slides, dents and stays where it comes to rest.
#include "engine/physics/rigid_body.h"
#include "engine/render/mesh_renderer.h"

namespace Drav::Gameplay::Environment {

struct TrafficCarLook;

class TrafficCarBody : public engine::Component {
  CLASS(TrafficCarBody, engine::Component)
 public:
  // Makes a car from a recipe; cars of one recipe share their meshes.
  void Build(const std::string& recipe, const engine::Color& paint);
  static void Prepare(const std::string& recipe);  // makes the meshes ahead of time
  float Length() const;
  float WheelBase() const;

  void Show(const engine::Pose& pose, float speed, float seconds);
  void SetLamps(bool braking, int blinker, float time, bool headLights = false);  // blinker: -1 left, 1 right, 2 both
  void SetSolid(bool solid);                                                      // needed only near the player
  bool Loose() const { return m_Loose; }
  void Loosen(const engine::Vec3& velocity);
  void LetBePushed();  // makes it lighter until it drives on, so that a weak car can push it from a standstill
  void Rejoin();       // drives on, with its dents
  void Mend();         // as new
  // Stands at the kerb without a driver. Where everybody should see it in the same place, it can't be pushed.
  void Park(bool canBePushed);
  bool IsParked() const { return m_Parked; }
  static const std::vector<engine::Ref<TrafficCarBody>>& PushedAway() { return s_PushedAway; }
  engine::RigidBody& Body() { return *m_Body; }

 private:
  void Dent(const engine::Collision& hit);
  std::shared_ptr<const TrafficCarLook> m_Look;
  engine::Ref<engine::RigidBody> m_Body;
  engine::Ref<engine::SceneObject> m_Solid;
  std::vector<engine::MeshRenderer*> m_Shapes;  // from near to far
  engine::SceneObject* m_Wheels[4] = {};
  engine::Color m_Paint;
  float m_Roll = 0;
  int m_Lamps = -1;
  bool m_Loose = false, m_Dented = false, m_Parked = false;
  static inline std::vector<engine::Ref<TrafficCarBody>> s_PushedAway;  // parked cars that aren't where they were
};

}  // namespace Drav::Gameplay::Environment
