#pragma once
// The current run of the game: its id, how often and how long each kind of scene was played, and whether somebody
// drives.
#include <map>

#include "foundation/singletons.h"
#include "records/scene_mode.h"

namespace Drav {

class PlayerCounter : public engine::Tracked {
 public:
  struct PlayData {
    float Time = 0;  // seconds
    int Launches = 0;
  };
  void Initialize();
  void Release();
  void Tick();
  void SetMode(SceneMode mode);
  void LoadingStart() { IsLoading = true; }
  void LoadingEnd() { IsLoading = false; }
  void AddLaunches(SceneMode mode, int launches);
  void AddPlaytime(SceneMode mode, float deltaTime);
  int GetLaunches(SceneMode mode) const;
  float GetPlaytime(SceneMode mode) const {  // of this run; saves don't keep it
    auto known = m_Playtime.find(mode);
    return known == m_Playtime.end() ? 0 : known->second.Time;
  }

 private:
  PlayData& DataOf(SceneMode mode);
  SceneMode m_Mode = SceneMode::None, m_PreviousMode = SceneMode::None;
  bool IsLoading = false, m_IsInitialized = false;
  std::map<SceneMode, PlayData> m_Playtime;
};

class Session : public SingletoneBase<Session> {
  CLASS(Session, engine::Component)
 public:
  const std::string& TempSessionId() const { return m_TempSessionId; }
  bool InGameplay() const { return m_InGameplay; }
  bool InGameReady() const { return m_InGameReady; }
  bool IsInitialized() const { return true; }

  void Initialize();
  void ReinitializeAfterConflictGameData();  // the player chose other saved data
  static void GameReady();
  static void GameplayStart();
  static void GameplayStop();

  Drav::PlayerCounter PlayerCounter;

 protected:
  void OnCreate() override { RemoveIfSurplus(); }
  void OnUpdate() override { PlayerCounter.Tick(); }

 private:
  static void RememberFirstLaunch();
  std::string m_TempSessionId;
  bool m_InGameplay = false, m_InGameReady = false;
};

}  // namespace Drav
