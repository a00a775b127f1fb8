#include "driver/car_state_ui.h"

#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/damageable_object.h"
#include "vehicle_sim/wheel.h"

namespace Kiv {

using namespace engine;

DESCRIBE(CarStateUI) {
  FIELDS(UpdateSpeedTime, ZeroRpmArrowAngle, MaxRpmArrowAnle, ZeroRpmFill, MaxRpmFill, LowRpmColor, MediumRpmColor,
         HighRpmColor, ChangeColorSpeed, ZeroTurboAngle, MaxTurboAngle, FullHPPartColor, HightHPPartColor,
         LowHPPartColor, DeadPartColor, MaxLocalDistanceBetweenWheels);
  FIELDS(CurrentSpeedText, CurrentGearText, GearCircleImage, FillTachometrImage, TurboStateGO, TurboArrowTransform,
         EngineImage, WheelImageRef);
  FIELD(MeasurementUnits).Optional();
  FIELD(ArrowImage).Optional();
  FIELD(ArrowRotateTransform).Optional();
  FIELD(BoostStateGO).Optional();
  FIELD(ABSIcon).Optional();
  FIELD(TCSIcon).Optional();
  FIELD(HandbrakeIcon).Optional();
}

RpmState RpmStateOf(float rpm, float cutOffRpm) {
  return rpm > cutOffRpm - 300 ? RpmState::High : rpm > cutOffRpm - 1500 ? RpmState::Medium : RpmState::Low;
}

void CarStateUI::OnCreate() {
  if (MeasurementUnits)
    MeasurementUnits->ShowPlain(GameSettings::EnumMeasurementSystem() == MeasurementSystem::KM ? "kmh" : "mph");
}

// A text whose colour has no alpha at all is drawn in its style's own colour.
static Color LampColor(float alpha) { return WithAlpha(Color{}, std::max(alpha, 1 / 255.f)); }

bool CarStateUI::Initialize(VehicleController* vehicle) {
  if (!InitializePlayer::Initialize(vehicle)) return false;
  TurboStateGO->SetActive(Car && Car->Engine().EnableTurbo);
  if (BoostStateGO) BoostStateGO->SetActive(Car && Car->EnableBoost);

  float farthest = 0.01f;
  for (auto& wheel : Vehicle->Wheels) farthest = std::max(farthest, Length(wheel->Object().LocalPosition()));
  for (size_t i = 0; i < Vehicle->Wheels.size(); ++i) {
    Wheel& wheel = *Vehicle->Wheels[i];
    SceneObject& copy = world.Instantiate(WheelImageRef->Object(), WheelImageRef->Object().Parent());
    copy.Name = fmt::format("{}_{}", WheelImageRef->Object().Name, i);
    copy.SetActive(true);
    Vec3 place = wheel.Object().LocalPosition() * (MaxLocalDistanceBetweenWheels / farthest);
    copy.Get<ui::RectTransform>()->SetAnchoredPosition({place.x, place.z});
    WheelImages.push_back(copy.Get<ui::Graphic>());
    Follow(wheel, *WheelImages.back());
  }
  WheelImageRef->Object().SetActive(false);
  DamageableObject* engine = Car ? Car->EngineDamageableObject.get() : nullptr;
  EngineImage->Object().SetActive(engine);
  if (engine) Follow(*engine, *EngineImage);
  for (float& lamp : m_Lamps) lamp = 0;
  for (auto* icon : {&ABSIcon, &TCSIcon, &HandbrakeIcon})
    if (*icon) (*icon)->SetColor(LampColor(0));
  return true;
}

void CarStateUI::Uninitialize() {
  m_FromParts.Clear();
  for (auto& image : WheelImages) world.Destroy(&image->Object());
  WheelImages.clear();
  InitializePlayer::Uninitialize();
}

void CarStateUI::Follow(DamageableObject& part, ui::Graphic& image) {
  OnChangeHealthPart(part, image);
  m_FromParts += part.OnChangeHealthAction.Add(this, [&](float) { OnChangeHealthPart(part, image); });
}

ui::Tint CarStateUI::ColorOfHealth(float health) const {
  if (health >= 1) return FullHPPartColor;
  return health <= 0 ? DeadPartColor : ui::Mix(LowHPPartColor, HightHPPartColor, health);
}
void CarStateUI::OnChangeHealthPart(DamageableObject& part, ui::Graphic& image) {
  ui::Tint color = ColorOfHealth(part.HealthPercent);
  if (auto* plate = dynamic_cast<ui::Plate*>(&image))
    plate->SetFill(color);
  else
    image.SetColor(color);
}

void CarStateUI::OnUpdate() {
  if (!IsInitialized || !Vehicle) return;
  ShowSpeed();
  if (!Car) return;
  ShowGear();
  ShowRevs();
  ShowLamp(HandbrakeIcon.get(), m_Lamps[0], Car->InHandBrake());
  ShowLamp(ABSIcon.get(), m_Lamps[1], Car->ABSIsActive);
  ShowLamp(TCSIcon.get(), m_Lamps[2], Car->Steer().TCS > 0 && Car->TCSMultiplayer < 1);
}

void CarStateUI::ShowSpeed() {
  UpdateSpeedTimer -= loop.Time.Delta;
  if (UpdateSpeedTimer > 0) return;
  UpdateSpeedTimer = UpdateSpeedTime;
  CurrentSpeedText->Show(std::to_string(RoundToInt(Vehicle->SpeedInHour())));
}

void CarStateUI::ShowGear() {
  int gear = Car->InChangeGear() ? 0 : Car->CurrentGear();
  if (gear == CurrentGear && !CurrentGearText->ReplacesSample()) return;
  CurrentGear = gear;
  CurrentGearText->Show(gear == 0 ? NeutralGear : gear < 0 ? RearGear : std::to_string(gear));
}

void CarStateUI::ShowRevs() {
  RPMPercent = Lerp(RPMPercent, Car->EngineRPM / Car->MaxRPM(), loop.Time.Delta * 15);
  if (ArrowRotateTransform) ArrowRotateTransform->SetTurn(Lerp(ZeroRpmArrowAngle, MaxRpmArrowAnle, RPMPercent));
  FillTachometrImage->SetFill(Lerp(ZeroRpmFill, MaxRpmFill, RPMPercent));
  if (Car->Engine().EnableTurbo) TurboArrowTransform->SetTurn(Lerp(ZeroTurboAngle, MaxTurboAngle, Car->CurrentTurbo));
  RpmState state = RpmStateOf(Car->EngineRPM, Car->Engine().CutOffRPM);
  if (state == CurrentRpmState) return;
  CurrentRpmState = state;
  SetColorSteprun.Stop();
  SetColorSteprun = StartRoutine(SetColor(state == RpmState::High     ? HighRpmColor
                                          : state == RpmState::Medium ? MediumRpmColor
                                                                      : LowRpmColor));
}

void CarStateUI::Paint(ui::Tint color) {
  m_Shown = color;
  CurrentGearText->SetColor(color);
  GearCircleImage->SetColor(color);
  if (ArrowImage) ArrowImage->SetColor(color);
}

Routine CarStateUI::SetColor(ui::Tint target) {
  ui::Tint from = m_Shown;
  for (float t = 0; t < 1;) {
    co_await NextFrame();
    t += loop.Time.Delta * ChangeColorSpeed;
    Paint(ui::Mix(from, target, Clamp01(t)));
  }
}

void CarStateUI::ShowLamp(ui::Graphic* lamp, float& alpha, bool on) {
  if (!lamp) return;
  float next = on ? 1 : MoveTowards(alpha, 0, loop.Time.Delta * 10);
  if (next == alpha) return;
  alpha = next;
  lamp->SetColor(LampColor(alpha));
}

}  // namespace Kiv
