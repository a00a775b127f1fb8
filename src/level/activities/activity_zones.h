#pragma once
// Marked areas of a level where something happens while the player's car stands in them: he pays a fine, or a race
// starts. After a fine he is safe from all fines with its id for a while. That time also runs while the game is closed.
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
  bool IsInitialized() const override { return _isInitialized; }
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
  std::vector<ActivityCooldown> _cooldowns;
  Drav::Data::SavedDocument<SaveRecord> _saved{SAVE_KEY, "Interactive Activity Saves"};
  bool _isInitialized = false;
  float _tempDeltaForDecreaseCooldowns = 0;
};

class InteractiveActivityZoneVisual : public engine::Component {
  CLASS(InteractiveActivityZoneVisual, engine::Component)
 public:
  void SetColorProgress(const engine::Color& color) { _imageFill->SetColor(color); }
  void SetProgress(float progress, bool reverse = false) { _imageFill->SetFill(reverse ? 1 - progress : progress); }
  void SetText(const std::string& text) { _text->Show(text); }

 private:
  engine::Ref<engine::ui::Image> _imageFill;
  engine::Ref<engine::ui::Text> _text;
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
  bool IsPlayers(const engine::Collider* collider) const { return _levelManager->IsPlayerVehicle(collider); }

  engine::Ref<InteractiveActivityZoneVisual> _visual;
  engine::Ref<InteractiveActivityManager> _activityManager;
  engine::Ref<Drav::LevelManager> _levelManager;
  bool _inited = false, _eventsSubscribed = false;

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
  FineZoneState State() const { return _currentState; }
  void UpdateZoneState();
  void StartPaying() { Pay(_ctsPaying.Restart()); }  // from the beginning
  void StopPaying() { _ctsPaying.Cancel(); }
  bool HasCooldown() const { return _activityManager->HasCooldown(_config->FineID()); }
  int64_t GetCooldownRemainedTime() const { return _activityManager->GetCooldownRemainedTime(_config->FineID()); }
  void UpdateVisualText();
  void UpdateVisualCooldown() { UpdateVisualCooldown(GetCooldownRemainedTime()); }
  void UpdateVisualCooldown(int64_t remainedTime);

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void EndInit() override;
  void SubscribeEvents() override;
  void UnsubscribeEvents() override { _listener.Clear(); }
  void TriggerEnter(engine::Collider& other) override;
  void TriggerExit(engine::Collider& other) override;

 private:
  void CooldownUpdated(const std::string& activityID, int64_t remainedTime);
  engine::Task<void> Pay(engine::CancelToken token);

  engine::Ref<InteractiveActivityZoneFineConfig> _config;
  engine::Color _colorDefault{1, 1, 1, 1}, _colorCooldown{1, 0, 0, 1};
  FineZoneState _currentState = FineZoneState::ReadyToPay;
  engine::Ref<engine::Collider> _playerCollider;
  engine::CancelSource _ctsPaying;
  engine::Connections _listener;
};

enum class TeleportType : uint8_t { None, AfterReadyToStart, AfterCountdown };
ENUM(TeleportType, None, AfterReadyToStart, AfterCountdown)

class InteractiveActivityZoneRace : public InteractiveActivityZoneBase {
  CLASS(InteractiveActivityZoneRace, InteractiveActivityZoneBase)
 public:
  enum class RaceZoneState { Idle, Countdown };
  engine::Event<> OnReady;  // a second before the start
  engine::Event<> OnGo;
  engine::Event<int> OnCount;  // the seconds left; 0: go; -1: nobody waits
  RaceZoneState State() const { return _currentState; }
  const std::vector<engine::Ref<Vehicle>>& Started() const { return _started; }
  bool IsPlayerInside() const { return bool(_playerVehicle); }
  int Timer() const { return _timer; }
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
  void StopCountdown() { _ctsCountdown.Cancel(); }
  void TryTeleportToStartPoint();
  void UpdateVisualText(int countdown);
  void TryStartToastCountdown();

  int _countdown = 3, _minMultiplayerPlayersForStart = 2;
  TeleportType _teleportType = TeleportType::None;
  bool _disablePlayerControl = false;
  std::vector<engine::Ref<engine::SceneObject>> _startPoints;
  RaceZoneState _currentState = RaceZoneState::Idle;
  engine::Ref<Vehicle> _playerVehicle;
  std::vector<engine::Ref<Vehicle>> _vehiclesInZone;
  std::vector<engine::Ref<Vehicle>> _started;  // must leave the zone before they can start again
  std::vector<engine::Ref<engine::Collider>> _vehicleCollidersInZone;
  int _timer = -1;
  engine::CancelSource _ctsCountdown;
  Drav::Gameplay::VehicleManagment::DriverHold _hold;
};

}  // namespace Kelto::InteractiveActivitySystem
