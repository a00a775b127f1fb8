#include "engine/audio/synthesis.h"

#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <optional>
#include <random>
#include <sstream>
#include <stdexcept>

#include "engine/audio/synthesis_parts.h"

namespace engine {

namespace {

constexpr int InnerRate = 2 * Sound::Rate;  // sounds with hard edges are made at twice the rate: no false tones

void OverrideRecipe(json::object& base, const json::object& with) {
  for (const auto& [key, value] : with) {
    json::value* old = base.if_contains(key);
    if (value.is_null())
      base.erase(key);
    else if (old && old->is_object() && value.is_object())
      OverrideRecipe(old->get_object(), value.get_object());
    else
      base[key] = value;
  }
}

class RecipeFolder {
 public:
  explicit RecipeFolder(std::filesystem::path folder) : m_Folder(std::move(folder)) {}

  json::object ReadFile(const std::string& name) {
    std::filesystem::path path = m_Folder / (name + ".json");
    std::ifstream file(path);
    if (!file) throw std::runtime_error("there is no recipe " + path.string());
    std::stringstream text;
    text << file.rdbuf();
    json::parse_options options;
    options.allow_comments = options.allow_trailing_commas = true;
    json::error_code error;
    json::value recipe = json::parse(text.str(), error, {}, options);
    if (error) throw std::runtime_error(path.string() + ": " + error.message());
    if (!recipe.is_object()) throw std::runtime_error(path.string() + ": a recipe is an object");
    return recipe.get_object();
  }

  // Puts what a recipe uses under it. "use" names a neighbour in the same file, a file, or "file/sound".
  json::object Resolve(json::object recipe, const json::object& neighbours, int depth = 0) {
    const json::value* use = recipe.if_contains("use");
    if (!use) return recipe;
    if (!use->is_string() || depth > 8) throw std::runtime_error("\"use\" names another recipe, and never itself");
    std::string name(use->get_string());
    json::object base;
    if (const json::value* near = neighbours.if_contains(name)) {
      base = Resolve(near->as_object(), neighbours, depth + 1);
    } else {
      size_t cut = name.find('/');
      json::object file = ReadFile(name.substr(0, cut));
      if (cut == std::string::npos) {
        base = Resolve(file, {}, depth + 1);
      } else {
        const json::value* inner = file.if_contains(name.substr(cut + 1));
        if (!inner) throw std::runtime_error("there is no sound " + name);
        base = Resolve(inner->as_object(), file, depth + 1);
      }
    }
    recipe.erase("use");
    OverrideRecipe(base, recipe);
    return base;
  }

 private:
  std::filesystem::path m_Folder;
};

// {"off": a, "on": b} stands for a value by engine load.
json::value ByLoad(const json::value& value, double load) {
  if (const json::array* entries = value.if_array()) {
    json::array result;
    for (const json::value& entry : *entries) result.push_back(ByLoad(entry, load));
    return result;
  }
  const json::object* object = value.if_object();
  if (!object) return value;
  if (object->size() == 2 && object->contains("off") && object->contains("on")) {
    double off = RecipeNumber(object->at("off")), on = RecipeNumber(object->at("on"));
    return off > 0 && on > 0 ? off * std::pow(on / off, load) : off + (on - off) * load;
  }
  json::object result;
  for (const auto& [key, entry] : *object) result[key] = ByLoad(entry, load);
  return result;
}

double EntryOr(const json::array& entries, size_t index, double fallback) {
  return index < entries.size() ? RecipeNumber(entries[index]) : fallback;
}

// "idle": [revs, load, loudness, cycles fired and cut]. A layer is a whole number of cycles, so that it closes.
struct EngineLayer {
  double Revs, Load, Level;
  int Fired, Cut, Cycles;
  size_t Count;

