/*
 * Runs the player's side of a clan tournament: it fetches the current event from the server,
 * matches it to a row of a fixed table, listens to that row's trigger and posts the points earned.
 * Initialize waits for membership in a clan and makes the first Refresh. A Refresh that finds new
 * data replaces m_CurrentEvent, announces it and starts both the listening and WatchEnd, which
 * ends the event and calls Refresh again to poll for the next. Rankings and score texts read the
 * fetched entries, so points just posted show up after a later refresh.
 */
#include "clans/tournaments.h"

#include <algorithm>

#include "clans/clan_manager.h"
#include "engine/text/date.h"
#include "engine/text/localization.h"
#include "foundation/extensions.h"
#include "net/wire/network_logger.h"
#include "server/client/service_records.h"
#include "server/client/service_server_client.h"

namespace Network::Client::Clans::Tournaments {

using Drav::Multiplayer::Common::NetworkLogger;
using Drav::ServiceServer::ServiceServerClient;
using Triggers = ClanTournamentTriggers;

// Each row ties the id that the server sends to its texts and to the trigger that earns points. An
// event whose id has no row here is not started, so a new kind needs one.
static const BaseEvent::Kind s_Kinds[] = {
    {"cexp", "key_tournament_grinders_title", "key_tournament_grinders_description", &Triggers::OnAddClanExp},
    {"cdrft", "key_tournament_drifters_title", "key_tournament_drifters_description", &Triggers::OnDriftScoreReceived},
    {"cdrv", "key_tournament_trucker_title", "key_tournament_trucker_description", &Triggers::OnVehicleDrivingDistance},
    {"crel", "key_tournament_reliable_title", "key_tournament_reliable_description", &Triggers::OnAnyQuestCompleted},
    {"cadv", "key_tournament_adventurous_title", "key_tournament_adventurous_description",
     &Triggers::OnGameEventStarted},
    {"clow", "key_tournament_dancers_title", "key_tournament_dancers_description", &Triggers::OnLowriderScoreReceived},
};

std::unique_ptr<BaseEvent> EventFactory::Create(const std::string& eventId) {
  auto kind = std::ranges::find(s_Kinds, std::string_view(eventId), &BaseEvent::Kind::Id);
  if (kind != std::end(s_Kinds)) return std::make_unique<BaseEvent>(*kind);
  NetworkLogger::LogError("[Tournament event factory] Create failed, event with id: {} not found", eventId);
  return nullptr;
}

// ---- An event ----

std::string BaseEvent::EventName() const { return engine::Translate(m_Kind.Title); }
std::string BaseEvent::EventDescription() const { return engine::Translate(m_Kind.Description); }
int64_t BaseEvent::RemainingTime() const { return m_Data.EndAt - engine::DateTime::UtcNow().ToUnix(); }

int32_t BaseEvent::GetScoreOrDefaultByClanId(const std::string& clanId, int32_t defaultValue) const {
  auto entry = std::ranges::find(m_Data.Entries, clanId, &ClanEntry::ClanId);
  return clanId.empty() || entry == m_Data.Entries.end() ? defaultValue : entry->Score;
}

// ---- The server's word ----

engine::Task<bool> TournamentManager::AddScore(std::string clanId, std::string eventId, int32_t score,
                                               std::string extId) {
  Drav::ServiceServer::CTAddScoreRequest request{clanId, eventId, score, extId};
  auto response = co_await ServiceServerClient::PostEncryptAsync("/ctaddscore", request);
  if (!response.IsSuccess())
    NetworkLogger::LogError("[TournamentManager, AddScore] Failed response text: {}", response.Text);
  co_return response.IsSuccess();
}
engine::Task<std::optional<ClanEventData>> TournamentManager::GetEventData() {
  auto response = co_await ServiceServerClient::GetEncryptedAsync("/ctgeteventdata");
  if (!response.IsSuccess() || response.Text == "null") co_return std::nullopt;  // no event runs
  ClanEventData data;
  auto json = engine::ParseJson(response.Text);
  engine::FieldReader reader("/ctgeteventdata", engine::PlainFormat);
  if (json && reader.Read(data, *json)) co_return data;
  NetworkLogger::LogError("[TournamentManager] Failed to get event data, error: {}",
                          reader.Problems.empty() ? "no JSON" : reader.Problems.front().Text());
  co_return std::nullopt;
}

// ---- The running one ----

engine::Task<void> TournamentManager::Initialize() {
  // The exchange marks the start in the same step as it tests for one, so a second call during the
  // wait returns at once and the handler below is added once.
  if (m_Initialized || std::exchange(m_Initializing, true)) co_return;
  co_await engine::Until([this] { return m_Clans.IsInClan(); });
  co_await Refresh(false);
  m_Initialized = true;
  m_Initializing = false;
  m_Clans.OnClanLocalUserExpAdd.Add(this, [](int32_t experience) { Triggers::OnAddClanExp(experience); });
}

engine::Task<void> TournamentManager::Refresh(bool waitForNewEvent) {
  std::optional<ClanEventData> data = co_await GetEventData();
  // Data equal to the last leaves the running event, its listener and its watch alone. When
  // waiting, the request is repeated after a second's pause until something different arrives.
  while (!data || data == m_LastData) {
    if (!waitForNewEvent) co_return;
    co_await engine::Delay(1, engine::Clock::Unscaled);
    data = co_await GetEventData();
  }
  std::unique_ptr<BaseEvent> event = EventFactory::Create(data->UniqueEventId);
  if (!event) co_return NetworkLogger::LogError("[TournamentManager, RefreshEventInternal] event is null");
  m_LastData = event->m_Data = *data;
  // This destroys the former event, so a pointer taken from CurrentEvent() earlier must not be
  // used after it.
  m_CurrentEvent = std::move(event);
  OnEventChanged(*m_CurrentEvent);
  Start(*m_CurrentEvent);
  WatchEnd(m_Watch.Restart(LifeToken())).Detach();
}

void TournamentManager::Start(BaseEvent& event) {
  event.m_Active = true;
  event.m_Listening += event.m_Kind.Trigger->Add([this, &event](int32_t score) {
    // The clan is looked up at each trigger, so points go to the one the player is in at that
    // moment; its Id is read only after the membership test.
    auto clan = m_Clans.MyClan();
    if (score > 0 && m_Clans.IsInClan())
      AddScore(clan->Id, event.UniqueEventId(), score, m_Clans.LocalUsedExtId).Detach();
  });
}

engine::Task<void> TournamentManager::WatchEnd(engine::CancelToken token) {
  // With EndAt 100 and a start at 97, the checks come near 98, 99 and 100, and the last one leaves
  // the loop. The listener then stays for one second more, until about 101.
  do co_await engine::Delay(1, engine::Clock::Unscaled, token);
  while (m_CurrentEvent->RemainingTime() > 0);
  co_await engine::Delay(1, engine::Clock::Unscaled, token);
  m_CurrentEvent->m_Listening.Clear();
  m_CurrentEvent->m_Active = false;
  Refresh(true).Detach();
}

std::vector<Drav::Clans::ClanPtr> TournamentManager::OrderByClanScore(std::vector<Drav::Clans::ClanPtr> clans) const {
  if (m_CurrentEvent) {
    // The sort is stable and a clan without an entry counts as 0, so scores 5, 0, 9, 0 become 9,
    // 5, 0, 0 with the two zeros in their former order.
    std::ranges::stable_sort(clans, std::greater(), [this](const Drav::Clans::ClanPtr& clan) {
      return m_CurrentEvent->GetScoreOrDefaultByClanId(clan->Id, 0);
    });
  } else {
    std::ranges::stable_sort(clans, std::greater(),
                             [](const Drav::Clans::ClanPtr& clan) { return clan->CurrentLevel; });
  }
  return clans;
}
std::string TournamentManager::GetOrDefaultScoreByClan(const Drav::Clans::ClanInfo& clan,
                                                       const std::string& defaultText) const {
  // The default text stands for the lack of an event; a clan that merely has no entry gets the
  // number 0.
  if (!m_CurrentEvent) return defaultText;
  return Drav::IntExtensions::ToNumberString(m_CurrentEvent->GetScoreOrDefaultByClanId(clan.Id, 0));
}

}  // namespace Network::Client::Clans::Tournaments
