/*
 * Decides which town quests are on offer, runs one of them at a time, and keeps cooldowns and
 * recent quests in a saved document. TryStartQuest creates the instance in QuestController and
 * remembers its config. Completed or cancelled, the quest comes back through OnRemoveQuest to
 * QuestRemoved, which sets the cooldown and lets ForceEndCurrentQuest do the rest. OnUpdate looks
 * for cooldowns that have run out and refills the offer. Nothing can be started until
 * InitializeAsync has the controller and sets _isInitialized.
 */
#include "level/quests/map_quests.h"

#include <algorithm>

#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/collections.h"
#include "foundation/helpers.h"
#include "foundation/ui/toast.h"
#include "level/level_manager.h"
#include "level/map/routes.h"
#include "level/quests/inter_quest_panel.h"
#include "platform/statwell.h"

namespace Kelto::QuestSystem {

using Drav::StatwellSender;
using Drav::Gameplay::Minimap::Navigation::MinimapNavigationControler;

DESCRIBE(MapQuestConfig) {
  FIELDS(_uniqueID, _multiQuest, _isAlwaysOffered, _hasRivals, _cooldown);
  FIELD(_dialogueConfig).Optional();
}
DESCRIBE(ListMapQuestConfigs) { FIELD(_objects); }
DESCRIBE(MapQuestController) {
  FIELDS(_allMapQuestConfigs, _maxAvailableQuests, _startQuestTitleAlert, _startQuestAdditionalAlert,
         _endSuccessQuestTitleAlert, _endSuccessQuestAdditionalAlert);
}
DESCRIBE_AS(MapQuestController::MapQuestCooldownData, "MapQuestCooldownData") {
  FIELD(uniqueID).As("id");
  FIELD(timeEndCooldown).As("tEC");
}
DESCRIBE_AS(MapQuestController::Data, "MapQuestSaves") {
  FIELD(startedQuestID).As("sQID");
  FIELD(datas).As("ds");
  FIELD(lastQuests).As("lQ");
}

int64_t MapQuestController::CurrentUnixTime() { return Drav::ServerClock::DeviceTime(); }

void MapQuestController::Initialize() {
  _isInitialized = false;
  InitializeAsync().Detach();
}

// A quest that was on when the level or the program ended isn't taken up again: the player finds it where it starts.
engine::Task<void> MapQuestController::InitializeAsync() {
  _controller = co_await Drav::Ready<QuestController>();
  _allMapQuestConfigs->FillIfEmpty();
  // This offer knows no cooldowns yet. It stands if there is no save; otherwise LoadData builds a
  // new one.
  UpdateAvailableQuests(false);
  _controller->OnRemoveQuest.Add(this, &MapQuestController::QuestRemoved);
  // Has to be set before LoadData, because CheckQuestCooldownsEnd returns at once while it is
  // false.
  _isInitialized = true;
  LoadData();
  _controller->RemoveAllQuestsBySource(MAP_QUEST_SOURCE);
  OnInitialized();
}

void MapQuestController::LoadData() {
  Data data;
  if (!_document.Load(data)) return;
  _controller->RemoveAllQuestsBySource(MAP_QUEST_SOURCE);
  _mapQuestCooldownDatas = std::move(data.datas);
  _lastQuests = std::move(data.lastQuests);
  CheckQuestCooldownsEnd(true);
  UpdateAvailableQuests(true);
  OnDataLoaded();
}
void MapQuestController::SaveData() {
  const auto& started = _currentStartedQuestConfig;
  _document.Save({started ? started->UniqueID() : "", _mapQuestCooldownDatas, _lastQuests});
}

MapQuestConfig* MapQuestController::FindConfig(const std::string& uniqueID) const {
  return uniqueID.empty() ? nullptr : _allMapQuestConfigs->Find(uniqueID);
}

bool MapQuestController::IsQuestAvailableForList(const MapQuestConfig& config) const {
  if (HasQuestCooldown(&config)) return false;
  // Earlier versions also noted the jobs that are always offered.
  return config.IsAlwaysOffered() || !std::ranges::count(_lastQuests, config.UniqueID());
}
bool MapQuestController::CheckAvailableQuest(const MapQuestConfig* config) const {
  return config && std::ranges::any_of(_availableQuests, [=](const auto& known) { return known == config; });
}

// Quests on offer keep their places unless a clean start is asked for; free places are filled in
// random order. With a limit of 3 and A, B, C on offer, a cooldown on B removes it; if the shuffle
// gives C, D, A, then C is skipped as known and D gets the place.
void MapQuestController::UpdateAvailableQuests(bool clearCurrentAvailableQuests) {
  std::vector<engine::Ref<MapQuestConfig>> candidates;
  _allMapQuestConfigs->ForEach([&](MapQuestConfig& config) {
    if (IsQuestAvailableForList(config)) candidates.push_back(config);
  });
  Kelto::Utils::CollectionHelper::Shuffle(candidates);
  if (clearCurrentAvailableQuests) _availableQuests.clear();
  std::erase_if(_availableQuests, [this](const auto& config) { return !IsQuestAvailableForList(*config); });
  for (const auto& config : candidates) {
    if (_maxAvailableQuests != -1 && int(_availableQuests.size()) >= _maxAvailableQuests) break;
    if (!CheckAvailableQuest(config.get())) _availableQuests.push_back(config);
  }
}

// A config without a record has the end time 0. The second time passed on is the latest end that a
// normal cooldown begun right now could have: at 1000 with a cooldown of 300 that is 1300.
bool MapQuestController::HasQuestCooldown(const MapQuestConfig* config) const {
  const int64_t now = CurrentUnixTime();
  return config && !Drav::ServerClock::HasCome(GetEndTimeQuestCooldown(config), now + config->Cooldown(), now);
}
int64_t MapQuestController::GetEndTimeQuestCooldown(const MapQuestConfig* config) const {
  for (const MapQuestCooldownData& data : _mapQuestCooldownDatas)
    if (config && data.uniqueID == config->UniqueID()) return data.timeEndCooldown;
  return 0;
}
// Each quest has one record, so a new cooldown overwrites the old end: 600 seconds set at 1000 end
// at 1600. Less than one second removes the record. The offer isn't rebuilt here, which is why
// CanStartQuest checks the cooldown itself.
void MapQuestController::SetQuestCooldown(MapQuestConfig* config, int64_t seconds) {
  if (!config) return;
  if (seconds < 1) return RemoveQuestCooldown(config);
  auto& all = _mapQuestCooldownDatas;
  auto known = std::ranges::find(all, config->UniqueID(), &MapQuestCooldownData::uniqueID);
  if (known == all.end()) known = all.insert(all.end(), {config->UniqueID()});
  known->timeEndCooldown = CurrentUnixTime() + seconds;
  OnChangeQuestCooldown(*config);
  OnChangeQuestCooldownEmpty();
  SaveData();
}
void MapQuestController::RemoveQuestCooldown(MapQuestConfig* config) {
  if (!config ||
      !std::erase_if(_mapQuestCooldownDatas, [=](const auto& data) { return data.uniqueID == config->UniqueID(); }))
    return;
  // Done before the events, so that listeners already find the quest in the offer if it got a
  // place.
  UpdateAvailableQuests(false);
  OnChangeQuestCooldown(*config);
  OnChangeQuestCooldownEmpty();
  SaveData();
}

void MapQuestController::CheckQuestCooldownsEnd(bool checkConfig) {
  if (!_isInitialized) return;
  int64_t now = CurrentUnixTime();
  // Runs backwards so that erasing an entry doesn't shift those still to be visited.
  for (size_t i = _mapQuestCooldownDatas.size(); i-- > 0;) {
    if (i >= _mapQuestCooldownDatas.size()) continue;  // a listener took some away
    const MapQuestCooldownData& data = _mapQuestCooldownDatas[i];
    MapQuestConfig* config = FindConfig(data.uniqueID);
    // A known quest stays while its cooldown lasts. A record whose quest no longer exists goes at
    // once if checkConfig is set, otherwise when its end has passed.
    if (config ? HasQuestCooldown(config) : !checkConfig && data.timeEndCooldown >= now) continue;
    // From here on data refers to an erased element and must not be read; config remains usable.
    _mapQuestCooldownDatas.erase(_mapQuestCooldownDatas.begin() + long(i));
    UpdateAvailableQuests(false);
    if (config) OnChangeQuestCooldown(*config);
    OnChangeQuestCooldownEmpty();
    SaveData();
  }
}

void MapQuestController::OnUpdate() {
  _tempTimeCheckCooldown += engine::loop.Time.UnscaledDelta;
  if (_tempTimeCheckCooldown < INTERVAL_CHECK_COOLDOWNS) return;
  _tempTimeCheckCooldown = 0;
  CheckQuestCooldownsEnd(false);
}

// The order matters: _controller is set before _isInitialized, and CheckAvailableQuest turns away
// null before config is used.
bool MapQuestController::CanStartQuest(const MapQuestConfig* config) const {
  return _isInitialized && CheckAvailableQuest(config) && !_currentStartedQuestConfig &&
         !_controller->FindAnyQuestInstance(config->MultiQuest()) && !HasQuestCooldown(config);
}

bool MapQuestController::TryStartQuest(MapQuestConfig* config) {
  if (!CanStartQuest(config)) return false;
  if (!config->StartsHere()) {
    Drav::Toast::Show(config->MultiQuest()->Name(), engine::Translate("quest_starts_alone"), 6.f);
    return false;
  }
  auto quest = _controller->CreateQuest(config->MultiQuest(), MAP_QUEST_SOURCE, true);
  if (!quest) return false;
  quest->EndsWhenCompleted = true;
  StatwellSender::SendEventParams("quest_take", Drav::EventSendLimit::None,
                                  {{"start_map_quest_id", config->UniqueID()}});
  // Set before the events, so that entry points asking CanStartQuest in response get false.
  _currentStartedQuestConfig = config;
  OnStartQuest(*config);
  OnStartQuestEmpty();
  ShowStartAlert(*config->MultiQuest());
  SaveData();
  return true;
}

// Ends just the instance; cooldown, history, events and saving are left to QuestRemoved.
bool MapQuestController::TryCancelQuest(MapQuestConfig* config) {
  if (!config || _currentStartedQuestConfig != config) return false;
  QuestInstance* instance = _controller->FindAnyQuestInstance(config->MultiQuest());
  if (!instance) return false;
  _controller->EndQuest(*instance);
  return true;
}

bool MapQuestController::IsStartedQuest(const QuestInstance& instance) const {
  return _currentStartedQuestConfig && _currentStartedQuestConfig->MultiQuest()->UniqueID() == instance.UniqueID();
}
void MapQuestController::QuestRemoved(QuestInstance& instance) {
  if (!IsStartedQuest(instance)) return;
  // A quest that is always offered gets no cooldown when it was given up. This comes before
  // ForceEndCurrentQuest, which forgets the config and needs the cooldown in place when it renews
  // the offer.
  if (instance.IsCompleted() || !_currentStartedQuestConfig->IsAlwaysOffered())
    SetQuestCooldown(_currentStartedQuestConfig.get());
  ForceEndCurrentQuest(instance);
}

void MapQuestController::ForceEndCurrentQuest(QuestInstance& instance) {
  // Keeps the config at hand, since _currentStartedQuestConfig is emptied below, after the
  // listeners of the OnPreEnd events have been able to read it.
  MapQuestConfig& config = *_currentStartedQuestConfig;
  OnPreEndQuest(config);
  OnPreEndQuestEmpty();
  _currentStartedQuestConfig = nullptr;
  if (!config.UniqueID().empty() && !config.IsAlwaysOffered()) _lastQuests.push_back(config.UniqueID());
  // With a history of 2, ending C after A and B leaves B and C, so A may be offered again once its
  // cooldown is over. Cancelled quests count as well.
  if (_lastQuests.size() > MAX_COMPLETED_QUEST_HISTORY) _lastQuests.erase(_lastQuests.begin());

  if (instance.IsCompleted()) {
    engine::Ref(engine::world.FindFirst<InterQuestPanel>())->Open(instance);
    StatwellSender::SendEventParams("quest_complete", Drav::EventSendLimit::None,
                                    {{"completed_map_quest_id", config.UniqueID()}});
    QuestMessage completed(QuestMessageType::MapQuestCompleted, 1);
    completed.stringValue = config.UniqueID();
    _controller->SendMessage(completed);
    ShowEndAlert(config.MultiQuest()->GetRewardText(true)).Detach();
  }
  UpdateAvailableQuests(false);
  // A cancelled quest may still have a route that no trigger point has cleared.
  engine::Ref(Drav::EntryPoint::Get<MinimapNavigationControler>())->ClearDestination(DESTINATION_UNIQUE_ID);
  OnEndQuest(config);
  OnEndQuestEmpty();
  OnEndQuestSuccess(instance.IsCompleted());
  SaveData();
}

void MapQuestController::ShowStartAlert(const MultiQuestConfig& quest) {
  engine::FormatValue name(quest.Name());
  Drav::Toast::Show(_startQuestTitleAlert.ToString(), _startQuestAdditionalAlert.FormatWithArgs({&name, 1}), 3.f);
}
// The reward is taken by value, because the task goes on after the caller's string is gone. The
// toast waits until the completion panel has closed.
engine::Task<void> MapQuestController::ShowEndAlert(std::string reward) {
  co_await engine::NextFrame();
  co_await ICompletionPanel::Closed();
  engine::FormatValue amount(reward);
  const std::string text = _endSuccessQuestAdditionalAlert.FormatWithArgs({&amount, 1});
  Drav::Toast::Show(_endSuccessQuestTitleAlert.ToString(),
                    Kelto::Utils::TextHelper::MarkupColorText(text, engine::Color{0, 1, 0, 1}), 3.f);
}

}  // namespace Kelto::QuestSystem
