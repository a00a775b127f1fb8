#pragma once
// The sound source and clip through which all game code plays sound. Behind it stands either the engine's own audio
// (TesselAudioSource) or the one of the web page (web_audio.h); which one is a matter of the object's components.
#include "engine/audio/audio.h"

namespace Kelto::AudioWrapper {

class AudioClipWrapper {
 public:
  virtual ~AudioClipWrapper() = default;
  virtual float length() const = 0;  // seconds
  virtual bool IsValid() const = 0;
  virtual std::string Name() const = 0;
  virtual bool Equals(const AudioClipWrapper& other) const = 0;
  virtual std::string ToString() const = 0;
};
using AudioClipPointer = std::shared_ptr<const AudioClipWrapper>;
bool SameClip(const AudioClipPointer& a, const AudioClipPointer& b);

class TesselAudioClip final : public AudioClipWrapper {
 public:
  static constexpr const char* TypeName = "TesselAudioClip";
  TesselAudioClip() = default;
  explicit TesselAudioClip(engine::ClipRef clip) : _clip(std::move(clip)) {}
  float length() const override { return _clip ? _clip->Length() : 0; }
  bool IsValid() const override { return bool(_clip); }
  std::string Name() const override { return _clip.Name(); }
  bool Equals(const AudioClipWrapper& other) const override;
  std::string ToString() const override { return "Tessel Clip: " + (_clip ? _clip->Name() : "null"); }
  const engine::ClipRef& GetNativeClip() const { return _clip; }

 private:
  engine::ClipRef _clip;
};

// A clip that content assigns: written as its name.
class AudioClipContainer {
 public:
  AudioClipContainer() = default;
  explicit AudioClipContainer(engine::ClipRef clip) : _tesselClip(std::move(clip)) {}
  AudioClipPointer Clip() const;  // none without a name
  bool IsNull() const { return !_tesselClip; }
  friend bool operator==(const AudioClipContainer&, const AudioClipContainer&) = default;
  static const engine::CustomValue& Custom() { return engine::ClipRef::Custom(); }  // the clip is the only member

 private:
  engine::ClipRef _tesselClip;
};

class AudioSourceWrapper : public engine::Component {
  CLASS(AudioSourceWrapper, engine::Component)
 public:
  virtual bool isPaused() const = 0;
  virtual bool isPlaying() const = 0;
  virtual bool isDestroyed() const = 0;
  virtual bool playOnAwake() const = 0;
  virtual void playOnAwake(bool value) = 0;
  virtual bool mute() const = 0;
  virtual void mute(bool value) = 0;
  virtual bool loop() const = 0;
  virtual void loop(bool value) = 0;
  virtual void channel(engine::AudioChannel value) = 0;  // whose volume setting applies; Effects by default
  virtual float volume() const = 0;                      // 0 to 1; the channel's volume comes on top
  virtual void volume(float value) = 0;
  virtual float pitch() const = 0;
  virtual void pitch(float value) = 0;
  virtual bool is3d() const = 0;
  virtual void is3d(bool value) = 0;
  virtual float minDistance() const = 0;  // of full volume
  virtual void minDistance(float value) = 0;
  virtual float maxDistance() const = 0;  // where it stops getting quieter
  virtual void maxDistance(float value) = 0;
  virtual float rolloffFactor() const = 0;
  virtual void rolloffFactor(float value) = 0;
  virtual float coneOuterGain() const = 0;
  virtual void coneOuterGain(float value) = 0;
  virtual AudioClipPointer clip() const = 0;
  virtual void clip(AudioClipPointer value) = 0;
  virtual engine::Event<>& OnEnd() = 0;  // a Play without loop reached its end

  virtual void Play() = 0;                                          // `clip` from its start
  virtual void PlayOneShot(const AudioClipPointer& audioClip) = 0;  // on top of whatever plays; without an end event
  virtual void PlayOneShot(const AudioClipPointer& audioClip, float volumeScale) = 0;
  virtual void Pause() = 0;
  virtual void UnPause() = 0;
  virtual void Stop() = 0;  // without an end event

