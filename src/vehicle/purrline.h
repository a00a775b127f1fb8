#pragma once
// The sound of an engine: looping layers for low, medium and high revs, each with and without load, cross-faded by the
// engine's speed and the throttle. It plays only near the camera.
#include "app/settings.h"
#include "engine/math/curve.h"
#include "foundation/audio/audio_wrapper.h"

namespace Kiv {

using Drav::AudioClipContainer;
using Drav::AudioSourceWrapper;

class CarController;

enum class GasPedalValue : int32_t { Simulated = 0, NotSimulated = 1 };
ENUM(GasPedalValue, Simulated, NotSimulated)
enum class EngineShake : int32_t { Off = 0, Random = 1, AllwaysOn = 2 };
ENUM(EngineShake, Off, Random, AllwaysOn)
enum class ShakeLenghtType : int32_t { Fix = 0, Random = 1 };
ENUM(ShakeLenghtType, Fix, Random)

bool IsCameraNear(const engine::Component& component, float distance);

class Purrline : public engine::Component {
  CLASS(Purrline, engine::Component)
 public:
  float volume = 1;  // relative to the other sounds of its channel
  Drav::AudioChannel m_Channel = Drav::AudioChannel::Default;
  engine::Ref<CarController> m_Vehicle;
  bool destroyAudioSources = true;  // silent layers stop
  GasPedalValue gasPedalValueSetting = GasPedalValue::Simulated;
  float gasPedalSimSpeed = 5.5f;
  float maxRPMLimit = 7000;
  float pitchMultiplier = 1;
  float optimisationLevel = 0.01f;  // what is quieter isn't heard
  float dopplerLevel = 1, spatialBlend = 1;
  engine::AudioRolloff audioRolloffMode = engine::AudioRolloff::Custom;
  float minDistance = 1, maxDistance = 50;
  bool useRPMLimit = true, enableReverseGear = true;
  float carMaxSpeedReverse = 55;
  engine::Ref<AudioSourceWrapper> audioSourceProtoform;
  EngineShake engineShakeSetting = EngineShake::Off;
  ShakeLenghtType shakeLenghtSetting = ShakeLenghtType::Fix;
  float shakeLength = 50, shakeVolumeChange = 0.35f, randomChance = 0.5f, _endRange = 1;

  // Curves run over the engine's speed, 0 to 1. Clips and curves that content leaves out come from `m_Engine`.
  AudioClipContainer idleClipContainer, lowOnClipContainer, lowOffClipContainer, medOnClipContainer,
      medOffClipContainer, highOnClipContainer, highOffClipContainer, maxRPMClipContainer, reversingClipContainer;
  engine::Curve idleVolCurve, idlePitchCurve, lowVolCurve, lowPitchCurve, medVolCurve, medPitchCurve, highVolCurve,
      highPitchCurve, maxRPMVolCurve, reversingVolCurve, reversingPitchCurve;
  engine::Ref<AudioSourceWrapper> engineIdle, lowOn, lowOff, medOn, medOff, highOn, highOff, maxRPM, reversing;

  // Written by whoever follows the car
  float engineCurrentRPM = 0, carCurrentSpeed = 1;
  bool gasPedalPressing = false, isShifting = false, isReversing = false;

  float gasPedalValue = 1, clipsValue = 0;
  bool isCameraNear = false;

  void PlayIdle() { Play(m_Idle); }
  void PlayLowOn() { Play(m_LowOn); }
  void PlayLowOff() { Play(m_LowOff); }
  void PlayMedOn() { Play(m_MedOn); }
  void PlayMedOff() { Play(m_MedOff); }
  void PlayHighOn() { Play(m_HighOn); }
  void PlayHighOff() { Play(m_HighOff); }
  void PlayRPMLimit() { Play(m_Limiter); }
  void PlayReverse() { Play(m_Reversing); }
  void StopSource(AudioSourceWrapper& source);
  void StopAllSources();
  void UpdateStartRange();
  AudioSourceWrapper* CreateSource(const AudioClipContainer& clip, float minDistance, float maxDistance, bool loop,
                                   bool is3d);

 protected:
  void OnCreate() override;
  void OnStart() override;
  void OnPhysicsStep() override;
  void OnUpdate() override;
  void OnDisable() override { StopAllSources(); }

