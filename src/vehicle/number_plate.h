#pragma once
// A registration plate on a car. It hangs on a body part and vanishes with it; a livery may recolour it.
#include "data/tuning_records.h"
#include "engine/render/mesh_renderer.h"
#include "vehicle_sim/detachable_object.h"

namespace Drav::VehicleManagment {

enum class EPlateType : uint8_t { Basic, OnlyNumber, DoubleNumber };  // which texts the plate shows
ENUM(EPlateType, Basic, OnlyNumber, DoubleNumber)

class BasePlate : public engine::Component {
  CLASS(BasePlate, engine::Component)
 public:
  engine::Ref<Kiv::DetachableObject> DetachableElemet;
  bool IsHided = false;

  virtual EPlateType PlateType() const = 0;
  void InitWith(Kiv::DetachableObject* detachable);  // the part that carries it; none: it just hangs there
  void Show() { SetShown(true); }
  void Hide() { SetShown(false); }
  void SetData(std::string number, std::string area);
  void SetTheme(const Data::PlateTheme* theme);  // none: black on white
  const Data::PlateTheme& Theme() const { return m_Theme ? *m_Theme : Data::PlateTheme::Default(); }

 protected:
  void OnEnable() override { Show(); }
  virtual engine::Vec2 Size() const { return {0.52f, 0.112f}; }  // metres
  // In the picture of the plate, 512 pixels wide.
  virtual void Write(engine::Image& picture, const std::string& number, const std::string& area,
                     const engine::Color& ink) const = 0;

 private:
  void SetShown(bool shown);
  void Paint();

  engine::Ref<engine::MeshRenderer> m_MeshRendererBody;
  engine::Ref<const Data::PlateTheme> m_Theme;
  std::string m_Number, m_Area;
  engine::Connections m_Part;
};

class RuPlate : public BasePlate {  // number, and the region in a field of its own
  CLASS(RuPlate, BasePlate)
 public:
  EPlateType PlateType() const override { return EPlateType::Basic; }

 protected:
  void Write(engine::Image& picture, const std::string& number, const std::string& area,
             const engine::Color& ink) const override;
};

class UssrPlate : public BasePlate {  // the number alone
  CLASS(UssrPlate, BasePlate)
 public:
  EPlateType PlateType() const override { return EPlateType::OnlyNumber; }

 protected:
  void Write(engine::Image& picture, const std::string& number, const std::string& area,
             const engine::Color& ink) const override;
};

class SquareUssrPlate : public BasePlate {  // the number in two lines
  CLASS(SquareUssrPlate, BasePlate)
 public:
  EPlateType PlateType() const override { return EPlateType::DoubleNumber; }

 protected:
  engine::Vec2 Size() const override { return {0.29f, 0.17f}; }
  void Write(engine::Image& picture, const std::string& number, const std::string& area,
             const engine::Color& ink) const override;
};

}  // namespace Drav::VehicleManagment
