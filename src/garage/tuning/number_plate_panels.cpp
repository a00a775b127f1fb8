/*
 * Runs two panels for number plates: one to try, fit and remove the plates a car has, and one to
 * open a case with a new plate. In the tuning panel, Display reloads the list and selects the
 * fitted plate, Select puts a preview on the car, and Perform saves the choice. Previews start
 * from the tuning data in PlayerData, which stays the reference for what counts as installed. The
 * case panel takes the cards, generates the plate, gives it to the animator and shows the reward
 * once the animator reports its end.
 */
#include "garage/tuning/number_plate_panels.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/shop/no_money_panel.h"
#include "economy/universal_reward.h"
#include "foundation/collections.h"
#include "garage/ratate_garage.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"

namespace Kelto::NumberPlateSystem {

using Drav::EntryPoint;
using Drav::Data::PlayerData;
using Drav::Garage::UI::UiGarageController;
using Drav::VehicleManagment::Vehicle;
using Drav::VehicleManagment::VehicleTuningData;
using Drav::VehicleManagment::VehicleTuningDataHelper;
using Kelto::ShopSystem::NoMoneyPanel;

DESCRIBE(NumberPlateOptionUI) { FIELDS(_numberPlateUI, _isInstalledScenodes, _isUnInstalledScenodes); }
DESCRIBE(NumberPlateTuningUI) {
  FIELDS(_options, _buttonPerform, _textCount, _stringInstall, _stringRemove);
  METHOD(Leave);
  METHOD(Perform);
  METHOD(OpenCase);
}
DESCRIBE(NumberPlateCaseUIAnimator) {
  FIELDS(_skeletonCase, _numberPlateUI, _glowActivateProgress, _numberPlateActivateProgress, _glow,
         _numberPlateContainer);
}
DESCRIBE(NumberPlateCaseUI) {
  FIELDS(_allowedTypes, _costOpenCase, _stringTextOpenCase, _colorTextCanOpen, _colorTextCantOpen,
         _delayBeforeShowReward, _buttonOpenCase, _cards, _animator);
  METHOD(TryClose);
  METHOD(TryOpenCase);
}

static std::string WithPrice(const Drav::UniversalString& text, int price, const char* currency) {
  const std::string amount = Drav::TextLocalizePresets::GetCurrencyValueText(price, currency);
  const engine::FormatValue values[] = {amount};
  return text.FormatWithArgs(values);
}

void NumberPlateOptionUI::Display(const NumberPlateData& plate) {
  _displayedPlateData = plate;
  _numberPlateUI->Display(plate);
}

// Needs Display first, as it compares with the plate stored there. One of the two groups of
// objects is active at a time.
void NumberPlateOptionUI::UpdateInstalled(const NumberPlateData& plateOnVehicle) {
  _isInstalled = plateOnVehicle == _displayedPlateData;
  Drav::CollectionHelper::SetActive(_isInstalledScenodes, _isInstalled);
  Drav::CollectionHelper::SetActive(_isUnInstalledScenodes, !_isInstalled);
}

void NumberPlateTuningUI::OnCreate() {
  _options->OnPicked.Add(this, &NumberPlateTuningUI::Select);
  const engine::Ref manager = EntryPoint::Get<NumberPlateManager>();
  // The event may concern another vehicle, so the list is reloaded only if the id is that of the
  // current car.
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
  if (Car()) Apply(PlayerData::GetTuningData(*Car()->Cofiguraton));  // removes a plate that was only tried on
  TuningScreen::Close();
}

NumberPlateData NumberPlateTuningUI::InstalledPlate() const {
  return VehicleTuningDataHelper::GetNumberPlateData(PlayerData::GetTuningData(*Car()->Cofiguraton));
}

// The search runs from the back, so of equal plates the last one is selected. With five plates and
// the match at index 3, rend minus the iterator is 4, and less one gives 3 again. Without a match
// the difference is 0, and Select gets -1, its value for nothing selected.
void NumberPlateTuningUI::Display() {
  _plates = EntryPoint::Get<NumberPlateManager>()->GetAvailablePlates(Car()->Id());
  _textCount->ShowTerm("plates_{0}", _plates.size());
  auto installed = std::ranges::find(_plates.rbegin(), _plates.rend(), InstalledPlate());
  Select(int(_plates.rend() - installed) - 1);
}

// Compares with the saved plate and not with the one tried on, so a preview does not appear as
// installed. Equal plates in the list are all marked as installed.
void NumberPlateTuningUI::Refresh() {
  const NumberPlateData installed = InstalledPlate();
  _options->Fill<NumberPlateOptionUI>(int(_plates.size()), [this, installed](NumberPlateOptionUI& option, int index) {
    option.Display(_plates[size_t(index)]);
    option.UpdateInstalled(installed);
    option.IsSelected(index == _selected);
  });
  _buttonPerform->Object().SetActive(_selected >= 0);
  if (_selected < 0) return;
  // The same button serves both ways: on the fitted plate it offers the removal with its price, on
  // another one the installation.
  const bool remove = _plates[size_t(_selected)] == installed;
  _buttonPerform->SetText(remove ? WithPrice(_stringRemove, NumberPlateManager::COST_REMOVE_PLATE, "Hard")
                                 : _stringInstall.ToString());
  _buttonPerform->SetFace(remove ? "other" : "main");
}

// Changes the car in the garage but saves nothing. The task is detached, so callers do not wait
// for the result.
void NumberPlateTuningUI::Apply(const VehicleTuningData& data) {
  Car()->Tuning->SetDataAsync(data, Car()->LifeToken()).Detach();
}

void NumberPlateTuningUI::Select(int option) {
  // The cast turns a negative option into a huge number, so one comparison rejects both -1 and an
  // index past the end.
  _selected = size_t(option) < _plates.size() ? option : -1;
  // Starting from the saved data drops the plate tried before. With nothing selected, the car
  // simply goes back to its saved look.
  VehicleTuningData preview = PlayerData::GetTuningData(*Car()->Cofiguraton);
  if (_selected >= 0) VehicleTuningDataHelper::SetNumberPlateData(preview, _plates[size_t(_selected)]);
  Apply(preview);
  Refresh();
}

// Fitting is free, and only a removal costs crystals. If they do not suffice, it returns before
// the car or the saved data change.
void NumberPlateTuningUI::Perform() {
  if (_selected < 0) return;
  NumberPlateData plate = _plates[size_t(_selected)];
  if (plate == InstalledPlate()) {
    if (!PlayerData::Crystals().TrySpend(NumberPlateManager::COST_REMOVE_PLATE))
      return NoMoneyPanel::Display(PlayerData::Crystals());
    // A removal is saved as a plate, too: one with the removed key in both texts and the type
    // None.
    plate = {NumberPlateManager::REMOVED_PLATE_KEY, NumberPlateManager::REMOVED_PLATE_KEY, NumberPlateType::None};
  }
  VehicleTuningData data = PlayerData::GetTuningData(*Car()->Cofiguraton);
  VehicleTuningDataHelper::SetNumberPlateData(data, plate);
  Apply(data);
  // Must come before Refresh, which reads the installed plate from PlayerData; otherwise the
  // button would still offer what has just been done.
  PlayerData::SetTuningData(Car()->Id(), data);
  Refresh();
}

void NumberPlateTuningUI::OpenCase() {
  if (auto* garage = EntryPoint::Get<UiGarageController>(); garage && garage->NumberPlateCaseUI)
    garage->NumberPlateCaseUI->Open();
}

void NumberPlateCaseUIAnimator::OnCreate() {
  // The flag keeps track updates from moving the progress while the case rests in a fixed pose.
  _skeletonCase->OnUpdated.Add(this, [this] {
    if (_isAnimating) SetProgress(_skeletonCase->TrackTime() / _skeletonCase->TrackDuration());
  });
}

void NumberPlateCaseUIAnimator::PlayOpeningAnimation() {
  // Returns the progress to 0, so that reaching 1 counts as a new end. Without it, the fallback
  // below would go from 1 to 1 after an earlier opening and raise no event.
  PoseAt(0);
  _isAnimating = _skeletonCase->SetAnimation(ANIMATION_NAME);
  if (!_isAnimating) PlayOpenedAnimation();  // the plate is paid for, so it is shown also without a show
}

void NumberPlateCaseUIAnimator::PoseAt(float progress) {
  _isAnimating = false;
  _skeletonCase->ApplyAt(ANIMATION_NAME, progress);
  SetProgress(progress);
}

// Raises OnAnimationEnd only on the step that reaches 1, so repeated updates at the end stay
// silent. The clamp makes a ratio such as 1.02 count as 1. With the default thresholds, 0.55 shows
// the glow but not yet the plate.
void NumberPlateCaseUIAnimator::SetProgress(float progress) {
  const float before = std::exchange(_currentProgress, engine::Clamp01(progress));
  if (_currentProgress == 1 && before != 1) {
    // Cleared before the event, so listeners already find IsAnimating false.
    _isAnimating = false;
    OnAnimationEnd();
  }
  _numberPlateContainer->SetActive(_currentProgress >= _numberPlateActivateProgress);
  _glow->SetActive(_currentProgress >= _glowActivateProgress);
}

void NumberPlateCaseUI::OnCreate() {
  PlayerData::Cards().OnAdd.Add(this, [this](int) { UpdateButtonOpenCase(); });
  _animator->OnAnimationEnd.Add(this, [this] {
    // The exchange empties the pending plate, so each one is rewarded once, and an end without a
    // plate does nothing. Keeping the task lets IsOpening stay true through the delay before the
    // reward.
    if (!_generatedPlateData.IsEmpty()) _showingReward = ShowReward(_vehicleId, std::exchange(_generatedPlateData, {}));
  });
}

Drav::UI::BasePanel& NumberPlateCaseUI::Open() {
  if (IsOpen()) return *this;
  BasePanel::Open();
  // The case may still stand open from the last time.
  _animator->PlayClosedAnimation();
  UpdateButtonOpenCase();
  return *this;
}

void NumberPlateCaseUI::TryClose() {
  if (!IsOpening()) Close();
}

// Too few cards change only the look: the button is not disabled here, so a click can still reach
// TryOpenCase, which then shows the NoMoneyPanel.
void NumberPlateCaseUI::UpdateButtonOpenCase() {
  const bool enough = PlayerData::Cards().EnoughValue(_costOpenCase);
  _cards->Set(PlayerData::Cards().Get(), false);
  _buttonOpenCase->SetText(WithPrice(_stringTextOpenCase, _costOpenCase, "Cards"));
  _buttonOpenCase->Label()->SetColor(enough ? _colorTextCanOpen : _colorTextCantOpen);
  _buttonOpenCase->SetFace(enough ? "main" : "other");
}

void NumberPlateCaseUI::TryOpenCase() {
  using Drav::VehicleManagment::Tuning::TuningManager;
  Vehicle* car = EntryPoint::Get<Drav::Garage::VehicleManagment::VehicleManager>()->CurrentVehicle.get();
  // While an opening runs, a second one would take more cards and overwrite the plate that still
  // waits for its reward.
  if (IsOpening() || !car) return;
  if (PlayerData::Cards().TrySpend(_costOpenCase)) {
    // The id is kept because the reward appears later and must name the car that got the plate.
    _vehicleId = car->Id();
    _generatedPlateData =
        EntryPoint::Get<NumberPlateManager>()->GenerateAndAddPlateToVehicle(_vehicleId, _allowedTypes);
    _animator->SetNumberPlate(_generatedPlateData);
    // Comes after the plate is stored, because without a playable animation the end event fires
    // inside this call and its handler needs the plate.
    _animator->PlayOpeningAnimation();
  } else {
    NoMoneyPanel::Display(PlayerData::Cards());
  }
  UpdateButtonOpenCase();
}

// Takes its arguments by value: the coroutine outlives the call, and a reference to the temporary
// plate would dangle after the delay.
engine::Task<void> NumberPlateCaseUI::ShowReward(std::string vehicleId, NumberPlateData plate) {
  co_await engine::Delay(_delayBeforeShowReward);
  Drav::UniversalReward::ShowNumberPlate(vehicleId, plate, false);
}

}  // namespace Kelto::NumberPlateSystem
