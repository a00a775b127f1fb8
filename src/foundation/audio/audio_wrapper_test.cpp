/*
 * Takes one audio source through a chain of plays, pauses and clip changes in the test world.
 * Frames move the time on, a counter on the end event shows which plays ran out, and the captured
 * log shows the refusals. The steps build on one another: clip, counter and log carry over.
 */
#include <doctest/doctest.h>

#include "foundation/audio/audio_wrapper.h"

using namespace engine;
using namespace Kelto::AudioWrapper;

TEST_CASE("a wrapped source plays, pauses and ends like its engine source") {
  // 24000 samples at 48000 a second last 0.5 seconds, so two frames of 0.3 outlast the clip.
  AudioClip beep("beep", {1, 48000, std::vector<int16_t>(24000)});
  LogCapture log;
  TesselAudioSource& source = world.Create("phone").Add<TesselAudioSource>();
  int ends = 0;
  source.OnEnd().Add(&source, [&] { ++ends; });

  source.Play();
  CHECK(log.Contains("[TesselAudioSource] Cannot play: AudioClip is Null on phone!!!"));
  source.clip(std::make_shared<TesselAudioClip>(&beep));
  source.Play();
  source.Play();  // restarts
  world.Frame(0.3);
  source.Pause();
  CHECK(source.isPaused());
  CHECK(!source.isPlaying());
  for (int i = 0; i < 5; ++i) world.Frame(0.3);
  source.UnPause();
  source.PlayOneShot(source.clip());
  for (int i = 0; i < 5; ++i) world.Frame(0.3);
  // Neither the restart nor the one-shot adds an end of its own.
  CHECK(ends == 1);
  source.Play();
  source.Stop();
  for (int i = 0; i < 5; ++i) world.Frame(0.3);
  CHECK(ends == 1);
  source.Play();
  AudioClip other("other", {1, 48000, std::vector<int16_t>(24000)});
  source.clip(std::make_shared<TesselAudioClip>(&other));
  CHECK(!source.isPlaying());
  source.clip(std::make_shared<TesselAudioClip>(&beep));

  source.rolloffFactor(1.5f);
  CHECK(source.rolloffFactor() == 2);
  source.rolloffFactor(0.5f);
  CHECK(source.rolloffFactor() == 1);
  source.Native()->SpatialBlend = 0.5f;
  CHECK(!source.is3d());

  source.PlayOneShot(AudioClipContainer(), true);
  CHECK(log.Count(LogLevel::Error) == 1);
  source.PlayOneShot(AudioClipContainer());
  CHECK(log.Contains("Error Convert AudioClipWrapper to TesselAudioClip!!! Is wrapper Null: True"));
  CHECK(AudioClipContainer(&beep) == AudioClipContainer(&beep));
  CHECK(AudioClipContainer() == AudioClipContainer());
  CHECK(SameClip(AudioClipContainer(&beep).Clip(), source.clip()));
  // The world outlives this function, but the listener refers to the local counter, so Quit comes
  // while that still exists.
  world.Quit();
}
