#include "quests/dialogues/dialogue.h"

#include <algorithm>

namespace Kelto::DialogueSystem {

static constexpr int s_MostSteps = 100;  // a limit, because a conversation may lead back to its beginning

DESCRIBE(DialogueActorConfig) { FIELDS(_isPlayer, _actorId, _name, _nameColor, _avatar); }
DESCRIBE(DialoguePhraseConfig) {
  FIELD(_actor).Optional();  // none: the player says it
  FIELDS(_text, _type);
  FIELD(_nextPhrase).Optional();
  FIELD(_responses);
}
DESCRIBE(DialogueResponseConfig) { FIELDS(_responseLabel, _message, _viewType); }
DESCRIBE(DialogueConfig) { FIELDS(_uniqueID, _startPhrase); }
DESCRIBE(ListDialogueConfigs) { FIELD(_objects); }
DESCRIBE(DialogueManager) { FIELD(_listDialogueConfigs); }
DESCRIBE(DialogueStepData) {
  FIELD(phraseIndex).As("pI");
  FIELD(responseIndex).As("rI");
  FIELD(next).As("n");
}
DESCRIBE(DialogueSessionData) {
  FIELD(dialogueID).As("dID");
  FIELD(root).As("r");
}

std::string DialogueResponseConfig::ResponseLabel() const {
  std::string label = _responseLabel.ToString();
  return label.empty() ? Text() : label;
}

std::string DialoguePhraseConfig::Transcript() const {
  std::string text;
  const DialogueActorConfig* speaker = nullptr;
  const DialoguePhraseConfig* phrase = this;
  for (int i = 0; phrase && i < s_MostSteps; ++i) {
    const bool goesOn = phrase->Actor() == speaker;
    speaker = phrase->Actor();
    if (!text.empty()) text += goesOn ? " " : "\n";
    if (!goesOn && speaker) text += speaker->Name() + ": ";
    text += phrase->Text();
    if (phrase->Type() == DialoguePhraseType::ShowResponses) {
      const auto& responses = phrase->Responses();
      const auto next = std::ranges::find_if(
          responses, [](auto& response) { return response->ViewType() != DialogueResponseViewType::Negative; });
      phrase = next == responses.end() ? nullptr : next->get();
    } else {
      phrase = phrase->Type() == DialoguePhraseType::ContinueToNext ? phrase->NextPhrase() : nullptr;
    }
  }
  return text;
}

void DialogueSession::Reach(DialoguePhraseConfig& phrase) {
  _current = phrase;
  _history.push_back(phrase);
}

void DialogueSession::Start() {
  if (_started || !_config || !_config->StartPhrase()) return;
  DialoguePhraseConfig& first = *_config->StartPhrase();
  Reach(first);
  _started = true;
  OnPhraseAdvanced(first);
}

bool DialogueSession::CanContinue() const {
  return _current && _current->Type() == DialoguePhraseType::ContinueToNext && _current->NextPhrase();
}
bool DialogueSession::Continue() {
  if (!CanContinue()) return false;
  DialoguePhraseConfig& next = *_current->NextPhrase();
  Reach(next);
  OnPhraseAdvanced(next);
  return true;
}

std::vector<engine::Ref<DialogueResponseConfig>> DialogueSession::GetAvailableResponses() const {
  if (GetCurrentPhraseType() != DialoguePhraseType::ShowResponses) return {};
  return _current->Responses();
}
bool DialogueSession::CanSelectResponse(const DialogueResponseConfig& response) const {
  return std::ranges::any_of(GetAvailableResponses(), [&](const auto& known) { return known == &response; });
}
bool DialogueSession::SelectResponse(DialogueResponseConfig& response) {
  if (!CanSelectResponse(response)) return false;
  Reach(response);
  OnSelectResponse(response);
  if (!response.Message().empty()) OnSelectResponseMessage(response.Message());
  OnPhraseAdvanced(response);
  return true;
}

void DialogueSession::Dispose() {
  OnPhraseAdvanced.Clear();
  OnSelectResponse.Clear();
  OnSelectResponseMessage.Clear();
  _config = nullptr;
  _current = nullptr;
  _history.clear();
  _started = false;
}

DialogueSessionData::DialogueSessionData(const DialogueSession& session) {
  if (!session.Config()) return;
  dialogueID = session.Config()->UniqueID();
  std::unique_ptr<DialogueStepData>* end = &root;
  const DialoguePhraseConfig* previous = nullptr;
  for (const auto& entry : session.GetHistory()) {
    *end = std::make_unique<DialogueStepData>();
    DialogueStepData& step = **end;
    end = &step.next;
    if (dynamic_cast<DialogueResponseConfig*>(entry.get())) {
      for (size_t i = 0; previous && i < previous->Responses().size(); ++i)
        if (previous->Responses()[i] == dynamic_cast<DialogueResponseConfig*>(entry.get())) step.responseIndex = int(i);
    } else {
      const DialoguePhraseConfig* phrase = session.Config()->StartPhrase();
      for (int i = 0; phrase && i < s_MostSteps; ++i) {
        if (entry == phrase) {
          step.phraseIndex = i;
          break;
        }
        phrase = phrase->Type() == DialoguePhraseType::ContinueToNext ? phrase->NextPhrase() : nullptr;
      }
    }
    previous = entry.get();
  }
}

DialogueSession::DialogueSession(const DialogueManager& manager, const DialogueSessionData& data)
    : _config(manager.FindDialogueConfig(data.dialogueID)) {
  if (!_config) return;
  for (const DialogueStepData* step = data.root.get(); step; step = step->next.get()) {
    if (step->phraseIndex >= 0 && step->phraseIndex <= s_MostSteps) {
      DialoguePhraseConfig* phrase = _config->StartPhrase();
      int index = 0;
      while (phrase && index < step->phraseIndex && phrase->Type() == DialoguePhraseType::ContinueToNext) {
        phrase = phrase->NextPhrase();
        ++index;
      }
      if (phrase && index == step->phraseIndex) Reach(*phrase);
    }
    if (step->responseIndex < 0 || !_current || size_t(step->responseIndex) >= _current->Responses().size()) continue;
    DialogueResponseConfig* response = _current->Responses()[size_t(step->responseIndex)].get();
    if (!response) continue;
    Reach(*response);
    if (step->next && response->NextPhrase()) Reach(*response->NextPhrase());
  }
  _started = !_history.empty();
}

}  // namespace Kelto::DialogueSystem
