#pragma once
// Larger tanks and a stronger engine for the car on the stand, one step after another.
#include "app/entry_point.h"
#include "data/upgrade_config.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "garage/ui_garage_controller.h"

namespace Drav::VehicleManagment {
class Vehicle;
class ServiceUpgrade;
}  // namespace Drav::VehicleManagment

namespace Drav::Garage::Upgrade {

struct UpgradeTypeExtensions {  // both throw std::out_of_range for an unknown type
  static std::string GetLocalizedName(UpgradeType type);
  static const char* GetIconUpgrade(UpgradeType type);
};

namespace UI {

class UpgradeButtonPanel : public engine::Component {  // one kind of upgrade
  CLASS(UpgradeButtonPanel, engine::Component)
 public:
  void Show(UpgradeType type, const Data::UpgradeConfig& config, int level, bool selected);

 private:
  engine::Ref<engine::ui::Text> m_TextIcon, m_TextTitle, m_TextCurrentValue, m_TextNextValue;
  engine::Ref<engine::ui::Stones> m_Level;
};

class UpgradePanel : public Drav::UI::BasePanel {
  CLASS(UpgradePanel, BasePanel)
 public:
  engine::Ref<engine::ui::List> Content;
  engine::Ref<engine::ui::Button> ButtonUse;
  engine::Ref<engine::ui::Text> m_TextApply;
  void Back();
};

}  // namespace UI

class UpgradeManager : public engine::Component, public IInitializable, public Garage::UI::IGarageUpgrade {
  CLASS(UpgradeManager, engine::Component)
 public:
  static inline engine::Event<> OnAnyUpgrade;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void ShowUpgradePanel() override;
  void ReleaseUpgradePanel();
  void SelectType(UpgradeType type);
  void ClickUpgrade();
  bool IsMaxLevel(UpgradeType type) const;

 private:
  Drav::VehicleManagment::Vehicle* Car() const;
  Drav::VehicleManagment::ServiceUpgrade* Service() const;
  void Rebuild();

  engine::Ref<UI::UpgradePanel> m_Panel;
  UpgradeType m_Selected = UpgradeType::EngineNitro;
  bool m_MainWasOpen = false;
};

}  // namespace Drav::Garage::Upgrade
