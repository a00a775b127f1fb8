#include "vehicle_sim/vehicle_controller.h"

#include "vehicle_sim/vehicle_damage_controller.h"
#include "vehicle_sim/wheel.h"

namespace Kiv {

using namespace engine;

DESCRIBE(VehicleController) {
  d.Needs<RigidBody>();
  d.Order(-100);  // before its wheels and helpers, which read what it sets
  FIELD(Wheels);
  FIELD(BaseViews);
  FIELD(FirstPersonCameraPos).Optional();  // optional in content, since CarAssembly sets it
}

void VehicleController::OnCreate() {
  if (!Vehicle) Vehicle = Get<IGameVehicle>();
  RB = Get<RigidBody>();
  if (Wheels.empty())
    for (Wheel* wheel : Object().GetAllInChildren<Wheel>()) Wheels.push_back(wheel);
  MeasureBounds();
  RB->OnCollisionEnter.Add(this, [this](const Collision& collision) { CollisionAction(*this, collision); });
  RB->OnCollisionStay.Add(this, [this](const Collision& collision) { CollisionStayAction(*this, collision); });
}

void VehicleController::MeasureBounds() {
  auto toOwn = [this](const MeshRenderer& renderer) {
    engine::Bounds own, mesh = renderer.Mesh() ? renderer.Mesh()->Bounds() : engine::Bounds{};
    if (mesh.Empty() || mesh.Size().y == 0) return own;  // a flat spot on the ground is no part of the body
    for (int corner = 0; corner < 8; ++corner)
      own.Add(Object().ToLocal(
          renderer.Object().ToWorld({corner & 1 ? mesh.Max.x : mesh.Min.x, corner & 2 ? mesh.Max.y : mesh.Min.y,
                                     corner & 4 ? mesh.Max.z : mesh.Min.z})));
    return own;
  };
  MeshRenderer* largest = nullptr;
  float largestSize = 0;
  for (MeshRenderer* renderer : Object().GetAllInChildren<MeshRenderer>()) {
    engine::Bounds own = toOwn(*renderer);
    Bounds.Add(own);
    float size = own.Empty() ? 0 : LengthSquared(own.Size());
    if (size <= largestSize) continue;
    largest = renderer;
    largestSize = size;
  }
  if (Bounds.Empty()) Bounds = engine::Bounds::Around({0, 0.7f, 0}, {1.8f, 1.4f, 4.2f});  // a car without a body
  if (BaseViews.empty() && largest) BaseViews.push_back(largest);
  Vec3 size = Bounds.Size();
  Size = std::max({size.x, size.y, size.z});
  Height = size.y;

  SceneObject& detection = world.Create("Collider for AI detection", &Object());
  detection.Layer = Object().Layer;
  ColliderForAI = detection.Add<BoxCollider>([&](BoxCollider& box) {
    box.Center = Bounds.Center();
    box.Size = size;
    box.SetTrigger(true);
  });
}

void VehicleController::OnPhysicsStep() {
  Vec3 velocity = RB->Velocity();
  PrevVelocityAngle = VelocityAngle;
  CurrentSpeed = Length(velocity);
  Vec3 own = Inverse(Object().Rotation()) * velocity;
  own.y = 0;
  VelocityAngle = LengthSquared(own) > 0.01f ? std::atan2(own.x, own.z) * RadToDeg : 0;
  VehicleIsGrounded =
      std::any_of(Wheels.begin(), Wheels.end(), [](auto& wheel) { return wheel && wheel->IsGrounded(); });
}

void VehicleController::MoveTo(const Pose& pose) {
  BeforeResetVehicleAction();
  Object().SetPose(pose);
  RB->SetVelocity({});
  RB->SetAngularVelocity({});
  for (auto& wheel : Wheels)
    if (wheel) wheel->Rollcore->SetRpm(0);  // or the wheels would drive the car on
  AfterResetVehicleAction();
}

void VehicleController::ResetVehicle() {
  MoveTo({Object().Position() + Vec3::Up * 2, Quat::Euler(0, EulerAngles(Object().Rotation()).y, 0)});
}

void VehicleController::RestoreVehicle() {
  if (auto* damage = Get<VehicleDamageController>())
    damage->RestoreCar(false, false, false, false, {});
  else
    LogError("VehicleDamageController component not found");
}

bool VehicleController::IsVisible(bool forceCheck) {
  if (Vehicle && Vehicle->IsAlwaysVisible()) return true;
  double now = loop.Time.Game;
  if (!forceCheck && now - LastCheckVisibleTime <= 0.5) return m_IsVisible;
  LastCheckVisibleTime = now;
  return m_IsVisible = std::any_of(BaseViews.begin(), BaseViews.end(),
                                   [](auto& renderer) { return renderer && renderer->Visible(); });
}

float VehicleController::SpeedInHour() const {
  return CurrentSpeed * (GameSettings::EnumMeasurementSystem() == MeasurementSystem::KM ? 3.6f : 2.2369363f);
}

}  // namespace Kiv
