/*
 * Makes the lanes that cars follow from the streets of a town plan. The constructor finds where
 * streets meet, lays rings around squares, splits streets into roads between junctions, marks dead
 * ends, shortens roads before crossings, and then makes lanes and the turns that join them.
 * Junctions, roads and lanes refer to one another by index, so their vectors only grow and a dead
 * road stays in its place. Turns are lanes too, added after those of the roads. AddSignal works on
 * the finished lanes.
 */
#include "level/navigation/road_network.h"

#include <algorithm>

#include "recipes/recipe.h"

namespace Drav::Gameplay::Navigation {

using engine::Vec2;
using engine::Vec3;
using engine::recipes::Area;
using engine::recipes::Street;
using engine::recipes::TownPlan;

namespace {

Vec2 Flat(const Vec3& p) { return {p.x, p.z}; }
// With x to the right and z ahead, (0, 1) becomes (1, 0).
Vec2 RightOf(const Vec2& along) { return {along.y, -along.x}; }

// A stretch that begins before reach is measured whole. A line with fewer than two points gives
// 1e9, which counts as far away; the 1e-6 keeps a stretch of no length from dividing by zero.
float DistanceToLine(const std::vector<Vec3>& line, const Vec2& p, float reach) {  // along the line's first metres
  float closest = 1e9f, gone = 0;
  for (size_t i = 0; i + 1 < line.size() && gone < reach; ++i) {
    Vec2 a = Flat(line[i]), way = Flat(line[i + 1]) - a;
    float t = engine::Clamp01(Dot(p - a, way) / std::max(1e-6f, Dot(way, way)));
    closest = std::min(closest, Distance(p, a + way * t));
    gone += Length(way);
  }
  return closest;
}

// Where two stretches cross, as a share of the first one; negative: nowhere.
float Crossing(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d) {
  // t is the share along a to b, u along c to d. For (0, 0) to (10, 0) and (4, -5) to (4, 5) cross
  // is 100, t is 0.4 and u is 0.5. Parallel stretches count as not crossing, even if they overlap.
  Vec2 r = b - a, s = d - c;
  float cross = r.x * s.y - r.y * s.x;
  if (std::abs(cross) < 1e-6f) return -1;
  Vec2 between = c - a;
  float t = (between.x * s.y - between.y * s.x) / cross, u = (between.x * r.y - between.y * r.x) / cross;
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? t : -1;
}

std::vector<float> Lengths(const std::vector<Vec3>& line) {
  std::vector<float> way{0};
  for (size_t i = 1; i < line.size(); ++i) way.push_back(way.back() + Distance(line[i], line[i - 1]));
  return way;
}

// Slower in bends, and early enough before them.
std::vector<float> SafeSpeeds(const std::vector<Vec3>& line, float highest) {
  constexpr float sideways = 2.6f, braking = 2;  // metres a second squared
  std::vector<float> speeds(line.size(), highest);
  // Length over angle is the radius of the bend, and the root of sideways times radius the speed
  // it allows: 4 metre stretches that turn by 0.2 radians have a radius of 20 and allow 7.2 metres
  // a second.
  for (size_t i = 1; i + 1 < line.size(); ++i) {
    Vec2 before = Flat(line[i] - line[i - 1]), after = Flat(line[i + 1] - line[i]);
    float bend = std::abs(std::atan2(before.x * after.y - before.y * after.x, Dot(before, after)));
    float length = (Length(before) + Length(after)) / 2;
    if (bend > 1e-3f) speeds[i] = std::max(3.f, std::min(highest, std::sqrt(sideways * length / bend)));
  }
  // Backwards, because a point's limit depends on the next one's: 4 metres before a 7.2 the speed
  // may be sqrt(52 + 16), about 8.2. The line must not be empty.
  for (size_t i = line.size() - 1; i-- > 0;)
    speeds[i] =
        std::min(speeds[i], std::sqrt(speeds[i + 1] * speeds[i + 1] + 2 * braking * Distance(line[i], line[i + 1])));
  return speeds;
}

}  // namespace

// The index of the stretch that holds way, kept within the line: with points at 0, 4 and 8 metres,
// 4 and 9 both give 1, and a negative way gives 0. It needs at least two points.
size_t Lane::Before(float way) const {
  size_t after = size_t(std::upper_bound(Way.begin(), Way.end(), way) - Way.begin());
  return std::clamp<size_t>(after, 1, Way.size() - 1) - 1;
}
// Beyond either end the first or last stretch is prolonged, since the share is not clamped.
Vec3 Lane::At(float way) const {
  size_t i = Before(way);
  return Line[i] + (Line[i + 1] - Line[i]) * ((way - Way[i]) / std::max(1e-4f, Way[i + 1] - Way[i]));
}
float Lane::SpeedAt(float way) const {
  size_t i = Before(way);
  return engine::Lerp(Speed[i], Speed[i + 1], (way - Way[i]) / std::max(1e-4f, Way[i + 1] - Way[i]));
}
Vec3 Lane::Direction(float way) const {
  size_t i = Before(way);
  return Normalized(Line[i + 1] - Line[i]);
}
// Gives metres along the lane, not a place. Height counts in the distance, and of equal distances
// the first wins.
float Lane::Closest(const Vec3& place) const {
  float best = 1e9f, found = 0;
  for (size_t i = 0; i + 1 < Line.size(); ++i) {
    Vec3 step = Line[i + 1] - Line[i];
    float t = engine::Clamp01(Dot(place - Line[i], step) / std::max(1e-6f, Dot(step, step)));
    float distance = LengthSquared(place - (Line[i] + step * t));
    if (distance >= best) continue;
    best = distance;
    found = engine::Lerp(Way[i], Way[i + 1], t);
  }
  return found;
}

// The order matters: rings replace meetings at street ends, dead ends show once the roads are
// complete, lanes need the cuts, and turns need the lanes. m_Meetings has an entry for gravel
// streets too, to keep the indices of the plan.
RoadNetwork::RoadNetwork(const TownPlan& plan, const HeightOf& height) {
  m_Meetings.resize(plan.Streets.size());
  FindMeetings(plan);
  for (const Area& area : plan.Areas)
    if (area.Kind == "square") AddRing(plan, area, height);
  for (size_t i = 0; i < plan.Streets.size(); ++i)
    if (plan.Streets[i].Surface != "gravel") AddRoads(plan.Streets[i], m_Meetings[i], height);
  FindDeadEnds();
  CutAtJunctions();
  AddLanes();
  for (size_t i = 0; i < m_Junctions.size(); ++i) AddTurns(int(i), height);
}

// The first junction within reach is taken, not the nearest, and it keeps the place where it was
// made.
int RoadNetwork::JunctionAt(const Vec2& place, float reach) {
  for (size_t i = 0; i < m_Junctions.size(); ++i)
    if (Distance(m_Junctions[i].At, place) < reach) return int(i);
  m_Junctions.push_back({place, {}, {}});
  return int(m_Junctions.size()) - 1;
}

void RoadNetwork::FindMeetings(const TownPlan& plan) {
  // Way is the index of a point of the street, not metres. A street meets a junction once; the
  // first meeting found stays.
  auto meet = [&](size_t street, float way, int junction) {
    for (const Meeting& known : m_Meetings[street])
      if (known.Junction == junction) return;
    m_Meetings[street].push_back({way, junction});
  };
  for (size_t i = 0; i < plan.Streets.size(); ++i)
    for (size_t k = i + 1; k < plan.Streets.size(); ++k) {
      const Street &a = plan.Streets[i], &b = plan.Streets[k];
      if (a.Surface == "gravel" || b.Surface == "gravel") continue;
      float reach = a.Width / 2 + b.Width / 2 + 3;
      auto join = [&](size_t p, size_t q) {
        // A street over a tunnel crosses it on the map but does not meet it.
        if (a.Covered[p] != b.Covered[q] || std::abs(a.Elevations[p] - b.Elevations[q]) > 4) return;
        int junction = JunctionAt(a.Line[p], reach);
        meet(i, float(p), junction);
        meet(k, float(q), junction);
      };
      for (size_t p = 0; p + 1 < a.Line.size(); ++p)
        for (size_t q = 0; q + 1 < b.Line.size(); ++q) {
          if (std::abs(a.Line[p].x - b.Line[q].x) > 10 || std::abs(a.Line[p].y - b.Line[q].y) > 10) continue;
          if (Crossing(a.Line[p], a.Line[p + 1], b.Line[q], b.Line[q + 1]) >= 0) join(p, q);
        }
      // One that ends beside the other, or in the same place.
      for (bool ofA : {true, false})
        for (bool last : {false, true}) {
          const Street &ending = ofA ? a : b, &other = ofA ? b : a;
          size_t end = last ? ending.Line.size() - 1 : 0, closest = 0;
          for (size_t q = 0; q < other.Line.size(); ++q)
            if (Distance(other.Line[q], ending.Line[end]) < Distance(other.Line[closest], ending.Line[end]))
              closest = q;
          // The end may be the other's half width plus 3 metres from its nearest point: 8 metres
          // where the half is 5.
          if (Distance(other.Line[closest], ending.Line[end]) > other.Halves[closest] + 3) continue;
          join(ofA ? end : closest, ofA ? closest : end);
        }
    }
}

// Streets that end at a square go on in a ring around its middle.
void RoadNetwork::AddRing(const TownPlan& plan, const Area& square, const HeightOf& height) {
  Vec2 middle;
  for (const Vec2& corner : square.Outline) middle = middle + corner / float(square.Outline.size());
  float radius = engine::recipes::EdgeDistance(square.Outline, middle) - 8;
  struct Entry {
    float Angle;
    size_t Street;
    bool Last;
  };
  std::vector<Entry> entries;
  for (size_t i = 0; i < plan.Streets.size(); ++i)
    for (bool last : {false, true}) {
      const Street& street = plan.Streets[i];
      Vec2 end = last ? street.Line.back() : street.Line.front();
      if (street.Surface == "gravel" || engine::recipes::EdgeDistance(square.Outline, end) < -12) continue;
      entries.push_back({std::atan2(end.y - middle.y, end.x - middle.x), i, last});
    }
  // Nothing has been changed yet, so the streets keep the meetings found before.
  if (radius < 8 || entries.size() < 2) return;
  std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.Angle < b.Angle; });
  auto onRing = [&](float angle) {
    Vec2 at = middle + Vec2{std::cos(angle), std::sin(angle)} * radius;
    return Vec3{at.x, height(at), at.y};
  };
  std::vector<int> junctions;
  std::vector<float> angles;
  for (const Entry& entry : entries) {
    // Streets that arrive within 0.45 radians of the last junction share it: of the angles 0, 0.3
    // and 0.5 the first two do, and 0.5 gets its own. This relies on the sort above.
    if (junctions.empty() || entry.Angle - angles.back() > 0.45f) {
      m_Junctions.push_back({Flat(onRing(entry.Angle)), {}, {}});
      junctions.push_back(int(m_Junctions.size()) - 1);
      angles.push_back(entry.Angle);
    }
    float way = entry.Last ? float(plan.Streets[entry.Street].Line.size() - 1) : 0;
    // Meetings within 4 points of this end give way to the one with the ring.
    std::erase_if(m_Meetings[entry.Street], [&](const Meeting& m) { return std::abs(m.Way - way) < 4; });
    m_Meetings[entry.Street].push_back({way, junctions.back()});
  }
  for (size_t i = 0; i < junctions.size(); ++i) {
    // The last arc ends at the first angle plus a full turn, which closes the circle; with a
    // single junction it is the whole ring, from that junction to itself.
    float from = angles[i], to = i + 1 < angles.size() ? angles[i + 1] : angles[0] + 2 * engine::Pi;
    Road road;
    road.From = junctions[i];
    road.To = junctions[(i + 1) % junctions.size()];
    road.OneWay = true;
    road.Speed = 6;
    road.Half = 2.5f;
    int steps = std::max(2, int((to - from) * radius / 3));
    for (int k = 0; k <= steps; ++k) {
      road.Line.push_back(onRing(engine::Lerp(from, to, float(k) / float(steps))));
      road.Inner.push_back(-2);
      road.Outer.push_back(2);
    }
    AddRoad(std::move(road));
  }
}

