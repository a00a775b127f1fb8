/*
 * Runs one wheel of a vehicle. Commands for torque, steering and brakes are stored or passed to
 * the wheel collider; each physics step then measures slip, ground and spring travel, and from
 * these sets the collider's grip and brake and pushes the body against roll. The late update poses
 * the visible model from that state. Damage bends the model's parts, death detaches the model as a
 * body of its own, and restoring undoes both. Wheels linked through AntiRollWheel read each
 * other's suspension position.
 */
#include "vehicle_sim/wheel.h"

#include "foundation/extensions.h"
#include "foundation/timers.h"
#include "vehicle_sim/vehicle_controller.h"
#include "vehicle_sim/vehicle_damage_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(Wheel) {
  d.Needs<WheelCollider>();
  d.Order(-90);
  FIELDS(ForwardWheel, SteerPercent, MaxSuspensionWheelAngle, DependentSuspension, MaxVisualDamageAngle,
         LiveTimeAfterDeath);
  FIELD(AntiRollWheel).Optional();
  FIELD(WheelView).Optional();
  FIELD(WheelHub).Optional();
  FIELD(CurrentView).Optional();
  FIELD(BrakeDiskView).Optional();
}
DESCRIBE(BikeWheel) {}

// The car may ask for the collider before OnCreate has run.
WheelCollider* Wheel::FindCollider() {
  // The result is kept, so the lookup runs only until a collider has been found. SetPhysics relies
  // on this when it is called early.
  if (!Rollcore) Rollcore = Get<WheelCollider>();
  return Rollcore.get();
}

void Wheel::OnCreate() {
  Vehicle = Object().GetInParents<VehicleController>();
  // Later code uses Vehicle mostly without a check, so a wheel without a vehicle above it removes
  // itself before anything else is set up.
  if (!Vehicle) {
    LogError("[Wheel] Parents without CarController");
    return world.Destroy(this);
  }
  FindCollider();
  InitialCenter = Rollcore->Center;
  MoveableDO::OnCreate();
  if (WheelView) {
    // Records the undamaged rotation of each direct child. SetDamage turns these children and
    // RestoreObject puts the rotations back, so a part added to the model later is neither bent
    // nor repaired.
    for (auto* child = WheelView->FirstChild(); child; child = child->NextSibling())
      ViewChilds.emplace_back(child, child->LocalRotation());
    InitialParent = WheelView->Parent();
  }
  ChangeGround(GroundDetection::GetDefaultGroundConfig());
  Vehicle->AfterResetVehicleAction.Add(this, &Wheel::OnResetVehicle);
}

// A wheel that was torn off disappears with its car.
void Wheel::OnDestroy() {
  // DoDeath takes the view out of the car's hierarchy, so it has to be destroyed explicitly.
  if (IsDead() && WheelView) world.Destroy(WheelView.get());
}

void Wheel::SetPhysics(const WheelConfig& config) {
  WheelCollider* collider = FindCollider();
  collider->Mass = config.Mass;
  collider->Suspension = config.Suspension;
  collider->ForwardFriction = config.ForwardFriction;
  collider->SidewaysFriction = config.SidewaysFriction;
  DriveWheel = config.DriveWheel;
  if (!DriveWheel) collider->MotorTorque = 0;  // or the wheel would keep its last torque
  DrivePercent = config.DrivePercent;
  HandBrakeWheel = config.HandBrake;
  EnableBurnout = config.EnableBurnout;
  MaxBrakeTorque = config.MaxBrakeTorque;
  AntiRollBar = config.AntiRollBar;
  m_GroundStiffnessMultiplier = config.GroundStiffnessMultiplier;
  // A hand brake multiplier of zero or less means "not set" and falls back to the normal one, so
  // pulling the hand brake then leaves the grip unchanged.
  m_GroundStiffnessHandBrakeMultiplier = config.GroundStiffnessHandBrakeMultiplier > 0
                                             ? config.GroundStiffnessHandBrakeMultiplier
                                             : config.GroundStiffnessMultiplier;
  m_GroundStiffnessWheelsBurnout = std::max(config.GroundStiffnessWheelsBurnout, 0.f);
}

