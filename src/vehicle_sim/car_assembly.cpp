#include "vehicle_sim/car_assembly.h"

#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/wheel.h"

namespace Kiv {

using namespace engine;

DESCRIBE(PanelRule) { FIELDS(Part, Hinges, Opens, MaxAngle, Mass, LooseForce, BreakForce, DetachSpeed, Carries); }
DESCRIBE(PanelRules) { FIELDS(Panels, GlassHealth, LampHealth); }
DESCRIBE(CarAssembly) {
  d.Needs<RigidBody>();
  d.Order(-200);  // before the car looks for its wheels
  FIELDS(m_Recipe, m_SuspensionDistance, m_SuspensionRest, m_MassHeight, m_MassInFront, m_AllWheelSteering);
  FIELD(m_Rules).Optional();
}

void CarAssembly::OnCreate() {
  CarModel& model = Object().GetOrAdd<CarModel>();
  model.Build(m_Recipe);
  if (model.Panels().empty()) return;
  MakeWheels(model);
  MakeSolids(model);
  if (RigidBody* body = Get<RigidBody>()) {
    // Low and near the middle: it leans, but doesn't roll over. Lost panels don't change how it turns.
    Vec3 size = model.Shape().Size;
    const recipes::CarWheels& wheels = model.Shape().Wheels;
    body->SetCenterOfMass({0, size.y * m_MassHeight, Lerp(wheels.RearZ, wheels.FrontZ, m_MassInFront)});
    body->SetInertiaBox({size.x * 0.85f, size.y * 0.9f, size.z * 0.95f});
  }
  if (m_Rules) MakePanels(model);
}

void CarAssembly::OnUpdate() {
  if (m_Wheels.empty()) return;
  Get<CarModel>()->SetOnGround(
      std::any_of(m_Wheels.begin(), m_Wheels.end(), [](auto& wheel) { return wheel && wheel->IsGrounded(); }));
}

// ---- Wheels ----

void CarAssembly::MakeWheels(CarModel& model) {
  const recipes::CarWheels& shape = model.Shape().Wheels;
  for (int i = 0; i < 4; ++i) {
    SceneObject& view = *model.Wheel(i);
    SceneObject& spring = world.Create("suspension " + view.Name.substr(6), &Object());
    spring.Layer = Object().Layer;
    // Where the wheel is when its spring is pressed together.
    Vec3 rest = view.LocalPosition();
    spring.SetLocalPosition(rest + Vec3::Up * (m_SuspensionDistance * (1 - m_SuspensionRest)));
    view.SetParent(&spring, true);
    view.Add<SphereCollider>([&](SphereCollider& ball) {  // for when it has fallen off
      ball.Radius = shape.Radius;
      ball.SetEnabled(false);
    });
    spring.Add<WheelCollider>([&](WheelCollider& wheel) {
      wheel.Radius = shape.Radius;
      wheel.SuspensionDistance = m_SuspensionDistance;
    });
    m_Wheels.push_back(spring.Add<Wheel>([&](Wheel& wheel) {
      wheel.ForwardWheel = i < 2;
      wheel.SteerPercent = i < 2 ? 1 : m_AllWheelSteering ? -0.3f : 0;
      wheel.WheelView = view;
      wheel.MaxSuspensionWheelAngle = 4;
      wheel.Health = 60;
    }));
  }
  for (size_t i = 0; i < 4; ++i) m_Wheels[i]->AntiRollWheel = m_Wheels[i ^ 1];
}

// ---- Solids ----

// Solids begin above any kerb: those are for the wheels.
static void AddSolid(SceneObject& object, Bounds bounds) {
  constexpr float Clearance = 0.3f;
  bounds.Min.y = std::min(std::max(bounds.Min.y, Clearance), bounds.Max.y - 0.05f);
  object.Add<BoxCollider>([&](BoxCollider& box) {
    box.Center = bounds.Center();
    box.Size = bounds.Size();
    box.Friction = 0.3f;
  });
}

void CarAssembly::MakeSolids(CarModel& model) {
  MeshRenderer* cabin = model.Panel("interior");
  Bounds body = model.Panel("body")->Mesh()->Bounds();
  float belt = cabin ? cabin->Mesh()->Bounds().Min.y : Lerp(body.Min.y, body.Max.y, 0.6f);
  Vec3 size = model.Shape().Size;
  // A little inside the panels, which have solids of their own and are hit first.
  float side = size.x * 0.4f;
  AddSolid(Object(), {{-side, body.Min.y + 0.08f, body.Min.z + 0.25f}, {side, belt, body.Max.z - 0.25f}});
  Bounds roof = cabin ? cabin->Mesh()->Bounds() : body;
  AddSolid(Object(), {{-side * 0.78f, belt, Lerp(roof.Min.z, roof.Max.z, 0.12f)},
                      {side * 0.78f, body.Max.y, Lerp(roof.Min.z, roof.Max.z, 0.8f)}});
  if (CarController* car = Get<CarController>(); car && !car->FirstPersonCameraPos) {
    SceneObject& eyes = world.Create("driver's eyes", &Object());
    eyes.SetLocalPosition(
        {size.x * -0.19f, std::max(body.Max.y - 0.22f, belt + 0.15f), Lerp(roof.Min.z, roof.Max.z, 0.66f)});
    car->FirstPersonCameraPos = eyes;
  }
}

// ---- Panels ----

PartJoint HangPanel(const PanelRule& rule, PanelEdge edge, const Bounds& bounds) {
  PartJoint joint;
  Vec3 middle = bounds.Center();
  joint.hingeAnchor = middle;
  switch (edge) {
    case PanelEdge::Front: joint.hingeAnchor.z = bounds.Max.z; break;
    case PanelEdge::Rear: joint.hingeAnchor.z = bounds.Min.z; break;
    case PanelEdge::Top: joint.hingeAnchor.y = bounds.Max.y; break;
    case PanelEdge::Left: joint.hingeAnchor.x = bounds.Min.x; break;
    case PanelEdge::Right: joint.hingeAnchor.x = bounds.Max.x; break;
  }
  Vec3 arm = middle - joint.hingeAnchor;
  Vec3 goal = rule.Opens == PanelWay::Up     ? Vec3::Up
              : rule.Opens == PanelWay::Down ? -Vec3::Up
              : rule.Opens == PanelWay::Back ? -Vec3::Forward
                                             : Vec3::Right * Sign(middle.x);
  // The free end swings toward its goal: across the arm and the goal lies the axis.
  Vec3 axis = Normalized(Cross(arm, goal));
  joint.hingeAxis = axis == Vec3{} ? Vec3::Right : axis;
  joint.useLimits = true;
  joint.minLimit = -2;
  joint.maxLimit = rule.MaxAngle;
  joint.bounciness = 0.2f;
  if (rule.DetachSpeed <= 0) return joint;
  joint.UseDetachSpeed = true;  // the wind lifts it
  joint.springTargetPosition = 0;
  joint.springTargetPositionMaxSpeed = rule.MaxAngle;
  joint.springForce = 0;
  joint.springForceMaxSpeed = rule.Mass * 12;
  joint.springDamper = rule.Mass * 0.2f;
  joint.maxDetachSpeed = rule.DetachSpeed;
  joint.DetachTime = 1.2f;
  return joint;
}

void CarAssembly::MakeGlass(MeshRenderer& part) {
  const auto& slots = part.Mesh()->Slots();
  auto slotOf = [&](std::initializer_list<std::string_view> materials) {
    for (size_t i = 0; i < slots.size(); ++i)
      for (std::string_view material : materials)
        if (slots[i].Material == material) return int(i);
    return -1;
  };
  int window = slotOf({"glass"}), lamp = slotOf({"lens", "white", "red"});
  if (part.Object().Name == "body" || (window < 0 && lamp < 0)) return;
  part.Object().Add<GlassDO>([&](GlassDO& glass) {
    glass.Renderer = part;
    glass.GlassMaterialIndex = window >= 0 ? window : lamp;
    glass.BrokenGlassMaterial = FindMaterial(window >= 0 ? "broken glass" : "broken lamp");
    glass.Health = window >= 0 ? m_Rules->GlassHealth : m_Rules->LampHealth;
    glass.SoundShardsType = window >= 0 ? GlassShardsType::Medium : GlassShardsType::Easy;
  });
}

void CarAssembly::MakePanels(CarModel& model) {
  for (MeshRenderer* part : model.Panels()) MakeGlass(*part);
  for (MeshRenderer* part : model.Panels()) {
    const std::string& name = part->Object().Name;
    const PanelRule* rule = nullptr;
    for (const PanelRule& candidate : m_Rules->Panels)
      if (!rule && name.starts_with(candidate.Part)) rule = &candidate;
    if (!rule) continue;
    // A door takes the window of its own side along.
    bool left = name.ends_with("left"), right = name.ends_with("right");
    for (MeshRenderer* other : model.Panels())
      for (const std::string& carried : rule->Carries)
        if (other != part && other->Object().Name.starts_with(carried) &&
            !(left && other->Object().Name.ends_with("right")) && !(right && other->Object().Name.ends_with("left")))
          other->Object().SetParent(&part->Object(), true);
    Bounds bounds = part->Mesh()->Bounds();
    AddSolid(part->Object(), bounds);
    part->Object().Add<DetachableObject>([&](DetachableObject& panel) {
      panel.Mass = rule->Mass;
      panel.LooseForce = rule->LooseForce;
      panel.BreakForce = rule->BreakForce;
      panel.Interpolation = true;
      // The middle, and on wide parts both ends: a corner that was hit tears the whole bumper.
      Vec3 middle = bounds.Center(), size = bounds.Size();
      Vec3 end = size.x > 1 ? Vec3::Right * (size.x * 0.4f) : Vec3::Forward * (size.z * 0.35f);
      panel.DamageCheckPoints = {middle};
      if (std::max(size.x, size.z - 0.25f) > 1) panel.DamageCheckPoints = {middle - end, middle, middle + end};
      for (PanelEdge edge : rule->Hinges) panel.Joints.push_back(HangPanel(*rule, edge, bounds));
    });
  }
}

}  // namespace Kiv
