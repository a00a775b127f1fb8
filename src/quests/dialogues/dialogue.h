#pragma once
// Conversations with choices. Phrases follow each other until the player has to answer; each answer continues with its
// own phrases. A session plays one conversation and remembers the answers.
#include "engine/scene/content.h"
#include "engine/ui/values.h"
#include "foundation/list_datacards.h"
#include "foundation/text_helper.h"

namespace Kelto::DialogueSystem {

using Kelto::Utils::UniversalString;
class DialogueResponseConfig;

class DialogueActorConfig : public engine::Asset {
  CLASS(DialogueActorConfig, engine::Asset)
 public:
  bool IsPlayer() const { return _isPlayer; }
  const std::string& ActorId() const { return _actorId; }  // the speaker's name in quest messages
  std::string Name() const { return _name.ToString(); }
  const engine::Color& NameColor() const { return _nameColor; }
  engine::ui::Picture Avatar() const { return _avatar; }

 private:
  bool _isPlayer = false;
  std::string _actorId;
  UniversalString _name;
  engine::Color _nameColor{1, 1, 1, 1};
  engine::ui::Picture _avatar;
};

enum class DialoguePhraseType : int32_t { ContinueToNext, ShowResponses, End };
ENUM(DialoguePhraseType, ContinueToNext, ShowResponses, End)
enum class DialogueResponseViewType : int32_t { Default = 1, Positive = 2, Negative = 4 };
ENUM(DialogueResponseViewType, Default, Positive, Negative)

class DialoguePhraseConfig : public engine::Asset {
  CLASS(DialoguePhraseConfig, engine::Asset)
 public:
  DialogueActorConfig* Actor() const { return _actor.get(); }
  std::string Text() const { return _text.ToString(); }
  DialoguePhraseType Type() const { return _type; }
  DialoguePhraseConfig* NextPhrase() const { return _nextPhrase.get(); }
  const std::vector<engine::Ref<DialogueResponseConfig>>& Responses() const { return _responses; }
  virtual bool IsPlayer() const { return !_actor; }
  std::string Transcript() const;  // the text from here on, if the player never declines

 private:
  engine::Ref<DialogueActorConfig> _actor;
  UniversalString _text;
  DialoguePhraseType _type = DialoguePhraseType::ContinueToNext;
  engine::Ref<DialoguePhraseConfig> _nextPhrase;
  std::vector<engine::Ref<DialogueResponseConfig>> _responses;
};

class DialogueResponseConfig : public DialoguePhraseConfig {  // the player's words after he has chosen this answer
  CLASS(DialogueResponseConfig, DialoguePhraseConfig)
 public:
  std::string ResponseLabel() const;  // the text on the answer's button
  const std::string& Message() const { return _message; }
  DialogueResponseViewType ViewType() const { return _viewType; }
  bool IsPlayer() const override { return true; }

 private:
  UniversalString _responseLabel;
  std::string _message;  // a message to the code that runs the session
  DialogueResponseViewType _viewType = DialogueResponseViewType::Default;
};

class DialogueConfig : public engine::Asset {
  CLASS(DialogueConfig, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }
  DialoguePhraseConfig* StartPhrase() const { return _startPhrase.get(); }

 private:
  std::string _uniqueID;
  engine::Ref<DialoguePhraseConfig> _startPhrase;
};

class ListDialogueConfigs : public engine::Asset, public Kelto::Utils::ListDatacards<DialogueConfig, std::string> {
  CLASS(ListDialogueConfigs, engine::Asset)
 protected:
  bool Compare(const DialogueConfig& dialogue, const std::string& id) const override {
    return dialogue.UniqueID() == id;
  }
};

class DialogueManager : public engine::Component {
  CLASS(DialogueManager, engine::Component)
 public:
  DialogueConfig* FindDialogueConfig(const std::string& id) const {
    return _listDialogueConfigs ? _listDialogueConfigs->Find(id) : nullptr;
  }

 private:
  engine::Ref<ListDialogueConfigs> _listDialogueConfigs;
};

struct DialogueStepData {  // a place among the opening phrases, or among the answers to the phrase before; -1: none
  CLASS(DialogueStepData, void)
 public:
  int phraseIndex = -1, responseIndex = -1;
  std::unique_ptr<DialogueStepData> next;
};
struct DialogueSessionData;

class DialogueSession {
 public:
  engine::Event<DialoguePhraseConfig&> OnPhraseAdvanced;  // answers too
  engine::Event<DialogueResponseConfig&> OnSelectResponse;
  engine::Event<const std::string&> OnSelectResponseMessage;

  explicit DialogueSession(DialogueConfig* config) : _config(config) {}
  DialogueSession(const DialogueManager& manager, const DialogueSessionData& data);

  DialogueConfig* Config() const { return _config.get(); }
  bool Started() const { return _started; }
  void Start();
  bool Continue();  // returns false if the player must answer, and at the end
  bool SelectResponse(DialogueResponseConfig& response);
  void Dispose();

  DialoguePhraseConfig* GetCurrentPhrase() const { return _current.get(); }
  DialoguePhraseType GetCurrentPhraseType() const { return _current ? _current->Type() : DialoguePhraseType::End; }
  bool CanContinue() const;
  bool CanSelectResponse(const DialogueResponseConfig& response) const;
  std::vector<engine::Ref<DialogueResponseConfig>> GetAvailableResponses() const;
  const std::vector<engine::Ref<DialoguePhraseConfig>>& GetHistory() const { return _history; }

 private:
  void Reach(DialoguePhraseConfig& phrase);
  engine::Ref<DialogueConfig> _config;
  engine::Ref<DialoguePhraseConfig> _current;
  std::vector<engine::Ref<DialoguePhraseConfig>> _history;
  bool _started = false;
};

// A session as saves keep it. It restores the opening phrases, and each answer with the one phrase after it.
struct DialogueSessionData {
  CLASS(DialogueSessionData, void)
 public:
  std::string dialogueID;
  std::unique_ptr<DialogueStepData> root;
  DialogueSessionData() = default;
  explicit DialogueSessionData(const DialogueSession& session);
};

}  // namespace Kelto::DialogueSystem