  void PlayOneShot(const AudioClipContainer& container, bool returnIfNull = false);
  void PlayOneShot(const AudioClipContainer& container, float volumeScale, bool returnIfNull = false);
};

class TesselAudioSource final : public AudioSourceWrapper {
  CLASS(TesselAudioSource, AudioSourceWrapper)
 public:
  bool isPaused() const override { return _isPaused; }
  bool isPlaying() const override { return _audioSource && _audioSource->IsPlaying(); }
  bool isDestroyed() const override { return _isDestroyed; }
  bool playOnAwake() const override { return _audioSource && _audioSource->PlayOnAwake; }
  void playOnAwake(bool value) override;
  bool mute() const override { return _audioSource && _audioSource->Mute; }
  void mute(bool value) override;
  bool loop() const override { return _audioSource && _audioSource->Loop; }
  void loop(bool value) override;
  void channel(engine::AudioChannel value) override;
  float volume() const override { return _audioSource ? _audioSource->Volume : 0; }
  void volume(float value) override;
  float pitch() const override { return _audioSource ? _audioSource->Pitch : 1; }
  void pitch(float value) override;
  bool is3d() const override { return _audioSource && _audioSource->SpatialBlend > 0.5f; }
  void is3d(bool value) override;
  float minDistance() const override { return _audioSource ? _audioSource->MinDistance : 1; }
  void minDistance(float value) override;
  float maxDistance() const override { return _audioSource ? _audioSource->MaxDistance : 500; }
  void maxDistance(float value) override;
  float rolloffFactor() const override;  // 2: logarithmic, 1: anything else
  void rolloffFactor(float value) override;
  float coneOuterGain() const override { return 0; }
  void coneOuterGain(float) override {}
  AudioClipPointer clip() const override { return _audioSource ? _cachedClip : nullptr; }
  void clip(AudioClipPointer value) override;
  engine::Event<>& OnEnd() override { return _onEnd; }

  using AudioSourceWrapper::PlayOneShot;
  void Play() override;
  void PlayOneShot(const AudioClipPointer& audioClip) override { PlayOneShot(audioClip, 1.f); }
  void PlayOneShot(const AudioClipPointer& audioClip, float volumeScale) override;
  void Pause() override;
  void UnPause() override;
  void Stop() override;
  engine::AudioSource* Native() const { return _audioSource.get(); }

 protected:
  void OnCreate() override;
  void OnDisable() override { Stop(); }
  void OnDestroy() override { _isDestroyed = true; }

 private:
  bool CanPlay() const { return _audioSource && Enabled() && Object().ActiveSelf(); }

  engine::Ref<engine::AudioSource> _audioSource;
  engine::Event<> _onEnd;
  AudioClipPointer _cachedClip;
  bool _isPaused = false, _isDestroyed = false;
};

// Converts a clip to the class of one back end. When it is of another class, the log says so.
class AudioClipWrapperHelper {
 public:
  template <class T>
  static bool TryConvert(const AudioClipPointer& wrapper, std::shared_ptr<const T>& clip, bool enableLog = true) {
    clip = std::dynamic_pointer_cast<const T>(wrapper);
    if (!clip && enableLog) LogFailure(T::TypeName, wrapper == nullptr);
    return clip != nullptr;
  }
  template <class T>
  static bool TryConvert(const AudioClipContainer* container, std::shared_ptr<const T>& clip, bool enableLog = true) {
    clip = nullptr;
    if (container && TryConvert(container->Clip(), clip, enableLog)) return true;
    LogContainerFailure(T::TypeName, container == nullptr);
    return false;
  }

 private:
  static void LogFailure(const char* type, bool isNull);
  static void LogContainerFailure(const char* type, bool isNull);
};

}  // namespace Kelto::AudioWrapper

namespace Drav {
using Kelto::AudioWrapper::AudioClipContainer;
using Kelto::AudioWrapper::AudioClipPointer;
using Kelto::AudioWrapper::AudioSourceWrapper;
using Kelto::AudioWrapper::TesselAudioSource;
}  // namespace Drav
