#pragma once
// The routes that maps show: each with a destination, trimmed to what lies ahead of the player's car, and found anew
// when he leaves it.
#include <span>

#include "app/entry_point.h"
#include "engine/ui/graphics.h"
#include "level/level_manager.h"
#include "level/navigation/navigation.h"

namespace Drav::Gameplay::Minimap {

struct IMinimapControler;

namespace Navigation {

using engine::ui::Polyline;

// The lines of one map view; higher priorities are drawn above.
class NavigationUILineRendererController : public engine::Component {
  CLASS(NavigationUILineRendererController, engine::Component)
 public:
  Polyline* GetLineRenderer(int priority);
  void ReturnLineRenderer(Polyline* line);
  void ReturnAllLineRenderers();
  float GetLineThickness() const { return _lineThickness; }
  void SetLineThickness(float thickness);
  // Draws a line through these points, which are measured from the middle of the view.
  void Draw(Polyline& line, std::vector<engine::Vec2> points) const;

 private:
  struct LineRendererData {
    engine::Ref<Polyline> lineRenderer;
    int priority;
  };
  void ReorderLineRenderersByPriority();
  float _lineThickness = 6;
  engine::Ref<Polyline> _lineRendererProtoform;
  engine::Ref<engine::SceneObject> _parentActiveLines, _parentInactiveLines;
  std::vector<LineRendererData> _activeLineRendererData;
};

class MinimapNavigationControler : public engine::Component, public IInitializable {
  CLASS(MinimapNavigationControler, engine::Component)
 public:
  engine::Color DefaultNavigationLineColor{1, 1, 1, 1};
  float MaxDistanceToPointForRecalculatePath = 5, MaxDistanceMoveForRecalculatePath = 5,
        MaxDistanceToPathCompletion = 5;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void Show(IMinimapControler& minimapControler, NavigationUILineRendererController* lineRendererCreator);
  void Hide();
  void SetDestination(const std::string& uniqueID, const engine::Vec3& position, int priority = 0) {
    SetDestination(uniqueID, position, priority, DefaultNavigationLineColor);
  }
  void SetDestination(const std::string& uniqueID, const engine::Vec3& position, int priority, engine::Color color);
  // Callers repeat this. So the route comes back when the player came close to its end, but drove on.
  void KeepDestination(const std::string& uniqueID, const std::optional<engine::Vec3>& position, int priority,
                       engine::Color color);
  void RecalculatePath(const std::string& uniqueID, bool resetColor);
  void ClearDestination(const std::string& uniqueID);
  void PathComplete(const std::string& uniqueID) { ClearDestination(uniqueID); }
  void ClearAllDestinations();
  const engine::Vec3* Destination(const std::string& uniqueID) const;  // none: it was reached, or never set
  bool HasDestination(const std::string& uniqueID) const { return !RemainingPath(uniqueID).empty(); }
  std::span<const engine::Vec3> RemainingPath(const std::string& uniqueID) const;  // as it is drawn, from the car on
  std::string TopRoute() const;  // the one that is drawn above all others; "" when there is none
  bool CanSetDestination(const engine::Vec3& worldPosition) const;
  void UpdateNavigation(bool force = false);

 private:
  struct PathData {
    engine::Vec3 destination;
    std::vector<engine::Vec3> worldPath;
    int priority = 0;
    engine::Color color;
    engine::Ref<Polyline> lineRenderer;
    std::vector<engine::Vec3> remainingPathPoints;
  };
  void UpdateAllPaths(bool force);
  void DrawAllLines();
  void ReturnLines();
  const engine::SceneObject* Car() const;

  engine::Ref<Gameplay::Navigation::NavigationManager> m_NavigationManager;
  engine::Vec3 m_PreviousRecalculatePosition;
  std::map<std::string, PathData> m_Paths;
  engine::Ref<Drav::LevelManager> m_LevelManager;
  IMinimapControler* m_MinimapControler = nullptr;
  engine::Ref<NavigationUILineRendererController> m_LineRendererCreator;
  engine::Connections m_View;
};

}  // namespace Navigation
}  // namespace Drav::Gameplay::Minimap
