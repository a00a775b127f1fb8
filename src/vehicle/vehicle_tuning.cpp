/*
 * Applies a tuning record to a car. Initialize takes the record from the player's save and fills
 * its gaps, OverrideData brings a given record within limits, and RandomTuning draws one; all
 * three then go through SetDataAsync. That stores the record in Data before it calls the services
 * and the Apply helpers, which read Data and not the argument, so nothing may be applied ahead of
 * that assignment. The indices in a record point into the lists of the model's TuningConfig, and
 * one that is no place in its list means "none" or "leave as it is", depending on the part.
 */
#include "vehicle/vehicle_tuning.h"

#include <algorithm>

#include "app/data_transfer.h"
#include "data/player_data.h"
#include "data/vehicle_configuration_base.h"
#include "engine/core/random.h"
#include "engine/text/unicode.h"
#include "records/decal_data_utility.h"
#include "vehicle/livery_object.h"
#include "vehicle/livery_picture.h"
#include "vehicle/livery_target.h"
#include "vehicle/plates/number_plate_manager.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_lights.h"

namespace Drav::VehicleManagment {

using Data::PlayerData;
using Kelto::LiveryCreatorSystem::VehicleLiveryTarget;
using Kelto::NumberPlateSystem::NumberPlateManager;
using SceneManagment::DataTransfer;
using Tuning::TuningType;

DESCRIBE(VehicleTuning) { FIELDS(m_DefaultWheelName); }

// None for -1 and whatever else is no place in the list.
template <class List> static const typename List::value_type* ElementAt(const List& list, int index) {
  // The pointer leads into the list itself, so it must not be kept beyond a change of that list.
  return index >= 0 && size_t(index) < list.size() ? &list[size_t(index)] : nullptr;
}

bool VehicleTuning::IsCanBeTrafficPolice() const {
  return std::ranges::any_of(Vehicle->Cofiguraton->TuningConfig->Liveries,
                             [](const Data::LiveryData& livery) { return livery.IsPolice; });
}

void VehicleTuning::Initialize() {
  // OverrideData may have been first: its record sets IsInitialized, and the save must not replace
  // it afterwards.
  if (IsInitialized || m_StartedInitialization) return;
  m_StartedInitialization = true;
  VehicleTuningData data = PlayerData::GetTuningData(*Vehicle->Cofiguraton);
  // Saving the filled-in record makes the random choices stick; otherwise the car would get
  // another colour each time it is loaded.
  if (FillIn(data)) PlayerData::SetTuningData(Vehicle->Id(), data);
  // What the car starts with is entered as purchased. Parts that may be missing hold a negative
  // index, so the loop below skips those.
  if (Vehicle->Cofiguraton->TuningDeafaultConfig->UnlockInitialTuning) {
    auto own = [&](TuningType type, int index) {
      PlayerData::SetTuningPurchasedElement(Vehicle->Id(), type, index, true);
    };
    own(TuningType::Beep, data.BeepIndex);
    own(TuningType::SmokeColor, data.SmokeColorIndex);
    for (auto [type, index] : {std::pair(TuningType::Spoiler, data.SpoilerIndex),
                               {TuningType::Liveries, data.LiveryIndex},
                               {TuningType::BodyColor, data.ColorBodyIndex},
                               {TuningType::Disks, data.WheelIndex},
                               {TuningType::Neon, data.ColorNeonIndex},
                               {TuningType::Tinting, data.ColorWindowIndex}})
      if (index >= 0) own(type, index);
  }
  SetDataAsync(std::move(data), LifeToken()).Detach();
}

// Goes through unsigned char because std::tolower is undefined for negative values, which a plain
// char can hold in text beyond ASCII.
static std::string InLowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
  return text;
}

// The rims of the same name as the model's own, else the first whose name begins like that, else the first of all.
int VehicleTuning::FindDefaultWheel() const {
  // Brings both spellings to one form by cutting from " (" on, lowering the case and turning
  // underscores into spaces: "Wheel_13" and "Wheel 13 (buggy)" both become "wheel 13".
  auto plain = [](std::string_view name) {
    std::string words = InLowerCase(std::string(name.substr(0, name.find(" ("))));
    std::ranges::replace(words, '_', ' ');
    return words;
  };
  const auto& wheels = Vehicle->Cofiguraton->TuningConfig->Wheels;
  const std::string own = plain(m_DefaultWheelName);
  auto nameOf = [&](const Data::WheelData& wheel) { return plain(engine::EnumText(wheel.Value)); };
  // The exact name has to be tried before the beginning: "wheel 1" is also how "wheel 13" begins,
  // and that one may stand earlier in the list.
  auto found = std::ranges::find(wheels, own, nameOf);
  if (found == wheels.end())
    found = std::ranges::find_if(wheels, [&](const Data::WheelData& wheel) { return nameOf(wheel).starts_with(own); });
  // Also 0 when the list is empty; ElementAt then finds nothing there and SetDataAsync leaves the
  // wheels alone.
  return found == wheels.end() ? 0 : int(found - wheels.begin());
}

