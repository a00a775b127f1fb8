/*
 * Queues notices and opens them one at a time while the car stands. Each frame updates the
 * standing time, deals with the notice on show, drops waiting ones that lost their owner or
 * purpose, and opens the next if nothing else holds the screen.
 */
#include "level/clear_road.h"

#include <algorithm>

#include "economy/shop/no_money_panel.h"
#include "engine/input/display.h"
#include "engine/ui/events.h"
#include "level/level_manager.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay {

DESCRIBE(ClearRoad) {}

void ClearRoad::Show(Notice notice) {
  auto* road = engine::world.FindFirst<ClearRoad>();
  if (!road) return notice.Open();
  const bool waits = std::ranges::count(road->m_Waiting, notice.Kind, &Notice::Kind) > 0;
  // A notice without a kind is never dropped as a duplicate.
  if (!notice.Kind.empty() && (waits || notice.Kind == road->m_KindShownHere)) return;
  road->m_Waiting.push_back(std::move(notice));
}

void ClearRoad::OfferMoney(engine::Component& asker, std::function<bool()> isWanted) {
  using Kelto::ShopSystem::NoMoneyPanel;
  Show({.Owner = asker,
        .Open = [] { NoMoneyPanel::Display(NoMoneyPanel::TypePanel::Soft); },
        .IsOpen = [] { return NoMoneyPanel::IsDisplayed(); },
        .IsWanted = std::move(isWanted),
        .Kind = "money"});
}

bool ClearRoad::IsFree() {
  auto* road = engine::world.FindFirst<ClearRoad>();
  return !road || (road->Stands() && !road->m_Shown && !engine::ui::events.Owner());
}

bool ClearRoad::IsDriving() {
  auto* road = engine::world.FindFirst<ClearRoad>();
  return road && !road->Stands() && engine::loop.Time.Scale > 0;
}

void ClearRoad::LookAtCar() {
  constexpr float walk = 1;  // metres a second
  const Kiv::CarController* car = engine::Ref(EntryPoint::Get<LevelManager>())->GetSelectedCar();
  const bool steps = car && car->CarControl && car->CarControl->Acceleration() > 0.1f;
  // Gas, speed or a missing car sets the time back to zero at once, so a stop is always counted
  // from its start.
  m_StandsFor = car && !steps && car->CurrentSpeed < walk ? m_StandsFor + engine::loop.Time.Delta : 0;
}

void ClearRoad::PutAway() {
  Notice notice = std::move(*m_Shown);
  m_Shown.reset();
  notice.PutAway();
  // With Reading at 5, a notice put away after 2 seconds returns to the front with 3 left; after 5
  // it is gone for good.
  if (notice.Reading > 0) m_Waiting.push_front(std::move(notice));
}

void ClearRoad::HoldUprightPhone() {
  if (!engine::display.Covered)
    m_Upright.reset();
  else if (!m_Upright)
    m_Upright = engine::Ref(EntryPoint::Get<LevelManager>())->Take(VehicleManagment::DriverHold::Road);
}

void ClearRoad::OnUpdate() {
  HoldUprightPhone();
  LookAtCar();
  if (m_Shown) {
    m_Shown->Reading -= engine::loop.Time.Delta;
    // Checked before putting away, so that a notice the player has closed doesn't return to the
    // queue.
    if (!m_Shown->Owner || !m_Shown->IsOpen()) m_Shown.reset();
    if (m_Shown && m_StandsFor <= 0 && m_Shown->PutAway) PutAway();
  } else if (m_StandsFor <= 0) {
    // Driving on with nothing open ends the stop, and the same kind may be shown again.
    m_KindShownHere = {};
  }
  std::erase_if(m_Waiting,
                [](const Notice& notice) { return !notice.Owner || (notice.IsWanted && !notice.IsWanted()); });
  if (m_Waiting.empty() || !IsFree()) return;
  m_Shown = std::move(m_Waiting.front());
  m_Waiting.pop_front();
  if (!m_Shown->Kind.empty()) m_KindShownHere = m_Shown->Kind;
  m_Shown->Open();
}

}  // namespace Drav::Gameplay
