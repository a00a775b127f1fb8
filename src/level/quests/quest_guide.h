#pragma once
// Shows the way to where the task on the card can be done: a job, a station, the derby yard. The stops of a job
// show the way to themselves (MapQuestTriggerPoint).
#include "level/quests/map_quests.h"

namespace Kelto::QuestSystem {

class QuestGuide : public engine::Component {
  CLASS(QuestGuide, engine::Component)
 public:
  static constexpr const char* DESTINATION_UNIQUE_ID = "QUEST_GUIDE";

  struct Step {  // a goal that is reached in one place only, though others of its kind are reached anywhere
    CLASS(Step, void)
   public:
    engine::Ref<SingleQuestConfig> goal;
    engine::Vec3 place;
    float around = 0;  // metres around the place in which the goal can be reached, too, so that no line is needed
  };

  // Where this goal is reached from here, whether it is the player's or not; none: anywhere, or nowhere yet.
  std::optional<engine::Vec3> PlaceOf(const SingleQuestConfig& goal, const engine::Vec3& from) const;
  static bool IsReachedAnywhere(QuestMessageType type);  // by driving well, far or fast

 protected:
  void OnUpdate() override;

 private:
  std::optional<engine::Vec3> Target() const;
  std::vector<Step> m_Steps;
  engine::Color m_Color{1, 1, 1, 1};
  float m_NextLook = 1;  // seconds
};

}  // namespace Kelto::QuestSystem
