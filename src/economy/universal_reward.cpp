/*
 * Keeps a queue of rewards, held in memory and in the save, and presents them one at a time on a
 * panel that outlives the scene. The Show methods check their input, wrap it in a data object and
 * pass it to Enqueue, which saves the queue and starts Present unless it is running. The reward on
 * display stays in the queue, as its last entry, until TakeCurrent credits it. The state is
 * static, so Forget has to reset it between runs. Rewards that can't be credited in the present
 * scene stay queued.
 */
#include "economy/universal_reward.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/reward_views.h"
#include "engine/core/reset.h"
#include "engine/ui/pictures.h"
#include "vehicle/plates/number_plate_manager.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::UI::Common::Rewards {

DESCRIBE(UniversalRewardSaveData) { FIELD(Items).As("i"); }
DESCRIBE(UniversalRewardRestorer) { FIELDS(_restoreDelay); }
static const engine::AtReset s_AtReset{&UniversalReward::Forget};

void UniversalReward::ShowAddMoney(int amount, bool addOnUse, OnUse onUse, bool isEarn) {
  if (amount <= 0) return;
  Enqueue(std::make_unique<IntRewardData>(RewardType::Money, amount, isEarn), addOnUse, std::move(onUse));
}
void UniversalReward::ShowAddCrystals(int amount, bool addOnUse, OnUse onUse, bool isEarn) {
  if (amount <= 0) return;
  Enqueue(std::make_unique<IntRewardData>(RewardType::Crystals, amount, isEarn), addOnUse, std::move(onUse));
}
void UniversalReward::ShowUnlockVehicle(const VehicleCofiguraton* config, bool addOnUse, OnUse onUse) {
  if (config) Enqueue(std::make_unique<VehicleRewardData>(*config), addOnUse, std::move(onUse));
}
void UniversalReward::ShowUnlockTuning(const VehicleCofiguraton* config, TuningType tuningType, int index,
                                       bool addOnUse, OnUse onUse) {
  // TuningType::None and a negative index mean that there is no part to unlock, so nothing is
  // queued and nothing is logged.
  if (!config || index < 0 || tuningType == TuningType::None) return;
  Enqueue(std::make_unique<TuningRewardData>(*config, tuningType, index), addOnUse, std::move(onUse));
}
void UniversalReward::ShowUnlockNoAds(bool addOnUse, OnUse onUse) {
  Enqueue(std::make_unique<NoAdsRewardData>(), addOnUse, std::move(onUse));
}
void UniversalReward::ShowShopItem(const IPresentedItem* shopItem, bool addOnUse, OnUse onUse) {
  if (shopItem) Enqueue(std::make_unique<ShopItemRewardData>(*shopItem), addOnUse, std::move(onUse));
}
void UniversalReward::ShowReward(const Reward& reward, float numericMultilier, OnUse onUse,
                                 std::string titleViewLocalizationKey) {
  if (reward.IsNull()) {
    engine::LogError("Reward is Null!!! Cant show Reward!!!");
    return;
  }
  // Always given on use, unlike the methods that let the caller decide with addOnUse.
  Enqueue(std::make_unique<RewardData>(reward, numericMultilier), true, std::move(onUse),
          std::move(titleViewLocalizationKey));
}
void UniversalReward::ShowRewardsPack(const RewardsPack& rewardsPack, float numericMultilier, const OnUse& onUse,
                                      const std::string& titleViewLocalizationKey) {
  if (rewardsPack.Rewards().empty()) engine::LogError("Reward is Null!!! Cant show Rewards Pack!!!");
  // Each reward becomes an entry with its own copy of onUse, so a pack of three carries the
  // callback three times, not once for the pack.
  for (const Reward& reward : rewardsPack.Rewards())
    ShowReward(reward, numericMultilier, onUse, titleViewLocalizationKey);
}
void UniversalReward::ShowNumberPlate(const std::string& vehicleID, const NumberPlateData& plateData, bool addOnUse,
                                      OnUse onUse, std::string titleViewLocalizationKey) {
  if (vehicleID.empty() || plateData.IsEmpty()) {
    engine::LogError("VehicleID or PlateData is Null or Empty!!! Cant show Number Plate Reward!!!");
    return;
  }
  Enqueue(std::make_unique<NumberPlateRewardData>(vehicleID, plateData), addOnUse, std::move(onUse),
          std::move(titleViewLocalizationKey));
}

