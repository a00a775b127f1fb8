#pragma once
// The hands of VehicleTuning: one paints, one mounts plates and spoiler, one sets up wheels, ride height and horn. They
// find what they work on by the car's model, and don't decide what to show.
#include "data/tuning_records.h"
#include "engine/render/material.h"
#include "vehicle/light_groups.h"

namespace engine {
class CarModel;
class LightProjector;
}  // namespace engine
namespace Kiv {
class DetachableObject;
}

class LiveryObject;

namespace Drav::VehicleManagment {

class BasePlate;
class Vehicle;

class BodyColorElement : public engine::Component {  // a part that is added to a car, and painted like its body
  CLASS(BodyColorElement, engine::Component)
 public:
  std::vector<MaterialData> BodyColorMaterials;
  void SetMaterialPropertyBlock(const engine::PropertyBlock& block);
  void SetColorBody(const engine::Color& color);
};

// Each change builds the paint anew from everything that is set, so their order doesn't matter.
class VehicleTuningPaintingService {
 public:
  std::vector<MaterialData> BodyColorMaterials, WindowColorMaterials;

  void Initialize(Vehicle& vehicle);
  void SetColorBody(const engine::Color& color);
  void SetLivery(engine::Shared<engine::Texture> texture, float gloss);       // none: the plain colour
  void SetOverlayTexture(engine::Shared<engine::Texture> texture);            // of the player's decals
  void SetColorBodyElements(const std::vector<BodyColorElement*>& elements);  // take the body's paint, too
  void SetColorWindow(const engine::Color& color, float saturation);          // 0 clear, 1 dark, 5 black
  void SetColorNeon(const engine::Color& color);
  void DisableNeon();
  void SetColorSmoke(Vehicle& vehicle, const engine::Color& color);

 private:
  void PaintBody();
  engine::Ref<engine::LightProjector> NeonProjector;  // the glow on the ground below the car
  engine::Ref<Vehicle> m_Vehicle;
  engine::PropertyBlock m_LastBodyMaterialBlock;
  engine::Color m_BodyColor{1, 1, 1, 1};
  engine::Shared<engine::Texture> m_LiveryTexture, m_OverlayTexture;
  float m_LiveryGloss = 0;
};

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
  engine::Ref<const Data::PlateTheme> m_PlateTheme;
  engine::Ref<const engine::SceneObject> m_PlateProtoform;  // of those that are mounted
};

class VehicleTuningSetupService {
 public:
  using ESuspensionType = TuningConstants::ESuspensionType;
  AudioClipPointer ClipBeep;                                  // the horn
  engine::Ref<Kiv::DetachableObject> ContainerLiveryObjects;  // carries what the livery puts on the roof, if anything

  void Initialize(Vehicle& vehicle);
  void SetWheels(const Data::WheelData& wheelData);
  void SetWheelSize(float value, ESuspensionType type, const engine::Vec3& offsetScale);
  void SetWheelAngle(float overall, float front, float rear);  // camber, degrees; `overall` is the least of both
  void SetVehicleHeight(float value, ESuspensionType type);    // of the wheels' place in the car: higher is lower
  void SetClipBeep(AudioClipPointer clip) { ClipBeep = std::move(clip); }
  void SetLiveryObject(const LiveryObject& liveryObject);  // on the roof, in place of the one before
  void ReleaseLiveryObject();

 private:
  engine::Ref<Vehicle> m_Vehicle;
  engine::Ref<const LiveryObject> m_LiveryObject;
  std::vector<float> m_DefaultRadius;  // of each wheel
};

}  // namespace Drav::VehicleManagment
