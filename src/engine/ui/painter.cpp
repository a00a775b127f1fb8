#include "engine/ui/painter.h"

#include <array>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "engine/ui/theme.h"

namespace engine::ui {

namespace {

constexpr float Texel = 1.f / Atlas::Side;
constexpr float Plain = 1.5f * Texel;  // the white corner of page 0

uint32_t Coverage(float alpha) { return 0x01010101u * uint32_t(Clamp01(alpha) * 255 + 0.5f); }

// Tiles that are drawn on demand, such as discs of each radius.
class ShapeCache {
 public:
  template <class F> const Tile& Get(int key, F make) {
    if (std::exchange(m_Generation, atlas.Generation()) != atlas.Generation()) m_Tiles.clear();
    auto [entry, isNew] = m_Tiles.try_emplace(key);
    if (isNew) entry->second = make();
    return entry->second;
  }

 private:
  std::unordered_map<int, Tile> m_Tiles;
  uint32_t m_Generation = 0;
};

const Tile& DiscTile(int radius) {
  static ShapeCache discs;
  return discs.Get(radius, [&] {
    return atlas.Paint(2 * radius, 2 * radius, [&](int x, int y) {
      return Coverage(float(radius) - std::hypot(float(x) + 0.5f - float(radius), float(y) + 0.5f - float(radius)) +
                      0.5f);
    });
  });
}

const Tile& SoftDiscTile(int radius, int blur) {
  static ShapeCache discs;
  return discs.Get(radius << 12 | blur, [&] {
    int outer = radius + blur;
    return atlas.Paint(2 * outer, 2 * outer, [&](int x, int y) {
      float distance = std::hypot(float(x) + 0.5f - float(outer), float(y) + 0.5f - float(outer)) - float(radius);
      float t = Clamp01(0.5f - distance / float(blur) / 2);
      return Coverage(t * t * (3 - 2 * t));
    });
  });
}

// Stretches a round tile over a box: its corners keep their size.
void NineSlice(Mesh& out, const Box& box, float radius, const Tile& tile, Tint color, int corners) {
  const float x[4] = {box.Left, box.Left + radius, box.Right - radius, box.Right};
  const float y[4] = {box.Top, box.Top + radius, box.Bottom - radius, box.Bottom};
  const float middleU = (float(tile.X) + float(tile.Width) / 2) * Texel,
              middleV = (float(tile.Y) + float(tile.Height) / 2) * Texel;
  const float u[4] = {float(tile.X) * Texel, middleU, middleU, float(tile.X + tile.Width) * Texel};
  const float v[4] = {float(tile.Y) * Texel, middleV, middleV, float(tile.Y + tile.Height) * Texel};
  static constexpr int cornerOf[9] = {Corners::TopLeft,    0, Corners::TopRight,   0, 0, 0,
                                      Corners::BottomLeft, 0, Corners::BottomRight};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      if (x[column + 1] <= x[column] || y[row + 1] <= y[row]) continue;
      int corner = cornerOf[row * 3 + column];
      bool square = corner && !(corners & corner);
      float u0 = square ? middleU : u[column], u1 = square ? middleU : u[column + 1];
      float v0 = square ? middleV : v[row], v1 = square ? middleV : v[row + 1];
      out.insert(out.end(), {{x[column], y[row], u0, v0, color.Value, tile.Page},
                             {x[column + 1], y[row], u1, v0, color.Value, tile.Page},
                             {x[column + 1], y[row + 1], u1, v1, color.Value, tile.Page},
                             {x[column], y[row + 1], u0, v1, color.Value, tile.Page}});
    }
  }
}

struct Polygon {
  std::array<Vertex, 40> Points;
  int Count = 0;
  void Add(const Vertex& vertex) {
    if (Count < int(Points.size())) Points[size_t(Count++)] = vertex;
  }
};

Vertex Between(const Vertex& a, const Vertex& b, float t) {
  return {a.X + (b.X - a.X) * t,
          a.Y + (b.Y - a.Y) * t,
          a.U + (b.U - a.U) * t,
          a.V + (b.V - a.V) * t,
          a.Color == b.Color ? a.Color : Mix(Tint(a.Color), Tint(b.Color), t).Value,
          a.Texture};
}

