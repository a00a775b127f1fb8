#include "level/room/spawn_manager.h"

#include "app/data_transfer.h"
#include "engine/core/random.h"
#include "recipes/town.h"

namespace Multiplayer::Gameplay {

DESCRIBE(MultiiplayerSpawnManager) { FIELDS(m_SpawnPoints); }

void MultiiplayerSpawnManager::OnStart() {
  if (m_SpawnPoints.empty())  // content names none: take every box that is tagged as a start
    for (auto* place : engine::world.FindAll<Drav::PhysicBoxTrigger>())
      if (place->Object().Tag == "spawn") m_SpawnPoints.push_back(place);
}

engine::SceneObject* MultiiplayerSpawnManager::GetSpawnPoint() const {
  std::vector<engine::SceneObject*> free;
  for (auto& point : m_SpawnPoints)
    if (point->CheckAvailable()) free.push_back(&point->Object());
  return free.empty() ? nullptr : engine::random.Pick(free);
}
engine::SceneObject* MultiiplayerSpawnManager::GetAnySpawnPoint() const {
  return m_SpawnPoints.empty() ? nullptr : &engine::random.Pick(m_SpawnPoints)->Object();
}
bool MultiiplayerSpawnManager::IsAvailable(const engine::SceneObject* spawnPoint) const {
  for (auto& point : m_SpawnPoints)
    if (&point->Object() == spawnPoint) return point->CheckAvailable();
  return false;
}

engine::Pose StartOr(const engine::Pose& usual) {
  if (!Drav::DataTransfer::ReturnsByDoor()) return usual;
  const engine::Ref town = engine::world.FindFirst<engine::Town>();
  constexpr float clear = 12;  // metres; nearer, the door would ask him in again at once
  for (const engine::SceneObject* place : town->Object().Children())
    if (place->Tag == "garage")
      return {place->Position() - place->Forward() * clear, engine::Quat::Look(-place->Forward())};
  return usual;
}

}  // namespace Multiplayer::Gameplay
