/*
 * Turns what happens in play into numbers for one mission target, and into the texts that show
 * them. Initialize fetches the level manager and leads straight on to InProgress, where Subscribe
 * attaches the listeners and the target is told whom to call. From then on events, or Tick for the
 * kinds that count time, put running totals into the target. The target itself decides when it is
 * reached and calls back, which moves the state to Completed and ends the listening.
 */
#include "level/missions/mission_handlers.h"

#include <cmath>
#include <stdexcept>

#include "engine/text/localization.h"
#include "foundation/text_helper.h"
#include "level/missions/mission_keys.h"
#include "level/world/environment.h"
#include "level/world/props.h"
#include "level/world/triggers.h"
#include "vehicle/gameplay_events.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::Missions {

using Drav::VehicleManagment::Vehicle;
using engine::FormatText;
using engine::Translate;
using Environment::BaseProp;
using Environment::EnvironmentEvents;
using Events::GameplayEvents;

static std::string DescriptionText(const char* term, const std::string& target, int reward) {
  return FormatText(Translate(term), target, TextLocalizePresets::GetCurrencyValueTextWithoutSpace(reward, "Soft"));
}
// In the unit that suits the goal. Rounded down: the goal isn't shown before it is reached.
static std::string Distance(float metres, float goal) {
  // The goal picks the unit for both sides of a progress text, so they stay comparable. With a
  // goal of 1000, 999 metres give floor(9.99) / 10 = 0.9 km.
  if (goal < 1000) return FormatText("{0:F0} {1}", std::floor(metres), Translate("key_symbol_meter"));
  return FormatText("{0:0.#} {1}", std::floor(metres / 100) / 10, Translate("key_symbol_kilometer"));
}
// Below one second a decimal is kept, so 0.4 doesn't turn into 0. From 60 on the number is in
// minutes, so 120 gives 2.
static std::string Duration(float seconds) {
  bool longer = seconds >= 60;
  return FormatText(seconds < 1 ? "{0:0.#} {1}" : "{0:F0} {1}", longer ? seconds / 60 : seconds,
                    Translate(longer ? "key_symbol_minute" : "key_symbol_second"));
}
static std::string Whole(float number) { return FormatText("{0:N0}", number); }

// The target may have been played before, so its old measurement is cleared before this mission
// counts.
BaseHandler::BaseHandler(Missions::Target& target) : m_Target(&target) { target.Reset(); }

void BaseHandler::Initialize() {
  m_LevelManager = EntryPoint::Get<LevelManager>();
  ChangeState(Missions::State::Started);
}
// The callback holds this handler's address and the target lives on, so it has to come off before
// the handler is destroyed.
void BaseHandler::Dispose() {
  m_Subscriptions.Clear();
  m_Target->OnTargetReached = nullptr;
  m_Target->Reset();
}

// The work of the new state is done before OnChangeState is raised. InStart calls back in here to
// go on to InProgress, so Initialize returns with the mission already running. None can't be
// entered and throws.
void BaseHandler::ChangeState(Missions::State newState) {
  State = newState;
  switch (newState) {
    case Missions::State::Started: InStart(); break;
    case Missions::State::InProgress: InProgress(); break;
    case Missions::State::Completed: InCompleted(); break;
    default: throw std::out_of_range(fmt::format("State: {}", int(newState)));
  }
  OnChangeState(State);
  if (State == Missions::State::Started) OnStart();
  if (State == Missions::State::Completed) OnComplete();
}
void BaseHandler::InProgress() {
  Subscribe();
  m_Target->OnTargetReached = [this] { ChangeState(Missions::State::Completed); };
}
// Normally runs inside the very callback that it clears; that works because Target::Evaluate calls
// a copy.
void BaseHandler::InCompleted() {
  m_Subscriptions.Clear();
  m_Target->OnTargetReached = nullptr;
}
// A target value of 0 would divide by zero, so it counts as no progress. Overshoot is cut: 120 of
// 100 gives 1.
float BaseHandler::Progress() const {
  return m_Target->TargetValue > 0 ? engine::Clamp01(m_Target->CurrentValue / m_Target->TargetValue) : 0;
}

const char* DistanceHandler::GetKey() const { return GameConstants::MISSION_KEY_DISTANCE; }
// The tracker may have counted before the mission, so its reading now is the zero point: with 1200
// at the start, a later 1500 counts as 300. The base call comes last because it leads through
// ChangeState to Subscribe, which needs the tracker.
void DistanceHandler::InStart() {
  DistanceTracker = m_LevelManager->GetOrAddDistanceTracker();
  TotalDistance = DistanceTracker->DistanceTravelled;
  BaseHandler::InStart();
}
void DistanceHandler::Subscribe() {
  m_Subscriptions +=
      DistanceTracker->OnDistanceChanged.Add([this](float total) { m_Target->SetValue(total - TotalDistance); });
}
std::string DistanceHandler::Description() const {
  float goal = m_Target->TargetValue;
  return DescriptionText("key_drive_{0}_and_earn_{1}", Distance(goal, goal), m_Target->Reward);
}
std::string DistanceHandler::ProgressText() const {
  float goal = m_Target->TargetValue;
  return Distance(m_Target->CurrentValue, goal) + " / " + Distance(goal, goal);
}

