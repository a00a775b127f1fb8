#include "garage/tuning/tuning_panels.h"

#include "data/vehicle_configuration_base.h"
#include "engine/text/localization.h"
#include "foundation/collections.h"
#include "garage/tuning/tuning_prices.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "platform/statwell.h"
#include "records/vehicle_tuning_data.h"
#include "vehicle/number_plate.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Drav::VehicleManagment::Tuning::UI {

using engine::Translate;

DESCRIBE(TuningConfigurator) {
  FIELDS(TintingSlider, SetupSizeSlider, SetupAngleSlider, SetupHeightSlider, NumberInput, AreaInput);
  FIELDS(Tinting, Plate, m_Area, Setup);
}
DESCRIBE(TuningScreen) { METHOD(Close); }
DESCRIBE(TuningPanel) { FIELDS(SetPanel, BackButton, m_HeaderScenodes); }
DESCRIBE(TuningSetPanel) { FIELDS(Types, Content, ButtonApply, Configurator, m_Elements, m_TextHeader, m_TextDesc); }

void TuningConfigurator::OpenTinting(Vehicle& vehicle) {
  Close();
  m_CurrentVehicle = vehicle;
  m_Sliders += TintingSlider->OnChanged.Add(this, [this](float value) {
    const auto& config = *m_CurrentVehicle->Cofiguraton;
    const auto& colors = config.TuningConfig->WindowColors;
    int index = m_CurrentVehicle->Tuning->Data.ColorWindowIndex;
    bool own = index >= 0 && size_t(index) < colors.size();
    m_CurrentVehicle->Tuning->PaintingService.SetColorWindow(
        own ? colors[size_t(index)].Value : config.TuningDeafaultConfig->DefaultWindowColor, value);
    OnTint();
  });
  Open();
  Tinting->SetActive(true);
}

void TuningConfigurator::OpenPlate(EPlateType plateType) {
  Close();
  Open();
  Plate->SetActive(true);
  m_Area->SetActive(plateType != EPlateType::OnlyNumber);
}

void TuningConfigurator::OpenSetup(Vehicle& vehicle, ESuspensionType suspensionType) {
  Close();
  SuspensionType = suspensionType;
  if (suspensionType == ESuspensionType::Reset) return;
  m_CurrentVehicle = vehicle;
  auto& setup = vehicle.Tuning->SetupService;
  m_Sliders += SetupSizeSlider->OnChanged.Add(this, [this, &setup](float value) {
    setup.SetWheelSize(value, SuspensionType, m_CurrentVehicle->Tuning->WheelOffsetScale());
    OnSize();
  });
  m_Sliders += SetupAngleSlider->OnChanged.Add(this, [this, &setup](float value) {
    const VehicleTuningData& now = m_CurrentVehicle->Tuning->Data;
    auto pick = [&](ESuspensionType type, float installed) { return SuspensionType == type ? value : installed; };
    setup.SetWheelAngle(pick(ESuspensionType::All, now.WheelAngleOverall),
                        pick(ESuspensionType::Front, now.WheelAngleFront),
                        pick(ESuspensionType::Rear, now.WheelAngleRear));
    OnAngle();
  });
  m_Sliders += SetupHeightSlider->OnChanged.Add(this, [this, &setup](float value) {
    setup.SetVehicleHeight(value, SuspensionType);
    OnHeight();
  });
  Open();
  Setup->SetActive(true);
}

void TuningConfigurator::Close() {
  m_Sliders.Clear();
  for (auto& part : {Tinting, Plate, Setup}) part->SetActive(false);
  SetInteractive(true);
  BasePanel::Close();
}

void TuningConfigurator::SetInteractive(bool interactable) {
  NumberInput->SetInteractable(interactable);
  AreaInput->SetInteractable(interactable);
  TintingSlider->SetInteractable(interactable);
}

