#pragma once
// Shows what a finished quest has earned. The reward is paid when it closes: after the player's press, which an advert
// may follow, or by itself for who drives on.
#include "engine/ui/widgets.h"
#include "level/level_manager.h"
#include "quests/quest_controller.h"

namespace Kelto::QuestSystem {

class InterQuestPanel : public engine::Component, public ICompletionPanel {
  CLASS(InterQuestPanel, engine::Component)
 public:
  static constexpr float SecondsToRead = 10;
  void Open(QuestInstance& questInstance);
  void Close();
  bool IsShown() const override { return WindowRoot->ActiveSelf(); }

 protected:
  void OnCreate() override;

 private:
  void OnClaimRewardButtonPressed();
  engine::Routine CloseByItself();
  engine::Ref<engine::ui::Button> m_ButtonGet;
  engine::Ref<engine::ui::Text> m_TextReward, m_TextName;
  engine::Ref<engine::ui::Image> m_Currency;
  engine::Ref<engine::SceneObject> WindowRoot;
  engine::Ref<Drav::LevelManager> m_LevelManager;
  Drav::Gameplay::VehicleManagment::DriverHold m_Hold;
  engine::RoutineHandle m_Closing;
};

}  // namespace Kelto::QuestSystem
