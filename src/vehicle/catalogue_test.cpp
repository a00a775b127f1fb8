// Every car of the catalogue, as a player gets it. `car_table` prints the figures that are judged here.
#include <doctest/doctest.h>

#include "recipes/car_model.h"
#include "vehicle/testing_figures.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle_sim/car_lighting.h"
#include "vehicle_sim/vehicle_vfx.h"

using namespace engine;
using namespace Drav::VehicleManagment;
namespace Lamps = Drav::VehicleManagment::Light;

namespace {

// What each model promises: seconds to 100 km/h, top speed, and metres to stop from 100.
constexpr float Sports = 42, Saloon = 48, Heavy = 56;
struct Promise {
  const char* Model;
  float Hundred, Top, Stop;
};
constexpr Promise Promises[] = {
    {"marlin", 9.6f, 170, Saloon},  {"pip", 9.1f, 178, Saloon},       {"ember", 6.8f, 224, Saloon},
    {"wren", 8.7f, 168, Saloon},    {"linden", 9.3f, 186, Saloon},    {"tansy", 8.3f, 194, Saloon},
    {"magpie", 7.9f, 202, Saloon},  {"badger", 11.2f, 150, Saloon},   {"sandpiper", 6.3f, 172, Saloon},
    {"vireo", 6.9f, 232, Saloon},   {"pelican", 10.8f, 152, Heavy},   {"duchess", 8.2f, 205, Saloon},
    {"kestrel", 5.6f, 244, Sports}, {"merle", 5.8f, 256, Saloon},     {"hollis", 5.1f, 272, Sports},
    {"bison", 7.2f, 212, Saloon},   {"goshawk", 4.3f, 282, Sports},   {"starling", 4.7f, 302, Sports},
    {"boar", 5.5f, 231, Saloon},    {"osprey", 3.8f, 312, Sports},    {"lumen", 4.9f, 205, Saloon},
    {"anvil", 4.2f, 215, Saloon},   {"dromedary", 10.3f, 162, Heavy}, {"goliath", 6.2f, 145, Heavy},
    {"heron", 12.5f, 148, Heavy},   {"albatross", 21, 122, Heavy},    {"shovelnose", 4.9f, 224, Saloon},
    {"aster", 3, 335, Sports},      {"nightjar", 3.1f, 345, Sports},
};

void CheckHandling(const DrivingFigures& figures) {
  CHECK(figures.Lift <= 0.4f);
  CHECK(figures.Reverse <= 50);
  CHECK(figures.Lean < 20);
  CHECK(figures.Runaway < 0);
}

}  // namespace

TEST_CASE("every car keeps its promise in both modes, and a dearer one is never worse in everything") {
  TestYard yard;
  const auto& models = yard.Catalogue->Vehicles;
  REQUIRE(std::size(Promises) == models.size());
  std::vector<DrivingFigures> all;
  for (size_t i = 0; i < models.size(); ++i) {
    INFO(models[i].Path);
    const Promise* given = std::ranges::find_if(
        Promises, [&](const Promise& one) { return models[i].Path == std::string("vehicles/") + one.Model; });
    REQUIRE(given != std::end(Promises));
    const Promise& promise = *given;
    const DrivingFigures normal = all.emplace_back(ProvingGround(models[i].Path, false).Drive());
    CHECK(normal.Hundred == doctest::Approx(promise.Hundred).epsilon(0.05));
    CHECK(normal.Top == doctest::Approx(promise.Top).epsilon(0.04));
    CHECK(normal.NitroHundred <= normal.Hundred * 0.92f);
    CHECK(normal.NitroTop >= normal.Top * 1.08f);
    CHECK(normal.Stop <= promise.Stop);
    CHECK(normal.Slide < 20);
    CheckHandling(normal);
    if (!models[i].Cofiguraton->PhysicsDrift) continue;
    INFO("in drift mode");
    const DrivingFigures drift = ProvingGround(models[i].Path, true).Drive();
    CHECK(drift.Drift > 12);
    CHECK(drift.Hundred >= normal.Hundred * 0.92f);  // it is no free upgrade
    CHECK(drift.Top >= normal.Top * 0.8f);
    CHECK(drift.Stop <= Heavy);
    CheckHandling(drift);
  }

  for (size_t dear = 0; dear < models.size(); ++dear)
    for (size_t cheap = 0; cheap < models.size(); ++cheap) {
      const VehicleCofiguraton &a = *models[dear].Cofiguraton, &b = *models[cheap].Cofiguraton;
      if (a.IsCollectible() || b.IsCollectible() || a.VehicleType != b.VehicleType ||
          a.TypeCurrency != b.TypeCurrency || a.Price() <= b.Price())
        continue;
      INFO(models[dear].Path << " costs more than " << models[cheap].Path);
      CHECK((all[dear].Hundred < all[cheap].Hundred || all[dear].Top > all[cheap].Top));
    }
}