const char* DamageHandler::GetKey() const { return GameConstants::MISSION_KEY_DAMAGE; }
void DamageHandler::Subscribe() {
  m_Subscriptions +=
      GameplayEvents::OnVehicleDamage.Add([this](Vehicle& vehicle, int damage, engine::Collider* obstacle) {
        // The player counts on either side, as the damaged vehicle or as what it ran into; damage
        // among others is left out. Hits add up, so 60 and then 50 make 110.
        if (!m_LevelManager->IsPlayerVehicle(vehicle) && !m_LevelManager->IsPlayerVehicle(obstacle)) return;
        TotalDamage += float(damage);
        m_Target->SetValue(TotalDamage);
      });
}
std::string DamageHandler::Description() const {
  return DescriptionText("key_deal_or_take_{0}_damage_and_earn_{1}", Whole(m_Target->TargetValue), m_Target->Reward);
}
std::string DamageHandler::ProgressText() const {
  return Whole(m_Target->CurrentValue) + " / " + Whole(m_Target->TargetValue);
}

const char* TimeSpeedHandler::GetKey() const { return GameConstants::MISSION_KEY_TIME_SPEED; }
// Frames below the target speed add nothing but don't clear the total either, so 10 seconds, a
// stop and 5 more make 15. The speed goes in before the duration, so the check in SetDuration sees
// both values of this frame.
void TimeSpeedHandler::Tick() {
  const Kiv::CarController* car = m_LevelManager->GetSelectedCar();
  if (!car) return;  // the car is gone when the player has lost his room
  float speed = car->SpeedInHour();
  if (speed < m_TimeTarget.TargetValue) return;
  TotalDuration += engine::loop.Time.Delta;
  m_TimeTarget.SetValue(speed);
  m_TimeTarget.SetDuration(TotalDuration);
}
std::string TimeSpeedHandler::Description() const {
  return DescriptionText("key_drive_at_speed_{0}_and_earn_{1}",
                         Whole(m_TimeTarget.TargetValue) + " " + Translate("key_km_per_hour"), m_TimeTarget.Reward);
}
std::string TimeSpeedHandler::ProgressText() const {
  return Whole(m_TimeTarget.CurrentDuration) + " / " + Duration(m_TimeTarget.TargetDuration);
}
// The base version would compare speeds, which here decide whether time counts. So the share is
// taken from the seconds: 15 of 60 gives 0.25.
float TimeSpeedHandler::Progress() const {
  return m_TimeTarget.TargetDuration > 0 ? engine::Clamp01(m_TimeTarget.CurrentDuration / m_TimeTarget.TargetDuration)
                                         : 0;
}

const char* KnockDownPropsHandler::GetKey() const { return GameConstants::MISSION_KEY_KNOCK_DOWN_PROPS; }
void KnockDownPropsHandler::Subscribe() {
  m_Subscriptions += EnvironmentEvents::OnPropCollisionEnter.Add([this](BaseProp& prop, const engine::Collision&) {
    // insert tells whether the prop is new to the set. Hitting one prop twice and another once
    // gives 2.
    if (m_KnockDownProps.insert(prop).second) m_Target->SetValue(float(m_KnockDownProps.size()));
  });
}
std::string KnockDownPropsHandler::Description() const {
  return DescriptionText("key_destroy_{0}_objects_and_earn_{1}", Whole(m_Target->TargetValue), m_Target->Reward);
}
std::string KnockDownPropsHandler::ProgressText() const {
  return Whole(m_Target->CurrentValue) + " / " + Whole(m_Target->TargetValue);
}

const char* SurviveOnDerbyHandler::GetKey() const { return GameConstants::MISSION_KEY_SURVIVE_ON_DERBY_ARENA; }
void SurviveOnDerbyHandler::Subscribe() {
  // The player may already be in the arena when he gets the mission.
  const auto& arena = engine::Ref(EntryPoint::Get<Environment::Environment>())->DerbyTrigger;  // where there is one
  // A level without an arena and a player without a vehicle both give false; the tests stand in
  // this order so that neither is reached through null.
  m_IsInDerbyArena =
      arena && m_LevelManager->SelectedVehicle && arena->InDerby(&m_LevelManager->SelectedVehicle->Object());
  m_Subscriptions += EnvironmentEvents::OnDerbyArenaEntered.Add([this] { m_IsInDerbyArena = true; });
  m_Subscriptions += EnvironmentEvents::OnDerbyArenaLeft.Add([this] { m_IsInDerbyArena = false; });
}
// Clearing the flag stops Tick as well, since the listeners that would change it are gone by now.
void SurviveOnDerbyHandler::InCompleted() {
  BaseHandler::InCompleted();
  m_IsInDerbyArena = false;
}
// Leaving the arena pauses the clock and doesn't reset it: 20 seconds, a break and 15 more make
// 35.
void SurviveOnDerbyHandler::Tick() {
  if (!m_IsInDerbyArena) return;
  TotalTime += engine::loop.Time.Delta;
  m_Target->SetValue(TotalTime);
}
std::string SurviveOnDerbyHandler::Description() const {
  return DescriptionText("key_survive_{0}_on_derby_arena_and_earn_{1}", Duration(m_Target->TargetValue),
                         m_Target->Reward);
}
std::string SurviveOnDerbyHandler::ProgressText() const {
  return Duration(m_Target->CurrentValue) + " / " + Duration(m_Target->TargetValue);
}

}  // namespace Drav::Gameplay::Missions
