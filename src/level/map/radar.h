#pragma once
// The small map beside the player: centred on his car and turned with the camera.
#include "level/map/minimap.h"

namespace Drav::Gameplay::Minimap {

class RadarPanel : public Drav::UI::BasePanel {
  CLASS(RadarPanel, Drav::UI::BasePanel)
 public:
  engine::Ref<engine::ui::RectTransform> RootTransform;     // turns
  engine::Ref<engine::ui::RectTransform> MininapTransform;  // the picture in it
  engine::Ref<engine::ui::RectTransform> MinimapAgentsTransform;
  engine::Ref<engine::ui::RectTransform> Sea;            // behind the picture, seen where the picture ends
  engine::Ref<engine::ui::RectTransform> FlurTransform;  // a strip at the foot that icons keep above
  engine::Ref<Navigation::NavigationUILineRendererController> NavigationLineRendererCreator;
};

class RadarManager : public engine::Component, public IMinimapControler, public IInitializable {
  CLASS(RadarManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  engine::Vec2 WorldToMapPosition(const engine::Vec3& world) const override;
  void Show();
  void Hide();

 protected:
  void OnUpdate() override;

 private:
  engine::Task<void> ShowAsync(engine::CancelToken token);
  void Redraw();
  void PlaceIcon(const IMinimapAgent& agent, MapAgentGraphics& icon);
  engine::Vec2 HoldInside(const engine::Vec2& position, const MapAgentGraphics& icon) const;
  bool IsInside(const engine::Vec2& position) const;
  void UpdateNetworkedCar(IMinimapAgent& agent, MapAgentGraphics& icon);

  int m_RefreshRate = 5;  // frames
  float m_Zoom = 5, m_NavigationLineThickness = 6;
  engine::Vec4 m_EdgePadding;  // left, right, top, bottom
  bool m_Round = false;        // icons are held on a circle instead of a rectangle

  engine::Ref<RadarPanel> m_Panel;
  engine::Ref<MinimapControler> m_Map;
  engine::Ref<Drav::LevelManager> m_LevelManager;
  engine::Ref<Navigation::MinimapNavigationControler> m_Navigation;
  AgentIcons m_Icons;
  engine::Vec2 m_Offset;
  std::optional<engine::Vec3> m_Coast;  // the sea lies south of it
  float m_Turn = 0;                     // degrees, counter-clockwise
  bool m_IsVisible = false, m_IsReady = false;
  engine::CancelSource m_Showing;
  engine::Connections m_FromMap;
};

}  // namespace Drav::Gameplay::Minimap
