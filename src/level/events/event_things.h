#pragma once
// What timed events show in the world and on the maps. Each thing is there as long as it lives.
#include "engine/ui/graphics.h"
#include "foundation/ui/screen_space_target_indicator.h"
#include "level/level_manager.h"
#include "level/map/minimap.h"
#include "level/world/triggers.h"
#include "net/wire/game_event_records.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Common::GameEvents::Const;

// Where events place things in a level. Heights count from the ground.
class EventPlaces : public engine::Asset {
  CLASS(EventPlaces, engine::Asset)
 public:
  Common::GameEvents::EventPoseContainer Targets;
  Common::GameEvents::EventPositionContainer Packages, Cargo;
  static const EventPlaces& Get();
};

// Something that belongs to a template of the level. It goes with this.
template <class T> class Placed {
 public:
  Placed() = default;
  explicit Placed(T* thing) : m_Thing(thing) {}
  Placed(Placed&& other) noexcept : m_Thing(std::exchange(other.m_Thing, nullptr)) {}
  Placed& operator=(Placed&& other) noexcept {
    std::swap(m_Thing, other.m_Thing);
    return *this;
  }
  ~Placed() { Remove(); }
  void Remove() {
    if (m_Thing) engine::world.Destroy(&m_Thing->Object());
    m_Thing = nullptr;
  }
  T* operator->() const { return m_Thing.get(); }
  explicit operator bool() const { return bool(m_Thing); }

 private:
  engine::Ref<T> m_Thing;
};

// A ring on the ground with a sign above. Fires once, when the player's car drives in.
class EventTrigger : public engine::Component {
  CLASS(EventTrigger, engine::Component)
 public:
  static Placed<EventTrigger> Create(const engine::Vec3& position, const engine::Color& color,
                                     const std::string& title);
  void SetTextDesc(const std::string& text);
  void SetIcon(engine::ui::Picture icon, const engine::Color& color);
  // Without onEnter it is only a sign. Cars that aren't valid may come again.
  void Initialize(std::function<void()> onEnter, std::function<bool()> isValid = {});

 protected:
  void OnCreate() override;

 private:
  void TriggerEnter(engine::Collider& other);
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDesc;
  engine::Ref<engine::ui::Image> m_Icon;
  engine::Ref<Drav::Gameplay::Environment::AreaEffect> m_AreaEffect;
  std::function<void()> m_OnEnter;
  std::function<bool()> m_IsValid;
};

class EventMinimapAgent : public Drav::Gameplay::Minimap::IMinimapAgent {
 public:
  struct Look {
    std::string Name;
    engine::ui::Picture Icon;  // left out: a circle
    engine::Color Color = Const::MINIMAP_ICON_COLOR_DEFAULT;
    bool Upright = false;  // on the radar
    bool CollapseInList = false;
  };
  EventMinimapAgent(const engine::Vec3& position, Look look);
  ~EventMinimapAgent() override;
  EventMinimapAgent(const EventMinimapAgent&) = delete;

  engine::Pose Pose() const override { return {m_Position, {}}; }
  engine::ui::Picture MapIcon() const override { return m_Look.Icon; }
  std::string Name() const override { return m_Look.Name; }
  std::string UniqueIdentifier() const override { return m_Id; }
  engine::Color IconColor() const override { return m_Look.Color; }
  int Priority() const override { return 2; }
  bool CollapseInList() const override { return m_Look.CollapseInList; }
  bool AddRadarRotation() const override { return m_Look.Upright; }

 private:
  const engine::Vec3 m_Position;
  const std::string m_Id;
  Look m_Look;
};

// Shows on the screen where a car is.
class EventPointer : public ScreenSpaceTargetIndicator::ITarget {
 public:
  explicit EventPointer(Drav::VehicleManagment::Vehicle& vehicle);
  ~EventPointer() override;
  EventPointer(const EventPointer&) = delete;
  bool IsVisible() const override { return bool(m_Vehicle); }
  engine::Vec3 Position() const override;

 private:
  engine::Ref<Drav::VehicleManagment::Vehicle> m_Vehicle;
};

// An advert board that bursts when it is driven through. The pieces fly on, and vanish.
class TargetSmashEventObstacle : public engine::Component {
  CLASS(TargetSmashEventObstacle, engine::Component)
 public:
  static constexpr int VariantsCount = 3;
  bool IsDynamic = false;  // broken
  std::function<void()> OnHit;

  static Placed<TargetSmashEventObstacle> Create(const engine::Pose& pose, int variant);
  void ToDynamicView();

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Piece {
    engine::Ref<engine::SceneObject> Object;
    engine::Vec3 Velocity, Spin;  // metres and degrees a second
  };
  float m_LifeTimeSeconds = 5;
  engine::Ref<engine::SceneObject> m_Static, m_Dynamic;
  std::vector<engine::Ref<engine::SceneObject>> m_Variants;  // within the whole board; one is seen
  std::vector<Piece> m_Pieces;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