// Chooses what was never chosen for this car. True when the record changed.
bool VehicleTuning::FillIn(VehicleTuningData& data) {
  const auto& choices = *Vehicle->Cofiguraton->TuningConfig;
  bool changed = false;
  if (data.WheelIndex < 0) {
    data.WheelIndex = FindDefaultWheel();
    changed = true;
  }
  // Without colours to choose from, the index stays negative and the record does not count as
  // changed for it.
  if (data.ColorBodyIndex < 0 && !choices.BodyColors.empty()) {
    data.ColorBodyIndex = engine::random.Range(0, int(choices.BodyColors.size()));
    changed = true;
  }
  // A plate text is open while it is empty or holds the placeholder in whatever case. Only the
  // text is lowered, so GeneratedPlate itself has to be in lower case to match.
  auto open = [](const std::string& text) {
    return text.empty() || InLowerCase(text) == VehicleTuningDataHelper::GeneratedPlate;
  };
  auto* plates = EntryPoint::Get<NumberPlateManager>();
  // A new plate is needed when either half is open, or when the manager does not know this car's
  // plate, unless the plate was removed on purpose. Without a manager the last test is skipped and
  // a complete plate stays as it is.
  bool needed = open(data.PlateNumber) || open(data.PlateArea) ||
                (plates && !VehicleTuningDataHelper::IsRemovedPlate(data, true) &&
                 !plates->HasPlate(Vehicle->Id(), VehicleTuningDataHelper::GetNumberPlateData(data)));
  if (!needed) return changed;
  if (plates) {
    VehicleTuningDataHelper::SetNumberPlateData(
        data, plates->GenerateAndAddPlateToVehicle(Vehicle->Id(), NumberPlateType::Simple));
  } else {
    // Nobody can make a plate here, so the record says that there is none.
    data.PlateNumber = data.PlateArea = VehicleTuningDataHelper::RemovedPlate;
  }
  return true;
}

// But for the livery's picture everything is made at once, so there is nothing to wait for; a caller may still cancel
// it.
engine::Task<void> VehicleTuning::SetDataAsync(VehicleTuningData data, engine::CancelToken token) {
  // ApplyLivery takes the token for the loading picture from this same source, so it has to be
  // restarted before the new livery is asked for.
  engine::CancelToken mine = m_SetDataCts.Restart(token);
  if (mine.Cancelled()) co_return;
  // The services are set up once, by the first record that gets past the cancel check, and before
  // anything below uses them.
  if (!std::exchange(m_IsPrepared, true)) {
    SetupService.Initialize(*Vehicle);
    BodyKitsService.Initialize(*Vehicle);
    PaintingService.Initialize(*Vehicle);
  }
  // Compared before the move, since afterwards the old decals are gone from Data and the new ones
  // from the argument.
  const bool otherDecals = data.Decals != Data.Decals;
  Data = std::move(data);
  const auto& choices = *Vehicle->Cofiguraton->TuningConfig;
  const auto& start = *Vehicle->Cofiguraton->TuningDeafaultConfig;

  // An index without a colour leaves the paint as it is, whereas the windows below return to the
  // model's default and the neon goes out.
  if (auto* color = ElementAt(choices.BodyColors, Data.ColorBodyIndex)) PaintingService.SetColorBody(color->Value);
  ApplyLivery();
  if (auto* color = ElementAt(choices.WindowColors, Data.ColorWindowIndex))
    PaintingService.SetColorWindow(color->Value, Data.ColorWindowSaturation);
  else
    PaintingService.SetColorWindow(start.DefaultWindowColor, start.DefaultWindowColorSaturation);
  if (auto* wheel = ElementAt(choices.Wheels, Data.WheelIndex)) SetupService.SetWheels(*wheel);
  if (auto* color = ElementAt(choices.NeonColors, Data.ColorNeonIndex))
    PaintingService.SetColorNeon(color->Value);
  else
    PaintingService.DisableNeon();
  ApplyPlates();
  // Stands after the paint and the livery because a newly fitted spoiler is handed to
  // PaintingService at once.
  ApplySpoiler();
  if (auto* color = ElementAt(choices.SmokeColors, Data.SmokeColorIndex))
    PaintingService.SetColorSmoke(*Vehicle, color->Value);

  using enum TuningConstants::ESuspensionType;
  // The value for all wheels goes in first and those of the axles after it. WheelOffsetScale
  // already finds the new rims, as Data was replaced above.
  for (auto [size, type] :
       {std::pair(Data.WheelSizeOverall, All), {Data.WheelSizeFront, Front}, {Data.WheelSizeRear, Rear}})
    SetupService.SetWheelSize(size, type, WheelOffsetScale());
  SetupService.SetWheelAngle(Data.WheelAngleOverall, Data.WheelAngleFront, Data.WheelAngleRear);
  for (auto [height, type] : {std::pair(Data.SuspensionHeightOverall, All),
                              {Data.SuspensionHeightFront, Front},
                              {Data.SuspensionHeightRear, Rear}})
    SetupService.SetVehicleHeight(height, type);
  if (auto* horn = ElementAt(choices.BeepClips, Data.BeepIndex)) SetupService.SetClipBeep(horn->Value.Clip());
  // The livery's picture may still be loading now, since ShowLivery runs detached.
  IsInitialized = true;

  // The target is added only once a record is on the car. Later it is told to restore only when
  // the decals differ; those that came in through OverrideDecals are in Data already and cause no
  // second pass when the record comes back with them.
  if (auto* target = Get<VehicleLiveryTarget>(); !target)
    Object().Add<VehicleLiveryTarget>();
  else if (otherDecals)
    target->RestoreDecals();
}

