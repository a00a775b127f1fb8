#include "garage/livery/decal_installation.h"

#include "data/player_data.h"
#include "economy/shop/no_money_panel.h"
#include "engine/text/localization.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/ui_garage_controller.h"

namespace Kelto::LiveryCreatorSystem {

using Drav::Data::PlayerData;
using Kelto::ShopSystem::NoMoneyPanel;

DESCRIBE(PainerSlotsPanelButtonAction) {
  FIELDS(_textAction, _graphicsAction, _textInstall, _textLockedByAchievement, _textLockedByIAP,
         _textLockedByWheelOfFortune, _textNoClan, _textInsufficientClanLevel);
  FIELDS(_colorCanInstall, _colorCantInstall, _colorBuyForSoft, _colorBuyForHard, _colorBuyForCurrency);
  d.Needs<ui::Button>();
}

InstallationData InstallationData::Of(const std::vector<int>& decalIDs, const LiveryPainterManager& manager) {
  using enum InstallationBlocker;
  if (decalIDs.empty()) return {NothingToInstall};
  InstallationData data;
  auto block = [&](InstallationBlocker one) { data.blocker = InstallationBlocker(int(data.blocker) | int(one)); };
  const DecalsAvailableChecker& checker = manager.AvailableChecker();
  for (int id : decalIDs) {
    const LiveryDecalConfig* config = manager.TryGetDecalConfig(id);
    if (!config || checker.IsDecalAvailable(config)) continue;  // unknown ones come from other versions' saves
    switch (config->PurchaseType()) {
      case DecalPurchaseType::CurrencySoft: data.costSoft += config->Price(); break;
      case DecalPurchaseType::CurrencyHard: data.costHard += config->Price(); break;
      case DecalPurchaseType::Achievement: block(LockedByAchievement); break;
      case DecalPurchaseType::WheelOfFortune: block(LockedByWheelOfFortune); break;
      case DecalPurchaseType::IAP: block(LockedByIAP); break;
      case DecalPurchaseType::ClanLevel: block(checker.IsInClan() ? InsufficientClanLevel : NoClan); break;
      default:
        engine::LogError("[LiveryCreatorSystem] Unknown Decal!!! Purchase Type: {}", int(config->PurchaseType()));
    }
  }
  if (!PlayerData::Money().EnoughValue(data.costSoft)) block(NotEnoughSoftCurrency);
  if (!PlayerData::Crystals().EnoughValue(data.costHard)) block(NotEnoughHardCurrency);
  return data;
}

void PainerSlotsPanelButtonAction::Init(std::function<void()> callback) {
  Get<ui::Button>()->OnClick.Add(this, std::move(callback));
}

bool PainerSlotsPanelButtonAction::ShouldHideButton(const InstallationData& data) {
  return data.blocker == InstallationBlocker::NothingToInstall;
}

void PainerSlotsPanelButtonAction::UpdateButtonAction(const InstallationData& data) {
  Object().SetActive(!ShouldHideButton(data));
  if (ShouldHideButton(data)) return;
  Get<ui::Button>()->SetFace(data.CanInstall() ? "main" : "other");
  Get<ui::Button>()->IsFree = !data.HasCost();
  ApplyButtonDisplay(GetButtonDisplayData(data));
}

void PainerSlotsPanelButtonAction::ApplyButtonDisplay(const ButtonDisplayData& displayData) {
  _textAction->Show(displayData.text);
  _textAction->SetColor(displayData.color);
  for (auto& graphic : _graphicsAction) graphic->SetColor(displayData.color);
}

ButtonDisplayData PainerSlotsPanelButtonAction::GetButtonDisplayData(const InstallationData& data) const {
  using enum InstallationBlocker;
  if (data.HasCost()) return {BuildCostText(data), data.CanInstall() ? GetCostColor(data) : _colorCantInstall};
  if (data.CanInstall()) return {_textInstall.ToString(), _colorCanInstall};
  for (auto [blocker, text] : {std::pair(LockedByAchievement, &_textLockedByAchievement),
                               {LockedByIAP, &_textLockedByIAP},
                               {LockedByWheelOfFortune, &_textLockedByWheelOfFortune},
                               {NoClan, &_textNoClan},
                               {InsufficientClanLevel, &_textInsufficientClanLevel}})
    if (data.Has(blocker)) return {text->ToString(), _colorCantInstall};
  return {"ERROR", _colorCantInstall};
}

std::string PainerSlotsPanelButtonAction::BuildCostText(const InstallationData& data) {
  std::string text;
  auto add = [&](int cost, const char* currency, InstallationBlocker lack) {
    if (cost < 1) return;
    std::string amount = Drav::TextLocalizePresets::GetCurrencyValueText(cost, currency);
    if (!text.empty()) text += ' ';
    text += data.Has(lack) ? Drav::TextHelper::MarkupColorText(amount, engine::Color{1, 0, 0}) : amount;
  };
  add(data.costSoft, "Soft", InstallationBlocker::NotEnoughSoftCurrency);
  add(data.costHard, "Hard", InstallationBlocker::NotEnoughHardCurrency);
  return text;
}

ui::Tint PainerSlotsPanelButtonAction::GetCostColor(const InstallationData& data) const {
  const bool soft = data.costSoft > 0 && !data.Has(InstallationBlocker::NotEnoughSoftCurrency);
  const bool hard = data.costHard > 0 && !data.Has(InstallationBlocker::NotEnoughHardCurrency);
  return soft && hard ? _colorBuyForCurrency : soft ? _colorBuyForSoft : hard ? _colorBuyForHard : _colorCanInstall;
}

void InstallationBlockerPanelOpener::Init(Drav::UI::BasePanel& view) {
  _garage = Drav::EntryPoint::Get<Drav::Garage::UI::UiGarageController>();
  for (auto& panel : {_garage->WheelOfFortune, _garage->ShopMainPanel, _garage->AchievementsPanel, _garage->ClanPanel})
    _closings += panel->OnClose.Add(&view, [this, &view] {
      if (view.IsOpen()) OnNeedUpdateDisplayedDecals();
    });
}

void InstallationBlockerPanelOpener::TryOpenPanel(InstallationBlocker blocker) const {
  using enum InstallationBlocker;
  using Drav::Garage::UI::UiGarageController;
  auto open = [this](engine::Ref<Drav::UI::BasePanel> UiGarageController::* panel) { ((*_garage).*panel)->Open(); };
  switch (blocker) {
    case NotEnoughSoftCurrency:
    case NotEnoughHardCurrency:
      NoMoneyPanel::Display(blocker == NotEnoughSoftCurrency ? PlayerData::Money() : PlayerData::Crystals());
      return;
    case LockedByAchievement: return open(&UiGarageController::AchievementsPanel);
    case LockedByIAP: return open(&UiGarageController::ShopMainPanel);
    case LockedByWheelOfFortune: return open(&UiGarageController::WheelOfFortune);
    case NoClan:
    case InsufficientClanLevel: return open(&UiGarageController::ClanPanel);
    default: return;
  }
}

}  // namespace Kelto::LiveryCreatorSystem