engine::ui::Picture UniversalReward::ProvideIcon(const BaseRewardData& data) {
  using Kelto::RewardSystem::RewardVehicle;
  // The comparison depends on the order of RewardType: a numeric type placed before Crystals,
  // other than Money, would get the "Hard" picture.
  if (dynamic_cast<const IntRewardData*>(&data) && data.Type <= RewardType::Crystals)
    return engine::ui::FindPicture(data.Type == RewardType::Money ? "Soft"_inContent : "Hard"_inContent);
  auto* vehicle = dynamic_cast<const VehicleRewardData*>(&data);
  // The type is checked as well, because an object of a class derived from VehicleRewardData would
  // also pass the cast.
  if (!vehicle || data.Type != RewardType::Vehicle) return {};
  return RewardVehicle(RewardVehicle::FindConfig(vehicle->VehicleID))
      .GetIcon(Kelto::RewardSystem::RewardVisualContext::UniversalRewardViewer);
}

static bool CanBeTaken(const std::unique_ptr<BaseRewardData>& item) {
  return !item->IsUsed && item->CanBeCreditedHere();
}

void UniversalReward::Enqueue(std::unique_ptr<BaseRewardData> data, bool addOnUse, OnUse onUse, std::string titleKey) {
  // Must come before Save, which would otherwise overwrite rewards left from an earlier run.
  ReadSave();
  data->GivePlayerOnUse = addOnUse;
  data->OnUsed = std::move(onUse);
  data->TitleViewLocalizationKey = std::move(titleKey);
  // New entries go in front of the shown one, which has to stay last: with A, B and the shown C,
  // adding D gives A, B, D, C.
  s_Data.Items.insert(s_Data.Items.end() - (m_CurrentReward ? 1 : 0), std::move(data));
  Save();
  Run();
  ShowWaiting();
}
void UniversalReward::ShowWaiting() {
  if (!m_CurrentReward || !Panel()) return;
  // The shown reward is still in the queue and is counted too, hence the 1 taken off.
  Panel()->ShowWaiting(int(std::ranges::count_if(s_Data.Items, CanBeTaken)) - 1);
}

// Reads the waiting rewards from the save, once in a run and before the first write. From then on memory and save hold
// the same.
void UniversalReward::ReadSave() {
  // The flag is set only when there is game data, so a call that comes too early leaves the
  // reading to a later one.
  if (s_SaveWasRead || !GameData::HasCurrent()) return;
  s_SaveWasRead = true;
  UniversalRewardSaveData earlier;
  s_Saved.Load(earlier);
  // CanBeTaken follows every pointer without a check, so null entries must not get into the queue.
  std::erase(earlier.Items, nullptr);
  std::ranges::move(earlier.Items, std::back_inserter(s_Data.Items));
}
void UniversalReward::TryRestoredDatasFromSave() {
  ReadSave();
  Run();
}

