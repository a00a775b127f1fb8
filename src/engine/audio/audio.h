#pragma once
// The sound of scenes: sources that play clips, a listener that hears them, and the mixer between them. Everything here
// keeps time without a sound card; a device only makes it audible.
#include "engine/audio/clip.h"
#include "engine/scene/scene.h"

namespace engine {

enum class AudioChannel : uint8_t { Effects, Music, Interface };
ENUM(AudioChannel, Effects, Music, Interface)

enum class AudioRolloff : uint8_t {
  Logarithmic,  // half as loud at twice the distance; from the far distance on it stays
  Linear,       // silent at the far distance
  Custom,       // along RolloffPoints; without points a curve that falls early and ends in silence
};
ENUM(AudioRolloff, Logarithmic, Linear, Custom)

struct VoiceState {
  float Gain = 1, Pitch = 1;
  Vec3 Direction;  // toward the source, as the listener sees it; its length, 0 to 1, says how clearly it comes from
                   // there
  bool Loop = false;
};

// Makes voices audible. Handles are above 0.
class AudioDevice {
 public:
  virtual ~AudioDevice() = default;
  virtual int Start(AudioClip& clip, const VoiceState& state, double offset) = 0;  // 0: no voice is free
  virtual void Change(int voice, const VoiceState& state) = 0;
  virtual double Offset(int voice) const = 0;  // seconds into the clip
  virtual void Stop(int voice) = 0;
  virtual void Finish(int voice) = 0;          // plays to its end by itself; the handle is gone
  virtual bool Plays() const { return true; }  // else it only waits for its successor
  virtual std::unique_ptr<AudioDevice> Successor() { return nullptr; }  // once this one can't be heard any more
};

class Audio {
 public:
  float Volume = 1;                    // of everything
  float ChannelVolume[3] = {1, 1, 1};  // by AudioChannel
  bool Mute = false, Pause = false;    // Pause: everything waits, and goes on where it was
  bool Hidden = false;                 // silent as long as nobody can see the game; it plays on

  void UseDevice(std::unique_ptr<AudioDevice> device);  // sounds that play continue there; nullptr: silence
  void FollowDevice();                                  // in each frame: goes on with the next one when it is lost
  AudioDevice* Device() const { return m_Device && m_Device->Plays() ? m_Device.get() : nullptr; }

 private:
  std::unique_ptr<AudioDevice> m_Device;
};
extern Audio audio;

// The ears, on the camera as a rule. Without one only sounds that come from nowhere are heard.
class AudioListener : public Component {
  CLASS(AudioListener, Component)
 public:
  static AudioListener* Current();
  const Vec3& Velocity() const { return m_Velocity; }

 protected:
  void OnEnable() override;
  void OnLateUpdate() override;

 private:
  Vec3 m_Last, m_Velocity;
};

class AudioSource : public Component {
  CLASS(AudioSource, Component)
 public:
  ClipRef Clip;
  float Volume = 1, Pitch = 1;
  bool Loop = false, Mute = false, PlayOnAwake = false;
  AudioChannel Channel = AudioChannel::Effects;
  float SpatialBlend = 0;  // 0: from nowhere, 1: from its place
  float DopplerLevel = 1;
  float MinDistance = 1, MaxDistance = 500;
  AudioRolloff Rolloff = AudioRolloff::Logarithmic;
  std::vector<Vec2> RolloffPoints;  // share of the far distance, loudness

  Event<> OnEnd;  // a clip that was played without Loop came to its end

  void Play();  // from the start
  void PlayAt(double seconds);
  // Begins at the same place of the engine's cycle that another source has reached, so that layers of one engine add up
  // instead of cancelling each other.
  void PlayInStep(const AudioSource& other);
  void PlayOneShot(AudioClip* clip, float volume = 1);  // on top of whatever plays
  void SetPaused(bool paused);
  void Stop();

  bool IsPlaying() const { return m_Main.Clip && !m_Paused; }
  bool IsPaused() const { return m_Main.Clip && m_Paused; }
  double Time() const;                       // seconds into the clip
  float Attenuation(float distance) const;   // 0 to 1
  VoiceState State(float volume = 1) const;  // as it is heard now

 protected:
  void OnEnable() override;
  void OnLateUpdate() override;
  void OnDisable() override;

 private:
  friend class Audio;
  struct Run {
    Ref<AudioClip> Clip;
    double Offset = 0, Waited = 0;
    float Volume = 1;
    int Voice = 0;
    bool Loop = false;
  };
  bool Advance(Run& run, double seconds);  // false: it came to its end
  void Sound(Run& run);
  void Silence(Run& run);
  void Leave(Run& run);  // for good

  Run m_Main;
  std::vector<Run> m_Shots;
  bool m_Paused = false;
  Vec3 m_Last, m_Velocity;
};

}  // namespace engine
