#include "garage/car_photos.h"

#include "engine/ui/pictures.h"
#include "garage/photo_studio.h"
#include "recipes/car_model.h"
#include "records/constants.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/car_assembly.h"

namespace Drav::Garage {

static std::string RecipeOfPhoto(std::string_view name) {
  auto* cars = engine::content.Find<Drav::VehicleManagment::VehicleResourceContainer>(
      GameConstants::RESOURCES_NAME_CONTAINER_VEHICLES);
  auto lastPart = [](std::string_view path) { return path.substr(path.find('/') + 1); };
  for (const Drav::VehicleManagment::VehicleResource& entry : cars->Vehicles) {
    auto* root = lastPart(entry.Icon) == lastPart(name) ? engine::content.FindTemplate(entry.Path) : nullptr;
    if (auto* body = root ? root->Get<Kiv::CarAssembly>() : nullptr) return body->Recipe();
  }
  return {};
}

static engine::Task<engine::Shared<engine::Texture>> PhotographCar(std::string name, engine::Vec2 size) {
  const std::string recipe = RecipeOfPhoto(name);
  if (recipe.empty()) co_return {};
  co_await engine::CarModel::Prepare(recipe);
  PhotoStudio& studio = PhotoStudio::OfScene();
  engine::SceneObject& car = studio.NewSubject(218);
  engine::CarModel& model = car.Add<engine::CarModel>();
  model.SetOnGround(false);
  model.Build(recipe);
  const engine::Vec3 room = model.Shape().Size;
  co_return studio.Take(car, {size, {0, 2.1f, -12.5f}, {0, room.y * 0.43f, 0}, 3.3f * std::max(room.z, room.y * 2.6f)});
}

// "cars/marlin" is the small picture of lists, "car photos/marlin" the large one.
static void AddPhotos(const std::string& folder, engine::Vec2 size) {
  engine::ui::AddPictureMaker(folder, size, [size](std::string name) { return PhotographCar(std::move(name), size); });
}

void StartCarPhotos() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  AddPhotos("cars/", {180, 96});
  AddPhotos("car photos/", {480, 256});
}

}  // namespace Drav::Garage
