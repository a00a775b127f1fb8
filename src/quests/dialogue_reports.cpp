#include "quests/dialogue_reports.h"

#include "quests/dialogues/messenger_view.h"

namespace Kelto::DialogueSystem {

DESCRIBE(DialogueMessengerQuestMessageSender) { FIELD(_messengerView).Optional(); }

void DialogueMessengerQuestMessageSender::OnCreate() {
  if (!_messengerView) _messengerView = Get<DialogueMessengerView>();
  if (!_messengerView) return engine::LogError("Messenger View is Null!!!");
  _questController = Drav::EntryPoint::Get<Kelto::QuestSystem::QuestController>();
  _messengerView->OnPhraseAdvanced.Add(this, &DialogueMessengerQuestMessageSender::Send);
}

void DialogueMessengerQuestMessageSender::Send(DialoguePhraseConfig& phrase) {
  using namespace Kelto::QuestSystem;
  if (!_questController || !_questController->IsInitialized() || !phrase.Actor()) return;
  _questController->SendMessage(QuestMessage(QuestMessageType::DialoguePhrase, 1,
                                             {{QuestMessageParameterType::DialogueActor, phrase.Actor()->ActorId()}}));
}

}  // namespace Kelto::DialogueSystem
