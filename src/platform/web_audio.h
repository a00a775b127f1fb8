#pragma once
// Sound that a web page could play in place of the engine: the radio and the police siren. No page plays it yet. The
// engine does, also in a browser.
#include "engine/core/random.h"
#include "engine/scene/content.h"
#include "foundation/audio/audio_wrapper.h"

namespace Web::Audio {

using Kelto::AudioWrapper::AudioClipPointer;

struct AudioConstants {
  static constexpr float Largest = std::numeric_limits<float>::max();
  static constexpr float MIN_VOLUME = 0, MAX_VOLUME = 1, MIN_PITCH = 0.5f, MAX_PITCH = 4;
  static constexpr float MIN_CONE_OUTER_GAIN = 0, MAX_CONE_OUTER_GAIN = 1;
  static constexpr float MIN_ROLLOFF_FACTOR = 0, MAX_ROLLOFF_FACTOR_WITH_LINEAR = 1,
                         MAX_ROLLOFF_FACTOR_WITH_INVERSE = Largest, MAX_ROLLOFF_FACTOR_WITH_EXPONENTIAL = Largest;
  static constexpr float MIN_MIN_DISTANCE = 0.1f, MAX_MIN_DISTANCE = Largest;
  static constexpr float MIN_MAX_DISTANCE = 0.1f, MAX_MAX_DISTANCE = Largest;
  // The page's names for the models, by their numbers.
  static constexpr const char* PENNING_MODEL[] = {"HRTF", "EqualPower"};
  static constexpr const char* DISTANCE_MODEL[] = {"linear", "inverse", "exponential"};
};

class WebAudioClipData {  // one file of the database
  CLASS(WebAudioClipData, void)
 public:
  std::string Id, Key, FileName, FileExtension, RelativePath;
  int64_t FileSize = 0;
  float Length = -1;  // seconds; -1: unknown
  bool StreamingAssetsPath = false;

  WebAudioClipData() = default;
  WebAudioClipData(std::string key, std::string relativePath, bool streamingAssetsPath);  // looks at the local file
  std::string FullLocalPath() const;
  std::string FullRemotePath() const;  // below the root that the remote setting "audio_variant" picks
  std::string FileSizeFormated() const;
  std::string ToString() const;
};

class WebAudioDataBase : public engine::Asset {
  CLASS(WebAudioDataBase, engine::Asset)
 public:
  // The asset "WebAudioData". Without one every sound of the engine is listed under its own name.
  static WebAudioDataBase* GetInstance();
  static void Forget();  // for tests

  std::string LocalStoragePath;
  int IndexRemotePath() const;  // -1 without roots
  std::string RemoteStoragePath() const;
  bool RemotePathsChanged();  // since it was last asked
  std::string GetNewFullLocalPath(const WebAudioClipData& data) const;
  std::string GetNewFullRemotePath(const WebAudioClipData& data) const;
  const WebAudioClipData* GetClipDataById(const std::string& webAudioClipId) const;
  std::vector<std::string> m_RemotePaths;
  std::vector<WebAudioClipData> m_AudioClips, m_AudioClipsFromStreamingAssets;

 private:
  int m_PreviousIndexRemotePath = -1;
};

class WebAudioClip final : public Kelto::AudioWrapper::AudioClipWrapper {
 public:
  static constexpr const char* TypeName = "WebAudioClip";
  std::string id;
  WebAudioClip() = default;
  explicit WebAudioClip(std::string id) : id(std::move(id)) {}
  const WebAudioClipData* Data() const;
  float length() const override;
  bool IsValid() const override { return !id.empty(); }
  std::string Name() const override { return id; }
  bool Equals(const AudioClipWrapper& other) const override;
  std::string ToString() const override { return "id clip: " + id; }
};

enum class PanningModel : uint8_t { HRTF = 0, EqualPower = 1 };
ENUM(PanningModel, HRTF, EqualPower)
enum class DistanceModel : uint8_t { Linear = 0, Inverse = 1, Exponential = 2 };
ENUM(DistanceModel, Linear, Inverse, Exponential)
struct PenningModelExtensions {
  static const char* ToString(PanningModel panningModel) { return AudioConstants::PENNING_MODEL[size_t(panningModel)]; }
};
struct DistanceModelExtensions {
  static const char* ToString(DistanceModel distanceModel) {
    return AudioConstants::DISTANCE_MODEL[size_t(distanceModel)];
  }
};

class WebAudioSource : public Kelto::AudioWrapper::AudioSourceWrapper {
  CLASS(WebAudioSource, AudioSourceWrapper)
 public:
  const std::string Id = engine::random.Guid();

