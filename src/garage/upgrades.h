#pragma once
// Larger tanks and a stronger body for the car on the stand, one step after another. A step is there as soon as it is
// paid.
#include "app/entry_point.h"
#include "garage/upgrade_panels.h"

namespace Drav::VehicleManagment {
class Vehicle;
class ServiceUpgrade;
}  // namespace Drav::VehicleManagment

namespace Drav::Garage::Upgrade {

class UpgradeManager : public engine::Component, public IInitializable {
  CLASS(UpgradeManager, engine::Component)
 public:
  using ServiceUpgrade = Drav::VehicleManagment::ServiceUpgrade;
  static inline engine::Event<> OnAnyUpgrade;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void SetVehicle(Drav::VehicleManagment::Vehicle* vehicle);
  void ShowUpgradePanel();  // instead of the panel that it is asked from
  void ReleaseUpgradePanel();

  void InitializeTypeButton(UI::UpgradeButtonPanel& button, ServiceUpgrade& service);
  void SelectedButton(UI::UpgradeButtonPanel& button);
  void RebuildApplyButton(UI::UpgradeButtonPanel& button);
  void ClickUpgrade(UI::UpgradeButtonPanel& button);
  void Upgrade(ServiceUpgrade& service, UpgradeType type);  // without payment
  bool IsMaxLevel(UpgradeType type) const;
  engine::Color GetButtonFrameColor(UpgradeType type) const;

 private:
  ServiceUpgrade* Service() const;
  const Data::UpgradeConfig& Config() const;
  void Rebuild();

  // The upgrade that a beginner feels most comes first, because the panel opens with the first one chosen.
  static constexpr UpgradeType m_UpgradeTypes[] = {UpgradeType::EngineNitro, UpgradeType::EngineFuel,
                                                   UpgradeType::Health};
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  engine::Ref<UI::UpgradePanel> m_UpgradePanelInstance;
  std::vector<engine::Ref<UI::UpgradeButtonPanel>> m_UpgradeItemPanels;  // by type
  engine::Ref<UI::UpgradeButtonPanel> m_SelectedButton;
  engine::Ref<Drav::UI::BasePanel> m_Hidden;  // what comes back afterwards
};

}  // namespace Drav::Garage::Upgrade
