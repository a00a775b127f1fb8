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
  FIELDS(m_UniqueID, m_MultiQuest, m_IsAlwaysOffered, m_HasRivals, m_Cooldown);
  FIELD(m_DialogueConfig).Optional();
}
DESCRIBE(ListMapQuestConfigs) { FIELD(_objects); }
DESCRIBE(MapQuestController) {
  FIELDS(m_AllMapQuestConfigs, m_MaxAvailableQuests, m_StartQuestTitleAlert, m_StartQuestAdditionalAlert,
         m_EndSuccessQuestTitleAlert, m_EndSuccessQuestAdditionalAlert);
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
  m_IsInitialized = false;
  InitializeAsync().Detach();
}

// A quest that was on when the level or the program ended isn't taken up again: the player finds it where it starts.
engine::Task<void> MapQuestController::InitializeAsync() {
  m_Controller = co_await Drav::Ready<QuestController>();
  m_AllMapQuestConfigs->FillIfEmpty();
  UpdateAvailableQuests(false);
  m_Controller->OnRemoveQuest.Add(this, &MapQuestController::QuestRemoved);
  m_IsInitialized = true;
  LoadData();
  m_Controller->RemoveAllQuestsBySource(MAP_QUEST_SOURCE);
  OnInitialized();
}

void MapQuestController::LoadData() {
  Data data;
  if (!m_Document.Load(data)) return;
  m_Controller->RemoveAllQuestsBySource(MAP_QUEST_SOURCE);
  m_Cooldowns = std::move(data.datas);
  m_LastQuests = std::move(data.lastQuests);
  CheckQuestCooldownsEnd(true);
  UpdateAvailableQuests(true);
  OnDataLoaded();
}
void MapQuestController::SaveData() {
  const auto& started = m_CurrentStartedQuestConfig;
  m_Document.Save({started ? started->UniqueID() : "", m_Cooldowns, m_LastQuests});
}

MapQuestConfig* MapQuestController::FindConfig(const std::string& uniqueID) const {
  return uniqueID.empty() ? nullptr : m_AllMapQuestConfigs->Find(uniqueID);
}

bool MapQuestController::IsQuestAvailableForList(const MapQuestConfig& config) const {
  if (HasQuestCooldown(&config)) return false;
  return config.IsAlwaysOffered() ||
         !std::ranges::count(m_LastQuests, config.UniqueID());  // earlier versions noted all
}
bool MapQuestController::CheckAvailableQuest(const MapQuestConfig* config) const {
  return config && std::ranges::any_of(m_AvailableQuests, [=](const auto& known) { return known == config; });
}

void MapQuestController::UpdateAvailableQuests(bool clearCurrentAvailableQuests) {
  std::vector<engine::Ref<MapQuestConfig>> candidates;
  m_AllMapQuestConfigs->ForEach([&](MapQuestConfig& config) {
    if (IsQuestAvailableForList(config)) candidates.push_back(config);
  });
  Kelto::Utils::CollectionHelper::Shuffle(candidates);
  if (clearCurrentAvailableQuests) m_AvailableQuests.clear();
  std::erase_if(m_AvailableQuests, [this](const auto& config) { return !IsQuestAvailableForList(*config); });
  for (const auto& config : candidates) {
    if (m_MaxAvailableQuests != -1 && int(m_AvailableQuests.size()) >= m_MaxAvailableQuests) break;
    if (!CheckAvailableQuest(config.get())) m_AvailableQuests.push_back(config);
  }
}

bool MapQuestController::HasQuestCooldown(const MapQuestConfig* config) const {
  const int64_t now = CurrentUnixTime();
  return config && !Drav::ServerClock::HasCome(GetEndTimeQuestCooldown(config), now + config->Cooldown(), now);
}
int64_t MapQuestController::GetEndTimeQuestCooldown(const MapQuestConfig* config) const {
  for (const MapQuestCooldownData& data : m_Cooldowns)
    if (config && data.uniqueID == config->UniqueID()) return data.timeEndCooldown;
  return 0;
}
void MapQuestController::SetQuestCooldown(MapQuestConfig* config, int64_t seconds) {
  if (!config) return;
  if (seconds < 1) return RemoveQuestCooldown(config);
  auto& all = m_Cooldowns;
  auto known = std::ranges::find(all, config->UniqueID(), &MapQuestCooldownData::uniqueID);
  if (known == all.end()) known = all.insert(all.end(), {config->UniqueID()});
  known->timeEndCooldown = CurrentUnixTime() + seconds;
  OnChangeQuestCooldown(*config);
  OnChangeQuestCooldownEmpty();
  SaveData();
}
void MapQuestController::RemoveQuestCooldown(MapQuestConfig* config) {
  if (!config || !std::erase_if(m_Cooldowns, [=](const auto& data) { return data.uniqueID == config->UniqueID(); }))
    return;
  UpdateAvailableQuests(false);
  OnChangeQuestCooldown(*config);
  OnChangeQuestCooldownEmpty();
  SaveData();
}

