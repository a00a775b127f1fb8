#pragma once
// The thing that a livery puts on the roof: a taxi's sign, an ambulance's lamps.
#include "data/tuning_records.h"
#include "engine/render/mesh_renderer.h"
#include "engine/scene/address.h"

namespace Kiv {
class DetachableObject;
}

class LiveryObject : public engine::Asset {
  CLASS(LiveryObject, engine::Asset)
 public:
  Drav::Data::TransformData TransformData;  // from the middle of the roof

  // Answers the mount that carries it, which a hard hit breaks off.
  Kiv::DetachableObject& Mount(engine::SceneObject& car, const engine::Vec3& roof) const;

 private:
  engine::Address m_RefObj;
};

namespace Drav::VehicleManagment {

class RoofSign : public engine::Component {  // a lit box with words on its front and its back
  CLASS(RoofSign, engine::Component)
 protected:
  void OnCreate() override;

 private:
  std::string m_Words = "TAXI";
  engine::Color m_Ground{0.96f, 0.78f, 0.16f, 1}, m_Ink{0.09f, 0.09f, 0.11f, 1};
  engine::Vec2 m_Size{0.46f, 0.15f};  // metres
};

}  // namespace Drav::VehicleManagment
