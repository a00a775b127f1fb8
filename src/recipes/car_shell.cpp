#include "recipes/car_shell.h"

namespace engine::recipes {

Shell::Shell(const Recipe& recipe, int columns, const Shell* under)
    : Bottom(recipe, "bottom", 0.2f),
      Top(recipe, "top", 0.9f),
      Edge(recipe, "edge", 0.05f),
      Crown(recipe, "crown", 0.04f),
      Side(recipe, "side", 0),
      Nose(recipe, "nose", 0),
      Tail(recipe, "tail", 0),
      Lid(recipe, "lid", 0),
      m_Under(under) {
  std::vector<Vec2> points = recipe["plan"].Points();
  if (points.size() < 4) recipe["plan"].Refuse("an outline needs at least four points");
  for (Vec2& point : points) std::swap(point.x, point.y);
  // The line goes on into its mirror image, so it crosses the middle of the car at a right angle.
  Vec2 before = points[1] * Vec2{-1, 1}, after = points[points.size() - 2] * Vec2{-1, 1};
  std::vector<Vec2> dense = SmoothLine(points, 0.02f, &before, &after);

  // More columns where the outline bends.
  std::vector<float> cost{0};
  for (size_t i = 1; i < dense.size(); ++i) {
    Vec2 step = dense[i] - dense[i - 1];
    float bend = 0;
    if (i + 1 < dense.size()) {
      Vec2 next = dense[i + 1] - dense[i];
      bend = std::abs(std::atan2(step.x * next.y - step.y * next.x, Dot(step, next)));
    }
    cost.push_back(cost.back() + Length(step) + bend * 0.9f);
  }
  for (int i = 0; i <= columns; ++i) {
    float wanted = cost.back() * float(i) / float(columns);
    size_t k = size_t(std::upper_bound(cost.begin(), cost.end(), wanted) - cost.begin());
    k = std::clamp<size_t>(k, 1, cost.size() - 1);
    Plan.push_back(Lerp(dense[k - 1], dense[k], (wanted - cost[k - 1]) / std::max(1e-6f, cost[k] - cost[k - 1])));
  }
  Plan.front().x = Plan.back().x = 0;
  for (const Vec2& point : Plan) HalfWidth = std::max(HalfWidth, point.x);
  Front = Plan.front().y;
  Rear = Plan.back().y;
}

Vec3 Shell::Wall(Vec2 outline, float height, float inset, float lift) const {
  height = std::min(height, 1.f);
  float along = (outline.y - Rear) / (Front - Rear);
  float x = outline.x * (1 - (Side(height) + inset) / HalfWidth);
  float z = LerpUnclamped(Rear + Tail(height) + inset, Front - Nose(height) - inset, along);
  float foot = m_Under ? m_Under->Top(z) - 0.03f : Bottom(z);
  return {x, LerpUnclamped(foot, Top(z) - Edge(z), height) + lift, z};
}

Vec3 Shell::At(Vec2 outline, float row) const {
  if (row <= 1) return Wall(outline, std::max(row, 0.f));
  float edge = Edge(outline.y);
  if (row <= Rim) {
    float turn = (row - 1) / (Rim - 1) * Pi / 2;
    return Wall(outline, 1, edge * (1 - std::cos(turn)), edge * std::sin(turn));
  }
  Vec3 rim = Wall(outline, 1, edge, edge);
  float inward = (row - Rim) / (Middle - Rim), margin = HalfWidth * 0.55f;
  float front = Front - Nose(1), rear = Rear + Tail(1);
  // Toward the middle the rows straighten out, or all of them would meet in one point at the nose.
  float straight = std::clamp(rim.z, std::min(rear + margin, front - margin), std::max(rear + margin, front - margin));
  float z = Lerp(rim.z, straight, inward);
  float vault = Crown(z) * (1 - (1 - inward) * (1 - inward));
  float fold = Lid(inward) * SmoothStep(0, 0.25f, std::min(front - z, z - rear));
  return {rim.x * (1 - inward), Top(z) + vault + fold, z};
}

std::vector<float> Shell::Rows(std::vector<float> wall, std::vector<float> lid) const {
  auto snap = [](std::vector<float>& rows, const Profile& profile, float start, float scale) {
    for (const Profile::Knot& knot : profile.Knots()) {
      if (!knot.Crisp) continue;
      float row = start + knot.X * scale;
      size_t closest = 1;
      for (size_t i = 1; i + 1 < rows.size(); ++i)
        if (std::abs(rows[i] - row) < std::abs(rows[closest] - row)) closest = i;
      rows[closest] = row;
    }
  };
  snap(wall, Side, 0, 1);
  snap(lid, Lid, Rim, Middle - Rim);
  wall.insert(wall.end(), lid.begin() + (wall.back() == lid.front()), lid.end());
  return wall;
}

bool Shell::IsCrisp(float row) const {
  for (const Profile::Knot& knot : Side.Knots())
    if (knot.Crisp && std::abs(knot.X - row) < 1e-3f) return true;
  for (const Profile::Knot& knot : Lid.Knots())
    if (knot.Crisp && std::abs(Rim + knot.X * (Middle - Rim) - row) < 1e-3f) return true;
  return false;
}

}  // namespace engine::recipes
