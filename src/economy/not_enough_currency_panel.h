#pragma once
// Tells how much money is missing, and offers to change just enough crystals for it.
//
//   NotEnoughCurrencyHandler::ShowNotEnoughMoneyAsync(price - PlayerData::Money().Get());
#include <functional>

#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI::Common {

class NotEnoughCurrencyButton : public engine::Component {
  CLASS(NotEnoughCurrencyButton, engine::Component)
 public:
  void InitWith(const std::string& text, engine::ui::FaceStyle background, std::function<void()> onClick);
  void Release() { m_OnClick = nullptr; }

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Button> m_Button;
  std::function<void()> m_OnClick;
};

class NotEnoughCurrencyPanel : public BasePanel {
  CLASS(NotEnoughCurrencyPanel, BasePanel)
 public:
  struct ButtonData {
    std::string Text;
    engine::ui::FaceStyle Background;
    std::function<void()> OnClick;  // the dialog closes afterwards
  };
  void ShowNotEnoughMoney(int value);
  void OpenWith(int currencyValue, const std::vector<ButtonData>& buttons);
  void Close() override;
  static void SwapGemsToMoney(int moneyToAdd, int crystalsToSpend);
  void MoveToShop() { Close(); }  // the shop is open behind the dialog

 private:
  engine::Ref<engine::ui::Text> m_TextCurrencyValue;
  engine::Ref<engine::ui::Rows> m_Content;
  engine::ui::FaceStyle m_SpriteBackgroundShop, m_SpriteBackgroundBuy;
};

struct NotEnoughCurrencyHandler {
  static void ShowNotEnoughMoneyAsync(int value, const engine::CancelToken& token = {});
  // The scene's only one, so that a second request finds it open. None for a token that is cancelled.
  static NotEnoughCurrencyPanel* GetPanelAsync(const engine::CancelToken& token);
};

}  // namespace Drav::UI::Common
