#pragma once
// Goals that a player reaches by buying something.

namespace Kelto::QuestSystem {

class SingleQuestConfig;

// What the cheapest thing costs that brings him on, in money; 0: the goal costs nothing.
int GoalPrice(const SingleQuestConfig& goal);

}  // namespace Kelto::QuestSystem
