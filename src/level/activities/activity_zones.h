#pragma once
// Marked areas of a level where something happens while the player's car stands in them: a fine to pay, a race that
// starts. How long a fine can't be paid again is remembered by its id, also while the game is closed.
#include "data/saved_document.h"
#include "engine/scene/content.h"
#include "engine/ui/graphics.h"
#include "foundation/helpers.h"
#include "foundation/time_formatter.h"
#include "level/level_manager.h"

namespace Kelto::InteractiveActivitySystem {

using Drav::VehicleManagment::Vehicle;

class InteractiveActivityManager : public engine::Component, public Drav::IInitializable {
  CLASS(InteractiveActivityManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "INTERACTIVE_ACTIVITY_SAVES";
  engine::Event<const std::string&, int64_t> OnUpdateCooldown;  // activity, seconds left

  struct ActivityCooldown {
    CLASS(ActivityCooldown, void)
    std::string activityID;
    int64_t remainedTime = 0;
  };
  struct SaveRecord {
    CLASS(SaveRecord, void)
    int64_t lastServerTime = 0;
    std::vector<ActivityCooldown> cooldowns;
  };

  void Initialize() override;
  bool IsInitialized() const override { return m_IsInitialized; }
  void AddCooldown(const std::string& activityID, int64_t seconds);
  bool HasCooldown(const std::string& activityID) const { return GetCooldownRemainedTime(activityID) > 0; }
  int64_t GetCooldownRemainedTime(const std::string& activityID) const;
  const ActivityCooldown* FindCooldown(const std::string& activityID) const;
  void DecreaseCooldowns(int64_t seconds);
  void SaveData();
  void LoadData();

 protected:
  void OnUpdate() override;

 private:
  std::vector<ActivityCooldown> m_Cooldowns;
  Drav::Data::SavedDocument<SaveRecord> m_Saved{SAVE_KEY, "Interactive Activity Saves"};
  bool m_IsInitialized = false;
  float m_TempDeltaForDecreaseCooldowns = 0;
};

class InteractiveActivityZoneVisual : public engine::Component {
  CLASS(InteractiveActivityZoneVisual, engine::Component)
 public:
  void SetColorProgress(const engine::Color& color) { m_ImageFill->SetColor(color); }
  void SetProgress(float progress, bool reverse = false) { m_ImageFill->SetFill(reverse ? 1 - progress : progress); }
  void SetText(const std::string& text) { m_Text->Show(text); }

 private:
  engine::Ref<engine::ui::Image> m_ImageFill;
  engine::Ref<engine::ui::Text> m_Text;
};

class InteractiveActivityZoneBase : public engine::Component {
  CLASS(InteractiveActivityZoneBase, engine::Component)
 protected:
  void OnStart() override;
  void OnEnable() override { TrySubscribeEvents(); }
  void OnDisable() override { TryUnsubscribeEvents(); }
  virtual void EndInit() {}
  virtual void SubscribeEvents() {}
  virtual void UnsubscribeEvents() {}
  virtual void TriggerEnter(engine::Collider& other) {}
  virtual void TriggerExit(engine::Collider& other) {}
  void TrySubscribeEvents();
  void TryUnsubscribeEvents();
  bool IsPlayers(const engine::Collider* collider) const { return m_LevelManager->IsPlayerVehicle(collider); }

  engine::Ref<InteractiveActivityZoneVisual> m_Visual;
  engine::Ref<InteractiveActivityManager> m_ActivityManager;
  engine::Ref<Drav::LevelManager> m_LevelManager;
  bool m_Inited = false, m_EventsSubscribed = false;

 private:
  engine::Task<void> InitAsync();
};

class InteractiveActivityZoneFineConfig : public engine::Asset {
  CLASS(InteractiveActivityZoneFineConfig, engine::Asset)
 public:
  const std::string& FineID() const { return _fineID; }
  int Fine() const { return std::max(1, _fine); }
  float TimePaying() const { return std::max(0.f, _timePaying); }
  int64_t Cooldown() const { return _cooldown.TotalSeconds(); }

