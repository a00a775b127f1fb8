#include "level/activities/activity_zones.h"

#include <algorithm>

#include "data/player_data.h"
#include "foundation/clock.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_tuning.h"
#include "vehicle_sim/camera_controller.h"
#include "vehicle_sim/car_controller.h"
#include "vehicle_sim/player_controller.h"

namespace Kelto::InteractiveActivitySystem {

using Drav::Toast;
using Utils::TextLocalizePresets;

DESCRIBE_AS(InteractiveActivityManager::ActivityCooldown, "ActivityCooldown") {
  FIELD(activityID).As("id");
  FIELD(remainedTime).As("rT");
}
DESCRIBE_AS(InteractiveActivityManager::SaveRecord, "ActivitySaves") {
  FIELD(lastServerTime).As("lST");
  FIELD(cooldowns).As("sQ");
}
DESCRIBE(InteractiveActivityManager) {}
DESCRIBE(InteractiveActivityZoneVisual) { FIELDS(m_ImageFill, m_Text); }
DESCRIBE(InteractiveActivityZoneBase) { FIELD(m_Visual).Optional(); }
DESCRIBE(InteractiveActivityZoneFineConfig) { FIELDS(m_FineID, m_Fine, m_TimePaying, m_Cooldown); }
DESCRIBE(InteractiveActivityZoneFine) { FIELDS(m_Config, m_ColorDefault, m_ColorCooldown); }
DESCRIBE(InteractiveActivityZoneRace) {
  d.Member("Countdown", &Self::m_CountdownSeconds);
  FIELDS(m_MinMultiplayerPlayersForStart, m_TeleportType, m_DisablePlayerControl, m_StartPoints);
}

// ---- What is remembered

void InteractiveActivityManager::Initialize() {
  LoadData();
  m_IsInitialized = true;
}

void InteractiveActivityManager::LoadData() {
  SaveRecord record;
  if (!m_Saved.Load(record)) return;
  m_Cooldowns = std::move(record.cooldowns);
  DecreaseCooldowns(Drav::ServerClock::Timestamp() - record.lastServerTime);
}
void InteractiveActivityManager::SaveData() {
  if (m_Saved.Save({Drav::ServerClock::Timestamp(), m_Cooldowns})) m_NeedSave = false;
}

void InteractiveActivityManager::OnUpdate() {
  if (!m_IsInitialized) return;
  float seconds = engine::loop.Time.UnscaledDelta;
  m_TempDeltaForDecreaseCooldowns += seconds;
  if (m_TempDeltaForDecreaseCooldowns >= 1) {
    DecreaseCooldowns(1);
    m_TempDeltaForDecreaseCooldowns = 0;
  }
  if (!m_NeedSave) return;
  m_TempDeltaForSave += seconds;
  if (m_TempDeltaForSave < SAVE_EVERY_SECONDS) return;
  SaveData();
  m_TempDeltaForSave = 0;
}

bool InteractiveActivityManager::DecreaseCooldowns(int64_t seconds) {
  bool ended = false;
  for (size_t i = m_Cooldowns.size(); i-- > 0;) {
    ActivityCooldown& cooldown = m_Cooldowns[i];
    cooldown.remainedTime = std::max<int64_t>(0, cooldown.remainedTime - seconds);
    ActivityCooldown now = cooldown;
    if (now.remainedTime == 0) {
      m_Cooldowns.erase(m_Cooldowns.begin() + std::ptrdiff_t(i));
      ended = true;
    }
    m_NeedSave = true;
    OnUpdateCooldown(now.activityID, now.remainedTime);
  }
  return ended;
}

void InteractiveActivityManager::AddCooldown(const std::string& activityID, int64_t seconds) {
  auto known = std::ranges::find(m_Cooldowns, activityID, &ActivityCooldown::activityID);
  if (known == m_Cooldowns.end()) known = m_Cooldowns.insert(known, {activityID, 0});
  known->remainedTime += seconds;
  m_NeedSave = true;
  OnUpdateCooldown(activityID, known->remainedTime);
}
int64_t InteractiveActivityManager::GetCooldownRemainedTime(const std::string& activityID) const {
  auto known = std::ranges::find(m_Cooldowns, activityID, &ActivityCooldown::activityID);
  return known == m_Cooldowns.end() ? 0 : known->remainedTime;
}

// ---- What zones have in common

void InteractiveActivityZoneBase::OnStart() {
  if (auto* collider = Get<engine::Collider>()) {
    collider->OnTriggerEnter.Add(this, [this](engine::Collider& other) { TriggerEnter(other); });
    collider->OnTriggerExit.Add(this, [this](engine::Collider& other) { TriggerExit(other); });
  }
  InitAsync();
}
engine::Task<void> InteractiveActivityZoneBase::InitAsync() {
  m_ActivityManager = Drav::EntryPoint::Get<InteractiveActivityManager>();
  m_LevelManager = Drav::EntryPoint::Get<Drav::LevelManager>();
  co_await engine::Until([this] {
    return m_ActivityManager && m_ActivityManager->IsInitialized() && m_LevelManager && m_LevelManager->IsInitialized();
  });
  m_Inited = true;
  EndInit();
  TrySubscribeEvents();
}
void InteractiveActivityZoneBase::TrySubscribeEvents() {
  if (!m_Inited || m_EventsSubscribed || !Object().Active()) return;
  SubscribeEvents();
  m_EventsSubscribed = true;
}
void InteractiveActivityZoneBase::TryUnsubscribeEvents() {
  if (!m_Inited || !m_EventsSubscribed) return;
  UnsubscribeEvents();
  m_EventsSubscribed = false;
}

// ---- Fines

void InteractiveActivityZoneFine::OnEnable() {
  InteractiveActivityZoneBase::OnEnable();
  if (m_Inited) UpdateZoneState();
}
void InteractiveActivityZoneFine::OnDisable() {
  InteractiveActivityZoneBase::OnDisable();
  m_Paying.Cancel();
}
void InteractiveActivityZoneFine::EndInit() {
  UpdateZoneState();
  if (m_Visual) m_Visual->SetText(TextLocalizePresets::GetFineAmountText(m_Config->Fine()));
}
void InteractiveActivityZoneFine::SubscribeEvents() {
  m_Listener += m_ActivityManager->OnUpdateCooldown.Add(
      [this](const std::string& activityID, int64_t remainedTime) { CooldownUpdated(activityID, remainedTime); });
}

void InteractiveActivityZoneFine::TriggerEnter(engine::Collider& other) {
  if (m_PlayerCollider || !IsPlayers(&other)) return;
  m_PlayerCollider = other;
  UpdateZoneState();
}
void InteractiveActivityZoneFine::TriggerExit(engine::Collider& other) {
  if (m_PlayerCollider != &other) return;
  m_PlayerCollider = nullptr;
  UpdateZoneState();
}

void InteractiveActivityZoneFine::CooldownUpdated(const std::string& activityID, int64_t remainedTime) {
  if (m_CurrentState != FineZoneState::Cooldown || activityID != m_Config->FineID()) return;
  remainedTime < 1 ? UpdateZoneState() : UpdateVisualCooldown(remainedTime);
}
void InteractiveActivityZoneFine::UpdateVisualCooldown(int64_t remainedTime) {
  if (m_Visual) m_Visual->SetProgress(float(remainedTime) / float(std::max<int64_t>(1, m_Config->Cooldown())));
}

void InteractiveActivityZoneFine::UpdateZoneState() {
  FineZoneState before = m_CurrentState;
  bool present = bool(m_PlayerCollider), cooldown = HasCooldown();
  auto* car = present ? m_PlayerCollider->Object().GetInParents<Vehicle>() : nullptr;
  if (car && car->Tuning && car->Tuning->IsIPolice()) {
    if (!cooldown) Toast::Show(TextLocalizePresets::GetFineExemptText(), 2.f);
    m_CurrentState = cooldown ? FineZoneState::Cooldown : FineZoneState::ReadyToPay;
  } else if (cooldown) {
    if (present && before != FineZoneState::Paying)
      Toast::Show(TextLocalizePresets::GetFineAlreadyText(),
                  TextLocalizePresets::GetFineRetryText(GetCooldownRemainedTime()), 2.f);
    m_CurrentState = FineZoneState::Cooldown;
  } else {
    m_CurrentState = present ? FineZoneState::Paying : FineZoneState::ReadyToPay;
  }
  if (m_Visual) {
    m_Visual->SetColorProgress(m_CurrentState == FineZoneState::Cooldown ? m_ColorCooldown : m_ColorDefault);
    m_Visual->SetProgress(0);
  }
  if (before == FineZoneState::Paying && m_CurrentState != FineZoneState::Paying) m_Paying.Cancel();
  if (m_CurrentState == FineZoneState::Paying) Pay(m_Paying.Restart());
  if (m_CurrentState == FineZoneState::Cooldown) UpdateVisualCooldown(GetCooldownRemainedTime());
}

engine::Task<void> InteractiveActivityZoneFine::Pay(engine::CancelToken token) {
  for (float timer = 0; timer < m_Config->TimePaying();) {
    co_await engine::NextFrame(token);
    timer = std::min(timer + engine::loop.Time.Delta, m_Config->TimePaying());
    if (m_Visual) m_Visual->SetProgress(timer / std::max(0.01f, m_Config->TimePaying()));
  }
  if (Drav::PlayerData::Money().TrySpend(m_Config->Fine())) {
    m_ActivityManager->AddCooldown(m_Config->FineID(), m_Config->Cooldown());
    Toast::Show(TextLocalizePresets::GetFinePaidText(),
                TextLocalizePresets::GetSpentCurrencyText(m_Config->Fine(), "Soft"), 2.f);
  } else {
    Toast::Show(TextLocalizePresets::GetInsufficientFundsText(), 2.f);
    co_await engine::Delay(2, engine::Clock::Unscaled);  // also when the car has left meanwhile
    if (OfferMoney) OfferMoney();
  }
  UpdateZoneState();
}

// ---- Races

void InteractiveActivityZoneRace::EndInit() {
  UpdateVisualText(-1);
  UpdateZoneState();
}
void InteractiveActivityZoneRace::OnDisable() {
  InteractiveActivityZoneBase::OnDisable();
  StopCountdown();
  PlayerVehicleControlEnable(true);
}

void InteractiveActivityZoneRace::UpdateVisualText(int countdown) {
  if (m_Visual)
    m_Visual->SetText(countdown < 0    ? TextLocalizePresets::GetRaceJoinText()
                      : countdown == 0 ? TextLocalizePresets::GetRaceGoText()
                                       : TextLocalizePresets::GetRaceCountdownText(countdown));
}

void InteractiveActivityZoneRace::TriggerEnter(engine::Collider& other) {
  auto* vehicle = other.Object().GetInParents<Vehicle>();
  if (!vehicle) return;
  bool changed = false;
  if (m_LevelManager && m_LevelManager->IsPlayerVehicle(*vehicle) && m_PlayerVehicle != vehicle) {
    m_PlayerVehicle = vehicle;
    changed = true;
    TryStartToastCountdown();
  }
  if (std::ranges::find(m_VehiclesInZone, vehicle) == m_VehiclesInZone.end()) {
    m_VehiclesInZone.push_back(vehicle);
    changed = true;
  }
  if (std::ranges::find(m_VehicleCollidersInZone, &other) == m_VehicleCollidersInZone.end())
    m_VehicleCollidersInZone.push_back(other);
  if (changed) UpdateZoneState();
}

void InteractiveActivityZoneRace::TriggerExit(engine::Collider& other) {
  std::erase_if(m_VehicleCollidersInZone, [&](const engine::Ref<engine::Collider>& collider) {
    return !collider || collider == &other || !collider->Running();
  });
  auto* vehicle = other.Object().GetInParents<Vehicle>();
  if (!vehicle) return;
  for (const auto& collider : m_VehicleCollidersInZone)
    if (collider->Object().GetInParents<Vehicle>() == vehicle) return;  // a part of it is still inside
  bool wasPlayer = m_PlayerVehicle == vehicle;
  if (wasPlayer) m_PlayerVehicle = nullptr;
  if (std::erase(m_VehiclesInZone, vehicle) || wasPlayer) UpdateZoneState();
}

void InteractiveActivityZoneRace::UpdateZoneState() {
  std::erase_if(m_VehiclesInZone, [](const engine::Ref<Vehicle>& vehicle) { return !vehicle || !vehicle->Running(); });
  bool room = m_LevelManager && m_LevelManager->CurrentMode == Drav::SceneMode::Multiplayer;
  if (m_VehiclesInZone.size() < size_t(room ? std::max(1, m_MinMultiplayerPlayersForStart) : 1)) {
    if (m_PlayerVehicle && Drav::Utility::IsCooldownPassed("RACE_REQUIRE_PLAYERS_NOTIFY", 2, false))
      Toast::Show(TextLocalizePresets::GetRaceNotEnoughPlayersText(), 2.f);
    m_CurrentState = RaceZoneState::Idle;
    if (m_Visual) m_Visual->SetProgress(0);
    StopCountdown();
    PlayerVehicleControlEnable(true);
    UpdateVisualText(-1);
  } else if (m_CurrentState != RaceZoneState::Countdown) {
    m_CurrentState = RaceZoneState::Countdown;
    RunCountdown(m_Countdown.Restart());
  }
}

engine::Task<void> InteractiveActivityZoneRace::RunCountdown(engine::CancelToken token) {
  int countdown = std::max(1, m_CountdownSeconds);
  m_Timer = countdown;
  TryStartToastCountdown();
  UpdateVisualText(m_Timer);
  float second = 0, total = 0;
  for (bool ready = false; m_Timer > 0;) {
    if (m_Timer == 1 && !std::exchange(ready, m_Timer == 1)) {
      if (m_TeleportType == TeleportType::AfterReadyToStart) TryTeleportToStartPoint();
      PlayerVehicleControlEnable(false);
    }
    co_await engine::NextFrame(token);
    second += engine::loop.Time.UnscaledDelta;
    total += engine::loop.Time.UnscaledDelta;
    if (m_Visual) m_Visual->SetProgress(total / float(countdown));
    if (second < 1) continue;
    second = 0;
    UpdateVisualText(--m_Timer);
  }
  if (m_TeleportType == TeleportType::AfterCountdown) TryTeleportToStartPoint();
  PlayerVehicleControlEnable(true);
  if (m_PlayerVehicle) Drav::Gameplay::Events::GameplayEvents::InvokeOnDragRaceStarted();
  co_await engine::Delay(2, engine::Clock::Unscaled, token);
  m_CurrentState = RaceZoneState::Idle;
  m_Timer = -1;
  UpdateZoneState();
}

// Whoever was blocked is set free again, also when he has left the zone meanwhile.
void InteractiveActivityZoneRace::PlayerVehicleControlEnable(bool enable) {
  if (m_Blocked && enable) m_Blocked->CarController->BlockControl = false;
  m_Blocked = nullptr;
  if (enable || !m_PlayerVehicle || !m_DisablePlayerControl) return;
  m_PlayerVehicle->CarController->BlockControl = true;
  m_Blocked = m_PlayerVehicle;
}

void InteractiveActivityZoneRace::TryTeleportToStartPoint() {
  auto place = std::ranges::find(m_VehiclesInZone, m_PlayerVehicle);
  size_t index = size_t(place - m_VehiclesInZone.begin());
  if (!m_PlayerVehicle || place == m_VehiclesInZone.end() || index >= m_StartPoints.size()) return;
  engine::Vec3 start = m_StartPoints[index]->Position();
  start.y = m_PlayerVehicle->Object().Position().y;
  m_PlayerVehicle->ResetVehicleTo(start, m_StartPoints[index]->Rotation());
  auto* player = m_LevelManager->PlayerController.get();
  if (player && player->Camera) player->Camera->UpdateActiveCamera(true, true);
}

void InteractiveActivityZoneRace::TryStartToastCountdown() {
  if (!m_PlayerVehicle || m_CurrentState != RaceZoneState::Countdown) return;
  engine::Ref<InteractiveActivityZoneRace> self = this;
  Toast::Show(
      "3", TextLocalizePresets::GetRaceBeforeText(), this,
      [self] {
        return !self || !self->m_PlayerVehicle || self->m_Timer < 0 || self->m_CurrentState != RaceZoneState::Countdown;
      },
      [self] {
        Vandor::Utility::ToastUpdateInfo info;
        info.needUpdate = true;
        bool counts = self && self->m_Timer >= 1;
        info.titleText = counts ? std::to_string(self->m_Timer) : TextLocalizePresets::GetRaceStartText();
        if (counts) info.additionalText = TextLocalizePresets::GetRaceBeforeText();
        return info;
      });
}

}  // namespace Kelto::InteractiveActivitySystem
