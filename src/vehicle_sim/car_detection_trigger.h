#pragma once
// Marks a trigger as the one by which other systems find a car.

#include "engine/scene/scene.h"

namespace Kiv {

class CarDetectionTrigger : public engine::Component {
  CLASS(CarDetectionTrigger, engine::Component)
 public:
  static constexpr const char* TRIGGER_TAG = "CarDetectionTrigger";

 protected:
  void OnStart() override;
};

}  // namespace Kiv
