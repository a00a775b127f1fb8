#pragma once
// Shows what a finished quest has earned. It closes after the player's press, which an advert may follow, and then the
// reward is paid.
#include "engine/ui/widgets.h"
#include "level/level_manager.h"
#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

class InterQuestPanel : public engine::Component, public ICompletionPanel {
  CLASS(InterQuestPanel, engine::Component)
 public:
  void Open(QuestInstance& questInstance);
  void Close();
  bool IsShown() const override { return WindowRoot->ActiveSelf(); }

 protected:
  void OnCreate() override;

 private:
  void OnClaimRewardButtonPressed();
  engine::Ref<engine::ui::Button> m_ButtonGet;
  engine::Ref<engine::ui::Text> m_TextReward, m_TextName;
  engine::Ref<engine::ui::Image> m_Currency;
  engine::Ref<engine::SceneObject> WindowRoot;
  engine::Ref<Drav::LevelManager> m_LevelManager;
  Drav::Gameplay::VehicleManagment::DriverHold m_Hold;
};

}  // namespace Kelto::QuestSystem
