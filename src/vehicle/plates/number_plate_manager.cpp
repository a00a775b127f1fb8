/*
 * Keeps the player's plates in memory, draws new ones at random and writes the collection back
 * after each addition. OnCreate loads the saved data, repairs it and only then reports the manager
 * as initialized. Queries join the universal plates with those of one vehicle, and the generator
 * checks its draws against such a list. Both ways of adding change m_Data first, then tell the
 * listeners, then save.
 */
#include "vehicle/plates/number_plate_manager.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/random.h"

namespace Kelto::NumberPlateSystem {

DESCRIBE(VehicleNumberPlatesData) {
  FIELD(vehicleID).As("vID");
  FIELD(plates).As("p");
}
DESCRIBE_AS(NumberPlateManager::Data, "NumberPlatesData") {
  FIELD(vehicleDatas).As("vD");
  FIELD(universalPlates).As("uP");
}
DESCRIBE(NumberPlateManager) { d.Order(-1); }

void NumberPlateManager::OnCreate() {
  LoadData();
  m_IsInitialized = true;
}

// The pointer leads into m_Data.vehicleDatas, so it holds only until that vector changes its size.
// Null means that the vehicle has no entry yet.
const VehicleNumberPlatesData* NumberPlateManager::Find(const std::string& vehicleId) const {
  auto found = std::ranges::find(m_Data.vehicleDatas, vehicleId, &VehicleNumberPlatesData::vehicleID);
  return found == m_Data.vehicleDatas.end() ? nullptr : &*found;
}

std::vector<NumberPlateData> NumberPlateManager::GetAvailablePlates(const std::string& vehicleId) const {
  std::vector<NumberPlateData> plates = m_Data.universalPlates;
  if (const VehicleNumberPlatesData* own = Find(vehicleId))
    plates.insert(plates.end(), own->plates.begin(), own->plates.end());
  return plates;
}

bool NumberPlateManager::HasPlate(const std::string& vehicleId, const NumberPlateData& plate) const {
  return !plate.IsEmpty() && std::ranges::count(GetAvailablePlates(vehicleId), plate) > 0;
}

// Collects the kinds whose bit is set in the mask and draws one of them. A mask of Simple and
// Square gives a list of two, so the index is 0 or 1.
static NumberPlateType PickKind(NumberPlateType allowed) {
  std::vector<NumberPlateType> kinds;
  for (NumberPlateType kind : {NumberPlateType::Simple, NumberPlateType::Standard, NumberPlateType::Square})
    if (int(allowed) & int(kind)) kinds.push_back(kind);
  if (!kinds.empty()) return kinds[size_t(engine::random.Range(0, int(kinds.size())))];
  engine::LogError("Error Generate Plate Type - No available Types!!! Return Simple Type!!!");
  return NumberPlateType::Simple;
}

NumberPlateData NumberPlateManager::GeneratePlateData(NumberPlateType allowed) {
  auto letter = [] {
    return NumberPlateManager::PLATE_CHARACTERS[engine::random.Range(
        0, int(std::size(NumberPlateManager::PLATE_CHARACTERS)))];
  };
  NumberPlateData plate;
  const char* first = letter();
  // Runs from 0 to 999, since the upper end is left out, and is padded below: 7 gives 007.
  int digits = engine::random.Range(0, 1000);
  const char* second = letter();
  plate.number = fmt::format("{} {:03} {}{}", first, digits, second, letter());
  // Two digits are the least, not the most: region 5 becomes 05, while 123 stays 123. The added 1
  // lets MAX_REGION itself be drawn.
  plate.area =
      fmt::format("{:02}", engine::random.Range(NumberPlateManager::MIN_REGION, NumberPlateManager::MAX_REGION + 1));
  plate.type = PickKind(allowed);
  return plate;
}

// Redraws the whole plate until it equals none of those ignored. A null list accepts the first
// draw.
NumberPlateData NumberPlateManager::GeneratePlate(const std::vector<NumberPlateData>* ignored,
                                                  NumberPlateType allowed) const {
  NumberPlateData plate = GeneratePlateData(allowed);
  while (ignored && std::ranges::count(*ignored, plate)) plate = GeneratePlateData(allowed);
  return plate;
}
NumberPlateData NumberPlateManager::GeneratePlate(const std::string& vehicleId, NumberPlateType allowed) const {
  std::vector<NumberPlateData> owned = GetAvailablePlates(vehicleId);
  return GeneratePlate(&owned, allowed);
}

NumberPlateData NumberPlateManager::GenerateAndAddPlateToVehicle(const std::string& vehicleId,
                                                                 NumberPlateType allowed) {
  NumberPlateData plate = GeneratePlate(vehicleId, allowed);
  AddPlateToVehicle(vehicleId, plate);
  return plate;
}

// A vehicle's first plate creates its entry, later ones join it, so Find meets one entry per
// vehicle. The cast only drops the const that Find adds.
void NumberPlateManager::AddPlateToVehicle(const std::string& vehicleId, const NumberPlateData& plate) {
  if (auto* own = const_cast<VehicleNumberPlatesData*>(Find(vehicleId)))
    own->plates.push_back(plate);
  else
    m_Data.vehicleDatas.push_back({vehicleId, {plate}});
  OnAddPlateToVehicle(vehicleId);
  SaveData();
}

void NumberPlateManager::AddUniversalPlate(const NumberPlateData& plate) {
  m_Data.universalPlates.push_back(plate);
  OnAddUniversalPlate();
  SaveData();
}

// A plate without a kind is a simple one; one without a number or an area is none.
static bool TryFixNumberPlates(std::vector<NumberPlateData>& plates) {
  bool changed = false;
  // Goes from the back, so that erasing a plate doesn't shift those still to be visited.
  for (size_t i = plates.size(); i-- > 0;) {
    if (!plates[i].IsEmpty()) continue;
    changed = true;
    plates[i].type = NumberPlateType::Simple;
    if (plates[i].IsEmpty()) plates.erase(plates.begin() + ptrdiff_t(i));
  }
  return changed;
}

bool NumberPlateManager::TryFixDatas() {
  bool changed = false;
  for (VehicleNumberPlatesData& vehicle : m_Data.vehicleDatas) changed |= TryFixNumberPlates(vehicle.plates);
  // The call stands before the ||, so that the universal plates are repaired even when a vehicle's
  // plates have already changed.
  return TryFixNumberPlates(m_Data.universalPlates) || changed;
}

// Writes back only if a repair altered something.
void NumberPlateManager::LoadData() {
  if (m_Saved.Load(m_Data) && TryFixDatas()) SaveData();
}

}  // namespace Kelto::NumberPlateSystem
