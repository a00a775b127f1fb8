/*
 * Drives cars without a player: along a route for racing and drifting, or after another body in a
 * pursuit. In each physics step a driver picks points ahead, derives a speed from the angle to
 * them, and writes steering, throttle and brakes into the fields that the base class shares.
 * HandleStuck comes last, since it judges by those inputs and may replace them with backing out.
 * Rays look for obstacles only at intervals, and the steps in between work with the stored
 * results. Each OnStart runs its base first, because that one finds the car and the configuration.
 */
#include "vehicle_sim/ai_drivers.h"

#include "engine/core/random.h"

namespace Kiv {

using namespace engine;

DESCRIBE(BaseAIConfig) {
  FIELDS(MaxSpeed, MinSpeed, SetSteerAngleMultiplayer, OffsetToTargetPoint, SpeedFactorToTargetPoint,
         OffsetTurnPrediction, SpeedFactorToTurnPrediction, LookAngleSppedFactor, ReverseWaitTime, ReverseTime,
         BetweenReverseTimeForReset);
}
DESCRIBE(RaceAIConfig) {
  FIELDS(Aggressiveness, ObstacleHitDistance, HitPointHeight, ChangeHorizontalOffsetSpeed, OffsetForMainHitPoints,
         OffsetForMainHitDirections, OffsetForAdditionalHitPoints, MainHitDellayTime, AdditionalHitDellayTime);
}
DESCRIBE(DriftAIConfig) { FIELDS(ObstacleHitDistance, HitPointHeight, HitDellayTime); }
DESCRIBE(PursuitAIConfig) {
  FIELDS(ObstacleHitMask, HitPointHeight, VisibilityArea, VisibilityAreaIgnoreObstacle, HitDellayTime);
}
DESCRIBE(BaseAIConfigAsset) { FIELD(AIConfig); }
DESCRIBE(RaceAIConfigAsset) { FIELD(RaceAIConfig); }
DESCRIBE(DriftAIConfigAsset) { FIELD(DriftAIConfig); }
DESCRIBE(PursuitAIConfigAsset) { FIELD(PursuitAIConfig); }
DESCRIBE(BaseAIControl) {
  d.Order(-110);  // the driver decides before the car reads his inputs
  FIELDS(BaseAIConfig, AiDetectionMask);
  FIELD(AIConfigAsset).Optional();
}
DESCRIBE(PositioningAIControl) { FIELD(AIPath).Optional(); }
DESCRIBE(RaceAIControl) { FIELD(RaceAIConfig); }
DESCRIBE(DriftAIControl) { FIELD(DriftAIConfig); }
DESCRIBE(PursuitAIControl) {
  FIELD(PursuitAIConfig);
  FIELD(TargetRB).Optional();
}

// The speed falls evenly from the limit, when the point lies straight ahead, to MinSpeed at
// LookAngleSppedFactor degrees. With MinSpeed 10, a limit of 50 and a factor of 30, an angle of 15
// gives a share of 0.5 and so a speed of 30.
float SpeedForTurn(const BaseAIConfig& config, float angle, float speedLimit) {
  float share = std::min(std::abs(1 - angle / config.LookAngleSppedFactor), 1.f);
  float speed = config.MinSpeed + share * (speedLimit - config.MinSpeed);
  // MinSpeed is applied last and wins, even over a lower speedLimit; callers that must keep the
  // limit apply it again.
  return std::max(std::min(speed, config.MaxSpeed), config.MinSpeed);
}

StuckWatch::Advice StuckWatch::Watch(const BaseAIConfig& config, bool wantsToDrive, float speed, double now,
                                     float step) {
  // Only an unbroken wait counts: one step without throttle, or at a speed of 1 or more, starts
  // the timer from zero.
  if (!wantsToDrive || speed >= 1) {
    ReverseTimer = 0;
    return Advice::Drive;
  }
  ReverseTimer += step;
  if (ReverseTimer < config.ReverseWaitTime) return Advice::Drive;
  ReverseTimer = 0;
  // Stuck again soon after backing out means that it did not help, so the car is reset. With a
  // window of 5 seconds, a car that stopped reversing at 100 and gives up again at 103 is reset;
  // at 106 it would reverse once more.
  if (now - LastReverseTime <= config.BetweenReverseTimeForReset) return Advice::Reset;
  BackOut();
  return Advice::Reverse;
}

bool StuckWatch::StillReversing(const BaseAIConfig& config, double now, float step) {
  // The same timer measured the wait before; Watch cleared it, so the reversing is counted from
  // zero.
  ReverseTimer += step;
  if (ReverseTimer < config.ReverseTime) return true;
  m_Reverse = false;
  ReverseTimer = 0;
  // The moment when the reversing ends, not when it began, is what Watch compares with.
  LastReverseTime = now;
  return false;
}

void BaseAIControl::OnStart() {
  Car = Get<CarController>();
  if (!Car) {
    LogError("'{}': an AI driver needs a car on its object", Object().Name);
    // Car stays null on this way out, which is why derived classes test it after calling this
    // method.
    return SetEnabled(false);
  }
  Car->CarControl = this;
  if (AIConfigAsset)
    BaseAIConfig = AIConfigAsset->AIConfig;
  else
    LogError("AIConfigAsset is Null");
  // Touching the active trigger again is ignored, otherwise its boost would be drawn a second
  // time.
  Car->RB->OnTriggerEnter.Add(this, [this](Collider& other) {
    if (auto* trigger = other.Get<AITrigger>(); trigger && trigger != ActiveTrigger.get()) SetActiveTrigger(trigger);
  });
  // Only leaving the active trigger's object counts. When triggers overlap and the car enters A,
  // then B, then leaves A, B stays active.
  Car->RB->OnTriggerExit.Add(this, [this](Collider& other) {
    if (ActiveTrigger && &other.Object() == &ActiveTrigger->Object()) SetActiveTrigger(nullptr);
  });
}

void BaseAIControl::SetActiveTrigger(AITrigger* trigger) {
  // The old trigger's boost ends before the new one draws, so passing from one boost trigger to
  // the next decides afresh. With a probability of 0.3 about three cars in ten get it.
  if (ActiveTrigger && ActiveTrigger->Boost()) m_Boost = false;
  ActiveTrigger = trigger;
  if (trigger && trigger->Boost()) m_Boost = engine::random.Value() < trigger->BoostProbability;
}

void BaseAIControl::Stop(bool handBrake) {
  m_Horizontal = m_Acceleration = m_BrakeReverse = 0;
  m_HandBrake = handBrake;
}

// Degrees in the car's own space: 0 is straight ahead, positive is to the right, and near 180
// either way is behind. A point one to the right and one ahead gives 45.
float BaseAIControl::AngleTo(const Vec3& point) const {
  Vec3 way = Car->Object().ToLocal(point);
  return std::atan2(way.x, way.z) * RadToDeg;
}

// Steering is a share of the full lock: 15 degrees with a MaxSteerAngle of 30 and a multiplier of
// 1 gives 0.5.
void BaseAIControl::SteerAt(const Vec3& point) {
  m_Horizontal =
      std::clamp(AngleTo(point) / Car->Steer().MaxSteerAngle * BaseAIConfig.SetSteerAngleMultiplayer, -1.f, 1.f);
}

void BaseAIControl::DriveAt(float speed) {
  // The throttle follows the ratio of wanted to present speed: wanting 60 at 40 gives 0.5, wanting
  // 60 at 80 gives -0.25, which brakes. The 0.01 keeps a standing car from dividing by zero.
  float throttle = std::clamp(speed / std::max(Car->CurrentSpeed, 0.01f) - 1, -1.f, 1.f);
  // Less throttle in a slide, or the slide would never end.
  float grip = Car->CurrentSpeed < 3 ? 1 : std::max(0.f, 1 - std::abs(Car->VelocityAngle) / 25);
  // Grip is never below zero, so it caps the throttle, down to nothing at a slide of 25 degrees,
  // but leaves braking alone.
  SetVertical(std::min(throttle, grip));
}

void BaseAIControl::BackOut() {
  m_Stuck.BackOut();
  // Opposite lock while going backwards keeps turning the nose the way the driver wanted to go.
  // The drivers skip their steering while reversing, so these inputs hold until it is over.
  m_Horizontal = -m_Horizontal;
  m_Acceleration = 0;
  m_BrakeReverse = 1;
}

// Has to follow the step's own driving, because Watch is given the throttle that was just set.
// While the car is reversing, only the end of that is waited for.
bool BaseAIControl::HandleStuck() {
  float step = loop.Time.FixedStep;
  double now = loop.Time.Game;
  if (m_Stuck.Reversing()) return m_Stuck.StillReversing(BaseAIConfig, now, step);
  switch (m_Stuck.Watch(BaseAIConfig, Acceleration() > 0.1f, Car->CurrentSpeed, now, step)) {
    case StuckWatch::Advice::Drive: return false;
    case StuckWatch::Advice::Reverse: BackOut(); return true;
    case StuckWatch::Advice::Reset:
      // The inputs are cleared first, so that the car does not start from its new place with the
      // old ones.
      Stop(false);
      Car->ResetVehicle();
      return false;
  }
  return false;
}

// Takes point and direction in the car's space. Trigger colliders on the layers of AiDetectionMask
// count as hits too, and the car's own body is left out.
bool BaseAIControl::Probe(const Vec3& localPoint, const Vec3& localDirection, float length, RayHit& hit) {
  const SceneObject& car = Car->Object();
  return physics.Raycast(car.ToWorld(localPoint), car.Rotation() * localDirection, length, hit,
                         {.Layers = AiDetectionMask, .Triggers = true, .Ignored = Car->RB.get()});
}

void PositioningAIControl::OnStart() {
  if (!AIPath) AIPath = Kiv::AIPath::FirstPath;
  if (!AIPath) {
    LogError("AIPath not found");
    return SetEnabled(false);
  }
  // Must be settled before the base OnStart, which copies the configuration out of the asset.
  if (!AIConfigAsset) AIConfigAsset = AIPath->AIConfigAsset;
  if (!AIConfigAsset) {
    LogError("AIConfig not found");
    return SetEnabled(false);
  }
  BaseAIControl::OnStart();
  float nearest = INFINITY;
  ProgressDistance = StartsAt.value_or(0);
  // Without a given start, the whole route is sampled every half unit and the nearest sample
  // becomes the progress. Squared lengths do, as they are only compared.
  for (float distance = 0; !StartsAt && distance < AIPath->Length(); distance += 0.5f) {
    float left, right, limit;
    float square = LengthSquared(AIPath->GetRoutePosition(distance, left, right, limit) - Object().Position());
    if (square < nearest) nearest = square, ProgressDistance = distance;
  }
  ProgressPoint = AIPath->GetRoutePoint(ProgressDistance);
}

void PositioningAIControl::OnPhysicsStep() {
  // A negative product means that the progress point lies behind the car, so it is moved on until
  // it is ahead again. Each move is at least 0.5, also for a standing car, and the cap of 200
  // keeps one step from searching without end.
  for (int i = 0; i < 200 && Dot(ProgressPoint.Direction, ProgressPoint.Position - Object().Position()) < 0; ++i) {
    if (Finished()) break;
    ProgressDistance += std::max(Car->CurrentSpeed * loop.Time.FixedStep, 0.5f);
    ProgressPoint = AIPath->GetRoutePoint(ProgressDistance);
  }
  SpeedLimit = ProgressPoint.SpeedLimit;
}

// Looks further ahead the faster the car is: an offset of 5 and a factor of 0.5 give 15 at a speed
// of 20.
RoutePoint PositioningAIControl::Ahead(float offset, float perSpeed) const {
  return AIPath->GetRoutePoint(ProgressDistance + offset + perSpeed * Car->CurrentSpeed);
}

void RaceAIControl::OnStart() {
  PositioningAIControl::OnStart();
  // With an asset of another type the component keeps its own RaceAIConfig.
  if (auto* asset = dynamic_cast<RaceAIConfigAsset*>(AIConfigAsset.get())) RaceAIConfig = asset->RaceAIConfig;
}

void RaceAIControl::OnPhysicsStep() {
  m_HandBrake = Finished();
  if (m_HandBrake) return Stop(true);
  PositioningAIControl::OnPhysicsStep();
  // Progress goes on while reversing, but the inputs of BackOut must not be overwritten. The rays
  // come after the driving, so ForwardMove works with what earlier steps found.
  if (!m_Stuck.Reversing()) {
    ForwardMove(loop.Time.FixedStep);
    MainProbes();
    AdditionalProbes();
  }
  HandleStuck();
}

void RaceAIControl::ForwardMove(float step) {
  const Kiv::BaseAIConfig& config = BaseAIConfig;
  RoutePoint target = Ahead(config.OffsetToTargetPoint, config.SpeedFactorToTargetPoint);
  RoutePoint turn = Ahead(config.OffsetTurnPrediction, config.SpeedFactorToTurnPrediction);
  float wanted = SpeedForTurn(config, std::abs(AngleTo(turn.Position)), SpeedLimit);
  // Behind another body the speed comes down towards that body's, less so for an aggressive driver
  // and at a greater distance. Wanting 30 behind one at 10 with an aggressiveness of 0.5 gives 20;
  // at a distance of 12 and an ObstacleHitDistance of 20 half of the rest comes back, which makes
  // 25. The outer minimum keeps a faster car ahead from raising the speed.
  if (AheadRB) {
    float other = Length(AheadRB->Velocity());
    float pushed = Lerp(other, wanted, RaceAIConfig.Aggressiveness);
    wanted = std::min(wanted, Lerp(pushed, wanted, (DistanceToAheadCollider - 2) / RaceAIConfig.ObstacleHitDistance));
  }
  DriveAt(std::min(SpeedLimit, wanted));

  // The nearer the obstacle, the quicker the car moves sideways: at a quarter of the range the
  // factor is 0.75, and with a free road it is 0.2. An obstacle without a body also counts here,
  // though it does not slow the car above.
  float hurry = m_IsAhead ? 1 - DistanceToAheadCollider / RaceAIConfig.ObstacleHitDistance : 0.2f;
  CurrentHorizontalOffset = MoveTowards(CurrentHorizontalOffset, WantedOffset(target),
                                        std::max(hurry, 0.f) * step * RaceAIConfig.ChangeHorizontalOffsetSpeed);
  // Offsets are negative to the left, while the zones are widths to either side, hence the minus
  // sign.
  CurrentHorizontalOffset = std::clamp(CurrentHorizontalOffset, -target.OvertakeZoneLeft, target.OvertakeZoneRight);
  SteerAt(target.Position + Cross(Vec3::Up, target.Direction) * CurrentHorizontalOffset);
}

float RaceAIControl::WantedOffset(const RoutePoint& target) const {
  bool left = MainHits[0] > 0, right = MainHits[1] > 0, front = MainHits[2] > 0;
  float toRight = target.OvertakeZoneRight, toLeft = -target.OvertakeZoneLeft, now = CurrentHorizontalOffset;
  if (left && right && BaseAIConfig.OffsetToTargetPoint == 0) return engine::random.Value() < 0.5f ? toRight : toLeft;
  // With both sides blocked the car goes where there is more room: hits at 4 on the left and 9 on
  // the right send it right.
  if (left && right) return MainHits[0] < MainHits[1] ? toRight : toLeft;
  if (left) return toRight;
  if (right) return toLeft;
  // With only the middle ray blocked it goes further out on the side where it already is.
  if (front) return now > 0 ? toRight : toLeft;
  // It returns to the middle of the route only when the ray along the flank facing the middle is
  // free; otherwise it holds its offset.
  return (now > 0 && !AdditionalHits[0]) || (now < 0 && !AdditionalHits[1]) ? 0 : now;
}

void RaceAIControl::MainProbes() {
  if (loop.Time.Game - LastMainHitsTime < RaceAIConfig.MainHitDellayTime) return;
  LastMainHitsTime = loop.Time.Game;
  const Bounds& bounds = Car->Bounds;
  float side = bounds.Size().x / 2 + RaceAIConfig.OffsetForMainHitPoints, front = bounds.Max.z;
  // Left corner, right corner and middle, in the order in which WantedOffset reads MainHits.
  Vec3 points[] = {{-side, RaceAIConfig.HitPointHeight, front},
                   {side, RaceAIConfig.HitPointHeight, front},
                   {bounds.Center().x, RaceAIConfig.HitPointHeight, front + 1}};
  // The last finding is dropped before the new rays, or a car that has moved away would go on
  // slowing this one.
  AheadRB = nullptr;
  m_IsAhead = false;
  DistanceToAheadCollider = std::numeric_limits<float>::max();
  for (int i = 0; i < 3; ++i) {
    float length = RaceAIConfig.ObstacleHitDistance * (i == 2 ? 0.5f : 1);
    // The outer rays lean towards the middle, since the sideways part has the opposite sign of the
    // starting point.
    Vec3 direction{-points[i].x * RaceAIConfig.OffsetForMainHitDirections, 0, RaceAIConfig.ObstacleHitDistance};
    RayHit hit;
    // Zero stands for "no hit", so a touch at no distance is raised to 0.001.
    MainHits[i] = Probe(points[i], Normalized(direction), length, hit) ? std::max(hit.Distance, 0.001f) : 0;
    if (MainHits[i] <= 0 || hit.Distance >= DistanceToAheadCollider) continue;
    DistanceToAheadCollider = hit.Distance;
    // Null for a collider without a body, so m_IsAhead records the obstacle separately.
    AheadRB = hit.Collider->Body();
    m_IsAhead = true;
  }
}

void RaceAIControl::AdditionalProbes() {
  if (loop.Time.Game - LastAdditionalHitsTime < RaceAIConfig.AdditionalHitDellayTime) return;
  LastAdditionalHitsTime = loop.Time.Game;
  // These rays start at the tail and run forward along both flanks. The car's length is added so
  // that they reach ObstacleHitDistance beyond its nose: 24 for a car 4 long and a distance of 20.
  Vec3 size = Car->Bounds.Size();
  float side = size.x / 2 + RaceAIConfig.OffsetForAdditionalHitPoints;
  RayHit hit;
  for (int i = 0; i < 2; ++i)
    AdditionalHits[i] = Probe({i ? side : -side, RaceAIConfig.HitPointHeight, Car->Bounds.Min.z}, Vec3::Forward,
                              RaceAIConfig.ObstacleHitDistance + size.z, hit);
}

void DriftAIControl::OnStart() {
  PositioningAIControl::OnStart();
  if (auto* asset = dynamic_cast<DriftAIConfigAsset*>(AIConfigAsset.get())) DriftAIConfig = asset->DriftAIConfig;
  // Puts the start of the ray half the car's size and a little more away from its origin.
  if (Car) StartPointDistance = Car->Size * 0.5f + 0.5f;
}

void DriftAIControl::OnPhysicsStep() {
  if (Finished()) return Stop(true);
  PositioningAIControl::OnPhysicsStep();
  if (!m_Stuck.Reversing()) {
    ForwardMove();
    Look();
  }
  HandleStuck();
}

void DriftAIControl::ForwardMove() {
  const Kiv::BaseAIConfig& config = BaseAIConfig;
  // One point halfway between the near and the far one serves both steering and speed.
  Vec3 target = (Ahead(config.OffsetToTargetPoint, config.SpeedFactorToTargetPoint).Position +
                 Ahead(config.OffsetTurnPrediction, config.SpeedFactorToTurnPrediction).Position) *
                0.5f;
  float angle = std::abs(AngleTo(target)), wanted = SpeedForTurn(config, angle, config.MaxSpeed);
  if (AheadRB)
    wanted = std::min(wanted,
                      Lerp(Length(AheadRB->Velocity()), wanted, DistanceToAheadRB / DriftAIConfig.ObstacleHitDistance));
  // The route's limit comes in only here, as SpeedForTurn was given MaxSpeed. Unlike DriveAt,
  // nothing takes throttle away in a slide.
  float throttle = std::min(wanted, SpeedLimit) / std::max(Car->CurrentSpeed, 0.01f) - 1;
  // True in a sharp turn while the car is not yet sliding by 15 degrees. The foot brake is then
  // held at zero: wanting 30 at a speed of 40 gives -0.25, which pulls the hand brake with no
  // throttle.
  bool slides = angle > config.LookAngleSppedFactor && std::abs(Car->VelocityAngle) < 15;
  m_HandBrake = slides && throttle < -0.1f;  // the drifter pulls the hand brake where other drivers brake
  SetVertical(std::clamp(throttle, slides ? 0.f : -1.f, 1.f));
  SteerAt(target);
}

void DriftAIControl::Look() {
  if (loop.Time.Game - LastMainHitTime < DriftAIConfig.HitDellayTime) return;
  LastMainHitTime = loop.Time.Game;
  // In a slide the car does not travel where its nose points, so the ray goes between the nose and
  // the direction of travel.
  Vec3 heading = Inverse(Car->Object().Rotation()) * Normalized(Car->RB->Velocity());
  Vec3 direction = (Vec3::Forward + heading) * 0.5f;
  RayHit hit;
  // DistanceToAheadRB means something only while AheadRB is set, so clearing this one is enough
  // when nothing is hit.
  AheadRB = nullptr;
  if (!Probe(Vec3::Up * DriftAIConfig.HitPointHeight + direction * StartPointDistance, direction,
             DriftAIConfig.ObstacleHitDistance, hit))
    return;
  AheadRB = hit.Collider->Body();
  DistanceToAheadRB = hit.Distance;
}

void PursuitAIControl::OnStart() {
  BaseAIControl::OnStart();
  if (auto* asset = dynamic_cast<PursuitAIConfigAsset*>(AIConfigAsset.get())) PursuitAIConfig = asset->PursuitAIConfig;
  if (Car) StartHitPointDistance = Car->Size * 0.5f + 0.1f;
}

bool PursuitAIControl::Sees() {
  Vec3 position = Object().Position(), way = TargetRB->Object().Position() - position;
  // Within this radius the target is noticed in every direction and through obstacles, without
  // waiting for the next look.
  if (Length(way) < PursuitAIConfig.VisibilityAreaIgnoreObstacle) return true;
  // Between two looks the answer is false, which merely delays the start, as OnPhysicsStep
  // remembers a sighting.
  if (loop.Time.Game - LastHitTime < PursuitAIConfig.HitDellayTime) return false;
  LastHitTime = loop.Time.Game;
  if (Dot(way, Object().Forward()) <= 0) return false;
  Vec3 direction = Normalized(way);
  RayHit hit;
  // The first thing hit must be the target's own body, so its layer has to be in ObstacleHitMask
  // along with those of whatever may hide it.
  return physics.Raycast(position + direction * StartHitPointDistance + Vec3::Up * PursuitAIConfig.HitPointHeight,
                         direction, PursuitAIConfig.VisibilityArea, hit,
                         {.Layers = PursuitAIConfig.ObstacleHitMask, .Ignored = Car->RB.get()}) &&
         hit.Body == TargetRB.get();
}

void PursuitAIControl::OnPhysicsStep() {
  if (!TargetRB) return Stop(true);
  // Once it has seen the target the driver keeps after it, even when the view is blocked later.
  InPursuit = InPursuit || Sees();
  if (!InPursuit) return Stop(true);
  m_HandBrake = false;
  if (!m_Stuck.Reversing()) {
    const Kiv::BaseAIConfig& config = BaseAIConfig;
    Vec3 place = TargetRB->Object().Position(), velocity = TargetRB->Velocity();
    // Aims where the target will be. The two settings are added up and act as seconds here: a sum
    // of 0.5 with a target at speed 20 puts the point 10 ahead of it.
    Vec3 target = place + velocity * (config.OffsetToTargetPoint + config.SpeedFactorToTargetPoint);
    Vec3 turn = place + velocity * (config.OffsetTurnPrediction + config.SpeedFactorToTurnPrediction);
    // With the point behind it, the car turns round at MinSpeed.
    bool behind = Car->Object().ToLocal(target).z < 0;
    float wanted = behind ? config.MinSpeed : SpeedForTurn(config, std::abs(AngleTo(turn)), config.MaxSpeed);
    DriveAt(wanted);
    SteerAt(target);
  }
  HandleStuck();
}

}  // namespace Kiv
