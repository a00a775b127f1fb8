#include "app/panels/cheats.h"

#include <charconv>

#include "app/loader.h"
#include "app/services.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/game_settings.h"

namespace Kelto::Cheats {

using Drav::PlayerData;
using Drav::Data::GameData;
using engine::Translate;

DESCRIBE(CheatButtonBase) { FIELDS(_buttonPerform, _textDescription); }
DESCRIBE(CheatButtonCurrency) { FIELDS(_inputField, _currencyType, _operationType); }
DESCRIBE(CheatButtonResetProgress) {}
DESCRIBE(CheatButtonUnlockVehicles) {}
DESCRIBE(CheatsPanel) {
  FIELDS(_cheatsPanel, _buttonOpenCheats);
  FIELD(_settingPanel).Optional();
}

bool Cheats::Enabled() { return Kiv::GameSettings::CheatEnabled(); }

void Cheats::ChangeCurrency(CurrencyType type, OperationType operation, int value) {
  if (!Enabled()) return;
  Drav::Data::PlayerCurrency* currency = type == CurrencyType::Soft    ? &PlayerData::Money()
                                         : type == CurrencyType::Hard  ? &PlayerData::Crystals()
                                         : type == CurrencyType::Cards ? &PlayerData::Cards()
                                                                       : nullptr;
  if (!currency) return;
  if (operation == OperationType::Add)
    currency->Add(value, false);
  else if (!currency->TrySpend(value))
    currency->Set(0);
}

void Cheats::ResetProgress() {
  if (!Enabled()) return;
  GameData::Current().ClearAllSaves();
  GameData::Current().ForceSave();
  Drav::Loader::LoadGarage({.FadeIn = true});
}

void Cheats::UnlockVehicles() {
  if (!Enabled()) return;
  for (const std::string& id : Drav::services.VehicleIds())
    if (!id.empty()) PlayerData::PurchaseVehicle(id);
}

void CheatButtonBase::Init() {
  _buttonPerform->OnClick.Add(this, [this] { Perform(); });
}
void CheatButtonCurrency::Init() {
  CheatButtonBase::Init();
  _inputField->SetContentType(engine::ui::ContentType::Integer);
}
void CheatButtonCurrency::Perform() {
  const std::string& text = _inputField->Value();
  int value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc() && end == text.data() + text.size())
    Cheats::ChangeCurrency(_currencyType, _operationType, value);
}
static std::string CurrencyName(Cheats::CurrencyType currency) {
  if (currency == Cheats::CurrencyType::Cards) return "Карты";
  return Translate(currency == Cheats::CurrencyType::Hard ? "key_cheats_menu_hard" : "key_cheats_menu_soft");
}
void CheatButtonCurrency::OnEnable() {
  const bool adds = _operationType == Cheats::OperationType::Add;
  _textDescription->Show(Translate(adds ? "key_cheats_menu_add" : "key_cheats_menu_clear") + " " +
                         CurrencyName(_currencyType));
}

void CheatButtonResetProgress::OnEnable() { _textDescription->ShowTerm("key_cheats_menu_reset_progress"); }
void CheatButtonUnlockVehicles::Init() {
  CheatButtonBase::Init();
  _textDescription->Show("Unlock All Vehicles");
}

void CheatsPanel::OnCreate() {
  if (!Cheats::Enabled()) {
    engine::world.Destroy(&Object());
    return;
  }
  if (!_settingPanel) _settingPanel = Object().GetInParents<Drav::GameSettings::SettingPanel>();
  _buttonOpenCheats->OnClick.Add(this, &CheatsPanel::OnClickButtonCheats);
  for (CheatButtonBase* row : Object().GetAllInChildren<CheatButtonBase>()) row->Init();
  ShowCheatPanel(false);
  if (_settingPanel) _settingPanel->OnSelectTab.Add(this, &CheatsPanel::OnSelectSettingTab);
}

// The page and the settings' own pages exclude each other.
void CheatsPanel::ShowCheatPanel(bool show) {
  bool wasShown = _cheatsPanel->ActiveSelf();
  _cheatsPanel->SetActive(show);
  _buttonOpenCheats->SetSelected(show);
  if (!_settingPanel) return;
  if (show)
    _settingPanel->HideTabs();
  else if (wasShown)
    _settingPanel->SelectDefaultTab();
}

}  // namespace Kelto::Cheats
