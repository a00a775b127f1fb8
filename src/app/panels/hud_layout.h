/*
 * Keeps a list of saved places by id and lets on-screen elements look theirs up. The manager holds
 * the records and the registered blockers, and both kinds of element reach it through a shared
 * base class. Elements with the same id read the same record, which is how an editor and its
 * applier meet in one place. The manager's event carries no data, so a listener has to look its
 * own record up again when it fires.
 */
#pragma once
// Lets players of touch devices move the driving controls. Editors are copies that can be dragged; appliers are the
// real controls, which follow. Places are kept with the player's save, apart for phones and other machines.
#include "app/entry_point.h"
#include "engine/ui/events.h"
#include "engine/ui/rect_transform.h"
#include "foundation/attributes.h"
#include "foundation/ui/base_panel.h"

namespace Kelto::Json {

// Zero is stored as an empty list, and a list of a length other than two reads as zero. So (0, 0)
// survives a round trip, while a loaded list of 1, 2, 3 gives (0, 0) and not (1, 2).
struct Vector2Wrapper {
  CLASS(Vector2Wrapper, void)
  std::vector<float> v;  // x and y; none for zero
  Vector2Wrapper() = default;
  Vector2Wrapper(float x, float y) { SetVector2({x, y}); }
  explicit Vector2Wrapper(engine::Vec2 vector) { SetVector2(vector); }
  Vector2Wrapper(engine::Vec2 vector, int digits);  // halves go to the even neighbour
  void SetVector2(engine::Vec2 vector) {
    v = vector == engine::Vec2{} ? std::vector<float>() : std::vector{vector.x, vector.y};
  }
  engine::Vec2 ToVector2() const { return v.size() == 2 ? engine::Vec2{v[0], v[1]} : engine::Vec2{}; }
};

}  // namespace Kelto::Json

namespace Kelto::UIPositioningSystem {

struct UIPositioningData {
  CLASS(UIPositioningData, void)
  std::string uniqueID;  // with the platform in front
  // Anchors are kept along with the position, because an anchored position has meaning only
  // relative to them.
  Json::Vector2Wrapper anchoredPosition, minAnchors, maxAnchors;
  // Looks at the id alone, since a position of zero is a valid one. A record made by default
  // therefore counts as null.
  bool IsNull() const { return uniqueID.empty(); }
};

class UIPositioningElementBlocker;

// Callers speak of "gas", while the record is kept as "MOBILE_gas" or "PC_gas". One save can thus
// hold a place for each platform without the two overwriting each other.
class UIPositioningDataManager : public engine::Component, public Drav::IInitializable {
  CLASS(UIPositioningDataManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "UI_POSITIONING_DATAS";
  static constexpr const char* PLATFORM_MOBILE_PREFIX = "MOBILE_";
  static constexpr const char* PLATFORM_PC_PREFIX = "PC_";

  engine::Event<> OnForceUpdatePositioning;
  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }

  // They take ids without the platform.
  std::string ModifyID(const std::string& id) const;
  // The record comes back through data, so look at the result before using it.
  bool TryGetPositioningData(const std::string& id, UIPositioningData& data) const;
  void SetPositioningData(UIPositioningData data);
  void RemovePositioningData(const std::string& id);
  void RemoveAllPositioningDatas(bool onlyPlatform);
  void InvokeForceUpdatePositioning() { OnForceUpdatePositioning(); }
  void LoadData();
  // Separate from the calls that remove records, so a caller who clears the layout also calls this
  // to have the empty list written.
  void SaveData() const;

  void RegisterBlocker(UIPositioningElementBlocker& blocker);
  void UnregisterBlocker(UIPositioningElementBlocker& blocker);
  const std::vector<engine::Ref<UIPositioningElementBlocker>>& GetBlockers() const { return _registeredBlockers; }

 private:
  std::vector<UIPositioningData> _datas;
  std::vector<engine::Ref<UIPositioningElementBlocker>> _registeredBlockers;
  bool _isMobile = false, _isInitialized = false;
};

// The connections made while enabled are private here. A subclass that overrides OnDisable has to
// call this class's version, or they stay connected after the element is disabled.
class UIPositioningElementBase : public engine::Component {
  CLASS(UIPositioningElementBase, engine::Component)
 public:
  void SetSavedPositioning();
  void SetDefaultPositioning();
  bool GetSavedPositioningData() const;  // whether there is any
  void SaveCurrentPositioningData();
  void RemovePositioningData();

 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }
  virtual void EndInit() {}
  // A subclass may answer the event in its own way; without an override the saved place is simply
  // applied again.
  virtual void OnForceUpdatePositioning() { SetSavedPositioning(); }
  // Dereferences without a check, so the object must carry a RectTransform.
  engine::ui::RectTransform& Rect() const { return *Get<engine::ui::RectTransform>(); }

