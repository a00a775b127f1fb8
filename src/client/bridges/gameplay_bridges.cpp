// These bridges report to the quests what the player does while he drives.
#include <cmath>
#include <unordered_set>

#include "client/bridges/event_bridge.h"
#include "foundation/threshold_counter.h"
#include "level/level_manager.h"
#include "level/quests/map_quests.h"
#include "level/world/environment.h"
#include "level/world/props.h"
#include "level/world/regions.h"
#include "level/world/triggers.h"
#include "platform/statwell.h"
#include "social/tournaments/tournament_configs.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/lowrider_events.h"
#include "vehicle_sim/car_controller.h"

namespace Kelto::EventBridges {

namespace {

using Drav::Gameplay::Environment::BaseProp;
using Drav::Gameplay::Environment::DynamicProp;
using Drav::Gameplay::Environment::EnvironmentEvents;
using Drav::Gameplay::Events::GameplayEvents;
using Drav::Gameplay::LowriderGame::LowriderEvents;
using Drav::VehicleManagment::Vehicle;
using Drav::VehicleManagment::Telemetry::VehicleDistanceTracker;
using Kelto::QuestSystem::QuestMessage;
using Kelto::QuestSystem::QuestMessageParameterType;
using Kelto::QuestSystem::QuestMessageType;
using Kelto::Utils::ThresholdCounter;

class EventBridgeDamage final : public EventBridge {
  void SubscribeEvents() override {
    _subscriptions +=
        GameplayEvents::OnVehicleDamage.Add(this, [this](Vehicle& vehicle, int damage, engine::Collider* obstacle) {
          Drav::LevelManager* level = _controller->LevelManager();
          if (damage < 1 || !level->IsPlayerVehicle(vehicle) || level->IsPlayerVehicle(obstacle)) return;
          Send(QuestMessage(QuestMessageType::TookDamage, damage));
        });
  }
};

class EventBridgeDistance final : public EventBridge {
  static constexpr float DISTANCE_THRESHOLD_QUEST = 3, DISTANCE_THRESHOLD_TOURNAMENT = 50,
                         DISTANCE_THRESHOLD_STATWELL = 100;  // metres
  void SubscribeEvents() override {
    _distanceTracker = _controller->LevelManager()->GetOrAddDistanceTracker();
    _subscriptions += _distanceTracker->OnDistanceChanged.Add(this, [this](float total) {
      float delta = total - std::exchange(_lastTotalDistance, total);
      for (ThresholdCounter* counter : {&_counterDistanceQuest, &_counterDistanceTournament, &_counterDistanceStatwell})
        counter->Add(delta);
    });
  }
  void SendDistance(int metres) {
    bool isDead = _distanceTracker->Vehicle && _distanceTracker->Vehicle->IsDead;
    Send(QuestMessage(QuestMessageType::Distance, metres, {{QuestMessageParameterType::IsDead, isDead}}));
  }
  float _lastTotalDistance = 0;
  engine::Ref<VehicleDistanceTracker> _distanceTracker;
  ThresholdCounter _counterDistanceQuest = ThresholdCounter::CreateWithIntCallback(
      DISTANCE_THRESHOLD_QUEST, true, [this](int metres) { SendDistance(metres); });
  ThresholdCounter _counterDistanceTournament = ThresholdCounter::CreateWithIntCallback(
      DISTANCE_THRESHOLD_TOURNAMENT, true,
      [this](int metres) { IncreaseScore(TournamentType::TotalDistanceDriven, metres); });
  ThresholdCounter _counterDistanceStatwell = ThresholdCounter::CreateWithIntCallback(
      DISTANCE_THRESHOLD_STATWELL, true, [](int) { Drav::StatwellSender::SendEvent("drive_100m"); });
};

class EventBridgeMaxSpeed final : public EventBridge {
  static constexpr int SPEED_CHECK_INTERVAL_MS = 50, SPEED_SEND_TICK_INTERVAL = 5;

 public:
  void Initialize(EventBridgeController& controller) override {
    EventBridge::Initialize(controller);
    _currentVehicle = controller.LevelManager()->SelectedVehicle;
    Sample(_cts.Token()).Detach();
  }
  void Dispose() override {
    EventBridge::Dispose();
    _cts.Cancel();
  }

