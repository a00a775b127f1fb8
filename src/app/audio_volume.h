#pragma once
// Sound sources that follow the volume settings.

#include "app/entry_point.h"
#include "app/settings.h"
#include "foundation/audio/audio_wrapper.h"

namespace Drav::GameSettings {

// Keeps the volume of a scene's sound sources in step with the settings.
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
  void Apply(float volume, AudioChannel channel);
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