void Wheel::SetMotorTorque(float motorTorque, bool forceSetTroque) {
  // Forcing only skips the DriveWheel test; DrivePercent still scales the torque. A torque of 400
  // with a DrivePercent of 0.5 gives 200.
  if (forceSetTroque || DriveWheel) Rollcore->MotorTorque = DrivePercent * motorTorque;
}
void Wheel::SetSteerAngle(float steerAngle) {
  if (IsSteeringWheel()) Rollcore->SteerAngle = SteerPercent * steerAngle;
}
// Stores the request only; ApplyBrake brings it to the collider. The hand brake flag survives
// while the requested torque is above 1, and this is the only place that clears it.
void Wheel::SetBrakeTorque(float brake) {
  m_CurrentBrakeTorque = MaxBrakeTorque * brake;
  m_HandBraked &= m_CurrentBrakeTorque > 1;
}
// Writes the same torque as SetBrakeTorque, so the later of the two calls decides. Releasing sets
// the torque to 0 but leaves m_HandBraked set until the next SetBrakeTorque with a torque of 1 or
// less.
void Wheel::SetHandBrake(bool handBrake) {
  bool holds = HandBrakeWheel && handBrake;
  m_CurrentBrakeTorque = holds ? MaxBrakeTorque : 0;
  m_HandBraked |= holds;
}

float Wheel::RPM() const {
  if (!Rollcore) return 0;
  if (!Vehicle || Vehicle->IsLocalVehicle || !Vehicle->Vehicle) return Rollcore->Rpm();
  // The owner's client moves the car, so its wheels turn as fast as it moves.
  const Vec3& velocity = Vehicle->Vehicle->ServerCloneVelocity;
  // Speed divided by circumference gives turns per second, times 60 per minute: 10 m/s on a radius
  // of 0.33 is about 289. The lower bound on the radius prevents a division by zero.
  float rpm = Length(velocity) / (2 * Pi * std::max(Radius(), 0.001f)) * 60;
  return Dot(velocity, Vehicle->Object().Forward()) < 0 ? -rpm : rpm;
}
// Slip counts as sliding only beyond the asymptote of the friction curve, whereas the normalized
// values are relative to its extremum. A normalized slip above 1 therefore need not be a slip
// here.
bool Wheel::HasForwardSlip() const { return CurrentForwardSlip > Rollcore->ForwardFriction.AsymptoteSlip; }
bool Wheel::HasSideSlip() const { return CurrentSidewaysSlip > Rollcore->SidewaysFriction.AsymptoteSlip; }

void Wheel::ChangeWheelCenter(const Vec3& center) {
  if (Rollcore) Rollcore->Center = center;
}

void Wheel::ChangeGround(const GroundConfig* config) {
  // Called in every physics step, so an unchanged ground returns at once. A null config is stored,
  // but the last stiffness stays in force.
  if (config == CurrentGroundConfig) return;
  CurrentGroundConfig = config;
  if (config) m_GroundStiffness = config->WheelStiffness;
}

void Wheel::OnPhysicsStep() {
  float step = loop.Time.FixedStep;
  if (Rollcore->IsGrounded()) {
    MeasureGround();
  } else {
    CurrentForwardSlip = CurrentSidewaysSlip = 0;
    ForwardSlipNormalized = SidewaysSlipNormalized = SlipNormalized = 0;
    // A wheel in the air counts as fully extended, which is what the wheel linked to it compares
    // itself with in ApplyAntiRoll.
    SuspensionPos = PrevSuspensionPos = SuspensionPosDiff = 0;
    IsBurnout = m_HasSlipEffect = false;
    ChangeGround(GroundDetection::GetDefaultGroundConfig());
  }
  // Grip and brake depend on the slip and burnout state just set above, so they must come after
  // the measurement.
  ApplyGrip(step);
  ApplyBrake(step);
  ApplyAntiRoll();
}