// Rims that are not in the list give a default Vec3.
engine::Vec3 VehicleTuning::WheelOffsetScale() const {
  const auto* wheel = ElementAt(Vehicle->Cofiguraton->TuningConfig->Wheels, Data.WheelIndex);
  return wheel ? wheel->OffsetScale : engine::Vec3();
}

// The car keeps its looks for the few frames in which the picture is painted.
static engine::Task<void> ShowLivery(VehicleTuning& car, std::string name, float gloss, engine::CancelToken token) {
  // A car without an MpView counts as the player's own and gets the full size. The name and the
  // token are parameters by value because this coroutine goes on after ApplyLivery has returned.
  const bool isOthers = car.Vehicle->MpView && !car.Vehicle->MpView->IsMine();
  auto picture = LoadLivery(std::move(name), isOthers ? LiverySize / 2 : LiverySize);
  car.PaintingService.SetLivery(co_await picture.With(token), gloss);
  // Looked up after the wait, because the spoiler may have been fitted or exchanged while the
  // picture loaded. It is painted again since ApplySpoiler ran before this livery was there.
  if (car.BodyKitsService.Spoiler) car.PaintingService.SetColorBodyElements({car.BodyKitsService.Spoiler.get()});
}

void VehicleTuning::ApplyLivery() {
  const auto* livery = ElementAt(Vehicle->Cofiguraton->TuningConfig->Liveries, Data.LiveryIndex);
  // Set anew for every record, so a car that changes from a police livery to another one loses its
  // flashing lights below.
  m_IsPolice = livery && livery->IsPolice;
  if (livery)
    ShowLivery(*this, TuningConstants::LiveryPaths.at(livery->Value), livery->Gloss, m_SetDataCts.Token()).Detach();
  else
    PaintingService.SetLivery({}, 0);
  if (m_IsPolice)
    Vehicle->Lights->InitializePoliceFlashingLights(DataTransfer::CurrentMode() == SceneMode::Garage);
  else
    Vehicle->Lights->DisposePoliceFlashingLights();
  // Null takes the previous livery's theme back. This runs before ApplyPlates, which mounts the
  // plates.
  BodyKitsService.SetPlateTheme(livery ? livery->PlateTheme.get() : nullptr);
  // A livery without an object, or with one of another type, releases what the previous livery
  // brought along.
  if (auto* object = livery ? dynamic_cast<LiveryObject*>(livery->LiveryObject.get()) : nullptr)
    SetupService.SetLiveryObjectAsync(*object);
  else
    SetupService.ReleaseLiveryObject();
}

void VehicleTuning::ApplyPlates() {
  // Plates are left off for any of three reasons: the model does not allow them, the record says
  // they were removed, or the plate type has no path. The lookup uses find so that an unknown type
  // ends here and does not throw.
  auto path = TuningConstants::PlatePaths.find(Data.PlateType);
  bool none = !Vehicle->Cofiguraton->TuningDeafaultConfig->Permission.AllowPlate ||
              VehicleTuningDataHelper::IsRemovedPlate(Data, true) || path == TuningConstants::PlatePaths.end();
  if (none) return BodyKitsService.RemoveNumberPlates();
  BodyKitsService.SetPlates(*engine::Ref(engine::content.FindTemplate(path->second)));
  // The text follows SetPlates, as it belongs on the plates just mounted.
  BodyKitsService.SetPlateText(Data.PlateNumber, Data.PlateArea);
}

