#include "engine/audio/synthesis_parts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <stdexcept>
#include <string_view>

namespace engine {

constexpr double Turn = 2 * std::numbers::pi;

double FromDecibel(double level) { return std::pow(10.0, level / 20); }

static const JsonValue& Wanted(bool is, const char* what, const JsonValue& value) {
  if (!is) throw std::runtime_error(std::string(what) + " is expected, not " + WriteJson(value));
  return value;
}
double RecipeNumber(const JsonValue& value) { return Wanted(value.IsNumber(), "a number", value).AsDouble(); }
double RecipeNumber(const JsonValue& recipe, std::string_view key, double fallback) {
  const JsonValue* value = recipe.Find(key);
  return value ? RecipeNumber(*value) : fallback;
}
const std::string& RecipeText(const JsonValue& value) { return Wanted(value.IsString(), "a text", value).AsString(); }
const std::vector<JsonValue>& RecipeList(const JsonValue& value) {
  return Wanted(value.IsList(), "a list", value).Items();
}
const std::vector<JsonValue>& RecipeMembers(const JsonValue& value) {
  return Wanted(value.IsRecord(), "a record", value).Items();
}
const JsonValue& RecipeMember(const JsonValue& recipe, std::string_view key) {
  const JsonValue* value = recipe.Find(key);
  if (!value) throw std::runtime_error("\"" + std::string(key) + "\" is missing");
  return *value;
}

namespace {

bool IsPointList(const JsonValue& value) { return value.IsList() && value.Size() > 0 && value.Items()[0].IsList(); }
bool IsCurve(const JsonValue& value) {
  return IsPointList(value) && value.Items()[0].Size() > 0 && !value.Items()[0].Items()[0].IsList();
}

}  // namespace

RecipeCurve::RecipeCurve(const JsonValue& value) {
  if (!IsCurve(value)) {
    m_Points.push_back({0, RecipeNumber(value)});
    return;
  }
  for (const JsonValue& point : value.Items()) {
    if (!point.IsList() || point.Size() != 2) throw std::runtime_error("a curve has points of [seconds, value]");
    m_Points.push_back({RecipeNumber(point.Items()[0]), RecipeNumber(point.Items()[1])});
  }
}

double RecipeCurve::Between(double seconds, bool musical) const {
  if (seconds <= m_Points.front().Time) return m_Points.front().Value;
  for (size_t i = 1; i < m_Points.size(); ++i) {
    const Point &from = m_Points[i - 1], &to = m_Points[i];
    if (seconds >= to.Time) continue;
    double way = (seconds - from.Time) / (to.Time - from.Time);
    if (musical && from.Value > 0 && to.Value > 0) return from.Value * std::pow(to.Value / from.Value, way);
    return from.Value + (to.Value - from.Value) * way;
  }
  return m_Points.back().Value;
}

namespace {

// "step": 800, "step": [800, 2] or "step": [[0, 800], [1, 200]]
class StepArguments {
 public:
  explicit StepArguments(const JsonValue& value) : m_Value(value) {
    if (value.IsList() && !IsCurve(value))
      for (const JsonValue& entry : value.Items()) m_Entries.push_back(&entry);
    else
      m_Entries.push_back(&value);
  }
  double operator()(size_t index, double fallback) const {
    return index < m_Entries.size() ? RecipeNumber(*m_Entries[index]) : fallback;
  }
  RecipeCurve Curve(size_t index, double fallback) const {
    return index < m_Entries.size() ? RecipeCurve(*m_Entries[index]) : RecipeCurve(fallback);
  }
  const JsonValue& Whole() const { return m_Value; }

 private:
  const JsonValue& m_Value;
  std::vector<const JsonValue*> m_Entries;
};

// In a loop everything repeats with the loop: a first pass only settles the filters, so that the end meets the start.
template <class F> void Filter(Samples& samples, const SoundSetting& setting, F step) {
  if (setting.Loop)
    for (size_t i = 0; i < samples.size(); ++i) step(samples[i], i);
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = float(step(samples[i], i));
}

// Low, band and high pass at once; stays stable while its frequency moves.
struct StateFilter {
  double Low = 0, Band = 0, High = 0, Damping = 1;

