#include <doctest/doctest.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "engine/audio/clip.h"
#include "engine/core/log.h"
#include "testing/folder.h"

using namespace engine;

namespace {

// How sharply a loop bends at its seam, beside the sharpest hundredth of the bends elsewhere.
double SeamBend(const Samples& samples) {
  std::vector<double> bends;
  size_t count = samples.size();
  auto bend = [&](size_t i) {
    return std::abs(samples[i % count] - 2.0 * samples[(i + 1) % count] + samples[(i + 2) % count]);
  };
  for (size_t i = 0; i + 2 < count; i += 3) bends.push_back(bend(i));
  auto sharp = bends.begin() + long(bends.size() * 99 / 100);
  std::nth_element(bends.begin(), sharp, bends.end());
  return std::max(bend(count - 2), bend(count - 1)) / (*sharp + 1e-9);
}

}  // namespace

TEST_CASE("every recipe makes a sound that is as long and as loud as it says") {
  std::vector<std::string> problems = audioClips.Open("content/sounds");
  CHECK(problems.empty());
  CHECK(audioClips.All().size() > 80);
  for (const char* file :
       {"engine-bus", "engine-race", "engine-v8", "exhausts", "horns", "impacts", "interface", "tyres"}) {
    for (const SoundPlan& plan : ReadSoundPlans(std::string("content/sounds/") + file + ".json")) {
      CAPTURE(plan.Name);
      Sound sound = MakeSound(plan);
      REQUIRE(int(sound.Channels.size()) == plan.Channels);
      CHECK(double(sound.Channels[0].size()) / Sound::Rate == doctest::Approx(plan.Length).epsilon(0.001));
      double level = Loudness(sound.Channels, Sound::Rate, plan.Loop ? 0 : 0.1);
      CHECK(level > -38);
      CHECK(level < -8);
      CHECK(PeakLevel(sound.Channels) < -0.9);
      if (plan.Loop) CHECK(SeamBend(sound.Channels[0]) < 1.6);
    }
  }
}

TEST_CASE("broken recipes are refused with their place, and don't stop the others") {
  namespace fs = std::filesystem;
  TestFolder temporary;
  fs::path folder = temporary.Path;
  fs::create_directories(folder / "cache");
  std::ofstream(folder / "good.json") << R"({ "knock": {"length": 0.1, "parts": {"a": {"hit": 2, "low": 900}}} })";
  std::ofstream(folder / "lost.json") << R"({ "knock": {"use": "nowhere", "length": 0.1} })";
  std::ofstream(folder / "torn.json") << R"({ "knock": )";
  std::ofstream(folder / "typo.json") << R"({ "knock": {"length": 0.1, "parts": {"a": {"hit": 2, "lwo": 900}}} })";
  LogCapture log;
  AudioClips clips;
  std::vector<std::string> problems = clips.Open(folder.string());
  REQUIRE(problems.size() == 2);
  CHECK(problems[0].find("lost.json:1, sound \"knock\"") != std::string::npos);
  CHECK(clips.Find("good/knock"));
  try {
    MakeSound(ReadSoundPlans((folder / "typo.json").string())[0]);
    FAIL("a step that doesn't exist was taken");
  } catch (const std::exception& error) {
    CHECK(std::string(error.what()) == "sound typo/knock: part \"a\": there is no step \"lwo\"");
  }
}
