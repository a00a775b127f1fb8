#pragma once
// The sources of the car radio and of the police siren. Each plays through an engine source of its own, and the master
// switches silence or hold everything that is heard.
#include "engine/core/random.h"
#include "foundation/audio/audio_wrapper.h"

namespace Web::Audio {

using Kelto::AudioWrapper::AudioClipPointer;

struct AudioConstants {
  static constexpr float Largest = std::numeric_limits<float>::max();
  static constexpr float MIN_VOLUME = 0, MAX_VOLUME = 1, MIN_PITCH = 0.5f, MAX_PITCH = 4;
  static constexpr float MIN_MIN_DISTANCE = 0.1f, MAX_MIN_DISTANCE = Largest;
  static constexpr float MIN_MAX_DISTANCE = 0.1f, MAX_MAX_DISTANCE = Largest;
};

class WebAudioClip final : public Kelto::AudioWrapper::AudioClipWrapper {
 public:
  static constexpr const char* TypeName = "WebAudioClip";
  std::string id;  // the name of one of the engine's clips
  WebAudioClip() = default;
  explicit WebAudioClip(std::string id) : id(std::move(id)) {}
  float length() const override;
  bool IsValid() const override { return !id.empty(); }
  bool Equals(const AudioClipWrapper& other) const override;
  std::string ToString() const override { return "id clip: " + id; }
};

enum class DistanceModel : uint8_t { Linear = 0, Inverse = 1, Exponential = 2 };
ENUM(DistanceModel, Linear, Inverse, Exponential)

class WebAudioSource : public Kelto::AudioWrapper::AudioSourceWrapper {
  CLASS(WebAudioSource, AudioSourceWrapper)
 public:
  bool isPaused() const override { return m_IsPaused; }
  bool isPlaying() const override { return m_IsPlaying; }
  bool isDestroyed() const override { return m_IsDestroyed; }
  bool playOnAwake() const override { return m_PlayOnAwake; }
  void playOnAwake(bool value) override { m_PlayOnAwake = value; }
  bool mute() const override { return m_Mute; }
  void mute(bool value) override { Set(m_Mute, value); }
  bool loop() const override { return m_Loop; }
  void loop(bool value) override { Set(m_Loop, value); }
  void channel(engine::AudioChannel value) override { Set(m_Channel, value); }
  float volume() const override { return m_Volume; }
  void volume(float value) override;
  float pitch() const override { return m_Pitch; }
  void pitch(float value) override;
  bool is3d() const override { return m_Is3d; }
  void is3d(bool value) override { Set(m_Is3d, value); }
  float minDistance() const override { return m_MinDistance; }
  void minDistance(float value) override { Set(m_MinDistance, value); }
  float maxDistance() const override { return m_MaxDistance; }
  void maxDistance(float value) override { Set(m_MaxDistance, value); }
  float rolloffFactor() const override { return m_RolloffFactor; }
  void rolloffFactor(float value) override { Set(m_RolloffFactor, value); }
  float coneOuterGain() const override { return m_ConeOuterGain; }
  void coneOuterGain(float value) override { Set(m_ConeOuterGain, value); }
  DistanceModel distanceModel() const { return m_DistanceModel; }
  void distanceModel(DistanceModel value) { Set(m_DistanceModel, value); }
  AudioClipPointer clip() const override;
  void clip(AudioClipPointer value) override;
  engine::Event<>& OnEnd() override { return m_OnEnd; }  // also each time a loop is reported to have ended

  using AudioSourceWrapper::PlayOneShot;
  void Play() override;
  void PlayOneShot(const AudioClipPointer& audioClip) override { PlayOneShot(audioClip, 1.f); }
  void PlayOneShot(const AudioClipPointer& audioClip, float volumeScale) override;
  void Pause() override;
  void UnPause() override;
  void Stop() override;

 protected:
  void OnCreate() override;
  void OnDisable() override { Stop(); }
  void OnDestroy() override { m_IsDestroyed = true; }

 private:
  void Begin(const AudioClipPointer& audioClip, float volume, bool oneShot);
  void End();
  void Apply();
  template <class T> void Set(T& field, T value) {
    if constexpr (std::is_floating_point_v<T>)
      if (!std::isfinite(value)) return;
    if (std::exchange(field, value) != value) Apply();
  }

  engine::Ref<engine::AudioSource> m_Native;  // from the first sound on
  engine::Event<> m_OnEnd;
  std::string m_Clip;  // its id
  bool m_IsPaused = false, m_IsPlaying = false, m_IsDestroyed = false, m_IsPlayingBeforePause = false;
  bool m_PlayOnAwake = false, m_Mute = false, m_Loop = false, m_Is3d = false;
  float m_Volume = 1, m_Pitch = 1, m_MinDistance = 1, m_MaxDistance = 500, m_RolloffFactor = 1, m_ConeOuterGain = 0;
  engine::AudioChannel m_Channel = engine::AudioChannel::Effects;
  DistanceModel m_DistanceModel = DistanceModel::Inverse;
};

struct WebAudioController {  // of everything that is heard
  static bool MasterMute() { return engine::audio.Mute; }
  static void MasterMute(bool value) { engine::audio.Mute = value; }
  static bool MasterPause() { return engine::audio.Pause; }
  static void MasterPause(bool value) { engine::audio.Pause = value; }
  static float MasterVolume() { return engine::audio.Volume; }
  static void MasterVolume(float value) {
    engine::audio.Volume = std::clamp(value, AudioConstants::MIN_VOLUME, AudioConstants::MAX_VOLUME);
  }
};

}  // namespace Web::Audio

namespace Drav {
using Web::Audio::WebAudioClip;
using Web::Audio::WebAudioController;
using Web::Audio::WebAudioSource;
}  // namespace Drav
