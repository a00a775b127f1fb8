/*
 * Opens a dialog for a missing sum of money, with a button for the shop and, if the player's
 * crystals suffice, one that exchanges them. The handler finds the panel, ShowNotEnoughMoney
 * builds the list of buttons, and OpenWith fills the rows from it and opens the dialog. A press
 * runs the button's action first and then closes the dialog, which releases the handlers of all
 * rows.
 */
#include "economy/not_enough_currency_panel.h"

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"

namespace Drav::UI::Common {

DESCRIBE(NotEnoughCurrencyButton) { FIELDS(m_Button); }
DESCRIBE(NotEnoughCurrencyPanel) {
  FIELDS(m_TextCurrencyValue, m_Content, m_SpriteBackgroundShop, m_SpriteBackgroundBuy);
}

static void TellFundsAreShort() { Toast::Show(engine::Translate("key_you_don't_have_enough_funds")); }

void NotEnoughCurrencyButton::OnCreate() {
  m_Button->OnClick.Add(this, [this] {
    if (auto onClick = m_OnClick) onClick();  // a copy: closing the dialog releases it
  });
}
void NotEnoughCurrencyButton::InitWith(const std::string& text, engine::ui::FaceStyle background,
                                       std::function<void()> onClick) {
  m_Button->SetText(text);
  m_Button->Get<engine::ui::Plate>()->SetFace(background);
  m_OnClick = std::move(onClick);
}

void NotEnoughCurrencyPanel::ShowNotEnoughMoney(int value) {
  if (value < 1) return engine::LogError("[NotEnoughCurrencyPanel] value of money(Value) must be greater than 0");
  // A request while the dialog is open leaves its sum and buttons alone and shows just a toast.
  if (IsOpen()) return TellFundsAreShort();
  std::vector<ButtonData> buttons{{engine::Translate("key_shop"), m_SpriteBackgroundShop, [this] { MoveToShop(); }}};
  // The price is fixed here and captured with the sum, so the button charges exactly the amount it
  // shows.
  if (int crystals = Utility::MoneyToCrystals(value); PlayerData::Crystals().EnoughValue(crystals))
    buttons.push_back({engine::FormatText(engine::Translate("key_buy_gems_{0}"), engine::ui::Amount(crystals)),
                       m_SpriteBackgroundBuy, [value, crystals] { SwapGemsToMoney(value, crystals); }});
  OpenWith(value, buttons);
}
void NotEnoughCurrencyPanel::OpenWith(int currencyValue, const std::vector<ButtonData>& buttons) {
  m_TextCurrencyValue->Show(engine::ui::Amount(currencyValue));
  m_Content->Fill<NotEnoughCurrencyButton>(int(buttons.size()), [&](NotEnoughCurrencyButton& button, int i) {
    const ButtonData& data = buttons[size_t(i)];
    // The action is copied into the handler, because the list of buttons is gone by the time the
    // player presses.
    button.InitWith(data.Text, data.Background, [this, onClick = data.OnClick] {
      if (onClick) onClick();
      Close();
    });
  });
  Panels::BringToFront(*this);
  Open();
}
void NotEnoughCurrencyPanel::Close() {
  // Released handlers are empty, and a press on a row then does nothing until InitWith sets a new
  // one.
  for (auto& row : m_Content->All()) row->Get<NotEnoughCurrencyButton>()->Release();
  BasePanel::Close();
}
void NotEnoughCurrencyPanel::SwapGemsToMoney(int moneyToAdd, int crystalsToSpend) {
  // The balance may have changed since the dialog opened. Money is added only after the crystals
  // are really spent; otherwise the player gets the toast.
  if (!PlayerData::Crystals().TrySpend(crystalsToSpend)) return TellFundsAreShort();
  PlayerData::Money().Add(moneyToAdd, false);  // exchanged, not earned
}

void NotEnoughCurrencyHandler::ShowNotEnoughMoneyAsync(int value, const engine::CancelToken& token) {
  if (NotEnoughCurrencyPanel* panel = GetPanelAsync(token)) panel->ShowNotEnoughMoney(value);
}
NotEnoughCurrencyPanel* NotEnoughCurrencyHandler::GetPanelAsync(const engine::CancelToken& token) {
  return token.Cancelled() ? nullptr : &Panels::Get<NotEnoughCurrencyPanel>();
}

}  // namespace Drav::UI::Common