  void Tune(double frequency, double sharpness, int rate) {
    double g = std::tan(Turn / 2 * std::clamp(frequency, 5.0, rate * 0.45) / rate);
    Damping = 1 / sharpness;
    m_A1 = 1 / (1 + g * (g + Damping));
    m_A2 = g * m_A1;
    m_A3 = g * m_A2;
  }
  void Feed(double input) {
    double rest = input - m_S2;
    Band = m_A1 * m_S1 + m_A2 * rest;
    Low = m_S2 + m_A2 * m_S1 + m_A3 * rest;
    m_S1 = 2 * Band - m_S1;
    m_S2 = 2 * Low - m_S2;
    High = input - Damping * Band - Low;
  }

 private:
  double m_A1 = 0, m_A2 = 0, m_A3 = 0, m_S1 = 0, m_S2 = 0;
};

class WhiteNoise {  // loudness 1
 public:
  explicit WhiteNoise(unsigned seed) : m_State(seed * 2654435761u | 1) {}
  double operator()() {
    m_State ^= m_State << 13;
    m_State ^= m_State >> 17;
    m_State ^= m_State << 5;
    return int32_t(m_State) * (1.732 / 2147483648.0);
  }

 private:
  uint32_t m_State;
};

using StepFunction = void (*)(Samples&, const StepArguments&, const SoundSetting&);

// Calls wave(phase, step) for each sample, where `step` is how far the phase moves. A loop gets whole waves only.
template <class F>
void Oscillate(Samples& samples, const StepArguments& arguments, const SoundSetting& setting, F wave) {
  RecipeCurve frequency = arguments.Curve(0, 1);
  double seconds = 1.0 / setting.Rate, phase = 0, fit = 1;
  if (setting.Loop) {
    double waves = 0;
    for (size_t i = 0; i < samples.size(); ++i) waves += frequency.PitchAt(i * seconds) * seconds;
    fit = std::max(1.0, std::round(waves)) / waves;
  }
  for (size_t i = 0; i < samples.size(); ++i) {
    double step = frequency.PitchAt(i * seconds) * setting.Note * fit * seconds;
    samples[i] = float(wave(phase, step));
    phase += step;
    phase -= std::floor(phase);
  }
}

// Rounds off the jump of a wave, which would fold back as false tones.
double SoftStep(double phase, double step) {
  if (phase < step) {
    double x = phase / step;
    return x + x - x * x - 1;
  }
  if (phase > 1 - step) {
    double x = (phase - 1) / step;
    return x * x + x + x + 1;
  }
  return 0;
}

void SineSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  Oscillate(samples, arguments, setting, [](double phase, double) { return std::sin(Turn * phase); });
}
void SawSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  Oscillate(samples, arguments, setting,
            [](double phase, double step) { return 2 * phase - 1 - SoftStep(phase, step); });
}
void SquareSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double width = arguments(1, 0.5);
  Oscillate(samples, arguments, setting, [width](double phase, double step) {
    double second = phase + 1 - width;
    second -= std::floor(second);
    return (phase < width ? 1.0 : -1.0) + SoftStep(phase, step) - SoftStep(second, step) + 1 - 2 * width;
  });
}
void TriangleSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  Oscillate(samples, arguments, setting, [](double phase, double) { return 4 * std::abs(phase - 0.5) - 1; });
}
void BellSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double ratio = arguments(1, 1), depth = arguments(2, 1), fade = arguments(3, 1), time = 0;
  Oscillate(samples, arguments, setting, [&](double phase, double) {
    double bend = depth * std::exp(-4 * time / fade);
    time += 1.0 / setting.Rate;
    return std::sin(Turn * phase + bend * std::sin(Turn * phase * ratio));
  });
}

void NoiseSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double slope = arguments(0, 0);  // dB an octave
  WhiteNoise noise(setting.Seed);
  for (float& sample : samples) sample = float(noise());
  if (slope <= -4) {  // brown
    double state = 0, follow = Turn * 25 / setting.Rate;
    Filter(samples, setting, [&](double x, size_t) { return state += (x - state) * follow; });
  } else if (slope < 0) {  // pink: three slow followers and the rest
    double a = 0, b = 0, c = 0;
    Filter(samples, setting, [&](double x, size_t) {
      a = 0.99765 * a + x * 0.0990460;
      b = 0.96300 * b + x * 0.2965164;
      c = 0.57000 * c + x * 1.0526913;
      return a + b + c + x * 0.1848;
    });
  }
}

void HitSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double width = arguments(0, 1) / 1000 * setting.Rate;
  for (size_t i = 0; i < samples.size() && i < width; ++i) samples[i] = float(std::sin(Turn / 2 * i / width));
}

void GrainsSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  RecipeCurve density = arguments.Curve(0, 100);
  double milliseconds = arguments(1, 0.5), spread = arguments(2, 12), seconds = 1.0 / setting.Rate;
  std::mt19937 random(setting.Seed);
  std::uniform_real_distribution<double> uniform(0, 1);
  for (size_t i = 0; i < samples.size(); ++i) {
    if (uniform(random) >= density.At(i * seconds) * seconds) continue;
    double width = milliseconds / 1000 * (0.5 + uniform(random)) * setting.Rate;
    double strength = FromDecibel(-spread * uniform(random)) * (uniform(random) < 0.5 ? -1 : 1);
    for (size_t k = 0; k < width; ++k) {
      size_t at = i + k;
      if (at >= samples.size()) {
        if (!setting.Loop) break;
        at %= samples.size();
      }
      samples[at] += float(strength * std::sin(Turn / 2 * k / width));
    }
  }
}

// The gas of one ignition: up within `bite`, away within `width`.
void AddBlow(Samples& samples, const SoundSetting& setting, double time, double strength, double width, double bite) {
  int64_t first = int64_t(std::ceil(time * setting.Rate)), size = int64_t(samples.size());
  double late = double(first) / setting.Rate - time;
  double slow = std::exp(-late / width), slower = std::exp(-1 / (width * setting.Rate));
  double fast = std::exp(-late / bite), faster = std::exp(-1 / (bite * setting.Rate));
  double fit = strength / (1 - bite / width);
  for (int64_t i = 0, count = int64_t(width * 9 * setting.Rate); i < count; ++i, slow *= slower, fast *= faster) {
    int64_t at = first + i;
    if (setting.Loop)
      at = (at % size + size) % size;
    else if (at < 0 || at >= size)
      continue;
    samples[size_t(at)] += float(fit * (slow - fast));
  }
}
void BlowsSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  if (!setting.Ignitions) throw std::runtime_error("blows need an engine that fires");
  double width = arguments(0, 3) / 1000, bite = std::min(arguments(1, 0.3) / 1000, width * 0.9);
  int bank = int(arguments(2, -1));
  double late = arguments(3, 0) / 6 / setting.Revs;
  for (const Ignition& ignition : *setting.Ignitions)
    if (bank < 0 || ignition.Bank == bank)
      AddBlow(samples, setting, ignition.Time + late, ignition.Strength, width, bite);
}
void RushSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  BlowsSource(samples, arguments, setting);
  WhiteNoise noise(setting.Seed);
  for (float& sample : samples) sample *= float(noise());
}

void WhineSource(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double teeth = std::round(arguments(0, 20)), wobble = arguments(1, 0.3), turned = 0, seconds = 1.0 / setting.Rate;
  for (size_t i = 0; i < samples.size(); ++i) {
    double bend = wobble * std::sin(Turn * turned), phase = Turn * teeth * turned;
    samples[i] = float((1 + bend) * (std::sin(phase + bend) + 0.4 * std::sin(2 * phase) + 0.2 * std::sin(3 * phase)));
    turned += (setting.MovingRevs ? setting.MovingRevs->At(i * seconds) : setting.Revs) / 60 * seconds;
  }
}

template <class F>
void FrequencyStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting, F pick) {
  RecipeCurve frequency = arguments.Curve(0, 1000);
  double sharpness = arguments(1, 0.707);
  StateFilter filter;
  filter.Tune(frequency.At(0), sharpness, setting.Rate);
  Filter(samples, setting, [&](double x, size_t i) {
    if (!frequency.Constant() && i % 16 == 0)
      filter.Tune(frequency.PitchAt(double(i) / setting.Rate), sharpness, setting.Rate);
    filter.Feed(x);
    return pick(filter, x);
  });
}
void LowStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  FrequencyStep(samples, arguments, setting, [](const StateFilter& f, double) { return f.Low; });
}
void HighStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  FrequencyStep(samples, arguments, setting, [](const StateFilter& f, double) { return f.High; });
}
void BandStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  FrequencyStep(samples, arguments, setting, [](const StateFilter& f, double) { return f.Band * f.Damping; });
}
void PeakStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double gain = FromDecibel(arguments(2, 6)) - 1;
  FrequencyStep(samples, arguments, setting,
                [gain](const StateFilter& f, double x) { return x + gain * f.Damping * f.Band; });
}

void AmpStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  RecipeCurve strength = arguments.Curve(0, 1);
  for (size_t i = 0; i < samples.size(); ++i) samples[i] *= float(strength.At(double(i) / setting.Rate));
}
void FadeStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double less = std::pow(0.001, 1 / (arguments(0, 1) * setting.Rate)), attack = arguments(1, 0.001), strength = 1;
  for (size_t i = 0; i < samples.size(); ++i, strength *= less)
    samples[i] *= float(strength * std::min(1.0, i / attack / setting.Rate));
}
void KeyStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double attack = arguments(0, 0.005), release = arguments(1, 0.1);
  for (size_t i = 0; i < samples.size(); ++i) {
    double time = double(i) / setting.Rate, strength = std::min(1.0, time / attack);
    if (time > setting.Held) strength *= std::exp(-4 * (time - setting.Held) / release);
    samples[i] *= float(strength);
  }
}
void DriveStep(Samples& samples, const StepArguments& arguments, const SoundSetting&) {
  double roughness = arguments(0, 2), bias = arguments(1, 0), top = 1e-9;
  for (float sample : samples) top = std::max(top, double(std::abs(sample)));
  for (float& sample : samples)
    sample = float(std::tanh(roughness * (sample / top + bias)) - std::tanh(roughness * bias));
}
void PipeStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  constexpr double speedOfSound = 340;
  std::vector<double> line(std::max<size_t>(1, size_t(2 * arguments(0, 1) / speedOfSound * setting.Rate)));
  double echo = -arguments(1, 0.6), follow = 1 - std::exp(-Turn * arguments(2, 1500) / setting.Rate), back = 0;
  size_t at = 0;
  Filter(samples, setting, [&](double x, size_t) {
    back += (line[at] - back) * follow;
    double out = line[at] = x + echo * back;
    if (++at == line.size()) at = 0;
    return out;
  });
}
void TrembleStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double frequency = arguments(0, 5), depth = arguments(1, 0.3), length = double(samples.size()) / setting.Rate;
  if (setting.Loop) frequency = std::max(1.0, std::round(frequency * length)) / length;
  for (size_t i = 0; i < samples.size(); ++i)
    samples[i] *= float(1 - depth * (0.5 - 0.5 * std::cos(Turn * frequency * i / setting.Rate)));
}
void WaverStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  std::vector<double> points(std::max<size_t>(2, size_t(arguments(0, 3) * samples.size() / setting.Rate)));
  std::mt19937 random(setting.Seed + 7);
  for (double& point : points) point = random() / 4294967296.0;
  double depth = arguments(1, 0.3);
  for (size_t i = 0; i < samples.size(); ++i) {
    double place = double(i) / samples.size() * points.size();
    size_t from = size_t(place);
    double way = 0.5 - 0.5 * std::cos(Turn / 2 * (place - from));
    double value = points[from % points.size()] * (1 - way) + points[(from + 1) % points.size()] * way;
    samples[i] *= float(1 - depth * value);
  }
}

struct Mode {
  double Frequency, Seconds, Strength;  // seconds to -60 dB
};
void Ring(Samples& samples, const SoundSetting& setting, const std::vector<Mode>& modes) {
  Samples sum(samples.size());
  for (const Mode& mode : modes) {
    if (mode.Frequency > setting.Rate * 0.45) continue;
    double turn = Turn * mode.Frequency / setting.Rate, stay = std::pow(0.001, 1 / (mode.Seconds * setting.Rate));
    double first = 2 * stay * std::cos(turn), second = stay * stay, gain = mode.Strength * std::sin(turn);
    double y1 = 0, y2 = 0;
    Samples one = samples;
    Filter(one, setting, [&](double x, size_t) {
      double y = gain * x + first * y1 - second * y2;
      y2 = y1;
      return y1 = y;
    });
    for (size_t i = 0; i < sum.size(); ++i) sum[i] += one[i];
  }
  samples.swap(sum);
}
void ModesStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  std::vector<Mode> modes;
  if (!IsPointList(arguments.Whole())) throw std::runtime_error("modes are a list of [Hz, seconds, strength]");
  for (const JsonValue& value : arguments.Whole().Items()) {
    StepArguments mode(value);
    modes.push_back({mode(0, 500), mode(1, 0.2), mode(2, 1)});
  }
  Ring(samples, setting, modes);
}
void PlateStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  double lowest = arguments(0, 300), highest = arguments(1, 5000), seconds = arguments(3, 0.3),
         slope = arguments(4, -3);
  int count = int(arguments(2, 12));
  std::mt19937 random(setting.Seed + 3);
  std::uniform_real_distribution<double> uniform(0, 1);
  std::vector<Mode> modes;
  for (int i = 0; i < count; ++i) {
    double frequency = lowest * std::pow(highest / lowest, (i + 0.8 * uniform(random)) / count);
    double stay = seconds * std::pow(lowest / frequency, 0.45) * (0.7 + 0.6 * uniform(random));
    double strength = FromDecibel(slope * std::log2(frequency / lowest)) * (0.5 + uniform(random));
    modes.push_back({frequency, stay, strength});
  }
  Ring(samples, setting, modes);
}
void AgainStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  size_t later = size_t(arguments(0, 0.1) * setting.Rate);
  double strength = arguments(1, 0.5);
  Samples before = samples;
  for (size_t i = later; i < samples.size(); ++i) samples[i] += float(strength * before[i - later]);
}
void RoomStep(Samples& samples, const StepArguments& arguments, const SoundSetting& setting) {
  std::vector<Samples> channels{samples};
  Room{arguments(0, 0.3), arguments(2, 4000), arguments(1, 0.2)}.AddTo(channels, samples, setting.Rate, setting.Loop);
  samples.swap(channels[0]);
}