TEST_CASE(
    "every car's damage rises with the speed at any frame rate; walls brushed, kerbs and ramps cost next to nothing") {
  TestYard yard;
  for (const VehicleResource& model : yard.Catalogue->Vehicles) {
    INFO(model.Path);
    const CrashFigures lost = ProvingGround(model.Path, false).Crash();
    CHECK(lost.Wall30 > 0);
    CHECK(lost.Wall30 < lost.Wall50);
    CHECK(lost.Wall50 < lost.Wall100);
    CHECK(lost.Wall50 <= 5);
    CHECK(lost.Wall100 <= 10);
    CHECK(std::abs(lost.Wall100Slow - lost.Wall100) <= lost.Wall100 * 0.2f);
    CHECK(std::abs(lost.Wall100Fast - lost.Wall100) <= lost.Wall100 * 0.2f);
    CHECK(lost.Brush < lost.Wall30);
    CHECK(lost.Kerb == 0);
    CHECK(lost.Ramp == 0);
  }
}

TEST_CASE("every car has its eyes, wheel, flames and lamps where its body has them") {
  TestYard yard;
  for (const VehicleResource& model : yard.Catalogue->Vehicles) {
    INFO(model.Path);
    Vehicle& car = yard.Park(model.Path);
    Kiv::CarController& control = *car.CarController;
    const CarModel& look = *car.Get<CarModel>();
    const recipes::CarShape& shape = look.Shape();
    CHECK(control.BaseViews.at(0) == look.Panel("body"));
    CHECK(control.Size < shape.Size.z + 0.1f);

    // Nothing but glass stands between the driver and the road ahead.
    const Vec3 eyes = control.FirstPersonCameraPos->LocalPosition();
    CHECK(control.Bounds.Contains(eyes));
    for (const MeshRenderer* panel : look.Panels())
      for (const MeshData::Slot& slot : panel->Mesh()->Slots()) {
        if (slot.Material == "glass" || slot.Material == "black") continue;  // the hoop of a single-seater
        bool hides = false;
        for (int i = slot.First; i < slot.First + slot.Count; i += 3) {
          auto corner = [&](int k) {
            return panel->Mesh()->Vertices()[panel->Mesh()->Indices()[size_t(i + k % 3)]].Position - eyes;
          };
          int turns = 0;
          for (int k = 0; k < 3; ++k) turns += int(Sign(Cross(corner(k), corner(k + 1)).z));
          hides |= corner(0).z > 0 && std::abs(turns) == 3;
        }
        CHECK_MESSAGE(!hides, panel->Object().Name << ", " << slot.Material);
      }

    const Vec3 flame = car.VFX->BoostParticles.at(0)->Object().LocalPosition();
    const Vec3 streak = car.VFX->LightParticles.at(0)->Object().LocalPosition();
    CHECK(flame == shape.Exhaust.Place);
    CHECK(flame.z > shape.RearZ - 0.05f);
    CHECK(streak.z < shape.RearZ + 0.45f);

    for (const Lamps::VehicleLightObject* side : {&car.Lights->TurnLightLeftObject, &car.Lights->TurnLightRightObject})
      CHECK(std::ranges::any_of(side->LightObjects, [](auto& lamp) { return lamp.OffsetPosition.z < -1; }));

    Kiv::FourKeys& keys = yard.KeysOf(car);
    keys.Down = true;
    keys.Steer = 1;
    yard.Wait(0.16f);
    CHECK(Dot(look.SteeringWheel().Up(), car.Object().Right()) > 0.1f);
    if (look.RearPlate()) CHECK(look.Panel("reversing lamps")->Get<Kiv::LightObject>()->LightIsOn);
    world.Destroy(&car.Object());
  }
}
