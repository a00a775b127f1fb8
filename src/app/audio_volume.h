#pragma once
// The settings set the volumes of the mixer's channels, so every source obeys them. A source is an effect unless it is
// put on another channel.

#include "app/entry_point.h"
#include "app/settings.h"
#include "foundation/audio/audio_wrapper.h"

namespace Drav {

constexpr engine::AudioChannel MixerChannel(AudioChannel channel) {
  return channel == AudioChannel::Channel_1 ? engine::AudioChannel::Music : engine::AudioChannel::Effects;
}

}  // namespace Drav

namespace Drav::GameSettings {

// Puts sources on a channel, at a share of its volume.
class AudioVolumeHandler : public engine::Component {
  CLASS(AudioVolumeHandler, engine::Component)
 public:
  struct AudioConfig {
    CLASS(AudioConfig, void)
    AudioChannel Channel = AudioChannel::Default;
    engine::Ref<AudioSourceWrapper> audioSource;
  };
  float HadlerVolume = 1;
  void AddSource(AudioSourceWrapper& source, AudioChannel channel);

 protected:
  void OnCreate() override;

 private:
  void Apply(const AudioConfig& config) const;
  std::vector<AudioConfig> AudioSources;
};

// Starts sounds when all managers of the scene are ready.
class AudioLatePlayable : public engine::Component, public IInitializableLate {
  CLASS(AudioLatePlayable, engine::Component)
 public:
  void InitializeLate() override;
  bool IsInitialized() const override { return true; }

 private:
  std::vector<engine::Ref<AudioSourceWrapper>> m_AudioSources;
  bool m_PlayOnLateInitialize = true;
};

}  // namespace Drav::GameSettings
