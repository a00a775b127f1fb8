#include "recipes/recipe.h"

#include <fmt/core.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <sstream>

namespace engine::recipes {

static std::string& RecipeFolder() {
  static std::string folder = "content/recipes";
  return folder;
}
void SetRecipeFolder(std::string folder) { RecipeFolder() = std::move(folder); }

static JsonValue ParseRecipe(std::string_view text, const std::string& file) {
  Problem problem;
  std::optional<JsonValue> value = ParseJson(text, &problem);
  if (value) return std::move(*value);
  problem.File = file;
  throw Fault(problem.Text());
}

static void MergeInto(JsonValue& base, const JsonValue& over) {
  if (!base.IsRecord() || !over.IsRecord()) {
    std::string key = std::move(base.Key);
    base = over;
    base.Key = std::move(key);
    return;
  }
  for (const JsonValue& member : over.Items()) {
    if (member.IsNull()) {
      base.Remove(member.Key);
    } else if (base.Find(member.Key)) {
      for (JsonValue& own : base.Items())
        if (own.Key == member.Key) MergeInto(own, member);
    } else {
      base.Set(member.Key, member);
    }
  }
}

static JsonValue LoadMerged(const std::string& name, int depth) {
  std::string path = fmt::format("{}/{}.json", RecipeFolder(), name);
  std::ifstream file(path);
  if (!file) throw Fault(fmt::format("{}: there is no such recipe", path));
  std::stringstream text;
  text << file.rdbuf();
  JsonValue value = ParseRecipe(text.str(), path);
  const JsonValue* use = value.Find("use");
  if (!use) return value;
  if (!use->IsString() || depth > 8) throw Fault(fmt::format("{}: \"use\" names no recipe, or itself", path));
  std::string folder = name.substr(0, name.rfind('/') + 1);
  JsonValue base = LoadMerged(folder + use->AsString(), depth + 1);
  MergeInto(base, value);
  base.Remove("use");
  return base;
}

static std::shared_ptr<const JsonValue> Keep(JsonValue value) {
  return std::make_shared<const JsonValue>(std::move(value));
}

// Files at the top of the folder, such as "things", are read again and again, so they stay in memory.
static std::shared_ptr<const JsonValue> LoadOnce(const std::string& name) {
  if (name.find('/') != name.npos) return Keep(LoadMerged(name, 0));
  static std::mutex mutex;
  static auto* known = new std::map<std::string, std::shared_ptr<const JsonValue>>;  // workers may outlive statics
  std::lock_guard lock(mutex);
  std::shared_ptr<const JsonValue>& file = (*known)[fmt::format("{}/{}", RecipeFolder(), name)];
  if (!file) file = Keep(LoadMerged(name, 0));
  return file;
}

bool Recipe::Exists(const std::string& name) {
  return std::filesystem::exists(fmt::format("{}/{}.json", RecipeFolder(), name));
}

Recipe Recipe::Load(const std::string& name) {
  Recipe recipe;
  recipe.m_File = LoadOnce(name);
  recipe.m_Value = recipe.m_File.get();
  recipe.m_Place = name;
  return recipe;
}

Recipe Recipe::Parse(std::string_view text, std::string name) {
  Recipe recipe;
  recipe.m_File = Keep(ParseRecipe(text, name));
  recipe.m_Value = recipe.m_File.get();
  recipe.m_Place = std::move(name);
  return recipe;
}

void Recipe::Refuse(const std::string& why) const {
  throw Fault(fmt::format("{} (line {}): {}", m_Place, m_Value->Line, why));
}

bool Recipe::Has(std::string_view key) const { return m_Value->IsRecord() && m_Value->Find(key); }

Recipe Recipe::operator[](std::string_view key) const {
  const JsonValue* found = m_Value->IsRecord() ? m_Value->Find(key) : nullptr;
  if (!found) Refuse(fmt::format("\"{}\" is missing", key));
  Recipe child = *this;
  child.m_Value = found;
  child.m_Place += fmt::format("/{}", key);
  return child;
}

Recipe Recipe::operator[](size_t index) const {
  if (!m_Value->IsList() || index >= m_Value->Size())
    Refuse(fmt::format("a list of at least {} values is wanted", index + 1));
  Recipe child = *this;
  child.m_Value = &m_Value->Items()[index];
  return child;
}

size_t Recipe::Size() const {
  if (!m_Value->IsList()) Refuse("a list is wanted");
  return m_Value->Size();
}

std::vector<std::pair<std::string, Recipe>> Recipe::Members() const {
  if (!m_Value->IsRecord()) Refuse("an object is wanted");
  std::vector<std::pair<std::string, Recipe>> members;
  for (const JsonValue& member : m_Value->Items()) members.emplace_back(member.Key, (*this)[member.Key]);
  return members;
}

bool Recipe::IsNumber() const { return m_Value->IsNumber(); }

float Recipe::Number() const {
  if (m_Value->IsBool()) return m_Value->AsBool();
  if (!m_Value->IsNumber()) Refuse("a number is wanted");
  return float(m_Value->AsDouble());
}
float Recipe::Number(std::string_view key, float otherwise) const {
  return Has(key) ? (*this)[key].Number() : otherwise;
}

std::string Recipe::Text() const {
  if (!m_Value->IsString()) Refuse("a text is wanted");
  return m_Value->AsString();
}
std::string Recipe::Text(std::string_view key, std::string otherwise) const {
  return Has(key) ? (*this)[key].Text() : otherwise;
}

Vec2 Recipe::Pair() const { return {(*this)[size_t(0)].Number(), (*this)[size_t(1)].Number()}; }
Vec3 Recipe::Triple() const {
  return {(*this)[size_t(0)].Number(), (*this)[size_t(1)].Number(), (*this)[size_t(2)].Number()};
}

Color Recipe::Color() const {
  if (!m_Value->IsString()) {
    Vec3 c = Triple();
    return {c.x, c.y, c.z, Size() > 3 ? (*this)[size_t(3)].Number() : 1};
  }
  const std::string& text = m_Value->AsString();
  if (text.size() != 7 || text[0] != '#' || text.find_first_not_of("0123456789abcdefABCDEF", 1) != text.npos)
    Refuse("a colour is written as \"#rrggbb\"");
  unsigned value = unsigned(std::stoul(text.substr(1), nullptr, 16));
  return {float(value >> 16) / 255, float(value >> 8 & 255) / 255, float(value & 255) / 255, 1};
}

std::vector<Vec2> Recipe::Points() const {
  std::vector<Vec2> points;
  for (size_t i = 0; i < Size(); ++i) points.push_back((*this)[i].Pair());
  if (points.size() < 2) Refuse("at least two points are wanted");
  return points;
}

std::string Recipe::Dump() const { return WriteJson(*m_Value); }

Profile::Profile(const Recipe& parent, std::string_view key, float otherwise) {
  if (!parent.Has(key)) {
    m_Knots = {{0, otherwise}};
    return;
  }
  Recipe recipe = parent[key];
  if (recipe.IsNumber()) {
    m_Knots = {{0, recipe.Number()}};
    return;
  }
  for (size_t i = 0; i < recipe.Size(); ++i) {
    Vec2 point = recipe[i].Pair();
    m_Knots.push_back({point.x, point.y, 0, 0, recipe[i].Size() > 2 && recipe[i][2].Number() != 0});
  }
  std::stable_sort(m_Knots.begin(), m_Knots.end(), [](const Knot& a, const Knot& b) { return a.X < b.X; });
  size_t last = m_Knots.size() - 1;
  auto slope = [&](size_t i) {
    return (m_Knots[i + 1].Y - m_Knots[i].Y) / std::max(1e-5f, m_Knots[i + 1].X - m_Knots[i].X);
  };
  for (size_t i = 0; i <= last && last > 0; ++i) {
    float before = i > 0 ? slope(i - 1) : slope(0), after = i < last ? slope(i) : before;
    // The harmonic mean never lets the line swing past its points.
    float middle = before * after > 0 ? 2 * before * after / (before + after) : 0;
    if (i == 0 || i == last) middle = i ? before : after;
    m_Knots[i].SlopeBefore = m_Knots[i].Crisp ? before : middle;
    m_Knots[i].SlopeAfter = m_Knots[i].Crisp ? after : middle;
  }
}

float Profile::operator()(float x) const {
  if (x <= m_Knots.front().X) return m_Knots.front().Y;
  if (x >= m_Knots.back().X) return m_Knots.back().Y;
  size_t i = 0;
  while (m_Knots[i + 1].X < x) ++i;
  const Knot &a = m_Knots[i], &b = m_Knots[i + 1];
  float width = b.X - a.X, t = (x - a.X) / width, s = 1 - t;
  return a.Y * s * s * (1 + 2 * t) + b.Y * t * t * (3 - 2 * t) +
         width * (a.SlopeAfter * t * s * s - b.SlopeBefore * t * t * s);
}

// A centripetal spline, which makes no loops where points lie close together.
static Vec2 OnSmoothLine(const Vec2 (&p)[4], float share) {
  float t[4] = {0};
  for (int i = 1; i < 4; ++i) t[i] = t[i - 1] + std::sqrt(std::max(1e-4f, Distance(p[i], p[i - 1])));
  float at = LerpUnclamped(t[1], t[2], share);
  auto mix = [&](Vec2 a, Vec2 b, float from, float to) {
    return a * ((to - at) / (to - from)) + b * ((at - from) / (to - from));
  };
  Vec2 a = mix(p[0], p[1], t[0], t[1]), b = mix(p[1], p[2], t[1], t[2]), c = mix(p[2], p[3], t[2], t[3]);
  return mix(mix(a, b, t[0], t[2]), mix(b, c, t[1], t[3]), t[1], t[2]);
}

std::vector<Vec2> SmoothLine(const std::vector<Vec2>& points, float step, const Vec2* before, const Vec2* after) {
  int count = int(points.size());
  bool closed = points.front() == points.back();
  auto at = [&](int i) {
    if (i < 0) return closed ? points[size_t(count - 2)] : before ? *before : points[0] * 2 - points[1];
    if (i >= count)
      return closed ? points[1] : after ? *after : points[size_t(count - 1)] * 2 - points[size_t(count - 2)];
    return points[size_t(i)];
  };
  constexpr int fine = 40;
  std::vector<Vec2> dense;
  for (int i = 0; i + 1 < count; ++i)
    for (int k = 0; k < fine; ++k)
      dense.push_back(OnSmoothLine({at(i - 1), at(i), at(i + 1), at(i + 2)}, float(k) / fine));
  dense.push_back(points.back());

  float length = 0;
  for (size_t i = 1; i < dense.size(); ++i) length += Distance(dense[i], dense[i - 1]);
  int pieces = std::max(1, RoundToInt(length / step));
  step = length / float(pieces);
  std::vector<Vec2> even{dense[0]};
  float gone = 0;
  for (size_t i = 1; i < dense.size(); ++i) {
    float piece = Distance(dense[i], dense[i - 1]);
    while (int(even.size()) < pieces && gone + piece >= step * float(even.size()))
      even.push_back(Lerp(dense[i - 1], dense[i], (step * float(even.size()) - gone) / std::max(piece, 1e-6f)));
    gone += piece;
  }
  even.push_back(points.back());
  return even;
}

}  // namespace engine::recipes
