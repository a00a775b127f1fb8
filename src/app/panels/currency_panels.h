#pragma once
// Balances that count up or down to each new amount, in a colour that says which way.
#include "data/player_currency.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/small_animations.h"

namespace Drav::UI {

class CurrencyPanel : public BasePanel {
  CLASS(CurrencyPanel, BasePanel)
 public:
  void UpdateView(int value);

 protected:
  virtual Data::PlayerCurrency& Currency() const = 0;
  virtual engine::Event<int>& OnChanged() const = 0;
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Routine Count(int value);
  void KeepRoomFor(int number);  // and for all shorter ones, so that the buttons beside it don't tremble
  engine::Ref<engine::ui::Text> m_Number;
  engine::Ref<engine::ui::Button> m_ButtonStore;
  bool m_AnimateColor = true, m_ClickToStore = false;
  engine::ui::Tint m_ColorIncrease = engine::Color{0, 1, 0, 1}, m_ColorDecrease = engine::Color{1, 0, 0, 1},
                   m_DefaultColor;
  AnimatorNumber m_AnimatorNumber;
  int m_Previous = -1;                          // the last amount that it counted all the way to
  engine::RoutineHandle m_Steprun, m_Counting;  // the whole change, and the digits within it
  engine::Connections m_WhileEnabled;
};

class MoneyPanel : public CurrencyPanel {
  CLASS(MoneyPanel, CurrencyPanel)
 protected:
  Data::PlayerCurrency& Currency() const override;
  engine::Event<int>& OnChanged() const override;
};
class CrystalsPanel : public CurrencyPanel {
  CLASS(CrystalsPanel, CurrencyPanel)
 protected:
  Data::PlayerCurrency& Currency() const override;
  engine::Event<int>& OnChanged() const override;
};
class CardsPanel : public CurrencyPanel {
  CLASS(CardsPanel, CurrencyPanel)
 protected:
  Data::PlayerCurrency& Currency() const override;
  engine::Event<int>& OnChanged() const override;
};

}  // namespace Drav::UI
