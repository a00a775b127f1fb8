#pragma once
// Parcels lie in the town, and the player brings them one at a time to the destination on his map. Driving into a ring
// only asks the server; the rings change with its answer.
#include "level/events/client_base_event.h"

namespace Drav::Multiplayer::Client::GameEvents {

class CourierEvent;
class GameEventsStatusPanel;

// The ring of one parcel. It marks the place where the parcel lies or, while the player carries it, its destination.
class CourierEventPackageProp {
 public:
  CourierEventPackageProp(CourierEvent& event, int uniquePropId, const engine::Vec3& position,
                          const engine::Vec3& targetPosition)
      : UniquePropId(uniquePropId), Position(position), TargetPosition(targetPosition), m_Event(event) {}
  CourierEventPackageProp(const CourierEventPackageProp&) = delete;
  ~CourierEventPackageProp();

  const int UniquePropId;
  const engine::Vec3 Position, TargetPosition;
  EventProp Data;  // the server's last message about it
  bool IsDelivered = false;

  void UpdateState(const EventProp& data);
  bool IsCollected() const { return !Data.OwnerUserId.empty(); }
  bool IsDelivering() const;  // whether the player carries this parcel

 private:
  EventManager& Context() const;
  int RewardAmount() const { return Data.GetFlagValue<int32_t>(EventPropFlags::Reward, -1); }
  EventTrigger& CreateTrigger(const engine::Vec3& position, std::function<void(EventTrigger&)> onEnter);
  void CreatePropTrigger();
  void ReleasePropTrigger();
  void CreateTargetTrigger();
  void ReleaseTargetTrigger();
  void CreateMapMarkerProp();
  void CreateMapMarkerTarget();
  void OnCollicted();
  void OnDelivered();

  CourierEvent& m_Event;
  const std::string m_NavigationId = std::to_string(UniquePropId);
  engine::Ref<EventTrigger> m_CurrentPropTrigger, m_CurrentTargetTrigger;
  EventMinimapAgent *m_CurrentPropMinimapAgent = nullptr, *m_CurrentTargerMinimapAgent = nullptr;
};

class CourierEvent final : public ClientBaseEvent {
 public:
  CourierEvent();
  engine::Task<void> InitializeAsync(EventManager& context) override;
  void StartEvent() override;
  void EndEvent() override;
  const std::map<int, CourierEventPackageProp>& Packages() const { return m_PropPackeges; }

 private:
  friend class CourierEventPackageProp;
  void UpdateProps(const std::vector<EventProp>& propData);
  bool AnyPackageIsDelivering() const;
  bool OnValidate(const engine::Collider& other, const CourierEventPackageProp& prop) const;
  void OnTryCollect(const CourierEventPackageProp& prop);
  void OnTryDelivery(const CourierEventPackageProp& prop);
  void OnCollected();
  void OnDelivered();
  void SetTextStatusPanel(const std::string& text);
  void ReleseStatusPanel(bool withDelay);

  engine::Ref<const EventTrigger> m_ProtoformTrigger;
  engine::Ref<const EventPositionContainer> m_PositionContainer;
  engine::ui::Picture m_BoxMinimapIcon;
  std::vector<int32_t> m_TargetPositionIndeces;
  std::map<int, CourierEventPackageProp> m_PropPackeges;  // by their ids
  engine::Ref<GameEventsStatusPanel> m_StatusPanel;       // while the player carries one
};

}  // namespace Drav::Multiplayer::Client::GameEvents
