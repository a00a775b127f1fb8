#pragma once
// Curves and gradients that designers draw: values over a parameter, given by keys.
#include <initializer_list>
#include <vector>

#include "engine/math/vector.h"

namespace engine {

struct CustomValue;

// A smooth function through its keys, constant before the first and after the last. Each stretch is prepared as a
// polynomial, so that reading it costs a few multiplications.
class Curve {
 public:
  struct Key {
    float Time = 0, Value = 0;
    float In = 0, Out = 0;  // slopes before and after the key; an infinite one holds the value until the next key
    friend bool operator==(const Key&, const Key&) = default;
  };

  Curve() = default;  // 0 everywhere
  Curve(std::initializer_list<Vec2> points) : Curve(Smooth(std::vector<Vec2>(points))) {}
  explicit Curve(std::vector<Key> keys);                 // sorted by time if they aren't
  static Curve Smooth(const std::vector<Vec2>& points);  // never swings past a point
  static Curve Straight(const std::vector<Vec2>& points);

  float operator()(float time) const;
  bool Empty() const { return m_Keys.empty(); }
  const std::vector<Key>& Keys() const { return m_Keys; }
  float LastTime() const { return m_Keys.empty() ? 0 : m_Keys.back().Time; }
  friend bool operator==(const Curve& a, const Curve& b) { return a.m_Keys == b.m_Keys; }

  // In content a list of keys: [time, value] with the slopes of Smooth, or [time, value, in, out].
  static const CustomValue& Custom();

 private:
  struct Stretch {
    float Start, Constant, Linear, Square, Cube;
  };
  std::vector<Key> m_Keys;
  std::vector<Stretch> m_Stretches;
};

class Gradient {
 public:
  struct Key {
    float Time = 0;
    engine::Color Color;
    friend bool operator==(const Key&, const Key&) = default;
  };
  Gradient() = default;  // white
  explicit Gradient(std::vector<Key> keys);
  Color operator()(float time) const;
  const std::vector<Key>& Keys() const { return m_Keys; }
  friend bool operator==(const Gradient&, const Gradient&) = default;

  // In content a list of [time, colour].
  static const CustomValue& Custom();

 private:
  std::vector<Key> m_Keys;
};

// Smooth noise, 0 to 1, one half at whole numbers. The same everywhere and always.
float PerlinNoise(float x, float y);

}  // namespace engine
