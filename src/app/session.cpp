/*
 * Counts launches and playing time for each kind of scene, and reports when the game is ready and
 * when driving starts and stops. PlayerCounter hears of mode changes and loading through
 * GameEvents, and Session ticks it on every update. Launches are written through to PlayerData,
 * while times stay in memory. Before Initialize nothing is counted.
 */
#include "app/session.h"

#include <stdexcept>

#include "app/services.h"
#include "data/player_data.h"
#include "foundation/game_events.h"
#include "foundation/utility.h"

namespace Drav {

using Events::GameEvents;

DESCRIBE(Session) {}

void PlayerCounter::Initialize() {
  Release();
  m_PreviousMode = SceneMode::None;
  m_Playtime.clear();
  // Launches go on from the saved numbers, while times start at 0.
  for (SceneMode mode : {SceneMode::Garage, SceneMode::Single, SceneMode::Multiplayer, SceneMode::None})
    m_Playtime[mode] = {0, PlayerData::GetLaunches(mode)};
  GameEvents::OnChangeMode.Add(this, &PlayerCounter::SetMode);
  GameEvents::OnLoadingStart.Add(this, &PlayerCounter::LoadingStart);
  GameEvents::OnLoadingEnd.Add(this, &PlayerCounter::LoadingEnd);
  m_IsInitialized = true;
}
void PlayerCounter::Release() {
  m_IsInitialized = IsLoading = false;
  GameEvents::OnChangeMode.RemoveAll(this);
  GameEvents::OnLoadingStart.RemoveAll(this);
  GameEvents::OnLoadingEnd.RemoveAll(this);
}

void PlayerCounter::SetMode(SceneMode mode) {
  m_Mode = mode;
  // Only a change counts: Garage, Garage, Single, Garage makes two launches of Garage and one of
  // Single.
  if (mode == m_PreviousMode) return;
  m_PreviousMode = mode;
  AddLaunches(mode, 1);
}

PlayerCounter::PlayData& PlayerCounter::DataOf(SceneMode mode) {
  // Without this check the map would quietly add an entry for an unknown mode.
  if (mode > SceneMode::Multiplayer) throw std::out_of_range("mode");
  return m_Playtime[mode];
}
void PlayerCounter::AddLaunches(SceneMode mode, int launches) {
  if (launches <= 0 || mode == SceneMode::None || !m_IsInitialized) return;
  PlayData& data = DataOf(mode);
  data.Launches += launches;
  PlayerData::SetLaunches(mode, data.Launches);
}
void PlayerCounter::Tick() {
  if (m_IsInitialized && !IsLoading && m_Mode != SceneMode::None) AddPlaytime(m_Mode, engine::loop.Time.Delta);
}
void PlayerCounter::AddPlaytime(SceneMode mode, float deltaTime) {
  PlayData& data = DataOf(mode);
  data.Time += deltaTime;
}
int PlayerCounter::GetLaunches(SceneMode mode) const { return PlayerData::GetLaunches(mode); }

void Session::RememberFirstLaunch() {
  // A time of 0 or less means that none is saved; a saved one is kept.
  if (PlayerData::GetFirstLaunchTimestamp() <= 0) PlayerData::SetFirstLaunchTimestamp(Utility::GetCurrentTimestamp());
}

// The boot runs again after a change of account; the counter then starts anew without a second subscription.
void Session::Initialize() {
  if (RemoveIfSurplus()) return;
  SetDontDestroyOnLoad();
  m_TempSessionId = Utility::GenerateGUID();
  RememberFirstLaunch();
  PlayerCounter.Initialize();
}
void Session::ReinitializeAfterConflictGameData() {
  // The chosen save may lack a first launch and has launch counts of its own, so both are looked
  // at again. The session id stays.
  RememberFirstLaunch();
  PlayerCounter.Initialize();
}

void Session::GameReady() {
  // exchange sets the flag and returns its old value, so repeated calls reach the service only
  // once.
  if (!std::exchange(Instance().m_InGameReady, true)) services.MarkGameReady();
}
void Session::GameplayStart() {
  if (!std::exchange(Instance().m_InGameplay, true)) services.MarkGameplayStart();
}
void Session::GameplayStop() {
  // Start, start, stop, stop reaches the service as one start and one stop, and a stop without a
  // start is ignored.
  if (std::exchange(Instance().m_InGameplay, false)) services.MarkGameplayStop();
}

}  // namespace Drav
