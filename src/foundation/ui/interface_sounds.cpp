/*
 * Plays interface sounds by name through one audio source that outlives its scene. OnCreate
 * connects the engine's sound event to Play, which drops quick repeats.
 */
#include "foundation/ui/interface_sounds.h"

#include "engine/ui/events.h"

namespace Drav {

DESCRIBE(InterfaceSounds) { d.Needs<engine::AudioSource>(); }

void InterfaceSounds::OnCreate() {
  if (RemoveIfSurplus()) return;
  SetDontDestroyOnLoad();
  m_Source = Get<engine::AudioSource>();
  m_Source->Channel = engine::AudioChannel::Interface;
  engine::ui::events.OnSound.Add(this, [](const std::string& sound) { Play(sound); });
  engine::audioClips.Prepare("interface/").Detach();
}

void InterfaceSounds::Play(const std::string& sound) {
  InterfaceSounds& sounds = Instance();
  double now = engine::loop.Time.Real;
  // A dropped repeat doesn't move m_LastTime: with a request every 30 ms, those at 0 and 60 ms
  // play and the one at 30 is dropped.
  if (sound == sounds.m_Last && now - sounds.m_LastTime < 0.04) return;  // a held key would rattle
  sounds.m_Last = sound;
  sounds.m_LastTime = now;
  if (engine::AudioClip* clip = engine::audioClips.Find(sound)) sounds.m_Source->PlayOneShot(clip);
}

}  // namespace Drav
