#include "vehicle/livery_object.h"

#include "engine/render/device.h"
#include "records/shader_names.h"
#include "vehicle/lettering.h"
#include "vehicle_sim/detachable_object.h"

using namespace engine;

DESCRIBE(LiveryObject) {
  FIELD(TransformData).Optional();
  FIELD(m_RefObj);
}

Kiv::DetachableObject& LiveryObject::Mount(SceneObject& car, const Vec3& roof) const {
  const Ref protoform = content.FindTemplate(m_RefObj);
  SceneObject& mount = world.Create("livery object", &car);
  mount.Layer = car.Layer;
  mount.SetLocalPosition(roof + TransformData.Position);
  mount.SetLocalRotation(Quat::Euler(TransformData.Rotation));
  SceneObject& thing = world.Instantiate(*protoform, &mount);
  thing.SetLocalScale(TransformData.Scale);
  if (auto* renderer = thing.Get<MeshRenderer>(); renderer && renderer->Mesh())
    mount.Add<BoxCollider>([&](BoxCollider& box) {  // for when it has fallen off
      box.Center = renderer->Mesh()->Bounds().Center() * TransformData.Scale;
      box.Size = renderer->Mesh()->Bounds().Size() * TransformData.Scale;
      box.SetEnabled(false);
    });
  return mount.Add<Kiv::DetachableObject>([](Kiv::DetachableObject& part) {
    part.Mass = 3;
    part.LooseForce = 2;
    part.Interpolation = true;
    // Hits are felt at the roof's edges and the foot of its pillars too, or only a roll would ever reach it.
    part.DamageCheckPoints = {{}, {-0.6f, -0.1f, 0}, {0.6f, -0.1f, 0}, {0, -0.6f, 1.5f}, {0, -0.6f, -1.2f}};
  });
}

namespace Drav::VehicleManagment {

DESCRIBE(RoofSign) {
  FIELD(m_Words);
  FIELD(m_Ground).Optional();
  FIELD(m_Ink).Optional();
  FIELD(m_Size).Optional();
}

void RoofSign::OnCreate() {
  const float x = m_Size.x / 2, y = m_Size.y, thick = 0.07f, foot = 0.02f;
  MeshData data;
  for (float z : {thick + 0.002f, -thick - 0.002f}) {  // read from both ends
    float right = z > 0 ? -x : x;
    shapes::Quad(data, {-right, foot, z}, {-right, foot + y, z}, {right, foot + y, z}, {right, foot, z});
  }
  shapes::EndSlot(data, "plate");
  shapes::Box(data, {-x - 0.01f, 0, -thick}, {x + 0.01f, foot + y + 0.01f, thick});
  shapes::EndSlot(data, "black");

  constexpr int width = 256;
  Image picture(width, int(width * m_Size.y / m_Size.x));
  for (int i = 0; i < picture.Width * picture.Height; ++i) {
    uint32_t ground = PackColor(m_Ground);
    std::memcpy(&picture.Pixels[size_t(i) * 4], &ground, 4);
  }
  WriteWords(picture, m_Words, Vec2{float(picture.Width), float(picture.Height)} / 2, float(picture.Height) * 0.6f,
             width * 0.88f, m_Ink);
  PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, Color{1, 1, 1, 1});
  block.Set("_MainTex", Texture::Create(picture, {.Srgb = true, .Mipmaps = true}));
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR_EMMISION, m_Ground);
  block.Set(GameConstants::SHADER_PROPERTIES_LIGHT_EMMISION, 0.08f);
  auto& renderer = Object().GetOrAdd<MeshRenderer>();
  renderer.SetMesh(Mesh::Create(std::move(data), "roof sign"));
  renderer.SetPropertyBlock(block, 0);
}

}  // namespace Drav::VehicleManagment
