#pragma once
// The things that timed events show in the world, on the maps and at the edge of the screen. All of them come from
// pools.
#include "engine/ui/graphics.h"
#include "foundation/ui/screen_space_target_indicator.h"
#include "foundation/world/physic_trigger.h"
#include "level/map/marks.h"
#include "level/map/minimap.h"
#include "level/world/area_effects.h"

namespace Drav::Multiplayer::Client::GameEvents {

// A ring on the ground with a sign above it. Fires once between Initialize and ResetTrigger.
class EventTrigger : public engine::Component {
  CLASS(EventTrigger, engine::Component)
 public:
  using Validator = std::function<bool(engine::Collider&)>;
  // Take gets a ring from the object pool, and GiveBack returns it. An empty reference is allowed.
  static EventTrigger& Take(const EventTrigger& protoform, engine::SceneObject& parent, const engine::Vec3& position);
  static void GiveBack(engine::Ref<EventTrigger>& trigger);

  // Without isValid every collider triggers the ring. A collider that isn't valid may try again.
  EventTrigger& Initialize(std::function<void(EventTrigger&)> onEnter = {}, Validator isValid = {});
  void TriggerEnter(engine::Collider& other);
  void ResetTrigger();

  EventTrigger& SetColor(const engine::Color& color);
  EventTrigger& SetColorFloorIcon(const engine::Color& color);
  EventTrigger& SetFloorSprite(engine::ui::Picture sprite);
  EventTrigger& SetTextTitle(const std::string& text);  // a blank text hides its plate
  EventTrigger& SetTextDesc(const std::string& text);
  EventTrigger& SetIgnoreContacts(bool ignoreContacts);
  EventTrigger& SetPosition(const engine::Vec3& position);

 private:
  void OnCreate() override;

  engine::Ref<ColliderEvents> m_ColliderEvents;
  engine::Ref<Drav::Gameplay::Environment::AreaEffect> m_Ring;
  engine::Ref<Drav::Gameplay::Environment::AreaEffectParticleSystem> m_AreaEffect;  // may be missing
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDesc;
  engine::Ref<engine::SceneObject> m_TextTitleContent, m_TextDescContent;
  engine::Ref<engine::ui::Image> m_SpriteFloor;
  std::function<void(EventTrigger&)> m_OnEnter;
  Validator m_IsValid;
  bool m_Initialized = false, m_Used = false;
};

// An icon on the map and the radar. Set it up first, then call Show.
class EventMinimapAgent : public Drav::Gameplay::Minimap::IMinimapAgent {
 public:
  using MapOptions = Drav::Gameplay::Minimap::Options;
  bool IsReleased = false;  // it lies in its pool

  EventMinimapAgent& SetPose(const engine::Pose& pose) { return Set(m_Pose, pose); }
  EventMinimapAgent& SetPosition(const engine::Vec3& position) { return SetPose({position, {}}); }
  EventMinimapAgent& SetMapIcon(engine::ui::Picture icon) { return Set(m_MapIcon, icon); }
  EventMinimapAgent& SetIconColor(const engine::Color& color) { return Set(m_IconColor, color); }
  EventMinimapAgent& SetName(std::string name) { return Set(m_Name, std::move(name)); }
  EventMinimapAgent& SetUniqueIdentifier(std::string id) { return Set(m_UniqueIdentifier, std::move(id)); }
  EventMinimapAgent& SetPriority(int priority) { return Set(m_Priority, priority); }
  EventMinimapAgent& SetOptions(MapOptions options) { return Set(m_Options, options); }
  EventMinimapAgent& SetCanFlip(bool canFlip) { return Set(m_CanFlip, canFlip); }
  EventMinimapAgent& SetCollapseInList(bool collapse) { return Set(m_CollapseInList, collapse); }
  EventMinimapAgent& SetAddRadarRotation(bool add) { return Set(m_AddRadarRotation, add); }
  EventMinimapAgent& SetStickToEdge(bool stick) { return Set(m_StickToEdge, stick); }

  EventMinimapAgent& Show();  // sets a new identifier if there is none
  void Hide();
  void Release();  // hides the icon and resets it

  engine::Pose Pose() const override { return m_Pose; }
  engine::ui::Picture MapIcon() const override { return m_MapIcon; }
  std::string Name() const override { return m_Name; }
  std::string UniqueIdentifier() const override { return m_UniqueIdentifier; }
  engine::Color IconColor() const override { return m_IconColor; }
  int Priority() const override { return m_Priority; }
  MapOptions Options() const override { return m_Options; }
  bool CanFlip() const override { return m_CanFlip; }
  bool CollapseInList() const override { return m_CollapseInList; }
  bool AddRadarRotation() const override { return m_AddRadarRotation; }
  bool StickToEdge() const override { return m_StickToEdge; }

 private:
  template <class T> EventMinimapAgent& Set(T& member, T value) {
    member = std::move(value);
    return *this;
  }
  engine::Pose m_Pose;
  engine::ui::Picture m_MapIcon;
  std::string m_Name, m_UniqueIdentifier;
  engine::Color m_IconColor{1, 1, 1, 1};
  int m_Priority = GameConstants::MINIMAP_PRIORITY_GAME_EVENTS;
  MapOptions m_Options = MapOptions::None;
  bool m_CanFlip = false, m_CollapseInList = false, m_AddRadarRotation = false, m_StickToEdge = false;
  bool m_IsVisible = false;
};

// Marks a place on the screen. If the place is out of view, the mark is at the edge.
class EventPointer : public ScreenSpaceTargetIndicator::ITarget {
 public:
  bool IsReleased = false;  // it lies in its pool

  EventPointer& SetVisible(bool isVisible) {
    m_IsVisible = isVisible;
    return *this;
  }
  EventPointer& SetPosition(const engine::Vec3& position) {
    m_Position = position;
    return *this;
  }
  void Show();
  void Hide();
  void Release();

  bool IsVisible() const override { return m_IsVisible; }
  engine::Vec3 Position() const override { return m_Position; }

 private:
  bool m_IsVisible = true;
  engine::Vec3 m_Position;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
