/*
 * Turns events of the game into progress of challenges. Each handler subscribes when it is
 * activated and hands Count the new total, not the step: the friends handler passes the size of
 * the list, the others the saved progress plus one.
 */
#include "level/challenges/challenge_handlers.h"

#include "economy/universal_reward.h"
#include "level/quests/map_quests.h"
#include "platform/statwell.h"
#include "social/chat/chat.h"
#include "social/chat/people_modules.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Gameplay::Quests {

using Drav::VehicleManagment::Vehicle;
using engine::LogError;
using TesselChat::Modules::Friends::FriendsModule;
using TesselChat::Modules::Friends::UserList;

engine::Task<void> FrendListHandler::InitializeAsync() {
  co_await engine::Until([] { return TesselChat::Chat::IsInitialized; });
  // The chat may take a while to start, and the handler may have been switched off meanwhile; it
  // must not subscribe then.
  if (!IsActive) co_return;
  auto& friends = TesselChat::Chat::GetModule<FriendsModule>();
  m_Subscriptions += friends.OnFriendsUpdate.Add(this, [this](const UserList& list) { Count(int(list.size())); });
}

void GameCompletedHandler::OnActivate() {
  const engine::Ref quests = engine::world.FindFirst<Kelto::QuestSystem::MapQuestController>();
  m_Subscriptions += quests->OnEndQuestSuccess.Add(this, [this](bool completed) {
    if (completed) Count(m_Data.Progress() + 1);
  });
}

void VehicleRamHandler::OnActivate() {
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  m_Subscriptions +=
      level->GetOrAddCollisionTracker().OnCollisionInitiated.Add(this, [this, level](engine::Collider* other) {
        // Starts as null and is tested after the lookup, so that hitting something that is no
        // vehicle adds nothing. The player's own car is ruled out separately.
        Vehicle* vehicle = nullptr;
        level->IsVehicleByCollider(other, vehicle, true);
        if (vehicle && !level->IsPlayerVehicle(*vehicle)) Count(m_Data.Progress() + 1);
      });
}

void DragRaceStartedHandler::OnActivate() {
  m_Subscriptions += Events::GameplayEvents::OnDragRaceStarterd.Add(this, [this] { Count(m_Data.Progress() + 1); });
}

}  // namespace Drav::Gameplay::Quests
