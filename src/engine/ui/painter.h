#pragma once
// Draws shapes into a mesh of quads. Positions are pixels from the upper left corner of what is painted, y down.
#include <vector>

#include "engine/ui/atlas.h"
#include "engine/ui/values.h"

namespace engine::ui {

struct Vertex {
  float X, Y, U, V;
  uint32_t Color;
  uint32_t Texture;  // a page of the atlas, or a texture of the renderer from OwnTexture on
};
constexpr uint32_t OwnTexture = 256;
constexpr uint32_t GrayTexture = 1u << 31;  // added to a texture: drawn without colours
using Mesh = std::vector<Vertex>;           // four vertices a quad, clockwise

struct Box {
  float Left = 0, Top = 0, Right = 0, Bottom = 0;
  float Width() const { return Right - Left; }
  float Height() const { return Bottom - Top; }
  bool Empty() const { return Right <= Left || Bottom <= Top; }
  Box Grown(float by) const { return {Left - by, Top - by, Right + by, Bottom + by}; }
  Box Moved(float x, float y) const { return {Left + x, Top + y, Right + x, Bottom + y}; }
};
Box Overlap(const Box& a, const Box& b);

struct Corners {
  enum : int { TopLeft = 1, TopRight = 2, BottomRight = 4, BottomLeft = 8, All = 15 };
};

class Painter {
 public:
  Mesh& Out;
  float Scale;       // pixels a unit
  Tint Ink, Ground;  // of the plate this stands on: text colour and fill

  void Quad(const Vertex (&corners)[4]) { Out.insert(Out.end(), corners, corners + 4); }
  void Fill(const Box& box, Tint color) { Gradient(box, color, color); }
  void Gradient(const Box& box, Tint top, Tint bottom);
  void Round(const Box& box, float radius, Tint color, int corners = Corners::All);
  void Ring(const Box& box, float radius, float thickness, Tint color);
  void Shadow(const Box& box, float radius, float blur, Tint color);
  void Slanted(const Box& box, float radius, Tint color, int corners);      // the lighter plane behind pictures
  void Hole(const Box& around, const Box& hole, float radius, Tint color);  // all of `around` but a rounded hole
  void Tiled(const Tile& tile, const Box& box, Tint color);
  void Line(Vec2 from, Vec2 to, float thickness, Tint color);
  void Triangle(Vec2 a, Vec2 b, Vec2 c, Tint color);
  void Disc(Vec2 center, float radius, Tint color) {
    Round({center.x - radius, center.y - radius, center.x + radius, center.y + radius}, radius, color);
  }
  // A part of a disc or ring, clockwise from the top; `from` and `to` are parts of the whole.
  void Sector(Vec2 center, float inner, float outer, float from, float to, Tint color);
  void Kerb(const Box& box, bool upright, float shift = 0);  // red and white stones; `shift` moves them along
};

// These cut the quads that begin at vertex `from` or after it.
void CutQuads(Mesh& mesh, size_t from, const Box& keep);
void CutQuads(Mesh& mesh, size_t from, float nx, float ny, float limit);  // keeps nx * x + ny * y <= limit
void CutQuadsToRound(Mesh& mesh, size_t from, const Box& box, float radius);
void CutQuadsToEllipse(Mesh& mesh, size_t from, const Box& ellipse);

}  // namespace engine::ui
