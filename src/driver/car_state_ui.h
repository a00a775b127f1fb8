#pragma once
// The dashboard: speed, gear, revs, turbo, lamps of the assists, and a small car whose parts show their health.
#include "driver/initialize_player.h"
#include "engine/ui/widgets.h"

namespace Kiv {

class DamageableObject;

enum class RpmState : int32_t { Low = 0, Medium = 1, High = 2 };
ENUM(RpmState, Low, Medium, High)

RpmState RpmStateOf(float rpm, float cutOffRpm);

class CarStateUI : public InitializePlayer {
  CLASS(CarStateUI, InitializePlayer)
 public:
  static constexpr const char *NeutralGear = "N", *RearGear = "R";

  float UpdateSpeedTime = 0;  // between two numbers of the speed
  engine::Ref<engine::ui::Text> CurrentSpeedText, CurrentGearText, MeasurementUnits;
  engine::Ref<engine::ui::Graphic> GearCircleImage, ArrowImage;
  engine::Ref<engine::ui::RectTransform> ArrowRotateTransform, TurboArrowTransform;
  float ZeroRpmArrowAngle = 0, MaxRpmArrowAnle = 0;
  engine::Ref<engine::ui::Image> FillTachometrImage;
  float ZeroRpmFill = 0, MaxRpmFill = 0;
  engine::ui::Tint LowRpmColor, MediumRpmColor, HighRpmColor;
  float ChangeColorSpeed = 10;
  engine::Ref<engine::SceneObject> TurboStateGO, BoostStateGO;
  float ZeroTurboAngle = 0, MaxTurboAngle = -90;
  engine::Ref<engine::ui::Graphic> ABSIcon, TCSIcon, HandbrakeIcon, EngineImage, WheelImageRef;
  engine::ui::Tint FullHPPartColor, HightHPPartColor, LowHPPartColor, DeadPartColor;
  float MaxLocalDistanceBetweenWheels = 20;

  bool Initialize(VehicleController* vehicle) override;
  void Uninitialize() override;
  void OnChangeHealthPart(DamageableObject& part, engine::ui::Graphic& image);
  engine::ui::Tint ColorOfHealth(float health) const;

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Follow(DamageableObject& part, engine::ui::Graphic& image);
  void ShowSpeed();
  void ShowGear();
  void ShowRevs();
  void ShowLamp(engine::ui::Graphic* lamp, float& alpha, bool on);
  engine::Routine SetColor(engine::ui::Tint target);
  void Paint(engine::ui::Tint color);

  int CurrentGear = 0;
  float UpdateSpeedTimer = 0, RPMPercent = 0;
  RpmState CurrentRpmState = RpmState::Low;
  engine::RoutineHandle SetColorSteprun;
  engine::ui::Tint m_Shown = engine::ui::White;
  float m_Lamps[3] = {};
  std::vector<engine::Ref<engine::ui::Graphic>> WheelImages;
  engine::Connections m_FromParts;
};

}  // namespace Kiv