 private:
  void SubscribeEvents() override {
    _subscriptions += GameplayEvents::OnSetNewVehicle.Add(this, [this](Vehicle& vehicle) {
      _currentVehicle = vehicle;
      _maxSpeed = 0;
      _tickCounter = 0;
    });
  }
  engine::Task<void> Sample(engine::CancelToken token) {
    for (;;) {
      if (!_currentVehicle) {
        _currentVehicle = _controller->LevelManager()->SelectedVehicle;
      } else {
        float speed = _currentVehicle->CarController->SpeedInHour();
        if (speed >= 1) {
          _maxSpeed = std::max(_maxSpeed, speed);
          if (++_tickCounter >= SPEED_SEND_TICK_INTERVAL) SendSpeed();
        } else if (_lastSendedMaxSpeed > 0) {
          _maxSpeed = 0;
          SendSpeed();
        }
      }
      co_await engine::Delay(SPEED_CHECK_INTERVAL_MS / 1000.0, engine::Clock::Game, token);
    }
  }
  std::string Region() const {
    auto* town = Drav::EntryPoint::Get<Drav::Gameplay::Environment::Environment>();
    auto* region = _currentVehicle && town && town->RegionManager
                       ? town->RegionManager->FindRegion(_currentVehicle->Object().Position(), true)
                       : nullptr;
    return region ? region->TermName : "";
  }
  void SendSpeed() {
    Send(QuestMessage(QuestMessageType::MaxSpeed, int(_maxSpeed), {{QuestMessageParameterType::Region, Region()}}));
    _lastSendedMaxSpeed = std::exchange(_maxSpeed, 0.f);
    _tickCounter = 0;
  }
  engine::Ref<Vehicle> _currentVehicle;
  float _maxSpeed = 0, _lastSendedMaxSpeed = 0;
  int _tickCounter = 0;
  engine::CancelSource _cts;
};

class EventBridgePropKnockdown final : public EventBridge {
  static constexpr float KNOCKDOWN_AFTER_RECOVERY_THRESHOLD = 0.1f;  // seconds
  void SubscribeEvents() override {
    _subscriptions += EnvironmentEvents::OnPropCollisionEnter.Add(this, [this](BaseProp& prop, const auto&) {
      if (!_knockdownProps.insert(prop).second) return;
      auto* dynamic = dynamic_cast<DynamicProp*>(&prop);
      bool afterRecovery =
          dynamic && engine::loop.Time.Game - dynamic->TimeWhenRecovered < KNOCKDOWN_AFTER_RECOVERY_THRESHOLD;
      Send(QuestMessage(QuestMessageType::PropKnockdown, 1,
                        {{QuestMessageParameterType::PropType, prop.PropType},
                         {QuestMessageParameterType::IsPropKnockdownAfterRecovery, afterRecovery}}));
    });
    _subscriptions +=
        EnvironmentEvents::OnPropRecovered.Add(this, [this](BaseProp& prop) { _knockdownProps.erase(prop); });
  }
  std::unordered_set<engine::Ref<BaseProp>> _knockdownProps;  // the props that lie on the ground
};

class EventBridgeSurviveOnDerby final : public EventBridge {
  static constexpr int SURVIVAL_SEND_INTERVAL_SECONDS = 1;

 public:
  void Dispose() override {
    EventBridge::Dispose();
    _cts.Cancel();
  }

