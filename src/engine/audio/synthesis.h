#pragma once
// Makes sounds from short recipes. A recipe lists parts; a part is one source followed by steps in the order written.
// docs/sounds.md explains the language.
#include <string>
#include <vector>

namespace engine {

using Samples = std::vector<float>;

// One sound that a recipe file promises: known at once, made later, on any thread.
struct SoundPlan {
  std::string Name;    // "horns/town": file and sound
  std::string Recipe;  // complete, with everything that it uses
  bool Loop = false;
  int Channels = 1;
  double Length = 0;  // seconds
  // Layers of an engine: the revs that the layer was made at, the engine's highest, and the seconds of two turns.
  double Revs = 0, TopRevs = 0, Cycle = 0;
};

struct Sound {
  static constexpr int Rate = 48000;
  std::vector<Samples> Channels;  // one, or two that are as long as each other
};

std::vector<SoundPlan> ReadSoundPlans(const std::string& path);  // throws std::runtime_error, which names the place
Sound MakeSound(const SoundPlan& plan);                          // the same plan always gives the same sound

// As the ear weighs it, in dB below full scale: of the whole sound, or of its loudest stretch of so many seconds.
double Loudness(const std::vector<Samples>& channels, int rate, double stretch = 0);
double PeakLevel(const std::vector<Samples>& channels);  // dB
inline constexpr int SynthesisVersion = 1;               // raise it when recipes sound different, to end old caches

}  // namespace engine
