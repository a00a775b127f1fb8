#include "customisation/livery/editor_livery_input_controller.h"

#include "customisation/livery/livery_painter_manager.h"
#include "engine/ui/canvas.h"
#include "foundation/game_settings.h"
#include "foundation/math_e.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(EditorLiveryInputController) {}
DESCRIBE(LiveryInputInstaller) {
  FIELD(_inputController);
  FIELD(_inputPC).Optional();
  FIELD(_inputMobile).Optional();
}
DESCRIBE(EditorLiveryViewButtonUI) {
  FIELD(_view);
  d.Needs<ui::Button>();
}
DESCRIBE(FixedViewEditorLiveryInputController) {
  FIELDS(_canvas, _viewButtons, _defaultView, _smoothChangeView, _minDistance, _maxDistance, _minFOV, _maxFOV,
         _coveredWidth, _ceilingHeight);
}
DESCRIBE(OrbitEditorLiveryInputController) {
  FIELDS(_rotateSmoothTime, _moveSmoothTime, _cameraMoveSensitivity, _cameraRotateSensitivity, _cameraZoomSensitivity,
         _minVerticalAngle, _maxVerticalAngle, _maxHorizontalAngle, _minZoomDistance, _maxZoomDistance);
}

void EditorLiveryInputController::Init() {
  auto* manager = Drav::EntryPoint::Get<LiveryPainterManager>();
  if (!manager) return;
  _painter = manager->EditorPainter();
  _painter->OnSetTarget.Add(this, &EditorLiveryInputController::OnSetTarget);
}

void EditorLiveryInputController::SetupInput(ILiveryEditorInput* input) {
  if (_input) _input->Disable();
  _input = input;
  if (_input && HasTarget()) _input->Enable();
}

void EditorLiveryInputController::OnSetTarget(LiveryTarget* target) {
  _currentTarget = target;
  if (target) {
    _camera = Camera::Main();
    target->RecalculateBounds();  // the car may stand lower than the last time
  }
  if (_input) {
    if (target)
      _input->Enable();
    else
      _input->Disable();
  }
}

void EditorLiveryInputController::OnUpdate() {
  if (HasTarget()) Tick(loop.Time.Delta);
}

void EditorLiveryInputController::Tick(float deltaTime) {
  if (_input) _input->Tick(deltaTime);
}

float EditorLiveryInputController::TargetYaw() const { return EulerAngles(_currentTarget->Object().Rotation()).y; }

void LiveryInputInstaller::OnCreate() {
  const bool mobile = Kiv::GameSettings::IsMobilePlatform();
  SceneObject* chosen = (mobile ? _inputMobile : _inputPC).get();
  _inputController->SetupInput(chosen ? chosen->Get<ILiveryEditorInput>() : nullptr);
  if (SceneObject* other = (mobile ? _inputPC : _inputMobile).get()) world.Destroy(other);
}

void EditorLiveryViewButtonUI::Init(FixedViewEditorLiveryInputController& controller) {
  Get<ui::Button>()->OnClick.Add(&controller, [&controller, view = _view] { controller.SetView(view); });
}

void EditorLiveryViewButtonUI::IsSelected(bool selected) {
  _isSelected = selected;
  Get<ui::Button>()->SetSelected(selected);
}

void FixedViewEditorLiveryInputController::Init() {
  EditorLiveryInputController::Init();
  for (auto& button : _viewButtons) button->Init(*this);
  _canvas->SetActive(false);
}

void FixedViewEditorLiveryInputController::OnSetTarget(LiveryTarget* target) {
  if (std::exchange(_isTargetInited, false) && _camera) {
    _camera->FieldOfView = _savedFOV;
    _camera->Near = _savedNear;
  }
  EditorLiveryInputController::OnSetTarget(target);
  _canvas->SetActive(target);
  if (!target) return;
  if (_camera) InitTargetSettings();
  SetView(_defaultView);
}