void TuningConfigurator::InitilizeConfigurator(const VehicleTuningData& data) {
  NumberInput->SetValue(data.PlateNumber, false);
  AreaInput->SetValue(data.PlateArea, false);
  TintingSlider->Set(data.ColorWindowSaturation, false);
  auto pick = [this](float all, float front, float rear) {
    return SuspensionType == ESuspensionType::Front ? front : SuspensionType == ESuspensionType::Rear ? rear : all;
  };
  SetupSizeSlider->Set(pick(data.WheelSizeOverall, data.WheelSizeFront, data.WheelSizeRear), false);
  SetupAngleSlider->Set(pick(data.WheelAngleOverall, data.WheelAngleFront, data.WheelAngleRear), false);
  SetupHeightSlider->Set(pick(data.SuspensionHeightOverall, data.SuspensionHeightFront, data.SuspensionHeightRear),
                         false);
}

Drav::UI::BasePanel& TuningPanel::Open() {
  SetHeaderActive(true);
  BasePanel::Open();
  StatwellSender::SendEvent("tuning_tab_open");
  return *this;
}
void TuningPanel::Close() {
  if (!IsOpen()) return;
  SetPanel->Configurator->Close();
  BasePanel::Close();
}
void TuningPanel::SetHeaderActive(bool isActive) { CollectionHelper::SetActive(m_HeaderScenodes, isActive); }

void TuningSetPanel::ShowTypes() {
  Configurator->Close();
  Types->Object().SetActive(true);
  m_Elements->Object().SetActive(false);
  SetActiveButtonApply(false);
  m_TextHeader->Object().Parent()->SetActive(false);  // the sign above says "Tuning" already
}
void TuningSetPanel::ShowElements() {
  Types->Object().SetActive(false);
  m_Elements->Object().SetActive(true);
  m_Elements->ScrollTo({});
  SetActiveButtonApply(true);
  m_TextHeader->Object().Parent()->SetActive(true);
}

void TuningSetPanel::RebuildButtonApply(bool isInstalled, int price, TuningUnlockType unlockType) {
  ButtonApply->SetInteractable(!isInstalled);
  ButtonApply->IsFree = unlockType != TuningUnlockType::BuyByMoney && unlockType != TuningUnlockType::BuyByCrystal;
  ButtonApply->SetFace(isInstalled ? "other" : "main");
  ButtonApply->SetFrame(isInstalled ? GameConstants::TUNING_BUTTON_FRAME_COLOR_INSTALLED : FrameColorOf(unlockType));
  if (isInstalled) return ButtonApply->SetText("<icon=tick> " + Translate("key_installed"));
  switch (unlockType) {
    case TuningUnlockType::Free: return ButtonApply->SetText(Translate("key_change"));
    case TuningUnlockType::BuyByMoney:
    case TuningUnlockType::BuyByCrystal: return ButtonApply->SetText(PriceOf(price, unlockType).GroupedText());
    case TuningUnlockType::InRewardChain:
    case TuningUnlockType::WheelOfFortune: return ButtonApply->SetText(Translate("key_get"));
    case TuningUnlockType::ClanLevel: return ButtonApply->SetText(Translate("key_receive_in_clan"));
  }
}

Vehicle* TuningScreen::Car() {
  return engine::Ref(EntryPoint::Get<Garage::VehicleManagment::VehicleManager>())->CurrentVehicle.get();
}

static Drav::UI::BasePanel& Shop() {
  return *engine::Ref(EntryPoint::Get<Garage::UI::UiGarageController>())->PanelTuning;
}

Drav::UI::BasePanel& TuningScreen::Open() {
  _tuningHasBeenOpened = Shop().IsOpen();
  if (_tuningHasBeenOpened) Shop().Close();
  return BasePanel::Open();
}
void TuningScreen::Close() {
  if (!IsOpen()) return;
  if (std::exchange(_tuningHasBeenOpened, false)) Shop().Open();
  BasePanel::Close();
}

}  // namespace Drav::VehicleManagment::Tuning::UI
