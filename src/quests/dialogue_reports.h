#pragma once
// Reports to the quests which character the player talks to.
#include "quests/dialogues/dialogue.h"
#include "quests/quest_controller.h"

namespace Kelto::DialogueSystem {

class DialogueMessengerView;

class DialogueMessengerQuestMessageSender : public engine::Component {
  CLASS(DialogueMessengerQuestMessageSender, engine::Component)
 protected:
  void OnCreate() override;

 private:
  void Send(DialoguePhraseConfig& phrase);
  engine::Ref<DialogueMessengerView> _messengerView;
  engine::Ref<Kelto::QuestSystem::QuestController> _questController;
};

}  // namespace Kelto::DialogueSystem
