#pragma once
// Pauses game time and silences the sound: when the player looks away, and as long as somebody in the game asks for it.
// It undoes exactly what it did.
#include "foundation/singletons.h"

namespace Drav {
class YandexMuteDebugWindow;
}

namespace Vandor::Yandex::Setup {

class YandexMute : public Drav::SingletoneBase<YandexMute> {
  CLASS(YandexMute, engine::Component)
 public:
  void PauseGame() { Count(1); }  // the game runs on after as many calls of UnpauseGame
  void UnpauseGame() { Count(-1); }
  void DontControll();  // looking away pauses nothing for a fifth of a second: an advert has just closed
  void OnFocus(bool focused);
  bool IsPaused() const { return m_IsPaused; }

  bool m_PauseInLossFocus = true;  // off on the desktop, where a window in the background plays on

 protected:
  void OnCreate() override;

 private:
  friend class Drav::YandexMuteDebugWindow;
  engine::Task<void> ListenToAds();
  engine::Routine ControllAgain();
  void Count(int callers);
  void Apply();

  int m_Callers = 0;
  bool m_IsPaused = false, m_CanControll = true, m_PausedIsMe = false;
  bool m_PreviousPauseValue = false, m_PreviousMuteValue = false, m_PreviousGameplayValue = false;
};

}  // namespace Vandor::Yandex::Setup

namespace Drav {
using Vandor::Yandex::Setup::YandexMute;
}
