#pragma once
// A smooth path through points in space: roads, traffic, camera rides. Places on it are given by the part of its length
// that lies behind, so that even steps of t are even distances.
#include <vector>

#include "engine/math/vector.h"

namespace engine {

class Spline {
 public:
  Spline() = default;
  explicit Spline(std::vector<Vec3> points, bool closed = false);

  bool Empty() const { return m_Points.size() < 2; }
  bool Closed() const { return m_Closed; }
  const std::vector<Vec3>& Points() const { return m_Points; }
  float Length() const { return m_Samples.empty() ? 0 : m_Samples.back(); }

  // t from 0 to 1 is clamped. An empty spline stays at its only point, or at zero.
  Vec3 Position(float t) const;
  Vec3 Tangent(float t) const;  // of length 1; zero where the points don't move
  float Closest(const Vec3& point) const;

 private:
  static constexpr int PerStretch = 16;
  size_t StretchCount() const { return m_Tangents.empty() ? 0 : m_Closed ? m_Points.size() : m_Points.size() - 1; }
  void Find(float t, size_t& stretch, float& part) const;
  Vec3 At(size_t stretch, float part) const;

  std::vector<Vec3> m_Points, m_Tangents;
  std::vector<float> m_Samples;  // the length up to each of the evenly spread samples
  bool m_Closed = false;
};

}  // namespace engine
