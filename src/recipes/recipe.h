#pragma once
// Reading recipes: short texts that describe meshes, textures and places. A wrong one is refused with the place of
// the fault.
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/vector.h"
#include "engine/types/json.h"

namespace engine::recipes {

struct Fault : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A value inside a recipe. Cheap to copy; the file's content lives as long as anything that was read from it.
class Recipe {
 public:
  // `name` is a path under the folder of recipes, without ".json". "use" takes another recipe as the base: objects are
  // merged, null removes a member.
  static Recipe Load(const std::string& name);
  static bool Exists(const std::string& name);
  static Recipe Parse(std::string_view text, std::string name);

  bool Has(std::string_view key) const;
  Recipe operator[](std::string_view key) const;  // a fault when it is missing
  Recipe operator[](size_t index) const;
  size_t Size() const;
  std::vector<std::pair<std::string, Recipe>> Members() const;

  float Number() const;
  float Number(std::string_view key, float otherwise) const;
  int Int(std::string_view key, int otherwise) const { return int(Number(key, float(otherwise))); }
  bool Flag(std::string_view key) const { return Number(key, 0) != 0; }
  std::string Text() const;
  std::string Text(std::string_view key, std::string otherwise) const;
  bool IsNumber() const;
  Vec2 Pair() const;
  Vec3 Triple() const;
  engine::Color Color() const;  // three numbers from 0 to 1, or "#rrggbb"
  std::vector<Vec2> Points() const;

  [[noreturn]] void Refuse(const std::string& why) const;
  const std::string& Place() const { return m_Place; }  // file and members on the way here
  std::string Dump() const;                             // the whole value as text: what a cache depends on

 private:
  std::shared_ptr<const JsonValue> m_File;
  const JsonValue* m_Value = nullptr;
  std::string m_Place;
};

void SetRecipeFolder(std::string folder);  // "content/recipes" from the start

// A number, or points [x, y] that are joined smoothly and without overshoot. A third number 1 makes a point crisp: the
// line may bend there.
class Profile {
 public:
  struct Knot {
    float X, Y, SlopeBefore = 0, SlopeAfter = 0;
    bool Crisp = false;
  };
  Profile(float value) : m_Knots{{0, value}} {}
  Profile(const Recipe& parent, std::string_view key, float otherwise);
  float operator()(float x) const;
  const std::vector<Knot>& Knots() const { return m_Knots; }

 private:
  std::vector<Knot> m_Knots;
};

// Smooth lines through points on the ground, resampled evenly. A line that ends where it begins is closed.
std::vector<Vec2> SmoothLine(const std::vector<Vec2>& points, float step, const Vec2* before = nullptr,
                             const Vec2* after = nullptr);

inline float SmoothStep(float low, float high, float x) {
  x = Clamp01((x - low) / (high - low));
  return x * x * (3 - 2 * x);
}

}  // namespace engine::recipes