// Keeps where nx * x + ny * y <= limit.
void Cut(Polygon& polygon, float nx, float ny, float limit) {
  Polygon kept;
  for (int i = 0; i < polygon.Count; ++i) {
    const Vertex &a = polygon.Points[size_t(i)], &b = polygon.Points[size_t((i + 1) % polygon.Count)];
    float beyondA = a.X * nx + a.Y * ny - limit, beyondB = b.X * nx + b.Y * ny - limit;
    if (beyondA <= 0) kept.Add(a);
    if ((beyondA < 0 && beyondB > 0) || (beyondA > 0 && beyondB < 0))
      kept.Add(Between(a, b, beyondA / (beyondA - beyondB)));
  }
  polygon = kept;
}

void AddAsQuads(Mesh& out, const Polygon& polygon) {
  for (int i = 1; i + 1 < polygon.Count; i += 2) {
    out.push_back(polygon.Points[0]);
    out.push_back(polygon.Points[size_t(i)]);
    out.push_back(polygon.Points[size_t(i + 1)]);
    out.push_back(polygon.Points[size_t(std::min(i + 2, polygon.Count - 1))]);
  }
}

template <class F> void CutEachQuad(Mesh& mesh, size_t from, F cut) {  // cut(polygon)
  Mesh whole(mesh.begin() + ptrdiff_t(from), mesh.end());
  mesh.resize(from);
  for (size_t i = 0; i < whole.size(); i += 4) {
    Polygon polygon;
    for (size_t k = 0; k < 4; ++k) polygon.Add(whole[i + k]);
    cut(polygon);
    AddAsQuads(mesh, polygon);
  }
}

}  // namespace

Box Overlap(const Box& a, const Box& b) {
  return {std::max(a.Left, b.Left), std::max(a.Top, b.Top), std::min(a.Right, b.Right), std::min(a.Bottom, b.Bottom)};
}

void CutQuads(Mesh& mesh, size_t from, const Box& keep) {
  bool inside = true;
  for (size_t i = from; i < mesh.size() && inside; ++i)
    inside = mesh[i].X >= keep.Left && mesh[i].X <= keep.Right && mesh[i].Y >= keep.Top && mesh[i].Y <= keep.Bottom;
  if (inside) return;
  CutEachQuad(mesh, from, [&](Polygon& polygon) {
    Cut(polygon, -1, 0, -keep.Left);
    Cut(polygon, 1, 0, keep.Right);
    Cut(polygon, 0, -1, -keep.Top);
    Cut(polygon, 0, 1, keep.Bottom);
  });
}

void CutQuads(Mesh& mesh, size_t from, float nx, float ny, float limit) {
  CutEachQuad(mesh, from, [&](Polygon& polygon) { Cut(polygon, nx, ny, limit); });
}

void CutQuadsToRound(Mesh& mesh, size_t from, const Box& box, float radius) {
  radius = std::min({radius, box.Width() / 2, box.Height() / 2});
  if (radius < 1) return CutQuads(mesh, from, box);
  // Each corner is cut by a few straight lines that touch its arc.
  constexpr int lines = 6;
  CutEachQuad(mesh, from, [&](Polygon& polygon) {
    for (int corner = 0; corner < 4; ++corner) {
      float x = corner == 0 || corner == 3 ? box.Left + radius : box.Right - radius;
      float y = corner < 2 ? box.Top + radius : box.Bottom - radius;
      for (int i = 0; i < lines; ++i) {
        float angle = (float(corner) + 2 + (float(i) + 0.5f) / lines) * Pi / 2;
        float nx = std::cos(angle), ny = std::sin(angle);
        Cut(polygon, nx, ny, nx * x + ny * y + radius);
      }
    }
    Cut(polygon, -1, 0, -box.Left);
    Cut(polygon, 1, 0, box.Right);
    Cut(polygon, 0, -1, -box.Top);
    Cut(polygon, 0, 1, box.Bottom);
  });
}

