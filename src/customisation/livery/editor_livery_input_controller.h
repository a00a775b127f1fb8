#pragma once
// While the livery editor has a car, one of these points the camera at it and hands the player's input to the editor.
// The camera's angles are relative to the car, which may face any way.
#include "customisation/livery/editor_livery_painter.h"
#include "customisation/livery/livery_editor_input.h"
#include "engine/ui/widgets.h"

namespace Kelto::LiveryCreatorSystem {

class EditorLiveryInputController : public engine::Component {
  CLASS(EditorLiveryInputController, engine::Component)
 public:
  void SetupInput(ILiveryEditorInput* input);
  bool HasTarget() const { return bool(_currentTarget); }

 protected:
  void OnCreate() override { Init(); }
  void OnUpdate() override;
  virtual void Init();
  virtual void OnSetTarget(LiveryTarget* target);
  virtual void Tick(float deltaTime);
  float TargetYaw() const;

  engine::Ref<EditorLiveryPainter> _painter;
  engine::Ref<ILiveryEditorInput> _input;
  engine::Ref<LiveryTarget> _currentTarget;
  engine::Ref<engine::Camera> _camera;
};

class LiveryInputInstaller : public engine::Component {  // gives a controller the input of this platform
  CLASS(LiveryInputInstaller, engine::Component)
 private:
  void OnCreate() override;

  engine::Ref<EditorLiveryInputController> _inputController;
  engine::Ref<engine::SceneObject> _inputPC, _inputMobile;
};

enum class EditorLiveryView : int32_t { Front, Back, Left, Right, Top };
ENUM(EditorLiveryView, Front, Back, Left, Right, Top)

class FixedViewEditorLiveryInputController;

class EditorLiveryViewButtonUI : public engine::Component {  // on a button
  CLASS(EditorLiveryViewButtonUI, engine::Component)
 public:
  void Init(FixedViewEditorLiveryInputController& controller);
  EditorLiveryView View() const { return _view; }
  bool IsSelected() const { return _isSelected; }
  void IsSelected(bool selected);

 private:
  EditorLiveryView _view = EditorLiveryView::Front;
  bool _isSelected = false;
};

// Five views that buttons choose; the input turns and scales the selected decal.
class FixedViewEditorLiveryInputController : public EditorLiveryInputController {
  CLASS(FixedViewEditorLiveryInputController, EditorLiveryInputController)
 public:
  void SetView(EditorLiveryView view);
  static float CalculateRequiredDistance(float objectSize, float fov);
  static float CalculateRequiredFOV(float objectSize, float distance);

 private:
  struct Framing {
    float Pitch = 0, Yaw = 0, Distance = 0, FOV = 0;
  };

  void Init() override;
  void OnSetTarget(LiveryTarget* target) override;
  void Tick(float deltaTime) override;
  void InitTargetSettings();
  float FreeShare() const;
  void CalculateViewSettings(EditorLiveryView view);

  engine::Ref<engine::SceneObject> _canvas;  // holds the buttons
  std::vector<engine::Ref<EditorLiveryViewButtonUI>> _viewButtons;
  EditorLiveryView _defaultView = EditorLiveryView::Front;
  float _smoothChangeView = 0.2f;            // seconds
  float _minDistance = 1, _maxDistance = 3;  // from the side that is looked at
  float _minFOV = 60, _maxFOV = 150;
  float _coveredWidth = 0;  // by the editor's boards, from each safe edge of the screen; in units of the interface
  float _ceilingHeight = INFINITY;  // seen from above, whatever is higher is left out of the picture

  Framing _target, _current, _velocity;
  engine::Vec3 _targetCenter;
  float _savedFOV = 0, _savedNear = 0;
  bool _isTargetInited = false;
};

// A free orbit around a point inside the car; the selected decal goes where the player points.
// Ready, but no scene has it yet.
class OrbitEditorLiveryInputController : public EditorLiveryInputController {
  CLASS(OrbitEditorLiveryInputController, EditorLiveryInputController)
 private:
  void OnSetTarget(LiveryTarget* target) override;
  void Tick(float deltaTime) override;
  void InitTargetSettings();
  void FollowInput();
  void ClampCameraRotation();

  float _rotateSmoothTime = 0.1f, _moveSmoothTime = 0.1f;
  float _cameraMoveSensitivity = 1, _cameraRotateSensitivity = 1, _cameraZoomSensitivity = 1;
  float _minVerticalAngle = -5, _maxVerticalAngle = 85;
  float _maxHorizontalAngle = 360;  // from one end to the other; 360: all round
  float _minZoomDistance = 1, _maxZoomDistance = 3;

  engine::Vec3 _targetPoint, _moveSmoothDampVelocity;
  engine::Vec2 _targetRotation, _currentRotation, _rotateSmoothDampVelocity;  // pitch, yaw
  float _currentZoomDistance = 0;
  engine::Bounds _localBounds;
  bool _isTargetInited = false;
};

}  // namespace Kelto::LiveryCreatorSystem
