#pragma once
// A registration plate on a car. It hangs on a body part and vanishes with it; a livery may recolour it.
#include "data/tuning_records.h"
#include "engine/render/image.h"
#include "engine/render/mesh_renderer.h"
#include "records/number_plates.h"
#include "vehicle_sim/detachable_object.h"

namespace Drav::VehicleManagment {

enum class EPlateType : uint8_t { Basic, OnlyNumber, DoubleNumber };  // which texts the plate shows
ENUM(EPlateType, Basic, OnlyNumber, DoubleNumber)

engine::Vec2 PlateSize(EPlateType type);  // metres
engine::Image PaintPlate(EPlateType type, const std::string& number, const std::string& area,
                         const Data::PlateTheme& theme = Data::PlateTheme::Default());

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
};

class UssrPlate : public BasePlate {  // the number alone
  CLASS(UssrPlate, BasePlate)
 public:
  EPlateType PlateType() const override { return EPlateType::OnlyNumber; }
};

class SquareUssrPlate : public BasePlate {  // the number in two lines
  CLASS(SquareUssrPlate, BasePlate)
 public:
  EPlateType PlateType() const override { return EPlateType::DoubleNumber; }
};

}  // namespace Drav::VehicleManagment
