#pragma once
// The panels of timed events: the next event, the running one, its announcer, the results, and a line about the
// player's cargo. The manager hands the panels out; all of them hide while the driving panel does.
#include "engine/ui/widgets.h"
#include "foundation/helpers.h"
#include "foundation/ui/base_panel.h"
#include "quests/characters.h"

namespace Drav::Multiplayer::Client::GameEvents {

class EventManager;

class BaseGameEventPanel : public Drav::UI::BasePanel {
  CLASS(BaseGameEventPanel, BasePanel)
 public:
  engine::Ref<EventManager> Context;
  bool IsUsed = false;  // from Initiliaze to ResetPanel

  virtual void Initiliaze(EventManager& eventManager);
  virtual void ResetPanel();  // doesn't close the panel
  void SetFucnShouldBeOpened(std::function<bool()> predicate) { m_ShouldBeOpened = std::move(predicate); }
  virtual bool ShouldBeOpened() const;
  void UpdateVisble() { SetVisible(ShouldBeOpened()); }

 protected:
  engine::Connections m_WhileUsed;

 private:
  void SetVisible(bool shouldBeOpened);
  std::function<bool()> m_ShouldBeOpened;
};

// Shows the next event and the time until it begins.
class BaseGameEventsEventInfoPanel : public BaseGameEventPanel {
  CLASS(BaseGameEventsEventInfoPanel, BaseGameEventPanel)
 public:
  void SetInfoEvent(const std::string& nameEvent, const std::string& descEvent);
  void SetTime(int time);  // seconds

 protected:
  engine::Ref<engine::ui::Text> m_Time, m_Title, m_Desc;
};
// The variants for keyboards and for touch screens. Only their templates differ.
class GameEventsEventInfoPCPanel : public BaseGameEventsEventInfoPanel {
  CLASS(GameEventsEventInfoPCPanel, BaseGameEventsEventInfoPanel)
};
class GameEventsEventInfoMobilePanel : public BaseGameEventsEventInfoPanel {
  CLASS(GameEventsEventInfoMobilePanel, BaseGameEventsEventInfoPanel)
};

// Shows the remaining time, the player's place and his points.
class GameEventsGameplayPanel : public BaseGameEventPanel {
  CLASS(GameEventsGameplayPanel, BaseGameEventPanel)
 public:
  void SetEventInfo(const std::string& nameEvent) { m_TitleText->ShowPlain(nameEvent); }
  void SetRemainingTime(int time);  // seconds
  void AddInfoCallback(std::function<void()> callback) {
    m_WhileUsed += m_InfoButton->OnClick.Add(this, std::move(callback));
  }
  void SetRank(std::string rank) { m_RankText->Show(std::move(rank)); }
  void SetResult(std::string result) { m_ResultText->Show(std::move(result)); }
  void SetBestPlayerResult(std::string result) { m_BestPlayerResultText->Show(std::move(result)); }
  void SetRewardByRank(std::string reward) { m_RewardText->Show(std::move(reward)); }
  void ToEndState() { ShowReward(false); }  // hides the reward, because the event is over
  void ResetPanel() override;

 private:
  void ShowReward(bool shown);
  engine::Ref<engine::ui::Text> m_TimeRemainingText, m_TitleText, m_RankText, m_ResultText, m_BestPlayerResultText,
      m_RewardText;
  engine::Ref<engine::ui::Button> m_InfoButton;
  engine::Ref<engine::ui::CanvasGroup> m_RewardContent;
};

// Shows a line about the player's cargo in the place of the quest.
class GameEventsStatusPanel : public BaseGameEventPanel {
  CLASS(GameEventsStatusPanel, BaseGameEventPanel)
 public:
  void Initiliaze(EventManager& eventManager) override;
  bool ShouldBeOpened() const override;  // not while a prompt is shown
  void ResetPanel() override;
  void SetTextStatus(const std::string& text) { m_TextStatus->ShowPlain(text); }
  void ReleaseWithDelay(float delay, std::function<void()> onEnd = {});  // real seconds
  bool IsBeingReleased() const { return m_CloseWithDelayCst.Active(); }

 private:
  engine::Task<void> ReleaseAfter(float delay, std::function<void()> onEnd, engine::CancelToken token);
  engine::Ref<engine::ui::Text> m_TextStatus;
  engine::CancelSource m_CloseWithDelayCst;
};

struct ChOffset {  // the place of a portrait in its frame
  CLASS(ChOffset, void)
  Characters::ChVariant Variant = Characters::ChVariant::none;
  engine::ui::Edges Offset;
};

class BaseCharacterEventPanel : public BaseGameEventPanel {  // hidden while the player's phone covers it
  CLASS(BaseCharacterEventPanel, BaseGameEventPanel)
 public:
  void Initiliaze(EventManager& eventManager) override;
  bool ShouldBeOpened() const override;
  engine::Task<void> SetCharacterAsync(Characters::ChVariant variant);
  void SetInfoEvent(const std::string& title, const std::string& description, const std::string& hint,
                    const std::string& buttonText, std::function<void()> onClick);
  engine::CancelToken UseToken() { return m_Use.Token(); }  // cancelled by ResetPanel
  void ResetPanel() override;

 protected:
  virtual void SetCharacterName(Characters::ChVariant variant) {}

 private:
  void SetCharacterOffset(Characters::ChVariant variant);
  engine::Task<void> SetCharacterIcon(Characters::ChVariant variant, engine::CancelToken token);

  engine::Ref<engine::ui::Image> m_CharacterImage;
  std::vector<ChOffset> m_Offsets;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDesc, m_TextHint;
  engine::Ref<engine::ui::Button> m_Button;
  engine::CancelSource m_Use, m_IconLoad;
};

class GameEventsStartedInfoPanel : public BaseCharacterEventPanel {
  CLASS(GameEventsStartedInfoPanel, BaseCharacterEventPanel)
 public:
  void AddDeclineCallback(std::function<void()> callback) {
    m_WhileUsed += m_Decline->OnClick.Add(this, std::move(callback));
  }
  void PutAway();  // hides the panel without an answer: the event stays on the screen

 private:
  void SetCharacterName(Characters::ChVariant variant) override;
  engine::Ref<engine::ui::Text> m_TextCharacterTitle;
  engine::Ref<engine::ui::Button> m_Decline;
};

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
  engine::ui::Tint m_ColorDefault = engine::ui::White, m_ColorSelected = engine::ui::White;
};

// Shows the results. The player's own row is also shown below the list, where it doesn't scroll away.
class GameEventsEndedInfoPanel : public BaseCharacterEventPanel {
  CLASS(GameEventsEndedInfoPanel, BaseCharacterEventPanel)
 public:
  void Initiliaze(EventManager& eventManager) override;
  void SetEntries(const std::vector<EndedEntryData>& entries);

 private:
  engine::Ref<engine::SceneObject> m_ContentForEntries;
  engine::Ref<EndedPanelEntryItem> m_EntryTemplate, m_EntryLocalUser;
  RowList<EndedPanelEntryItem> m_EntryInstances;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