void CutQuadsToEllipse(Mesh& mesh, size_t from, const Box& ellipse) {
  float centerX = (ellipse.Left + ellipse.Right) / 2, centerY = (ellipse.Top + ellipse.Bottom) / 2;
  float radiusX = ellipse.Width() / 2, radiusY = ellipse.Height() / 2;
  if (radiusX <= 0 || radiusY <= 0) return mesh.resize(from);
  auto inside = [&](const Vertex& v) {
    float x = (v.X - centerX) / radiusX, y = (v.Y - centerY) / radiusY;
    return x * x + y * y <= 1;
  };
  // Large pictures are cut finely enough to look round: into upright strips between the top and the bottom arc.
  Mesh whole(mesh.begin() + ptrdiff_t(from), mesh.end());
  mesh.resize(from);
  for (size_t i = 0; i < whole.size(); i += 4) {
    const Vertex* quad = &whole[i];
    if (inside(quad[0]) && inside(quad[1]) && inside(quad[2]) && inside(quad[3])) {
      mesh.insert(mesh.end(), quad, quad + 4);
      continue;
    }
    float left = std::max(ellipse.Left, std::min({quad[0].X, quad[1].X, quad[2].X, quad[3].X}));
    float right = std::min(ellipse.Right, std::max({quad[0].X, quad[1].X, quad[2].X, quad[3].X}));
    int strips = std::clamp(int((right - left) / 4), 1, 64);
    for (int s = 0; s < strips; ++s) {
      float x0 = left + (right - left) * float(s) / float(strips),
            x1 = left + (right - left) * float(s + 1) / float(strips);
      if (x1 <= x0) continue;
      auto arc = [&](float x) {
        return radiusY * std::sqrt(std::max(0.f, 1 - (x - centerX) * (x - centerX) / (radiusX * radiusX)));
      };
      float arc0 = arc(x0), arc1 = arc(x1);
      Polygon polygon;
      for (size_t k = 0; k < 4; ++k) polygon.Add(quad[k]);
      Cut(polygon, -1, 0, -x0);
      Cut(polygon, 1, 0, x1);
      float slope = (arc1 - arc0) / (x1 - x0);  // below the top chord, above the bottom chord
      Cut(polygon, -slope, -1, -slope * x0 - centerY + arc0);
      Cut(polygon, -slope, 1, -slope * x0 + centerY + arc0);
      AddAsQuads(mesh, polygon);
    }
  }
}

void Painter::Gradient(const Box& b, Tint top, Tint bottom) {
  if (b.Empty()) return;
  Quad({{b.Left, b.Top, Plain, Plain, top.Value, 0},
        {b.Right, b.Top, Plain, Plain, top.Value, 0},
        {b.Right, b.Bottom, Plain, Plain, bottom.Value, 0},
        {b.Left, b.Bottom, Plain, Plain, bottom.Value, 0}});
}

void Painter::Round(const Box& box, float radius, Tint color, int corners) {
  if (box.Empty() || !color) return;
  float half = std::min(box.Width(), box.Height()) / 2;  // larger corners would overlap and show as a cross
  int whole = int(std::lround(std::min(radius, half)));
  if (whole < 1) return Fill(box, color);
  NineSlice(Out, box, std::min(float(whole), half), DiscTile(whole), color, corners);
}

void Painter::Ring(const Box& box, float radius, float thickness, Tint color) {
  static ShapeCache rings;
  int outer = int(std::lround(std::min({radius, box.Width() / 2, box.Height() / 2}))),
      width = std::max(1, int(std::lround(thickness)));
  if (outer < 1 || box.Empty() || !color) return;
  if (outer < width) outer = width;
  const Tile& tile = rings.Get(outer << 8 | width, [&] {
    return atlas.Paint(2 * outer, 2 * outer, [&](int x, int y) {
      float distance = std::hypot(float(x) + 0.5f - float(outer), float(y) + 0.5f - float(outer));
      return Coverage(std::min(float(outer) - distance, distance - float(outer - width)) + 0.5f);
    });
  });
  // The tile holds the four corners. The straight sides are plain.
  float r = float(outer), w = float(width);
  auto corner = [&](float x, float y, int right, int bottom) {
    float u = (float(tile.X) + (right ? r : 0)) * Texel, v = (float(tile.Y) + (bottom ? r : 0)) * Texel, d = r * Texel;
    Quad({{x, y, u, v, color.Value, tile.Page},
          {x + r, y, u + d, v, color.Value, tile.Page},
          {x + r, y + r, u + d, v + d, color.Value, tile.Page},
          {x, y + r, u, v + d, color.Value, tile.Page}});
  };
  corner(box.Left, box.Top, 0, 0);
  corner(box.Right - r, box.Top, 1, 0);
  corner(box.Right - r, box.Bottom - r, 1, 1);
  corner(box.Left, box.Bottom - r, 0, 1);
  Fill({box.Left + r, box.Top, box.Right - r, box.Top + w}, color);
  Fill({box.Left + r, box.Bottom - w, box.Right - r, box.Bottom}, color);
  Fill({box.Left, box.Top + r, box.Left + w, box.Bottom - r}, color);
  Fill({box.Right - w, box.Top + r, box.Right, box.Bottom - r}, color);
}

