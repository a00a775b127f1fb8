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

void OverrideRecipe(JsonValue& base, const JsonValue& with) {
  for (const JsonValue& value : with.Items()) {
    JsonValue result = value;
    if (const JsonValue* old = base.Find(value.Key); old && old->IsRecord() && value.IsRecord()) {
      result = *old;
      OverrideRecipe(result, value);
    }
    if (value.IsNull())
      base.Remove(value.Key);
    else
      base.Set(value.Key, std::move(result));
  }
}

class RecipeFolder {
 public:
  explicit RecipeFolder(std::filesystem::path folder) : m_Folder(std::move(folder)) {}

  JsonValue ReadFile(const std::string& name) {
    std::filesystem::path path = m_Folder / (name + ".json");
    std::ifstream file(path);
    if (!file) throw std::runtime_error("there is no recipe " + path.string());
    std::stringstream text;
    text << file.rdbuf();
    Problem problem{path.string()};
    std::optional<JsonValue> recipe = ParseJson(text.str(), &problem);
    if (!recipe) throw std::runtime_error(problem.Text());
    if (!recipe->IsRecord()) throw std::runtime_error(path.string() + ": a recipe is a record");
    return std::move(*recipe);
  }

  // Puts what a recipe uses under it. "use" names a neighbour in the same file, a file, or "file/sound".
  JsonValue Resolve(JsonValue recipe, const JsonValue& neighbours, int depth = 0) {
    const JsonValue* use = recipe.Find("use");
    if (!use) return recipe;
    if (!use->IsString() || depth > 8) throw std::runtime_error("\"use\" names another recipe, and never itself");
    const std::string name = use->AsString();
    JsonValue base;
    if (const JsonValue* near = neighbours.Find(name)) {
      base = Resolve(*near, neighbours, depth + 1);
    } else {
      size_t cut = name.find('/');
      JsonValue file = ReadFile(name.substr(0, cut));
      if (cut == std::string::npos) {
        base = Resolve(file, {}, depth + 1);
      } else {
        const JsonValue* inner = file.Find(name.substr(cut + 1));
        if (!inner) throw std::runtime_error("there is no sound " + name);
        base = Resolve(*inner, file, depth + 1);
      }
    }
    recipe.Remove("use");
    OverrideRecipe(base, recipe);
    return base;
  }

 private:
  std::filesystem::path m_Folder;
};

// {"off": a, "on": b} stands for a value by engine load.
JsonValue ByLoad(const JsonValue& value, double load) {
  JsonValue result = value;
  if (value.Size() == 2 && value.Find("off") && value.Find("on")) {
    double off = RecipeNumber(value["off"]), on = RecipeNumber(value["on"]);
    result = off > 0 && on > 0 ? off * std::pow(on / off, load) : off + (on - off) * load;
    result.Key = value.Key;
  } else if (value.IsList() || value.IsRecord()) {
    for (JsonValue& entry : result.Items()) entry = ByLoad(entry, load);
  }
  return result;
}

double EntryOr(const JsonValue& entries, size_t index, double fallback) {
  return index < RecipeList(entries).size() ? RecipeNumber(entries.Items()[index]) : fallback;
}

// "idle": [revs, load, loudness, cycles fired and cut]. A layer is a whole number of cycles, so that it closes.
struct EngineLayer {
  double Revs, Load, Level;
  int Fired, Cut, Cycles;
  size_t Count;