struct StepEntry {
  std::string_view Name;
  StepFunction Function;
};
constexpr StepEntry SourceTable[] = {
    {"sine", SineSource},   {"saw", SawSource},     {"square", SquareSource}, {"triangle", TriangleSource},
    {"bell", BellSource},   {"noise", NoiseSource}, {"hit", HitSource},       {"grains", GrainsSource},
    {"blows", BlowsSource}, {"rush", RushSource},   {"whine", WhineSource},
};
constexpr StepEntry StepTable[] = {
    {"low", LowStep},     {"high", HighStep},   {"band", BandStep},   {"peak", PeakStep},   {"amp", AmpStep},
    {"fade", FadeStep},   {"key", KeyStep},     {"drive", DriveStep}, {"pipe", PipeStep},   {"tremble", TrembleStep},
    {"waver", WaverStep}, {"modes", ModesStep}, {"plate", PlateStep}, {"again", AgainStep}, {"room", RoomStep},
};
template <size_t Size> StepFunction FindStep(const StepEntry (&table)[Size], std::string_view name) {
  for (const StepEntry& entry : table)
    if (entry.Name == name) return entry.Function;
  return nullptr;
}

// A word after the name tells two steps of a kind apart: "peak 2".
std::string_view StepName(std::string_view key) { return key.substr(0, key.find(' ')); }

// The keys of a recipe that aren't steps.
constexpr std::string_view Facts[] = {"parts", "loop", "length", "level", "seed",  "fires",  "top",
                                      "rough", "revs", "load",   "from",  "bass",  "hold",   "pan",
                                      "wide",  "duck", "send",   "space", "layer", "layers", "patterns"};

Samples MakePart(const JsonValue& part, size_t count, const SoundSetting& setting, double& delay) {
  Samples samples(count);
  // The last source counts, because the user of a recipe may give a part another one.
  const JsonValue* source = nullptr;
  StepFunction make = nullptr;
  for (const JsonValue& value : RecipeMembers(part)) {
    StepFunction found = FindStep(SourceTable, value.Key);
    if (!found) continue;
    make = found;
    source = &value;
  }
  if (!make) throw std::runtime_error("it has no source");
  make(samples, StepArguments(*source), setting);

  double gain = 0;
  for (const JsonValue& value : part.Items()) {
    std::string_view name = StepName(value.Key);
    if (name == "gain")
      gain = RecipeNumber(value);
    else if (name == "at")
      delay = RecipeNumber(value);
    else if (StepFunction step = FindStep(StepTable, name))
      step(samples, StepArguments(value), setting);
    else if (!FindStep(SourceTable, value.Key))
      throw std::runtime_error("there is no step \"" + std::string(name) + "\"");
  }
  // Every part is brought to the same loudness, so that "gain" says how loud it is beside the others.
  double level = Loudness({samples}, setting.Rate, setting.Loop ? 0 : 0.1);
  float strength = level < -100 ? 0 : float(FromDecibel(gain - level));
  for (float& sample : samples) sample *= strength;
  return samples;
}

}  // namespace

