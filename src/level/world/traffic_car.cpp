#include "level/world/traffic_car.h"

#include <map>

#include "app/data_transfer.h"
#include "foundation/layers.h"
#include "recipes/car.h"
#include "recipes/recipe.h"
#include "records/shader_names.h"

namespace Drav::Gameplay::Environment {

using engine::Vec3;
namespace recipes = engine::recipes;

DESCRIBE(TrafficCarBody) {}

constexpr float Mass = 1250;  // kilograms

struct TrafficCarLook {
  engine::recipes::CarShape Shape;
  engine::Shared<engine::Mesh> Near, Middle, Far, Wheel;
};

static engine::MeshData Merge(const recipes::CarShape& car, recipes::CarDetail detail, bool wheels) {
  engine::MeshData whole;
  for (const recipes::CarPart& part : car.Parts) whole.Append(part.Mesh);
  whole.Append(car.Driver);
  whole.Append(recipes::MakeCarShade(car));
  if (!wheels) return whole;
  const recipes::CarWheels& w = car.Wheels;
  for (float side : {1.f, -1.f}) {
    engine::MeshData wheel = recipes::MakeWheel(w, detail);
    for (engine::Vertex& vertex : wheel.Vertices) {
      vertex.Position = vertex.Position * Vec3{side, 1, side};  // turned around, not mirrored
      vertex.Normal = vertex.Normal * Vec3{side, 1, side};
    }
    for (float z : {w.FrontZ, w.RearZ}) whole.Append(wheel, {side * (w.Track - w.Width / 2), w.Radius, z});
  }
  return whole;
}

// A room has no traffic, and its parked cars get no dents. So it needs fewer meshes, and only to draw them.
static std::shared_ptr<const TrafficCarLook> FindLook(const std::string& recipe) {
  static auto* library = new std::map<std::string, std::shared_ptr<const TrafficCarLook>>;
  static bool forRoom = false;
  const bool inRoom = DataTransfer::CurrentMode() == SceneMode::Multiplayer;
  if (std::exchange(forRoom, inRoom) != inRoom) library->clear();
  auto [found, missing] = library->try_emplace(recipe);
  if (!missing) return found->second;
  auto upload = [&](engine::MeshData data) {
    auto mesh = (inRoom ? engine::Mesh::CreateToDraw : engine::Mesh::Create)(std::move(data), recipe);
    mesh->Upload();
    return mesh;
  };
  try {
    using enum recipes::CarDetail;
    auto look = std::make_shared<TrafficCarLook>(recipes::MakeCar(recipe));
    look->Wheel = upload(recipes::MakeWheel(look->Shape.Wheels));
    look->Near = upload(Merge(look->Shape, Full, false));
    look->Middle = upload(Merge(recipes::MakeCar(recipe, Low), Low, true));
    look->Far = upload(Merge(recipes::MakeCar(recipe, Hint), Hint, true));
    look->Shape.Parts.clear();
    look->Shape.Driver = {};
    look->Shape.SteeringWheel = {};
    found->second = look;
  } catch (const recipes::Fault& fault) {
    engine::LogError("{}", fault.what());
  }
  return found->second;
}

void TrafficCarBody::Prepare(const std::string& recipe) { FindLook(recipe); }

float TrafficCarBody::Length() const { return m_Look ? m_Look->Shape.Size.z : 4.2f; }
float TrafficCarBody::WheelBase() const {
  return m_Look ? m_Look->Shape.Wheels.FrontZ - m_Look->Shape.Wheels.RearZ : 2.5f;
}

void TrafficCarBody::Build(const std::string& recipe, const engine::Color& paint) {
  if (m_Look || !(m_Look = FindLook(recipe))) return;
  m_Paint = paint;
  std::vector<engine::LevelsOfDetail::Level> levels(3);
  auto add = [&](const engine::Shared<engine::Mesh>& mesh, float distance, size_t level) {
    engine::SceneObject& object = engine::world.Create(recipe, &Object());
    m_Shapes.push_back(&object.Add<engine::MeshRenderer>([&](engine::MeshRenderer& r) { r.SetMesh(mesh); }));
    levels[level].Distance = distance;
    levels[level].Renderers.push_back(m_Shapes.back());
  };
  add(m_Look->Near, 24, 0);
  add(m_Look->Middle, 75, 1);
  add(m_Look->Far, 450, 2);
  const recipes::CarWheels& w = m_Look->Shape.Wheels;
  for (int i = 0; i < 4; ++i) {
    float side = i & 1 ? -1.f : 1.f;
    m_Wheels[i] = &engine::world.Create("wheel", &Object());
    m_Wheels[i]->SetLocalPosition({side * (w.Track - w.Width / 2), w.Radius, i < 2 ? w.FrontZ : w.RearZ});
    auto& wheel = m_Wheels[i]->Add<engine::MeshRenderer>([&](engine::MeshRenderer& r) { r.SetMesh(m_Look->Wheel); });
    levels[0].Renderers.push_back(&wheel);
  }
  auto& detail = Object().Add<engine::LevelsOfDetail>();
  detail.SetLevels(std::move(levels));
  detail.MakesWay = true;

  m_Solid = engine::world.Create("solid", &Object());
  m_Solid->Layer = Layers::Car;
  Vec3 size = m_Look->Shape.Size;
  m_Solid->Add<engine::BoxCollider>([&](engine::BoxCollider& box) {
    box.Center = {0, size.y * 0.35f + 0.16f, 0};
    box.Size = {size.x * 0.94f, size.y * 0.5f, size.z};
  });
  m_Solid->Add<engine::BoxCollider>([&](engine::BoxCollider& roof) {
    roof.Center = {0, size.y * 0.78f, -0.1f};
    roof.Size = {size.x * 0.75f, size.y * 0.4f, size.z * 0.5f};
  });
  for (int i = 0; i < 4; ++i)  // it slides on its locked wheels
    m_Solid->Add<engine::SphereCollider>([&](engine::SphereCollider& wheel) {
      wheel.Center = m_Wheels[i]->LocalPosition();
      wheel.Radius = w.Radius;
      wheel.Friction = 0.7f;
    });
  m_Body = Object().Add<engine::RigidBody>();
  m_Body->SetKinematic(true);
  m_Body->SetMass(Mass);
  m_Body->SetCenterOfMass({0, 0.45f, 0});
  m_Body->SetInertiaBox(size);
  m_Body->SetDamping(0.05f, 0.4f);
  m_Body->OnCollisionEnter.Add(this, &TrafficCarBody::Dent);
  SetSolid(false);
  SetLamps(false, 0, 0);
}

void TrafficCarBody::SetSolid(bool solid) {
  if (!m_Body || m_Solid->ActiveSelf() == solid) return;
  m_Solid->SetActive(solid);
  m_Body->SetEnabled(solid);
}

void TrafficCarBody::Show(const engine::Pose& pose, float speed, float seconds) {
  if (!m_Look || m_Loose) return;
  Object().SetPose(pose);
  m_Roll = engine::Repeat(m_Roll + speed * seconds / m_Look->Shape.Wheels.Radius * engine::RadToDeg, 360);
  if (!m_Solid->ActiveSelf()) return;
  for (int i = 0; i < 4; ++i)
    m_Wheels[i]->SetLocalRotation(i & 1 ? engine::Quat::Euler(0, 180, 0) * engine::Quat::Euler(-m_Roll, 0, 0)
                                        : engine::Quat::Euler(m_Roll, 0, 0));
}

void TrafficCarBody::SetLamps(bool braking, int blinker, float time, bool headLights) {
  bool lit = std::fmod(time, 0.8f) < 0.42f;
  int lamps = int(braking) | (lit && (blinker < 0 || blinker == 2)) << 1 | (lit && blinker > 0) << 2 | headLights << 3;
  if (lamps == m_Lamps || !m_Look) return;
  m_Lamps = lamps;
  for (engine::MeshRenderer* shape : m_Shapes)
    for (int i = 0; i < shape->SlotCount(); ++i) {
      const std::string& material = shape->Mesh()->Slots()[size_t(i)].Material;
      engine::PropertyBlock block;
      if (material == "paint") block.Set(GameConstants::SHADER_PROPERTIES_COLOR, m_Paint);
      for (auto& [name, color] : m_Look->Shape.Colors)
        if (name == material) block.Set(GameConstants::SHADER_PROPERTIES_COLOR, color);
      if (material == "red")
        block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, lamps & 1 ? 1.1f : headLights ? 0.45f : 0.12f);
      if (material == "white") block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, headLights ? 1.6f : 0.5f);
      if (material == "amber left") block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, lamps & 2 ? 1.2f : 0.f);
      if (material == "amber right") block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, lamps & 4 ? 1.2f : 0.f);
      if (!block.Empty()) shape->SetPropertyBlock(block, i);
    }
}