  explicit EngineLayer(const JsonValue& entries) {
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
std::vector<Ignition> EngineIgnitions(const JsonValue& recipe, const EngineLayer& layer) {
  std::mt19937 random(17);
  std::normal_distribution<double> normal;
  double rough = RecipeNumber(ByLoad(RecipeMember(recipe, "rough"), layer.Load)) * std::sqrt(1000 / layer.Revs);
  std::vector<Ignition> ignitions;
  for (int cycle = 0; cycle < layer.Cycles; ++cycle) {
    bool fired = cycle % (layer.Fired + layer.Cut) < layer.Fired;
    for (const JsonValue& fire : RecipeList(RecipeMember(recipe, "fires"))) {  // [degrees, strength, bank]
      double time = (cycle * 720 + EntryOr(fire, 0, 0) + 12 * rough * normal(random)) / 6 / layer.Revs;
      double strength = EntryOr(fire, 1, 1) * std::max(0.1, 1 + rough * normal(random)) * (fired ? 1 : 0.12);
      ignitions.push_back({time, strength, int(EntryOr(fire, 2, 0))});
    }
  }
  return ignitions;
}

// The same engine while its revs move: starting, stopping, a blip of the throttle.
std::vector<Ignition> MovingIgnitions(const JsonValue& recipe, const RecipeCurve& revs, double length) {
  std::mt19937 random(5);
  std::normal_distribution<double> normal;
  double rough = RecipeNumber(RecipeMember(recipe, "rough")), turned = 0;
  const std::vector<JsonValue>& fires = RecipeList(RecipeMember(recipe, "fires"));
  std::vector<Ignition> ignitions;
  constexpr double step = 1e-5;
  for (double time = 0; time < length; time += step) {
    double next = turned + revs.At(time) * 6 * step;
    for (const JsonValue& fire : fires) {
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

Sound MakeEngineLayer(const JsonValue& recipe) {
  EngineLayer layer(recipe["layer"]);
  std::vector<Ignition> ignitions = EngineIgnitions(recipe, layer);
  JsonValue mix = ByLoad(recipe, layer.Load);
  SoundSetting setting;  // blows are soft enough to need no higher rate
  setting.Loop = true;
  setting.Ignitions = &ignitions;
  setting.Revs = layer.Revs;
  Sound sound{{MixParts(mix, layer.Count, setting)}};
  Finish(sound, true, layer.Level);
  return sound;
}

Sound MakeMix(JsonValue recipe, const SoundPlan& plan) {
  SoundSetting setting;
  setting.Rate = InnerRate;
  setting.Loop = plan.Loop;
  setting.Seed = unsigned(RecipeNumber(recipe, "seed", 1));
  std::vector<Ignition> ignitions;
  std::optional<RecipeCurve> revs;
  if (const JsonValue* curve = recipe.Find("revs")) {
    revs.emplace(*curve);
    recipe = ByLoad(recipe, RecipeNumber(recipe, "load", 0.5));
    ignitions = MovingIgnitions(recipe, *revs, plan.Length);
    setting.Ignitions = &ignitions;
    setting.MovingRevs = &*revs;
    setting.Revs = 2500;
  }
  size_t count = 2 * size_t(plan.Length * Sound::Rate);
  Sound sound{{HalveRate(MixParts(recipe, count, setting), plan.Loop)}};
  if (const JsonValue* space = recipe.Find("space")) {  // a room around the listener
    Samples dry = sound.Channels[0];
    sound.Channels.push_back(dry);
    Room{EntryOr(*space, 0, 0.3), 4500, EntryOr(*space, 1, 0.15)}.AddTo(sound.Channels, dry, Sound::Rate, plan.Loop);
  }
  Finish(sound, plan.Loop, RecipeNumber(recipe, "level", -18));
  return sound;
}

SoundPlan PlanSound(std::string name, const JsonValue& recipe) {
  SoundPlan plan;
  plan.Name = std::move(name);
  if (recipe.Find("song")) {
    plan.Loop = true;
    plan.Channels = 2;
    plan.Length = SongLength(recipe);
  } else if (const JsonValue* entries = recipe.Find("layer")) {
    EngineLayer layer(*entries);
    plan.Loop = true;
    plan.Length = double(layer.Count) / Sound::Rate;
    plan.Revs = layer.Revs;
    plan.TopRevs = RecipeNumber(recipe, "top", 6500);
    plan.Cycle = 120 / layer.Revs;
  } else {
    if (!recipe.Find("parts")) throw std::runtime_error("it has no parts");
    plan.Loop = recipe["loop"].AsBool();
    plan.Channels = recipe.Find("space") ? 2 : 1;
    plan.Length = RecipeNumber(recipe, "length", 1);
    if (!(plan.Length > 0 && plan.Length < 600)) throw std::runtime_error("its length must be 0 to 600 seconds");
  }
  plan.Recipe = WriteJson(recipe);
  return plan;
}

}  // namespace

std::vector<SoundPlan> ReadSoundPlans(const std::string& path) {
  std::filesystem::path file(path);
  RecipeFolder folder(file.parent_path());
  std::string name = file.stem().string();
  JsonValue all = folder.ReadFile(name);
  std::vector<SoundPlan> plans;
  std::string place = path;
  auto enter = [&](const char* kind, const JsonValue& entry) {
    place = path + ":" + std::to_string(entry.Line) + ", " + kind + " \"" + entry.Key + "\"";
  };
  try {
    JsonValue whole = folder.Resolve(all, {});
    if (whole.Find("song")) {
      plans.push_back(PlanSound(name, whole));
    } else if (const JsonValue* layers = whole.Find("layers")) {
      JsonValue engine = whole;
      engine.Remove("layers");
      for (const JsonValue& layer : RecipeMembers(*layers)) {
        enter("layer", layer);
        engine.Set("layer", layer);
        plans.push_back(PlanSound(name + "/" + layer.Key, engine));
      }
    } else {
      for (const JsonValue& recipe : all.Items()) {
        if (recipe.Key.starts_with('#')) continue;  // only for others to use
        enter("sound", recipe);
        RecipeMembers(recipe);
        plans.push_back(PlanSound(name + "/" + recipe.Key, folder.Resolve(recipe, all)));
      }
    }
  } catch (const std::exception& error) {
    throw std::runtime_error(place + ": " + error.what());
  }
  return plans;
}

Sound MakeSound(const SoundPlan& plan) {
  try {
    JsonValue recipe = ParseJson(plan.Recipe).value();
    if (recipe.Find("song")) return MakeSong(recipe);
    if (recipe.Find("layer")) return MakeEngineLayer(recipe);
    return MakeMix(std::move(recipe), plan);
  } catch (const std::exception& error) {
    throw std::runtime_error("sound " + plan.Name + ": " + error.what());
  }
}

}  // namespace engine
