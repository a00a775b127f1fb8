#pragma once
// Changing cars in the middle of a level: the player pages through his cars, each of which stands where he stopped, and
// takes one.
#include "app/entry_point.h"
#include "engine/loop/task.h"
#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment {
class VehicleResourceContainer;
struct VehicleResource;
}  // namespace Drav::VehicleManagment

namespace Drav::Gameplay::VehicleManagment {

class LevelManager;
class LevelVehicleManager;
using Drav::VehicleManagment::Vehicle;

// The selection panel of the level's HUD, as far as changing cars needs it.
struct ISelectVehiclePanel {
  virtual ~ISelectVehiclePanel() = default;
  engine::Event<> OnPanelOpened, OnPanelClosed, OnNext, OnPrevious, OnSelect;
  virtual void SetupVehicleManager(LevelVehicleManager& levelVehicleManager) = 0;  // its counter follows the pages
  virtual void SetActiveSelectButton(bool value) = 0;
  virtual void Back() = 0;  // closes it as its close button does
};

// The candidates of one opening of the panel, and the car on show: at first the one that the player drives.
class LevelVehicleManager : public engine::Living {
 public:
  LevelVehicleManager(Drav::VehicleManagment::VehicleResourceContainer& container, const Vehicle& driven,
                      bool onlyPurchasedVehicles);
  ~LevelVehicleManager() override;

  engine::Ref<Vehicle> SelectedVehicle;  // taken last
  engine::Ref<Vehicle> CurrentVehicle;   // on show
  int SelectedVehicleIndex = 0;
  int CurrentVehicleIndex() const { return m_CurrentVehicleIndex; }
  const std::string& CurrentName() const;  // a term
  int QuantityVehicle() const { return int(m_VehicleResources.size()); }
  engine::Event<Vehicle*> OnVehicleSelect, OnChangeVehicle;
  engine::Event<int> OnChangeVehicleIndex, OnVehicleSelectIndex;

  void Next() { Step(1).Detach(); }
  void Previous() { Step(-1).Detach(); }
  void Select();
  bool ContainsVehicle(const Vehicle& vehicle) const { return CurrentVehicle == &vehicle; }

 private:
  engine::Task<void> Step(int by);
  engine::Task<void> UpdateCurrentVehicleAsync();

  engine::Ref<Drav::VehicleManagment::VehicleResourceContainer> m_Container;
  std::vector<const Drav::VehicleManagment::VehicleResource*> m_VehicleResources;
  engine::Pose m_Pose;
  int m_CurrentVehicleIndex = 0;
  engine::CancelSource m_SwitchVehicle;
};

class ChangeVehicleManager : public engine::Component, public IInitializable {
  CLASS(ChangeVehicleManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  // The panel opened: hides the player's car and shows the choice in its place.
  void Init(std::function<void(Vehicle*)> onSelectVehicle);
  void Next();
  void Previous();
  void Select();                                     // takes the car on show, and closes the panel
  void Release();                                    // the panel closed: one car is left
  void Dispose() { m_LevelVehicleManager.reset(); }  // takes the car on show along, unless it is the player's now
  bool ContainsVehicle(const Vehicle& vehicle) const {
    return m_LevelVehicleManager && m_LevelVehicleManager->ContainsVehicle(vehicle);
  }

 protected:
  void OnDestroy() override { Dispose(); }

 private:
  void OnSelectVehicleHandler(Vehicle* vehicle);
  std::unique_ptr<LevelVehicleManager> m_LevelVehicleManager;  // while the panel is open
  engine::Ref<ISelectVehiclePanel> m_Panel;
  engine::Ref<LevelManager> m_LevelManager;
  engine::Ref<Vehicle> m_OldVehicle;
};

}  // namespace Drav::Gameplay::VehicleManagment
