#include "vehicle_sim/car_detection_trigger.h"

#include "engine/physics/collider.h"
#include "foundation/layers.h"

namespace Kiv {

using namespace engine;
DESCRIBE(CarDetectionTrigger) { d.Needs<BoxCollider>(); }

void CarDetectionTrigger::OnStart() {
  Object().Tag = TRIGGER_TAG;
  Object().Layer = Drav::Layers::CarDetection;
  if (Collider* collider = Get<Collider>()) collider->Refresh();
}

}  // namespace Kiv
