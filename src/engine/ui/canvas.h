#pragma once
// The root of an interface: its units, layout, mesh, and what lies under a pointer.
#include <string>
#include <vector>

#include "engine/ui/layers.h"
#include "engine/ui/painter.h"
#include "engine/ui/rect_transform.h"

namespace engine::ui {

struct AfterimageState : Counted {  // of something that was just closed
  ui::Mesh Mesh;
  float Alpha = 1, Drop = 0;
};

enum class Units {
  Fit,        // at least 1280 x 720 units are on the screen, on phones 693 x 390
  Pixels,     // one unit a pixel
  Reference,  // the reference size fits inside the screen
};
ENUM(Units, Fit, Pixels, Reference)

// The pixels at the screen's edges that can't be used, for example because of a notch.
extern Edges screenCutouts;
void SetScreenCutouts(const Edges& cutouts);  // lays out everything anew

class Canvas : public Component, public IFieldsChanged {
  CLASS(Canvas, Component)
 public:
  // Pixels a unit. Points of the canvas are units from its upper left corner, y down; points of the screen are pixels
  // from its lower left corner, y up.
  float Scale() const { return m_PixelsPerUnit; }
  Vec2 Size() const;
  Vec2 ToScreen(Vec2 point) const;
  Vec2 FromScreen(Vec2 screen) const;
  Edges SafeEdges() const;  // in units, with the margin that every screen keeps
  ui::Layer Layer() const { return m_Layer; }
  void SetLayer(ui::Layer layer) { m_Layer = layer; }
  bool InWorld() const { return m_World; }
  Mat4 WorldMatrix() const;  // from its pixels to the world, for canvases that hang in the scene

  void Changed(bool layout);  // something has to be painted, or also laid out
  void Arrange();             // lays out what changed; costs nothing when nothing did
  const Mesh& Paint();        // the same for the mesh, in pixels
  uint32_t MeshVersion() const { return m_MeshVersion; }
  int PaintedRectangles() const { return m_Painted; }  // by the last Paint that had to do something

  SceneObject* Hit(Vec2 point);                    // the topmost thing there
  bool Covers(Vec2 point, const SceneObject& by);  // whether what is hit there belongs to `by`

  // Leaves a fading picture of something that is about to be switched off.
  void FadeAway(RectTransform& rect);

  // Finds cut texts, samples that no code replaced, and buttons that stick out or are covered, each with its path.
  std::vector<std::string> FindFaults();

  void Fit();  // after the screen changed
  void AddResized(RectTransform& rect) { m_Resized.push_back(&rect); }
  void OnFieldsChanged() override { Fit(); }

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnLateUpdate() override;

 private:
  struct Surroundings;
  void Collect(RectTransform& rect, const Surroundings& around, Mesh& out);
  Surroundings Outside() const;
  SceneObject* HitBelow(RectTransform& rect, Vec2 point);

  ui::Units m_Units = ui::Units::Fit;
  Vec2 m_Reference{1280, 720};
  ui::Layer m_Layer = ui::Layer::Scene;
  bool m_World = false;         // hangs in the scene instead of lying over the screen
  float m_UnitsPerMeter = 100;  // there
  Vec2 m_WorldSize{200, 100};

  float m_PixelsPerUnit = 1;
  bool m_LayoutChanged = true, m_PaintChanged = true;
  Mesh m_Mesh;
  uint32_t m_MeshVersion = 0, m_AtlasGeneration = 0;
  int m_Painted = 0;
  std::vector<Ref<RectTransform>> m_Resized;
  std::vector<Shared<AfterimageState>> m_Afterimages;
};

}  // namespace engine::ui
