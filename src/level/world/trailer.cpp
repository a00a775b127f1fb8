#include "level/world/trailer.h"

#include "engine/text/localization.h"
#include "foundation/game_settings.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "level/level_manager.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::Environment {

DESCRIBE(Trailer) { FIELD(m_Reach); }

void Trailer::OnStart() {
  auto* level = EntryPoint::Get<LevelManager>();
  if (!level || level->CurrentMode != SceneMode::Single) return Object().SetActive(false);
  if (Kiv::GameSettings::IsMobilePlatform()) return;  // it takes a key
  m_Reach->OnTriggerEnter.Add(this, [level = engine::Ref(level)](engine::Collider& other) {
    auto* car = other.Object().GetInParents<Drav::VehicleManagment::Vehicle>();
    if (!car || !level || !level->IsPlayerVehicle(*car) || car->CarController->ConnectedTrailer) return;
    if (Utility::IsCooldownPassed("TRAILER_HINT", 10))  // each of the car's parts comes by itself
      Toast::Show(engine::Translate("level_trailer_take"), engine::Translate("level_trailer_leave"), 3.f);
  });
}

}  // namespace Drav::Gameplay::Environment
