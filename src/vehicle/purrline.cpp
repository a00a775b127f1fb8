/*
 * Mixes an engine's sound from looping clips and adds exhaust pops. Tamix_to_Prl copies the car's
 * state into Purrline on each update. Purrline turns it into clipsValue, the share of the highest
 * revs, and gasPedalValue, the smoothed throttle, and reads the volume and pitch of its layers
 * from curves over these. MufflerRandom reads the same Purrline to time its pops. Purrline_mobile
 * and Tamix_to_Prl_Mob do the job with a single clip. Purrline needs m_Vehicle before its first
 * start, step or update.
 */
#include "vehicle/purrline.h"

#include "app/audio_volume.h"
#include "engine/core/random.h"
#include "engine/render/camera.h"
#include "foundation/extensions.h"
#include "foundation/game_events.h"
#include "vehicle_sim/car_controller.h"

namespace Kiv {

using namespace engine;

DESCRIBE(Purrline) {
  FIELDS(m_Engine, volume, m_Channel, destroyAudioSources, gasPedalValueSetting, gasPedalSimSpeed, maxRPMLimit,
         pitchMultiplier, optimisationLevel, dopplerLevel, spatialBlend, audioRolloffMode, minDistance, maxDistance,
         useRPMLimit, enableReverseGear, carMaxSpeedReverse, engineShakeSetting, shakeLenghtSetting, shakeLength,
         shakeVolumeChange, randomChance, _endRange);
  FIELDS(idleClipContainer, lowOnClipContainer, lowOffClipContainer, medOnClipContainer, medOffClipContainer,
         highOnClipContainer, highOffClipContainer, maxRPMClipContainer, reversingClipContainer, idleVolCurve,
         idlePitchCurve, lowVolCurve, lowPitchCurve, medVolCurve, medPitchCurve, highVolCurve, highPitchCurve,
         maxRPMVolCurve, reversingVolCurve, reversingPitchCurve);
  FIELD(audioSourceProtoform).Optional();
}
DESCRIBE(Tamix_to_Prl) { FIELD(releaseLoadDuringShifting); }
DESCRIBE(Purrline_mobile) { FIELDS(volume, m_Clip); }
DESCRIBE(Tamix_to_Prl_Mob) {}
DESCRIBE(MufflerRandom) {
  FIELDS(masterVolume, playDuringShifting, pitchMultiplier, playTime, offClip, onClip, mufflerOffVolCurve,
         mufflerOnVolCurve);
  FIELD(m_Purrline);
}

// Compares squares, which spares the root. Without a main camera nothing counts as near, so the
// engine stays silent.
bool IsCameraNear(const Component& component, float distance) {
  Camera* camera = Camera::Main();
  return camera && LengthSquared(camera->Object().Position() - component.Object().Position()) <= distance * distance;
}

// Each layer's clip was made at certain revs. There it plays as it is, and its pitch rises with the revs. The volume
// fades to the neighbouring layers along a curve between straight and equal power.
void Purrline::TakeEngine() {
  if (m_Engine.empty()) return;
  audioClips.Prepare(m_Engine + "/").Detach();
  // A Layer holds references to Purrline's members, so filling layer->Clip fills
  // lowOnClipContainer and its like, even through a const Layer.
  for (const Layer* layer : m_Turning)
    if (layer->Clip.IsNull()) layer->Clip = AudioClipContainer(ClipRef(audioClips.Find(m_Engine + "/" + layer->Name)));
  if (reversingClipContainer.IsNull())
    reversingClipContainer = AudioClipContainer(ClipRef(audioClips.Find("car/reverse"_inContent)));

  // Only the layers with load are read, because each shares its curves with its twin without load.
  const Layer* bands[] = {&m_Idle, &m_LowOn, &m_MedOn, &m_HighOn};
  float middle[4], top = 1;
  for (int i = 0; i < 4; ++i) {
    AudioClip* clip = audioClips.Find(m_Engine + "/" + bands[i]->Name);
    // All four clips must be there and know their revs; otherwise the curves, down to the
    // reversing ones, stay as content gave them.
    if (!clip || clip->Revs() <= 0) return;
    top = clip->TopRevs();
    middle[i] = clip->Revs() / top;
  }
  static constexpr float fade[] = {0, 0.35f, 0.59f, 0.81f, 1};
  for (int i = 0; i < 4; ++i) {
    std::vector<Vec2> points;
    if (i == 0) points.push_back({0, 1});
    // Rises from the middle of the band below to its own. With middles at 0.2 and 0.5, the upper
    // band gets 0 at 0.2, 0.35 at 0.275, 0.59 at 0.35, 0.81 at 0.425 and 1 at 0.5.
    for (int q = 0; i > 0 && q < 4; ++q) points.push_back({Lerp(middle[i - 1], middle[i], float(q) / 4), fade[q]});
    points.push_back({middle[i], 1});
    // Mirrors the rise towards the band above. q counts down so that the points still run from low
    // to high revs. Halfway both bands stand at 0.59, together 1.18.
    for (int q = 3; i < 3 && q >= 0; --q) points.push_back({Lerp(middle[i + 1], middle[i], float(q) / 4), fade[q]});
    if (i == 3) points.insert(points.end(), {{0.96f, 1}, {0.99f, 0.3f}});  // so that the limiter's gaps are heard
    if (bands[i]->Volume.Empty()) bands[i]->Volume = Curve::Straight(points);
    // A line through zero that reaches 1 at the band's own middle: with a middle of 0.5, revs of
    // 0.75 give a pitch of 1.5. It runs on to 1.2 for revs beyond the limit.
    if (bands[i]->Pitch.Empty()) bands[i]->Pitch = Curve::Straight({{0, 0}, {1.2f, 1.2f / middle[i]}});
  }
  // Rises over the same stretch in which the high band falls to 0.3, so the limiter takes over
  // from it.
  if (maxRPMVolCurve.Empty()) maxRPMVolCurve = Curve::Straight({{0.96f, 0}, {0.99f, 1}});
  if (reversingVolCurve.Empty()) reversingVolCurve = Curve::Straight({{0, 0.1f}, {0.3f, 0.5f}, {1, 0.8f}});
  if (reversingPitchCurve.Empty()) reversingPitchCurve = Curve::Straight({{0, 0.4f}, {1, 2.5f}});
}

// A source copied from the protoform gets only its channel, clip and loop here. One built from
// scratch also takes its range and 3D setting from the members.
AudioSourceWrapper* Purrline::CreateSource(const AudioClipContainer& clip, float, float, bool loop, bool) {
  AudioSourceWrapper* source;
  if (audioSourceProtoform) {
    source = &world.Instantiate(*audioSourceProtoform, &Object());
  } else {
    source = &world.Create("engine layer", &Object()).Add<Drav::TesselAudioSource>();
    source->is3d(spatialBlend > 0.5f);
    source->minDistance(minDistance * 4);
    source->maxDistance(maxDistance);
  }
  source->channel(MixerChannel(m_Channel));
  source->clip(clip.Clip());
  source->loop(loop);
  return source;
}

// TakeEngine comes first, because a source receives its clip when it is created. Layers without a
// clip get a source too, since StopAllSources touches them all.
void Purrline::OnCreate() {
  TakeEngine();
  for (const Layer* layer : m_Turning) layer->Source = CreateSource(layer->Clip, minDistance, maxDistance, true, true);
  reversing = CreateSource(reversingClipContainer, minDistance, maxDistance, true, true);
}

void Purrline::OnStart() {
  clipsValue = engineCurrentRPM / maxRPMLimit;
  isCameraNear = Kiv::IsCameraNear(*m_Vehicle, maxDistance);
  UpdateStartRange();
}

// Finds the middle and half the width of the throttle's swing. With shakeVolumeChange 0.35 and
// _endRange 1 it goes from 0.65 to 1, so the half width is 0.175 and the middle 0.825. The
// remembered setting lets FollowThrottle notice a change.
void Purrline::UpdateStartRange() {
  shakeVolumeChangeDetect = shakeVolumeChange;
  _oscillateRange = (_endRange - (1 - shakeVolumeChange)) * 0.5f;
  _oscillateOffset = (1 - shakeVolumeChange) + _oscillateRange;
}

void Purrline::StopSource(AudioSourceWrapper& source) {
  source.volume(0);
  if (source.isPlaying()) source.Stop();
}

void Purrline::StopAllSources() {
  for (const Layer* layer : m_Turning) StopSource(*layer->Source);
  StopSource(*reversing);
}

// The twins with and without load share one level: at a gasPedalValue of 0.25 they get 0.25 and
// 0.75 of it.
float Purrline::ShareOf(const Layer& layer) const {
  return layer.By == Weight::On ? gasPedalValue : layer.By == Weight::Off ? 1 - gasPedalValue : 1;
}

// Volume and pitch are set before the start, so that the clip doesn't begin with stale values.
void Purrline::Play(const Layer& layer) {
  if (layer.Clip.IsNull()) return;
  layer.Source->volume(layer.Volume(clipsValue) * volume * ShareOf(layer));
  layer.Source->pitch(layer.Pitch(clipsValue) * pitchMultiplier);
  layer.Source->Play();
  // Layers of one engine must play in step, or their waves cancel each other.
  auto* own = dynamic_cast<Drav::TesselAudioSource*>(layer.Source.get());
  // Layers are told apart by address, so they must be passed by reference and never copied.
  if (!own || !own->Native() || &layer == &m_Reversing) return;
  for (const Layer* other : m_Turning) {
    auto* playing = dynamic_cast<Drav::TesselAudioSource*>(other->Source.get());
    if (other != &layer && playing && playing->isPlaying()) return own->Native()->PlayInStep(*playing->Native());
  }
}

// level is what the revs alone ask for, heard also counts the throttle. With destroyAudioSources
// off, a layer starts on level alone and runs on silently, ready for the throttle. With it on,
// heard must reach optimisationLevel to start and stops the layer when it falls below.
void Purrline::Blend(const Layer& layer) {
  if (layer.Clip.IsNull()) return;
  const Ref<AudioSourceWrapper> source = layer.Source;
  float level = layer.Volume(clipsValue) * volume, heard = level * ShareOf(layer);
  // Makes room for the limiter: 1 becomes about 0.3. The limiter's volume is the one of the
  // previous update, because PlayLimiter runs after the blending.
  if (&layer == &m_HighOn && maxRPM->volume() >= 0.95f) heard /= 3.3f;
  if (!source->isPlaying() && level > optimisationLevel && (heard >= optimisationLevel || !destroyAudioSources))
    Play(layer);
  // Set again even after Play, which knows nothing of the reduction above.
  source->volume(heard);
  source->pitch(layer.Pitch(clipsValue) * pitchMultiplier);
  if (destroyAudioSources && heard < optimisationLevel && source->isPlaying()) source->Stop();
}

void Purrline::OnPhysicsStep() {
  isCameraNear = Kiv::IsCameraNear(*m_Vehicle, maxDistance);
  // Lets OnUpdate stop the sources once more when the camera next goes away.
  if (isCameraNear) alreadyDestroyed = false;
}

// Closes a share of the remaining gap on each update. At 0.02 seconds and a speed of 5.5 that is
// 11 percent, so a press takes the value from 0 to 0.11 and then to about 0.21.
void Purrline::Approach(float target) {
  gasPedalValue = Lerp(gasPedalValue, target, loop.Time.Delta * gasPedalSimSpeed);
}

void Purrline::Oscillate() {
  float time = float(loop.Time.Game), revs = engineCurrentRPM / maxRPMLimit;
  // Called once for each sine. In random mode each call draws anew, so throttle and revs shake at
  // different rates.
  auto rate = [&] {
    return shakeLenghtSetting == ShakeLenghtType::Fix ? shakeLength : float(engine::random.Range(10, 100));
  };
  gasPedalValue = _oscillateOffset + _oscillateRange * std::sin(time * rate() * clipsValue);
  // The revs swing by a tenth of the throttle's half width, 0.0175 with the default settings.
  clipsValue2 = revs + std::sin(time * rate()) * _oscillateRange / 10;
}

// Must run before the layers are blended, since it sets both values they read. With NotSimulated
// it leaves gasPedalValue as it is.
void Purrline::FollowThrottle() {
  clipsValue = engineCurrentRPM / maxRPMLimit;
  if (gasPedalValueSetting == GasPedalValue::NotSimulated) return;
  if (shakeVolumeChange != shakeVolumeChangeDetect) UpdateStartRange();
  if (engineShakeSetting == EngineShake::Off) return Approach(gasPedalPressing ? 1 : 0);
  if (!gasPedalPressing) {
    // Zero marks a press whose chance hasn't been drawn. The draw below starts at 0.1, so it can't
    // be mistaken for the mark and holds until release.
    randomShakingValue = lenght = 0;
    return Approach(0);
  }
  // Each press begins with a burst of shaking; in random mode only some do.
  if (randomShakingValue == 0) randomShakingValue = engine::random.Range(0.1f, 1.f);
  // With a randomChance of 0.5, a draw of 0.3 shakes and one of 0.7 doesn't.
  bool shakes = engineShakeSetting == EngineShake::AllwaysOn || randomShakingValue < randomChance;
  if (!shakes || lenght >= 1) return Approach(1);
  Oscillate();
  // The burst is measured in updates, not seconds: it ends when the sum reaches 1, after about 9
  // updates at the quickest and 100 at the slowest.
  lenght += engine::random.Range(0.01f, 0.12f);
  clipsValue = clipsValue2;
}

void Purrline::OnUpdate() {
  if (!isCameraNear || !m_Vehicle->EngineIsOn) {
    if (!alreadyDestroyed && destroyAudioSources) StopAllSources();
    // The sources are stopped once on leaving, not on each update spent far away.
    alreadyDestroyed = true;
    return;
  }
  FollowThrottle();
  for (const Layer* layer : m_Turning)
    if (layer != &m_Limiter) Blend(*layer);
  PlayLimiter();
  PlayReversing();
}

// A missing clip switches useRPMLimit off for good, not just for this update.
void Purrline::PlayLimiter() {
  useRPMLimit &= !maxRPMClipContainer.IsNull();
  if (!useRPMLimit) return StopSource(*maxRPM);
  float level = maxRPMVolCurve(clipsValue) * volume;
  if (level > optimisationLevel) {
    if (!maxRPM->isPlaying()) PlayRPMLimit();
    maxRPM->volume(level);
    // Follows the curve of the high layers, so that both keep the same relation to the revs.
    maxRPM->pitch(highPitchCurve(clipsValue) * pitchMultiplier);
  } else {
    // Below the threshold the volume may only fall, so a quiet limiter isn't raised again.
    if (maxRPM->volume() > level) maxRPM->volume(level);
    if (destroyAudioSources && maxRPM->isPlaying()) maxRPM->Stop();
  }
}

// The engine's revs decide whether the whine is heard, the car's speed how it sounds. At 27.5 of
// 55 the speed counts as 0.5, and the default curve gives a pitch of 1.45. The update that starts
// the clip still uses the revs for both.
void Purrline::PlayReversing() {
  enableReverseGear &= !reversingClipContainer.IsNull();
  if (!enableReverseGear) isReversing = false;
  if (isReversing && reversingVolCurve(clipsValue) * volume > optimisationLevel) {
    if (!reversing->isPlaying()) return PlayReverse();
    float speed = carCurrentSpeed / carMaxSpeedReverse;
    reversing->volume(reversingVolCurve(speed) * volume);
    reversing->pitch(reversingPitchCurve(speed));
  } else if (!isReversing || destroyAudioSources) {
    StopSource(*reversing);
  }
}

Routine Tamix_to_Prl::WaitForEngine() {
  m_Car = Object().GetInParents<CarController>();
  m_Purrline = Get<Purrline>();
  // Handed over before the wait, because Purrline asks the car whether its engine is on even while
  // it is off.
  m_Purrline->m_Vehicle = m_Car;
  co_await Until([this] { return m_Car->EngineIsOn; });
  isStarted = true;
  m_Purrline->maxRPMLimit = m_Car->MaxRPM();
}

void Tamix_to_Prl::OnUpdate() {
  if (!isStarted) return;
  m_Purrline->engineCurrentRPM = m_Car->EngineRPM;
  // With releaseLoadDuringShifting, a gear change counts as a released throttle, so the sound dips
  // towards the layers without load.
  m_Purrline->gasPedalPressing = m_Car->EngineLoad != 0 && !(releaseLoadDuringShifting && m_Car->InChangeGear());
  m_Purrline->isShifting = m_Car->InChangeGear();
  m_Purrline->isReversing = m_Car->CurrentGearIndex() == 0;
  m_Purrline->carCurrentSpeed = m_Car->CurrentSpeed;
}

void Purrline_mobile::OnCreate() {
  m_Source = Object().GetOrAdd<Drav::TesselAudioSource>();
  m_Source->clip(m_Clip.Clip());
  m_Source->loop(true);
}

void Purrline_mobile::OnUpdate() {
  if (engineCurrentRPM <= 0) {
    if (m_Source->isPlaying()) m_Source->Stop();
    return;
  }
  float revs = engineCurrentRPM / maxRPMLimit;
  m_Source->volume(volume * (gasPedalPressing ? 1 : 0.6f) * (0.4f + 0.6f * revs));
  m_Source->pitch(0.4f + revs * 1.6f);
  if (!m_Source->isPlaying()) m_Source->Play();
}

Routine Tamix_to_Prl_Mob::Begin() {
  co_await Delay(0.01);
  m_Car = Ref(Drav::ExtensionHelpers::GetFirstParentWithComponent<CarController>(Object()))->Get<CarController>();
  m_Purrline = Get<Purrline_mobile>();
  if (Camera* camera = Camera::Main()) camera->Object().GetOrAdd<AudioListener>();
  m_Purrline->maxRPMLimit = m_Car->MaxRPM();
  // Set last, because OnUpdate uses the car and the sound as soon as it is true.
  isStarted = true;
}

void Tamix_to_Prl_Mob::OnUpdate() {
  if (!isStarted) return;
  m_Purrline->engineCurrentRPM = m_Car->EngineRPM;
  m_Purrline->gasPedalPressing = m_Car->EngineLoad != 0;
  m_Purrline->isShifting = m_Car->InChangeGear();
  m_Purrline->isReversing = m_Car->CurrentGearIndex() == 0;
  m_Purrline->carCurrentSpeed = m_Car->CurrentSpeed;
}

void MufflerRandom::OnCreate() {
  if (mufflerOffVolCurve.Empty()) mufflerOffVolCurve = Curve::Straight({{0.35f, 0}, {0.6f, 0.5f}, {1, 1}});
  if (mufflerOnVolCurve.Empty()) mufflerOnVolCurve = Curve::Straight({{0.3f, 0}, {0.7f, 0.6f}, {1, 0.8f}});
}

// The source is made on the first pop and kept in the caller's member for later ones. While it
// plays, further calls change only its volume and pitch; a new clip is drawn once it has stopped.
void MufflerRandom::Pop(Ref<AudioSource>& source, const std::vector<ClipRef>& clips, float level, float pitch,
                        bool release) {
  if (clips.empty()) return;
  if (!source) {
    const Purrline& engineSound = *m_Purrline;
    source = Object().Add<AudioSource>([&](AudioSource& made) {
      made.SpatialBlend = engineSound.spatialBlend;
      made.Rolloff = engineSound.audioRolloffMode;
      made.DopplerLevel = engineSound.dopplerLevel;
      made.MinDistance = engineSound.minDistance;
      made.MaxDistance = engineSound.maxDistance;
      made.Channel = MixerChannel(engineSound.m_Channel);
      // Looping fills the whole playTime even with a shorter clip; StopLater ends it.
      made.Loop = true;
    });
  }
  source->Volume = level;
  source->Pitch = pitch;
  if (source->IsPlaying()) return;
  source->Clip = clips[size_t(engine::random.Range(0, int(clips.size())))];
  source->Play();
  StartRoutine(StopLater(source, release));
  if (!release) oneShotController = Shot::Fired;
}

// Takes its own Ref, because the routine outlives the call that started it, and checks it after
// the delay, when the source may be gone.
Routine MufflerRandom::StopLater(Ref<AudioSource> source, bool release) {
  co_await Delay(playTime);
  if (source) source->Stop();
  if (release) oneShotController = Shot::Idle;
}

// A press turns Idle into Armed, the pop of the press turns that into Fired, and only then may the
// release pop. When that one ends, the state is Idle again. With the default curves and a
// masterVolume of 1, Audible is passed at about 0.36 of the highest revs for a press and 0.395 for
// a release.
void MufflerRandom::OnUpdate() {
  constexpr float Audible = 0.09f;
  clipsValue = m_Purrline->engineCurrentRPM / m_Purrline->maxRPMLimit;
  if (!m_Purrline->isCameraNear) return;
  bool pressed = m_Purrline->gasPedalPressing, shifting = m_Purrline->isShifting;
  float off = mufflerOffVolCurve(clipsValue) * masterVolume, on = mufflerOnVolCurve(clipsValue) * masterVolume;
  bool mayPlay = playDuringShifting || !shifting;
  float pitch = pitchMultiplier * (playDuringShifting ? m_Purrline->medPitchCurve(clipsValue) : 1);
  if (!pressed && mayPlay && off > Audible && oneShotController == Shot::Fired) Pop(offLoop, offClip, off, pitch, true);
  if (pressed && oneShotController == Shot::Idle) oneShotController = Shot::Armed;
  // Gear changes pop whatever the state, at the plain pitch, and their end also sets Idle.
  if (shifting && playDuringShifting) Pop(offLoop, offClip, off, pitchMultiplier, true);
  if (mayPlay && on > Audible && oneShotController == Shot::Armed) Pop(onLoop, onClip, on, pitch, false);
}

}  // namespace Kiv
