#pragma once
// What quests need of subsystems that stand above them: the premium privilege, and the screen on which rewards are
// taken. As they stand, amounts stay as they are and are credited at once.
#include <functional>

#include "quests/quest_configs.h"

namespace Kelto::QuestSystem {

struct QuestServices {
  std::function<int(int)> MultipliedSoft = [](int amount) { return amount; };
  std::function<int(int)> MultipliedHard = [](int amount) { return amount; };
  std::function<void(QuestRewardType currency, int amount)> ShowReward;  // credited when the player takes it
};
inline QuestServices questServices;

}  // namespace Kelto::QuestSystem
