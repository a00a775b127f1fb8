#pragma once
// A price in the garage, in money or in crystals.
#include <string>

#include "data/player_currency.h"
#include "data/upgrade_config.h"

namespace engine::ui {
class Button;
}

namespace Drav::Garage {

struct Price {
  int Amount = 0;
  TypeCurrency Currency = TypeCurrency::Soft;

  Data::PlayerCurrency& Wallet() const;
  int Rest() const;  // of the balance after paying; below 0: so much is missing
  bool TryPay() const;
  std::string Text() const;                       // the mark, then "48000"
  std::string GroupedText() const;                // the mark, then "2 500", as tuning shows it
  std::string TextToPay() const;                  // Text, in red while the player has too little
  void ShowOn(engine::ui::Button& button) const;  // which is yellow only if he can pay
};

}  // namespace Drav::Garage
