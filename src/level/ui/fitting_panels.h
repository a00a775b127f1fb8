/*
 * A common base handles paying, skipping and closing, and the two offers differ in the placement
 * they name for the advert and in the title that the fuel offer fills in. Initialize hides the
 * skip button and Open starts the wait that shows it, so Initialize belongs before Open.
 */
#pragma once
// Offers of help for crystals or for watching an advert: a tank refilled, a wreck repaired.
#include <functional>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "records/prices.h"

namespace Drav::VehicleManagment {

class Vehicle;

}  // namespace Drav::VehicleManagment

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class FittingPanel : public BasePanel {
  CLASS(FittingPanel, BasePanel)
 public:
  static constexpr int Price = GameConstants::SAVE_KEY_CRYSTALS_AD_FITTING_REPAIR;
  // Each may be left empty. On a skip OnSkipPanel runs before OnClosePanel, and OnFuelRepaired
  // runs before the car is repaired.
  std::function<void()> OnSkipPanel, OnClosePanel, OnFuelRepaired;
  using BasePanel::Open;
  BasePanel& Open() override;
  virtual void Initialize(Drav::VehicleManagment::Vehicle& vehicle);
  void ShowAd();
  void Repair();
  void Skip();

 protected:
  virtual const char* Placement() const { return ""; }

 private:
  engine::Routine ShowSkipLater();
  void Finish();
  engine::Ref<engine::ui::Button> m_ButtonRepairAd, m_ButtonRepairCrystals, m_ButtonSkip;
  // Set by the first Finish and never cleared, so a panel that has ended cannot report its end
  // twice.
  bool m_Finished = false;
};

class FittingFuel : public FittingPanel {
  CLASS(FittingFuel, FittingPanel)
 public:
  static FittingFuel* Instance() { return engine::world.FindFirst<FittingFuel>(); }
  void Initialize(Drav::VehicleManagment::Vehicle& vehicle) override;

 protected:
  const char* Placement() const override { return "fitting_fuel"; }

 private:
  engine::Ref<engine::ui::Text> m_Title;
};
class FittingRepair : public FittingPanel {
  CLASS(FittingRepair, FittingPanel)
 public:
  static FittingRepair* Instance() { return engine::world.FindFirst<FittingRepair>(); }

 protected:
  const char* Placement() const override { return "fitting_repair"; }
};

}  // namespace Drav::Gameplay::UI
