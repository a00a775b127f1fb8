#pragma once
// The hand of VehicleTuning that paints. It finds what it works on by the car's model, and doesn't decide what to show.
#include "engine/render/material.h"
#include "vehicle/light_groups.h"

namespace engine {

class CarModel;
class LightProjector;

}  // namespace engine

namespace Drav::VehicleManagment {

class Vehicle;

// Where a material shows, and a look for all those places.
std::vector<MaterialData> SlotsOf(const engine::CarModel& model, std::string_view material);
MaterialData SlotsOf(engine::MeshRenderer& renderer, std::string_view material);
void Assign(const std::vector<MaterialData>& materials, const engine::PropertyBlock& block);

class BodyColorElement : public engine::Component {  // a part that is added to a car, and painted like its body
  CLASS(BodyColorElement, engine::Component)
 public:
  std::vector<MaterialData> BodyColorMaterials;
  void SetMaterialPropertyBlock(const engine::PropertyBlock& block);
  void SetColorBody(const engine::Color& color);
};

class NeonGround : public engine::Component {  // keeps the glow on the ground while the car leans, hops and flies
  CLASS(NeonGround, engine::Component)
 public:
  engine::Ref<Vehicle> Car;

 private:
  void OnLateUpdate() override;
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
  std::vector<std::pair<MaterialData, engine::PropertyBlock>> m_OtherColors;  // of cars with two or three colours
  engine::PropertyBlock m_LastBodyMaterialBlock;
  engine::Color m_BodyColor{1, 1, 1, 1};
  engine::Shared<engine::Texture> m_LiveryTexture, m_OverlayTexture;
  float m_LiveryGloss = 0;
};

}  // namespace Drav::VehicleManagment
