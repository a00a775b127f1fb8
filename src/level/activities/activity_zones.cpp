#include "level/activities/activity_zones.h"

#include <algorithm>

#include "data/player_data.h"
#include "driver/camera_controller.h"
#include "driver/player_controller.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "level/clear_road.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/net/switch_sync.h"
#include "vehicle/vehicle_tuning.h"

namespace Kelto::InteractiveActivitySystem {

using Drav::Toast;
using Drav::Gameplay::VehicleManagment::DriverHold;
using ::Multiplayer::Gameplay::MultiplayerVehiclePassiveMode;
using ::Multiplayer::Gameplay::MultiplayerVehicleView;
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
DESCRIBE(InteractiveActivityZoneBase) { FIELD(m_Visual); }
DESCRIBE(InteractiveActivityZoneFineConfig) { FIELDS(_fineID, _fine, _timePaying, _cooldown); }
DESCRIBE(InteractiveActivityZoneFine) { FIELDS(m_Config, m_ColorDefault, m_ColorCooldown); }
DESCRIBE(InteractiveActivityZoneRace) {
  FIELDS(m_Countdown, m_MinMultiplayerPlayersForStart, m_TeleportType, m_DisablePlayerControl, m_StartPoints);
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
  DecreaseCooldowns(std::max<int64_t>(0, Drav::ServerClock::Timestamp() - record.lastServerTime));
}
void InteractiveActivityManager::SaveData() { m_Saved.Save({Drav::ServerClock::Timestamp(), m_Cooldowns}); }

void InteractiveActivityManager::OnUpdate() {
  if (!m_IsInitialized) return;
  m_TempDeltaForDecreaseCooldowns += engine::loop.Time.UnscaledDelta;
  if (m_TempDeltaForDecreaseCooldowns < 1) return;
  DecreaseCooldowns(1);
  m_TempDeltaForDecreaseCooldowns = 0;
}

void InteractiveActivityManager::DecreaseCooldowns(int64_t seconds) {
  for (size_t i = m_Cooldowns.size(); i-- > 0;) {
    ActivityCooldown& cooldown = m_Cooldowns[i];
    cooldown.remainedTime = std::max<int64_t>(0, cooldown.remainedTime - seconds);
    ActivityCooldown now = cooldown;
    if (now.remainedTime == 0) {
      m_Cooldowns.erase(m_Cooldowns.begin() + std::ptrdiff_t(i));
      SaveData();  // while it runs, the save needn't follow: it tells when it was written
    }
    OnUpdateCooldown(now.activityID, now.remainedTime);
  }
}

void InteractiveActivityManager::AddCooldown(const std::string& activityID, int64_t seconds) {
  auto known = std::ranges::find(m_Cooldowns, activityID, &ActivityCooldown::activityID);
  if (known == m_Cooldowns.end()) known = m_Cooldowns.insert(known, {activityID, 0});
  known->remainedTime += seconds;
  SaveData();
  OnUpdateCooldown(activityID, known->remainedTime);
}
auto InteractiveActivityManager::FindCooldown(const std::string& activityID) const -> const ActivityCooldown* {
  auto known = std::ranges::find(m_Cooldowns, activityID, &ActivityCooldown::activityID);
  return known == m_Cooldowns.end() ? nullptr : &*known;
}

int64_t InteractiveActivityManager::GetCooldownRemainedTime(const std::string& activityID) const {
  const ActivityCooldown* cooldown = FindCooldown(activityID);
  return cooldown ? cooldown->remainedTime : 0;
}

// ---- What zones have in common

void InteractiveActivityZoneBase::OnStart() {
  const engine::Ref collider = Get<engine::Collider>();
  collider->OnTriggerEnter.Add(this, [this](engine::Collider& other) { TriggerEnter(other); });
  collider->OnTriggerExit.Add(this, [this](engine::Collider& other) { TriggerExit(other); });
  InitAsync();
}
engine::Task<void> InteractiveActivityZoneBase::InitAsync() {
  m_ActivityManager = Drav::EntryPoint::Get<InteractiveActivityManager>();
  m_LevelManager = Drav::EntryPoint::Get<Drav::LevelManager>();
  co_await engine::Until([this] { return m_ActivityManager->IsInitialized() && m_LevelManager->IsInitialized(); });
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
  if (!m_EventsSubscribed) return;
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
  StopPaying();
}
void InteractiveActivityZoneFine::EndInit() {
  engine::localization.OnLanguageChanged.Add(this, &InteractiveActivityZoneFine::UpdateVisualText);
  UpdateZoneState();
  UpdateVisualText();
}

void InteractiveActivityZoneFine::UpdateVisualText() {
  m_Visual->SetText(TextLocalizePresets::GetFineAmountText(m_Config->Fine()));
}
void InteractiveActivityZoneFine::SubscribeEvents() {
  m_Listener += m_ActivityManager->OnUpdateCooldown.Add(
      this, [this](const std::string& activityID, int64_t remainedTime) { CooldownUpdated(activityID, remainedTime); });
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
  if (activityID != m_Config->FineID()) return;
  bool begins = m_CurrentState == FineZoneState::ReadyToPay && remainedTime > 0;  // it was paid elsewhere
  if (begins || (m_CurrentState == FineZoneState::Cooldown && remainedTime < 1))
    UpdateZoneState();
  else if (m_CurrentState == FineZoneState::Cooldown)
    UpdateVisualCooldown(remainedTime);
}
void InteractiveActivityZoneFine::UpdateVisualCooldown(int64_t remainedTime) {
  m_Visual->SetProgress(float(remainedTime) / float(std::max<int64_t>(1, m_Config->Cooldown())));
}

void InteractiveActivityZoneFine::UpdateZoneState() {
  FineZoneState before = m_CurrentState;
  bool present = bool(m_PlayerCollider), cooldown = HasCooldown();
  if (present && m_PlayerCollider->Object().GetInParents<Vehicle>()->Tuning->IsIPolice()) {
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
  m_Visual->SetColorProgress(m_CurrentState == FineZoneState::Cooldown ? m_ColorCooldown : m_ColorDefault);
  m_Visual->SetProgress(0);
  if (before == FineZoneState::Paying && m_CurrentState != FineZoneState::Paying) StopPaying();
  if (m_CurrentState == FineZoneState::Paying) StartPaying();
  if (m_CurrentState == FineZoneState::Cooldown) UpdateVisualCooldown();
}

engine::Task<void> InteractiveActivityZoneFine::Pay(engine::CancelToken token) {
  for (float timer = 0; timer < m_Config->TimePaying();) {
    co_await engine::NextFrame(token);
    if (!m_PlayerCollider) co_return UpdateZoneState();    // a car that is exchanged never drives out
    if (!m_LevelManager->IsCanControlVehicle()) continue;  // its driver can't leave
    timer = std::min(timer + engine::loop.Time.Delta, m_Config->TimePaying());
    m_Visual->SetProgress(timer / std::max(0.01f, m_Config->TimePaying()));
  }
  if (Drav::PlayerData::Money().TrySpend(m_Config->Fine())) {
    m_ActivityManager->AddCooldown(m_Config->FineID(), m_Config->Cooldown());
    Toast::Show(TextLocalizePresets::GetFinePaidText(),
                TextLocalizePresets::GetSpentCurrencyText(m_Config->Fine(), "Soft"), 2.f);
  } else {
    Toast::Show(TextLocalizePresets::GetInsufficientFundsText(), 2.f);
    co_await engine::Delay(2, engine::Clock::Unscaled);  // also when the car has left meanwhile
    Drav::Gameplay::ClearRoad::OfferMoney(*this);
  }
  UpdateZoneState();
}

// ---- Races

static bool Contains(const std::vector<engine::Ref<Vehicle>>& vehicles, const Vehicle* vehicle) {
  return std::ranges::any_of(vehicles, [=](const auto& known) { return known == vehicle; });
}

void InteractiveActivityZoneRace::EndInit() {
  engine::localization.OnLanguageChanged.Add(this, [this] {
    if (m_CurrentState == RaceZoneState::Idle) UpdateVisualText(-1);
  });
  UpdateVisualText(-1);
  UpdateZoneState();
}
void InteractiveActivityZoneRace::OnDisable() {
  InteractiveActivityZoneBase::OnDisable();
  StopCountdown();
  m_Hold = {};
}

void InteractiveActivityZoneRace::UpdateVisualText(int countdown) {
  const bool isOpen = countdown < 0 && (!m_PlayerVehicle || IsPlayerWaiting());
  m_Visual->SetText(countdown > 0 ? TextLocalizePresets::GetRaceCountdownText(countdown)
                    : isOpen      ? TextLocalizePresets::GetRaceJoinText()
                                  : TextLocalizePresets::GetRaceGoText());  // until he does
  OnCount(countdown);
}

std::vector<engine::Ref<Vehicle>> InteractiveActivityZoneRace::Waiting() const {
  std::vector<engine::Ref<Vehicle>> waiting = m_VehiclesInZone;
  std::erase_if(waiting, [this](const auto& vehicle) { return Contains(m_Started, vehicle.get()); });
  return waiting;
}
bool InteractiveActivityZoneRace::IsPlayerWaiting() const {
  return m_PlayerVehicle && !Contains(m_Started, m_PlayerVehicle.get());
}

void InteractiveActivityZoneRace::TryEnterVehicle(engine::Collider& other) {
  auto* vehicle = other.Object().GetInParents<Vehicle>();
  if (!vehicle) return;
  const bool isPlayers = m_LevelManager->IsPlayerVehicle(*vehicle);
  const bool isOthers = m_LevelManager->CurrentMode == Drav::SceneMode::Multiplayer && vehicle->MpView;
  if (!isPlayers && !(isOthers && !vehicle->MpView->IsMine()))
    return;  // he starts races, not his rival, nor a car that he looks at
  bool changed = false;
  if (isPlayers && m_PlayerVehicle != vehicle) {
    m_PlayerVehicle = vehicle;
    changed = true;
    TryStartToastCountdown();
  }
  if (!Contains(m_VehiclesInZone, vehicle)) {
    m_VehiclesInZone.push_back(vehicle);
    changed = true;
  }
  if (std::ranges::find(m_VehicleCollidersInZone, &other) == m_VehicleCollidersInZone.end())
    m_VehicleCollidersInZone.push_back(other);
  if (changed) UpdateZoneState();
}

void InteractiveActivityZoneRace::TryExitVehicle(engine::Collider& other) {
  std::erase_if(m_VehicleCollidersInZone, [&](const engine::Ref<engine::Collider>& collider) {
    return !collider || collider == &other || !collider->Running();
  });
  auto* vehicle = other.Object().GetInParents<Vehicle>();
  if (!vehicle) return;
  for (const auto& collider : m_VehicleCollidersInZone)
    if (collider->Object().GetInParents<Vehicle>() == vehicle) return;  // a part of it is still inside
  bool wasPlayer = m_PlayerVehicle == vehicle;
  if (wasPlayer) m_PlayerVehicle = nullptr;
  const bool drivesOff = std::erase(m_Started, vehicle) && wasPlayer && vehicle->Running();  // not: was exchanged
  if (drivesOff) Drav::Gameplay::Events::GameplayEvents::InvokeOnDragRaceStarted();
  if (std::erase(m_VehiclesInZone, vehicle) || wasPlayer) UpdateZoneState();
}

void InteractiveActivityZoneRace::UpdateZoneState() {
  for (auto* vehicles : {&m_VehiclesInZone, &m_Started})
    std::erase_if(*vehicles, [](const engine::Ref<Vehicle>& vehicle) { return !vehicle || !vehicle->Running(); });
  bool room = m_LevelManager->CurrentMode == Drav::SceneMode::Multiplayer;
  if (Waiting().size() < size_t(room ? std::max(1, m_MinMultiplayerPlayersForStart) : 1)) {
    if (IsPlayerWaiting() && Drav::Utility::IsCooldownPassed("RACE_REQUIRE_PLAYERS_NOTIFY", 2, false))
      Toast::Show(TextLocalizePresets::GetRaceNotEnoughPlayersText(), 2.f);
    m_CurrentState = RaceZoneState::Idle;
    m_Visual->SetProgress(0);
    StopCountdown();
    m_Hold = {};
    UpdateVisualText(-1);
  } else if (m_CurrentState != RaceZoneState::Countdown) {
    m_CurrentState = RaceZoneState::Countdown;
    StartCountdown(m_CtsCountdown.Restart());
  }
}

engine::Task<void> InteractiveActivityZoneRace::StartCountdown(engine::CancelToken token) {
  int countdown = std::max(1, m_Countdown);
  m_Timer = countdown;
  TryStartToastCountdown();
  UpdateVisualText(m_Timer);
  float second = 0, total = 0;
  for (bool ready = false; m_Timer > 0;) {
    if (m_Timer == 1 && !std::exchange(ready, m_Timer == 1)) {
      if (m_TeleportType == TeleportType::AfterReadyToStart) TryTeleportToStartPoint();
      if (IsPlayerWaiting() && m_DisablePlayerControl) m_Hold = m_LevelManager->Take(DriverHold::Driving);
      OnReady();
    }
    co_await engine::NextFrame(token);
    UpdateZoneState();  // who leaves the room, or exchanges his car, never drives out
    if (token.Cancelled()) co_return;
    const bool isAlone = m_LevelManager->CurrentMode == Drav::SceneMode::Single;  // then the game may stand meanwhile
    const float passed = isAlone ? engine::loop.Time.Delta : engine::loop.Time.UnscaledDelta;
    second += passed;
    total += passed;
    m_Visual->SetProgress(total / float(countdown));
    if (second < 1) continue;
    second = 0;
    UpdateVisualText(--m_Timer);
  }
  if (m_TeleportType == TeleportType::AfterCountdown) TryTeleportToStartPoint();
  m_Hold = {};
  m_Started = m_VehiclesInZone;
  OnGo();
  co_await engine::Delay(2, engine::Clock::Unscaled, token);
  m_CurrentState = RaceZoneState::Idle;
  m_Timer = -1;
  UpdateZoneState();
}

void InteractiveActivityZoneRace::TryTeleportToStartPoint() {
  auto waiting = Waiting();
  for (const auto& vehicle : waiting)  // the others are still on their way to their places
    if (auto* other = vehicle != m_PlayerVehicle ? MultiplayerVehicleView::Of(*vehicle) : nullptr)
      other->GetSyncComponent<MultiplayerVehiclePassiveMode>()->PassFor(1);
  // Each machine sees the cars arrive in another order.
  std::ranges::stable_sort(waiting, {}, [](const auto& vehicle) {
    return vehicle->MpView ? vehicle->MpView->OwnerUserId() : std::string();
  });
  if (waiting.size() == 2 && m_StartPoints.size() > 1) {  // who stand side by side don't cross each other's way
    constexpr float width = 1.5f;                         // of the slimmest car
    const engine::Vec3 across = Normalized(m_StartPoints[1]->Position() - m_StartPoints[0]->Position());
    const engine::Vec3 between = waiting[0]->Object().Position() - waiting[1]->Object().Position();
    if (Dot(between, across) > width) std::swap(waiting[0], waiting[1]);
  }
  const size_t index = size_t(std::ranges::find(waiting, m_PlayerVehicle) - waiting.begin());
  if (!m_PlayerVehicle || index >= std::min(waiting.size(), m_StartPoints.size())) return;
  engine::Vec3 start = m_StartPoints[index]->Position();
  start.y = m_PlayerVehicle->Object().Position().y;
  m_LevelManager->VehicleMoveTo(start, m_StartPoints[index]->Rotation());
  m_LevelManager->PlayerController->Camera->UpdateActiveCamera(true);
}

void InteractiveActivityZoneRace::TryStartToastCountdown() {
  if (!IsPlayerWaiting() || m_CurrentState != RaceZoneState::Countdown) return;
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
