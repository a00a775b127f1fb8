/*
 * Declares the rows and the panel for the ranking of clans. The panel copies what it needs from an
 * event into m_Entries and fills its list from there, while a separate entry repeats the player's
 * own clan. Loading, refreshing and the timer are tasks tied to one opening of the panel.
 */
#pragma once
// This week's tournament of the clans: its task, the time that is left, and the leaders.
#include "social/clans/ui/clan_widgets.h"

namespace Drav::Clans::UI {

class TournamentClanEntry : public engine::Component {
  CLASS(TournamentClanEntry, engine::Component)
 public:
  using ClanEntry = Network::Common::Clans::Tournaments::ClanEntry;
  void Setup(int rank, const ClanEntry& entry, const ClanPtr& info, bool isSeparateMine);
  void SetupEmpty();
  void OnButtonShopClanClick();

 private:
  engine::Ref<engine::ui::Image> m_ImageRank;
  engine::Ref<engine::ui::Text> m_Rank, m_ClanName, m_Score;
  engine::Ref<engine::ui::Button> m_ButtonOpenClan;
  engine::ui::Tint m_ColorDefault = engine::ui::White, m_ColorSeparateMine = engine::ui::White;
  // The clan that a press on the row opens, empty while the row shows no clan.
  ClanPtr m_CurrentInfo;
};

class TournametnClanPanel : public BasePanel {
  CLASS(TournametnClanPanel, BasePanel)
 public:
  static constexpr float REFRESH_RATE = 5, REFRESH_TIMEOUT = 30;  // seconds
  using BaseEvent = Network::Client::Clans::Tournaments::BaseEvent;
  BasePanel& Open() override;
  void Setup(const BaseEvent& currentEvent);
  // Also true while the manager itself isn't ready yet.
  static bool IsLoadingTournament();

 protected:
  void OnDisable() override;

 private:
  // The place is stored because it can differ from the row's index when clans are left out.
  struct Row {
    int Place;
    TournamentClanEntry::ClanEntry Entry;
    ClanPtr Clan;
  };
  engine::Task<void> SetupAsync(engine::CancelToken open);
  engine::Task<void> RefreshIfNeed();
  engine::Task<void> ShowTimer(engine::CancelToken open);
  void RebuildList(const BaseEvent& currentEvent);

  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription, m_TextTimerTournamentEnd;
  engine::Ref<engine::SceneObject> m_LoadingPanel, m_TextEntryMeWithoutClan;
  engine::Ref<engine::ui::List> m_ContentEntries;
  engine::Ref<TournamentClanEntry> m_EntryMe;
  std::vector<Row> m_Entries;
  // Starting one whole interval below zero lets the first opening refresh even at time 0.
  double m_LastOpenedTime = -REFRESH_RATE;
  engine::Connections m_WhileOpen;
};

}  // namespace Drav::Clans::UI
