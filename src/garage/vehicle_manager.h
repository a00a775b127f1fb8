#pragma once
// The car on the garage's stand: a ring of all models that the player browses, the one that will be driven, and buying.
// Making a car takes a moment, in which the one before it stays: "current" is always the car that is seen.
#include <functional>
#include <string>
#include <vector>

#include "app/entry_point.h"
#include "engine/scene/scene.h"
#include "records/save_keys.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::VehicleManagment {
class Vehicle;
class VehicleResourceContainer;
}  // namespace Drav::VehicleManagment

namespace Drav::Garage::VehicleManagment {

using Drav::VehicleManagment::Vehicle;
using Drav::VehicleManagment::VehicleCofiguraton;

class VehicleManager : public engine::Component, public IInitializable {
  CLASS(VehicleManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY_SELECTED_VEHICLE_ID = GameConstants::SAVE_KEY_SELECTED_VEHICLE;

  engine::Ref<Vehicle> CurrentVehicle;
  int CurrentVehicleIndex = 0, PreviousVehicleIndex = -1, SelectedVehicleIndex = 0;
  std::string SelectedVehicleID;  // as it was saved at the start
  std::vector<std::string> VehicleIds;
  std::vector<engine::Ref<VehicleCofiguraton>> VehicleConfigs;  // none until it is loaded
  engine::Ref<Drav::VehicleManagment::VehicleResourceContainer> VehicleResourceContainer;
  static inline engine::Event<Vehicle*> OnChangeVehicle;
  static inline engine::Event<Vehicle*, int> OnSelectVehicle;

  void Initialize() override;
  bool IsInitialized() const override { return m_IsInitialized; }

  // For browsing. They also select a car that the player owns, but don't save that choice.
  void Next();
  void Previous();
  void SelectVehicleBy(int index);
  void SelectVehicleBy(const VehicleCofiguraton* config);
  // Calls `then` as soon as the car that the player has asked for stands there, or at once. A newer call replaces it,
  // and it is dropped when he asks for another car.
  void OnceItStands(std::function<void()> then);
  bool IsChanging() const { return m_IsChanging; }

  VehicleCofiguraton* CurrentConfig() const;
  int GetVehicleIndexBy(const VehicleCofiguraton* config) const;  // -1: unknown
  VehicleCofiguraton* GetVehicleConfigByID(const std::string& id) const;
  void Select(bool force, bool save);
  void SaveSelectedVehicleID();
  static void SaveSelectedVehicleID(const std::string& id);
  static std::string GetSavedSelectedVehicleID();

  // False for what is owned already, and when there is too little; then onNotEnoughMoney is called.
  bool TryBuyCurrentVehicle(const std::function<void()>& onNotEnoughMoney);
  bool TryBuyVehicleBy(int index, const std::function<void()>& onNotEnoughMoney);
  bool TryBuyVehicleBy(VehicleCofiguraton* config, const std::function<void()>& onNotEnoughMoney);
  bool TryUnlockVehicle(const std::string& vehicleId);  // without payment

  std::vector<std::string> GetPoliceVehicleId(bool includePurchased) const;
  std::vector<int> GetPoliceLiveryIndexes(const std::string& vehicleId) const;

 private:
  engine::Task<void> Start();
  engine::Task<void> InitializeVehicle(int indexVehicle, bool waitForInitializationTuning);
  engine::Task<void> ShowVehicle(int index, bool forceSelect, bool showLoading, bool waitForInitializationTuning);
  engine::Task<Vehicle*> LoadVehicle(std::string id, bool showLoading, engine::CancelToken token);
  void Browse(int index);
  void PurchaseVehicle(const std::string& vehicleId, int indexForEvent, bool sendEvent, bool sendStatwellEvent);

  int unlockedVehicles = 1;  // how many cars, from the first on, every player has
  int m_WantedIndex = 0;     // where the browsing leads
  bool m_IsInitialized = false, m_IsChanging = false;
  std::function<void()> m_OnceItStands;
  engine::CancelSource m_SwitchVehicleCts;
};

}  // namespace Drav::Garage::VehicleManagment