  bool _inited = false;
  engine::Ref<UIPositioningDataManager> _manager;

 private:
  engine::Task<void> Initialize();
  std::string _uniqueID;
  // Empty until the anchors have been recorded, which keeps "not recorded yet" apart from anchors
  // that happen to be zero.
  std::optional<engine::ui::Anchors> _designed;  // where content puts it
  engine::Connections _whileEnabled;
};

// Adds nothing to the base, so it follows the saved place on start and on the event, and takes no
// pointer input.
class UIPositioningElementApplier : public UIPositioningElementBase {
  CLASS(UIPositioningElementApplier, UIPositioningElementBase)
};

// Pinned until it is pressed, or held for a while; then it follows the pointer.
class UIPositioningElementEditor : public UIPositioningElementBase, public engine::ui::IPointerTarget {
  CLASS(UIPositioningElementEditor, UIPositioningElementBase)
 public:
  void Unpin();
  void Pin();
  void SetProgressUnpin(float progress) { _progressUnpin = progress; }
  bool OnPointer(const engine::ui::PointerEvent& event) override;

 protected:
  void OnDisable() override;
  void EndInit() override;
  void OnForceUpdatePositioning() override;

 private:
  void OnBeginDrag(engine::Vec2 pointer);
  void OnEndDrag(engine::Vec2 pointer);
  // Takes a token so that a hold can be given up before its time has passed.
  engine::Task<void> HoldToUnpin(engine::CancelToken token);
  void SetIsUnpinning(bool unpinning);
  // The two flags are independent: a position can be shown without being limited, and limited
  // without being written to the save.
  void ApplyPosition(engine::Vec2 position, bool considerRestrictions, bool needSave);
  void ApplyRestrictions();
  bool IsAllowed(const engine::Rect& canvas) const;
  void RecalculateAnchors();
  engine::Rect CanvasRect() const;  // in pixels of the screen

  bool _setSavedPositionAfterEvent = true, _instantUnpin = true;
  // The bounds are 0.05 and 1, with 0.3 as the start value; content may give another.
  Drav::RangeValidationAttribute<float, 0.05, 1> _timeUnpin = 0.3f;
  Drav::RangeValidationAttribute<float, 0> _scaleUnpin = 2;
  engine::Vec2 _defaultScale{1, 1}, _lastDragPosition;
  engine::CancelSource _ctsUnpin;
  bool _isUnpinning = false, _dragging = false;
  float _progressUnpin = 0;
};

// A rectangle that controls must not cover.
class UIPositioningElementBlocker : public engine::Component {
  CLASS(UIPositioningElementBlocker, engine::Component)
 public:
  engine::ui::RectTransform& ThisRectTransform() const { return *Get<engine::ui::RectTransform>(); }
  void RegisterBlocker();
  void UnregisterBlocker();

 protected:
  void OnStart() override;
  // Tied to being enabled, so a hidden rectangle takes up no room in the manager's list.
  void OnEnable() override { RegisterBlocker(); }
  void OnDisable() override { UnregisterBlocker(); }

 private:
  engine::Task<void> Initialize();
  engine::Ref<UIPositioningDataManager> _manager;
};

class UIPositioningMobileSettingsPanel : public Drav::UI::BasePanel {
  CLASS(UIPositioningMobileSettingsPanel, BasePanel)
 public:
  // Reads the inner object's own active flag instead of keeping a second one, so the two can't
  // disagree. It needs _panel to be set.
  bool IsOpen() const override { return _panel->ActiveSelf(); }
  BasePanel& Open() override;
  void Close() override;
  void ResetLayout();

 private:
  engine::Ref<engine::SceneObject> _panel;
  engine::Ref<engine::SceneObject> _buttons, _steeringWheel, _accelerometer;  // the one in use is shown
};

}  // namespace Kelto::UIPositioningSystem
