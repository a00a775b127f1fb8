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

// Limits for both ways of driving: the first test applies them to the normal figures and again to
// the drift figures, so a limit changed here moves both.
void CheckHandling(const DrivingFigures& figures) {
  CHECK(figures.Lift <= 0.4f);
  CHECK(figures.Reverse <= 50);
  CHECK(figures.Lean < 20);
  CHECK(figures.Runaway < 0);
}

}  // namespace

// Drives the cars in catalogue order and keeps their normal figures in `all`, so that all[i]
// belongs to models[i]; the pairs compared at the end rely on that.
TEST_CASE("every car drives as its card says, drift mode is no free upgrade, and a dearer car is better at something") {
  TestYard yard;
  const auto& models = yard.Catalogue->Vehicles;
  std::vector<DrivingFigures> all;
  for (const VehicleResource& model : models) {
    INFO(model.Path);
    const auto& physics = *model.Cofiguraton->PhysicsDefault;
    // A copy, not a reference: a later emplace_back may move the vector's storage. It is stored
    // before the `continue` below, or a car without a drift mode would shift the figures after it.
    const DrivingFigures normal = all.emplace_back(ProvingGround(model.Path, false).Drive());
    // The tolerance is relative, so it grows with the promise: where 10 is promised, 10.3 still
    // passes.
    CHECK(normal.Hundred == doctest::Approx(physics.Promise.Hundred).epsilon(0.03));
    CHECK(normal.Top == doctest::Approx(physics.Promise.Top).epsilon(0.02));
    CHECK(normal.Corner == doctest::Approx(physics.Promise.Corner).epsilon(0.02));
    // Nitro has to be felt: a car with a Hundred of 10 must come down to 9.2 or less, and its top
    // speed must rise by 8 percent.
    CHECK(normal.NitroHundred <= normal.Hundred * 0.92f);
    CHECK(normal.NitroTop >= normal.Top * 1.08f);
    CHECK(normal.Stop <= (physics.Body.Mass < 2000 ? 48 : 56));
    CHECK(normal.Slide < 20);
    if (physics.Body.Mass > 4000) CHECK(normal.Lean > 4);  // a bus doesn't drive like a flat saloon
    CheckHandling(normal);
    if (!model.Cofiguraton->PhysicsDrift) continue;
    INFO("in drift mode");
    const auto& sliding = *model.Cofiguraton->PhysicsDrift;
    // Compared exactly, so the drift setup can't hide a stronger engine or other gears.
    CHECK(sliding.Engine.MaxMotorTorque == physics.Engine.MaxMotorTorque);
    CHECK(sliding.Gearbox.GearsRatio == physics.Gearbox.GearsRatio);
    const DrivingFigures drift = ProvingGround(model.Path, true).Drive();
    CHECK(drift.Drift > 12);
    CHECK(drift.Hundred >= normal.Hundred * 0.92f);  // it is no free upgrade
    CHECK(drift.Top >= normal.Top * 0.8f);
    CHECK(drift.Stop <= 56);
    CheckHandling(drift);
  }

  // Goes through all ordered pairs; a car paired with itself falls out below, as its price isn't
  // higher than its own.
  for (size_t dear = 0; dear < models.size(); ++dear)
    for (size_t cheap = 0; cheap < models.size(); ++cheap) {
      const VehicleCofiguraton &a = *models[dear].Cofiguraton, &b = *models[cheap].Cofiguraton;
      // Only cars of one type, sold for one currency and not collectible, can be judged by price.
      // Equal prices promise nothing either way.
      if (a.IsCollectible() || b.IsCollectible() || a.VehicleType != b.VehicleType ||
          a.TypeCurrency != b.TypeCurrency || a.Price() <= b.Price())
        continue;
      INFO(models[dear].Path << " costs more than " << models[cheap].Path);
      // One strict advantage is enough, but equal figures are none: a dearer car that only matches
      // the cheaper one in both fails.
      CHECK((all[dear].Hundred < all[cheap].Hundred || all[dear].Top > all[cheap].Top));
      // In the town's short streets neither figure counts. There, the dearer car is quicker, or it bears more.
      auto strength = [](const VehicleCofiguraton& model) {
        return model.UpdateConfig->GetDefaultValue(Drav::UpgradeType::Health);
      };
      CHECK((all[dear].Blocks < all[cheap].Blocks || strength(a) > strength(b)));
    }
}

TEST_CASE(
    "every car's damage rises with the speed at any frame rate; walls brushed, kerbs and ramps cost next to nothing") {
  TestYard yard;
  for (const VehicleResource& model : yard.Catalogue->Vehicles) {
    INFO(model.Path);
    const CrashFigures lost = ProvingGround(model.Path, false).Crash();
    CHECK(lost.Wall30 > 0);
    // Both comparisons are strict, so two speeds that cost the same damage fail, even if the
    // damage stays under the limits below.
    CHECK(lost.Wall30 < lost.Wall50);
    CHECK(lost.Wall50 < lost.Wall100);
    CHECK(lost.Wall50 <= 5);
    CHECK(lost.Wall100 <= 10);
    // The same crash at another frame rate may differ by a fifth: a loss of 8 allows 6.4 to 9.6.
    CHECK(std::abs(lost.Wall100Slow - lost.Wall100) <= lost.Wall100 * 0.2f);
    CHECK(std::abs(lost.Wall100Fast - lost.Wall100) <= lost.Wall100 * 0.2f);
    CHECK(lost.Brush < lost.Wall30);
    CHECK(lost.Kerb == 0);
    CHECK(lost.Ramp == 0);
  }
}

