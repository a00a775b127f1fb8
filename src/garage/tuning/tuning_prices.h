#pragma once
// The prices of tuning elements.
#include "data/vehicle_tuning_configuration.h"
#include "garage/prices.h"
#include "garage/state_colors.h"

namespace Drav::VehicleManagment::Tuning {

// The prices that all cars share. Each entry is for the elements with the same value. If it doesn't say how they are
// unlocked, its gang level decides, or else its price in money.
class TuningPriceList : public Data::VehicleTuningConfiguration {
  CLASS(TuningPriceList, Data::VehicleTuningConfiguration)
 public:
  TuningPriceList();

 protected:
  void OnLoaded() override;

 private:
  void ForEachList(const auto& visit);
};

inline Garage::Price PriceOf(int amount, TuningUnlockType unlockType) {
  return {amount, unlockType == TuningUnlockType::BuyByCrystal ? TypeCurrency::Hard : TypeCurrency::Soft};
}

// The colour of the frame around an element, and around the button that takes it.
inline engine::Color FrameColorOf(TuningUnlockType unlockType) {
  switch (unlockType) {
    case TuningUnlockType::Free: return GameConstants::TUNING_BUTTON_FRAME_COLOR_CHANGE;
    case TuningUnlockType::BuyByMoney: return GameConstants::TUNING_BUTTON_FRAME_COLOR_MONEY;
    default: return GameConstants::TUNING_BUTTON_FRAME_COLOR_CRYSTALS;
  }
}

}  // namespace Drav::VehicleManagment::Tuning
