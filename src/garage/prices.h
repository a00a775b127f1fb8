#pragma once
// What something in the garage costs, in money or in crystals.
#include <string>

#include "data/upgrade_config.h"

namespace engine::ui {
class Button;
}

namespace Drav::Garage {

struct Price {
  int Amount = 0;
  TypeCurrency Currency = TypeCurrency::Soft;

  int Rest() const;  // of the balance after paying; below 0: so much is missing
  bool TryPay() const;
  std::string Text() const;       // the mark, then "48 000"
  std::string TextToPay() const;  // the same, in red while the player has too little
  void ShowOn(engine::ui::Button& button, const std::string& action) const;  // which is yellow only if he can pay
};

}  // namespace Drav::Garage