void Painter::Shadow(const Box& box, float radius, float blur, Tint color) {
  int soft = std::max(1, int(blur)), inner = std::max(int(radius), soft);
  NineSlice(Out, box.Grown(float(soft)), float(inner + soft), SoftDiscTile(inner, soft), color, Corners::All);
}

void Painter::Slanted(const Box& box, float radius, Tint color, int corners) {
  size_t from = Out.size();
  Round(box, radius, color, corners);
  // The edge leans like a road line, and stands a little left of the middle.
  constexpr float nx = 0.927f, ny = 0.375f;
  float length = box.Width() * nx + box.Height() * ny;
  float at = (box.Left + box.Right) / 2 * nx + (box.Top + box.Bottom) / 2 * ny - 0.06f * length;
  CutEachQuad(Out, from, [&](Polygon& polygon) { Cut(polygon, nx, ny, at); });
}

void Painter::Hole(const Box& around, const Box& hole, float radius, Tint color) {
  static ShapeCache cut;
  Fill({around.Left, around.Top, around.Right, hole.Top}, color);
  Fill({around.Left, hole.Bottom, around.Right, around.Bottom}, color);
  Fill({around.Left, hole.Top, hole.Left, hole.Bottom}, color);
  Fill({hole.Right, hole.Top, around.Right, hole.Bottom}, color);
  int r = int(std::lround(std::min({radius, hole.Width() / 2, hole.Height() / 2})));
  if (r < 1) return;
  const Tile& tile = cut.Get(r, [&] {  // what a disc leaves of its square
    return atlas.Paint(2 * r, 2 * r, [&](int x, int y) {
      return Coverage(std::hypot(float(x) + 0.5f - float(r), float(y) + 0.5f - float(r)) - float(r) + 0.5f);
    });
  });
  for (int right : {0, 1})
    for (int bottom : {0, 1}) {
      float x = right ? hole.Right - float(r) : hole.Left, y = bottom ? hole.Bottom - float(r) : hole.Top;
      Tile quarter{uint16_t(tile.X + right * r), uint16_t(tile.Y + bottom * r), uint16_t(r), uint16_t(r), tile.Page};
      Tiled(quarter, {x, y, x + float(r), y + float(r)}, color);
    }
}

void Painter::Tiled(const Tile& tile, const Box& b, Tint color) {
  if (!tile.Width || b.Empty()) return;
  float u0 = float(tile.X) * Texel, u1 = float(tile.X + tile.Width) * Texel;
  float v0 = float(tile.Y) * Texel, v1 = float(tile.Y + tile.Height) * Texel;
  Quad({{b.Left, b.Top, u0, v0, color.Value, tile.Page},
        {b.Right, b.Top, u1, v0, color.Value, tile.Page},
        {b.Right, b.Bottom, u1, v1, color.Value, tile.Page},
        {b.Left, b.Bottom, u0, v1, color.Value, tile.Page}});
}