void Wheel::MeasureGround() {
  const WheelHit& hit = Rollcore->Hit();
  HitPoint = hit.Point;
  // Averaging with the previous value smooths jitter: if the raw slip jumps from 0 to 0.8 and
  // stays there, this reads 0.4, 0.6, 0.7 and so on.
  CurrentForwardSlip = (CurrentForwardSlip + std::abs(hit.ForwardSlip)) * 0.5f;
  CurrentSidewaysSlip = (CurrentSidewaysSlip + std::abs(hit.SidewaysSlip)) * 0.5f;
  ForwardSlipNormalized = CurrentForwardSlip / std::max(Rollcore->ForwardFriction.ExtremumSlip, 1e-4f);
  SidewaysSlipNormalized = CurrentSidewaysSlip / std::max(Rollcore->SidewaysFriction.ExtremumSlip, 1e-4f);
  SlipNormalized = std::max(ForwardSlipNormalized, SidewaysSlipNormalized);

  IGroundEntity* entity =
      hit.Collider && GroundDetection::Instance() ? GroundDetection::GetGroundEntity(hit.Collider->Object()) : nullptr;
  const GroundConfig* ground = entity ? entity->GetGroundConfig(hit.Point) : GroundDetection::GetDefaultGroundConfig();
  // Tests the requested brake, not the collider's BrakeTorque: ApplyBrake zeroes the latter during
  // a burnout, which would otherwise end it one step later.
  IsBurnout = EnableBurnout && Vehicle->CurrentSpeed < SPEED_CAN_ENABLE_BURNOUT && m_CurrentBrakeTorque > 0 &&
              Rollcore->MotorTorque != 0 && IsGrounded();
  m_HasSlipEffect = !m_HasOtherWheelsBurnout && (HasForwardSlip() || HasSideSlip() || IsBurnout);
  ChangeGround(ground);

  PrevSuspensionPos = SuspensionPos;
  SuspensionPos = Rollcore->Compression();
  SuspensionPosDiff = SuspensionPos - PrevSuspensionPos;
}

void Wheel::ApplyGrip(float step) {
  // Burnout, on this wheel or another, takes precedence over the hand brake, and that over the
  // normal multiplier. The change is gradual: at a speed of 1 per second, going from 1 to 0.5
  // takes half a second.
  float target = m_HasOtherWheelsBurnout || IsBurnout ? m_GroundStiffnessWheelsBurnout
                 : m_HandBraked                       ? m_GroundStiffnessHandBrakeMultiplier
                                                      : m_GroundStiffnessMultiplier;
  m_CurrentGroundStiffnessMultiplier =
      MoveTowards(m_CurrentGroundStiffnessMultiplier, target, STIFFNESS_CHANGE_SPEED * step);
  WheelTemperature = MoveTowards(WheelTemperature, m_HasSlipEffect ? 1 : 0, TEMPERATURE_CHANGE_SPEED * step);

  // A spinning or locked tyre can't hold the car sideways. This is what makes drifts.
  float stiffness = m_GroundStiffness * m_CurrentGroundStiffnessMultiplier;
  Rollcore->ForwardFriction.Stiffness = stiffness;
  // Full sideways grip up to a normalized forward slip of 1, then a linear fall to 30% at 2 and
  // beyond. At 1.5 the factor is 0.3 + 0.7 * 0.5 = 0.65.
  Rollcore->SidewaysFriction.Stiffness = stiffness * (0.3f + 0.7f * Clamp01(2 - ForwardSlipNormalized));
}

