#include "level/music/radio.h"

#include "foundation/timers.h"
#include "foundation/utility.h"

namespace Drav::Gameplay::RadioSystem {

DESCRIBE(RadioList) { FIELDS(Clips); }
DESCRIBE(Radio) {
  FIELDS(PlayOnStart, m_AudioSource, m_RadioList);
  FIELD(m_OtherMusic).Optional();
}

void Radio::Initialize() {
  m_CurrentIndex = 0;
  m_AudioSource->OnEnd().Add(this, [this] {
    if (IsOff())
      IsStopped = true;
    else
      Next();
  });
  if (m_OtherMusic) {
    if (!PlayOnStart) SwitchOff();
    m_OtherMusic->OnChangeIsStopped.Add(this, [this](bool stopped) {
      if (!stopped) SwitchOff();
    });
  }
  if (PlayOnStart) Play();
}

void Radio::SwitchOff() {  // as after a long mute
  m_SteprunWaitUnmute.Stop();
  m_AudioSource->mute(true);
  m_AudioSource->Stop();
  IsStopped = true;
}

void Radio::Play() {
  if (m_RadioList->Clips.empty()) return;
  m_AudioSource->clip(std::make_shared<WebAudioClip>(m_RadioList->Clips[size_t(m_CurrentIndex)].Name()));
  m_AudioSource->Play();
  if (m_OtherMusic && !IsOff()) m_OtherMusic->Pause(false);
}

void Radio::Stop() {
  m_AudioSource->clip(nullptr);
  m_AudioSource->Stop();
}

void Radio::Skip(int songs, const char* cooldown) {
  int count = int(m_RadioList->Clips.size());
  if (count == 0 || !Utility::IsCooldownPassed(cooldown, 0.5f, false)) return;
  m_CurrentIndex = (m_CurrentIndex + songs + count) % count;
  if (m_OtherMusic && IsOff()) {  // who picks a song wants to hear it
    m_SteprunWaitUnmute.Stop();
    m_AudioSource->mute(false);
    IsStopped = false;
  }
  Play();
}

void Radio::Mute() {
  if (PlaysOtherMusic()) return m_OtherMusic->Pause(true);
  m_AudioSource->mute(true);
  m_SteprunWaitUnmute.Stop();
  auto stop = [this] {
    IsStopped = true;
    m_AudioSource->Stop();
  };
  m_SteprunWaitUnmute = InvokeDelay::Delay(this, stop, 5);
}

void Radio::Unmute() {
  m_AudioSource->mute(false);
  m_SteprunWaitUnmute.Stop();
  if (std::exchange(IsStopped, false)) Play();
}

}  // namespace Drav::Gameplay::RadioSystem
