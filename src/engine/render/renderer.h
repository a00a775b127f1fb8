#pragma once
// Draws what cameras see: culls, sorts and groups mesh renderers, casts the sun's shadows, paints the sky, and then
// everything see-through from back to front.
#include <memory>

#include "engine/core/event.h"
#include "engine/render/camera.h"
#include "engine/render/device.h"
#include "engine/render/mesh_renderer.h"
#include "engine/render/scatter.h"

namespace engine {

struct RenderQuality {
  int Samples = 4;        // a pixel, for smooth edges
  int ShadowSize = 2048;  // 0: no shadows
  int ShadowParts = 2;    // one near the camera, one further out
  bool SoftShadows = true;
  float DetailBias = 1;  // multiplies the distances of levels of detail
  float Scale = 1;       // of the picture before it is stretched to the screen
  int MostPixels = 0;    // the most that the scene may have, before Scale; 0: no limit. The interface has all.
  // 0 to display.QualityLevels - 1. Without a graphics card the same levels have to make do with less.
  static RenderQuality Level(int level, bool software = false);
  float ScaleFor(int width, int height) const;
};

// Leaves out pixels where a card is too slow for them, as long as that helps.
class Thrift {
 public:
  void Count(double seconds);  // from one picture to the next, while somebody plays
  void Rest();                 // while the game loads
  float Scale() const { return 1 - 0.2f * float(m_Step); }

 private:
  int m_Step = 0, m_Pictures = 0, m_Quality = 0;
  int m_Quick = 0, m_Patience = 5;  // quick spells in a row, and how many bring all pixels back
  int m_Slow = 0, m_Trust = 30;     // slow spells with all pixels, and how many make it try fewer again
  double m_Time = -3, m_First = 0;
  bool m_IsDecided = false;
};

// Flat pieces that are rebuilt in each frame: particles, trails, signs, texts in the world. Sorted with everything else
// that is see-through.
class QuadBatch {
 public:
  struct Style {
    engine::Texture* Texture = nullptr;  // white when there is none; has to live until the frame is drawn
    engine::Blend Blend = engine::Blend::Alpha;
    bool Lit = false;            // by the sky, with fog
    bool Premultiplied = false;  // the picture was drawn into a target
    bool OnTop = false;          // also through walls
    int Order = 0;               // higher ones over lower ones
    friend bool operator==(const Style&, const Style&) = default;
  };
  struct Corner {
    Vec3 Position;
    Vec2 Uv;
    uint32_t Color = ~0u;
  };
  // Begins a piece: the quads that follow belong to it. Pieces are sorted by the distance of their place.
  void Begin(const Style& style, const Vec3& place);
  void Quad(const Corner& a, const Corner& b, const Corner& c, const Corner& d);

 private:
  friend class ViewPainter;
  struct Piece {
    Style Look;
    float Distance;
    uint32_t First, Count;  // quads
  };
  std::vector<Corner> m_Corners;
  std::vector<Piece> m_Pieces;
  Vec3 m_Eye, m_Forward;
};

class ViewPainter;

class Renderer {
 public:
  Renderer();
  ~Renderer();

  RenderQuality Quality = RenderQuality::Level(2);
  // Takes the quality from display.QualityLevel, and lets details come a few frames late. False is for pictures that
  // tests and tools take: they are whole at once, and the screen can be read afterwards.
  bool FollowDisplay = true;
  Ref<SceneObject> Unseen;  // is there, but not shown, with all that is below it
  bool Hides(const Component& component) const;

  void DrawFrame();  // all cameras in order of depth, then the overlay; the caller presents
  void Draw(Camera& camera, RenderTarget& target);

  engine::Thrift Thrift;
  Event<const Camera&> OnView;               // in each frame, also a covered one: listeners build what comes near
  Event<const Camera&, QuadBatch&> OnQuads;  // listeners add flat things in the world
  Event<const Mat4&> OnWorldCanvases;  // panels in the world, which things may hide; the matrix maps it to the target
  Event<RenderTarget&> OnOverlay;      // the interface, over the finished picture
  bool IsCovered = false;  // the interface hides the scene: then only cameras with a target of their own draw
  struct Counts {
    int Considered = 0, Drawn = 0, Groups = 0, ShadowCasters = 0;
  } Last;  // of the last camera
  uint64_t Frame() const { return m_Frame; }
  void Reset();  // drops what it keeps on the graphics card

 private:
  friend class MeshRenderer;
  friend class LevelsOfDetail;
  friend class Scatter;
  friend class ViewPainter;
  ViewPainter& Painter();

  std::vector<MeshRenderer*> m_Renderers;  // but for those that levels of detail choose from
  std::vector<LevelsOfDetail*> m_Levels;
  std::vector<Scatter*> m_Scatters;
  std::unique_ptr<ViewPainter> m_Painter;
  Shared<RenderTarget> m_Scene;
  uint64_t m_Frame = 1;
  float m_DetailBias = 1;  // what DrawFrame last set LevelsOfDetail::Bias to
};
extern Renderer renderer;

}  // namespace engine