  bool isPaused() const override { return m_IsPaused; }
  bool isPlaying() const override { return m_IsPlaying; }
  bool isDestroyed() const override { return m_IsDestroyed; }
  bool playOnAwake() const override { return m_PlayOnAwake; }
  void playOnAwake(bool value) override { m_PlayOnAwake = value; }
  bool mute() const override { return m_Mute; }
  void mute(bool value) override;
  bool loop() const override { return m_Loop; }
  void loop(bool value) override;
  engine::AudioChannel channel() const { return m_Channel; }
  void channel(engine::AudioChannel value) override;
  float volume() const override { return m_Volume; }
  void volume(float value) override;
  float pitch() const override { return m_Pitch; }
  void pitch(float value) override;
  bool is3d() const override { return m_Is3d; }
  void is3d(bool value) override;
  float minDistance() const override { return m_MinDistance; }
  void minDistance(float value) override { SetPanner(m_MinDistance, value); }
  float maxDistance() const override { return m_MaxDistance; }
  void maxDistance(float value) override { SetPanner(m_MaxDistance, value); }
  float rolloffFactor() const override { return m_RolloffFactor; }
  void rolloffFactor(float value) override { SetPanner(m_RolloffFactor, value); }
  float coneOuterGain() const override { return m_ConeOuterGain; }
  void coneOuterGain(float value) override { SetPanner(m_ConeOuterGain, value); }
  PanningModel panningModel() const { return m_PanningModel; }
  void panningModel(PanningModel value) { SetPanner(m_PanningModel, value); }
  DistanceModel distanceModel() const { return m_DistanceModel; }
  void distanceModel(DistanceModel value) { SetPanner(m_DistanceModel, value); }
  bool isManual3d() const { return m_isManual3d; }
  void isManual3d(bool value) { m_isManual3d = value; }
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
  void OnDestroy() override;

 private:
  friend class WebAudioController;
  bool Begin(const AudioClipPointer& audioClip, float volume, bool oneShot);
  void OnEndEventHandler(const std::string& webAudioSourceId);
  void SendPanner();
  template <class T> void SetPanner(T& field, T value) {
    if constexpr (std::is_floating_point_v<T>)
      if (!std::isfinite(value)) return;
    if (field == value) return;
    field = value;
    SendPanner();
  }