BaseRewardData* UniversalReward::TakeNext() {
  auto& items = s_Data.Items;
  auto next = std::ranges::find_if(items, CanBeTaken);
  if (next == items.end()) return nullptr;
  // Moves the chosen entry to the end and keeps the order of the rest: if A can't be credited
  // here, A, B, C becomes A, C, B and B is shown. The queue still owns it, so a run that ends now
  // finds it in the save, and a reward that has to be repeated comes after the others.
  std::rotate(next, next + 1, items.end());
  return items.back().get();
}
// Credits the reward and removes it from the queue in one save, so that the player never gets it twice or loses it.
void UniversalReward::TakeCurrent() {
  auto& items = s_Data.Items;
  auto current =
      std::ranges::find(items, std::exchange(m_CurrentReward, nullptr), &std::unique_ptr<BaseRewardData>::get);
  // The current pointer was cleared in the search, so a second call for the same reward ends here
  // and credits nothing.
  if (current == items.end()) return;
  // A reward that was only to be shown skips this test, as there is nothing left to credit.
  if ((*current)->GivePlayerOnUse && !(*current)->CanBeCreditedHere()) return;  // the scene has changed: it waits
  // Taken out before Use, since a reward queued from within Use would change the vector and make
  // the iterator invalid.
  std::unique_ptr<BaseRewardData> taken = std::move(*current);
  items.erase(current);
  try {
    taken->Use();
  } catch (const std::exception& error) {
    engine::LogError("A reward can't be given, and waits in the save for the next start: {}", error.what());
    taken->IsUsed = true;  // not offered again in this run
    items.insert(items.begin(), std::move(taken));
  }
  Save();
}

void UniversalReward::Run() {
  // One Present serves the whole queue; it meets entries added meanwhile in its own loop.
  if (m_ProccessIsActive || s_Data.Items.empty()) return;
  m_ProccessIsActive = true;
  Present(s_Run.Restart()).Detach();
}

UniversalRewardPanel* UniversalReward::Panel() { return engine::world.FindFirst<UniversalRewardPanel>(); }
UniversalRewardPanel* UniversalReward::MakePanel() {
  if (UniversalRewardPanel* known = Panel()) return known;
  engine::SceneObject* canvas = engine::content.New("UniversalRewardPanel/Canvas_UniversalReward"_inContent);
  if (!canvas) return nullptr;
  canvas->Persist();  // a shown reward stays on the screen when the scene changes
  return Panel();
}

engine::Task<void> UniversalReward::Present(engine::CancelToken token) {
  engine::Ref<UniversalRewardPanel> panel;
  engine::Ref<BaseRewardView> view;
  while ((m_CurrentReward = TakeNext())) {
    Save();
    // Only the first panel waits for the drive to end. Once it is up, the following rewards come
    // without this wait, unless the panel is lost.
    if (!panel && IsDriving()) co_await engine::Until([] { return !IsDriving(); }, token);
    panel = MakePanel();
    // The reward stays in the queue and in the save, and the next call of Run tries again.
    if (!panel) break;
    RewardViewFactory::ReturnView(view.get());
    view = RewardViewFactory::CreateRewardView(*m_CurrentReward, *panel->ContentRewardView);
    panel->Open();
    panel->Initialize(view.get(), m_CurrentReward->Rarity(), m_CurrentReward->TitleViewLocalizationKey);
    ShowWaiting();
    co_await engine::Until([panel] { return !panel || !panel->IsBusy; }, token);
    if (!panel) continue;  // the panel went with its scene, so the reward is shown again
    OnGiveOutReward();
  }
  // Already null when the queue ran out, but not after the break.
  m_CurrentReward = nullptr;
  m_ProccessIsActive = false;
  if (panel) panel->Close();  // the last reward fades with it
  RewardViewFactory::ReturnView(view.get());
}

void UniversalReward::Forget() {
  // Cancelled first, so the old Present doesn't go on with a queue that is about to be emptied.
  s_Run.Cancel();
  m_ProccessIsActive = s_SaveWasRead = false;
  m_CurrentReward = nullptr;
  // Only memory is emptied, without Save. The waiting rewards remain in the save, and the cleared
  // flag lets the next ReadSave load them.
  s_Data.Items.clear();
  if (UniversalRewardPanel* panel = Panel()) engine::world.Destroy(&panel->Object().Root());
}

engine::Task<void> UniversalRewardRestorer::Restore() {
  co_await engine::Delay(_restoreDelay);
  co_await engine::Until([] {  // rewards can name items of the shop and decals, so both must be ready
    // Also true when there is no entry point at all, so the wait can't hang on a missing one.
    return !EntryPoint::Instance() || !EntryPoint::Instance()->IsInProcessInitialization();
  });
  UniversalReward::TryRestoredDatasFromSave();
}

}  // namespace Drav::UI::Common::Rewards
