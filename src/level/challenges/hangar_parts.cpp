/*
 * Places the parts of a car on the map and gives the player the car when he has found them all.
 * StartQuest makes a trigger for each part not yet claimed; when the player's car touches one, it
 * goes through Claim to TriggerEnter, which saves the find and raises the count. GameData holds
 * both a flag for each part and a total, so the two must change together. EvaluateClaimedParts
 * counts the flags and reports them to the quest controller.
 */
#include "level/challenges/hangar_parts.h"

#include <stdexcept>

#include "data/player_data.h"
#include "engine/physics/collider.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "level/challenges/vehicle_quests.h"
#include "level/quests/map_quest_points.h"
#include "platform/statwell.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Gameplay::Quests {

DESCRIBE(RumpBaggyQuestTrigger) { FIELDS(CanDublicate, MaxCount, m_TurnSpeed); }
DESCRIBE(RumpBuggyQuest) { FIELDS(Protoforms, AvailablePositions); }

std::string RumpBuggyQuestData::DescriptionOnGarage() {
  return engine::FormatText(engine::Translate("key_find_parts_in_hangar_{0}_{1}"), Progress(), Target);
}
int RumpBuggyQuestData::Progress() { return GameData::Current().GetInt(Id, 0); }
void RumpBuggyQuestData::AddProgress(int value) { GameData::Current().SetInt(Id, Progress() + value); }

void RumpBaggyQuestTrigger::Init(int i, RumpBuggyQuest& quest, LevelManager& levelManager) {
  Index = i;
  m_Quest = quest;
  m_LevelManager = levelManager;
  IsClaimed = false;
}
void RumpBaggyQuestTrigger::OnStart() {
  engine::Ref(Get<engine::Collider>())->OnTriggerEnter.Add(this, [this](engine::Collider& other) {
    if (!IsClaimed && m_LevelManager->IsPlayerVehicle(&other)) Claim();
  });
}
void RumpBaggyQuestTrigger::OnUpdate() {
  m_Turn += m_TurnSpeed * engine::loop.Time.Delta;
  Object().SetLocalRotation(engine::Quat::Euler(0, m_Turn, 0));
}
void RumpBaggyQuestTrigger::Claim() {
  // Set first, because the object lives on while it shrinks, and a second collider of the same car
  // may still enter it.
  IsClaimed = true;
  m_Quest->TriggerEnter(*this);
}
void RumpBaggyQuestTrigger::Release() {
  m_Scaler = engine::Tween(this);
  m_Scaler
      .Then(0.35f, engine::Ease::EaseInCubic, 1.f, 0.01f,
            [this](float scale) { Object().SetLocalScale(engine::Vec3::One * scale); })
      .Call([this] { engine::world.Destroy(&Object()); })
      .Play();
}

bool RumpBuggyQuest::IsClaimed(int index) {
  // The index is also the place in AvailablePositions, so a new order of that list would make
  // saved claims stand for other places.
  return GameData::Current().GetBool(RumpBuggyQuestData::Id + std::to_string(index), false);
}
void RumpBuggyQuest::MarkClaimed(int index) {
  GameData::Current().SetBool(RumpBuggyQuestData::Id + std::to_string(index), true);
}

void RumpBuggyQuest::Initialize() {
  m_QuestController = engine::world.FindFirst<QuestController>();
  m_LevelManager = EntryPoint::Get<LevelManager>();
  EvaluateClaimedParts(m_ctsEvaluateClaimedParts.Restart()).Detach();
  StartQuest().Detach();
}

// Picks what to repeat when there are fewer prototypes than parts. Those with a fixed maximum go
// first, then the unlimited one (MaxCount -1) with the fewest copies. With A limited to 2 and B
// unlimited, the list A, B grows to A, B, A and after that only by B. Null means that nothing may
// be repeated.
RumpBaggyQuestTrigger* RumpBuggyQuest::GetRandomDuplicates(const std::vector<RumpBaggyQuestTrigger*>& list) {
  RumpBaggyQuestTrigger* rarest = nullptr;
  auto count = [&](const RumpBaggyQuestTrigger* one) { return std::ranges::count(list, one); };
  for (RumpBaggyQuestTrigger* one : list)
    if (one->CanDublicate && one->MaxCount >= 1 && count(one) < one->MaxCount) return one;
  for (RumpBaggyQuestTrigger* one : list)
    if (one->CanDublicate && one->MaxCount == -1 && (!rarest || count(one) < count(rarest))) rarest = one;
  return rarest;
}