 private:
  std::string _fineID = "FINE_GLOBAL";
  int _fine = 100;
  float _timePaying = 5;
  Utils::DurationPreset _cooldown;
};

class InteractiveActivityZoneFine : public InteractiveActivityZoneBase {
  CLASS(InteractiveActivityZoneFine, InteractiveActivityZoneBase)
 public:
  enum class FineZoneState { ReadyToPay, Paying, Cooldown };
  FineZoneState State() const { return m_CurrentState; }
  void UpdateZoneState();
  void StartPaying() { Pay(m_CtsPaying.Restart()); }  // from the beginning
  void StopPaying() { m_CtsPaying.Cancel(); }
  bool HasCooldown() const { return m_ActivityManager->HasCooldown(m_Config->FineID()); }
  int64_t GetCooldownRemainedTime() const { return m_ActivityManager->GetCooldownRemainedTime(m_Config->FineID()); }
  void UpdateVisualText();
  void UpdateVisualCooldown() { UpdateVisualCooldown(GetCooldownRemainedTime()); }
  void UpdateVisualCooldown(int64_t remainedTime);

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void EndInit() override;
  void SubscribeEvents() override;
  void UnsubscribeEvents() override { m_Listener.Clear(); }
  void TriggerEnter(engine::Collider& other) override;
  void TriggerExit(engine::Collider& other) override;

 private:
  void CooldownUpdated(const std::string& activityID, int64_t remainedTime);
  engine::Task<void> Pay(engine::CancelToken token);

  engine::Ref<InteractiveActivityZoneFineConfig> m_Config;
  engine::Color m_ColorDefault{1, 1, 1, 1}, m_ColorCooldown{1, 0, 0, 1};
  FineZoneState m_CurrentState = FineZoneState::ReadyToPay;
  engine::Ref<engine::Collider> m_PlayerCollider;
  engine::CancelSource m_CtsPaying;
  engine::Connections m_Listener;
};

enum class TeleportType : uint8_t { None, AfterReadyToStart, AfterCountdown };
ENUM(TeleportType, None, AfterReadyToStart, AfterCountdown)

class InteractiveActivityZoneRace : public InteractiveActivityZoneBase {
  CLASS(InteractiveActivityZoneRace, InteractiveActivityZoneBase)
 public:
  enum class RaceZoneState { Idle, Countdown };
  engine::Event<> OnReady;  // everybody stands where he starts, a second before it
  engine::Event<> OnGo;
  engine::Event<int> OnCount;  // the seconds left; 0: go; -1: nobody waits
  RaceZoneState State() const { return m_CurrentState; }
  const std::vector<engine::Ref<Vehicle>>& Started() const { return m_Started; }
  bool IsPlayerInside() const { return bool(m_PlayerVehicle); }
  int Timer() const { return m_Timer; }
  void UpdateZoneState();

 protected:
  void OnDisable() override;
  void EndInit() override;
  void TriggerEnter(engine::Collider& other) override { TryEnterVehicle(other); }
  void TriggerExit(engine::Collider& other) override { TryExitVehicle(other); }

 private:
  void TryEnterVehicle(engine::Collider& collider);
  void TryExitVehicle(engine::Collider& collider);
  std::vector<engine::Ref<Vehicle>> Waiting() const;
  bool IsPlayerWaiting() const;
  engine::Task<void> StartCountdown(engine::CancelToken token);
  void StopCountdown() { m_CtsCountdown.Cancel(); }
  void TryTeleportToStartPoint();
  void UpdateVisualText(int countdown);
  void TryStartToastCountdown();

  int m_Countdown = 3, m_MinMultiplayerPlayersForStart = 2;
  TeleportType m_TeleportType = TeleportType::None;
  bool m_DisablePlayerControl = false;
  std::vector<engine::Ref<engine::SceneObject>> m_StartPoints;
  RaceZoneState m_CurrentState = RaceZoneState::Idle;
  engine::Ref<Vehicle> m_PlayerVehicle;
  std::vector<engine::Ref<Vehicle>> m_VehiclesInZone;
  std::vector<engine::Ref<Vehicle>> m_Started;  // and are still inside: they have to leave before they can start again
  std::vector<engine::Ref<engine::Collider>> m_VehicleCollidersInZone;
  int m_Timer = -1;
  engine::CancelSource m_CtsCountdown;
  Drav::Gameplay::VehicleManagment::DriverHold m_Hold;
};

}  // namespace Kelto::InteractiveActivitySystem
