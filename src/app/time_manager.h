#pragma once
// The server's time, which players can't change, kept running between requests; and the game's pause.
#include "engine/text/date.h"
#include "foundation/singletons.h"

namespace Drav::TimeManagment {

constexpr const char* SERVER_TIME_ENDPOINT = "/servertime";
struct ServerTimeResponse {  // its answer
  CLASS(ServerTimeResponse, void)
  int64_t Timestamp = 0;  // Unix seconds
  int64_t Version = 0;    // see net/service/version.h
};

class TimeManager : public SingletoneBase<TimeManager> {
  CLASS(TimeManager, engine::Component)
 public:
  int64_t GetTimestamp() const { return m_CachedServerTimestamp; }  // 0 until the server has answered
  bool IsServerTimeInited() const { return m_ServerTimeInited; }
  bool NeedSyncServerTime() const;
  void TrySyncServerTime();
  engine::Task<void> SyncServerTime();
  engine::DateTime GetTime();  // the device's clock, looked at once a second at most

  static bool IsPaused() { return Instance().m_IsPaused; }
  static void Pause();
  static void Unpause();

 protected:
  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  static constexpr float SERVER_TIME_ASYNC_COOLDOWN = 20;
  static constexpr float m_UpdateInterval = 1;

  bool m_IsPaused = false, m_ServerTimeInited = false, m_IsFetchingServerTime = false;
  float m_FixedDeltaTime = 0.02f, m_TempDeltaTime = 0;
  engine::DateTime m_LastUpdatedTime;
  double m_TimeSinceLastUpdate = 0, m_NextSyncTime = 0;
  int64_t m_CachedServerTimestamp = 0;
};

}  // namespace Drav::TimeManagment

namespace Drav {
using TimeManagment::TimeManager;
}
