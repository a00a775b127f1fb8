#pragma once
// Changing cars in the middle of a level: the player pages through his cars, which appear one by one where he stopped,
// and takes one, without any damage. The car that he drove until then is gone.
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
  virtual void SetupVehicleManager(LevelVehicleManager& levelVehicleManager) = 0;  // it names the car that is on show
  virtual void SetActiveSelectButton(bool value) = 0;
  virtual void Back() = 0;  // closes it as its close button does
};

// The cars that the player can choose from while the panel is open, and the car on show. The first car of the list
// comes first. While he looks at others, his own stays in its place, hidden, and everything that belongs to it goes on.
class LevelVehicleManager : public engine::Living {
 public:
  LevelVehicleManager(Drav::VehicleManagment::VehicleResourceContainer& container, Vehicle& player);
  ~LevelVehicleManager() override;

  engine::Ref<Vehicle> CurrentVehicle;  // on show
  int CurrentVehicleIndex() const { return m_CurrentVehicleIndex; }
  const std::string& CurrentName() const;  // a term
  bool ContainsVehicle(const Vehicle& vehicle) const { return CurrentVehicle == &vehicle; }
  int QuantityVehicle() const { return int(m_VehicleResources.size()); }
  engine::Event<int> OnChangeVehicleIndex;

  void Next() { Step(1).Detach(); }
  void Previous() { Step(-1).Detach(); }
  void Exchange();  // puts the player's car away for the one on show

 private:
  engine::Task<void> Step(int by);
  engine::Task<void> UpdateCurrentVehicleAsync();
  void Show(Vehicle& vehicle);
  void PutAway();

  engine::Ref<Drav::VehicleManagment::VehicleResourceContainer> m_Container;
  std::vector<const Drav::VehicleManagment::VehicleResource*> m_VehicleResources;
  engine::Ref<Vehicle> m_OldVehicle;
  engine::Pose m_Pose;
  int m_CurrentVehicleIndex = 0;
  engine::CancelSource m_SwitchVehicleCancellationTokenSource;
};

class ChangeVehicleManager : public engine::Component, public IInitializable {
  CLASS(ChangeVehicleManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool ContainsVehicle(const Vehicle& vehicle) const {  // on show
    return m_LevelVehicleManager && m_LevelVehicleManager->ContainsVehicle(vehicle);
  }

 protected:
  void OnDestroy() override { m_LevelVehicleManager.reset(); }

 private:
  void Init();
  void Select();  // takes the car on show, and closes the panel
  void Release();
  std::unique_ptr<LevelVehicleManager> m_LevelVehicleManager;  // while the panel is open
  engine::Ref<ISelectVehiclePanel> m_Panel;
  engine::Ref<LevelManager> m_LevelManager;
};

}  // namespace Drav::Gameplay::VehicleManagment
