#include "app/audio_volume.h"

namespace Drav::GameSettings {

DESCRIBE(AudioVolumeHandler::AudioConfig) { FIELDS(Channel, audioSource); }
DESCRIBE(AudioVolumeHandler) { FIELDS(HadlerVolume, AudioSources); }
DESCRIBE(AudioLatePlayable) { FIELDS(m_AudioSources, m_PlayOnLateInitialize); }

void AudioVolumeHandler::OnCreate() {
  for (const AudioConfig& config : AudioSources) Apply(config);
}
void AudioVolumeHandler::AddSource(AudioSourceWrapper& source, AudioChannel channel) {
  AudioSources.push_back({channel, source});
  Apply(AudioSources.back());
}
void AudioVolumeHandler::Apply(const AudioConfig& config) const {
  if (!config.audioSource) return;  // it was destroyed with its object
  config.audioSource->channel(MixerChannel(config.Channel));
  config.audioSource->volume(HadlerVolume);
}

void AudioLatePlayable::InitializeLate() {
  if (!m_PlayOnLateInitialize) return;
  for (auto& source : m_AudioSources) source->Play();
}

}  // namespace Drav::GameSettings
