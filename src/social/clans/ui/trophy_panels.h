#pragma once
// The trophies that a clan has won in past tournaments: a few cups beside its name, a shelf of them, or the whole
// history.
#include "social/clans/ui/clan_widgets.h"

namespace Drav::Clans::UI {

class BaseClanTrophyItem : public engine::Component {
  CLASS(BaseClanTrophyItem, engine::Component)
 public:
  void Rebuild(const TournamentHistoryInfo& info);

 protected:
  virtual void OnRebuild(const TournamentHistoryInfo& info) {}

 private:
  engine::Ref<engine::ui::Image> m_ImageTrophy;
};

class TrophyClanPreviewListItem : public BaseClanTrophyItem {  // only the cup
  CLASS(TrophyClanPreviewListItem, BaseClanTrophyItem)
};

class TrophyClanPreviewItem : public BaseClanTrophyItem {
  CLASS(TrophyClanPreviewItem, BaseClanTrophyItem)
  void OnRebuild(const TournamentHistoryInfo& info) override { m_TextTitle->Show(info.TitleShort); }
  engine::Ref<engine::ui::Text> m_TextTitle;
};

class TrophyClanHistoryItem : public BaseClanTrophyItem {
  CLASS(TrophyClanHistoryItem, BaseClanTrophyItem)
  void OnRebuild(const TournamentHistoryInfo& info) override;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription;
};

class TrophyPanel : public BasePanel {
  CLASS(TrophyPanel, BasePanel)
 public:
  enum class SortType : int32_t { NewestFirst, OldestFirst, ByReward };
  using History = std::vector<TournamentHistoryInfo>;

  void Setup(ClanPtr clan);
  virtual void Rebuild();
  static History SortHistory(History history, SortType sortType);

 protected:
  void ShowItems(std::span<const TournamentHistoryInfo> history);
  const History& ClansHistory() const;  // empty without a clan

 private:
  SortType m_SortType = SortType::NewestFirst;
  engine::Ref<engine::ui::Rows> m_Items;
  ClanPtr m_ClanInfo;
};
ENUM(TrophyPanel::SortType, NewestFirst, OldestFirst, ByReward)

class TrophyListPanel : public TrophyPanel {  // the first few, and how many more there are
  CLASS(TrophyListPanel, TrophyPanel)
 public:
  void Rebuild() override;

 private:
  int m_MaxVisibleItems = 3;
  engine::Ref<engine::ui::Text> m_TextAdditionalTrophies;
};

class TrophyHistoryPanel : public TrophyPanel {  // in a window of its own
  CLASS(TrophyHistoryPanel, TrophyPanel)
};

}  // namespace Drav::Clans::UI
