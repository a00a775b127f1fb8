/*
 * Turns points into a curve of cubic stretches that can be walked at even speed. The constructor
 * computes a tangent for each point and then a table of lengths along the curve. Find uses that
 * table to turn a share of the length into a stretch and a place on it, which Position and Tangent
 * evaluate. With fewer than two points both tables stay empty, and the queries return early.
 */
#include "engine/math/spline.h"

namespace engine {

Spline::Spline(std::vector<Vec3> points, bool closed) : m_Points(std::move(points)), m_Closed(closed) {
  size_t count = m_Points.size();
  if (count < 2) return;
  // The direction at a point is the mean of those to its neighbours; the nearer neighbour counts more, which keeps
  // unevenly spaced points free of loops.
  auto direction = [&](size_t from, size_t to, float& length) {
    Vec3 way = m_Points[to] - m_Points[from];
    // Qualified because the member Length hides the free function.
    length = engine::Length(way);
    return length > 0 ? way / length : Vec3{};
  };
  m_Tangents.resize(count);
  for (size_t i = 0; i < count; ++i) {
    // An open path has no neighbour beyond its ends; these are filled in below, from the tangents
    // next to them.
    if (!m_Closed && (i == 0 || i == count - 1)) continue;
    float before, after;
    Vec3 in = direction((i + count - 1) % count, i, before), out = direction(i, (i + 1) % count, after);
    // The weights are crossed: with 1 before and 3 after, `in` counts 3/4.
    m_Tangents[i] = before + after > 0 ? (in * after + out * before) / (before + after) : Vec3{};
  }
  if (!m_Closed) {
    float length;
    Vec3 first = direction(0, 1, length), last = direction(count - 2, count - 1, length);
    // This choice makes the second derivative zero at the end, so the path runs out without
    // bending.
    m_Tangents.front() = count > 2 ? first * 1.5f - m_Tangents[1] * 0.5f : first;
    m_Tangents.back() = count > 2 ? last * 1.5f - m_Tangents[count - 2] * 0.5f : last;
  }

  float length = 0;
  Vec3 previous = m_Points.front();
  m_Samples.push_back(0);
  // Needs the finished tangents, which both StretchCount and At read.
  for (size_t stretch = 0; stretch < StretchCount(); ++stretch)
    for (int i = 1; i <= PerStretch; ++i) {
      Vec3 next = At(stretch, float(i) / PerStretch);
      length += Distance(previous, next);
      m_Samples.push_back(length);
      previous = next;
    }
}

void Spline::Find(float t, size_t& stretch, float& part) const {
  float wanted = (t > 0 ? std::min(t, 1.f) : 0) * Length();
  // Leaving out the last sample keeps `after` a valid index even at t = 1.
  size_t after = size_t(std::upper_bound(m_Samples.begin(), m_Samples.end() - 1, wanted) - m_Samples.begin());
  size_t before = after > 0 ? after - 1 : 0;
  float sample = float(before) + InverseLerp(m_Samples[before], m_Samples[after], wanted);
  // Sample 20.5 is stretch 1, part 0.28. The last sample would start a stretch too many, so it
  // becomes part 1 of the final one.
  stretch = std::min(size_t(sample) / PerStretch, StretchCount() - 1);
  part = sample / PerStretch - float(stretch);
}

Vec3 Spline::At(size_t stretch, float part) const {
  size_t next = (stretch + 1) % m_Points.size();
  const Vec3 &from = m_Points[stretch], &to = m_Points[next];
  float chord = Distance(from, to), square = part * part, cube = square * part;
  // Hermite weights: part 0 gives `from`, part 1 gives `to`. The tangents are directions and need
  // the chord to match its scale.
  return from * (2 * cube - 3 * square + 1) + to * (3 * square - 2 * cube) +
         (m_Tangents[stretch] * (cube - 2 * square + part) + m_Tangents[next] * (cube - square)) * chord;
}

Vec3 Spline::Position(float t) const {
  if (m_Tangents.empty()) return m_Points.empty() ? Vec3{} : m_Points.front();
  size_t stretch;
  float part;
  Find(t, stretch, part);
  return At(stretch, part);
}

Vec3 Spline::Tangent(float t) const {
  if (m_Tangents.empty()) return {};
  size_t stretch;
  float part;
  Find(t, stretch, part);
  size_t next = (stretch + 1) % m_Points.size();
  Vec3 way = m_Points[next] - m_Points[stretch];
  float chord = engine::Length(way), square = part * part;
  // The derivative of At by `part`; change both together.
  return Normalized(way * (6 * part - 6 * square) +
                    (m_Tangents[stretch] * (3 * square - 4 * part + 1) + m_Tangents[next] * (3 * square - 2 * part)) *
                        chord);
}

float Spline::Closest(const Vec3& point) const {
  if (m_Tangents.empty() || Length() <= 0) return 0;
  int steps = int(m_Samples.size()) * 2;
  float best = 0, nearest = INFINITY;
  auto test = [&](float t) {
    float distance = LengthSquared(Position(t) - point);
    if (distance < nearest) nearest = distance, best = Clamp01(t);
  };
  // A coarse scan finds the right valley, since the distance may have several; the halving steps
  // then refine within it.
  for (int i = 0; i <= steps; ++i) test(float(i) / float(steps));
  for (float step = 0.5f / float(steps); step > 1e-6f; step /= 2) {
    float middle = best;
    test(middle - step);
    test(middle + step);
  }
  return best;
}

}  // namespace engine
