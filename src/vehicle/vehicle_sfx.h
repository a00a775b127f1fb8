#pragma once
// The sounds of a vehicle: tyres, springs, crashes, scraping and glass. A car adds the start and stop of its engine,
// turbo, boost, backfire and horn. The running engine is Purrline's.
#include <map>
#include <unordered_map>

#include "app/settings.h"
#include "foundation/audio/audio_wrapper.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/game_vehicle.h"
#include "vehicle_sim/ground_detection.h"

namespace engine {
struct Collision;
}

namespace Kiv {

using Drav::AudioClipContainer;
using Drav::AudioSourceWrapper;

class CarController;
class VehicleController;

struct SoundHelper {
  static constexpr bool SoundSupportSplitScreen = false;
  static void ChangeSoundTimeScale(float) {}
};

struct GroundSound {
  CLASS(GroundSound, void)
 public:
  Kiv::GroundType GroundType = GroundType::Default;
  AudioClipContainer idleGroundClip, slipGroundClip;
  engine::Ref<AudioSourceWrapper> Source;
  float Slip = 0;  // the strongest of the last moments, which fades
  int WheelsCount = 0;
};

struct ColissionEvent {
  CLASS(ColissionEvent, void)
 public:
  AudioClipContainer audioClip;
  uint32_t CollisionMask = ~0u;
  float MinMagnitudeCollision = 0, MaxMagnitudeCollision = INFINITY;
};

class VehicleSFX : public engine::Component, public IVehicleSounds {
  CLASS(VehicleSFX, engine::Component)
 public:
  float LowSuspensionForce = 0.2f, MediumSuspensionForce = 0.4f, HighSuspensionForce = 0.6f;
  float MinTimeBetweenSuspensionSounds = 0.2f;
  engine::Ref<AudioSourceWrapper> WheelsEffectSourceRef, FrictionEffectSourceRef, OtherEffectsSource,
      OtherEffectsSource3d;
  std::vector<GroundSound> GroundSounds;  // the first one serves grounds that aren't listed
  float MinTimeBetweenCollisions = 0.1f, DefaultMagnitudeDivider = 20;
  std::vector<ColissionEvent> CollisionEvents, FrictionEvents;
  float PlayFrictionTime = 0.5f;
  Drav::AudioChannel m_Channel = Drav::AudioChannel::Default;
  AudioClipContainer _lowSuspensionClip, _mediumSuspensionClip, _highSuspensionClip, _defaultCollisionClip,
      _defaultFrictionClip, _easyShardsClip, _mediumShardsClip, _hardShardsClip;

  void PlayGlassShards(GlassShardsType type, const engine::Vec3& position) override;
  void AddStudioListiner() override;
  void RemoveStudioListiner() override;

 protected:
  void OnCreate() override;
  void OnPhysicsStep() override;
  void OnUpdate() override;
  void OnDestroy() override;
  void PlayOnce(const AudioClipContainer& clip, float volume = 1);
  static bool Works(const engine::Ref<AudioSourceWrapper>& source) { return source->Object().Active(); }
  AudioSourceWrapper& CopyOf(const AudioSourceWrapper& source);
  engine::Ref<VehicleController> _vehicle;

 private:
  struct FrictionSoundData {
    AudioClipContainer Clip;
    engine::Ref<AudioSourceWrapper> Source;
    double LastFrictionTime = 0;
  };
  void UpdateWheels();
  void UpdateFrictions();
  GroundSound& SoundOf(GroundType type);
  void OnCollision(const engine::Collision& collision);
  void OnCollisionStay(const engine::Collision& collision);
  void PlayFrictionSound(const engine::Collision& collision);

  std::map<GroundType, GroundSound> WheelSounds;
  std::vector<FrictionSoundData> FrictionSounds;
  double _suspensionTimes[3] = {-1, -1, -1}, _shardTimes[4] = {-1, -1, -1, -1}, LastCollisionTime = -1;
  double _levelStart = 0;
};

class CarSFX : public VehicleSFX {
  CLASS(CarSFX, VehicleSFX)
 public:
  engine::Ref<AudioSourceWrapper> TurboSource, BoostSource;
  float MaxTurboVolume = 0.5f, MinTurboPith = 0.5f, MaxTurboPith = 1.5f, MaxBlowOffVolume = 0.5f;
  float MinTimeBetweenBlowOffSounds = 1;
  AudioClipContainer _startEngineClip, _stopEngineClip, _turboBlowOffClip;
  std::vector<AudioClipContainer> _backFireClips;

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void UpdateTurbo();
  void UpdateBoost();
  void OnStartEngine(float delay);
  void OnBackFire();
  void PlayBeep(bool is3d);
  engine::Ref<CarController> Car;
  double LastBlowOffTime = -10;
};

}  // namespace Kiv
