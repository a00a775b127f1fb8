#include <doctest/doctest.h>

#include "engine/scene/content.h"
#include "quests/dialogues/dialogue.h"

using namespace Kelto::DialogueSystem;
using engine::content;

TEST_CASE("a conversation continues with each answer, and is restored from a save") {
  content.AddFile("talk", R"({
    "all": { "ListDialogueConfigs": null, "objects": ["talk"] }, "people": { "object": null, "DialogueManager": { "listDialogueConfigs": "all" } },
    "talk": { "DialogueConfig": null, "uniqueID": "talk", "startPhrase": "hello" },
    "hello": { "DialoguePhraseConfig": null, "text": "=Hello", "nextPhrase": "question" },
    "question": { "DialoguePhraseConfig": null, "text": "=Tea?", "type": "ShowResponses", "responses": ["yes", "no"] },
    "yes": { "DialogueResponseConfig": null, "text": "=Yes", "message": "tea", "type": "End" },
    "no": { "DialogueResponseConfig": null, "text": "=No", "message": "no tea", "nextPhrase": "pity" },
    "pity": { "DialoguePhraseConfig": null, "text": "=A pity", "type": "End" } })");
  auto* manager = content.New("people")->Get<DialogueManager>();
  for (const engine::Problem& problem : content.Problems()) FAIL(problem.Text());
  auto* no = content.Find<DialogueResponseConfig>("no");

  DialogueSession talk(content.Find<DialogueConfig>("talk"));
  std::string told;
  talk.OnSelectResponseMessage.Add([&](const std::string& message) { told = message; });
  talk.Start();
  CHECK(!talk.SelectResponse(*no));  // nobody has asked yet
  CHECK(talk.Continue());
  CHECK(!talk.Continue());  // an answer is wanted
  CHECK(talk.GetAvailableResponses().size() == 2);
  CHECK(talk.SelectResponse(*no));
  CHECK(told == "no tea");
  while (talk.Continue()) {
  }
  CHECK(talk.GetCurrentPhrase() == content.Find<DialoguePhraseConfig>("pity"));

  DialogueSession again(*manager, DialogueSessionData(talk));
  CHECK(again.GetHistory() == talk.GetHistory());
  CHECK(again.GetCurrentPhrase() == talk.GetCurrentPhrase());
  engine::world.Quit();
  content.Clear();
}
