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
    if (!IsOff()) return Next();
    m_CurrentIndex = (m_CurrentIndex + 1) % int(m_RadioList->Clips.size());  // to be heard when he switches it on
    IsStopped = true;
  });
  if (m_OtherMusic) {
    if (!PlayOnStart) SwitchOff();
    m_OtherMusic->OnChangeIsStopped.Add(this, [this](bool stopped) {
      if (!stopped) SwitchOff();
    });
  }
  if (PlayOnStart) Play();
}

void Radio::SwitchOff() {  // without a song, Unmute turns the other music on instead
  m_SteprunWaitUnmute.Stop();
  m_AudioSource->mute(true);
  Stop();
  IsStopped = true;
}

void Radio::Play() {
  if (m_RadioList->Clips.empty()) return;
  m_AudioSource->clip(std::make_shared<WebAudioClip>(m_RadioList->Clips[size_t(m_CurrentIndex)].Name()));
  m_AudioSource->Play();
  if (m_OtherMusic && !IsOff()) m_OtherMusic->GiveWay();
}

void Radio::Stop() {
  m_AudioSource->clip(nullptr);
  m_AudioSource->Stop();
}

void Radio::Skip(int songs, const char* cooldown) {
  int count = int(m_RadioList->Clips.size());
  if (count == 0 || !Utility::IsCooldownPassed(cooldown, 0.5f, false)) return;
  // The town's music and the radio have the same songs in the same order.
  if (m_OtherMusic && !m_AudioSource->clip()) m_CurrentIndex = m_OtherMusic->CurrentTrackIndex();
  m_CurrentIndex = (m_CurrentIndex + songs + count) % count;
  if (m_OtherMusic && IsOff()) {  // a player who picks a song wants to hear it
    m_SteprunWaitUnmute.Stop();
    m_AudioSource->mute(false);
    IsStopped = false;
  }
  Play();
}

void Radio::Mute() {
  const bool playedOther = PlaysOtherMusic();
  if (m_OtherMusic) m_OtherMusic->Pause(true);  // and stays so in the next level
  if (playedOther) return;
  m_AudioSource->mute(true);
  m_SteprunWaitUnmute.Stop();
  auto stop = [this] {
    IsStopped = true;
    m_AudioSource->Stop();
  };
  m_SteprunWaitUnmute = InvokeDelay::Delay(this, stop, 5);
}

void Radio::Unmute() {
  if (m_OtherMusic && !m_AudioSource->clip()) return m_OtherMusic->UnPause(true);
  m_AudioSource->mute(false);
  m_SteprunWaitUnmute.Stop();
  if (std::exchange(IsStopped, false)) return Play();
  if (m_OtherMusic) m_OtherMusic->GiveWay();
}

}  // namespace Drav::Gameplay::RadioSystem