// meetings is a copy, to be sorted and extended here. Roads run from one meeting to the next, so
// both ends of the street need one.
void RoadNetwork::AddRoads(const Street& street, std::vector<Meeting> meetings, const HeightOf& height) {
  float last = float(street.Line.size() - 1);
  std::sort(meetings.begin(), meetings.end(), [](const Meeting& a, const Meeting& b) { return a.Way < b.Way; });
  for (float end : {0.f, last}) {  // an end that meets nothing
    bool near = false;
    for (const Meeting& meeting : meetings) near |= std::abs(meeting.Way - end) < 4;
    if (near) continue;
    m_Junctions.push_back({street.Line[size_t(end)], {}, {}});
    meetings.insert(end > 0 ? meetings.end() : meetings.begin(), {end, int(m_Junctions.size()) - 1});
  }
  bool parked = street.Width >= 12 && !street.IsWide() && street.Houses != "none";  // cars stand at the kerb
  for (size_t m = 0; m + 1 < meetings.size(); ++m) {
    Road road;
    road.From = meetings[m].Junction;
    road.To = meetings[m + 1].Junction;
    road.Lanes = std::max(1, street.Lanes / 2);
    road.Half = street.Width / 2;
    road.Speed = street.Surface == "cobbles" ? 7.f : street.IsWide() ? 16.f : street.Width >= 14 ? 13.f : 10.f;
    // Within two points of a covered one the plan's elevation is used, as the ground may lie above
    // the road there.
    auto add = [&](const Vec2& p, size_t i) {
      bool covered = false;
      for (size_t k = i > 2 ? i - 2 : 0; k <= std::min(i + 2, street.Line.size() - 1); ++k)
        covered |= street.Covered[k];
      road.Line.push_back({p.x, covered ? street.Elevations[i] : height(p), p.y});
      // The strip in the middle grows with the street: nothing up to a half width of 9.5, 1.3
      // metres at 10.75 and 2.6 from 12 on.
      road.Inner.push_back(street.Median ? 2.6f * engine::Clamp01((street.Halves[i] - 9.5f) / 2.5f) : 0);
      road.Outer.push_back(street.Halves[i] - (parked ? 2.3f : 0.45f));
    };
    size_t from = size_t(meetings[m].Way), to = size_t(meetings[m + 1].Way);
    const Vec2 &start = m_Junctions[size_t(road.From)].At, &end = m_Junctions[size_t(road.To)].At;
    // A junction shared by several streets can lie off this one's line; a gap of more than 6
    // metres is bridged by a point at the junction.
    if (Distance(start, street.Line[from]) > 6) add(start, from);
    for (size_t i = from; i <= to; ++i) add(street.Line[i], i);
    if (Distance(end, street.Line[to]) > 6) add(end, to);
    if (road.Line.size() > 2) AddRoad(std::move(road));
  }
}

