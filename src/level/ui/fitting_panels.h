#pragma once
// Offers of help for crystals or for watching an advert: a tank refilled, a wreck repaired, and money in the garage.
#include <functional>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class FittingPanel : public BasePanel {
  CLASS(FittingPanel, BasePanel)
 public:
  static constexpr int Price = 10;  // crystals
  std::function<void()> OnSkipPanel, OnClosePanel, OnFuelRepaired;
  using BasePanel::Open;
  BasePanel& Open() override;
  void Initialize(Drav::VehicleManagment::Vehicle& vehicle);
  void ShowAd();
  void Repair();
  void Skip();

 protected:
  virtual const char* Placement() const { return ""; }

 private:
  engine::Routine ShowSkipLater();
  void Finish();
  engine::Ref<engine::ui::Button> m_ButtonRepairAd, m_ButtonRepairCrystals, m_ButtonSkip;
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
  bool m_Finished = false;
};

class FittingFuel : public FittingPanel {
  CLASS(FittingFuel, FittingPanel)
 public:
  static FittingFuel* Instance() { return engine::world.FindFirst<FittingFuel>(); }

 protected:
  const char* Placement() const override { return "fitting_fuel"; }
};
class FittingRepair : public FittingPanel {
  CLASS(FittingRepair, FittingPanel)
 public:
  static FittingRepair* Instance() { return engine::world.FindFirst<FittingRepair>(); }

 protected:
  const char* Placement() const override { return "fitting_repair"; }
};

// In the garage: a present for an advert, while a bar runs down.
class FittingNikiPanel : public Drav::UI::BasePopupPanel {
  CLASS(FittingNikiPanel, BasePopupPanel)
 public:
  static constexpr float Duration = 15;
  engine::Event<> OnPanelClosed;
  void GetReward();
  static void GetRewards(int& soft, int& hard);

  void Close() override;
  void OpenAsPopup() override { Object().SetActive(true); }
  bool CanShowPopup() const override { return true; }

 protected:
  void OnEnable() override;

 private:
  engine::Routine CountDown();
  engine::Ref<engine::ui::Button> m_ButtonGet, m_ButtonSkip;
  engine::Ref<engine::ui::Progress> m_Slider;
  engine::Ref<engine::ui::Text> m_TextTime, m_TextRewards;
  engine::RoutineHandle m_Countdown;
};

}  // namespace Drav::Gameplay::UI

namespace Drav::UI {

struct ToastExtension {  // what a watched advert brought
  static void ShowADRewardMoney(int money, float duration);
  static void ShowADRewardGold(int gold, float duration);
  static void ShowADRewardX3Multiple(float duration);
  static void ShowADRewardTestDrive(float duration);
  static void ShowADRewardCarUpgrade(float duration);
  static void ShowADRewardFortuneWheel(float duration);
  static void ShowADRewardLootBox(const std::string& lootBoxName, float duration);
};

}  // namespace Drav::UI