  explicit EngineLayer(const json::array& entries) {
    double wanted = EntryOr(entries, 0, 1000);
    Load = EntryOr(entries, 1, 1);
    Level = EntryOr(entries, 2, -20);
    Fired = std::max(1, int(EntryOr(entries, 3, 1)));
    Cut = int(EntryOr(entries, 4, 0));
    int pattern = Fired + Cut;
    Cycles = int(std::ceil(2.4 * wanted / 120 / pattern)) * pattern;
    Count = size_t(std::lround(Cycles * 120 / wanted * Sound::Rate));
    Revs = Cycles * 120.0 * Sound::Rate / double(Count);
  }
};

// Uneven strengths and times keep an engine from sounding like an organ.
std::vector<Ignition> EngineIgnitions(const json::object& recipe, const EngineLayer& layer) {
  std::mt19937 random(17);
  std::normal_distribution<double> normal;
  double rough = RecipeNumber(ByLoad(recipe.at("rough"), layer.Load)) * std::sqrt(1000 / layer.Revs);
  std::vector<Ignition> ignitions;
  for (int cycle = 0; cycle < layer.Cycles; ++cycle) {
    bool fired = cycle % (layer.Fired + layer.Cut) < layer.Fired;
    for (const json::value& entry : recipe.at("fires").as_array()) {  // [degrees, strength, bank]
      const json::array& fire = entry.as_array();
      double time = (cycle * 720 + EntryOr(fire, 0, 0) + 12 * rough * normal(random)) / 6 / layer.Revs;
      double strength = EntryOr(fire, 1, 1) * std::max(0.1, 1 + rough * normal(random)) * (fired ? 1 : 0.12);
      ignitions.push_back({time, strength, int(EntryOr(fire, 2, 0))});
    }
  }
  return ignitions;
}

// The same engine while its revs move: starting, stopping, a blip of the throttle.
std::vector<Ignition> MovingIgnitions(const json::object& recipe, const RecipeCurve& revs, double length) {
  std::mt19937 random(5);
  std::normal_distribution<double> normal;
  double rough = RecipeNumber(recipe.at("rough")), turned = 0;
  std::vector<Ignition> ignitions;
  constexpr double step = 1e-5;
  for (double time = 0; time < length; time += step) {
    double next = turned + revs.At(time) * 6 * step;
    for (const json::value& entry : recipe.at("fires").as_array()) {
      const json::array& fire = entry.as_array();
      double angle = EntryOr(fire, 0, 0);
      if (std::floor((next - angle) / 720) <= std::floor((turned - angle) / 720)) continue;
      double strength = EntryOr(fire, 1, 1) * std::max(0.1, 1 + rough * normal(random));
      ignitions.push_back({time, strength, int(EntryOr(fire, 2, 0))});
    }
    turned = next;
  }
  return ignitions;
}

Samples HalveRate(const Samples& samples, bool loop) {
  constexpr int reach = 31;
  static const auto taps = [] {  // an array has no destructor, which could run before the last worker has ended
    std::array<double, 2 * reach + 1> taps{};
    double sum = 0;
    for (int i = -reach; i <= reach; ++i) {
      double angle = std::numbers::pi * i / (reach + 1);
      double window = 0.42 + 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
      double pass = i ? std::sin(std::numbers::pi * i * 0.46) / (std::numbers::pi * i) : 0.46;
      sum += taps[size_t(i + reach)] = window * pass;
    }
    for (double& tap : taps) tap /= sum;
    return taps;
  }();
  Samples result(samples.size() / 2);
  int64_t size = int64_t(samples.size());
  for (int64_t i = 0; i < int64_t(result.size()); ++i) {
    double sum = 0;
    for (int64_t k = -reach; k <= reach; ++k) {
      int64_t at = 2 * i + k;
      if (at < 0 || at >= size) {
        if (!loop) continue;
        at = (at + size) % size;
      }
      sum += taps[size_t(k + reach)] * samples[size_t(at)];
    }
    result[size_t(i)] = float(sum);
  }
  return result;
}

void Finish(Sound& sound, bool loop, double level) {
  double gain = level - Loudness(sound.Channels, Sound::Rate, loop ? 0 : 0.1);
  gain = std::min(gain, -1 - PeakLevel(sound.Channels));  // rather quieter than clipped
  float strength = float(FromDecibel(gain));
  for (Samples& samples : sound.Channels) {
    for (float& sample : samples) sample *= strength;
    if (loop) continue;
    size_t fade = std::min<size_t>(samples.size(), Sound::Rate / 100);
    for (size_t i = 0; i < fade; ++i) samples[samples.size() - 1 - i] *= float(i) / float(fade);
  }
}

Sound MakeEngineLayer(json::object recipe) {
  EngineLayer layer(recipe.at("layer").as_array());
  std::vector<Ignition> ignitions = EngineIgnitions(recipe, layer);
  json::object mix = ByLoad(recipe, layer.Load).as_object();
  SoundSetting setting;  // blows are soft enough to need no higher rate
  setting.Loop = true;
  setting.Ignitions = &ignitions;
  setting.Revs = layer.Revs;
  Sound sound{{MixParts(mix, layer.Count, setting)}};
  Finish(sound, true, layer.Level);
  return sound;
}

Sound MakeMix(json::object recipe, const SoundPlan& plan) {
  SoundSetting setting;
  setting.Rate = InnerRate;
  setting.Loop = plan.Loop;
  setting.Seed = unsigned(RecipeNumber(recipe, "seed", 1));
  std::vector<Ignition> ignitions;
  std::optional<RecipeCurve> revs;
  if (const json::value* curve = recipe.if_contains("revs")) {
    revs.emplace(*curve);
    recipe = ByLoad(recipe, RecipeNumber(recipe, "load", 0.5)).as_object();
    ignitions = MovingIgnitions(recipe, *revs, plan.Length);
    setting.Ignitions = &ignitions;
    setting.MovingRevs = &*revs;
    setting.Revs = 2500;
  }
  size_t count = 2 * size_t(plan.Length * Sound::Rate);
  Sound sound{{HalveRate(MixParts(recipe, count, setting), plan.Loop)}};
  if (const json::value* space = recipe.if_contains("space")) {  // a room around the listener
    const json::array& numbers = space->as_array();
    Samples dry = sound.Channels[0];
    sound.Channels.push_back(dry);
    Room{EntryOr(numbers, 0, 0.3), 4500, EntryOr(numbers, 1, 0.15)}.AddTo(sound.Channels, dry, Sound::Rate, plan.Loop);
  }
  Finish(sound, plan.Loop, RecipeNumber(recipe, "level", -18));
  return sound;
}

SoundPlan PlanSound(std::string name, const json::object& recipe) {
  SoundPlan plan;
  plan.Name = std::move(name);
  if (recipe.contains("song")) {
    plan.Loop = true;
    plan.Channels = 2;
    plan.Length = SongLength(recipe);
  } else if (const json::value* entries = recipe.if_contains("layer")) {
    EngineLayer layer(entries->as_array());
    plan.Loop = true;
    plan.Length = double(layer.Count) / Sound::Rate;
    plan.Revs = layer.Revs;
    plan.TopRevs = RecipeNumber(recipe, "top", 6500);
    plan.Cycle = 120 / layer.Revs;
  } else {
    if (!recipe.contains("parts")) throw std::runtime_error("it has no parts");
    const json::value* loop = recipe.if_contains("loop");
    plan.Loop = loop && loop->as_bool();
    plan.Channels = recipe.contains("space") ? 2 : 1;
    plan.Length = RecipeNumber(recipe, "length", 1);
    if (!(plan.Length > 0 && plan.Length < 600)) throw std::runtime_error("its length must be 0 to 600 seconds");
  }
  plan.Recipe = json::serialize(recipe);
  return plan;
}

}  // namespace

std::vector<SoundPlan> ReadSoundPlans(const std::string& path) {
  std::filesystem::path file(path);
  RecipeFolder folder(file.parent_path());
  std::string name = file.stem().string();
  json::object all = folder.ReadFile(name);
  std::vector<SoundPlan> plans;
  std::string place = path;
  try {
    json::object whole = folder.Resolve(all, {});
    if (whole.contains("song")) {
      plans.push_back(PlanSound(name, whole));
    } else if (const json::value* layers = whole.if_contains("layers")) {
      json::object engine = whole;
      engine.erase("layers");
      for (const auto& [layer, entries] : layers->as_object()) {
        place = path + ", layer \"" + std::string(layer) + "\"";
        engine["layer"] = entries;
        plans.push_back(PlanSound(name + "/" + std::string(layer), engine));
      }
    } else {
      for (const auto& [key, recipe] : all) {
        if (key.starts_with('#')) continue;  // only for others to use
        place = path + ", sound \"" + std::string(key) + "\"";
        plans.push_back(PlanSound(name + "/" + std::string(key), folder.Resolve(recipe.as_object(), all)));
      }
    }
  } catch (const std::exception& error) {
    throw std::runtime_error(place + ": " + error.what());
  }
  return plans;
}

Sound MakeSound(const SoundPlan& plan) {
  try {
    json::object recipe = json::parse(plan.Recipe).as_object();
    if (recipe.contains("song")) return MakeSong(recipe);
    if (recipe.contains("layer")) return MakeEngineLayer(std::move(recipe));
    return MakeMix(std::move(recipe), plan);
  } catch (const std::exception& error) {
    throw std::runtime_error("sound " + plan.Name + ": " + error.what());
  }
}

}  // namespace engine