Samples MixParts(const JsonValue& recipe, size_t count, SoundSetting setting) {
  Samples mix(count);
  unsigned seed = setting.Seed;
  for (const JsonValue& value : RecipeMembers(RecipeMember(recipe, "parts"))) {
    setting.Seed = ++seed * 7919;
    double delay = 0;
    Samples part;
    try {
      part = MakePart(value, count, setting, delay);
    } catch (const std::exception& error) {
      throw std::runtime_error("part \"" + value.Key + "\": " + error.what());
    }
    size_t shift = size_t(std::max(0.0, delay) * setting.Rate);
    for (size_t i = 0; i + shift < count; ++i) mix[i + shift] += part[i];
  }
  for (const JsonValue& value : recipe.Items()) {
    std::string_view name = StepName(value.Key);
    if (StepFunction step = FindStep(StepTable, name))
      step(mix, StepArguments(value), setting);
    else if (std::find(std::begin(Facts), std::end(Facts), name) == std::end(Facts))
      throw std::runtime_error("there is no step \"" + std::string(name) + "\"");
  }
  return mix;
}

void Room::AddTo(std::vector<Samples>& channels, const Samples& dry, int rate, bool loop) const {
  // Eight echoes of unlike length feed each other and lose their treble.
  struct Echo {
    Samples Line;
    size_t At = 0;
    double Dull = 0, Stay = 0, Out = 0;
  };
  constexpr double milliseconds[] = {11.3, 13.7, 17.9, 21.1, 25.3, 29.9, 34.7, 41.3};
  double size = std::clamp(Seconds, 0.15, 1.5) / 1.2 + 0.25, follow = 1 - std::exp(-Turn * Brightness / rate);
  std::array<Echo, 8> echoes;
  for (size_t i = 0; i < echoes.size(); ++i) {
    double length = milliseconds[i] / 1000 * size;
    echoes[i].Line.resize(size_t(length * rate));
    echoes[i].Stay = std::pow(0.001, length / Seconds);
  }
  for (int pass = loop ? 0 : 1; pass < 2; ++pass) {
    for (size_t n = 0; n < dry.size(); ++n) {
      double sum = 0;
      for (Echo& echo : echoes) {
        echo.Dull += (echo.Line[echo.At] - echo.Dull) * follow;
        sum += echo.Out = echo.Dull * echo.Stay;
      }
      for (Echo& echo : echoes) {
        echo.Line[echo.At] = float(dry[n] + echo.Out - sum / 4);
        if (++echo.At == echo.Line.size()) echo.At = 0;
      }
      if (pass == 0) continue;
      for (size_t side = 0; side < channels.size(); ++side)
        channels[side][n] +=
            float(Share * (echoes[side].Out - echoes[side + 2].Out + echoes[side + 4].Out - echoes[side + 6].Out));
    }
  }
}

double Loudness(const std::vector<Samples>& channels, int rate, double stretch) {
  size_t count = channels[0].size();
  std::vector<double> power(count + 1);
  const double lift = std::sqrt(FromDecibel(4));  // the ear: 4 dB more above 1.7 kHz, nothing below 40 Hz
  for (const Samples& samples : channels) {
    StateFilter shelf, high;
    shelf.Tune(1682, 0.707, rate);
    high.Tune(38, 0.5, rate);
    auto feed = [&](double x) {
      shelf.Feed(x);
      high.Feed(shelf.Low + lift * shelf.Damping * shelf.Band + lift * lift * shelf.High);
    };
    for (size_t i = 0; i < std::min(count, size_t(rate) * 5); ++i) feed(samples[i]);
    for (size_t i = 0; i < count; ++i) {
      feed(samples[i]);
      power[i + 1] += high.High * high.High;
    }
  }
  for (size_t i = 0; i < count; ++i) power[i + 1] += power[i];
  size_t window = stretch > 0 ? size_t(stretch * rate) : count;
  double most = 0;
  if (window >= count)
    most = power[count] / double(std::max<size_t>(window, 1));
  else
    for (size_t i = 0; i + window <= count; i += window / 8 + 1)
      most = std::max(most, (power[i + window] - power[i]) / double(window));
  return 10 * std::log10(most + 1e-12) - 0.7;
}

double PeakLevel(const std::vector<Samples>& channels) {
  float top = 0;
  for (const Samples& samples : channels)
    for (float sample : samples) top = std::max(top, std::abs(sample));
  return 20 * std::log10(top + 1e-9);
}

}  // namespace engine
