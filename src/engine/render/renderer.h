#pragma once
// Draws what cameras see: culls, sorts and groups mesh renderers, casts the sun's shadows, paints the sky, and then
// everything see-through from back to front.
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
  // 0 to display.QualityLevels - 1. Without a graphics card the same levels have to make do with less.
  static RenderQuality Level(int level, bool software = false);
};

// Flat pieces that are rebuilt in each frame: particles, trails, signs, texts in the world. Sorted with everything else
// that is see-through.
class QuadBatch {
 public:
  struct Style {
    const engine::Texture* Texture = nullptr;  // white when there is none; has to live until the frame is drawn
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
  // What follows belongs to one piece, seen from this place for sorting.
  void Begin(const Style& style, const Vec3& place);
  void Quad(const Corner& a, const Corner& b, const Corner& c, const Corner& d);

 private:
  friend class Renderer;
  struct Piece {
    Style Look;
    float Distance;
    uint32_t First, Count;  // quads
  };
  std::vector<Corner> m_Corners;
  std::vector<Piece> m_Pieces;
  Vec3 m_Eye, m_Forward;
};

class Renderer {
 public:
  RenderQuality Quality = RenderQuality::Level(2);
  bool FollowDisplay = true;  // takes the quality from display.QualityLevel

  void DrawFrame();  // all cameras in order of depth, then the overlay; the caller presents
  void Draw(Camera& camera, RenderTarget& target);

  Event<const Camera&, QuadBatch&> OnQuads;  // for whoever shows flat things in the world
  Event<const Mat4&> OnWorldCanvases;  // panels in the world, with the scene's depth; the matrix leads to the target
  Event<RenderTarget&> OnOverlay;      // the interface, over the finished picture
  struct Counts {
    int Considered = 0, Drawn = 0, Groups = 0, ShadowCasters = 0;
  } Last;  // of the last camera
  uint64_t Frame() const { return m_Frame; }
  void Reset();  // forgets all that lies on the graphics card

 private:
  friend class MeshRenderer;
  friend class Scatter;
  struct Instance {
    Vec4 Rows[3];
    SurfaceLook Surface;
  };
  struct Item {  // one slot of one mesh at one place
    uint64_t Key;
    Mesh* Shape;
    const Placement* Place;
    const SurfaceSlot* Surface;
    float Distance;
    int Slot;
  };
  struct Run {  // items that are drawn with one call
    size_t First, Count;
    float Distance;
  };
  struct Group {  // materials that can share a draw
    ShaderKind Shader;
    Shared<Texture> First, Second;
    bool TwoSided, Transparent, Decal;
    engine::Blend Blend;
    int Order;
    Compare StencilTest;
    StencilAction StencilPass;
    int StencilValue;
    friend bool operator==(const Group&, const Group&) = default;
  };
  struct FrameData;
  struct View;

  void Prepare();
  void Enlist(MeshRenderer& renderer);
  void Unlist(MeshRenderer& renderer);
  void Refresh(SurfaceSlot& slot, const PropertyBlock& common);
  uint32_t FindGroup(const Group& group);
  void Collect(const Camera& camera, const View& view);
  void CollectScatter(Scatter& scatter, const View& view, float shadowReach);
  void AddItems(Mesh& mesh, const Placement& place, std::vector<SurfaceSlot>& slots, const PropertyBlock& common,
                float distance, bool seen, bool casts);
  void FillInstances(const std::vector<Item>& items);
  std::vector<Run> FindRuns(const std::vector<Item>& items) const;
  void DrawRun(const Run& run, const std::vector<Item>& items);
  void DrawShadows(const Environment& environment, const View& view, FrameData& frame);
  void DrawSurroundings(const Environment& environment, FrameData& frame);
  void AddHalos(const View& view, const Environment& environment);
  void DrawTransparent(const Camera& camera, const View& view);
  Geometry& Upload(Mesh& mesh);

  std::vector<MeshRenderer*> m_Renderers;
  std::vector<Scatter*> m_Scatters;
  std::vector<Group> m_Groups;
  std::vector<Item> m_Opaque, m_Clear, m_Casters;
  std::vector<Instance> m_Instances;
  QuadBatch m_Quads;

  Shared<Shader> m_Surfaces[3][size_t(ShaderKind::Count)];  // without shadows, with hard ones, with soft ones
  Shared<Shader> m_Shadow, m_LeafShadow, m_Sky, m_Mirror, m_Clouds, m_Quad;
  Shared<Geometry> m_QuadGeometry;
  Shared<RenderTarget> m_Scene, m_ShadowMap, m_MirrorMap, m_CloudMap;
  Shared<Texture> m_DitherPattern;
  Vec4 m_SurroundingsOf[6];
  int m_ShaderQuality = 0;
  uint64_t m_Frame = 1, m_ViewNumber = 0;
};
extern Renderer renderer;

}  // namespace engine
