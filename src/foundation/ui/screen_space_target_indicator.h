/*
 * Splits the work in three: a target says where it is and whether it is visible, an icon draws one
 * of two looks, and the manager joins them. The manager reads targets through ITarget, so a class
 * that is no component can have an icon as well. Sizes and margins are percentages, turned into
 * pixels at each placing, so they follow a change of the screen's size.
 */
#pragma once
// Icons on the screen for places in the world. What lies outside the view is pinned to its edge, with an arrow.
#include <map>
#include <unordered_map>

#include "engine/render/camera.h"
#include "engine/ui/graphics.h"
#include "foundation/attributes.h"
#include "foundation/singletons.h"

namespace ScreenSpaceTargetIndicator {

// The manager keeps a plain pointer and asks it in every late update, so an object that is no
// component must stay alive while it is listed.
class ITarget {
 public:
  virtual ~ITarget() = default;
  virtual bool IsVisible() const = 0;
  virtual engine::Vec3 Position() const = 0;
};

class Target : public engine::Component, public ITarget {
  CLASS(Target, engine::Component)
 public:
  bool IsHide = false;  // Show does nothing before the first Hide
  bool IsVisible() const override { return !IsHide; }
  // The offset is added along the world's axes and doesn't turn with the object.
  engine::Vec3 Position() const override { return Object().Position() + m_Offset; }
  void Show();
  void Hide();

 private:
  engine::Vec3 m_Offset;
};

enum class PointerState : uint8_t { InCameraView = 0, OutOfCameraView = 1 };

class UiPointerIcon : public engine::Component {
  CLASS(UiPointerIcon, engine::Component)
 public:
  // The wanted state, which changes before the scaling is done. It keeps Show and Hide, called in
  // every late update, from restarting the routine each time.
  bool IsShow = true;
  engine::ui::RectTransform& Rect() const { return *m_Rect; }
  engine::ui::RectTransform& Content() const { return *m_Content; }
  engine::ui::RectTransform& Arrow() const { return *m_ImageOutOfCamViewArrow->Get<engine::ui::RectTransform>(); }
  PointerState State() const { return m_State; }

  void Init(engine::ui::Picture inCamViewTarget, engine::ui::Picture outOfCamViewArrow,
            engine::ui::Picture outOfCamViewTarget);
  void Show();
  void Hide();
  void UpdateState(PointerState state);

 private:
  engine::Routine Scale(bool show);
  engine::Ref<engine::ui::RectTransform> m_Rect, m_Content;
  engine::Ref<engine::SceneObject> m_InCamViewParent, m_OutOfCamViewParent;
  engine::Ref<engine::ui::Image> m_ImageInCamViewTarget, m_ImageOutOfCamViewArrow, m_ImageOutOfCamViewTarget;
  PointerState m_State = PointerState::InCameraView;
  engine::RoutineHandle m_ScaleSteprun;
};

// Stands on a full-screen layer whose units are pixels.
class PointerManager : public Drav::SingletoneNulleble<PointerManager> {
  CLASS(PointerManager, engine::Component)
 public:
  void AddToList(ITarget* target);
  void RemoveFromList(ITarget* target);
  bool IsBehind(const engine::Vec3& point) const;
  UiPointerIcon* IconOf(ITarget* target) const;

 protected:
  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  struct Entry {
    ITarget* Target;
    engine::Ref<engine::Component> Alive;  // a component that dies leaves the list
    // Kept beside Alive, because an empty Alive alone could mean a dead component or a target that
    // never was one.
    bool IsComponent;
    engine::Ref<UiPointerIcon> Icon;
  };
  void Place(const Entry& entry, engine::Vec2 screen);
  void Remove(Entry& entry);
  void ShowDebug(const engine::Rect& view);

  engine::ui::Picture m_TargetInCamView, m_TargetOutOfCamView, m_ArrowOutOfCamView;
  engine::Ref<engine::SceneObject> m_PointerProtoform;
  Drav::RangeValidationAttribute<int, 1, 100> m_StartingPoolSize = 10;
  Drav::RangeValidationAttribute<float, 1, 100> m_MinSizePointerInPercent = 25,
                                                m_MaxSizePointerInPercent = 50;  // of the screen's height
  Drav::RangeValidationAttribute<float, -360, 360> m_AddAngle = 180;
  Drav::RangeValidationAttribute<float, 0, 100> m_OffsetViewRightLeftInPercent = 30, m_OffsetViewUpDownInPercent = 15;
  bool m_IsShowDebug = false;
  engine::Ref<engine::ui::RectTransform> m_DebugRectTransform;
  engine::Ref<engine::Camera> m_Camera;
  // Holds a target at most once, as AddToList looks for it first.
  std::vector<Entry> m_Dictionary;
};

}  // namespace ScreenSpaceTargetIndicator