engine::Task<void> RumpBuggyQuest::StartQuest() {
  co_await engine::Until([this] { return bool(m_LevelManager->SelectedVehicle); });
  if (RumpBuggyQuestData::IsTargetReached()) {
    UnlockCar();  // nothing to do, unless the catalogue lacked the car when the last part was found
    co_return;
  }
  constexpr size_t target = RumpBuggyQuestData::Target;
  // Both shortages are found before the first trigger is placed, so a wrong setup throws instead
  // of leaving a quest that can't be completed.
  if (AvailablePositions.size() < target)
    throw std::logic_error(fmt::format("[RumpBuggyQuest] AvailablePositionsCount({}) less than target: {}",
                                       AvailablePositions.size(), target));
  std::vector<RumpBaggyQuestTrigger*> protoforms;
  for (const std::string& address : Protoforms)
    if (engine::SceneObject* found = engine::content.FindTemplate(address))
      if (auto* trigger = found->Get<RumpBaggyQuestTrigger>()) protoforms.push_back(trigger);
  while (protoforms.size() < target) {
    RumpBaggyQuestTrigger* more = GetRandomDuplicates(protoforms);
    if (!more) break;
    protoforms.push_back(more);
  }
  if (protoforms.size() < target)
    throw std::logic_error(
        fmt::format("[RumpBuggyQuest] Protoform count({}) less than target: {}", protoforms.size(), target));
  m_CreatedTriggers.clear();
  for (size_t i = 0; i < target; ++i) {
    // The index of a claimed part is skipped, not reused, so the others keep their prototype and
    // place. With 0 and 3 claimed out of 10, eight triggers are made.
    if (IsClaimed(int(i))) continue;
    auto& trigger = engine::world.Instantiate(*protoforms[i], &Object());
    trigger.Object().SetPosition(AvailablePositions[i]);
    Kelto::QuestSystem::PutOnGround(trigger.Object());
    // The trigger's collision handler uses the level manager and the quest, so it needs them
    // before the first contact.
    trigger.Init(int(i), *this, *m_LevelManager);
    m_CreatedTriggers.push_back(trigger);
  }
}

void RumpBuggyQuest::TriggerEnter(RumpBaggyQuestTrigger& trigger) {
  if (IsClaimed(trigger.Index)) return;
  // The list lets go of the trigger before Release starts the tween that destroys it.
  std::erase_if(m_CreatedTriggers, [&](const auto& known) { return known == &trigger; });
  trigger.Release();
  // Saved before the evaluation starts, since that counts the flags and must include this part.
  // Restarting the source replaces a report that still waits for the controller.
  MarkClaimed(trigger.Index);
  EvaluateClaimedParts(m_ctsEvaluateClaimedParts.Restart()).Detach();
  IncreaseProgress();
}

void RumpBuggyQuest::IncreaseProgress() {
  RumpBuggyQuestData::AddProgress(1);
  if (RumpBuggyQuestData::IsTargetReached()) return UnlockCar();
  std::string counter = fmt::format("[{}/{}]", RumpBuggyQuestData::Progress(), RumpBuggyQuestData::Target);
  Toast::Show(engine::FormatText(engine::Translate("key_quest_collect_car_parts"), counter), 2.f);
}

void RumpBuggyQuest::UnlockCar() {
  const auto& catalogue = m_LevelManager->VehicleContainer;
  const auto* vehicle = catalogue->GetVehicleByType(RumpBuggyQuestData::Vehicle);
  if (!vehicle) return engine::LogError("Error Purchase Quest Vehicle!!! Vehicle is Null!!!");
  // StartQuest calls this again in each level once the target is reached, so a car already owned
  // must end it here, before the event and the purchase. If the catalogue has no such car, nothing
  // is saved, and the next level tries again.
  if (catalogue->IsPurchased(vehicle->id)) return;
  StatwellSender::SendEvent("col_ramp");
  PlayerData::PurchaseVehicle(vehicle->id);
  ShowUnlockedVehicle(*vehicle->Cofiguraton);
}

engine::Task<void> RumpBuggyQuest::EvaluateClaimedParts(engine::CancelToken token) {
  co_await engine::Until([this] { return m_QuestController->IsInitialized(); }, token);
  int claimed = 0;
  for (int i = 0; i < RumpBuggyQuestData::Target; ++i) claimed += IsClaimed(i);
  m_QuestController->SendMessage(QuestMessage(QuestMessageType::RampBuggyClaimedPartsCount, claimed));
}

}  // namespace Drav::Gameplay::Quests