// A loop under 60 metres is dropped; a longer one is listed once at its junction. The length has
// to be taken before the line is moved away.
void RoadNetwork::AddRoad(Road road) {
  road.Length = Lengths(road.Line).back();
  if (road.From == road.To && road.Length < 60) return;
  int index = int(m_Roads.size());
  m_Junctions[size_t(road.From)].Roads.push_back(index);
  if (road.To != road.From) m_Junctions[size_t(road.To)].Roads.push_back(index);
  m_Roads.push_back(std::move(road));
}

void RoadNetwork::FindDeadEnds() {
  // Closing one road can leave a single open one at its other end, so this repeats until a pass
  // closes none.
  for (bool changed = true; changed;) {
    changed = false;
    for (const Junction& junction : m_Junctions) {
      int open = 0, only = -1;
      for (int road : junction.Roads)
        if (!m_Roads[size_t(road)].Dead) {
          ++open;
          only = road;
        }
      if (open != 1) continue;
      m_Roads[size_t(only)].Dead = changed = true;
    }
  }
}

// Lanes end where cars wait: before the pedestrian crossing in front of the other street.
void RoadNetwork::CutAtJunctions() {
  for (size_t number = 0; number < m_Junctions.size(); ++number) {
    const Junction& junction = m_Junctions[number];
    for (int index : junction.Roads) {
      Road& road = m_Roads[size_t(index)];
      for (bool atEnd : {false, true}) {
        if ((atEnd ? road.To : road.From) != int(number)) continue;
        std::vector<Vec3> line = road.Line;
        if (atEnd) std::reverse(line.begin(), line.end());
        // Neither cut takes more than 45 percent of the road, so at least a tenth is left for
        // lanes.
        float cut = 1.5f, gone = 0;
        for (size_t i = 0; i < line.size() && gone < std::min(45.f, road.Length * 0.45f); ++i) {
          if (i) gone += Distance(line[i], line[i - 1]);
          for (int other : junction.Roads) {
            const Road& crossed = m_Roads[size_t(other)];
            if (other == index || crossed.Dead || (crossed.Half >= 9 && road.Half >= 9)) continue;
            std::vector<Vec3> way = crossed.Line;
            if (crossed.To == int(number)) std::reverse(way.begin(), way.end());
            float margin = crossed.OneWay || road.OneWay ? 4.5f : road.Half < 5 ? 2.5f : 8.5f;
            if (crossed.OneWay && !road.OneWay) cut = std::max(cut, crossed.Half + margin);
            // The last point still too close decides: with a half of 5 and a margin of 8.5 the
            // limit is 13.5, and points 4 metres apart on a road at right angles give 12 + 1 = 13.
            if (DistanceToLine(way, Flat(line[i]), 60) < crossed.Half + margin) cut = std::max(cut, gone + 1);
          }
        }
        (atEnd ? road.CutTo : road.CutFrom) = std::min(cut, road.Length * 0.45f);
      }
    }
  }
}