TEST_CASE("every driver sees the road, and steering wheel, flames and lamps are where the car's body has them") {
  TestYard yard;
  for (const VehicleResource& model : yard.Catalogue->Vehicles) {
    INFO(model.Path);
    Vehicle& car = yard.Park(model.Path);
    Kiv::CarController& control = *car.CarController;
    const CarModel& look = *car.Get<CarModel>();
    const recipes::CarShape& shape = look.Shape();
    CHECK(control.BaseViews.at(0) == look.Panel("body"));
    CHECK(control.Size < shape.Size.z + 0.1f);

    // Nothing but glass stands between the driver and the road ahead, or the signs above it.
    const Vec3 eyes = control.FirstPersonCameraPos->LocalPosition();
    // The eyes are used below as a point in the panels' own coordinates, with no transform
    // between, so panels and camera must share origin and axes.
    CHECK(control.Bounds.Contains(eyes));
    for (const MeshRenderer* panel : look.Panels())
      for (const MeshData::Slot& slot : panel->Mesh()->Slots()) {
        if (slot.Material == "glass" || slot.Material == "black") continue;  // the hoop of a single-seater
        // The sight lines are level, then 2.8 m up at 10 m ahead at the steepest; each is tested
        // against each slot by itself.
        for (float rise : {0.f, 0.14f, 0.28f}) {                             // metres up for each metre ahead
          bool hides = false;
          for (int i = slot.First; i < slot.First + slot.Count; i += 3) {
            // Gives a corner as seen from the eyes, lowered by the rise of the sight line at its
            // distance, which turns the line into the z axis. With a rise of 0.28, a point 10 m
            // ahead and 2.8 m up lands at height 0. The `% 3` makes corner 3 the first one again.
            auto corner = [&](int k) {
              const Vec3 place = panel->Mesh()->Vertices()[panel->Mesh()->Indices()[size_t(i + k % 3)]].Position - eyes;
              return place - Vec3::Up * (rise * place.z);
            };
            // The axis passes through the triangle if all three edges turn the same way around it.
            // Corners (-1,-1), (1,-1), (0,1) give 1 + 1 + 1 = 3; moved 2 to the right they give 1
            // + 1 - 1 = 1, a miss. The absolute value accepts either winding.
            int turns = 0;
            for (int k = 0; k < 3; ++k) turns += int(Sign(Cross(corner(k), corner(k + 1)).z));
            hides |= corner(0).z > 0 && std::abs(turns) == 3;
          }
          CHECK_MESSAGE(!hides, panel->Object().Name << ", " << slot.Material << ", " << rise);
        }
      }

    const Vec3 flame = car.VFX->BoostParticles.at(0)->Object().LocalPosition();
    const Vec3 streak = car.VFX->LightParticles.at(0)->Object().LocalPosition();
    CHECK(flame == shape.Exhaust.Place);
    // The exhaust may stick out at most 5 cm behind the body, and the light streak may start at
    // most 45 cm ahead of its rear end.
    CHECK(flame.z > shape.RearZ - 0.05f);
    CHECK(streak.z < shape.RearZ + 0.45f);

    for (const Lamps::VehicleLightObject* side :
         {&car.Lights->TurnLightLeftObject, &car.Lights->TurnLightRightObject}) {
      // Multiplying by `way` turns the rear into the front: a lamp at z = -1.2 gives 1.2 for -1,
      // so one test serves both ends.
      for (float way : {1.f, -1.f})  // ahead and behind
        CHECK(std::ranges::any_of(side->LightObjects, [&](auto& lamp) { return lamp.OffsetPosition.z * way > 0.5f; }));
      for (const Lamps::LightObjectData& lamp : side->LightObjects) {  // from behind, each glow is seen in its lamp
        const Mesh& mesh = *lamp.LightRenderer->Get<MeshRenderer>()->Mesh();
        // Collects the corners of the lamp's material at the same end of the car as this lamp.
        // Their z is replaced by the lamp's own, so Contains judges only width and height.
        Bounds glass;
        for (const MeshData::Slot& slot : mesh.Slots())
          for (int i = slot.First; slot.Material == side->LampMaterial && i < slot.First + slot.Count; ++i)
            if (Vec3 place = mesh.Vertices()[mesh.Indices()[size_t(i)]].Position; place.z * lamp.OffsetPosition.z > 0)
              glass.Add(Vec3{place.x, place.y, lamp.OffsetPosition.z});
        CHECK(glass.Contains(lamp.OffsetPosition));
      }
    }

    Kiv::FourKeys& keys = yard.KeysOf(car);
    // Reverse and full right lock together, held just long enough for the wheel to lean to the
    // right and the reversing lamps to come on.
    keys.Down = true;
    keys.Steer = 1;
    yard.Wait(0.16f);
    CHECK(Dot(look.SteeringWheel().Up(), car.Object().Right()) > 0.1f);
    if (look.RearPlate()) CHECK(look.Panel("reversing lamps")->Get<Kiv::LightObject>()->LightIsOn);
    // Cleared away before the next car is parked, so the catalogue doesn't pile up in the yard.
    world.Destroy(&car.Object());
  }
}