void TrafficCarBody::Loosen(const Vec3& velocity) {
  if (m_Loose || !m_Body) return;
  SetSolid(true);
  m_Loose = true;
  m_Body->SetKinematic(false);
  m_Body->SetInterpolated(true);
  m_Body->SetVelocity(velocity);
}

void TrafficCarBody::LetBePushed() {
  if (m_Loose && m_Body->Mass() == Mass) m_Body->SetMass(Mass / 3);
}

void TrafficCarBody::Rejoin() {
  if (!m_Loose) return;
  m_Loose = false;
  m_Body->SetMass(Mass);
  m_Body->SetInterpolated(false);
  m_Body->SetKinematic(true);
}
void TrafficCarBody::Mend() {
  Rejoin();
  if (!std::exchange(m_Dented, false)) return;
  m_Shapes[0]->SetMesh(m_Look->Near);
  m_Shapes[1]->SetMesh(m_Look->Middle);
  int lamps = std::exchange(m_Lamps, -1);
  SetLamps(lamps & 1, 0, 0);
}

void TrafficCarBody::Park(bool canBePushed) {
  SetSolid(true);
  m_Parked = true;
  if (!canBePushed) return;
  Loosen({});
  m_Body->Sleep();
}

void TrafficCarBody::Dent(const engine::Collision& hit) {
  if (m_Parked && m_Loose && hit.OtherBody) {
    std::erase_if(s_PushedAway, [this](const auto& car) { return !car || car == this; });
    s_PushedAway.push_back(this);
  }
  constexpr float softest = 1500, deepest = 0.35f;  // newton seconds, metres
  float impulse = engine::Length(hit.Impulse);
  if (!m_Loose || impulse < softest || hit.Contacts.empty() || m_Look->Near->Vertices().empty()) return;
  m_Dented = true;
  Vec3 place = Object().ToLocal(hit.Contacts[0].Point);
  Vec3 push = Inverse(Object().Rotation()) * Normalized(hit.Impulse) * std::min(deepest, impulse / 22000);
  for (engine::MeshRenderer* shape : {m_Shapes[0], m_Shapes[1]})
    recipes::Dent(shape->OwnMesh().Edit(), place, push, 0.9f);
}

}  // namespace Drav::Gameplay::Environment