void RoadNetwork::AddLanes() {
  for (size_t index = 0; index < m_Roads.size(); ++index) {
    const Road& road = m_Roads[index];
    if (road.Dead) continue;
    std::vector<float> ways = Lengths(road.Line);
    int forward = int(m_Lanes.size());
    float median = std::ranges::max(road.Inner), edge = std::ranges::min(road.Outer);
    for (bool back : {false, true}) {
      if (back && road.OneWay) continue;
      int before = -1;
      for (int number = 0; number < road.Lanes; ++number) {
        Lane lane;
        lane.Road = int(index);
        lane.Junction = back ? road.From : road.To;
        // Lanes are numbered from the middle outwards: two of them lie at a quarter and three
        // quarters between Inner and Outer.
        float share = (float(number) + 0.5f) / float(road.Lanes);
        auto add = [&](float way) {
          size_t i = size_t(std::upper_bound(ways.begin(), ways.end(), way) - ways.begin());
          i = std::clamp<size_t>(i, 1, ways.size() - 1);
          float t = engine::Clamp01((way - ways[i - 1]) / std::max(1e-4f, ways[i] - ways[i - 1]));
          // Taken from the points on both sides, so that the offset turns gradually where the road
          // bends.
          auto along = [&](size_t k) {
            return Normalized(Flat(road.Line[std::min(k + 1, ways.size() - 1)] - road.Line[k ? k - 1 : 0]));
          };
          Vec2 right = RightOf(Normalized(engine::Lerp(along(i - 1), along(i), t)));
          float aside = engine::Lerp(engine::Lerp(road.Inner[i - 1], road.Inner[i], t),
                                     engine::Lerp(road.Outer[i - 1], road.Outer[i], t), share);
          Vec3 p = engine::Lerp(road.Line[i - 1], road.Line[i], t);
          // The points still run in the road's direction here, so the oncoming lanes lie on its
          // left.
          aside *= back ? -1.f : 1.f;
          lane.Line.push_back(p + Vec3{right.x * aside, 0, right.y * aside});
        };
        float from = road.CutFrom, to = road.Length - road.CutTo;
        int steps = std::max(1, int((to - from) / 4));
        for (int k = 0; k <= steps; ++k) add(engine::Lerp(from, to, float(k) / float(steps)));
        // Has to come before Way and Speed, which are counted in the direction of driving.
        if (back) std::reverse(lane.Line.begin(), lane.Line.end());
        lane.Way = Lengths(lane.Line);
        lane.Speed = SafeSpeeds(lane.Line, road.Speed);
        constexpr float halfCar = 0.6f;  // its flank may reach over the line at the edge
        float middle = engine::Lerp(median, edge, share);
        // Without a median the room on the left reaches to the far edge, across the oncoming
        // lanes: with an edge of 5 and one lane each way the middle is 2.5, which leaves 1.9 on
        // the right and 6.9 on the left.
        lane.RoomRight = road.OneWay ? 3.5f : edge - middle - halfCar;
        lane.RoomLeft = road.OneWay ? 3.5f : middle + (median > 0 ? -median : edge) - halfCar;
        lane.Left = before;
        before = int(m_Lanes.size());
        if (lane.Left >= 0) m_Lanes[size_t(lane.Left)].Right = before;
        m_Lanes.push_back(std::move(lane));
      }
    }
    // The forward lanes were added first and the others right after, so the two innermost are
    // road.Lanes apart. Across a median there is no opposite lane.
    if (road.OneWay || median > 0) continue;
    m_Lanes[size_t(forward)].Opposite = forward + road.Lanes;
    m_Lanes[size_t(forward + road.Lanes)].Opposite = forward;
  }
}

