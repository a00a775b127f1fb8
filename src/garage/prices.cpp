#include "garage/prices.h"

#include "data/player_data.h"
#include "engine/ui/widgets.h"
#include "foundation/extensions.h"
#include "foundation/text_helper.h"

namespace Drav::Garage {

Data::PlayerCurrency& Price::Wallet() const {
  return Currency == TypeCurrency::Hard ? PlayerData::Crystals() : PlayerData::Money();
}

int Price::Rest() const { return Wallet().Get() - Amount; }
bool Price::TryPay() const { return Amount <= 0 || Wallet().TrySpend(Amount); }

std::string Price::Text() const {
  return Kelto::Utils::TextLocalizePresets::GetCurrencyValueTextWithoutSpace(Amount, engine::EnumText(Currency), true);
}
std::string Price::GroupedText() const {
  return Kelto::Utils::TextHelper::GetSpriteText(engine::EnumText(Currency)) + IntExtensions::ToNumberString(Amount);
}
std::string Price::TextToPay() const {
  return Rest() < 0 ? Kelto::Utils::TextHelper::MarkupColorText(Text(), "dangerLip") : Text();
}
void Price::ShowOn(engine::ui::Button& button) const {
  button.SetText(TextToPay());
  button.SetFace(Rest() < 0 ? "other" : "main");
}

}  // namespace Drav::Garage