void MapQuestController::CheckQuestCooldownsEnd(bool checkConfig) {
  if (!m_IsInitialized) return;
  int64_t now = CurrentUnixTime();
  for (size_t i = m_Cooldowns.size(); i-- > 0;) {
    if (i >= m_Cooldowns.size()) continue;  // a listener took some away
    const MapQuestCooldownData& data = m_Cooldowns[i];
    MapQuestConfig* config = FindConfig(data.uniqueID);
    if (config ? HasQuestCooldown(config) : !checkConfig && data.timeEndCooldown >= now) continue;
    m_Cooldowns.erase(m_Cooldowns.begin() + long(i));
    UpdateAvailableQuests(false);
    if (config) OnChangeQuestCooldown(*config);
    OnChangeQuestCooldownEmpty();
    SaveData();
  }
}

void MapQuestController::OnUpdate() {
  m_TempTimeCheckCooldown += engine::loop.Time.UnscaledDelta;
  if (m_TempTimeCheckCooldown < INTERVAL_CHECK_COOLDOWNS) return;
  m_TempTimeCheckCooldown = 0;
  CheckQuestCooldownsEnd(false);
}

bool MapQuestController::CanStartQuest(const MapQuestConfig* config) const {
  return m_IsInitialized && CheckAvailableQuest(config) && !m_CurrentStartedQuestConfig &&
         !m_Controller->FindAnyQuestInstance(config->MultiQuest()) && !HasQuestCooldown(config);
}

bool MapQuestController::TryStartQuest(MapQuestConfig* config) {
  if (!CanStartQuest(config)) return false;
  if (!config->StartsHere()) {
    Drav::Toast::Show(config->MultiQuest()->Name(), engine::Translate("quest_starts_alone"), 6.f);
    return false;
  }
  auto quest = m_Controller->CreateQuest(config->MultiQuest(), MAP_QUEST_SOURCE, true);
  if (!quest) return false;
  quest->EndsWhenCompleted = true;
  StatwellSender::SendEventParams("quest_take", Drav::EventSendLimit::None,
                                  {{"start_map_quest_id", config->UniqueID()}});
  m_CurrentStartedQuestConfig = config;
  OnStartQuest(*config);
  OnStartQuestEmpty();
  ShowStartAlert(*config->MultiQuest());
  SaveData();
  return true;
}

bool MapQuestController::TryCancelQuest(MapQuestConfig* config) {
  if (!config || m_CurrentStartedQuestConfig != config) return false;
  QuestInstance* instance = m_Controller->FindAnyQuestInstance(config->MultiQuest());
  if (!instance) return false;
  m_Controller->EndQuest(*instance);
  return true;
}

bool MapQuestController::IsStartedQuest(const QuestInstance& instance) const {
  return m_CurrentStartedQuestConfig && m_CurrentStartedQuestConfig->MultiQuest()->UniqueID() == instance.UniqueID();
}
void MapQuestController::QuestRemoved(QuestInstance& instance) {
  if (!IsStartedQuest(instance)) return;
  if (instance.IsCompleted() || !m_CurrentStartedQuestConfig->IsAlwaysOffered())
    SetQuestCooldown(m_CurrentStartedQuestConfig.get());
  ForceEndCurrentQuest(instance);
}

void MapQuestController::ForceEndCurrentQuest(QuestInstance& instance) {
  MapQuestConfig& config = *m_CurrentStartedQuestConfig;
  OnPreEndQuest(config);
  OnPreEndQuestEmpty();
  m_CurrentStartedQuestConfig = nullptr;
  if (!config.UniqueID().empty() && !config.IsAlwaysOffered()) m_LastQuests.push_back(config.UniqueID());
  if (m_LastQuests.size() > MAX_COMPLETED_QUEST_HISTORY) m_LastQuests.erase(m_LastQuests.begin());

  if (instance.IsCompleted()) {
    engine::Ref(engine::world.FindFirst<InterQuestPanel>())->Open(instance);
    StatwellSender::SendEventParams("quest_complete", Drav::EventSendLimit::None,
                                    {{"completed_map_quest_id", config.UniqueID()}});
    QuestMessage completed(QuestMessageType::MapQuestCompleted, 1);
    completed.stringValue = config.UniqueID();
    m_Controller->SendMessage(completed);
    ShowEndAlert(config.MultiQuest()->GetRewardText(true)).Detach();
  }
  UpdateAvailableQuests(false);
  engine::Ref(Drav::EntryPoint::Get<MinimapNavigationControler>())->ClearDestination(DESTINATION_UNIQUE_ID);
  OnEndQuest(config);
  OnEndQuestEmpty();
  OnEndQuestSuccess(instance.IsCompleted());
  SaveData();
}

void MapQuestController::ShowStartAlert(const MultiQuestConfig& quest) {
  engine::FormatValue name(quest.Name());
  Drav::Toast::Show(m_StartQuestTitleAlert.ToString(), m_StartQuestAdditionalAlert.FormatWithArgs({&name, 1}), 3.f);
}
engine::Task<void> MapQuestController::ShowEndAlert(std::string reward) {
  co_await engine::NextFrame();
  co_await ICompletionPanel::Closed();
  engine::FormatValue amount(reward);
  const std::string text = m_EndSuccessQuestAdditionalAlert.FormatWithArgs({&amount, 1});
  Drav::Toast::Show(m_EndSuccessQuestTitleAlert.ToString(),
                    Kelto::Utils::TextHelper::MarkupColorText(text, engine::Color{0, 1, 0, 1}), 3.f);
}

}  // namespace Kelto::QuestSystem
