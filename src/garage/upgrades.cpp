#include "garage/upgrades.h"

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "garage/garage_events.h"
#include "garage/ratate_garage.h"
#include "garage/vehicle_manager.h"
#include "garage/vehicle_selection.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehicle_upgrade.h"

namespace Drav::Garage::Upgrade {

using engine::Translate;

namespace UI {
DESCRIBE(UpgradeButtonPanel) { FIELDS(m_TextIcon, m_TextTitle, m_TextCurrentValue, m_TextNextValue, m_Level); }
DESCRIBE(UpgradePanel) {
  FIELDS(Content, ButtonUse, m_TextApply);
  METHOD(Back);
}
void UpgradePanel::Back() { engine::world.FindFirst<UpgradeManager>()->ReleaseUpgradePanel(); }
}  // namespace UI
DESCRIBE(UpgradeManager) { FIELD(m_Panel); }

static constexpr UpgradeType s_UpgradeTypes[] = {UpgradeType::EngineNitro, UpgradeType::EngineFuel,
                                                 UpgradeType::Health};

static const char* KnownUpgrade(UpgradeType type, std::initializer_list<const char*> texts) {
  if (size_t(type) < texts.size()) return texts.begin()[size_t(type)];
  throw std::out_of_range(fmt::format("[UpgradeTypeExtensions] Upgrade type {} not found", int(type)));
}
std::string UpgradeTypeExtensions::GetLocalizedName(UpgradeType type) {
  return Translate(KnownUpgrade(type, {"key_nitro_tank", "key_fuel_tank", "key_vehicle_durability"}));
}
const char* UpgradeTypeExtensions::GetIconUpgrade(UpgradeType type) {
  return KnownUpgrade(type, {"#bolt", "#fuel", "#shield"});
}

void UI::UpgradeButtonPanel::Show(UpgradeType type, const Data::UpgradeConfig& config, int level, bool selected) {
  bool max = config.IsMax(type, level);
  m_TextIcon->ShowWords(UpgradeTypeExtensions::GetIconUpgrade(type));
  m_TextTitle->Show(UpgradeTypeExtensions::GetLocalizedName(type));
  m_TextCurrentValue->Show(config.GetValueString(type, config.ClampIndex(type, level)));
  m_TextNextValue->Show(max ? Translate("key_max") : "<icon=right> " + config.GetValueString(type, level + 1));
  m_Level->Set(std::min(level, config.GetLength(type) - 1), config.GetLength(type) - 1);
  Get<engine::ui::Button>()->SetSelected(selected);
}

void UpgradeManager::Initialize() {
  GarageEvents::OnChangeVehicle.Add(this, [this](Drav::VehicleManagment::Vehicle*) {
    if (m_Panel->IsOpen()) Rebuild();
  });
  m_Panel->ButtonUse->OnClick.Add(this, &UpgradeManager::ClickUpgrade);
  m_Panel->Content->OnPicked.Add(this, [this](int index) { SelectType(s_UpgradeTypes[index]); });
}

Drav::VehicleManagment::Vehicle* UpgradeManager::Car() const {
  auto* manager = EntryPoint::Get<VehicleManagment::VehicleManager>();
  return manager ? manager->CurrentVehicle.get() : nullptr;
}
Drav::VehicleManagment::ServiceUpgrade* UpgradeManager::Service() const {
  auto* car = Car();
  return car && car->VehicleUpgrade ? car->VehicleUpgrade->Service.get() : nullptr;
}
bool UpgradeManager::IsMaxLevel(UpgradeType type) const { return !Service() || Service()->IsMaxLevel(type); }

void UpgradeManager::ShowUpgradePanel() {
  if (m_Panel->IsOpen() || !Service()) return;
  auto* garage = EntryPoint::Get<Garage::UI::UiGarageController>();
  m_MainWasOpen = garage && garage->PanelMain->IsOpen();
  if (m_MainWasOpen) garage->PanelMain->Close();
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->SetCovered(0.34f);
  m_Panel->Open();
  SelectType(UpgradeType::EngineNitro);
}
void UpgradeManager::ReleaseUpgradePanel() {
  m_Panel->Close();
  auto* garage = EntryPoint::Get<Garage::UI::UiGarageController>();
  if (!m_MainWasOpen || !garage) return;
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->SetCovered(0);
  garage->OpenDefaultPanels();
}

void UpgradeManager::SelectType(UpgradeType type) {
  m_Selected = type;
  Rebuild();
}
void UpgradeManager::Rebuild() {
  auto* service = Service();
  if (!service) return;
  const Data::UpgradeConfig& config = *Car()->Cofiguraton->UpdateConfig;
  m_Panel->Content->Fill<UI::UpgradeButtonPanel>(
      int(std::size(s_UpgradeTypes)),
      [service, &config, selected = m_Selected](UI::UpgradeButtonPanel& item, int index) {
        UpgradeType type = s_UpgradeTypes[index];
        item.Show(type, config, service->GetIndexLevel(type), type == selected);
      });
  bool max = IsMaxLevel(m_Selected);
  m_Panel->ButtonUse->SetInteractable(!max);
  if (max) return m_Panel->m_TextApply->ShowTerm("upgrade_max");
  int next = service->GetIndexLevel(m_Selected) + 1;
  bool hard = config.GetTypeCurrency(m_Selected, next) == TypeCurrency::Hard;
  int price = config.GetPrice(m_Selected, next);
  bool enough = (hard ? PlayerData::Crystals() : PlayerData::Money()).EnoughValue(price);
  m_Panel->ButtonUse->SetFace(enough ? "main" : "other");
  m_Panel->m_TextApply->Show(Translate("upgrade_buy") + " " + Garage::UI::PriceText(price, hard));
}

void UpgradeManager::ClickUpgrade() {
  auto* service = Service();
  if (IsMaxLevel(m_Selected)) return;
  const Data::UpgradeConfig& config = *Car()->Cofiguraton->UpdateConfig;
  int next = service->GetIndexLevel(m_Selected) + 1, price = config.GetPrice(m_Selected, next);
  bool hard = config.GetTypeCurrency(m_Selected, next) == TypeCurrency::Hard;
  if (price > 0 && !(hard ? PlayerData::Crystals() : PlayerData::Money()).TrySpend(price))
    return Toast::Show(TextLocalizePresets::GetInsufficientFundsText(), 2);
  service->Upgrade(m_Selected);
  OnAnyUpgrade();
  Rebuild();
}

}  // namespace Drav::Garage::Upgrade
