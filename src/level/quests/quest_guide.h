#pragma once
// Shows the way for steps of a story or a job that have no place of their own: to a job, a station or the derby yard.
#include "level/quests/map_quests.h"

namespace Kelto::QuestSystem {

class QuestGuide : public engine::Component {
  CLASS(QuestGuide, engine::Component)
 public:
  static constexpr const char* DESTINATION_UNIQUE_ID = "QUEST_GUIDE";

  struct Step {
    CLASS(Step, void)
   public:
    engine::Ref<SingleQuestConfig> goal;
    std::string place;                // its kind in the town; "": where a job is on offer
    engine::Ref<MapQuestConfig> job;  // this one rather than the nearest, while it is on offer
  };

 protected:
  void OnUpdate() override;

 private:
  engine::SceneObject* Target() const;  // none: nothing to show now
  std::vector<Step> m_Steps;
  engine::Color m_Color{1, 1, 1, 1};
  engine::Ref<engine::SceneObject> m_Shown;
  float m_NextLook = 1;  // seconds
};

}  // namespace Kelto::QuestSystem
