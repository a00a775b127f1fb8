#include "garage/tuning/number_plate_panels.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "garage/garage_events.h"
#include "garage/ratate_garage.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "garage/vehicle_selection.h"
#include "vehicle/number_plate.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Kelto::NumberPlateSystem {

using Drav::EntryPoint;
using Drav::Data::PlayerData;
using Drav::Garage::UI::UiGarageController;
using Drav::VehicleManagment::Vehicle;
using Drav::VehicleManagment::VehicleTuningData;
using Drav::VehicleManagment::VehicleTuningDataHelper;
using engine::Translate;

DESCRIBE(NumberPlateUI) {}
DESCRIBE(NumberPlateOptionUI) { FIELDS(m_NumberPlateUI, m_IsInstalled); }
DESCRIBE(NumberPlateTuningUI) {
  FIELDS(m_Options, m_ButtonPerform, m_ButtonCase, m_TextCount);
  METHOD(Perform);
  METHOD(OpenCase);
}
DESCRIBE(NumberPlateCaseUI) {
  FIELDS(m_AllowedTypes, m_CostOpenCase, m_Duration, m_DelayBeforeShowReward, m_GlowActivateProgress,
         m_NumberPlateActivateProgress, m_ButtonOpenCase, m_Cards, m_Glow, m_NumberPlateContainer, m_Roll, m_TextRoll,
         m_NumberPlateUI);
  METHOD(Close);
  METHOD(TryOpenCase);
}

// ---- One plate ----

void NumberPlateUI::Display(const NumberPlateData& plate) {
  Object().SetActive(!plate.IsEmpty());
  if (plate.IsEmpty()) return engine::LogError("Error Display Number Plate!!! Is Empty!!!");
  Get<engine::ui::Image>()->Show(Drav::VehicleManagment::PlatePicture(plate));
}

void NumberPlateOptionUI::Show(const NumberPlateData& plate, bool installed, bool selected) {
  m_NumberPlateUI->Display(plate);
  m_IsInstalled->SetActive(installed);
  Object().GetInChildren<engine::ui::Button>()->SetSelected(selected);
}

// ---- Those of the car ----

void NumberPlateTuningUI::OnCreate() {
  m_Options->OnPicked.Add(this, [this](int option) { Select(option); });
  auto* manager = EntryPoint::Get<NumberPlateManager>();
  if (!manager) return;
  manager->OnAddPlateToVehicle.Add(this, [this](const std::string& vehicleId) {
    if (IsOpen() && Car() && Car()->Id() == vehicleId) Display();
  });
  manager->OnAddUniversalPlate.Add(this, [this] {
    if (IsOpen()) Display();
  });
}

Drav::UI::BasePanel& NumberPlateTuningUI::Open() {
  if (IsOpen() || !Car()) return *this;
  TuningScreen::Open();
  Display();
  if (auto* camera = engine::world.FindFirst<RatateGarage>())
    camera->LookFrom(Car()->Object().Rotation(), 20, 8);  // at the tail
  return *this;
}

void NumberPlateTuningUI::Close() {
  if (!IsOpen()) return;
  if (Car()) Apply(PlayerData::GetTuningData(*Car()->Cofiguraton));  // what was only tried goes
  TuningScreen::Close();
}

void NumberPlateTuningUI::Display() {
  m_Plates = EntryPoint::Get<NumberPlateManager>()->GetAvailablePlates(Car()->Id());
  m_Selected = InstalledOption();
  Refresh();
}

int NumberPlateTuningUI::InstalledOption() const {
  NumberPlateData worn = VehicleTuningDataHelper::GetNumberPlateData(PlayerData::GetTuningData(*Car()->Cofiguraton));
  auto found = std::ranges::find(m_Plates, worn);
  return found == m_Plates.end() ? -1 : int(found - m_Plates.begin());
}

void NumberPlateTuningUI::Refresh() {
  int installed = InstalledOption();
  m_Options->Fill<NumberPlateOptionUI>(int(m_Plates.size()), [&](NumberPlateOptionUI& option, int index) {
    option.Show(m_Plates[size_t(index)], index == installed, index == m_Selected);
  });
  m_TextCount->Show(engine::FormatText(Translate("plates_{0}"), m_Plates.size()));
  m_ButtonPerform->Object().SetActive(m_Selected >= 0);
  bool remove = m_Selected == installed;
  m_ButtonPerform->SetText(remove ? Translate("plates_remove") + " " +
                                        Drav::Garage::UI::PriceText(NumberPlateManager::COST_REMOVE_PLATE, true)
                                  : Translate("key_change"));
  m_ButtonPerform->SetFace(remove ? "other" : "main");
}

void NumberPlateTuningUI::Apply(const VehicleTuningData& data) {
  Car()->Tuning->SetDataAsync(data, Car()->LifeToken()).Detach();
}

