#pragma once
// Opponents for a player who plays alone: cars with drivers of their own. Each stands in its place while the player is
// near, and doesn't exist while he is far away.
#include "foundation/text_helper.h"
#include "vehicle/vehicle.h"
#include "vehicle_sim/ai_drivers.h"

namespace Drav::Gameplay::Rivals {

using Drav::VehicleManagment::Vehicle;

class RivalCar : public engine::Component {
  CLASS(RivalCar, engine::Component)
 public:
  Vehicle* Car() const { return m_Car.get(); }  // none while nobody is near
  void Chase(engine::RigidBody& target);        // until it is sent home
  // `way`: metres along the route where it starts; by default at the nearest point. `speed`: m/s at the start.
  void Race(const std::vector<Kiv::WaypointData>& route, std::optional<float> way = {}, float speed = 0);
  bool IsRacing() const { return m_Car && m_Duty == Duty::Race && m_Driver; }
  float Progress() const;  // metres along the route
  void StandAt(const engine::Pose& place);
  void Leave();   // until somebody is near
  void GoHome();  // it drives there; if it gets lost, a new one comes there

 protected:
  void OnUpdate() override;
  void OnDisable() override { Leave(); }

 private:
  enum class Duty { Wait, Chase, Race, GoHome };
  engine::Task<void> Come(engine::CancelToken token);
  void Batter(Vehicle& car) const;
  void Dismiss();  // the driver
  void Follow(const std::vector<Kiv::WaypointData>& route, std::optional<float> way = {});
  void LookAfter(float seconds);

  engine::Ref<Drav::VehicleManagment::VehicleCofiguraton> m_Model;  // none: the player's own, for a fair race
  int m_Paint = 0;                                                  // in the list of colours
  bool m_Battered = false;
  float m_Near = 170, m_Far = 260;  // metres to the player at which it comes and goes

  engine::Ref<Vehicle> m_Car;
  engine::Ref<Kiv::BaseAIControl> m_Driver;
  engine::Ref<Kiv::AIPath> m_Route;
  engine::Ref<engine::RigidBody> m_Target;
  engine::CancelSource m_Coming;
  Duty m_Duty = Duty::Wait;
  float m_NextLook = 0, m_OnTheWay = 0, m_Touching = 0;  // seconds
  bool m_IsComing = false;
};

// Tells the player about the derby yard when he drives into it. If he plays alone, the cars below this object chase him
// until he leaves.
class DerbyRivals : public engine::Component {
  CLASS(DerbyRivals, engine::Component)
 protected:
  void OnUpdate() override;

 private:
  Kelto::Utils::UniversalString m_Title, m_Note, m_NoteInRoom;
  bool m_IsTold = false;  // since he drove in
};

}  // namespace Drav::Gameplay::Rivals
