#include "example/shop_sign.h"

namespace example {

DESCRIBE(ShopSign) {
  FIELDS(m_Delay, m_Period, m_Mode, m_Lamp, m_OnOpen);
  METHOD(Visit);
}

void ShopSign::OnEnable() {
  if (!m_Open)
    OpenLater().Detach();
  else if (m_Mode == SignMode::Blinking)
    StartRoutine(Blink());
}

engine::Task<void> ShopSign::OpenLater() {  // ends by itself when the sign is destroyed
  co_await engine::Delay(m_Delay);
  m_Open = true;
  m_Lamp->SetActive(true);
  m_OnOpen();
  if (m_Mode == SignMode::Blinking) StartRoutine(Blink());
}

engine::Routine ShopSign::Blink() {  // ends when the object is switched off
  for (;;) {
    co_await engine::Delay(m_Period);
    m_Lamp->SetActive(!m_Lamp->ActiveSelf());
  }
}

}  // namespace example