void RoadNetwork::AddTurns(int number, const HeightOf& height) {
  Junction& junction = m_Junctions[size_t(number)];
  struct End {
    std::vector<int> Lanes;  // from the middle of the road to its edge
    Vec2 Direction;
    int Road;
  };
  std::vector<End> arriving, leaving;
  for (size_t i = 0; i < m_Lanes.size(); ++i) {
    const Lane& lane = m_Lanes[i];
    // The innermost lane stands for its side of the road; the loop below collects the others
    // through Right.
    if (lane.Road < 0 || lane.Left >= 0) continue;
    const Road& road = m_Roads[size_t(lane.Road)];
    int start = lane.Junction == road.To ? road.From : road.To;
    if (lane.Junction != number && start != number) continue;
    End end{{}, {}, lane.Road};
    for (int k = int(i); k >= 0; k = m_Lanes[size_t(k)].Right) end.Lanes.push_back(k);
    if (lane.Junction == number) {
      end.Direction = Flat(lane.Direction(lane.Length()));
      arriving.push_back(end);
    }
    if (start == number) {
      end.Direction = Flat(lane.Direction(0));
      leaving.push_back(end);
    }
  }
  for (const End& in : arriving) {
    size_t lanes = in.Lanes.size();
    for (const End& out : leaving) {
      if (in.Road == out.Road && leaving.size() > 1) continue;
      // Degrees, positive to the right: from (0, 1) to (1, 0) it is 90.
      float bend = std::atan2(in.Direction.y * out.Direction.x - in.Direction.x * out.Direction.y,
                              Dot(in.Direction, out.Direction)) *
                   engine::RadToDeg;
      if (std::abs(bend) > 140 && leaving.size() > 2) continue;
      size_t ways = out.Lanes.size();
      // Right turns join the outermost lanes and left turns the innermost. Straight on, the lanes
      // pair up by number and surplus ones share the last: two lanes into one both lead to it.
      if (bend > 40) {
        AddTurn(in.Lanes.back(), out.Lanes.back(), height);
      } else if (bend < -40) {
        AddTurn(in.Lanes.front(), out.Lanes.front(), height);
      } else {
        for (size_t i = 0; i < std::max(lanes, ways); ++i)
          AddTurn(in.Lanes[std::min(i, lanes - 1)], out.Lanes[std::min(i, ways - 1)], height);
      }
    }
    // Where no road goes straight on, the lanes between take the nearest turn.
    for (size_t i = 0; i < lanes; ++i)
      if (m_Lanes[size_t(in.Lanes[i])].Next.empty())
        for (size_t k : {size_t(0), lanes - 1}) {
          // The turn of the innermost lane is tried first, then that of the outermost. The lane
          // goes beside that turn's goal, or to the same goal if nothing is beside it.
          std::vector<int> turns = m_Lanes[size_t(in.Lanes[k])].Next;
          if (turns.empty() || !m_Lanes[size_t(in.Lanes[i])].Next.empty()) continue;
          const Lane& goal = m_Lanes[size_t(m_Lanes[size_t(turns[0])].Next[0])];
          int target = m_Lanes[size_t(turns[0])].Next[0];
          int beside = k ? goal.Left : goal.Right;
          AddTurn(in.Lanes[i], beside >= 0 ? beside : target, height);
        }
  }
  FindCrossings(junction);
}

