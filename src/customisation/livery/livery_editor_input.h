#pragma once
// The player's input to the livery editor in this frame, whatever device he uses.
#include "engine/input/input.h"
#include "engine/scene/scene.h"

namespace Kelto::LiveryCreatorSystem {

struct ILiveryEditorInput {
  virtual ~ILiveryEditorInput() = default;
  virtual engine::Vec2 CameraMoveDelta() const = 0;
  virtual engine::Vec2 CameraRotateDelta() const = 0;  // yaw, pitch
  virtual float CameraZoomDelta() const = 0;           // positive: closer
  virtual float DecalRotateDelta() const = 0;          // degrees
  virtual engine::Vec2 DecalMoveDelta() const = 0;
  virtual float DecalScaleDelta() const = 0;
  virtual bool DecalNeedRaycast() const = 0;  // the player points at the car, to put the selected decal there
  virtual engine::Vec2 DecalScreenRaycastPosition() const = 0;

  virtual void Tick(float deltaTime) = 0;
  virtual void Enable() = 0;
  virtual void Disable() = 0;  // all values are zero from then on
};

class LiveryEditorInputBase : public engine::Component, public ILiveryEditorInput {
  CLASS(LiveryEditorInputBase, engine::Component)
 public:
  engine::Vec2 CameraMoveDelta() const override { return _asked.CameraMove; }
  engine::Vec2 CameraRotateDelta() const override { return _asked.CameraRotate; }
  float CameraZoomDelta() const override { return _asked.CameraZoom; }
  float DecalRotateDelta() const override { return _asked.DecalRotate; }
  engine::Vec2 DecalMoveDelta() const override { return _asked.DecalMove; }
  float DecalScaleDelta() const override { return _asked.DecalScale; }
  bool DecalNeedRaycast() const override { return _asked.Raycast.has_value(); }
  engine::Vec2 DecalScreenRaycastPosition() const override { return _asked.Raycast.value_or(engine::Vec2{}); }

  void Enable() override;
  void Disable() override;
  bool IsUIInteractionBlocked() const { return _isInteractingWithUI || PointerIsOverUI(); }

 protected:
  static constexpr float TARGET_WIDTH = 1920, TARGET_HEIGHT = 1080;  // the screen that sensitivities are meant for
  virtual bool PointerIsOverUI() const = 0;
  void ResetInput() { _asked = {}; }

  struct Asked {
    engine::Vec2 CameraMove, CameraRotate, DecalMove;
    float CameraZoom = 0, DecalRotate = 0, DecalScale = 0;
    std::optional<engine::Vec2> Raycast;
  } _asked;
  float _cameraMoveSensitivity = 1, _cameraRotateSensitivity = 1, _cameraZoomSensitivity = 1;
  float _resolutionMultiplier = 1;
  bool _isEnabled = false;
  bool _isInteractingWithUI = false;  // a press that began on the interface is still held
};

// Two fingers turn and scale the selected decal, also over buttons.
class LiveryEditorInputMobile : public LiveryEditorInputBase {
  CLASS(LiveryEditorInputMobile, LiveryEditorInputBase)
 public:
  void Tick(float deltaTime) override;

 private:
  bool PointerIsOverUI() const override;

  float _decalScaleSensitivity = 0.01f;  // for each pixel of a pinch
  float _decalRotationSensitivity = 5;   // degrees, for each degree that the fingers turn
  float _lastTwoTouchDistance = 0, _lastTwoTouchAngle = 0;
  bool _hasTwoTouchInitialized = false;
};

// Q and E turn the selected decal, Z and X scale it. Outside the interface the left button points, the right one
// orbits, the middle one pans and the wheel zooms.
class LiveryEditorInputPC : public LiveryEditorInputBase {
  CLASS(LiveryEditorInputPC, LiveryEditorInputBase)
 public:
  void Tick(float deltaTime) override;

 private:
  bool PointerIsOverUI() const override;

  float _decalMoveSensitivity = 1, _decalRotateSensitivity = 90, _decalScaleSensitivity = 3;  // each second
};

}  // namespace Kelto::LiveryCreatorSystem
