#pragma once
// Fills the streets around the player with traffic, in levels that one plays alone. Cars that get far away come back
// out of sight somewhere nearer.
#include "engine/audio/audio.h"
#include "engine/scene/preparation.h"
#include "level/level_manager.h"
#include "level/navigation/town_streets.h"
#include "level/world/traffic.h"
#include "level/world/traffic_car.h"

namespace Drav::Gameplay::Environment {

class TrafficManager : public engine::Component, public IInitializable, public engine::IPrepared {
  CLASS(TrafficManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  const Traffic* GetTraffic() const { return m_Traffic.get(); }
  bool KeepsAway = false;  // from the player, for a race: cars near him leave as soon as he doesn't see them

 protected:
  float PrepareSome() override;
  void OnPhysicsStep() override;
  void OnUpdate() override;

 private:
  struct Driver {
    engine::Ref<TrafficCarBody> Car;
    double NextHorn = 0;  // by the game's clock
    engine::Ref<engine::AudioSource> Horn, Engine;
  };
  bool Rests();
  void FindObstacles();
  void MoveCar(size_t index, float seconds);
  void WaitForRescue(size_t index, float seconds);
  bool Relocate(size_t index, bool anywhere);
  void Honk(Driver& driver);
  void HearEngine(Driver& driver, float speed);

  int m_Count = 40;
  float m_Near = 90, m_Far = 240;  // metres from the player between which cars come up
  std::vector<std::string> m_Recipes;
  std::vector<engine::Color> m_Colors;

  std::unique_ptr<Traffic> m_Traffic;
  std::vector<Driver> m_Drivers;
  engine::Vec3 m_Center;
  engine::Random m_Random{5};
  size_t m_Checked = 0, m_Prepared = 0;
  bool m_IsDark = false, m_Rests = false;
};

}  // namespace Drav::Gameplay::Environment