  engine::Event<> m_OnEnd;
  std::string m_Clip;  // its id
  bool m_IsPaused = false, m_IsPlaying = false, m_IsDestroyed = false, m_IsPlayingBeforePause = false;
  bool m_PlayOnAwake = false, m_Mute = false, m_Loop = false, m_Is3d = false, m_isManual3d = false;
  float m_Volume = 1, m_Pitch = 1, m_MinDistance = 1, m_MaxDistance = 500, m_RolloffFactor = 1, m_ConeOuterGain = 0;
  engine::AudioChannel m_Channel = engine::AudioChannel::Effects;
  PanningModel m_PanningModel = PanningModel::HRTF;
  DistanceModel m_DistanceModel = DistanceModel::Inverse;
};

// The calls to the page. The engine's audio answers them (web_audio_engine.cpp), unless UsePage sets another page.
class WebAudioPage {
 public:
  virtual ~WebAudioPage() = default;
  virtual void Play(WebAudioSource& source, const WebAudioClipData& clip, float volume, bool oneShot) = 0;
  virtual void Stop(WebAudioSource& source) = 0;
  virtual void Pause(WebAudioSource& source) = 0;
  virtual void UnPause(WebAudioSource& source) = 0;
  virtual void SetMute(WebAudioSource& source, bool mute) = 0;
  virtual void SetLoop(WebAudioSource& source, bool loop) = 0;
  virtual void SetVolume(WebAudioSource& source, float volume) = 0;
  virtual void SetPitch(WebAudioSource& source, float pitch) = 0;
  virtual void SetPannerAttributes(WebAudioSource& source) = 0;  // distances, roll-off, cone and models, as it has them
  virtual bool WantsPositions() const { return true; }
  virtual void SetPosition(WebAudioSource& source, const engine::Vec3& relativePosition) = 0;
  virtual void SetMaster(bool mute, bool pause, float volume) = 0;
};
std::unique_ptr<WebAudioPage> MakeEngineAudioPage();

class WebAudioController : public engine::Component {
  CLASS(WebAudioController, engine::Component)
 public:
  static WebAudioController& Instance();
  static bool MasterMute() { return s_Mute; }
  static void MasterMute(bool value) { SetMaster(s_Mute, value); }
  static bool MasterPause() { return s_Pause; }
  static void MasterPause(bool value) { SetMaster(s_Pause, value); }
  static float MasterVolume() { return s_Volume; }
  static void MasterVolume(float value) {
    if (!engine::Approximately(s_Volume, ClampVolume(value))) SetMaster(s_Volume, ClampVolume(value));
  }
  static float ClampVolume(float volume) {
    return std::clamp(volume, AudioConstants::MIN_VOLUME, AudioConstants::MAX_VOLUME);
  }
  static float ClampPitch(float pitch) {
    return std::clamp(pitch, AudioConstants::MIN_PITCH, AudioConstants::MAX_PITCH);
  }
  static engine::SceneObject* ListenerCamera();  // the one that was set, else what the engine hears with
  static void ListenerCamera(engine::SceneObject* camera) { Instance().m_MainCamera = camera; }
  static inline engine::Event<const std::string&> OnEndAudioSource;  // the id of the source
  static WebAudioPage& Page();
  static void UsePage(std::unique_ptr<WebAudioPage> page) { s_Page = std::move(page); }

  static void Reg(WebAudioSource& webAudioSourse);
  static void UnReg(WebAudioSource& webAudioSourse);
  static void Play(WebAudioSource& webAudioSourse, const WebAudioClip& clip, float volume, bool oneShot);
  static void SetPosition(WebAudioSource& webAudioSourse, const engine::Vec3& relativePosition);
  static void SetPositionRelativeToCamera(WebAudioSource& webAudioSourse);  // of a playing source that has a place
  static void MarkAs3dSource(WebAudioSource& webAudioSourse);
  static void UnMarkAs3dSource(WebAudioSource& webAudioSourse) { SetPosition(webAudioSourse, {}); }
  static void SetAsFinished(const std::string& webAudioSourseId) { OnEndAudioSource(webAudioSourseId); }
  static void SetLogStatus(const std::string& webAudioSourseId, bool logging);
  static bool GetLogStatus(const std::string& webAudioSourseId);
  static void ConsoleLogError(const std::string& message);
  static void ConsoleLogError(const std::string& webAudioSourseId, const std::string& message);  // if its log is on

 private:
  struct WebAudioSourceCache {
    engine::Ref<WebAudioSource> AudioSourse;
    bool Logging = false;
  };
  template <class T> static void SetMaster(T& field, T value) {
    if (field == value) return;
    field = value;
    Page().SetMaster(s_Mute, s_Pause, s_Volume);
  }
  engine::Routine UpdateSourcesPosition();
  bool HasPositionedSource() const;

  static inline engine::Ref<WebAudioController> m_Instance;
  static inline std::unique_ptr<WebAudioPage> s_Page;
  static inline bool s_Mute = false, s_Pause = false;
  static inline float s_Volume = 1;
  std::map<std::string, WebAudioSourceCache> m_AudioSources;
  engine::Ref<engine::SceneObject> m_MainCamera;
  engine::RoutineHandle m_UpdateSourcesPositionSteprun;
};

// The page reports the end of a playback to the object of this name.
class WebAudioCallbacks : public engine::Component {
  CLASS(WebAudioCallbacks, engine::Component)
 public:
  void AudioSourcesFinished(std::string webAudioSourceId) { WebAudioController::SetAsFinished(webAudioSourceId); }
};

}  // namespace Web::Audio

namespace Drav {
using Web::Audio::WebAudioClip;
using Web::Audio::WebAudioController;
using Web::Audio::WebAudioSource;
}  // namespace Drav