// The brake builds up gradually but releases at once. With a step of 0.02 s each step closes 4% of
// the gap, so a request of 1000 gives 40, then 78.4. In a burnout the wheel must turn freely, so
// the request is ignored.
void Wheel::ApplyBrake(float step) {
  float& torque = Rollcore->BrakeTorque;
  if (IsBurnout)
    torque = 0;
  else if (m_CurrentBrakeTorque > torque)
    torque = Lerp(torque, m_CurrentBrakeTorque, m_BrakeSpeed * step);
  else
    torque = m_CurrentBrakeTorque;
}

void Wheel::ApplyAntiRoll() {
  if (!IsGrounded() || !AntiRollWheel) return;
  float difference = SuspensionPos - AntiRollWheel->SuspensionPos;
  if (difference == 0) return;
  // Positive when this wheel is compressed more than its partner, which pushes the body up here;
  // the partner applies the opposite push if it links back. Scaling by mass makes the effect alike
  // for light and heavy cars. A difference of 0.2 with a bar of 1 and a mass of 1000 gives 600.
  float force = difference * AntiRollBar * 3 * Vehicle->RB->Mass();
  if (!Vehicle->RB->Sleeping()) Vehicle->RB->AddForceAt(Object().Up() * force, Object().Position());
}

void Wheel::OnResetVehicle() {
  CurrentForwardSlip = CurrentSidewaysSlip = SlipNormalized = 0;
  ChangeGround(GroundDetection::GetDefaultGroundConfig());
}

bool Wheel::ShowsItself() const { return WheelView && !IsDead() && Vehicle && Vehicle->IsVisible(); }

void Wheel::Spin() { CurrentRotateAngle = std::fmod(CurrentRotateAngle + RPM() * loop.Time.Delta * 6.28f, 360.f); }

float Wheel::Lean() const {
  bool left = Object().LocalPosition().x < 0;
  if (!DependentSuspension || !AntiRollWheel) {
    // Independent suspension: no lean at half travel, and mirrored between the sides. With a
    // maximum of 10, a fully compressed wheel leans 5 degrees, or -5 on the left.
    float angle = (SuspensionPos - 0.5f) * MaxSuspensionWheelAngle;
    return left ? -angle : angle;
  }
  float other = AntiRollWheel->SuspensionPos;
  bool isLeft = Object().LocalPosition().x < AntiRollWheel->Object().LocalPosition().x;
  // A shared axle: both wheels get the same angle from their difference in height. With a maximum
  // of 10, left at 0.75 and right at 0.25, each gets -2.5.
  return MaxSuspensionWheelAngle * 0.5f * (isLeft ? other - SuspensionPos : SuspensionPos - other);
}

// The wheel's place in the space of its own object, below which the model hangs.
Vec3 Wheel::ViewPlace() const { return Object().ToLocal(Vehicle->Object().Pose() * Rollcore->LocalPose().Position); }

void Wheel::OnLateUpdate() {
  if (!ShowsItself()) return;
  Spin();
  WheelView->SetLocalPosition(Lerp(WheelView->LocalPosition(), ViewPlace(), 0.3f));
  // Lean and steering are kept apart from the rolling, because the hub follows the first two but
  // must not spin with the wheel.
  Quat hold = Quat::AngleAxis(Lean(), Vec3::Forward) * Quat::AngleAxis(Rollcore->SteerAngle, Vec3::Up);
  WheelView->SetLocalRotation(hold * Quat::AngleAxis(CurrentRotateAngle, Vec3::Right));
  if (WheelHub) {
    WheelHub->SetLocalPosition(WheelView->LocalPosition());
    WheelHub->SetLocalRotation(hold);
  }
}

void Wheel::SetDamage(float damage) {
  damage = GetClampedDamage(damage);
  MoveableDO::SetDamage(damage);
  // The bend is added to the current rotation, so successive hits accumulate. With a
  // MaxVisualDamageAngle of 5, losing 20 of 100 health turns each part by 1 more degree.
  float bend = InitHealth > 0 ? MaxVisualDamageAngle * damage / InitHealth : 0;
  for (auto& [child, rotation] : ViewChilds)
    if (child) child->SetLocalRotation(child->LocalRotation() * Quat::AngleAxis(bend, Vec3::Up));
}