 private:
  void SubscribeEvents() override {
    // This event comes once for each of the car's colliders.
    _subscriptions += EnvironmentEvents::OnDerbyArenaEntered.Add(this, [this] {
      if (std::exchange(_isInDerbyArena, true)) return;
      _totalSurvivalTime = 0;
      Count(_cts.Restart()).Detach();
    });
    _subscriptions += EnvironmentEvents::OnDerbyArenaLeft.Add(this, [this] {
      if (std::exchange(_isInDerbyArena, false)) _cts.Cancel();
    });
  }
  engine::Task<void> Count(engine::CancelToken token) {
    for (;;) {
      co_await engine::Delay(SURVIVAL_SEND_INTERVAL_SECONDS, engine::Clock::Game, token);
      ++_totalSurvivalTime;
      Send(QuestMessage(QuestMessageType::SurviveOnDerby, 1));
      Send(QuestMessage(QuestMessageType::SurviveOnDerbyTotal, _totalSurvivalTime));
    }
  }
  bool _isInDerbyArena = false;
  int _totalSurvivalTime = 0;
  engine::CancelSource _cts;
};

class EventBridgeDrift final : public EventBridge {
  static constexpr float DRIFT_THRESHOLD_QUEST = 3, DRIFT_THRESHOLD_TOURNAMENT = 30;  // points
  void SubscribeEvents() override {
    _subscriptions += GameplayEvents::OnStartDrift.Add(this, [this] { Reset(); });
    _subscriptions += GameplayEvents::OnDriftAddScore.Add(this, [this](float score) {
      _counterDriftQuest.Add(score);
      _counterDriftTournament.Add(score);
      _totalDrift += score;
    });
    _subscriptions += GameplayEvents::OnEndDrift.Add(this, [this] {
      _counterDriftQuest.FlushRemainingValues();
      _counterDriftTournament.FlushRemainingValues();
      int total = engine::RoundToInt(_totalDrift);
      Send(QuestMessage(QuestMessageType::DriftTotal, total));
      TrySetMaxScore(TournamentType::MaxDriftScore, total);
      Reset();
    });
  }
  void Reset() {
    _totalDrift = 0;
    _counterDriftQuest.Reset();
    _counterDriftTournament.Reset();
  }
  float _totalDrift = 0;
  ThresholdCounter _counterDriftQuest = ThresholdCounter::CreateWithIntCallback(
      DRIFT_THRESHOLD_QUEST, true, [this](int points) { Send(QuestMessage(QuestMessageType::Drift, points)); });
  ThresholdCounter _counterDriftTournament = ThresholdCounter::CreateWithIntCallback(
      DRIFT_THRESHOLD_TOURNAMENT, true, [this](int points) { IncreaseScore(TournamentType::TotalDriftScore, points); });
};

class EventBridgeHitOtherPlayer final : public EventBridge {
  static constexpr float DELAY_BETWEEN_HITS = 0.25f;  // seconds
  void SubscribeEvents() override {
    _subscriptions +=
        GameplayEvents::OnVehicleDamage.Add(this, [this](Vehicle& vehicle, int, engine::Collider* obstacle) {
          double now = engine::loop.Time.Game;
          Drav::LevelManager* level = _controller->LevelManager();
          if (now < _timeCanTextHit || !level->IsPlayerVehicle(vehicle)) return;
          Vehicle* other = obstacle ? obstacle->Object().GetInParents<Vehicle>() : nullptr;
          if (!other || other == &vehicle) return;
          Send(QuestMessage(QuestMessageType::HitOtherPlayer, 1));
          _timeCanTextHit = now + DELAY_BETWEEN_HITS;
        });
  }
  double _timeCanTextHit = 0;
};

class EventBridgeLowrider final : public EventBridge {
  void SubscribeEvents() override {
    _subscriptions += LowriderEvents::OnAddScore.Add(this, [this](float score) {
      Send(QuestMessage(QuestMessageType::Lowrider, int(score)));
      IncreaseScore(TournamentType::TotalLowriderScore, int64_t(score));
    });
    _subscriptions += LowriderEvents::OnChangeScore.Add(this, [this](float total) {
      Send(QuestMessage(QuestMessageType::LowriderTotal, int(total)));
      TrySetMaxScore(TournamentType::MaxLowriderScore, int64_t(total));
    });
  }
};

class EventBridgeMapQuest final : public EventBridge {
  void SubscribeEvents() override {
    if (auto* quests = _controller->MapQuestController())
      _subscriptions += quests->OnEndQuestSuccess.Add(this, [this](bool success) {
        if (!success) return;
        IncreaseScore(TournamentType::MapQuestsCompleted, 1);
      });
  }
};

}  // namespace

template <class... B> static std::vector<std::unique_ptr<EventBridge>> MakeAll() {
  std::vector<std::unique_ptr<EventBridge>> bridges;
  (bridges.push_back(std::make_unique<B>()), ...);
  return bridges;
}

std::vector<std::unique_ptr<EventBridge>> CreateGameplayBridges() {
  return MakeAll<EventBridgeDamage, EventBridgeDistance, EventBridgeMaxSpeed, EventBridgePropKnockdown,
                 EventBridgeSurviveOnDerby, EventBridgeDrift, EventBridgeHitOtherPlayer, EventBridgeLowrider,
                 EventBridgeMapQuest>();
}

}  // namespace Kelto::EventBridges