// in and out refer into m_Lanes, and adding the turn may move that vector, so they must not be
// read after the last line.
void RoadNetwork::AddTurn(int from, int to, const HeightOf& height) {
  const Lane &in = m_Lanes[size_t(from)], &out = m_Lanes[size_t(to)];
  Lane turn;
  turn.Junction = in.Junction;
  Vec3 a = in.Line.back(), b = out.Line.front(), leave = in.Direction(in.Length()), arrive = out.Direction(0);
  float length = Distance(a, b);
  // Stronger for sharper turns: 1.05 times the length straight on, 1.4 at a right angle, 1.75 when
  // turning back.
  float pull = length * (1.05f + 0.35f * (1 - Dot(leave, arrive)));
  int steps = std::max(3, int(length / 2));
  bool underground = std::min(a.y, b.y) < height(Flat(a)) - 2;
  for (int i = 0; i <= steps; ++i) {
    // A cubic that starts at a along leave and ends at b along arrive, so the turn joins both
    // lanes without a kink.
    float t = float(i) / float(steps), t2 = t * t, t3 = t2 * t;
    Vec3 p = a * (2 * t3 - 3 * t2 + 1) + leave * (pull * (t3 - 2 * t2 + t)) + b * (3 * t2 - 2 * t3) +
             arrive * (pull * (t3 - t2));
    // The ends keep the heights of the lanes they join; between them the turn follows the ground,
    // or a straight slope when underground.
    p.y = i == 0 ? a.y : i == steps ? b.y : underground ? engine::Lerp(a.y, b.y, t) : height(Flat(p));
    turn.Line.push_back(p);
  }
  turn.Way = Lengths(turn.Line);
  turn.Speed = SafeSpeeds(turn.Line, std::min(in.Speed.back(), m_Roads[size_t(out.Road)].Speed));
  turn.Bend =
      std::atan2(leave.z * arrive.x - leave.x * arrive.z, leave.x * arrive.x + leave.z * arrive.z) * engine::RadToDeg;
  turn.From = from;
  turn.Next = {to};
  int index = int(m_Lanes.size());
  m_Junctions[size_t(turn.Junction)].Turns.push_back(index);
  m_Lanes[size_t(from)].Next.push_back(index);
  m_Lanes.push_back(std::move(turn));
}

