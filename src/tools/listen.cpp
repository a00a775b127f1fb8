// listen [BEGINNING OF NAMES] [--out FOLDER]: makes sounds from the recipes, prints what can be measured of them, and
// writes WAV files and one picture of all spectrograms. It helps to write such recipes.
#include <fmt/core.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>

#include "tools/sound_sheet.h"

using engine::Samples;
using engine::Sound;

namespace {

// Only the first channel goes into the spectrum, while loudness and peak take all of them. A sound
// of more than 262144 samples is measured from a third of its length on, past its beginning, and
// what is left still fills the window of 131072.
void PrintMeasures(const engine::SoundPlan& plan, const Sound& sound, double seconds) {
  constexpr size_t size = 1 << 17;
  const Samples& samples = sound.Channels[0];
  auto strength = Spectrum(std::span(samples).subspan(samples.size() > 2 * size ? samples.size() / 3 : 0), size);
  double sum = 0, mean = 0, bands[4] = {};
  // Starts at 1 because the logarithm of 0 Hz would spoil the mean.
  for (size_t i = 1; i < strength.size(); ++i) {
    double hertz = double(i) * Sound::Rate / size, power = strength[i] * strength[i];
    sum += power;
    mean += power * std::log2(hertz);
    bands[hertz < 200 ? 0 : hertz < 1000 ? 1 : hertz < 5000 ? 2 : 3] += power;
  }
  // The centre is a mean of pitch, not of hertz: equal power at 100 and 400 Hz gives 200, not 250.
  // Bands are shares of the whole power, so half of it shows as -3 dB, and 1e-9 keeps an empty
  // band at -90 instead of minus infinity.
  fmt::print(
      "{:24} {:6.2f} s {:6.1f} dB  peak {:5.1f}  centre {:5.0f} Hz  below 200 Hz {:4.0f}, 1 kHz {:4.0f}, 5 kHz "
      "{:4.0f}, above {:4.0f}  {:4.0f} ms\n",
      plan.Name, plan.Length, engine::Loudness(sound.Channels, Sound::Rate, plan.Loop ? 0 : 0.1),
      engine::PeakLevel(sound.Channels), std::exp2(mean / sum), 10 * std::log10(bands[0] / sum + 1e-9),
      10 * std::log10(bands[1] / sum + 1e-9), 10 * std::log10(bands[2] / sum + 1e-9),
      10 * std::log10(bands[3] / sum + 1e-9), seconds * 1000);
}

}  // namespace

int main(int count, char** arguments) {
  std::string beginning, out = "build/sounds";
  for (int i = 1; i < count; ++i) {
    if (std::string_view(arguments[i]) == "--out" && i + 1 < count)
      out = arguments[++i];
    else
      beginning = arguments[i];
  }
  std::filesystem::create_directories(out);
  std::vector<std::string> files;
  for (const auto& file : std::filesystem::directory_iterator("content/sounds")) files.push_back(file.path().string());
  // A directory is listed in no particular order. Sorting keeps the printed lines and the sheet
  // alike from run to run.
  std::sort(files.begin(), files.end());
  std::vector<std::pair<std::string, Samples>> made;
  for (const std::string& file : files) {
    for (const engine::SoundPlan& plan : engine::ReadSoundPlans(file)) {
      if (!plan.Name.starts_with(beginning)) continue;
      auto start = std::chrono::steady_clock::now();
      Sound sound = MakeSound(plan);
      // The clock is read before PrintMeasures starts, so the time is that of MakeSound alone.
      PrintMeasures(plan, sound, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
      std::string name = plan.Name;
      // A slash would name a folder that does not exist: "car/horn" becomes "car-horn.wav".
      std::replace(name.begin(), name.end(), '/', '-');
      WriteWav(out + "/" + name + ".wav", sound);
      // Moves the channel out of the sound, so this must come after measuring and writing.
      made.emplace_back(plan.Name, std::move(sound.Channels[0]));
    }
  }
  SaveSheet(out + "/sheet.png", made);
}
