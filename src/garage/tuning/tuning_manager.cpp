#include "garage/tuning/tuning_manager.h"

#include <algorithm>
#include <stdexcept>

#include "app/data_transfer.h"
#include "customisation/livery/editor_livery_painter.h"
#include "customisation/livery/livery_painter_manager.h"
#include "data/constants.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "data/vehicle_configuration_base.h"
#include "data/vehicle_tuning_configuration.h"
#include "economy/shop/no_money_panel.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "foundation/extensions.h"
#include "foundation/object_pool_system.h"
#include "foundation/ui/loading_resources_panel.h"
#include "foundation/ui/toast.h"
#include "garage/ratate_garage.h"
#include "garage/tuning/smoke_effect.h"
#include "garage/tuning/tuning_photos.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "platform/statwell.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/wheel.h"

namespace Drav::VehicleManagment::Tuning {

using Data::PlayerData;
using engine::Translate;
using Garage::UI::ButtonKey;
using Garage::UI::UiGarageController;
using Kelto::LiveryCreatorSystem::LiveryPainterManager;
using Kelto::ShopSystem::NoMoneyPanel;
using UI::ButtonData;
using UI::TuningSetButtonBase;

DESCRIBE(TuningManager) {
  FIELDS(ProtoformTuningSetColorButton, ProtoformTuningSetIconButton, ProtoformTuningSuspensionButton,
         ProtoformTuningSetNoneButton);
  FIELDS(m_PriceNoneButton, m_UnlockTypeNoneButton);
  FIELD(TuningDefaultPriceConfiguration).Optional();
  FIELD(m_SFXSource);
}

static bool IsRoomInBackground() {
  auto* lobby = engine::world.FindFirst<Garage::UI::IGarageLobby>();
  return lobby && lobby->IsRoomInBackground();
}

void TuningManager::InitializeLate() {
  auto* garage = EntryPoint::Get<UiGarageController>();
  m_Panel = garage && garage->PanelTuning ? garage->PanelTuning->Get<UI::TuningPanel>() : nullptr;
  if (!m_Panel) return;
  m_SetPanel = m_Panel->SetPanel;
  StartTuningPhotos();
  UniversalReward::OnGiveOutReward.Add(this, &TuningManager::ShowWon);
  m_SetPanel->Types->OnPicked.Add(this, [this](int index) { SelectedMenuType(m_Types[size_t(index)]); });
  m_SetPanel->ButtonApply->OnClick.Add(this, [this] { TryBuyTuning(); });
  UI::TuningConfigurator& sliders = *m_SetPanel->Configurator;
  for (auto* event : {&sliders.OnTint, &sliders.OnAngle, &sliders.OnHeight})
    event->Add(this, &TuningManager::SetTintingSliderChanged);
  sliders.OnSize.Add(this, &TuningManager::SetSizeSliderChanged);
  IsCarRepairShopFromMultiplayer = IsRoomInBackground();
  IsCarRepairShop = IsCarRepairShopFromMultiplayer || DataTransfer::IsCarRepairShop();
  if (IsCarRepairShop) garage->Click(ButtonKey::Tuning);
}

// ---- Kinds of tuning ----

void TuningManager::StartTuning() {
  if (!DataTransfer::IsCarRepairShop() && !IsRoomInBackground())
    IsCarRepairShop = IsCarRepairShopFromMultiplayer = false;
  auto* cars = EntryPoint::Get<Garage::VehicleManagment::VehicleManager>();
  m_CurrentVehicle = cars ? cars->CurrentVehicle.get() : nullptr;
  if (!m_CurrentVehicle) return engine::LogError("[TuningManager] there is no car to tune");
  m_CurrentVehicleId = m_CurrentVehicle->Id();
  RebuildMenuTypes();
  LoadTuning(m_Loading.Restart(LifeToken())).Detach();
}

// The pictures of all elements are made once in a scene, behind the overlay, so that the lists never stutter.
engine::Task<void> TuningManager::LoadTuning(engine::CancelToken token) {
  using Drav::UI::Common::LoadingResourcesPanel;
  if (AreTuningPhotosMade()) co_return;
  try {
    co_await LoadingResourcesPanel::ShowAsync(token);
    co_await MakeTuningPhotos(token, [](const char* term, float progress) {
      if (auto* overlay = LoadingResourcesPanel::Active()) overlay->SetProgress(Translate(term), progress);
    });
  } catch (const engine::Cancelled&) {
    engine::LogInfo("LoadTuning cancelled");
  } catch (const std::exception& error) {
    engine::LogError("{}", error.what());
  }
  LoadingResourcesPanel::Hide(token);
}

bool TuningManager::IsAllowedType(TuningType type) const {
  if (!m_CurrentVehicle->Cofiguraton->TuningDeafaultConfig->Permission.IsAllowed(type)) return false;
  if (type == TuningType::Upgrade) return engine::world.FindFirst<Garage::UI::IGarageUpgrade>() != nullptr;
  if (type == TuningType::Plate) {
    auto* garage = EntryPoint::Get<UiGarageController>();
    return garage && garage->NumberPlateTuningUI;
  }
  if (type == TuningType::Decals) return EntryPoint::Get<LiveryPainterManager>() != nullptr;
  return true;
}

void TuningManager::RebuildMenuTypes() {
  SelectedType = TuningType::None;
  m_Types.clear();
  for (TuningType type : TuningTypes)
    if (IsAllowedType(type)) m_Types.push_back(type);
  m_Panel->SetTextButtonApply(Translate(IsCarRepairShop ? "key_exit" : "key_garage"));
  m_SetPanel->ShowTypes();
  m_SetPanel->Types->Fill<UI::TuningMenuButton>(int(m_Types.size()), [this](UI::TuningMenuButton& button, int index) {
    button.Initialize(m_Types[size_t(index)]);
  });
}

void TuningManager::SelectedMenuType(TuningType type) {
  if (type == SelectedType) return;
  switch (type) {
    case TuningType::Plate: EntryPoint::Get<UiGarageController>()->NumberPlateTuningUI->Open(); return;
    case TuningType::Decals:
      return EntryPoint::Get<LiveryPainterManager>()->EditorPainter().SetTarget(
          m_CurrentVehicle->Object().GetInChildren<Kelto::LiveryCreatorSystem::LiveryTarget>());
    case TuningType::Upgrade: return EntryPoint::Get<UiGarageController>()->Click(ButtonKey::Upgrade);
    default: SelectType(type);
  }
}

// To where the elements will be seen.
static void TurnCamera(const Vehicle& car, TuningType type) {
  auto* camera = engine::world.FindFirst<RatateGarage>();
  if (!camera) return;
  auto look = [&](float yaw, float tilt) { camera->LookFrom(car.Object().Rotation(), yaw, tilt); };
  switch (type) {
    case TuningType::Spoiler:
    case TuningType::SmokeColor: return look(-35, 10);
    case TuningType::Disks:
    case TuningType::Suspension: return look(-78, 4);
    case TuningType::Neon: return look(-60, 6);
    case TuningType::BodyColor:
    case TuningType::Liveries:
    case TuningType::Tinting: return look(-130, 11);
    default: return;
  }
}

void TuningManager::SelectType(TuningType type) {
  ResetTuningToInstalled();
  ReleaseColorSmoke();
  if (m_SFXSource) m_SFXSource->Stop();
  SelectedType = type;
  TurnCamera(*m_CurrentVehicle, type);
  m_Panel->SetTextButtonApply(Translate("key_back"));
  m_SetPanel->ShowElements();
  m_SetPanel->SetTextHeader(TuningTypeExtensions::ToLocalizedString(type));
  RebuildSetButtons();
  m_SetPanel->SetTextDesc(GetTextDesc());
}

void TuningManager::SelectTypeButton(UI::TuningTypeButton& button) {
  if (m_SelectedTypeButton && m_SelectedTypeButton != &button) m_SelectedTypeButton->Deselect();
  m_SelectedTypeButton = button;
}

void TuningManager::BackButtonActionToMenu() {
  BackButtonAction();
  RebuildMenuTypes();
}
void TuningManager::BackButtonAction() {
  m_Loading.Cancel();
  SelectedType = TuningType::None;
  if (m_CurrentVehicle) ResetTuningToInstalled();
  Clear();
}
void TuningManager::Clear() {
  ClearSetButtons();
  ReleaseColorSmoke();
  if (m_SFXSource) m_SFXSource->Stop();
}

void TuningManager::ResetTuningToInstalled() {
  m_TuningData = m_InstalledTuningData = PlayerData::GetTuningData(*m_CurrentVehicle->Cofiguraton);
  m_CurrentVehicle->Tuning->SetDataAsync(m_TuningData, m_CurrentVehicle->LifeToken()).Detach();
}

// ---- Prices ----

int TuningManager::GetElementPrice(const LockedTuning& element, TuningType type) const {
  if (element.OverrideUnlockLogic) return element.Price;
  return TuningDefaultPriceConfiguration ? TuningDefaultPriceConfiguration->GetPrice(element, type)
                                         : TuningTypeExtensions::ToBasePrice(type);
}
TuningUnlockType TuningManager::GetElementUnlockType(const LockedTuning& element, TuningType type) const {
  if (element.OverrideUnlockLogic) return element.UnlockType;
  return TuningDefaultPriceConfiguration ? TuningDefaultPriceConfiguration->GetTuningUnlockType(element, type)
                                         : TuningTypeExtensions::ToBaseUnlockType(type);
}
int TuningManager::GetElementClanLevelRequirement(const LockedTuning& element, TuningType type) const {
  if (element.OverrideUnlockLogic) return element.ClanLevelRequirement;
  return TuningDefaultPriceConfiguration ? TuningDefaultPriceConfiguration->GetClanLevelRequirement(element, type) : 0;
}

// ---- The elements of one kind ----

int TuningManager::InstalledIndex(TuningType type) const {
  const VehicleTuningData& data = m_InstalledTuningData;
  switch (type) {
    case TuningType::BodyColor: return data.ColorBodyIndex;
    case TuningType::Liveries: return data.LiveryIndex;
    case TuningType::Tinting: return data.ColorWindowIndex;
    case TuningType::Neon: return data.ColorNeonIndex;
    case TuningType::Disks: return data.WheelIndex;
    case TuningType::Spoiler: return data.SpoilerIndex;
    case TuningType::SmokeColor: return data.SmokeColorIndex;
    case TuningType::Beep: return data.BeepIndex;
    case TuningType::Suspension: return PlayerData::GetInstalledSuspensionIndex(m_CurrentVehicleId);
    default: throw std::out_of_range("unknown type " + NameOf(type));
  }
}

// From the pool of the kind that shows such an element.
TuningSetButtonBase& TuningManager::MakeSetButton(ButtonData data) {
  const auto& choices = *m_CurrentVehicle->Cofiguraton->TuningConfig;
  auto make = [&](const auto& protoform, const auto&... look) -> TuningSetButtonBase& {
    auto& button = ObjectPoolSystem::Instantiate(*protoform, m_SetPanel->Content.get());
    button.Init(*this, data, look...);
    return button;
  };
  auto withIcon = [&](const auto& protoform, std::string path, const auto&... look) -> TuningSetButtonBase& {
    data.IconPath = std::move(path);
    return make(protoform, look...);
  };
  if (data.index < 0) return withIcon(ProtoformTuningSetNoneButton, TuningConstants::TUNING_NONE_BUTTON_ICON);
  const size_t i = size_t(data.index);
  const auto& color = ProtoformTuningSetColorButton;
  const auto& icon = ProtoformTuningSetIconButton;
  switch (SelectedType) {
    case TuningType::BodyColor: return make(color, choices.BodyColors[i].Value);
    case TuningType::Tinting: return make(color, choices.WindowColors[i].Value);
    case TuningType::Neon: return make(color, choices.NeonColors[i].Value);
    case TuningType::SmokeColor: return make(color, choices.SmokeColors[i].Value);
    case TuningType::Liveries: return withIcon(icon, TuningConstants::LiveryIconPaths.at(choices.Liveries[i].Value));
    case TuningType::Disks: return withIcon(icon, TuningConstants::WheelsIconPaths.at(choices.Wheels[i].Value));
    case TuningType::Spoiler: return withIcon(icon, TuningConstants::SpoilerIconsPaths.at(choices.Spoilers[i].Value));
    case TuningType::Beep: data.ShowUserIndex = true; return withIcon(icon, TuningConstants::BEEP_ICON_PATH);
    case TuningType::Suspension: {
      const TuningConstants::ESuspensionType mode = choices.Suspension[i].Value;
      data.TuningType = TuningType::None;
      data.IsPurchased |= mode == TuningConstants::ESuspensionType::Reset;
      return withIcon(ProtoformTuningSuspensionButton, TuningConstants::SuspensionIconsPaths.at(mode), mode,
                      ESuspensionTypeExtensions::ToLocalizedString(mode));
    }
    default: throw std::out_of_range("unknown type " + NameOf(SelectedType));
  }
}

void TuningManager::ClearSetButtons() {
  m_SetPanel->Configurator->Close();
  m_Selected = m_Installed = nullptr;
  for (auto& button : std::exchange(m_SetButtons, {})) button->Object().SetActive(false);
}

static bool CanHaveNone(TuningType type) {
  return type == TuningType::Liveries || type == TuningType::Tinting || type == TuningType::Neon ||
         type == TuningType::Spoiler;
}

void TuningManager::RebuildSetButtons() {
  const auto& choices = *m_CurrentVehicle->Cofiguraton->TuningConfig;
  const auto& start = *m_CurrentVehicle->Cofiguraton->TuningDeafaultConfig;
  std::vector<ButtonData> datas;
  for (const LockedTuning* element : choices.GetElements(SelectedType)) {
    ButtonData data;
    data.index = int(datas.size());
    data.IsPurchased = PlayerData::GetTuningPurchasedElement(m_CurrentVehicleId, SelectedType, data.index, false);
    data.Price = GetElementPrice(*element, SelectedType);
    data.UnlockType = GetElementUnlockType(*element, SelectedType);
    data.ClanLevelRequirement = GetElementClanLevelRequirement(*element, SelectedType);
    data.TuningType = SelectedType;
    datas.push_back(std::move(data));
  }
  if (SelectedType == TuningType::Liveries) std::ranges::reverse(datas);  // the newest first
  int installed = InstalledIndex(SelectedType);
  if (SelectedType != TuningType::Suspension) datas = SortDatas(std::move(datas), installed);
  std::ranges::stable_partition(datas, [=](const ButtonData& data) { return data.index == installed; });
  if (CanHaveNone(SelectedType))
    datas.insert(datas.begin(), {.Price = m_PriceNoneButton, .UnlockType = m_UnlockTypeNoneButton});

  ClearSetButtons();
  for (const ButtonData& data : datas) {
    TuningSetButtonBase& button = MakeSetButton(data);
    button.SetSiblingIndex(int(m_SetButtons.size()));
    m_SetButtons.push_back(button);
    if (data.index != installed) continue;
    button.Select();
    button.Install();
    m_Selected = m_Installed = button;
  }
  m_SetPanel->RebuildButtonApply(true, 0, TuningUnlockType::Free);

  UI::TuningConfigurator& sliders = *m_SetPanel->Configurator;
  sliders.TintingSlider->SetRange(start.MinWindowColorSaturation, start.MaxWindowColorSaturation, false);
  sliders.SetupSizeSlider->SetRange(start.MinWheelSize, start.MaxWheelSize, false);
  sliders.SetupAngleSlider->SetRange(start.MinWheelAngle, start.MaxWheelAngle, false);
  sliders.SetupHeightSlider->SetRange(start.MinVehicleHeight, start.MaxVehicleHeight, false);
  if (SelectedType == TuningType::Tinting && installed >= 0) sliders.OpenTinting(*m_CurrentVehicle);
  if (auto* mode = dynamic_cast<UI::TuningSuspensionButton*>(m_Selected.get())) SelectSuspensionButton(*mode, false);
  sliders.InitilizeConfigurator(m_InstalledTuningData);
}

// A reward may have brought elements of the list that is open.
void TuningManager::ShowWon() {
  for (auto& button : m_SetButtons) {
    if (button->Index() < 0 || button->IsPurchased() ||
        !PlayerData::GetTuningPurchasedElement(m_CurrentVehicleId, SelectedType, button->Index(), false))
      continue;
    button->MarkAsPurchased();
    if (button->IsSelected && !button->IsInstalled && button->IsPurchased())
      m_SetPanel->RebuildButtonApply(false, 0, TuningUnlockType::Free);
    m_SetPanel->SetTextDesc(GetTextDesc());
  }
}

std::vector<ButtonData> TuningManager::SortDatas(std::vector<ButtonData> datas, int indexSelected) {
  std::vector<ButtonData> sorted, money, crystals, clan;
  auto take = [&](auto&& wanted, std::vector<ButtonData>& into) {
    std::ranges::copy_if(datas, std::back_inserter(into),
                         [&](const ButtonData& data) { return data.index != indexSelected && wanted(data); });
  };
  std::ranges::copy_if(datas, std::back_inserter(sorted),
                       [&](const ButtonData& data) { return indexSelected >= 0 && data.index == indexSelected; });
  auto of = [](TuningUnlockType type) { return [type](const ButtonData& data) { return data.UnlockType == type; }; };
  for (TuningUnlockType type :
       {TuningUnlockType::InRewardChain, TuningUnlockType::WheelOfFortune, TuningUnlockType::Free})
    take(of(type), sorted);
  take(of(TuningUnlockType::BuyByMoney), money);
  take(of(TuningUnlockType::BuyByCrystal), crystals);
  take(of(TuningUnlockType::ClanLevel), clan);
  std::ranges::stable_sort(money, {}, &ButtonData::Price);
  std::ranges::stable_sort(crystals, {}, &ButtonData::Price);
  std::ranges::stable_sort(clan, {}, &ButtonData::ClanLevelRequirement);

  size_t run =
      crystals.empty() ? money.size() : std::min<size_t>((money.size() + crystals.size() - 1) / crystals.size(), 3);
  for (size_t m = 0, c = 0; m < money.size() || c < crystals.size();) {
    for (size_t i = 0; i < run && m < money.size(); ++i) sorted.push_back(money[m++]);
    if (c < crystals.size()) sorted.push_back(crystals[c++]);
  }
  sorted.insert(sorted.end(), clan.begin(), clan.end());
  for (size_t i = 0; i < sorted.size(); ++i) sorted[i].SiblingIndex = int(i);
  return sorted;
}

std::string TuningManager::GetDescButton(const TuningSetButtonBase& button) const {
  if (button.IsInstalled) return Translate("key_used");
  if (button.IsPurchased()) return "";
  if (button.Index() < 0) return Translate("key_reset");
  switch (button.UnlockType()) {
    case TuningUnlockType::Free: return "";
    case TuningUnlockType::BuyByMoney: return "<sprite name=Soft>" + IntExtensions::ToNumberString(button.Price());
    case TuningUnlockType::BuyByCrystal: return "<sprite name=Hard>" + IntExtensions::ToNumberString(button.Price());
    case TuningUnlockType::ClanLevel:
    case TuningUnlockType::InRewardChain:
    case TuningUnlockType::WheelOfFortune: return Translate("key_get");
  }
  throw std::out_of_range(fmt::format("Unknown unlock type {}", int(button.UnlockType())));
}

engine::Color TuningManager::GetFrameColor(const TuningSetButtonBase& button) const {
  using Constants::GameConstants;
  if (button.IsInstalled || button.IsPurchased()) return GameConstants::TUNING_BUTTON_FRAME_COLOR_INSTALLED;
  switch (button.UnlockType()) {
    case TuningUnlockType::Free: return GameConstants::TUNING_BUTTON_FRAME_COLOR_CHANGE;
    case TuningUnlockType::BuyByMoney: return GameConstants::TUNING_BUTTON_FRAME_COLOR_MONEY;
    default: return GameConstants::TUNING_BUTTON_FRAME_COLOR_CRYSTALS;
  }
}

std::string TuningManager::GetUserIndex(const TuningSetButtonBase& button) const {
  return std::to_string(m_CurrentVehicle->Cofiguraton->TuningConfig->GetElementLength(button.Type()) - button.Index());
}

std::string TuningManager::GetTextDesc() const {
  auto real = [](const auto& button) { return button->Index() >= 0; };
  auto ours = [&](const auto& button) {
    return real(button) && (button->IsPurchased() || button->UnlockType() == TuningUnlockType::Free);
  };
  return engine::FormatText(Translate("key_available_{0}_{1}"), std::ranges::count_if(m_SetButtons, ours),
                            std::ranges::count_if(m_SetButtons, real));
}

// ---- Trying and buying ----

void TuningManager::SelectSetButton(TuningSetButtonBase& button) {
  if (m_Selected && m_Selected != &button) m_Selected->Deselect();
  m_Selected = button;
  m_SetPanel->RebuildButtonApply(button.IsInstalled, button.Price(),
                                 button.IsPurchased() ? TuningUnlockType::Free : button.UnlockType());
  m_SetPanel->Configurator->InitilizeConfigurator(m_InstalledTuningData);
  ApplyTuning(true);
}

void TuningManager::SelectSuspensionButton(UI::TuningSuspensionButton& button, bool selectSetbutton) {
  m_SetPanel->Configurator->OpenSetup(*m_CurrentVehicle, button.Type);
  if (selectSetbutton) SelectSetButton(button);
}

// What is ours and fitted can be fitted anew.
void TuningManager::SetTintingSliderChanged() {
  if (IsSelectedInstalled() && m_Selected->IsPurchased())
    m_SetPanel->RebuildButtonApply(false, 0, TuningUnlockType::Free);
}

void TuningManager::SetSizeSliderChanged() {
  if (!m_Selected) return;
  m_Selected->Remove();
  m_SetPanel->RebuildButtonApply(false, m_Selected->Price(), m_Selected->UnlockType());
}

bool TuningManager::Pay(const TuningSetButtonBase& button) {
  auto& currency = button.UnlockType() == TuningUnlockType::BuyByCrystal ? PlayerData::Crystals() : PlayerData::Money();
  if (button.Price() <= 0 || currency.TrySpend(button.Price())) return true;
  Toast::Show(Translate("key_insufficient_funds"));
  NoMoneyPanel::Display(currency);
  return false;
}

// Leads to where an element that isn't sold can be earned.
static void OpenUnlockPanel(TuningUnlockType type) {
  auto* garage = EntryPoint::Get<Garage::UI::UiGarageController>();
  if (!garage) return;
  auto panel = garage->WheelOfFortune;
  if (type == TuningUnlockType::InRewardChain) panel = garage->CascadeOfferPanel;
  if (type == TuningUnlockType::ClanLevel) panel = garage->ClanPanel;
  if (panel) panel->Open();
}

void TuningManager::TryBuyTuning() {
  if (!m_Selected) return;
  const TuningSetButtonBase& button = *m_Selected;
  bool bought = false;
  if (!button.IsPurchased()) {
    switch (button.UnlockType()) {
      case TuningUnlockType::Free: bought = true; break;
      case TuningUnlockType::BuyByMoney:
      case TuningUnlockType::BuyByCrystal:
        if (!Pay(button)) return;
        bought = true;
        break;
      default:  // won elsewhere
        if (IsCarRepairShop) return;
        OpenUnlockPanel(button.UnlockType());
        return OnSelectAnyTuning(button.Type());
    }
  }
  ApplyTuning(false);
  if (bought) StatwellSender::SendEvent("tuning_buy");
  (bought ? OnBuyAnyTuning : OnSelectAnyTuning)(button.Type());
  m_SetPanel->SetTextDesc(GetTextDesc());
}

void TuningManager::ApplyTuning(bool preview) {
  if (SelectedType == TuningType::None || !m_Selected) return;
  if (m_SFXSource) m_SFXSource->Stop();
  WriteSelected(preview);
  if (!preview) {
    TuningSetButtonBase& button = *m_Selected;
    if (m_Installed) m_Installed->Remove();
    m_Installed = button;
    button.Install();
    PlayerData::SetTuningData(m_CurrentVehicleId, m_TuningData);
    if (button.UnlockType() != TuningUnlockType::ClanLevel)
      PlayerData::SetTuningPurchasedElement(m_CurrentVehicleId, SelectedType, button.Index(), true);
    if (button.Index() >= 0) button.MarkAsPurchased();
    m_SetPanel->RebuildButtonApply(true, 0, TuningUnlockType::Free);
    m_InstalledTuningData = m_TuningData;
  }
  m_CurrentVehicle->Tuning->SetDataAsync(m_TuningData, LifeToken()).Detach();
}

void TuningManager::WriteSelected(bool preview) {
  const int index = m_Selected->Index();
  UI::TuningConfigurator& sliders = *m_SetPanel->Configurator;
  switch (SelectedType) {
    case TuningType::BodyColor: m_TuningData.ColorBodyIndex = index; break;
    case TuningType::Liveries: m_TuningData.LiveryIndex = index; break;
    case TuningType::Tinting:
      m_TuningData.ColorWindowIndex = index;
      m_TuningData.ColorWindowSaturation = sliders.TintingSlider->Value();
      index < 0 ? sliders.Close() : sliders.OpenTinting(*m_CurrentVehicle);
      break;
    case TuningType::Neon: m_TuningData.ColorNeonIndex = index; break;
    case TuningType::Disks: m_TuningData.WheelIndex = index; break;
    case TuningType::Spoiler: m_TuningData.SpoilerIndex = index; break;
    case TuningType::Suspension:
      PlayerData::SetInstalledSuspensionIndex(m_CurrentVehicleId, index);
      ApplyTuningSuspension(sliders.SuspensionType, preview);
      break;
    case TuningType::SmokeColor:
      ReleaseColorSmoke();
      if (preview) ShowColorSmokeEffect(m_CurrentVehicle->Cofiguraton->TuningConfig->SmokeColors[size_t(index)].Value);
      m_TuningData.SmokeColorIndex = index;
      break;
    case TuningType::Beep:
      m_SFXSource->clip(m_CurrentVehicle->Cofiguraton->TuningConfig->BeepClips[size_t(index)].Value.Clip());
      m_SFXSource->Play();
      m_TuningData.BeepIndex = index;
      break;
    default: throw std::out_of_range("Unknown type: " + NameOf(SelectedType));
  }
}

void TuningManager::ApplyTuningSuspension(TuningConstants::ESuspensionType mode, bool preview) {
  using enum TuningConstants::ESuspensionType;
  const auto& start = *m_CurrentVehicle->Cofiguraton->TuningDeafaultConfig;
  const UI::TuningConfigurator& sliders = *m_SetPanel->Configurator;
  float size = sliders.SetupSizeSlider->Value(), angle = sliders.SetupAngleSlider->Value();
  float height = sliders.SetupHeightSlider->Value();
  m_TuningData = m_InstalledTuningData;
  VehicleTuningData& data = m_TuningData;
  if (mode == Reset) {
    data.WheelSizeOverall = data.WheelSizeFront = data.WheelSizeRear = start.DefaultWheelSize;
    data.WheelAngleOverall = data.WheelAngleFront = data.WheelAngleRear = start.DefaultWheelAngle;
    data.SuspensionHeightOverall = data.SuspensionHeightFront = data.SuspensionHeightRear = start.DefaultVehicleHeight;
  } else if (mode == All) {
    data.WheelSizeOverall = data.WheelSizeFront = data.WheelSizeRear = size;
    data.WheelAngleOverall = angle;
    data.SuspensionHeightOverall = data.SuspensionHeightFront = data.SuspensionHeightRear = height;
  } else {
    (mode == Front ? data.WheelSizeFront : data.WheelSizeRear) = size;
    (mode == Front ? data.WheelAngleFront : data.WheelAngleRear) = angle;
    (mode == Front ? data.SuspensionHeightFront : data.SuspensionHeightRear) = height;
  }
  if (!preview) GameData::Current().SetBool("is_modified_suspension", mode != Reset);
}

// ---- Tyre smoke ----

void TuningManager::ShowColorSmokeEffect(const engine::Color& color) {
  engine::SceneObject* protoform = engine::content.FindTemplate(TuningConstants::SMOKE_EFFECT_PATH);
  if (!protoform) return;
  for (auto& wheel : m_CurrentVehicle->CarController->Wheels) {
    if (!wheel || wheel->ForwardWheel || !wheel->WheelView || !wheel->WheelView->FirstChild()) continue;
    auto* effect = ObjectPoolSystem::Instantiate(*protoform).Get<SmokeEffect>();
    effect->ShowEffect(*wheel->WheelView->FirstChild(), color, 0);  // the view itself is turned by the simulation
    m_SmokeEffects.push_back(effect);
  }
}
void TuningManager::ReleaseColorSmoke() {
  for (auto& effect : std::exchange(m_SmokeEffects, {})) {
    if (!effect) continue;
    effect->HideEffect();
    ObjectPoolSystem::Disable(&effect->Object());
  }
}

}  // namespace Drav::VehicleManagment::Tuning
