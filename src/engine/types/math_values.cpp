// How content and saved documents write curves, gradients and eases.
#include "engine/math/curve.h"
#include "engine/math/easing.h"
#include "engine/types/custom_value.h"

namespace engine {
namespace {

// Assigns `to` only after the whole list has passed, so a document with one bad key leaves the
// curve as it was.
bool ReadCurve(Curve& to, const JsonValue& from, FieldReader& reader) {
  std::vector<Curve::Key> keys;
  std::vector<Vec2> points;
  if (!from.IsList()) return reader.Report(from, "a curve is a list of [time, value]");
  for (const JsonValue& item : from.Items()) {
    std::vector<float> numbers;
    if (!reader.Read(numbers, item)) return false;
    if (numbers.size() != 2 && numbers.size() != 4)
      return reader.Report(item, "a key of a curve is [time, value] or [time, value, slope before, slope after]");
    points.push_back({numbers[0], numbers[1]});
    // Each key goes into points, but only one with slopes goes into keys, so differing sizes
    // betray a mixture: [[0, 1], [1, 2, 3, 4]] gives two points and one key, and is refused below.
    if (numbers.size() == 4) keys.push_back({numbers[0], numbers[1], numbers[2], numbers[3]});
  }
  if (!keys.empty() && keys.size() != points.size())
    return reader.Report(from, "either all keys of a curve have slopes or none");
  to = keys.empty() ? Curve::Smooth(points) : Curve(std::move(keys));
  return true;
}

// Keys are written with their slopes even if they were read without, so ReadCurve takes them as
// they stand and doesn't go through Curve::Smooth again.
void WriteCurve(const Curve& from, std::string& to) {
  JsonValue keys = JsonValue::List();
  for (const Curve::Key& key : from.Keys()) keys.Add(JsonValue::List({key.Time, key.Value, key.In, key.Out}));
  WriteJson(to, keys);
}

bool ReadGradient(Gradient& to, const JsonValue& from, FieldReader& reader) {
  std::vector<Gradient::Key> keys;
  if (!from.IsList()) return reader.Report(from, "a gradient is a list of [time, colour]");
  for (const JsonValue& item : from.Items()) {
    Gradient::Key key;
    // The size has to be checked before the two items are taken by index.
    if (!item.IsList() || item.Size() != 2) return reader.Report(item, "a key of a gradient is [time, colour]");
    if (!reader.Read(key.Time, item.Items()[0]) || !reader.Read(key.Color, item.Items()[1])) return false;
    keys.push_back(key);
  }
  to = Gradient(std::move(keys));
  return true;
}

void WriteGradient(const Gradient& from, std::string& to) {
  JsonValue keys = JsonValue::List();
  for (const auto& [time, color] : from.Keys())
    keys.Add(JsonValue::List({time, JsonValue::List({color.r, color.g, color.b, color.a})}));
  WriteJson(to, keys);
}

}  // namespace

// MakeValueType keeps the address of this value, so it must be static. Having a Custom function is
// also what makes a field of this type Kind::Custom, copied and compared through these functions
// instead of as bytes.
const CustomValue& Curve::Custom() {
  static const CustomValue custom = CustomOf<Curve, ReadCurve, WriteCurve>("curve");
  return custom;
}

const CustomValue& Gradient::Custom() {
  static const CustomValue custom = CustomOf<Gradient, ReadGradient, WriteGradient>("gradient");
  return custom;
}

// The pointer is never read: its type picks this overload for EnumText and ParseEnum, which pass a
// null one.
std::span<const EnumName> EnumNames(Ease*) {
  using enum Ease;
  static constexpr EnumName names[] = {
      ENGINE_EACH(ENGINE_ENUM_NAME, EaseInQuad, EaseOutQuad, EaseInOutQuad, EaseInCubic, EaseOutCubic, EaseInOutCubic,
                  EaseInQuart, EaseOutQuart, EaseInOutQuart, EaseInQuint, EaseOutQuint, EaseInOutQuint, EaseInSine,
                  EaseOutSine, EaseInOutSine, EaseInExpo, EaseOutExpo, EaseInOutExpo, EaseInCirc, EaseOutCirc,
                  EaseInOutCirc, Linear, Spring, EaseInBounce, EaseOutBounce, EaseInOutBounce, EaseInBack, EaseOutBack,
                  EaseInOutBack, EaseInElastic, EaseOutElastic, EaseInOutElastic)};
  return names;
}

}  // namespace engine
