// The page's part, played by the engine's own audio: each source gets an engine source on its object.
#include "platform/web_audio.h"

namespace Web::Audio {

namespace {

class EngineAudioPage final : public WebAudioPage {
 public:
  void Play(WebAudioSource& source, const WebAudioClipData& clip, float volume, bool oneShot) override {
    engine::AudioSource& native = Native(source);
    engine::ClipRef sound(clip.RelativePath);
    if (!sound) return;
    if (oneShot && native.IsPlaying()) return native.PlayOneShot(sound.get(), volume);
    native.Clip = sound;
    Apply(source, native);
    native.Volume = volume;
    native.Loop = source.loop() && !oneShot;
    native.Play();
  }
  void Stop(WebAudioSource& source) override { Native(source).Stop(); }
  void Pause(WebAudioSource& source) override { Native(source).SetPaused(true); }
  void UnPause(WebAudioSource& source) override { Native(source).SetPaused(false); }
  void SetMute(WebAudioSource& source, bool) override { Update(source); }
  void SetLoop(WebAudioSource& source, bool) override { Update(source); }
  void SetVolume(WebAudioSource& source, float) override { Update(source); }
  void SetPitch(WebAudioSource& source, float) override { Update(source); }
  void SetPannerAttributes(WebAudioSource& source) override { Update(source); }
  bool WantsPositions() const override { return false; }  // the engine knows where its objects are
  void SetPosition(WebAudioSource&, const engine::Vec3&) override {}
  void SetMaster(bool mute, bool pause, float volume) override {
    engine::audio.Mute = mute;
    engine::audio.Pause = pause;
    engine::audio.Volume = volume;
  }

 private:
  engine::AudioSource& Native(WebAudioSource& source) {
    engine::Ref<engine::AudioSource>& native = m_Sources[source.Id];
    if (!native) {
      std::erase_if(m_Sources, [&](const auto& entry) { return !entry.second && entry.first != source.Id; });
      native = source.Object().Add<engine::AudioSource>();
      native->OnEnd.Add(&source, [id = source.Id] { WebAudioController::SetAsFinished(id); });
    }
    return *native;
  }
  void Update(WebAudioSource& source) {
    auto found = m_Sources.find(source.Id);
    if (found != m_Sources.end() && found->second) Apply(source, *found->second);
  }
  static void Apply(const WebAudioSource& source, engine::AudioSource& native) {
    native.Channel = source.channel();
    native.Mute = source.mute();
    native.Loop = source.loop();
    native.Volume = source.volume();
    native.Pitch = source.pitch();
    native.SpatialBlend = source.is3d() ? 1 : 0;
    native.MinDistance = source.minDistance();
    native.MaxDistance = source.maxDistance();
    native.Rolloff = source.distanceModel() == DistanceModel::Linear ? engine::AudioRolloff::Linear
                                                                     : engine::AudioRolloff::Logarithmic;
  }
  std::map<std::string, engine::Ref<engine::AudioSource>> m_Sources;
};

}  // namespace

std::unique_ptr<WebAudioPage> MakeEngineAudioPage() { return std::make_unique<EngineAudioPage>(); }

}  // namespace Web::Audio
