// How the tuning shop lists the elements of one kind: their buttons, their order and their captions.
#include <algorithm>
#include <stdexcept>

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/object_pool_system.h"
#include "garage/tuning/tuning_kinds.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/tuning/tuning_prices.h"
#include "vehicle/vehicle.h"

namespace Drav::VehicleManagment::Tuning {

using Data::PlayerData;
using engine::Translate;
using UI::ButtonData;
using UI::TuningSetButtonBase;

int TuningManager::InstalledIndex(TuningType type) const {
  auto fitted = TuningKind::Of(type).Fitted;
  return fitted ? m_InstalledTuningData.*fitted : PlayerData::GetInstalledSuspensionIndex(m_CurrentVehicleId);
}

// Takes the button from the pool for such elements: colours, pictures, the suspension, or none.
TuningSetButtonBase& TuningManager::MakeSetButton(ButtonData data) {
  auto make = [&](const auto& protoform, const auto&... look) -> TuningSetButtonBase& {
    auto& button = ObjectPoolSystem::Instantiate(*protoform, m_SetPanel->Content.get());
    button.Init(*this, data, look...);
    return button;
  };
  if (data.index < 0) {
    data.IconPath = TuningConstants::TUNING_NONE_BUTTON_ICON;
    return make(ProtoformTuningSetNoneButton);
  }
  const auto& choices = *m_CurrentVehicle->Cofiguraton->TuningConfig;
  const TuningKind& kind = TuningKind::Of(SelectedType);
  const size_t i = size_t(data.index);
  if (kind.Colors) return make(ProtoformTuningSetColorButton, (choices.*kind.Colors)[i].Value);
  data.IconPath = kind.Icon(choices, i);
  data.ShowUserIndex = SelectedType == TuningType::Beep;  // they all have the same picture
  if (SelectedType != TuningType::Suspension) return make(ProtoformTuningSetIconButton);
  const TuningConstants::ESuspensionType mode = choices.Suspension[i].Value;
  data.TuningType = TuningType::None;
  data.IsPurchased |= mode == TuningConstants::ESuspensionType::Reset;
  return make(ProtoformTuningSuspensionButton, mode, ESuspensionTypeExtensions::ToLocalizedString(mode));
}

void TuningManager::ClearSetButtons() {
  m_SetPanel->Configurator->Close();
  m_SelectedSetButton = m_InstalledSetButton = nullptr;
  for (auto& button : std::exchange(m_TuningSetButtons, {})) button->Object().SetActive(false);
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
  if (TuningKind::Of(SelectedType).CanHaveNone)
    datas.insert(datas.begin(), {.Price = m_PriceNoneButton, .UnlockType = m_UnlockTypeNoneButton});

  ClearSetButtons();
  for (const ButtonData& data : datas) {
    TuningSetButtonBase& button = MakeSetButton(data);
    button.SetSiblingIndex(int(m_TuningSetButtons.size()));
    m_TuningSetButtons.push_back(button);
    if (data.index != installed) continue;
    button.Select();
    button.Install();
    m_SelectedSetButton = m_InstalledSetButton = button;
  }
  m_SetPanel->RebuildButtonApply(true, 0, TuningUnlockType::Free);

  UI::TuningConfigurator& sliders = *m_SetPanel->Configurator;
  sliders.TintingSlider->SetRange(start.MinWindowColorSaturation, start.MaxWindowColorSaturation, false);
  sliders.SetupSizeSlider->SetRange(start.MinWheelSize, start.MaxWheelSize, false);
  sliders.SetupAngleSlider->SetRange(start.MinWheelAngle, start.MaxWheelAngle, false);
  sliders.SetupHeightSlider->SetRange(start.MinVehicleHeight, start.MaxVehicleHeight, false);
  if (SelectedType == TuningType::Tinting && installed >= 0) sliders.OpenTinting(*m_CurrentVehicle);
  if (auto* mode = dynamic_cast<UI::TuningSuspensionButton*>(m_SelectedSetButton.get()))
    SelectSuspensionButton(*mode, false);
  sliders.InitilizeConfigurator(m_InstalledTuningData);
}

// A reward may have brought elements of the list that is open.
void TuningManager::ShowWon() {
  for (auto& button : m_TuningSetButtons) {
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
    case TuningUnlockType::BuyByMoney:
    case TuningUnlockType::BuyByCrystal: return PriceOf(button.Price(), button.UnlockType()).GroupedText();
    case TuningUnlockType::ClanLevel:
    case TuningUnlockType::InRewardChain:
    case TuningUnlockType::WheelOfFortune: return Translate("key_get");
  }
  throw std::out_of_range(fmt::format("Unknown unlock type {}", int(button.UnlockType())));
}

engine::Color TuningManager::GetFrameColor(const TuningSetButtonBase& button) const {
  const bool isHis = button.IsInstalled || button.IsPurchased();
  return isHis ? GameConstants::TUNING_BUTTON_FRAME_COLOR_INSTALLED : FrameColorOf(button.UnlockType());
}

std::string TuningManager::GetUserIndex(const TuningSetButtonBase& button) const {
  return std::to_string(m_CurrentVehicle->Cofiguraton->TuningConfig->GetElementLength(button.Type()) - button.Index());
}

std::string TuningManager::GetTextDesc() const {
  auto real = [](const auto& button) { return button->Index() >= 0; };
  auto ours = [&](const auto& button) {
    return real(button) && (button->IsPurchased() || button->UnlockType() == TuningUnlockType::Free);
  };
  std::string text =
      engine::FormatText(Translate("key_available_{0}_{1}"), std::ranges::count_if(m_TuningSetButtons, ours),
                         std::ranges::count_if(m_TuningSetButtons, real));
  if (SelectedType == TuningType::BodyColor && m_InstalledTuningData.LiveryIndex >= 0)
    text += ". " + Translate("paint_below_livery");  // no paint would show a difference
  return text;
}

}  // namespace Drav::VehicleManagment::Tuning
