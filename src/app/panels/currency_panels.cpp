#include "app/panels/currency_panels.h"

#include "app/services.h"
#include "data/player_data.h"
#include "foundation/game_events.h"

namespace Drav::UI {

DESCRIBE(CurrencyPanel) {
  FIELDS(m_Number, m_AnimateColor, m_ClickToStore, m_ColorIncrease, m_ColorDecrease);
  FIELD(m_ButtonStore).Optional();
}
DESCRIBE(MoneyPanel) {}
DESCRIBE(CrystalsPanel) {}
DESCRIBE(CardsPanel) {}

void CurrencyPanel::OnCreate() {
  m_DefaultColor = m_Number->Color();
  if (m_ClickToStore && m_ButtonStore) m_ButtonStore->OnClick.Add(this, [] { services.OpenShop(); });
}
void CurrencyPanel::OnEnable() {
  BasePanel::OnEnable();
  if (int balance = Currency().Get(); balance != m_Previous) {
    m_Previous = 0;
    UpdateView(balance);
  } else {
    KeepRoomFor(balance);  // it may have begun to count to a longer one
  }
  m_WhileEnabled += OnChanged().Add(this, &CurrencyPanel::UpdateView);
}
void CurrencyPanel::OnDisable() {
  BasePanel::OnDisable();
  m_WhileEnabled.Clear();
  m_Number->SetColor(m_DefaultColor);
  if (m_AnimatorNumber.CurrentNumber != m_Previous) m_Previous = -1;  // it was counting, and stands in between
}
void CurrencyPanel::UpdateView(int value) {
  m_Steprun.Stop();
  m_Counting.Stop();
  m_Steprun = StartRoutine(Count(value));
}
engine::Routine CurrencyPanel::Count(int value) {
  bool down = value < m_Previous;
  if (m_AnimateColor) m_Number->SetColor(down ? m_ColorDecrease : m_ColorIncrease);
  KeepRoomFor(std::max(m_Previous, value));
  m_Counting = StartRoutine(m_AnimatorNumber.Animation(m_Number.get(), m_Previous, value, down ? 0.3f : 0.5f, "{0}"));
  co_await m_Counting;
  KeepRoomFor(value);
  m_Number->SetColor(m_DefaultColor);
  m_Previous = value;
}
void CurrencyPanel::KeepRoomFor(int number) {
  const std::string shown = m_Number->Shown();
  m_Number->Show(std::string(std::to_string(number).size(), '0'));  // no digit is wider
  m_Number->Get<engine::ui::RectTransform>()->SetSize(m_Number->Wanted(0).x, 0);
  m_Number->Show(shown);
}

Data::PlayerCurrency& MoneyPanel::Currency() const { return PlayerData::Money(); }
engine::Event<int>& MoneyPanel::OnChanged() const { return Events::GameEvents::OnMoneyChanged; }
Data::PlayerCurrency& CrystalsPanel::Currency() const { return PlayerData::Crystals(); }
engine::Event<int>& CrystalsPanel::OnChanged() const { return Events::GameEvents::OnCrystalsChanged; }
Data::PlayerCurrency& CardsPanel::Currency() const { return PlayerData::Cards(); }
engine::Event<int>& CardsPanel::OnChanged() const { return Events::GameEvents::OnCardsChanged; }

}  // namespace Drav::UI
