#pragma once
// Helpers for recipes, for the sources of this folder only: values, curves, and the mixing of parts.
#include "engine/audio/synthesis.h"
#include "engine/types/json.h"

namespace engine {

// These throw, and say what they wanted.
double RecipeNumber(const JsonValue& value);
double RecipeNumber(const JsonValue& recipe, std::string_view key, double fallback);
const std::string& RecipeText(const JsonValue& value);
const std::vector<JsonValue>& RecipeList(const JsonValue& value);
const std::vector<JsonValue>& RecipeMembers(const JsonValue& value);
const JsonValue& RecipeMember(const JsonValue& recipe, std::string_view key);

double FromDecibel(double level);

// A number that may change with time: points of [seconds, value].
class RecipeCurve {
 public:
  RecipeCurve(double constant) : m_Points{{0, constant}} {}
  explicit RecipeCurve(const JsonValue& value);
  double At(double seconds) const { return Between(seconds, false); }
  double PitchAt(double seconds) const { return Between(seconds, true); }  // moves by equal intervals, as the ear hears
  bool Constant() const { return m_Points.size() == 1; }

 private:
  struct Point {
    double Time, Value;
  };
  double Between(double seconds, bool musical) const;
  std::vector<Point> m_Points;
};

struct Ignition {
  double Time, Strength;
  int Bank;
};

// The sound that a mix is made for.
struct SoundSetting {
  int Rate = Sound::Rate;
  bool Loop = false;
  double Note = 1;  // Hz, for sounds of an instrument
  double Held = 0;  // seconds that its key is down
  unsigned Seed = 1;
  double Revs = 0;
  const std::vector<Ignition>* Ignitions = nullptr;
  const RecipeCurve* MovingRevs = nullptr;
};

Samples MixParts(const JsonValue& recipe, size_t count, SoundSetting setting);
Sound MakeSong(const JsonValue& song);
double SongLength(const JsonValue& song);  // seconds; throws when the song names what isn't there

// Adds the echo of a room to one channel or two.
struct Room {
  double Seconds = 0.3, Brightness = 4000, Share = 0.2;
  void AddTo(std::vector<Samples>& channels, const Samples& dry, int rate, bool loop) const;
};

}  // namespace engine
