#include "app/audio_volume.h"

#include "app/settings.h"
#include "foundation/game_events.h"
#include "foundation/game_settings.h"

namespace Drav::GameSettings {

using Events::GameEvents;

DESCRIBE(AudioVolumeHandler::AudioConfig) { FIELDS(Channel, audioSource); }
DESCRIBE(AudioVolumeHandler) { FIELDS(HadlerVolume, AudioSources); }
DESCRIBE(AudioLatePlayable) { FIELDS(m_AudioSources, m_PlayOnLateInitialize); }

void AudioVolumeHandler::OnCreate() {
  GameEvents::OnAudioVolumeChanged.Add(this, &AudioVolumeHandler::Apply);
  for (AudioChannel channel : {AudioChannel::Default, AudioChannel::Channel_1})
    Apply(Settings::GetAudioVolume(channel), channel);
}
void AudioVolumeHandler::Apply(float volume, AudioChannel channel) {
  for (AudioConfig& config : AudioSources)
    if (config.Channel == channel && config.audioSource) config.audioSource->volume(HadlerVolume * volume);
}
void AudioVolumeHandler::AddSource(AudioSourceWrapper& source, AudioChannel channel) {
  source.volume(HadlerVolume * Settings::GetAudioVolume(channel));
  AudioSources.push_back({channel, source});
}

void AudioLatePlayable::InitializeLate() {
  if (!m_PlayOnLateInitialize) return;
  for (auto& source : m_AudioSources)
    if (source) source->Play();
}

}  // namespace Drav::GameSettings
