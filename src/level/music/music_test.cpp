/*
 * Plays small levels, built from the JSON below, through a world clock stepped by hand, and checks
 * what can be heard. One test follows a lone MusicPlayer from level to level by way of the
 * preferences, which outlive world.Quit(). The other pairs it with a Radio and runs a table of key
 * presses. Both clear the preferences before their first level, since a saved track or pause would
 * change how it starts.
 */
#include <doctest/doctest.h>

#include "engine/platform/preferences.h"
#include "level/music/music_player.h"
#include "level/music/radio.h"

using namespace engine;
using Drav::Gameplay::RadioSystem::Radio;
using Kelto::MusicPlayerSystem::MusicPlayer;

namespace {

// A quarter is exact in binary, so the number of frames is too: 1.5 seconds are six frames.
void RunFor(double seconds) {
  for (double time = 0; time < seconds; time += 0.25) world.Frame(0.25);
}
// The definitions are added once; later calls find level/music there and just make a new object.
SceneObject& MakeMusic(const char* kind = "level/music") {
  if (!content.Has("level/music"))
    content.AddFile("music.json", R"({
      "level/music": { "object": null, "MusicPlayer": { "listTracks": "tracks" }, "Radio": { "radioList": "songs" }, "children": [
        { "object audioSource": null, "TesselAudioSource": {} } ] },
      "level/music and radio": { "object music": null, "MusicPlayer": { "listTracks": "tracks", "audioSource": "player" },
        "Radio": { "radioList": "songs", "audioSource": "radio", "otherMusic": "music" }, "children": [
        { "object player": null, "TesselAudioSource": {} }, { "object radio": null, "WebAudioSource": {} } ] },
      "songs": { "RadioList": null, "clips": ["horns/town", "horns/tune", "horns/siren"] },
      "tracks": { "ListMusicPlayerTrackConfigs": null, "objects": ["one", "two", "three"] },
      "one": { "MusicPlayerTrackConfig": null, "uniqueID": "one", "clipContainer": "horns/town" },
      "two": { "MusicPlayerTrackConfig": null, "uniqueID": "two", "clipContainer": "horns/tune" },
      "three": { "MusicPlayerTrackConfig": null, "uniqueID": "three", "clipContainer": "horns/siren" } })");
  return *content.New(kind);
}

}  // namespace

TEST_CASE("the music player goes on by itself, wraps round, and remembers its track") {
  audioClips.Open("content/sounds");
  preferences.DeleteAll();
  MusicPlayer& player = *MakeMusic().Get<MusicPlayer>();
  player.Initialize();
  CHECK(player.CurrentTrack()->UniqueID() == "one");  // the first start plays the first track
  RunFor(1.5);
  CHECK(player.CurrentTrack()->UniqueID() == "two");
  // From index 1 back to 0, and from there round to 2, the last of three.
  player.Prev(true);
  player.Prev(true);
  CHECK(player.CurrentTrackIndex() == 2);
  player.Pause(true);
  CHECK(preferences.GetString(MusicPlayer::SAVE_KEY) == R"({"cTID":"three","iS":true})");
  world.Quit();

  MusicPlayer& again = *MakeMusic().Get<MusicPlayer>();
  again.Initialize();
  CHECK(again.CurrentTrack()->UniqueID() == "three");
  CHECK(again.IsStopped());
  RunFor(1);
  again.UnPause(true);
  CHECK(!again.IsStopped());
  again.Next(true);
  CHECK(again.CurrentTrackIndex() == 0);
  // A saved id that no track has must lead to the first track, and without iS the player starts
  // unpaused.
  preferences.SetString(MusicPlayer::SAVE_KEY, R"({"cTID":"gone"})");
  world.Quit();
  MusicPlayer& fresh = *MakeMusic().Get<MusicPlayer>();
  fresh.Initialize();
  CHECK(fresh.CurrentTrack()->UniqueID() == "one");
  CHECK(!fresh.IsStopped());
  world.Quit();
}

TEST_CASE("unmuting continues what played, and the next level begins with music unless this one was left muted") {
  audioClips.Open("content/sounds");
  struct {
    std::string Presses;  // Next, Mute, Unmute, and | for another level
    std::string Heard, ThenHeard;
  } evenings[] = {
      {"", "music", "music"},     {"M", "", ""},  {"MU", "music", "music"},  {"M|U", "music", "music"},
      {"N", "radio", "music"},    {"NM", "", ""}, {"NMU", "radio", "music"}, {"MN", "radio", "music"},
      {"NM|U", "music", "music"},
  };
  for (const auto& evening : evenings) {
    CAPTURE(evening.Presses);
    // Otherwise a pause saved by the row before would silence this one.
    preferences.DeleteAll();
    MusicPlayer* music = nullptr;
    Radio* radio = nullptr;
    auto enter = [&] {
      world.Quit();
      SceneObject& level = MakeMusic("level/music and radio");
      music = level.Get<MusicPlayer>();
      radio = level.Get<Radio>();
      music->Initialize();
      radio->Initialize();
    };
    auto heard = [&]() -> std::string { return !music->IsStopped() ? "music" : radio->IsMute() ? "" : "radio"; };
    enter();
    for (char press : evening.Presses) {
      if (press == '|') enter();
      if (press == 'N') radio->Next();
      if (press == 'M') radio->Mute();
      if (press == 'U') radio->Unmute();
      // Longer than the half second between two skips, shorter than the five seconds after which a
      // muted song stops.
      RunFor(1);
    }
    CHECK(heard() == evening.Heard);
    // MN expects music here, so picking a song on the radio must also end the saved pause.
    enter();
    CHECK(heard() == evening.ThenHeard);
  }
  world.Quit();
}
