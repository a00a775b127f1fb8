#pragma once
// Anything on wheels: its size, speed and slide, its wheels and contacts. Cars and trailers stand on this.
#include "engine/physics/rigid_body.h"
#include "engine/render/mesh_renderer.h"
#include "vehicle_sim/game_vehicle.h"

namespace Kiv {

class Wheel;

class VehicleController : public engine::Component {
  CLASS(VehicleController, engine::Component)
 public:
  engine::Ref<IGameVehicle> Vehicle;
  std::vector<engine::Ref<Wheel>> Wheels;                    // never changes after creation
  std::vector<engine::Ref<engine::MeshRenderer>> BaseViews;  // the body; the largest mesh when content names none
  engine::Ref<engine::SceneObject> FirstPersonCameraPos;
  engine::Ref<engine::RigidBody> RB;
  engine::Ref<engine::BoxCollider> ColliderForAI;  // a trigger of the vehicle's size
  engine::Ref<IVehicleSounds> VehicleSFX;

  engine::Bounds Bounds;  // in its own space
  float Size = 0;         // longest edge
  float Height = 0;

  bool IsPlayerVehicle = false;  // the local player drives it
  bool IsLocalVehicle = true;    // false: a copy of another player's car
  bool VehicleIsGrounded = false;
  float CurrentSpeed = 0;                          // m/s
  float VelocityAngle = 0, PrevVelocityAngle = 0;  // degrees from the heading to the way it moves, right positive

  engine::Event<VehicleController&, const engine::Collision&> CollisionAction;      // a contact began
  engine::Event<VehicleController&, const engine::Collision&> CollisionStayAction;  // each step while it lasts
  engine::Event<> BeforeResetVehicleAction, AfterResetVehicleAction;
  engine::Event<bool> OnPlayBeep;  // true: heard from the vehicle's place

  virtual void PlayBeep(bool is3d) { OnPlayBeep(is3d); }
  virtual void MoveTo(const engine::Pose& pose);  // puts it there at rest; use this for every jump
  void ResetVehicle();                            // upright, 2 m higher
  virtual void RestoreVehicle();

  // Contacts of panels that hang on the vehicle count as its own.
  void TakeCollision(const engine::Collision& collision) { CollisionAction(*this, collision); }

  void SetSfx(IVehicleSounds* vehicleSFX) { VehicleSFX = vehicleSFX; }
  bool IsVisible(bool forceCheck = false);  // looks it up twice a second
  bool VehicleIsVisible() { return IsVisible(false); }
  float SpeedInHour() const;      // km/h, or miles
  int VehicleDirection() const {  // 0 while it stands, 1 forwards, -1 backwards
    return CurrentSpeed < 1 ? 0 : std::abs(VelocityAngle) < 90 ? 1 : -1;
  }

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;

 private:
  void MeasureBounds();
  double LastCheckVisibleTime = 0;
  bool m_IsVisible = false;
};

}  // namespace Kiv
