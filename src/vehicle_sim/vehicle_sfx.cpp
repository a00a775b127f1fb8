#include "vehicle_sim/vehicle_sfx.h"

#include "engine/core/random.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/package_helpers.h"
#include "vehicle_sim/wheel.h"

namespace Kiv {

using namespace engine;

DESCRIBE(GroundSound) { FIELDS(GroundType, idleGroundClip, slipGroundClip); }
DESCRIBE(ColissionEvent) { FIELDS(audioClip, CollisionMask, MinMagnitudeCollision, MaxMagnitudeCollision); }
DESCRIBE(VehicleSFX) {
  FIELDS(LowSuspensionForce, MediumSuspensionForce, HighSuspensionForce, MinTimeBetweenSuspensionSounds, GroundSounds,
         MinTimeBetweenCollisions, DefaultMagnitudeDivider, CollisionEvents, FrictionEvents, PlayFrictionTime,
         m_Channel);
  FIELDS(_lowSuspensionClip, _mediumSuspensionClip, _highSuspensionClip, _defaultCollisionClip, _defaultFrictionClip,
         _easyShardsClip, _mediumShardsClip, _hardShardsClip);
  FIELD(WheelsEffectSourceRef).Optional();
  FIELD(FrictionEffectSourceRef).Optional();
  FIELD(OtherEffectsSource).Optional();
  FIELD(OtherEffectsSource3d).Optional();
}
DESCRIBE(CarSFX) {
  FIELDS(MaxTurboVolume, MinTurboPith, MaxTurboPith, MaxBlowOffVolume, MinTimeBetweenBlowOffSounds, _startEngineClip,
         _stopEngineClip, _turboBlowOffClip, _backFireClips);
  FIELD(TurboSource).Optional();
  FIELD(BoostSource).Optional();
}

void VehicleSFX::OnStart() {
  m_Vehicle = Object().GetInParents<VehicleController>();
  if (!m_Vehicle) {
    LogError("[{}] VehicleSFX without VehicleController in parent", Object().Name);
    return SetEnabled(false);
  }
  m_LevelStart = loop.Time.Game;
  if (Works(OtherEffectsSource))
    m_Vehicle->CollisionAction.Add(this, [this](VehicleController&, const Collision& hit) { OnCollision(hit); });
  if (Works(WheelsEffectSourceRef)) {
    WheelsEffectSourceRef->volume(0);
    WheelsEffectSourceRef->Stop();
    UpdateAction.push_back(&VehicleSFX::UpdateWheels);
  }
  if (Works(FrictionEffectSourceRef)) {
    FrictionEffectSourceRef->Stop();
    UpdateAction.push_back(&VehicleSFX::UpdateFrictions);
    m_Vehicle->CollisionStayAction.Add(this,
                                       [this](VehicleController&, const Collision& hit) { OnCollisionStay(hit); });
  }
}

void VehicleSFX::OnUpdate() {
  for (size_t i = 0; i < UpdateAction.size(); ++i) (this->*UpdateAction[i])();
}

void VehicleSFX::OnDestroy() {
  for (auto& [type, sound] : WheelSounds)
    if (sound.Source) sound.Source->Stop();
  for (auto& friction : FrictionSounds)
    if (friction.Source) friction.Source->Stop();
}

void VehicleSFX::PlayOnce(const AudioClipContainer& clip, float volume) {
  if (OtherEffectsSource && !clip.IsNull()) OtherEffectsSource->PlayOneShot(clip, volume, true);
}

// ---- Tyres ----

GroundSound& VehicleSFX::SoundOf(GroundType type) {
  auto [found, missing] = WheelSounds.try_emplace(type);
  GroundSound& sound = found->second;
  if (!missing || GroundSounds.empty()) return sound;
  auto listed = std::find_if(GroundSounds.begin(), GroundSounds.end(), [&](auto& s) { return s.GroundType == type; });
  sound = listed == GroundSounds.end() ? GroundSounds.front() : *listed;
  sound.Source = world.Instantiate(*WheelsEffectSourceRef, WheelsEffectSourceRef->Object().Parent());
  sound.Source->Stop();
  sound.Source->volume(0);
  sound.Source->loop(true);
  return sound;
}

void VehicleSFX::UpdateWheels() {
  for (auto& wheel : m_Vehicle->Wheels) {
    if (!wheel || wheel->IsDead()) continue;
    GroundSound& sound =
        SoundOf(wheel->CurrentGroundConfig ? wheel->CurrentGroundConfig->GroundType : GroundType::Default);
    ++sound.WheelsCount;
    sound.Slip = std::max(sound.Slip, wheel->SlipNormalized);
  }
  float speedFactor = Clamp01(m_Vehicle->CurrentSpeed / 30), channel = ChannelVolume();
  for (auto& [type, sound] : WheelSounds) {
    if (!sound.Source) continue;
    bool slips = sound.Slip >= 0.9f;
    const AudioClipContainer& container = slips ? sound.slipGroundClip : sound.idleGroundClip;
    float target = slips ? Clamp01(sound.Slip - 0.5f) : speedFactor;
    if (sound.WheelsCount == 0 || speedFactor == 0 || container.IsNull()) target = 0;
    if (auto clip = container.Clip(); clip && !SameClip(clip, sound.Source->clip())) sound.Source->clip(clip);
    // The blend is kept apart from the channel's volume, else the loudness would hang on the frame rate.
    sound.Loudness = Lerp(sound.Loudness, target, loop.Time.Delta * 10);
    if (target == 0 && sound.Loudness < 0.002f) sound.Loudness = 0;
    float volume = channel * sound.Loudness;
    sound.Source->volume(volume);
    sound.Source->pitch(0.7f + Clamp01(sound.Loudness) * 0.5f);
    sound.Slip = 0;
    sound.WheelsCount = 0;
    if (Approximately(volume, 0)) {
      if (sound.Source->isPlaying()) sound.Source->Stop();
    } else if (!sound.Source->isPlaying()) {
      sound.Source->Play();
    }
  }
}

// ---- Springs ----

void VehicleSFX::OnPhysicsStep() {
  if (!m_Vehicle || loop.Time.Game - m_LevelStart < 0.5) return;
  const AudioClipContainer* clips[] = {&_lowSuspensionClip, &_mediumSuspensionClip, &_highSuspensionClip};
  float thresholds[] = {LowSuspensionForce, MediumSuspensionForce, HighSuspensionForce};
  float force = 0;
  for (auto& wheel : m_Vehicle->Wheels)
    if (wheel && !wheel->IsDead())
      force = std::max(force, wheel->SuspensionPosDiff * wheel->Rollcore->SuspensionDistance * 10);
  for (int level = 2; level >= 0; --level) {
    if (force < thresholds[level] || clips[level]->IsNull()) continue;
    if (m_SuspensionTimes[level] >= 0 && loop.Time.Game - m_SuspensionTimes[level] < MinTimeBetweenSuspensionSounds)
      return;
    m_SuspensionTimes[level] = loop.Time.Game;
    return PlayOnce(*clips[level], FullVolume() * Clamp01(force + 0.4f));
  }
}

// ---- Crashes and scraping ----

static const ColissionEvent* FindCollisionSound(const std::vector<ColissionEvent>& events, int layer, float strength) {
  for (const ColissionEvent& event : events)
    if (MaskExtentions::LayerInMask(event.CollisionMask, layer) && strength >= event.MinMagnitudeCollision &&
        strength < event.MaxMagnitudeCollision)
      return &event;
  return nullptr;
}

void VehicleSFX::OnCollision(const Collision& collision) {
  if (!m_Vehicle->IsVisible()) return;
  double now = loop.Time.Game;
  if (LastCollisionTime >= 0 && now - LastCollisionTime < MinTimeBetweenCollisions) return;
  LastCollisionTime = now;
  float strength = Length(collision.RelativeVelocity);
  const ColissionEvent* event = FindCollisionSound(CollisionEvents, collision.Other->Object().Layer, strength);
  float divider =
      event && std::isfinite(event->MaxMagnitudeCollision) ? event->MaxMagnitudeCollision : DefaultMagnitudeDivider;
  PlayOnce(event ? event->audioClip : _defaultCollisionClip,
           ChannelVolume() * Clamp01(strength / std::clamp(divider, 0.1f, 40.f)));
}

void VehicleSFX::OnCollisionStay(const Collision& collision) {
  if (m_Vehicle->CurrentSpeed < 1) return;
  if (collision.OtherBody && LengthSquared(collision.OtherBody->Velocity() - m_Vehicle->RB->Velocity()) <= 25) return;
  PlayFrictionSound(collision);
}

void VehicleSFX::PlayFrictionSound(const Collision& collision) {
  const ColissionEvent* event =
      FindCollisionSound(FrictionEvents, collision.Other->Object().Layer, Length(collision.RelativeVelocity));
  const AudioClipContainer& clip = event ? event->audioClip : _defaultFrictionClip;
  if (clip.IsNull()) return;
  auto found =
      std::find_if(FrictionSounds.begin(), FrictionSounds.end(), [&](auto& data) { return data.Clip == clip; });
  if (found == FrictionSounds.end()) {
    AudioSourceWrapper& source =
        world.Instantiate(*FrictionEffectSourceRef, FrictionEffectSourceRef->Object().Parent());
    source.clip(clip.Clip());
    source.loop(true);
    found = FrictionSounds.insert(found, {clip, source, 0});
  }
  if (found->Source && !found->Source->isPlaying()) found->Source->Play();
  found->LastFrictionTime = loop.Time.Game;
}

void VehicleSFX::UpdateFrictions() {
  float speedFactor = Clamp01(m_Vehicle->CurrentSpeed / 30);
  for (FrictionSoundData& friction : FrictionSounds) {
    if (!friction.Source || !friction.Source->isPlaying()) continue;
    float elapsed = float(loop.Time.Game - friction.LastFrictionTime);
    if (elapsed > PlayFrictionTime) {
      friction.Source->volume(0);
      friction.Source->Stop();
      continue;
    }
    friction.Source->pitch(0.4f + speedFactor * 0.8f);
    friction.Source->volume(speedFactor * ChannelVolume() * (1 - elapsed / PlayFrictionTime));
  }
}

// ---- Glass, listener ----

void VehicleSFX::PlayGlassShards(GlassShardsType type, const Vec3&) {
  if (type == GlassShardsType::None) return;
  double& last = m_ShardTimes[int(type) & 3];
  if (last >= 0 && loop.Time.Real - last <= 0.5) return;
  last = loop.Time.Real;
  PlayOnce(type == GlassShardsType::Easy     ? _easyShardsClip
           : type == GlassShardsType::Medium ? _mediumShardsClip
                                             : _hardShardsClip,
           FullVolume());
}

void VehicleSFX::AddStudioListiner() {
  if (m_Vehicle) m_Vehicle->Object().GetOrAdd<AudioListener>().SetEnabled(true);
}
void VehicleSFX::RemoveStudioListiner() {
  if (m_Vehicle) world.Destroy(m_Vehicle->Get<AudioListener>());
}

// ---- Cars ----

void CarSFX::OnStart() {
  VehicleSFX::OnStart();
  if (!m_Vehicle) return;
  Car = dynamic_cast<CarController*>(m_Vehicle.get());
  if (!Car) {
    LogError("[{}] CarSFX without CarController in parent", Object().Name);
    return SetEnabled(false);
  }
  if (Works(BoostSource) && Car->EnableBoost)
    UpdateAction.push_back(static_cast<void (VehicleSFX::*)()>(&CarSFX::UpdateBoost));
  else if (BoostSource)
    BoostSource->Stop();
  if (Works(TurboSource) && Car->Engine().EnableTurbo)
    UpdateAction.push_back(static_cast<void (VehicleSFX::*)()>(&CarSFX::UpdateTurbo));
  else if (TurboSource)
    TurboSource->Stop();
  Car->BackFireAction.Add(this, &CarSFX::OnBackFire);
  Car->OnStartEngineAction.Add(this, [this](float) { PlayOnce(_startEngineClip, FullVolume()); });
  Car->OnStopEngineAction.Add(this, [this] { PlayOnce(_stopEngineClip, FullVolume()); });
  Car->OnPlayBeep.Add(this, &CarSFX::PlayBeep);
}

void CarSFX::OnBackFire() {
  if (!_backFireClips.empty()) PlayOnce(engine::random.Pick(_backFireClips), FullVolume());
}

void CarSFX::PlayBeep(bool is3d) {
  auto clip = Car->Vehicle ? Car->Vehicle->GetClipBeep() : nullptr;
  AudioSourceWrapper* source = (is3d ? OtherEffectsSource3d : OtherEffectsSource).get();
  if (clip && source) source->PlayOneShot(clip, FullVolume());
}

void CarSFX::UpdateTurbo() {
  if (!TurboSource) return;
  float pressure = Clamp01(Car->CurrentTurbo);
  if (!TurboSource->isPlaying() && pressure > 0.01f) TurboSource->Play();
  TurboSource->volume(ChannelVolume() * MaxTurboVolume * pressure);
  TurboSource->pitch(Lerp(MinTurboPith, MaxTurboPith, pressure));
  if (Car->CurrentTurbo > 0.2f && (Car->CurrentAcceleration < 0.2f || Car->InChangeGear()) &&
      loop.Time.Real - LastBlowOffTime > MinTimeBetweenBlowOffSounds) {
    PlayOnce(_turboBlowOffClip, MaxBlowOffVolume * ChannelVolume() * Car->CurrentTurbo);
    LastBlowOffTime = loop.Time.Real;
  }
}

void CarSFX::UpdateBoost() {
  if (!BoostSource || BoostSource->isPlaying() == Car->InBoost) return;
  BoostSource->volume(0.8f * FullVolume());
  if (Car->InBoost)
    BoostSource->Play();
  else
    BoostSource->Stop();
}

}  // namespace Kiv
