#pragma once
// The car radio of a level: songs one after the other.
#include "app/entry_point.h"
#include "level/music/music_player.h"
#include "platform/web_audio.h"

namespace Drav::Gameplay::RadioSystem {

class RadioList : public engine::Asset {
  CLASS(RadioList, engine::Asset)
 public:
  std::vector<engine::ClipRef> Clips;
};

class Radio : public engine::Component, public IInitializable {
  CLASS(Radio, engine::Component)
 public:
  bool PlayOnStart = false, IsStopped = false;
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool IsMute() const { return IsOff() && !PlaysOtherMusic(); }  // as the player hears it

  void Play();
  void Stop();
  void Next() { Skip(1, "Radio_Next"); }
  void Previous() { Skip(-1, "Radio_Previous"); }
  void Mute();    // whatever is heard; after five seconds the song stops, and begins anew with Unmute
  void Unmute();  // what was silenced

 private:
  bool IsOff() const { return m_AudioSource && m_AudioSource->mute(); }
  bool PlaysOtherMusic() const { return m_OtherMusic && !m_OtherMusic->IsStopped(); }
  void Skip(int songs, const char* cooldown);
  void SwitchOff();
  engine::Ref<AudioSourceWrapper> m_AudioSource;
  engine::Ref<RadioList> m_RadioList;
  engine::Ref<MusicPlayer> m_OtherMusic;  // never heard together with it: whichever starts silences the other
  int m_CurrentIndex = 0;
  engine::RoutineHandle m_SteprunWaitUnmute;
};

}  // namespace Drav::Gameplay::RadioSystem
