// Builds the extras of a car: boxes, balls, tubes and bands of its recipe, wheel houses, reversing lamps.
#include "recipes/car_maker.h"

namespace engine::recipes {

void CarMaker::Box(int material, const Vec3& center, const Vec3& size, float taper, bool mirror) {
  Vec3 corner[8];
  for (int i = 0; i < 8; ++i) {
    float narrow = i & 2 ? taper : 1;
    corner[i] =
        center + size * Vec3{(i & 1 ? 0.5f : -0.5f) * narrow, i & 2 ? 0.5f : -0.5f, (i & 4 ? 0.5f : -0.5f) * narrow};
  }
  static constexpr int faces[6][4] = {{4, 5, 7, 6}, {1, 0, 2, 3}, {5, 1, 3, 7},
                                      {0, 4, 6, 2}, {6, 7, 3, 2}, {0, 1, 5, 4}};
  for (auto& f : faces) Flat(m_ExtraPart, material, corner[f[0]], corner[f[1]], corner[f[2]], corner[f[3]], mirror);
}

void CarMaker::Ball(int material, const Vec3& center, const Vec3& size, float square, bool mirror) {
  int rings = m_Low || m_Materials[size_t(material)] == "inside" ? 4 : 6;
  auto at = [&](int ring, int column) {
    float down = Pi * float(ring) / float(rings), around = Pi * float(column) / float(rings);
    auto swell = [&](float v) { return std::copysign(std::pow(std::abs(v), square), v); };
    Vec3 p{swell(std::sin(down)) * swell(std::cos(around)), swell(std::cos(down)),
           swell(std::sin(down)) * swell(std::sin(around))};
    Vec3 normal = Normalized(Vec3{p.x / size.x, p.y / size.y, p.z / size.z});
    return Corner{center + p * size * 0.5f, normal, {}};
  };
  for (int ring = 0; ring < rings; ++ring)
    for (int column = 0; column < rings * 2; ++column) {
      Corner a = at(ring, column), b = at(ring, column + 1), c = at(ring + 1, column + 1), d = at(ring + 1, column);
      Triangle(m_ExtraPart, material, a, b, c, mirror);
      Triangle(m_ExtraPart, material, a, c, d, mirror);
    }
}

void CarMaker::Tube(int material, const std::vector<Vec3>& path, float radius, bool mirror) {
  int sides = m_Low ? 4 : 8;
  auto at = [&](size_t k, int side) {
    Vec3 along = Normalized(path[std::min(k + 1, path.size() - 1)] - path[k ? k - 1 : 0]);
    Vec3 u = Normalized(Cross(along, std::abs(along.y) > 0.9f ? Vec3::Right : Vec3::Up)), v = Cross(along, u);
    float angle = float(side) * 2 * Pi / float(sides);
    Vec3 out = u * std::cos(angle) + v * std::sin(angle);
    return Corner{path[k] + out * radius, out, {}};
  };
  for (size_t k = 0; k + 1 < path.size(); ++k)
    for (int side = 0; side < sides; ++side) {
      Corner a = at(k, side), b = at(k, side + 1), c = at(k + 1, side + 1), d = at(k + 1, side);
      if (Dot(Cross(b.Place - a.Place, c.Place - a.Place), a.Normal) < 0) std::swap(b, d);
      Triangle(m_ExtraPart, material, a, b, c, mirror);
      Triangle(m_ExtraPart, material, a, c, d, mirror);
    }
}

void CarMaker::AddWheelHouses() {
  Recipe arch = m_Recipe["arch"];
  if (arch.Flag("open")) return;
  const CarWheels& w = m_Car.Wheels;
  const Shell& body = m_Shells[0];
  float radius = m_ArchRadius + arch.Number("gap", 0.05f) + 0.004f, square = arch.Number("square", 1);
  float inner = w.Track - w.Width - 0.12f, flare = arch.Number("flare", 0.02f);
  int steps = m_Low ? 7 : 15, dark = MaterialOf("inside");
  auto skin = [&](float z) {
    float x = body.HalfWidth;
    for (size_t i = 1; i < body.Plan.size(); ++i) {
      Vec2 a = body.Plan[i - 1], b = body.Plan[i];
      if (a.y >= z && b.y <= z) x = Lerp(a.x, b.x, (a.y - z) / std::max(1e-5f, a.y - b.y));
    }
    return x * (1 - body.Side(0.85f) / body.HalfWidth) + flare - 0.012f;
  };
  for (float z : {w.FrontZ, w.RearZ})
    for (int i = 0; i < steps; ++i) {
      auto at = [&](int step, bool outside) {
        float angle = Pi * float(step) / float(steps), c = std::cos(angle), s = std::max(0.f, std::sin(angle));
        Vec3 p{inner, m_ArchRadius + radius * std::pow(s, square),
               z + radius * std::copysign(std::pow(std::abs(c), square), c)};
        if (outside) p.x = skin(p.z);
        return p;
      };
      Flat("body", dark, at(i, false), at(i + 1, false), at(i + 1, true), at(i, true), true, 0.4f);
      Corner center{{inner, m_ArchRadius, z}, Vec3::Right, {}};
      Triangle("body", dark, center, {at(i + 1, false), Vec3::Right, {}}, {at(i, false), Vec3::Right, {}}, true, false,
               0.3f);
    }
}

// The car has a reversing lamp on each side of the number plate.
void CarMaker::AddReversingLamps() {
  if (m_Car.RearPlate.z == 0 || m_Low) return;
  float height = m_Recipe["plates"].Pair().y;
  m_ExtraPart = "reversing lamps";
  Box(MaterialOf("reversing"), {0.325f, height, SurfaceAt(height, false) + 0.055f}, {0.075f, 0.05f, 0.12f}, 1, true);
}

void CarMaker::AddExtras() {
  if (!m_Recipe.Has("add")) return;
  for (auto& [name, extra] : m_Recipe["add"].Members()) {
    if (m_Low && extra.Flag("small")) continue;
    int material = MaterialOf(extra.Text("mat", "trim"));
    bool mirror = !extra.Flag("single");
    m_ExtraPart = extra.Flag("spoiler") ? "spoiler" : extra.Text("in", "body");
    if (extra.Has("in") && PartNamed(m_ExtraPart) < 0) extra["in"].Refuse("the car has no such panel");
    if (extra.Has("box")) {
      Vec3 center = extra["box"][size_t(0)].Triple();
      Box(material, center, extra["box"][1].Triple(), extra.Number("taper", 1), mirror && center.x != 0);
    } else if (extra.Has("ball")) {
      Vec3 center = extra["ball"][size_t(0)].Triple();
      Ball(material, center, extra["ball"][1].Triple(), extra.Number("square", 0.6f), mirror && center.x != 0);
    } else if (extra.Has("tube")) {
      std::vector<Vec3> path;
      for (size_t i = 0; i < extra["tube"].Size(); ++i) path.push_back(extra["tube"][i].Triple());
      if (path.size() < 2) extra["tube"].Refuse("a tube needs two points");
      Tube(material, path, extra.Number("r", 0.02f), mirror);
      if (name.starts_with("exhaust")) {
        Vec3 way = Normalized(path.back() - path[path.size() - 2]);
        float bore = extra.Number("r", 0.02f) * 1.8f;  // it is black inside
        Ball(MaterialOf("inside"), path.back() - way * (bore * 0.3f), Vec3::One * bore, 1, mirror);
        if (name == "exhaust") m_Car.Exhaust = {Stretched(path.back()), way, mirror};
      }
    } else if (extra.Has("band")) {
      AddBand(extra.Text("mat", "trim"), extra["band"]);
    } else if (extra.Has("spare")) {
      Vec3 place = extra["spare"].Triple();
      MeshData wheel = MakeWheel(m_Car.Wheels, m_Low ? CarDetail::Low : CarDetail::Full);
      for (const MeshData::Slot& slot : wheel.Slots) {
        int own = MaterialOf(slot.Material);
        for (int i = slot.First; i < slot.First + slot.Count; i += 3) {
          Corner corners[3];
          for (int k = 0; k < 3; ++k) {
            const Vertex& v = wheel.Vertices[wheel.Indices[size_t(i + k)]];
            corners[k] = {
                place + Vec3{v.Position.z, v.Position.y, -v.Position.x}, {v.Normal.z, v.Normal.y, -v.Normal.x}, {}};
          }
          Triangle("spare", own, corners[0], corners[1], corners[2], false);
        }
      }
    } else {
      extra.Refuse("nothing to add: box, ball, tube, band or spare");
    }
  }
}

// Follows the body's outline: bumpers, rub strips, chrome lines. [height, its thickness, how far it stands out, from z,
// to z]
void CarMaker::AddBand(const std::string& materialName, const Recipe& band) {
  float middle = band[size_t(0)].Number(), half = band[1].Number() / 2, out = band[2].Number();
  float front = band[3].Number(), rear = band[4].Number();
  int material = MaterialOf(materialName);
  const Shell& body = m_Shells[0];
  std::vector<Vec3> line;
  for (const Vec2& outline : body.Plan) {
    if (outline.y > front || outline.y < rear) continue;
    float foot = body.Bottom(outline.y), rim = body.Top(outline.y) - body.Edge(outline.y);
    Vec3 p = body.Wall(outline, Clamp01((middle - foot) / (rim - foot)));
    p.y = middle;
    line.push_back(p);
  }
  if (line.size() < 2) return;
  auto outward = [&](size_t i) {
    if (line[i].x < 1e-3f) return Vec3{0, 0, line[i].z > 0 ? 1.f : -1.f};
    Vec3 along = line[std::min(i + 1, line.size() - 1)] - line[i ? i - 1 : 0];
    return Normalized(Vec3{-along.z, 0, along.x});
  };
  // The section: a bar with bevelled edges that goes on a little way into the body.
  auto section = [&](size_t i) {
    Vec3 n = outward(i), up{0, half, 0}, bevel{0, half * 0.55f, 0}, p = line[i];
    return std::array<Vec3, 6>{p - n * 0.05f - up,  p + n * (out * 0.72f) - up, p + n * out - bevel,
                               p + n * out + bevel, p + n * (out * 0.72f) + up, p - n * 0.05f + up};
  };
  auto facing = [&](size_t i, int strip) {
    static constexpr float rise[5] = {-1, -1, 0, 1, 1};
    Vec3 n = strip == 0 || strip == 4 ? Vec3{} : outward(i);
    return Normalized(n + Vec3{0, rise[strip], 0});
  };
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    auto a = section(i), b = section(i + 1);
    for (int strip = 0; strip < 5; ++strip) {
      size_t s = size_t(strip);
      Corner w{a[s], facing(i, strip), {}}, x{b[s], facing(i + 1, strip), {}};
      Corner y{b[s + 1], facing(i + 1, strip), {}}, z{a[s + 1], facing(i, strip), {}};
      Triangle("body", material, w, x, y);
      Triangle("body", material, w, y, z);
    }
  }
  for (size_t end : {size_t(0), line.size() - 1}) {
    if (line[end].x < 0.01f) continue;
    auto s = section(end);
    for (size_t k = 1; k < 5; ++k) {
      Vec3 a = s[0], b = s[k], c = s[k + 1];
      if (end) std::swap(b, c);
      Vec3 normal = Normalized(Cross(b - a, c - a) * 1e3f);
      Triangle("body", material, {a, normal, {}}, {b, normal, {}}, {c, normal, {}});
    }
  }
}

}  // namespace engine::recipes
