#pragma once
// The hand of VehicleTuning that mounts plates and spoiler.
#include "data/tuning_records.h"
#include "vehicle/light_groups.h"
#include "vehicle/tuning_painting.h"

namespace engine {

class CarModel;

}  // namespace engine

namespace Drav::VehicleManagment {

class BasePlate;
class Vehicle;

// A spoiler on the car; its stop lamps follow those of the car.
class SpoilerElement : public BodyColorElement, public Light::ILightObject {
  CLASS(SpoilerElement, BodyColorElement)
 public:
  std::vector<MaterialData> Stoplights;
  void On(bool force) override { Glow(1); }
  void Off(bool force) override { Glow(0); }

 private:
  void Glow(float force);
};

class VehicleTuningBodyKitsService {
 public:
  engine::Ref<BasePlate> PlateF, PlateR;  // those mounted last
  engine::Ref<SpoilerElement> Spoiler;

  void Initialize(Vehicle& vehicle);
  void SetPlates(const engine::SceneObject& protoform);
  void SetPlateText(const std::string& number, const std::string& area);
  void SetPlateTheme(const Data::PlateTheme* theme);
  void RemoveNumberPlates();
  void SetSpoiler(const std::string& mesh, const Data::TransformData& place);
  void RemoveSpoiler();

 private:
  void MountPlate(const engine::SceneObject& protoform, engine::Ref<BasePlate>& plate, engine::SceneObject* container);
  void ShowBuiltInSpoiler(bool shown);
  engine::Ref<Vehicle> m_Vehicle;
  engine::Ref<engine::CarModel> m_Model;
  engine::Ref<engine::SceneObject> m_SpoilerCarrier;  // the lid, or the whole car
  engine::Ref<const Data::PlateTheme> m_PlateTheme;
  engine::Ref<const engine::SceneObject> m_PlateProtoform;  // of those that are mounted
};

}  // namespace Drav::VehicleManagment
