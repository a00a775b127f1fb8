#pragma once
// All players fight for one cargo: they pick it up where it lies, and take it from its carrier by ramming him.
#include "foundation/helpers.h"
#include "level/events/client_base_event.h"

namespace Drav::Multiplayer::Client::GameEvents {

class GameEventsStatusPanel;

class DeliveryEvent final : public ClientBaseEvent {
 public:
  DeliveryEvent();
  engine::Task<void> InitializeAsync(EventManager& context) override;
  void StartEvent() override;
  void UpdateEvent() override;
  void EndEvent() override;

  bool IsPlayerWithCargo(const std::string& userId) const;
  bool IsDelivering() const;  // whether the player carries the cargo

 private:
  using CargoState = Common::GameEvents::EventDeliveryCargoState;
  void OnSync(const std::string& unqueEventId);
  void OnPropChanged(const std::vector<EventProp>& props);
  void SetPropState(CargoState state);
  void ShowFreeCargo();
  void ShowCarrier();
  void HideCargo();
  void MakeSolid();
  engine::Vec3 CargoPosition() const;

  void CreateCargoMinimapAgent(const engine::Vec3& position);
  void CreateTargetPointer(const Drav::VehicleManagment::Vehicle& vehicle);
  void UpdateTargetPointer();
  void ReleaseTargetPointer();
  void CreateStatusPanel();
  void UpdateStatusPanel(int score);
  void ReleseStatusPanel();

  void OnPropEnter(const EventTrigger& trigger);
  void OnCollisionInitiated(const engine::Collider* other);
  void UpdatePerSecond();

  engine::Ref<const EventTrigger> m_ProtoformTrigger;
  engine::Ref<const EventPositionContainer> m_PositionContainer;
  engine::ui::Picture m_IconCargo;

  EventProp m_EventProp;  // the server's last message about it
  CargoState m_PropState = CargoState::None, m_PreviousPropState = CargoState::None;
  bool m_PreviousIsDelivering = false;
  int m_SpawnPointIndex = Const::INVALID_VALUE;
  SecondTicker m_Timer;
  engine::Vec3 m_LastDeliveryPosition;  // the last place that the server was told

  engine::Ref<EventTrigger> m_PropTrigger;
  EventMinimapAgent* m_CargoMinimapAgent = nullptr;
  EventPointer* m_TargetPlayerPointer = nullptr;
  // Points to the player's view, because the carrier may change cars.
  engine::Ref<const ::Multiplayer::Gameplay::MultiplayerVehicleView> m_TargetUserView;
  engine::Ref<GameEventsStatusPanel> m_StatusPanel;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