void Wheel::DoDeath() {
  CurrentForwardSlip = CurrentSidewaysSlip = ForwardSlipNormalized = SidewaysSlipNormalized = SlipNormalized = 0;
  IsBurnout = false;
  SetEnabled(false);
  Rollcore->SetEnabled(false);
  if (!WheelView) return;
  // The velocity at the wheel's own position includes the car's rotation, so the loose wheel
  // carries on with the motion it had.
  Vec3 velocity = Vehicle->RB->VelocityAt(WheelView->Position());
  WheelView->SetParent(nullptr);
  if (Collider* collider = WheelView->GetInChildren<Collider>()) collider->SetEnabled(true);
  RigidBody& body = WheelView->GetOrAdd<RigidBody>();
  body.SetMass(std::max(Rollcore->Mass, 1.f));
  body.SetVelocity(velocity);
  m_SteprunLiveTimeAfterDeath =
      Drav::InvokeDelay::Delay(this, [this] { Drav::ScenodeExtension::Disable(WheelView.get()); }, LiveTimeAfterDeath);
  if (auto* damage = Vehicle->Get<VehicleDamageController>()) damage->RememberTornOff(*WheelView);
}

void Wheel::RestoreObject() {
  // Without this, a wheel repaired within LiveTimeAfterDeath would have its view disabled later by
  // the pending delay.
  m_SteprunLiveTimeAfterDeath.Stop();
  // A changed parent is the sign that DoDeath detached the view. A wheel that was merely bent
  // needs only the rotations above and returns before the reattachment.
  bool wasOff = WheelView && WheelView->Parent() != InitialParent.get();
  Drav::ScenodeExtension::Enable(WheelView.get());
  MoveableDO::RestoreObject();
  for (auto& [child, rotation] : ViewChilds)
    if (child) child->SetLocalRotation(rotation);
  SetEnabled(true);
  if (Rollcore) Rollcore->SetEnabled(true);
  if (!wasOff) return;
  // Undoes what DoDeath added: with its own body and collider the model would go on moving apart
  // from the car.
  if (RigidBody* body = WheelView->Get<RigidBody>()) world.Destroy(body);
  if (Collider* collider = WheelView->GetInChildren<Collider>()) collider->SetEnabled(false);
  WheelView->SetParent(InitialParent.get());
  WheelView->Layer = Object().Layer;
  WheelView->SetLocalScale(Vec3::One);
  // Set directly, as the late update covers only 30% of the distance per frame and would show the
  // wheel gliding into place.
  WheelView->SetLocalPosition(ViewPlace());
}

void BikeWheel::OnStart() {
  if (WheelView) StartLocalPos = WheelView->LocalPosition();
}
void BikeWheel::OnLateUpdate() {
  if (!ShowsItself()) return;
  // Only the rotation is set here, so the view's position stays wherever MoveObject and
  // RestoreObject leave it.
  Spin();
  WheelView->SetLocalRotation(Quat::AngleAxis(CurrentRotateAngle, Vec3::Right));
}
void BikeWheel::MoveObject(const Vec3& damageVelocity) {
  Wheel::MoveObject(damageVelocity);
  // The base late update would move the view along with the collider; this class replaces it, so
  // the shift is made here.
  if (WheelView) WheelView->SetLocalPosition(WheelView->LocalPosition() + damageVelocity);
}
void BikeWheel::RestoreObject() {
  Wheel::RestoreObject();
  // Must follow the base call, which may have put a torn-off view at the collider's place.
  if (WheelView) WheelView->SetLocalPosition(StartLocalPos);
}

}  // namespace Kiv
