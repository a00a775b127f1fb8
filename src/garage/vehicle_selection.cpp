/*
 * Runs the screen on which the player picks or buys a car. Opening the panel starts a build that
 * waits for the configs, sorts them into categories and shows All; after that, tabs, arrows and
 * cards all end in SelectButton, which puts the car on the stand and sets up the action button.
 * Two cars are kept apart: m_Selected has the highlighted card, m_CurrentUserVehicle is the one in
 * use, and closing brings the stand back to the latter. Whatever changes ownership, use or balance
 * has to pass through Refresh or ShowActions, or the screen shows the old state.
 */
#include "garage/vehicle_selection.h"

#include <algorithm>
#include <stdexcept>

#include "economy/shop/no_money_panel.h"
#include "economy/universal_reward.h"
#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "foundation/ui/loading_resources_panel.h"
#include "foundation/ui/toast.h"
#include "garage/prices.h"
#include "garage/state_colors.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "level/challenges/vehicle_quests.h"
#include "vehicle/vehicle_resource_container.h"
#include "vehicle_sim/vehicle_physics.h"

namespace Drav::Garage::UI {

using Drav::UI::Common::LoadingResourcesPanel;
using Drav::VehicleManagment::UnlockType;
using Drav::VehicleManagment::VehicleType;
using engine::Translate;
using Kelto::ShopSystem::NoMoneyPanel;
using VehicleManagment::VehicleManager;

DESCRIBE(VehicleSelectionButton) { FIELDS(m_Button, m_ImageIcon, m_Text, m_Caption, m_Look); }
DESCRIBE(VehicleSelectionManager) {}

std::string CategoryTypeExtensions::ToLocalizeString(CategoryType categoryType) {
  switch (categoryType) {
    case CategoryType::None: return "None";
    case CategoryType::All: return Translate("key_all_cars");
    case CategoryType::Car: return Translate("key_passenger");
    case CategoryType::SUV: return Translate("key_suvs");
    case CategoryType::Collectible: return Translate("key_collectible");
  }
  // Each enumerator returns above, so only a value cast from outside the enum gets here.
  throw std::invalid_argument("no such category of cars");
}
void TellNotEnoughMoney(Drav::VehicleManagment::VehicleCofiguraton& config) {
  Toast::Show(Translate("key_you_don't_have_enough_funds"));
  NoMoneyPanel::Display(config);
}

void VehicleSelectionButton::Show(VehicleCofiguraton& config, const std::string& icon, const std::string& caption) {
  Config = config;
  m_ImageIcon->Show(icon);
  m_Text->ShowTerm(config.Name);
  m_Caption->Show(caption);
  // Ownership is tested first, so a collectible that the player has looks Owned and no longer
  // Collectible.
  m_Look = config.IsPurchased() ? CardLook::Owned : config.IsCollectible() ? CardLook::Collectible : CardLook::ForSale;
}
void VehicleSelectionButton::Select(const engine::Color& frameColor) {
  IsSelected = true;
  m_Button->SetSelected(true);
  m_Button->SetFrame(frameColor);
}
void VehicleSelectionButton::Deselect() {
  IsSelected = false;
  m_Button->SetSelected(false);
  m_Button->SetFrame({});
}

// Hooks up the panel once; the handlers stay for later openings. The tabs report a position, which
// is a place in m_CategoriesOrder, so the tabs must stand in that order.
void VehicleSelectionManager::Initialize() {
  const engine::Ref garage = EntryPoint::Get<UiGarageController>();
  m_Panel = garage->VehicleSelectionPanel;
  m_Panel->OnOpen.Add(this, [this] { Build(); });
  m_Panel->OnClose.Add(this, [this] { Release(); });
  m_Panel->Categories->OnChanged.Add(this, [this](int index) { SelectCategry(m_CategoriesOrder[index]); });
  m_Panel->ButtonNextCategory->OnClick.Add(this, &VehicleSelectionManager::ClickNextCategory);
  m_Panel->ButtonPrevCategory->OnClick.Add(this, &VehicleSelectionManager::ClickPrevCategory);
  m_Panel->Content->OnPicked.Add(this, [this](int index) { ClickButton(index); });
  m_Panel->ButtonCollectible->OnClick.Add(this, [this] { OnButtonCollectibleClick(); });
  UniversalReward::OnGiveOutReward.Add(this, &VehicleSelectionManager::Refresh);
  // Both currencies share one handler: the money left or lacking next to the price depends on the
  // balance. With no car selected there is nothing to redraw.
  for (auto* balance : {&Drav::Events::GameEvents::OnMoneyChanged, &Drav::Events::GameEvents::OnCrystalsChanged})
    balance->Add(this, [this](int) {
      if (m_Selected) ShowActions(*m_Selected);
    });
}
// Release cancels this same source, so closing the panel ends a build that is still waiting.
void VehicleSelectionManager::Build() { BuildAsync(m_BuildCts.Restart(LifeToken())).Detach(); }

engine::Task<void> VehicleSelectionManager::BuildAsync(engine::CancelToken token) {
  const engine::Ref manager = EntryPoint::Get<VehicleManager>();
  // Configs arrive one by one, and an empty entry is a car not loaded yet. Sort dereferences each
  // of them, so it may run only when none is empty.
  auto complete = [manager] {
    return std::ranges::all_of(manager->VehicleConfigs, [](auto& config) { return bool(config); });
  };
  if (!complete()) {
    LoadingResourcesPanel::HideAtEnd overlay{token};
    auto shown = LoadingResourcesPanel::ShowAsync(token);
    co_await shown;
    LoadingResourcesPanel::StartStagedProgress(LoadingResourcesPanel::Profile::Vehicles, token, 1200).Detach();
    co_await engine::Until(complete, token);
  }
  // The wait also ends by cancelling; going on then would fill a panel that is closed already.
  if (token.Cancelled()) co_return;
  // Sort appends and nothing clears the lists, so a second run would show each car twice.
  if (m_Categories.empty()) Sort();
  VehicleCofiguraton* shown = manager->CurrentConfig();
  m_CurrentUserVehicle = manager->VehicleConfigs[size_t(manager->SelectedVehicleIndex)];  // may be another one
  SelectCategry(CategoryType::All, shown);
}
// Puts each car into two lists, All and one of its own. Collectible is tested before the type, so
// a collectible SUV is found under Collectible and not under SUV.
void VehicleSelectionManager::Sort() {
  for (auto& config : EntryPoint::Get<VehicleManager>()->VehicleConfigs) {
    CategoryType own = config->IsCollectible()                   ? CategoryType::Collectible
                       : config->VehicleType == VehicleType::SUV ? CategoryType::SUV
                                                                 : CategoryType::Car;
    m_Categories[CategoryType::All].push_back(config);
    m_Categories[own].push_back(config);
  }
}
void VehicleSelectionManager::Release() {
  m_BuildCts.Cancel();
  m_Panel->Content->FillObjects(0, {});
  auto* manager = EntryPoint::Get<VehicleManager>();
  // This must come before the next line, which clears the car to go back to.
  if (manager) manager->SelectVehicleBy(m_CurrentUserVehicle.get());  // back from a car that was only looked at
  m_Selected = m_CurrentUserVehicle = nullptr;
  // Without this reset, the next opening would ask for All, find it already selected and build
  // nothing.
  CurrentCategory = CategoryType::None;
}

static int PlaceOf(CategoryType category) {
  return int(std::ranges::find(VehicleSelectionManager::m_CategoriesOrder, category) -
             std::begin(VehicleSelectionManager::m_CategoriesOrder));
}
// Steps round in a ring. Adding count keeps the left side from going negative: from All (0) a step
// of -1 gives (0 + 4 - 1) % 4 = 3, Collectible, and from there +1 gives 8 % 4 = 0. While no
// category is shown, as before the build is done, the arrows do nothing.
void VehicleSelectionManager::StepCategory(int step) {
  constexpr int count = int(std::size(m_CategoriesOrder));
  if (CurrentCategory != CategoryType::None)
    SelectCategry(m_CategoriesOrder[(PlaceOf(CurrentCategory) + count + step) % count]);
}

// Shows one category and selects a car in it, which also changes the car on the stand. Asking for
// the category already shown is refused, so a caller that wants a redraw needs Refresh.
void VehicleSelectionManager::SelectCategry(CategoryType category, VehicleCofiguraton* highlighted) {
  if (category == CurrentCategory)
    return engine::LogWarning("Category {} is already selected", engine::EnumText(category));
  if (category == CategoryType::None) return engine::LogError("Current category is None");
  CurrentCategory = category;
  m_Panel->Categories->Select(PlaceOf(category), false);
  // A copy, so the reordering below leaves the sorted list as it was.
  m_Shown = m_Categories[category];
  auto own = std::ranges::find(m_Shown, m_CurrentUserVehicle);
  // Moves the car in use to the front and keeps the order of the rest: with C in use, A B C D
  // becomes C A B D.
  if (own != m_Shown.end()) std::rotate(m_Shown.begin(), own, own + 1);
  ShowAmount();
  m_Panel->SetTextCategoryDesc(CategoryTypeExtensions::ToLocalizeString(category));
  if (m_Shown.empty()) {
    m_Selected = nullptr;
    m_Panel->SetActiveButtonUse(false).SetActivePanelCollectible(false);
    engine::LogError("List of vehicles in category {} is empty or null", engine::EnumText(category));
  } else {
    SelectButton(highlighted ? *highlighted : *m_Shown.front());
  }
  // Comes after the selection, because the cards take their frames from m_Selected.
  Rebuild();
  m_Panel->Content->ScrollTo({});
  // The highlighted car needn't be the first: on opening it is the one on the stand, which may be
  // further down.
  if (auto shown = std::ranges::find(m_Shown, m_Selected); shown != m_Shown.end())
    m_Panel->Content->ShowRow(int(shown - m_Shown.begin()));
}
void VehicleSelectionManager::ShowAmount() {
  auto owned = std::ranges::count_if(m_Shown, [](auto& config) { return config->IsPurchased(); });
  m_Panel->SetTextAmountCar(engine::FormatText("[{0}/{1}]", owned, m_Shown.size()));
}
// Hands the list a function that fills a card by its index. It reads m_Shown and m_Selected when
// it runs, so a later refresh of the list picks up a new selection without another Rebuild.
void VehicleSelectionManager::Rebuild() {
  auto* container = EntryPoint::Get<VehicleManager>()->VehicleResourceContainer.get();
  auto show = [this, container](VehicleSelectionButton& button, int index) {
    VehicleCofiguraton& config = *m_Shown[size_t(index)];
    auto* entry = container->GetVehicleById(config.Id);
    button.Show(config, entry ? entry->Icon : "", Caption(config));
    // Deselecting is as necessary as selecting: it takes the frame off the card that had it
    // before.
    if (m_Selected != &config)
      button.Deselect();
    else if (config.IsPurchased())
      button.Select(GameConstants::VEHICLE_SELECTION_BUTTON_FRAME_COLOR_SELECTED_PURCHASED);
    else
      button.Select(GameConstants::VEHICLE_SELECTION_BUTTON_FRAME_COLOR_SELECTED_PREVIEW);
  };
  m_Panel->Content->Fill<VehicleSelectionButton>(int(m_Shown.size()), show);
}
void VehicleSelectionManager::Refresh() {
  if (!m_Selected) return;
  ShowActions(*m_Selected);
  ShowAmount();
  m_Panel->Content->Refresh();
}
// The order of the checks matters: the car in use is marked before the check for owned ones, which
// would leave its caption empty. A price is reached only by cars that are neither owned, free nor
// collectible.
std::string VehicleSelectionManager::Caption(const VehicleCofiguraton& config) const {
  if (m_CurrentUserVehicle == &config) return "<icon=tick> " + Translate("key_used");
  if (config.IsPurchased() || config.UnlockType == UnlockType::Free) return "";
  if (config.IsCollectible()) return "<icon=gift> " + Translate("key_get");
  return Price{config.Price(), config.TypeCurrency}.Text();
}

void VehicleSelectionManager::ClickButton(int index) {
  // The cast turns a negative index into a huge one, so a single comparison rejects both ends. A
  // click on the selected card is ignored.
  if (size_t(index) >= m_Shown.size() || m_Selected == m_Shown[size_t(index)]) return;
  SelectButton(*m_Shown[size_t(index)]);
  m_Panel->Content->Refresh();
}
void VehicleSelectionManager::SelectButton(VehicleCofiguraton& config) {
  m_Selected = config;
  EntryPoint::Get<VehicleManager>()->SelectVehicleBy(&config);
  ShowActions(config);
}

std::string HowToGet(Drav::VehicleManagment::VehicleCofiguraton& config) {
  switch (config.UnlockType) {
    case UnlockType::InDailyReward: return Translate("key_available_in_daily_rewards");
    case UnlockType::WheelOfFortune: return Translate("key_reward_wheel_of_fortune");
    default: return Gameplay::Quests::DescriptionOnGarage(config.Vehicle);
  }
}

// Rebuilds the description and the action button from nothing for one of four cases: a collectible
// still to be won, a car for sale, the car in use, or another owned car.
void VehicleSelectionManager::ShowActions(VehicleCofiguraton& config) {
  VehicleSelectionPanel& panel = *m_Panel;
  // Changing and buying act on the manager's current car, which lags behind the selected card
  // while a car is being made. Through OnceItStands an early click waits for the right one.
  auto onceItStands = [](std::function<void()> action) {
    return [action] { EntryPoint::Get<VehicleManager>()->OnceItStands(action); };
  };
  const char* kind = config.VehicleType == VehicleType::SUV ? "garage_suv" : "garage_car";
  if (config.IsCollectible()) kind = "garage_rare";
  const auto& promise = config.PhysicsDefault->Promise;
  constexpr float BestCorner = 50, BestHealth = 200;
  // Grip is squared, which sets cars further apart: a corner value of 40 gives (40 / 50)² = 0.64
  // rather than 0.8. Strength is linear: a health of 150 gives 0.75.
  panel.ShowVehicle(Translate(config.Name), Translate(kind),
                    engine::FormatText(Translate("garage_speed"), promise.Hundred, promise.Top),
                    std::pow(promise.Corner / BestCorner, 2.f),
                    config.UpdateConfig->GetDefaultValue(Drav::UpgradeType::Health) / BestHealth);
  // Listeners add up, so the earlier ones must go first; otherwise one click would also run the
  // actions of cars shown before.
  panel.RemoveAllListenersButtonUse().SetActiveButtonUse(true).SetActivePanelCollectible(false).ShowRest("");
  if (!config.IsPurchased() && config.IsCollectible()) {
    panel.SetActiveButtonUse(false).SetActivePanelCollectible(true).SetTextPanelCollectibleDesc(HowToGet(config));
    panel.ButtonCollectible->Object().SetActive(config.UnlockType == UnlockType::WheelOfFortune);
  } else if (!config.IsPurchased()) {
    panel.ButtonUse->SetFrame(GameConstants::VEHICLE_SELECTION_BUTTON_USE_FRAME_COLOR_SELECTED_PREVIEW);
    Price price{config.Price(), config.TypeCurrency};
    price.ShowOn(*panel.ButtonUse);
    panel.AddListenerButtonUse(onceItStands([this, &config] { ClickTryPurchaseVehicle(config); }));
    // The sign picks the wording and the amount is shown without it: a rest of -300 reads as 300
    // lacking.
    panel.ShowRest(engine::FormatText(Translate(price.Rest() < 0 ? "garage_lacks" : "garage_leaves"),
                                      Price{std::abs(price.Rest()), price.Currency}.Text()));
  } else if (m_CurrentUserVehicle == &config) {
    // No listener is added here, so pressing the button for the car already in use does nothing.
    panel.ButtonUse->SetFrame(GameConstants::VEHICLE_SELECTION_BUTTON_USE_FRAME_COLOR_SELECTED_PURCHASED);
    panel.SetTextButtonUse("<icon=tick> " + Translate("key_used"), "other");
  } else {
    panel.ButtonUse->SetFrame(GameConstants::VEHICLE_SELECTION_BUTTON_USE_FRAME_COLOR_SELECTED_CHANGE);
    panel.SetTextButtonUse(Translate("key_change"), "good");
    panel.AddListenerButtonUse(onceItStands([this] { ClickChangeVehicle(); }));
  }
}
void VehicleSelectionManager::ClickChangeVehicle() {
  auto* manager = EntryPoint::Get<VehicleManager>();
  // Browsing has already selected an owned car without saving it; the second argument is what
  // makes the choice last.
  manager->Select(false, true);
  m_CurrentUserVehicle = manager->CurrentConfig();
  Refresh();
}
void VehicleSelectionManager::ClickTryPurchaseVehicle(VehicleCofiguraton& config) {
  auto* manager = EntryPoint::Get<VehicleManager>();
  if (manager->CurrentConfig() != &config) return;  // it can't be made: its fault is in the log
  // False covers both a car owned already and too little money; only the latter calls the
  // function.
  if (!manager->TryBuyCurrentVehicle([&config] { TellNotEnoughMoney(config); })) return;
  // Set before Refresh, so that the new car's caption and button show it as in use.
  m_CurrentUserVehicle = config;
  Refresh();
  UniversalReward::ShowUnlockVehicle(&config, false);
}
void VehicleSelectionManager::OnButtonCollectibleClick() {
  if (m_Selected && m_Selected->UnlockType == UnlockType::WheelOfFortune)
    engine::Ref(EntryPoint::Get<UiGarageController>())->WheelOfFortune->Open();
}

}  // namespace Drav::Garage::UI