 private:
  enum class Weight { Always, On, Off };
  struct Layer {
    const char* Name;  // of its clip in an engine's set
    engine::Ref<AudioSourceWrapper>& Source;
    AudioClipContainer& Clip;
    engine::Curve &Volume, &Pitch;
    Weight By = Weight::Always;
  };
  const Layer m_Idle{"idle", engineIdle, idleClipContainer, idleVolCurve, idlePitchCurve};
  const Layer m_LowOn{"low on", lowOn, lowOnClipContainer, lowVolCurve, lowPitchCurve, Weight::On};
  const Layer m_LowOff{"low off", lowOff, lowOffClipContainer, lowVolCurve, lowPitchCurve, Weight::Off};
  const Layer m_MedOn{"medium on", medOn, medOnClipContainer, medVolCurve, medPitchCurve, Weight::On};
  const Layer m_MedOff{"medium off", medOff, medOffClipContainer, medVolCurve, medPitchCurve, Weight::Off};
  const Layer m_HighOn{"high on", highOn, highOnClipContainer, highVolCurve, highPitchCurve, Weight::On};
  const Layer m_HighOff{"high off", highOff, highOffClipContainer, highVolCurve, highPitchCurve, Weight::Off};
  const Layer m_Limiter{"limiter", maxRPM, maxRPMClipContainer, maxRPMVolCurve, highPitchCurve};
  const Layer m_Reversing{"", reversing, reversingClipContainer, reversingVolCurve, reversingPitchCurve};
  // The layers that turn with the crankshaft: all but the whine of the reverse gear.
  const Layer* const m_Turning[8] = {&m_Idle,   &m_LowOn,  &m_LowOff,  &m_MedOn,
                                     &m_MedOff, &m_HighOn, &m_HighOff, &m_Limiter};

  void TakeEngine();
  void Play(const Layer& layer);
  void Blend(const Layer& layer);
  float ShareOf(const Layer& layer) const;
  void FollowThrottle();
  void Oscillate();
  void Approach(float target);
  void PlayLimiter();
  void PlayReversing();

  engine::ClipSet m_Engine;
  bool alreadyDestroyed = false;
  float clipsValue2 = 0;
  float shakeVolumeChangeDetect = 0, _oscillateRange = 0, _oscillateOffset = 0, lenght = 0, randomShakingValue = 0;
};

// Tells the engine sound what its car does.
class Tamix_to_Prl : public engine::Component {
  CLASS(Tamix_to_Prl, engine::Component)
 public:
  bool releaseLoadDuringShifting = true;

 protected:
  void OnEnable() override { StartRoutine(WaitForEngine()); }  // anew, because it ends when the car is muted
  void OnUpdate() override;

 private:
  engine::Routine WaitForEngine();
  engine::Ref<CarController> m_Car;
  engine::Ref<Purrline> m_Purrline;
  bool isStarted = false;
};

// The engine sound of weak devices: one layer, pitched over the whole range.
class Purrline_mobile : public engine::Component {
  CLASS(Purrline_mobile, engine::Component)
 public:
  float engineCurrentRPM = 0, maxRPMLimit = 7000, carCurrentSpeed = 0;
  bool gasPedalPressing = false, isShifting = false, isReversing = false;
  float volume = 1;

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  AudioClipContainer m_Clip;
  engine::Ref<AudioSourceWrapper> m_Source;
};

// Ready, but no scene has it yet.
class Tamix_to_Prl_Mob : public engine::Component {
  CLASS(Tamix_to_Prl_Mob, engine::Component)
 protected:
  void OnEnable() override { StartRoutine(Begin()); }
  void OnUpdate() override;

 private:
  engine::Routine Begin();
  engine::Ref<CarController> m_Car;
  engine::Ref<Purrline_mobile> m_Purrline;
  bool isStarted = false;
};

// Pops of the exhaust when the throttle is let go and pressed again.
class MufflerRandom : public engine::Component {
  CLASS(MufflerRandom, engine::Component)
 public:
  engine::Ref<Purrline> m_Purrline;
  float masterVolume = 1;
  bool playDuringShifting = true;
  float pitchMultiplier = 1, playTime = 2;
  std::vector<engine::ClipRef> offClip, onClip;
  engine::Curve mufflerOffVolCurve, mufflerOnVolCurve;

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  enum class Shot { Idle, Armed, Fired };
  void Pop(engine::Ref<engine::AudioSource>& source, const std::vector<engine::ClipRef>& clips, float volume,
           float pitch, bool release);
  engine::Routine StopLater(engine::Ref<engine::AudioSource> source, bool release);
  engine::Ref<engine::AudioSource> offLoop, onLoop;
  Shot oneShotController = Shot::Idle;
  float clipsValue = 0;
};

}  // namespace Kiv
