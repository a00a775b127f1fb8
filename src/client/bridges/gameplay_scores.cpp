#include "client/bridges/gameplay_scores.h"

#include "engine/math/scalar.h"
#include "level/drift_tracker.h"
#include "level/events/event_manager.h"
#include "level/level_manager.h"
#include "level/quests/map_quests.h"
#include "social/clans/tournaments.h"
#include "vehicle/lowrider_events.h"

namespace Network::Client::Clans::Tournaments {

DESCRIBE(ClanTorunamentGameplaySubscriber) {}

int32_t ClanTorunamentGameplaySubscriber::Source::Take() {
  return engine::RoundToInt(Total - std::exchange(Sent, Total));
}

void ClanTorunamentGameplaySubscriber::OnStart() { Listen().Detach(); }

engine::Task<void> ClanTorunamentGameplaySubscriber::Listen() {
  using Triggers = ClanTournamentTriggers;
  engine::Ref<Drav::LevelManager> level = Drav::EntryPoint::Get<Drav::LevelManager>();
  if (!level) co_return;
  co_await engine::Until([level] { return !level || level->SelectedVehicle; });
  if (!level) co_return;
  auto& distance = level->GetOrAddDistanceTracker();
  auto& drift = level->GetOrAddDriftTracker();
  if (auto* quests = Drav::EntryPoint::Get<Kelto::QuestSystem::MapQuestController>())
    quests->OnEndQuestSuccess.Add(this, [](bool finished) {
      if (finished) Triggers::InvokeAnyQuestCompleted();
    });
  Drav::Multiplayer::Client::GameEvents::ClientGameEvents::OnEventStarted.Add(this, &Triggers::InvokeGameEventStarted);
  Drav::Gameplay::LowriderGame::LowriderEvents::OnAddScore.Add(this, [this](float score) {
    if (score > 0) m_Lowrider.Total += score;
  });
  distance.OnDistanceChanged.Add(this, [this](float total) {
    if (total > 0) m_Distance.Total = total;
  });
  drift.OnDriftEnd.Add(this, [this, &drift] { m_Drift.Total = drift.TotalScore; });
  for (;;) {
    co_await engine::Delay(1, engine::Clock::Unscaled);
    Tell();
  }
}
void ClanTorunamentGameplaySubscriber::Tell() {
  using Triggers = ClanTournamentTriggers;
  if (int32_t score = m_Drift.Take()) Triggers::InvokeDriftScoreReceived(score);
  if (int32_t score = m_Distance.Take()) Triggers::InvokeVehicleDrivingDistance(score);
  if (int32_t score = m_Lowrider.Take()) Triggers::InvokeLowriderScoreReceived(score);
}

}  // namespace Network::Client::Clans::Tournaments