static void Wear(VehicleTuningData& data, const NumberPlateData& plate) {
  data.PlateNumber = plate.number;
  data.PlateArea = plate.area;
  data.PlateType = plate.type;
}

void NumberPlateTuningUI::Select(int option) {
  if (size_t(option) >= m_Plates.size()) return;
  m_Selected = option;
  VehicleTuningData preview = PlayerData::GetTuningData(*Car()->Cofiguraton);
  Wear(preview, m_Plates[size_t(option)]);
  Apply(preview);
  Refresh();
}

void NumberPlateTuningUI::Perform() {
  if (m_Selected < 0) return;
  VehicleTuningData data = PlayerData::GetTuningData(*Car()->Cofiguraton);
  if (m_Selected != InstalledOption()) {
    Wear(data, m_Plates[size_t(m_Selected)]);
  } else if (PlayerData::Crystals().TrySpend(NumberPlateManager::COST_REMOVE_PLATE)) {
    Wear(data, {NumberPlateManager::REMOVED_PLATE_KEY, NumberPlateManager::REMOVED_PLATE_KEY, NumberPlateType::None});
  } else {
    return Drav::Toast::Show(Translate("key_insufficient_funds"));
  }
  Apply(data);
  PlayerData::SetTuningData(Car()->Id(), data);
  Refresh();
}

void NumberPlateTuningUI::OpenCase() {
  if (auto* garage = EntryPoint::Get<UiGarageController>(); garage && garage->NumberPlateCaseUI)
    garage->NumberPlateCaseUI->Open();
}

// ---- The case ----

Drav::UI::BasePanel& NumberPlateCaseUI::Open() {
  BasePanel::Open();
  m_Glow->SetActive(false);
  m_NumberPlateContainer->SetActive(false);
  m_Roll->SetActive(true);
  m_TextRoll->Show("? ??? ??");
  ShowPrice();
  return *this;
}
void NumberPlateCaseUI::OnCreate() {
  PlayerData::Cards().OnAdd.Add(this, [this](int) { ShowPrice(); });
}

void NumberPlateCaseUI::Close() {
  if (!IsAnimating()) BasePanel::Close();
}

void NumberPlateCaseUI::ShowPrice() {
  int cards = PlayerData::Cards().Get();
  m_Cards->Set(cards, false);
  m_ButtonOpenCase->SetText(Translate("plates_open_case") + " <sprite name=Cards> " + std::to_string(m_CostOpenCase));
  m_ButtonOpenCase->SetFace(cards >= m_CostOpenCase ? "main" : "danger");
}

void NumberPlateCaseUI::TryOpenCase() {
  Vehicle* car = EntryPoint::Get<Drav::Garage::VehicleManagment::VehicleManager>()->CurrentVehicle.get();
  if (IsAnimating() || !car) return;
  if (PlayerData::Cards().TrySpend(m_CostOpenCase)) {
    NumberPlateData plate =
        EntryPoint::Get<NumberPlateManager>()->GenerateAndAddPlateToVehicle(car->Id(), m_AllowedTypes);
    m_Opening = StartRoutine(PlayOpening(plate, car->Id()));
  } else {
    Drav::Toast::Show(Translate("plates_no_cards"));
    using Drav::VehicleManagment::Tuning::TuningManager;
    if (TuningManager::ShowNoMoney) TuningManager::ShowNoMoney(PlayerData::Cards());
  }
  ShowPrice();
}

// Numbers roll past, slower and slower, until the new plate stands there.
engine::Routine NumberPlateCaseUI::PlayOpening(NumberPlateData plate, std::string vehicleId) {
  m_Glow->SetActive(false);
  m_NumberPlateContainer->SetActive(false);
  m_Roll->SetActive(true);
  m_NumberPlateUI->Display(plate);
  float sinceRoll = 1;
  for (float progress = 0; progress < 1; progress += engine::loop.Time.Delta / m_Duration) {
    sinceRoll += engine::loop.Time.Delta;
    if (sinceRoll > 0.04f + 0.3f * progress * progress) {
      sinceRoll = 0;
      m_TextRoll->Show(NumberPlateManager::GeneratePlateData(m_AllowedTypes).number);
    }
    if (progress >= m_GlowActivateProgress) m_Glow->SetActive(true);
    if (progress >= m_NumberPlateActivateProgress) {
      m_Roll->SetActive(false);
      m_NumberPlateContainer->SetActive(true);
    }
    co_await engine::NextFrame();
  }
  OnAnimationEnd();
  co_await engine::Delay(m_DelayBeforeShowReward);
  Drav::UniversalReward::ShowNumberPlate(vehicleId, plate, false);
}

}  // namespace Kelto::NumberPlateSystem
