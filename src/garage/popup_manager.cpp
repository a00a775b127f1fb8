#include "garage/popup_manager.h"

#include <algorithm>
#include <limits>

#include "app/data_transfer.h"
#include "data/game_data.h"
#include "economy/shop/shop_manager.h"
#include "engine/core/log.h"
#include "foundation/helpers.h"
#include "garage/ui_garage_controller.h"
#include "records/save_keys.h"

namespace Drav::Garage::Popups {

DESCRIBE(PopupConfig) { FIELDS(panel, IndexPriority, needDelays, canShowIfOvercameMaxDelay, delaysByView); }
DESCRIBE(PopupManager) { FIELDS(Popups, FirstSessionPopups); }

static const std::string s_ViewedKey = GameConstants::SAVE_KEY_POPUP_VIEWED;

bool PopupManager::GetIsViewedPopup(const std::string& id) const {
  return GameData::Current().GetBool(s_ViewedKey + id, false);
}
void PopupManager::SetViewedPopup(const std::string& id) {
  if (!GetIsViewedPopup(id)) GameData::Current().SetBool(s_ViewedKey + id, true);
}
void PopupManager::ResetViewedPopup(const std::string& id) { GameData::Current().SetBool(s_ViewedKey + id, false); }
void PopupManager::ForgetSession() {
  _sessionData.datas.clear();
  _isFirstSession = false;
}

void PopupManager::CloseAll(const std::vector<PopupConfig>& popups) {
  for (size_t i = 0; i < popups.size(); ++i) {
    if (popups[i].panel)
      popups[i].panel->Close();
    else
      engine::LogError("Error Close Popups Panels!!! Panel ({}) is Null!!!", i);
  }
}
void PopupManager::OnStart() {
  CloseAll(Popups);
  CloseAll(FirstSessionPopups);
  bool onlyVisits = DataTransfer::IsCarRepairShop() || UI::UiGarageController::IsRoomInBackground();
  if (!onlyVisits) Arrive().Detach();
}

engine::Task<void> PopupManager::Arrive() {
  co_await engine::Delay(2);
  co_await engine::Until(IsReady<Kelto::ShopSystem::ShopManager>);
  if (!_isFirstSession) {
    _isFirstSession = GameData::Current().GetBool(SAVE_KEY_FIRST_SESSION, true);
    GameData::Current().SetBool(SAVE_KEY_FIRST_SESSION, false);
  }
  const auto& popups = _isFirstSession ? FirstSessionPopups : Popups;
  for (const PopupConfig& config : popups) {
    PopupData& data = FindOrCreateData(config);
    if (data.nextTimeShow <= 0) ForceUpdateNextTimeShow(data, config);
  }
  panelsForShowing.clear();
  for (const PopupConfig& config : popups)
    if (config.panel && CanShow(config) && config.panel->CanShowPopup()) panelsForShowing.push_back(&config);
  std::ranges::stable_sort(panelsForShowing, std::greater(), &PopupConfig::IndexPriority);
  if (!panelsForShowing.empty()) ShowQueue().Detach();
}

engine::Task<void> PopupManager::ShowQueue() {
  const engine::Ref garage = EntryPoint::Get<UI::UiGarageController>();
  co_await engine::Until([garage] { return !garage || garage->PanelIsInited; });
  bool restoreDefaults = true;
  for (const PopupConfig* config : std::vector(panelsForShowing)) {
    engine::Ref<Drav::UI::BasePopupPanel> panel = config->panel;
    if (!panel || !panel->CanShowPopup()) continue;
    if (restoreDefaults && panel->IsOpenImmediately() && garage) {
      if (!panel->ItMayOpenInNotMainPanel())
        co_await engine::Until([garage] { return !garage || garage->OpenedOnlyMainPanel(); });
      if (garage) garage->OpenDefaultPanels();
      restoreDefaults = false;
    }
    if (!panel) continue;
    panel->OpenAsPopup();
    PopupData& data = FindOrCreateData(*config);
    ++data.countViews;
    ForceUpdateNextTimeShow(data, *config);
    co_await engine::Delay(0.05, engine::Clock::Real);
    co_await engine::Until([panel] { return !panel || !panel->IsOpen(); });
  }
  panelsForShowing.clear();
}

PopupManager::PopupData& PopupManager::FindOrCreateData(const PopupConfig& config) {
  std::string id = config.id();
  for (PopupData& data : _sessionData.datas)
    if (data.id == id) return data;
  return _sessionData.datas.emplace_back(id);
}
void PopupManager::ForceUpdateNextTimeShow(PopupData& data, const PopupConfig& config) {
  const auto& delays = config.delaysByView;
  if (!config.needDelays || delays.empty()) return;
  bool regular = data.countViews < int(delays.size());
  if (regular || config.canShowIfOvercameMaxDelay)
    data.nextTimeShow = engine::loop.Time.Real + (regular ? delays[size_t(data.countViews)] : delays.back());
  else
    data.nextTimeShow = std::numeric_limits<float>::max();  // never again in this run
}
bool PopupManager::CanShow(const PopupConfig& config) {
  return !config.needDelays || engine::loop.Time.Real >= FindOrCreateData(config).nextTimeShow;
}

}  // namespace Drav::Garage::Popups
