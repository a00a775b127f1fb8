#pragma once
// The registration plates that the player owns: some belong to one vehicle, universal ones fit all. Which one a car
// carries stands in its tuning.
#include "app/entry_point.h"
#include "data/saved_document.h"
#include "records/number_plates.h"

namespace Kelto::NumberPlateSystem {

using Drav::VehicleManagment::NumberPlateData;
using Drav::VehicleManagment::NumberPlateType;

struct VehicleNumberPlatesData {
  CLASS(VehicleNumberPlatesData, void)
  std::string vehicleID;
  std::vector<NumberPlateData> plates;  // in the order in which they came
};

class NumberPlateManager : public engine::Component, public Drav::IInitializable {
  CLASS(NumberPlateManager, engine::Component)
 public:
  struct Data {
    CLASS(Data, void)
    std::vector<VehicleNumberPlatesData> vehicleDatas;  // one for each vehicle that has some
    std::vector<NumberPlateData> universalPlates;
  };

  static constexpr const char* SAVE_KEY = "NUMBER_PLATES_SAVES";
  static constexpr const char* PLATE_CHARACTERS[] = {"А", "В", "Е", "К", "М", "Н", "О", "Р", "С", "Т", "У", "Х"};
  static constexpr int MIN_REGION = 1, MAX_REGION = 999;
  static constexpr const char* REMOVED_PLATE_KEY = "REMOVED";
  static constexpr int COST_REMOVE_PLATE = 25;  // crystals

  engine::Event<const std::string&> OnAddPlateToVehicle;
  engine::Event<> OnAddUniversalPlate;

  void Initialize() override {}  // it is ready as soon as it stands
  bool IsInitialized() const override { return m_IsInitialized; }

  std::vector<NumberPlateData> GetAvailablePlates(const std::string& vehicleId) const;
  bool HasPlate(const std::string& vehicleId, const NumberPlateData& plate) const;
  // New plates that aren't among those named. `allowed` is a mask of kinds.
  NumberPlateData GeneratePlate(NumberPlateType allowed) const {
    return GeneratePlate(&m_Data.universalPlates, allowed);
  }
  NumberPlateData GeneratePlate(const std::string& vehicleId, NumberPlateType allowed) const;
  NumberPlateData GeneratePlate(const std::vector<NumberPlateData>* ignored, NumberPlateType allowed) const;
  static NumberPlateData GeneratePlateData(NumberPlateType allowed);  // any
  NumberPlateData GenerateAndAddPlateToVehicle(const std::string& vehicleId, NumberPlateType allowed);
  void AddPlateToVehicle(const std::string& vehicleId, const NumberPlateData& plate);
  void AddUniversalPlate(const NumberPlateData& plate);
  void SaveData() const { m_Saved.Save(m_Data); }

 protected:
  void OnCreate() override;

 private:
  void LoadData();
  bool TryFixDatas();
  const VehicleNumberPlatesData* Find(const std::string& vehicleId) const;

  Data m_Data;
  Drav::Data::SavedDocument<Data> m_Saved{SAVE_KEY, "Number Plates Saves"};
  bool m_IsInitialized = false;
};

}  // namespace Kelto::NumberPlateSystem
