#pragma once
// What the screen shows of timed events: what comes next, how it goes, who announces it, the results, and a line about
// what the player carries. All of it hides while the driving panel does.
#include "engine/ui/widgets.h"
#include "foundation/helpers.h"
#include "net/wire/game_event_records.h"
#include "quests/characters.h"

namespace Drav::Gameplay::UI {
class UiManager;
}

namespace Drav::Multiplayer::Client::GameEvents {

class EventManager;
struct EventKind;

struct EndedEntryData {
  std::string Rank, Name, Value;
  bool IsLocalUser = false;
};
class EndedPanelEntryItem : public engine::Component {  // a row of the results
  CLASS(EndedPanelEntryItem, engine::Component)
 public:
  void SetInfo(const EndedEntryData& data);

 private:
  engine::Ref<engine::ui::Text> m_TextRank, m_TextName, m_TextReward;
};

class GameEventsPanels : public engine::Component {
  CLASS(GameEventsPanels, engine::Component)
 public:
  void Initialize(EventManager& manager);
  void ShowState(State state);
  void SetStatus(const std::string& text, float seconds);
  bool IsStatusShown() const { return !m_Status.empty(); }
  bool NeedCursor() const { return m_StartedInfoPanel->ActiveSelf() || m_EndedInfoPanel->ActiveSelf(); }

 protected:
  void OnUpdate() override;

 private:
  void UpdateVisble();
  void ShowTime();
  void ShowResult();
  void ShowAnnouncer(const EventKind& kind, engine::ui::Image& portrait) const;
  void OpenStartedInfo();
  void OpenEndedInfo();
  void CloseAfterAd(const char* placement, bool GameEventsPanels::* used);

  // Parts of the template.
  engine::Ref<engine::SceneObject> m_StartPanel, m_GameplayPanel, m_StartedInfoPanel, m_EndedInfoPanel, m_StatusPanel;
  engine::Ref<engine::ui::Text> m_StartTitle, m_StartDesc, m_StartTime;
  engine::Ref<engine::ui::Text> m_Title, m_Time, m_Rank, m_Result, m_BestPlayerResult, m_Reward;
  engine::Ref<engine::SceneObject> m_RewardContent;
  engine::Ref<engine::ui::Text> m_TextStatus;
  engine::Ref<engine::ui::Text> m_StartedCharacter, m_StartedTitle, m_StartedDesc;
  engine::Ref<engine::ui::Image> m_StartedPortrait, m_EndedPortrait;
  engine::Ref<engine::ui::Text> m_EndedDesc;
  engine::Ref<engine::ui::Button> m_InfoButton, m_StartedButton, m_EndedButton;
  engine::Ref<engine::SceneObject> m_ContentForEntries;
  engine::Ref<EndedPanelEntryItem> m_EntryTemplate;

  EventManager* m_Context = nullptr;
  engine::Ref<Drav::Gameplay::UI::UiManager> m_UiManager;
  RowList<EndedPanelEntryItem> m_Entries;
  std::string m_Status;
  double m_StatusUntil = 0, m_GameplayUntil = 0;  // real time; 0: no end is set
  bool m_StartUsed = false, m_GameplayUsed = false, m_StartedInfoUsed = false, m_EndedInfoUsed = false;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