void Painter::Line(Vec2 from, Vec2 to, float thickness, Tint color) {
  Vec2 along = Normalized(to - from), side = Vec2{-along.y, along.x};
  if (along == Vec2{}) return;
  // A soft edge of a pixel on both sides takes the steps out of slanted lines.
  auto strip = [&](float a, float b, Tint colorA, Tint colorB) {
    Vec2 p0 = from + side * a, p1 = to + side * a, p2 = to + side * b, p3 = from + side * b;
    Quad({{p0.x, p0.y, Plain, Plain, colorA.Value, 0},
          {p1.x, p1.y, Plain, Plain, colorA.Value, 0},
          {p2.x, p2.y, Plain, Plain, colorB.Value, 0},
          {p3.x, p3.y, Plain, Plain, colorB.Value, 0}});
  };
  float half = std::max(0.f, thickness / 2 - 0.5f);
  strip(-half - 1, -half, {}, color);
  strip(-half, half, color, color);
  strip(half, half + 1, color, {});
}

void Painter::Triangle(Vec2 a, Vec2 b, Vec2 c, Tint color) {
  Quad({{a.x, a.y, Plain, Plain, color.Value, 0},
        {b.x, b.y, Plain, Plain, color.Value, 0},
        {c.x, c.y, Plain, Plain, color.Value, 0},
        {c.x, c.y, Plain, Plain, color.Value, 0}});
}

void Painter::Sector(Vec2 center, float inner, float outer, float from, float to, Tint color) {
  int steps = std::max(1, int(std::ceil((to - from) * std::clamp(outer, 24.f, 96.f))));
  auto point = [&](float part, float radius) {
    float angle = part * 2 * Pi;
    return Vec2{center.x + std::sin(angle) * radius, center.y - std::cos(angle) * radius};
  };
  auto band = [&](float a, float b, float r0, float r1, Tint c0, Tint c1) {
    Vec2 p[4] = {point(a, r0), point(b, r0), point(b, r1), point(a, r1)};
    Quad({{p[0].x, p[0].y, Plain, Plain, c0.Value, 0},
          {p[1].x, p[1].y, Plain, Plain, c0.Value, 0},
          {p[2].x, p[2].y, Plain, Plain, c1.Value, 0},
          {p[3].x, p[3].y, Plain, Plain, c1.Value, 0}});
  };
  for (int i = 0; i < steps; ++i) {
    float a = from + (to - from) * float(i) / float(steps), b = from + (to - from) * float(i + 1) / float(steps);
    band(a, b, std::max(0.f, inner), outer - 0.5f, color, color);
    band(a, b, outer - 0.5f, outer + 0.5f, color, {});
    if (inner > 1) band(a, b, inner, inner - 1, color, {});
  }
}

void Painter::Kerb(const Box& box, bool upright, float shift) {
  const Tint red = theme.Color("kerbRed"), pale = theme.Color("kerbWhite"), shade = Fade(theme.Color("ink"), 0.22f);
  float length = upright ? box.Height() : box.Width(), stone = 12 * Scale;
  int count = std::max(3, int(std::lround(length / stone))) | 1;
  stone = length / float(count);
  float start = std::fmod(shift * Scale, stone * 2) - (shift != 0 ? stone * 2 : 0);
  for (int i = 0; start + float(i) * stone < length; ++i) {
    float from = std::max(0.f, std::round(start + float(i) * stone)),
          to = std::min(length, std::round(start + float(i + 1) * stone));
    if (to <= from) continue;
    Tint color = i & 1 ? pale : red;
    bool first = from <= 0, last = to >= length;
    int corners = upright ? (first ? Corners::TopLeft | Corners::TopRight : 0) |
                                (last ? Corners::BottomLeft | Corners::BottomRight : 0)
                          : (first ? Corners::TopLeft | Corners::BottomLeft : 0) |
                                (last ? Corners::TopRight | Corners::BottomRight : 0);
    Box face = upright ? Box{box.Left, box.Top + from, box.Right, box.Top + to}
                       : Box{box.Left + from, box.Top, box.Left + to, box.Bottom};
    if (corners)
      Round(face, 2 * Scale, color, corners);
    else
      Fill(face, color);
    float end = Scale;  // the shade leaves the rounded ends free
    if (upright)
      Fill({box.Right - 3 * Scale, face.Top + (first ? end : 0), box.Right, face.Bottom - (last ? end : 0)}, shade);
    else
      Fill({face.Left + (first ? end : 0), box.Bottom - 3 * Scale, face.Right - (last ? end : 0), box.Bottom}, shade);
  }
}

}  // namespace engine::ui