void RoadNetwork::FindCrossings(Junction& junction) {
  constexpr float apart = 2.3f;  // between the middles of two cars that pass each other
  for (int a : junction.Turns)
    for (int b : junction.Turns) {
      if (m_Lanes[size_t(a)].From == m_Lanes[size_t(b)].From) continue;  // they follow each other
      const Lane& other = m_Lanes[size_t(b)];
      // The last place on the other turn that is still too close to this one, looked for in steps
      // of half a metre. The reverse pair is measured for itself, along the other line.
      float until = -1;
      for (float way = 0; way < other.Length() + 0.5f; way += 0.5f)
        if (DistanceToLine(m_Lanes[size_t(a)].Line, Flat(other.At(way)), 1e9f) < apart) until = way;
      if (until >= 0) m_Lanes[size_t(a)].Conflicts.push_back({b, until});
    }
}

// Returns 0 for a junction's axis nearer to x, 1 for the other, or -1 when no fitting lane ends
// within 22 metres or fewer than three roads meet there. The outermost lane is matched and passes
// the group on to those left of it.
int RoadNetwork::AddSignal(const Vec2& place, float yaw) {
  Vec2 facing{std::sin(yaw * engine::DegToRad), std::cos(yaw * engine::DegToRad)};
  int found = -1;
  float closest = 22;
  for (size_t i = 0; i < m_Lanes.size(); ++i) {
    const Lane& lane = m_Lanes[i];
    if (lane.Road < 0 || lane.Right >= 0) continue;
    Vec2 direction = Flat(lane.Direction(lane.Length()));
    float distance = Distance(Flat(lane.Line.back()), place);
    // Cars must drive towards the face of the signal, within about 41 degrees of head on.
    if (distance >= closest || Dot(direction, facing) > -0.75f) continue;
    closest = distance;
    found = int(i);
  }
  if (found < 0) return -1;
  const Junction& junction = m_Junctions[size_t(m_Lanes[size_t(found)].Junction)];
  if (junction.Roads.size() < 3) return -1;
  // The first road of the junction and what runs along with it are one group.
  auto axis = [&](const Lane& lane) { return Flat(lane.Direction(lane.Length())); };
  const Lane* first = nullptr;
  for (const Lane& lane : m_Lanes)
    if (!first && lane.Road >= 0 && lane.Junction == m_Lanes[size_t(found)].Junction) first = &lane;
  bool alongX = std::abs(axis(*first).x) > std::abs(axis(*first).y);
  // Compared with the first road rather than with x, so both arms of a slanting street get the
  // same group. Above 0.7 means within about 45 degrees, in either direction.
  bool same = std::abs(Dot(axis(*first), axis(m_Lanes[size_t(found)]))) > 0.7f;
  int group = same == alongX ? 0 : 1;
  for (int i = found; i >= 0; i = m_Lanes[size_t(i)].Left) m_Lanes[size_t(i)].Signal = group;
  return group;
}

}  // namespace Drav::Gameplay::Navigation
