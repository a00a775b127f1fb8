#include "garage/tuning/tuning_photos.h"

#include <chrono>
#include <utility>

#include "engine/render/image.h"
#include "engine/render/mesh_renderer.h"
#include "engine/render/renderer.h"
#include "engine/ui/pictures.h"
#include "recipes/car.h"
#include "records/tuning_constants.h"
#include "vehicle/livery_picture.h"

namespace Drav::VehicleManagment::Tuning {

using namespace engine;

constexpr Vec2 s_PhotoSize{76, 56};
constexpr int s_PhotoLayer = 30;

static Image Photograph(const Shared<Mesh>& mesh, float yaw, const Color& paint, std::string_view material) {
  SceneObject& studio = world.Create("photo studio");
  studio.SetPosition({0, -220, 0});
  SceneObject& thing = world.Create("thing", &studio);
  thing.Layer = s_PhotoLayer;
  thing.SetLocalRotation(Quat::Euler(0, yaw, 0));
  thing.Add<MeshRenderer>([&](MeshRenderer& renderer) {
    renderer.SetMesh(mesh);
    PropertyBlock block;
    block.Set("_Color", paint);
    for (int i = 0; paint.a > 0 && i < renderer.SlotCount(); ++i)
      if (mesh->Slots()[size_t(i)].Material == material) renderer.SetPropertyBlock(block, i);
  });
  SceneObject& tripod = world.Create("camera", &studio);
  Bounds bounds = mesh->Bounds();
  Vec3 aim = thing.LocalRotation() * bounds.Center(), eye = aim + Vec3{0, 0.9f, -5};
  tripod.SetLocalPosition(eye);
  tripod.SetLocalRotation(Quat::Look(aim - eye));
  Camera& camera = tripod.Add<Camera>([&](Camera& c) {
    float high = std::max(bounds.Size().y, std::max(bounds.Size().x, bounds.Size().z) * s_PhotoSize.y / s_PhotoSize.x);
    c.FieldOfView = 2 * std::atan(high * 0.58f / 5) * RadToDeg;
    c.Clear = ClearMode::Color;
    c.CullingMask = 1 << s_PhotoLayer;
    c.Shadows = false;
    c.Target = RenderTarget::Create(int(s_PhotoSize.x * 2), int(s_PhotoSize.y * 2), {.Samples = 4, .Depth = true});
  });
  renderer.Draw(camera, *camera.Target);
  camera.Target->Resolve();
  Image picture = camera.Target->Read();
  studio.SetActive(false);
  world.Destroy(&studio);
  return picture;
}

// The flank of the car, from the front door to the tail.
static Image CutOut(const Image& livery) {
  Image picture(int(s_PhotoSize.x * 2), int(s_PhotoSize.y * 2));
  float high = 0.25f * 0.86f, wide = high * s_PhotoSize.x / s_PhotoSize.y * 1.5f / 4.4f * 4;
  for (int y = 0; y < picture.Height; ++y)
    for (int x = 0; x < picture.Width; ++x) {
      float u = 0.46f + (float(x) / float(picture.Width) - 0.5f) * wide,
            v = 0.02f + float(y) / float(picture.Height) * high;
      Color color = livery.Average(int(u * float(livery.Width)), int(v * float(livery.Height)), 3, 2);
      uint8_t* pixel = picture.At(x, y);
      pixel[0] = uint8_t(color.r * 255), pixel[1] = uint8_t(color.g * 255), pixel[2] = uint8_t(color.b * 255);
      pixel[3] = 255;
    }
  return picture;
}

static Image MakePhoto(const std::string& name) {
  std::string element = name.substr(name.find('/') + 1);
  try {
    if (element.starts_with("Wheel_")) {
      recipes::CarWheels wheels;
      wheels.Width = 0.21f;
      wheels = recipes::MakeWheelLook(element, wheels);
      return Photograph(Mesh::Create(recipes::MakeWheel(wheels)), 118, wheels.Tint, wheels.Material);
    }
    if (element.starts_with("Spoiler"))
      return Photograph(FindMesh("spoilers/" + element), 28, {0.16f, 0.45f, 0.75f, 1}, "paint");
    if (element.starts_with("Livery")) return CutOut(PaintLivery(element));
  } catch (const recipes::Fault& fault) {
    LogError("{}", fault.what());
  }
  return {};
}

void StartTuningPhotos() {
  static bool started = false;
  if (!std::exchange(started, true)) ui::AddPictureMaker("tuning/", s_PhotoSize, MakePhoto);
}

struct UnmadePhoto {
  std::string Name;
  const char* Title;
};
static std::vector<UnmadePhoto>& UnmadePhotos() {  // the next one last
  static std::vector<UnmadePhoto> photos = [] {
    std::vector<UnmadePhoto> all;
    auto add = [&](const auto& paths, const char* title) {
      for (const auto& [key, path] : paths) all.push_back({path, title});
    };
    add(TuningConstants::WheelsIconPaths, "key_loading_wheels");
    add(TuningConstants::SpoilerIconsPaths, "key_loading_spoilers");
    add(TuningConstants::LiveryIconPaths, "key_loading_liveries");
    return all;
  }();
  return photos;
}

bool AreTuningPhotosMade() { return UnmadePhotos().empty(); }

Task<void> MakeTuningPhotos(CancelToken token, std::function<void(const char*, float)> tell) {
  using Watch = std::chrono::steady_clock;
  constexpr std::chrono::milliseconds inOneFrame{40};
  auto& photos = UnmadePhotos();
  for (const size_t all = photos.size(); !photos.empty();) {
    tell(photos.back().Title, 1 - float(photos.size()) / float(all));
    co_await NextFrame(token);
    for (auto end = Watch::now() + inOneFrame; !photos.empty() && Watch::now() < end; photos.pop_back())
      ui::AddPicture(photos.back().Name, MakePhoto(photos.back().Name), s_PhotoSize);
  }
}

}  // namespace Drav::VehicleManagment::Tuning
