/*
 * Reacts to the race zone: the count switches the lights, readiness puts the rival on its mark
 * through Prepare, and the start launches Run. Both tasks take their token from m_Race, so the
 * start ends a Prepare that still waits. Run asks Look for the time of each car that has none yet,
 * lets Tell show the result and sends the rival home.
 */
#include "level/challenges/drag_race.h"

#include "foundation/ui/toast.h"
#include "level/challenges/vehicle_quests.h"
#include "level/world/traffic_lights.h"
#include "vehicle/net/race_sync.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::Rivals {

using engine::Vec3;
using ::Multiplayer::Gameplay::MultiplayerVehicleRaceSync;
using ::Multiplayer::Gameplay::MultiplayerVehicleView;

DESCRIBE(DragRace) { FIELDS(m_Finish, m_Mark, m_Rival, m_Won, m_Lost, m_OwnTime, m_BothTimes, m_Starts); }

void DragRace::OnStart() {
  auto& zone = *Get<Kelto::InteractiveActivitySystem::InteractiveActivityZoneRace>();
  zone.OnCount.Add(this, [](int seconds) {
    if (auto* light = Props::DragController::Instance()) light->Show(seconds);  // none until the level is set up
  });
  // Others may start while he still drives.
  zone.OnReady.Add(this, [this, &zone] {
    if (zone.IsPlayerInside()) Prepare(m_Race.Restart(LifeToken())).Detach();
  });
  zone.OnGo.Add(this, [this, &zone] {
    if (zone.IsPlayerInside()) Run(m_Race.Restart(LifeToken())).Detach();
  });
}

engine::Task<void> DragRace::Prepare(engine::CancelToken token) {
  using Kelto::InteractiveActivitySystem::InteractiveActivityZoneRace;
  m_Rival->StandAt(m_Mark->Pose());
  // A player who drives off too early starts no race.
  auto& zone = *Get<InteractiveActivityZoneRace>();
  co_await engine::Until([&] { return zone.State() == InteractiveActivityZoneRace::RaceZoneState::Idle; }, token);
  // Idle without a start means that the race was called off. If it does start, Run has cancelled
  // this token, and the rival must not be sent home from its race.
  if (!token.Cancelled()) m_Rival->GoHome();
}

bool DragRace::HasFinished(const Vehicle& car) const {
  constexpr float width = 12;
  // In the axes of the finish, z turns positive once the car is past the line, and x is its
  // distance to the side. The gate reaches 12 m to either side.
  const Vec3 place = m_Finish->ToLocal(car.Object().Position());
  return place.z > 0 && std::abs(place.x) < width;
}

static MultiplayerVehicleRaceSync* InRoom(const Vehicle& car) {
  auto* view = MultiplayerVehicleView::Of(car);
  return view ? view->GetSyncComponent<MultiplayerVehicleRaceSync>() : nullptr;
}

void DragRace::Look(Runner& runner, float passed, bool isPlayers) const {
  constexpr float patience = 2;  // seconds to wait for a time that an older game never sends
  auto* told = InRoom(*runner.Car);
  if (runner.Seen <= 0 && HasFinished(*runner.Car)) {
    runner.Seen = passed;
    if (told && isPlayers) told->Finish(passed);
  }
  // A time sent by the driver's machine goes before the one seen here. If none is sent, a car seen
  // at 12 s gets its 12 s only after 14 s have passed; without a sync component it gets them at
  // once.
  if (told && told->Seconds > 0)
    runner.Time = told->Seconds;
  else if (runner.Seen > 0 && (!told || passed > runner.Seen + patience))
    runner.Time = runner.Seen;
}

engine::Task<void> DragRace::Run(engine::CancelToken token) {
  constexpr float longest = 40, behind = 8;  // seconds
  auto* level = EntryPoint::Get<LevelManager>();
  std::vector<Runner> runners;
  for (const auto& car : Get<Kelto::InteractiveActivitySystem::InteractiveActivityZoneRace>()->Started()) {
    runners.push_back({car});
    if (auto* told = InRoom(*car)) told->Seconds = 0;  // of the race before
  }
  if (m_Rival->Car()) {
    runners.push_back({m_Rival->Car()});
    const Vec3 start = m_Mark->Position(), way = m_Finish->Forward();
    // The mark lies before the line, where the local z is negative.
    const float length = m_Finish->ToLocal(start).z * -1;
    std::vector<Kiv::WaypointData> route;
    // For a length of 200 m the points lie at -5, 100, 202, 220 and 245 m. The slow ones come
    // after the line, so that the rival doesn't brake before it.
    for (auto [metres, speed] :
         {std::pair{-5.f, 90.f}, {length / 2, 90.f}, {length + 2, 90.f}, {length + 20, 8.f}, {length + 45, 4.f}})
      route.push_back({.Place = start + way * metres, .SpeedLimit = speed});
    m_Rival->Race(route);
  }
  const double start = engine::loop.Time.Game;
  // The limit is 40 s until the player has a time, then 8 s after it: if he arrives at 30 s, the
  // others have until 38 s.
  for (float passed = 0, own = 0; passed < (own > 0 ? own + behind : longest);) {
    co_await engine::NextFrame(token);
    passed = float(engine::loop.Time.Game - start);
    float others = 0;
    bool isOver = true;
    for (Runner& runner : runners) {
      // A car that has gone is passed over, so it doesn't hold up the result.
      if (!runner.Car) continue;
      const bool isPlayers = level->IsPlayerVehicle(*runner.Car);
      if (runner.Time <= 0) Look(runner, passed, isPlayers);
      isOver &= runner.Time > 0;
      if (isPlayers)
        own = runner.Time;
      else if (runner.Time > 0)
        others = others > 0 ? std::min(others, runner.Time) : runner.Time;
    }
    // One other time is enough, and slower cars aren't waited for. The last test is needed here,
    // because the loop's own condition would end the race without telling the player.
    if (own > 0 && (isOver || others > 0 || passed >= own + behind)) {
      Tell(own, others);
      break;
    }
  }
  m_Rival->GoHome();
}

void DragRace::Tell(float own, float others) const {
  const engine::FormatValue times[] = {own, others};
  std::string text = (others > 0 ? m_BothTimes : m_OwnTime).FormatWithArgs(times);
  const Quests::QuestData starts(Quests::Formula1QuestData);
  const engine::FormatValue counts[] = {starts.Progress(), starts.Config.Target};
  if (!starts.IsTargetReached()) text += "\n" + m_Starts.FormatWithArgs(counts);
  // 0 means that nobody else has a time, so it must not be compared as the faster one. Equal times
  // count as won.
  Toast::Show((others > 0 && others < own ? m_Lost : m_Won).ToString(), text, 6.f);
}

}  // namespace Drav::Gameplay::Rivals