// The camera glides to the car from where it is.
void FixedViewEditorLiveryInputController::InitTargetSettings() {
  _savedFOV = _camera->FieldOfView;
  _savedNear = _camera->Near;
  _targetCenter = _currentTarget->WorldBounds().Center();
  const Vec3 way = _targetCenter - _camera->Object().Position(), angles = EulerAngles(Quat::Look(way));
  _current = {angles.x, angles.y, Length(way), _savedFOV};
  _velocity = {};
  _isTargetInited = true;
}

void FixedViewEditorLiveryInputController::SetView(EditorLiveryView view) {
  if (_isTargetInited && HasTarget()) CalculateViewSettings(view);
  for (auto& button : _viewButtons) button->IsSelected(button->View() == view);
}

float FixedViewEditorLiveryInputController::CalculateRequiredDistance(float objectSize, float fov) {
  return objectSize / 2 / std::tan(fov * DegToRad / 2);
}
float FixedViewEditorLiveryInputController::CalculateRequiredFOV(float objectSize, float distance) {
  return 2 * std::atan(objectSize / 2 / distance) * RadToDeg;
}

// The free width between the editor's boards, as a share of the screen's height. On a narrow screen the car is shown
// smaller by this share.
float FixedViewEditorLiveryInputController::FreeShare() const {
  const auto* screen = Object().GetInParents<ui::Canvas>();
  if (!screen || screen->Size().y <= 0) return 1;
  const float free = screen->Size().x - 2 * (screen->SafeEdges().Left + _coveredWidth);
  return std::clamp(free / screen->Size().y, 0.5f, 1.f);
}

void FixedViewEditorLiveryInputController::CalculateViewSettings(EditorLiveryView view) {
  const Vec3 size = _currentTarget->LocalBounds().Size();
  struct Side {
    float Pitch, Yaw, Across, Deep;
  };
  const Side sides[] = {{0, 180, std::max(size.x, size.y), size.z},
                        {0, 0, std::max(size.x, size.y), size.z},
                        {0, 90, std::max(size.y, size.z), size.x},
                        {0, -90, std::max(size.y, size.z), size.x},
                        {90, -90, std::max(size.x, size.z), size.y}};
  const Side side =
      size_t(view) < std::size(sides) ? sides[size_t(view)] : Side{0, 0, std::max({size.x, size.y, size.z}), 0};
  // If the car doesn't fit from the greatest distance, the camera takes a wider lens.
  const float across = side.Across / FreeShare();
  const float distance = std::clamp(CalculateRequiredDistance(across, _minFOV), _minDistance, _maxDistance);
  const float fov = std::clamp(CalculateRequiredFOV(across, distance), _minFOV, _maxFOV);
  _target = {side.Pitch, side.Yaw + TargetYaw(), distance + side.Deep / 2, fov};
}

void FixedViewEditorLiveryInputController::Tick(float deltaTime) {
  EditorLiveryInputController::Tick(deltaTime);
  if (!_isTargetInited || !_camera) return;
  if (_input && _input->DecalRotateDelta() != 0) _painter->ModifySelectedDecalRotation(_input->DecalRotateDelta());
  if (_input && _input->DecalScaleDelta() != 0) _painter->ModifySelectedDecalScale(_input->DecalScaleDelta());

  auto glide = [&](float Framing::* value, auto damp) {
    Utils::MathHelper::CheckAndFixIsFinite(_velocity.*value);
    _current.*value = damp(_current.*value, _target.*value, _velocity.*value, _smoothChangeView, deltaTime, INFINITY);
  };
  for (auto angle : {&Framing::Pitch, &Framing::Yaw}) glide(angle, SmoothDampAngle);
  for (auto value : {&Framing::Distance, &Framing::FOV}) glide(value, [](auto&&... all) { return SmoothDamp(all...); });
  const Quat looks = Quat::Euler(_current.Pitch, _current.Yaw, 0);
  _camera->Object().SetPose(_targetCenter + looks * Vec3{0, 0, -_current.Distance}, looks);
  _camera->FieldOfView = _current.FOV;
  _camera->Near = std::max(_savedNear, _camera->Object().Position().y - _ceilingHeight);
}

