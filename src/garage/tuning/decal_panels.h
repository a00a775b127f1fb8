#pragma once
// The editor of decals: a board with all that there are, those on the car, and the tools for the selected one; on the
// car a handle that moves, turns and scales it.
#include "customisation/livery/editor_livery_painter.h"
#include "engine/ui/scroll.h"
#include "garage/tuning/color_picker.h"
#include "garage/tuning/tuning_panels.h"

namespace Kelto::LiveryCreatorSystem {

// The room in front of the car: a click brings the selected decal there, a drag turns the camera.
class DecalStage : public engine::ui::Graphic, public engine::ui::IPointerTarget {
  CLASS(DecalStage, engine::ui::Graphic)
 public:
  bool OnPointer(const engine::ui::PointerEvent& event) override;
};

class DecalManipulatorUI : public engine::ui::Graphic, public engine::ui::IPointerTarget {
  CLASS(DecalManipulatorUI, engine::ui::Graphic)
 public:
  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;
  bool OnPointer(const engine::ui::PointerEvent& event) override;
  void Follow();  // the decal, wherever the camera sees it

 private:
  engine::Ref<engine::SceneObject> m_DragScaleOrRotation;  // the rest of the handle moves the decal
  bool m_Turning = false;
};

class PainterDecalSlotUI : public engine::Component {
  CLASS(PainterDecalSlotUI, engine::Component)
 public:
  void Show(int decalId, const std::string& info, bool selected);

 private:
  engine::Ref<engine::ui::Image> m_ImageDecal;
  engine::Ref<engine::ui::Text> m_TextInfo;
};

class EditorLiveryPainterUI : public Drav::VehicleManagment::Tuning::UI::TuningScreen {
  CLASS(EditorLiveryPainterUI, TuningScreen)
 public:
  enum class Page : uint8_t { Shop, Layers, Tools };

  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void Pick(int entry);  // of the catalogue, as it is listed
  void InstallOrUnlock();
  void SetPage(int page);
  void Duplicate();
  void Delete();
  void FlipX();
  void FlipY();
  EditorLiveryPainter& EditorPainter() const { return *m_EditorPainter; }

  // Currencies take turns in the shares that they have; then what is won, in the gang, and for achievements.
  static std::vector<const LiveryDecalConfig*> SortDecalConfigs(const std::vector<LiveryDecalConfig>& configs,
                                                                const LiveryPainterManager& manager);

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Refresh();
  void ShowAction();
  void OpenSource(const LiveryDecalConfig& config);
  void FollowFingers();

  engine::Ref<EditorLiveryPainter> m_EditorPainter;
  engine::Ref<engine::ui::Tabs> m_Tabs;
  engine::Ref<engine::ui::List> m_PanelDecalShop, m_PanelDecalLayers;
  engine::Ref<engine::SceneObject> m_ToolsPanel, m_Nothing;
  engine::Ref<DecalManipulatorUI> m_ManipulatorUI;
  engine::Ref<ColorPicker> m_ColorPicker;
  engine::Ref<engine::ui::Slider> m_ScaleSlider, m_RotateSlider;
  engine::Ref<engine::ui::Button> m_ButtonAction;
  engine::Ref<engine::ui::Text> m_TextDecalsLimit;
  std::vector<const LiveryDecalConfig*> m_Shown;
  std::vector<engine::Ref<engine::ui::Button>> m_ViewButtons;  // front, rear, left, right, top
};

}  // namespace Kelto::LiveryCreatorSystem
