#include "garage/car_photos.h"

#include "data/constants.h"
#include "engine/render/image.h"
#include "engine/render/renderer.h"
#include "engine/ui/pictures.h"
#include "recipes/car_model.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/car_assembly.h"

namespace Drav::Garage {

constexpr int s_StudioLayer = 30;

static void MoveToStudio(engine::SceneObject& object) {
  object.Layer = s_StudioLayer;
  for (engine::SceneObject* child : object.Children()) MoveToStudio(*child);
}

static engine::Image Photograph(const std::string& recipe, engine::Vec2 size) {
  engine::SceneObject& studio = engine::world.Create("photo studio");
  studio.SetPosition({0, -200, 0});
  engine::SceneObject& car = engine::world.Create(recipe, &studio);
  car.SetLocalRotation(engine::Quat::Euler(0, 218, 0));
  engine::CarModel& model = car.Add<engine::CarModel>();
  model.SetOnGround(false);
  model.Build(recipe);
  MoveToStudio(studio);

  engine::SceneObject& tripod = engine::world.Create("camera", &studio);
  engine::Vec3 room = model.Shape().Size, eye{0, 2.1f, -12.5f}, aim{0, room.y * 0.43f, 0};
  tripod.SetLocalPosition(eye);
  tripod.SetLocalRotation(engine::Quat::Look(aim - eye));
  engine::Camera& camera = tripod.Add<engine::Camera>([&](engine::Camera& c) {
    c.FieldOfView = 3.3f * std::max(room.z, room.y * 2.6f);
    c.Clear = engine::ClearMode::Color;
    c.CullingMask = 1 << s_StudioLayer;
    c.Shadows = false;
    c.Target = engine::RenderTarget::Create(int(size.x * 2), int(size.y * 2), {.Samples = 4, .Depth = true});
  });
  engine::renderer.Draw(camera, *camera.Target);
  camera.Target->Resolve();
  engine::Image picture = camera.Target->Read();
  studio.SetActive(false);
  engine::world.Destroy(&studio);
  return picture;
}

// "cars/marlin" is the small picture of lists, "car photos/marlin" the large one.
static void AddPhotos(const std::string& folder, engine::Vec2 size) {
  engine::ui::AddPictureMaker(folder, size, [folder, size](const std::string& name) {
    auto* cars = engine::content.Find<Drav::VehicleManagment::VehicleResourceContainer>(
        Constants::GameConstants::RESOURCES_NAME_CONTAINER_VEHICLES);
    for (const Drav::VehicleManagment::VehicleResource& entry : cars->Vehicles) {
      if (folder + entry.Icon.substr(entry.Icon.find('/') + 1) != name) continue;
      auto* root = engine::content.FindTemplate(entry.Path);
      auto* body = root ? root->Get<Kiv::CarAssembly>() : nullptr;
      if (body) return Photograph(body->Recipe(), size);
    }
    return engine::Image();
  });
}
void StartCarPhotos() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  AddPhotos("cars/", {180, 96});
  AddPhotos("car photos/", {480, 256});
}

}  // namespace Drav::Garage
