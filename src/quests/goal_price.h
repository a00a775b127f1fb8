#pragma once
// Goals that a player reaches by buying something.

namespace Kelto::QuestSystem {

class SingleQuestConfig;

// The price in money of the cheapest thing that brings the player nearer to the goal. 0: the goal costs nothing.
int GoalPrice(const SingleQuestConfig& goal);

}  // namespace Kelto::QuestSystem
