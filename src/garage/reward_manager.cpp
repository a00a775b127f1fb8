/*
 * Takes the offers' flags from the save, fixes one of them to true, and hands this manager to the
 * garage panels that implement IGarageOffer. Initialize sets the flags before it passes itself on,
 * so a panel finds them loaded. Later each setter goes through Raise, which keeps field and save
 * in step.
 */
#include "garage/reward_manager.h"

#include "data/game_data.h"
#include "garage/ui_garage_controller.h"
#include "records/save_keys.h"

namespace Drav::Garage {

DESCRIBE_AS(RewardManager, "GarageRewardManager") {}

void RewardManager::Initialize() {
  auto& save = GameData::Current();
  IsSubscribedTg = save.GetBool(GameConstants::SAVE_KEY_TELEGRAM_SUBSCRIBED, false);
  IsRewardTgClaimed = save.GetBool(GameConstants::SAVE_KEY_TELEGRAM_REWARD_CLAIMED, false);
  IsSubscribedShort = save.GetBool(GameConstants::SAVE_KEY_SHORTCUT_SUBSCRIBED, false);
  IsRewardShortClaimed = true;  // whatever the save says: the shortcut isn't offered at present

  const engine::Ref garage = EntryPoint::Get<UI::UiGarageController>();
  // An empty panel and one that is no offer both cast to null and are skipped.
  for (auto& panel : {garage->TelegramPanel, garage->LabelPanel})
    if (auto* offer = dynamic_cast<UI::IGarageOffer*>(panel.get())) offer->Initialize(*this);
}

// No setter lowers a flag again, so calling one twice leaves the same state.
static void Raise(bool& flag, const char* key) {
  flag = true;
  GameData::Current().SetBool(key, true);
}
void RewardManager::SetSubscribedTg() { Raise(IsSubscribedTg, GameConstants::SAVE_KEY_TELEGRAM_SUBSCRIBED); }
void RewardManager::SetRewardTgClaimed() { Raise(IsRewardTgClaimed, GameConstants::SAVE_KEY_TELEGRAM_REWARD_CLAIMED); }
void RewardManager::SetSubscribedShort() { Raise(IsSubscribedShort, GameConstants::SAVE_KEY_SHORTCUT_SUBSCRIBED); }
void RewardManager::SetRewardShortClaimed() {
  Raise(IsRewardShortClaimed, GameConstants::SAVE_KEY_SHORTCUT_REWARD_CLAIMED);
}

}  // namespace Drav::Garage
