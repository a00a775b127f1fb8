#pragma once
// Runs a drag race after its start: the finish, the winner, and both times. In a room each driver's own machine reports
// his time, because the others see him later than he drives.
#include "foundation/text_helper.h"
#include "level/activities/activity_zones.h"
#include "level/activities/rival_car.h"

namespace Drav::Gameplay::Rivals {

class DragRace : public engine::Component {
  CLASS(DragRace, engine::Component)
 protected:
  void OnStart() override;

 private:
  struct Runner {
    engine::Ref<Vehicle> Car;
    float Time = 0;  // seconds to the finish; 0: not there yet
    float Seen = 0;  // the same, as seen on this machine
  };
  engine::Task<void> Prepare(engine::CancelToken token);
  engine::Task<void> Run(engine::CancelToken token);
  void Tell(float own, float others) const;
  bool HasFinished(const Vehicle& car) const;
  void Look(Runner& runner, float passed, bool isPlayers) const;

  engine::Ref<engine::SceneObject> m_Finish;  // heading where the race does
  engine::Ref<engine::SceneObject> m_Mark;    // where the rival starts
  engine::Ref<RivalCar> m_Rival;              // who plays alone races against this one
  UniversalString m_Won, m_Lost, m_OwnTime, m_BothTimes;
  UniversalString m_Starts;  // tells how many starts the player has, and how many win him a car
  engine::CancelSource m_Race;
};

}  // namespace Drav::Gameplay::Rivals