void OrbitEditorLiveryInputController::OnSetTarget(LiveryTarget* target) {
  EditorLiveryInputController::OnSetTarget(target);
  _isTargetInited = false;
  if (target && _camera) InitTargetSettings();
}

void OrbitEditorLiveryInputController::InitTargetSettings() {
  _localBounds = _currentTarget->LocalBounds();
  _targetPoint = _currentTarget->WorldBounds().Center();
  const Vec3 size = _localBounds.Size(), angles = EulerAngles(_camera->Object().Rotation());
  _targetRotation = _currentRotation = {DeltaAngle(0, angles.x), DeltaAngle(TargetYaw(), angles.y)};
  _currentZoomDistance = std::clamp(2 * std::max({size.x, size.y, size.z}), _minZoomDistance, _maxZoomDistance);
  ClampCameraRotation();
  _isTargetInited = true;
}

void OrbitEditorLiveryInputController::ClampCameraRotation() {
  auto& [pitch, yaw] = _targetRotation;
  pitch = std::clamp(pitch, _minVerticalAngle, _maxVerticalAngle);
  yaw = _maxHorizontalAngle < 360 ? std::clamp(yaw, -_maxHorizontalAngle / 2, _maxHorizontalAngle / 2)
                                  : std::fmod(yaw, 360.f);
}

void OrbitEditorLiveryInputController::FollowInput() {
  const SceneObject& camera = _camera->Object();
  const Vec2 move = _input->CameraMoveDelta() * _cameraMoveSensitivity;
  const Vec3 wanted = _currentTarget->WorldToLocalPoint(_targetPoint + camera.Right() * move.x + camera.Up() * move.y);
  if (move != Vec2{}) _targetPoint = _currentTarget->LocalToWorldPoint(_localBounds.Closest(wanted));

  const Vec2 turn = _input->CameraRotateDelta() * _cameraRotateSensitivity;
  _targetRotation += {-turn.y, turn.x};
  ClampCameraRotation();

  _currentZoomDistance = std::clamp(_currentZoomDistance - _input->CameraZoomDelta() * _cameraZoomSensitivity,
                                    _minZoomDistance, _maxZoomDistance);
  if (_input->DecalNeedRaycast())
    _painter->SetSelectedDecalPositionAtScreenPosition(_input->DecalScreenRaycastPosition());
}

void OrbitEditorLiveryInputController::Tick(float deltaTime) {
  EditorLiveryInputController::Tick(deltaTime);
  if (!_isTargetInited || !_camera) return;
  if (_input) FollowInput();

  for (float Vec2::* angle : {&Vec2::x, &Vec2::y}) {
    Utils::MathHelper::CheckAndFixIsFinite(_rotateSmoothDampVelocity.*angle);
    _currentRotation.*angle = SmoothDampAngle(_currentRotation.*angle, _targetRotation.*angle,
                                              _rotateSmoothDampVelocity.*angle, _rotateSmoothTime, deltaTime);
  }
  if (!std::isfinite(LengthSquared(_moveSmoothDampVelocity))) _moveSmoothDampVelocity = {};
  const Quat looks = Quat::Euler(_currentRotation.x, _currentRotation.y + TargetYaw(), 0);
  const Vec3 place = SmoothDamp(_camera->Object().Position(), _targetPoint + looks * Vec3{0, 0, -_currentZoomDistance},
                                _moveSmoothDampVelocity, _moveSmoothTime, deltaTime);
  _camera->Object().SetPose(place, Quat::Look(_targetPoint - place));
}

}  // namespace Kelto::LiveryCreatorSystem
