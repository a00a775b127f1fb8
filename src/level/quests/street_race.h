#pragma once
// A job that is a race through the streets: others drive its whole route too, and a time runs, whose best is kept.
#include "engine/ui/graphics.h"
#include "level/activities/rival_car.h"
#include "level/quests/map_quests.h"

namespace Kelto::QuestSystem {

class StreetRaceView : public engine::Component {  // time and place, while the race lasts
  CLASS(StreetRaceView, engine::Component)
 public:
  void Show(float seconds, int place, int of);
  void Hide() { m_Row->SetActive(false); }

 private:
  engine::Ref<engine::SceneObject> m_Row;
  engine::Ref<engine::ui::Text> m_Time, m_Place;
};

class StreetRace : public engine::Component {
  CLASS(StreetRace, engine::Component)
 public:
  using RivalCar = Drav::Gameplay::Rivals::RivalCar;
  using Route = std::vector<Kiv::WaypointData>;

  struct Racer {
    CLASS(Racer, void)
   public:
    engine::Ref<RivalCar> Car;
    float Pace = 1;   // share of what bends allow
    float Way = 0;    // metres along the route
    float Still = 0;  // seconds without getting on
    bool IsThere = false;
    engine::Pose Home;
    Route Own;  // at his pace
  };

  // Through all stops of the job, by the streets. Speeds are what bends allow.
  Route MakeRoute(const engine::Vec3& start) const;
  const std::vector<Racer>& Racers() const { return m_Racers; }

 protected:
  void OnStart() override { WaitForQuests().Detach(); }

 private:
  engine::Task<void> WaitForQuests();
  engine::Task<void> Run(engine::CancelToken token);
  engine::Task<void> Tell(int milliseconds, int place);
  void End(bool isFinished);
  size_t PointAt(float way) const;  // of the route; metres along it
  void Drive(Racer& racer, float seconds);
  void Rescue(Racer& racer);
  static void SendHome(Racer& racer);
  void FollowPlayer(const engine::Vec3& place, float from, float to);  // metres along the route
  int Place() const;

  engine::Ref<MapQuestConfig> m_Job;
  std::vector<Racer> m_Racers;
  UniversalString m_Won, m_Placed, m_Best, m_NewBest;
  engine::Ref<engine::SceneObject> m_Evening;  // comes with the race, and stays until the player leaves the town
  std::vector<float> m_Ways;                   // metres from the start to each point of the route
  float m_OwnWay = 0;                          // the player's
  std::string m_First;                         // name of the rival who was back before the others
  double m_Start = 0;                          // 0: the clock stands
  bool m_IsTold = false;                       // the word to start
  engine::CancelSource m_Race;
};

}  // namespace Kelto::QuestSystem
