#pragma once
// The full-screen map, and the registry of everything that maps show. Things put themselves on it as agents; the radar
// shows the same ones.
#include <map>

#include "app/entry_point.h"
#include "engine/ui/graphics.h"
#include "level/level_manager.h"
#include "level/map/minimap_panels.h"

namespace Drav::Gameplay::Environment::Regions {
class Region;
class RegionManager;
}  // namespace Drav::Gameplay::Environment::Regions

namespace Drav::Gameplay::Minimap {

namespace Navigation {
class MinimapNavigationControler;
}

struct IMinimapAgent {
  virtual ~IMinimapAgent() = default;
  virtual engine::Pose Pose() const = 0;
  virtual engine::ui::Picture MapIcon() const = 0;
  virtual std::string Name() const = 0;
  virtual std::string UniqueIdentifier() const = 0;
  virtual engine::Color IconColor() const = 0;
  virtual int Priority() const = 0;  // 0 is drawn above all others and listed first
  virtual Minimap::Options Options() const { return Minimap::Options::None; }
  virtual bool CanFlip() const { return false; }
  virtual bool CollapseInList() const { return false; }    // one row for all of the same name
  virtual bool AddRadarRotation() const { return false; }  // stays upright on the radar
  virtual bool StickToEdge() const { return false; }       // seen at the radar's edge when it is far away
  // These are for other players' cars, which change with what their drivers do.
  virtual bool IsCourier() const { return false; }
  virtual bool IsPoliceFlashingLightsEnabled() const { return false; }
  virtual bool IsNetworkedCar() const { return false; }
  virtual void SetCourierView(bool courier) {}  // on the radar: upright, and held at its edge
  virtual void SetCanRotate(bool canRotate) {}
  virtual void SerCanFlip(bool canFlip) {}
};

struct IMinimapControler {
  virtual ~IMinimapControler() = default;
  virtual engine::Vec2 WorldToMapPosition(const engine::Vec3& world) const = 0;
  engine::Event<> OnMapUpdated;
};

float Heading(const engine::Quat& rotation);  // degrees, 0 to 360

// The icons of one map view, above each other by priority.
class AgentIcons {
 public:
  MapAgentGraphics* Find(const IMinimapAgent& agent) const;
  void Add(const IMinimapAgent& agent, const engine::SceneObject& protoform, engine::SceneObject& parent);
  void Remove(const IMinimapAgent& agent);
  void Clear();
  const std::map<const IMinimapAgent*, engine::Ref<MapAgentGraphics>>& All() const { return m_Icons; }

 private:
  std::map<const IMinimapAgent*, engine::Ref<MapAgentGraphics>> m_Icons;
};

class MinimapControler : public SingletoneNulleble<MinimapControler>, public IMinimapControler, public IInitializable {
  CLASS(MinimapControler, engine::Component)
 public:
  static constexpr const char* DESTINATION_UNIQUE_ID = "MINIMAP_TARGET_DEFAULT";
  engine::Rect WorldMapRect{0, 0, 1000, 1000};  // what the picture shows
  float DelayOpeningMinimap = 0.5f;             // seconds
  bool FlipMinimap = false, IsFollowOnPlayer = false;
  engine::Vec3 FlipMinimapAngle{0, 0, 180};
  engine::ui::Picture LocalPlayerIcon, CirclePlayerIcon, CourierPlayerIcon, OtherPlayerIcon;

  bool IsReady = false, IsVisible = false;
  IMinimapAgent* PlayerAgent = nullptr;
  std::vector<IMinimapAgent*> Agents;
  float MapScale = 1;
  engine::Rect CurrentUiRect;
  engine::Event<IMinimapAgent&> OnRegisteredAgent, OnUnregisteredAgent;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void Register(IMinimapAgent& agent, bool isPlayer);
  void Unregister(IMinimapAgent& agent, bool isPlayer);
  engine::Vec2 WorldToMapPosition(const engine::Vec3& world) const override;
  static engine::Vec2 GetRemappedOffset(const engine::Vec3& position, float mapScale, const engine::Rect& worldMapRect,
                                        const engine::Rect& localUiRect);
  void Show();
  void Hide();
  void ShowMinimapHandler();
  const engine::SceneObject* AgentProtoform() const { return m_AgentProtoform.get(); }
  const std::string& MapPicture() const { return m_MapPicture; }

 protected:
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  using RegionManager = Environment::Regions::RegionManager;
  engine::Task<void> InitializeAsync();
  void MakePicture();
  float ReadZoom();
  void Pan();
  void Redraw();
  void PlaceIcon(const IMinimapAgent& agent, MapAgentGraphics& icon);
  void UpdateNetworkedCar(IMinimapAgent& agent, MapAgentGraphics& icon);
  void ShowRegion();
  void RebuildList();
  void ReleaseList();
  void SetScale(float scale);
  void SetOffset(engine::Vec2 offset);
  bool PointerToWorld(const engine::Vec2& screen, engine::Vec3& world) const;
  void CheckDoubleClick();

  float m_RefreshFrameRate = 2;
  float m_ScrollSensitivityPC = 200, m_ScrollSensitivityMobile = 50;
  float m_ScrollSizeMin = 1, m_ScrollSizeMax = 7, m_DefaultScrollSize = 5;
  float m_MoveSensitivityPC = 60, m_MoveSensitivityMobile = 60, m_Smoothness = 0.01f;
  float m_DoubleClickThreshold = 0.3f, m_NavigationLineThickness = 10;
  std::string m_MapPicture = "level/map";

  engine::Ref<engine::SceneObject> m_AgentProtoform, m_ItemProtoform;
  engine::Ref<MinimapPanel> m_Panel;
  engine::Ref<RegionManager> m_RegionManager;
  engine::Ref<Drav::LevelManager> m_LevelManager;
  engine::Ref<Navigation::MinimapNavigationControler> m_Navigation;
  AgentIcons m_Icons;
  std::map<const IMinimapAgent*, engine::Ref<MinimapAgentsListItem>> m_Rows;
  engine::Ref<Environment::Regions::Region> m_CurrentRegion;
  engine::Vec2 m_Offset, m_Border, m_LastPointer, m_PressedAt;
  engine::Vec2 m_Pull, m_Rest;  // metres: what the hand asks for in this frame, and what the map has yet to follow
  engine::Vec3 m_Sight, m_PreviousSight;

  double m_LastPress = -10, m_PinchedAt = -10;
  bool m_IsMobile = false, m_IsDrag = false;
};

}  // namespace Drav::Gameplay::Minimap

namespace Drav {
using Gameplay::Minimap::MinimapControler;
}
