#pragma once
// Keeps the road clear. What opens without having been asked for waits here until the car stands, and is put away as
// soon as the driver steps on the gas.
//
//   ClearRoad::Show({.Owner = panel, .Open = ..., .IsOpen = ..., .PutAway = ...});
#include <deque>
#include <functional>
#include <optional>

#include "engine/scene/scene.h"
#include "level/driver_hold.h"

namespace Drav::Gameplay {

class ClearRoad : public engine::Component {
  CLASS(ClearRoad, engine::Component)
 public:
  struct Notice {
    engine::Ref<engine::Component> Owner;  // it ends with him
    std::function<void()> Open;
    std::function<bool()> IsOpen;
    std::function<void()> PutAway;   // none: it holds the car until it is answered
    std::function<bool()> IsWanted;  // asked while it waits; none: always
    float Reading = 0;               // seconds; a player who drives on earlier sees it again at his next stop
    std::string_view Kind;           // one of a kind is enough at each stop: others are dropped until he drives on
  };
  static void Show(Notice notice);  // opens it at once in a scene without a road
  // Offers money to a player who couldn't pay.
  static void OfferMoney(engine::Component& asker, std::function<bool()> isWanted = {});
  static bool IsFree();     // the car stands, and nothing else is open
  static bool IsDriving();  // the player needs the road now

 protected:
  void OnUpdate() override;

 private:
  bool Stands() const { return m_StandsFor > 0.7f; }  // a bump is no stop
  void LookAtCar();
  void PutAway();
  void HoldUprightPhone();
  std::deque<Notice> m_Waiting;
  std::optional<Notice> m_Shown;
  std::string_view m_KindShownHere;
  float m_StandsFor = 0;  // seconds without gas
  std::optional<VehicleManagment::DriverHold> m_Upright;
};

}  // namespace Drav::Gameplay