void VehicleTuning::ApplySpoiler() {
  const auto* spoiler = ElementAt(Vehicle->Cofiguraton->TuningConfig->Spoilers, Data.SpoilerIndex);
  if (!spoiler) return BodyKitsService.RemoveSpoiler();
  BodyKitsService.SetSpoiler(TuningConstants::SpoilerPaths.at(spoiler->Value), spoiler->TransformData);
  // Checked again because SetSpoiler may have left no spoiler.
  if (BodyKitsService.Spoiler) PaintingService.SetColorBodyElements({BodyKitsService.Spoiler.get()});
}

void VehicleTuning::KeepWithinLimits(VehicleTuningData& data) const {
  using Kelto::LiveryCreatorSystem::DecalDataUtility;
  data.TryFix(Vehicle->Cofiguraton.get());
  // Tests for finite numbers first, because NaN fails every comparison and would come through
  // std::clamp unchanged. Infinity also becomes the usual value: an infinite scale turns into 1,
  // not into the largest one. Finite numbers are cut and not wrapped, so a rotation of 400 ends at
  // 360 and not at 40.
  auto keep = [](std::initializer_list<float*> values, float least, float most, float usual) {
    for (float* value : values) *value = std::isfinite(*value) ? std::clamp(*value, least, most) : usual;
  };

  // Counted in characters and not in bytes, so that no character of several bytes is cut in half.
  constexpr size_t longestPlateText = 12;
  for (std::string* text : {&data.PlateNumber, &data.PlateArea})
    *text = engine::FromCharacters(engine::Characters(*text).substr(0, longestPlateText));

  // The minimum lets resize only shorten the list, never pad it with empty decals. Doing it first
  // spares the loop the surplus.
  data.Decals.resize(std::min(data.Decals.size(), size_t(VehicleLiveryTarget::MostDecals)));
  for (auto& decal : data.Decals) {
    keep({&decal.uvPosX, &decal.uvPosY}, 0, 1, 0);
    keep({&decal.rotation}, 0, 360, 0);
    keep({&decal.scale}, DecalDataUtility::SmallestScale, DecalDataUtility::LargestScale, 1);
  }
}

void VehicleTuning::OverrideData(VehicleTuningData data, bool lockData) {
  if (m_DataIsLocked) return;
  // The call that sets the lock is still applied itself; only the ones after it are turned away.
  // SetDataAsync does not ask for the lock.
  m_DataIsLocked = lockData;
  KeepWithinLimits(data);
  SetDataAsync(std::move(data), LifeToken()).Detach();
  // Listeners find the new record applied, but must not count on the livery's picture.
  OnOverrideTuning();
}

void VehicleTuning::RandomTuning(bool angleWheel, bool livery, bool suspension) {
  const auto& choices = *Vehicle->Cofiguraton->TuningConfig;
  const auto& start = *Vehicle->Cofiguraton->TuningDeafaultConfig;
  // Starting from -1 lets "none" come up as well; liveries, neon and spoilers use that, while
  // paint, windows, wheels and smoke need a real element.
  auto pick = [](const auto& list, int from = 0) { return engine::random.Range(from, int(list.size())); };
  VehicleTuningData data = Data;  // keeps the size of its wheels
  data.ColorBodyIndex = pick(choices.BodyColors);
  data.LiveryIndex = livery ? pick(choices.Liveries, -1) : -1;
  data.ColorWindowIndex = pick(choices.WindowColors);
  data.ColorWindowSaturation = engine::random.Range(start.MinWindowColorSaturation, start.MaxWindowColorSaturation);
  data.ColorNeonIndex = pick(choices.NeonColors, -1);
  data.WheelIndex = pick(choices.Wheels);
  data.SpoilerIndex = pick(choices.Spoilers, -1);
  // The static generator needs no manager instance, unlike the way FillIn obtains a plate.
  NumberPlateData plate = NumberPlateManager::GeneratePlateData(NumberPlateType::Simple);
  // A leading zero of the area is exchanged for another digit: with a draw of 4, "077" becomes
  // "477".
  if (plate.area[0] == '0') plate.area[0] = char('0' + engine::random.Range(1, 10));
  VehicleTuningDataHelper::SetNumberPlateData(data, plate);
  // Front, rear and overall are drawn separately, so the axles usually differ.
  for (float* angle : {&data.WheelAngleFront, &data.WheelAngleRear, &data.WheelAngleOverall})
    *angle = angleWheel ? engine::random.Range(start.MinWheelAngle, start.MaxWheelAngle) : start.DefaultWheelAngle;
  for (float* height : {&data.SuspensionHeightFront, &data.SuspensionHeightRear, &data.SuspensionHeightOverall})
    *height =
        suspension ? engine::random.Range(start.MinVehicleHeight, start.MaxVehicleHeight) : start.DefaultVehicleHeight;
  data.SmokeColorIndex = pick(choices.SmokeColors);
  data.BeepIndex = 0;
  data.Decals.clear();
  SetDataAsync(std::move(data), LifeToken()).Detach();
}

}  // namespace Drav::VehicleManagment
