/*
 * Runs the foldable strip of radio buttons: a press goes to the shared Radio, and UpdateView then
 * reads the mute state back from it for the icon.
 */
#include "level/ui/radio_panel.h"

#include "level/music/radio.h"
#include "level/ui/gameplay_ui_events.h"

namespace Drav::Gameplay::UI {

DESCRIBE(RadioPanel) {
  FIELDS(m_ButtonToggle, m_ButtonMute, m_ButtonNext, m_ButtonPrevious, m_Content, m_CloseContentAnimator);
}

void RadioPanel::OnStart() {
  m_Content->SetActive(false);
  m_Radio = EntryPoint::Get<RadioSystem::Radio>();
  m_ButtonToggle->OnClick.Add(this, &RadioPanel::Toggle);
  m_ButtonMute->OnClick.Add(this, [this] {
    if (m_Radio->IsMute())
      m_Radio->Unmute();
    else
      m_Radio->Mute();
    UpdateView();
  });
  m_ButtonNext->OnClick.Add(this, [this] {
    m_Radio->Next();
    UpdateView();
  });
  m_ButtonPrevious->OnClick.Add(this, [this] {
    m_Radio->Previous();
    UpdateView();
  });
  GameplayUiEvents::OnUnpauseEvent.Add(this, [this] { m_Content->SetActive(false); });
}
void RadioPanel::Toggle() {
  if (!m_Content->ActiveSelf()) {
    m_Content->SetActive(true);
    // The phone can mute the same radio, so the icon is brought up to date on opening.
    UpdateView();
  } else {
    // Hidden in the callback, since hiding at once would cut the closing animation off.
    m_CloseContentAnimator->Play({}, {}, [this] { m_Content->SetActive(false); });
  }
}
void RadioPanel::UpdateView() { m_ButtonMute->SetText(m_Radio->IsMute() ? "<icon=silent>" : "<icon=sound>"); }

}  // namespace Drav::Gameplay::UI
