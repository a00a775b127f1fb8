#pragma once
// A reward for each day on which the player comes. They go round in a fixed order, and a missed day costs nothing. The
// day turns at an hour of Moscow time.
#include "app/entry_point.h"
#include "economy/reward.h"
#include "engine/scene/content.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::DailyRewards {

struct DailyReward {
  CLASS(DailyReward, void)
  Drav::Reward Reward;
  Drav::Reward Instead;  // for who has it already
  const Drav::Reward& Get() const { return Instead.IsNull() || Reward.CanGiveOutReward() ? Reward : Instead; }
};

class DailyRewardData : public engine::Asset {
  CLASS(DailyRewardData, engine::Asset)
 public:
  int UpdateHourByMSK = 4;
  std::vector<DailyReward> Rewards;
};

class DailyItemButton : public engine::Component {  // one day
  CLASS(DailyItemButton, engine::Component)
 public:
  enum class State { Collected, Unlocked, Next, Locked };
  void Show(int index, const Drav::Reward& reward, State state, const std::string& status);

 private:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextStatus, m_TextValue;
  engine::Ref<engine::ui::Image> m_ImageIcon;
};

class DailyRewardManager;

class DailyRewardPanel : public Drav::UI::BasePopupPanel {
  CLASS(DailyRewardPanel, BasePopupPanel)
 public:
  engine::Ref<engine::ui::List> Items;
  engine::Ref<engine::ui::Button> ButtonCollect;
  engine::Ref<engine::ui::Text> TextDescription;
  void OpenAsPopup() override { Open(); }
  bool CanShowPopup() const override;
};

class DailyRewardManager : public engine::Component, public IInitializable {
  CLASS(DailyRewardManager, engine::Component)
 public:
  bool CanClaim = false;
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool CanOpenPanel() const;  // by itself
  void ItemClick(int index);
  static bool CanClaimReward(int64_t currentTimestamp, int64_t lastClaimTimestamp, int updateHour);

 private:
  void HasAvailableReward();
  void OnOpenPanel();
  void OnClosePanel();
  void RebuildPanel();
  engine::Task<void> ProcessUpdateOnPanel(engine::CancelToken token);
  std::string TimeLeft() const;
  void Save();

  engine::Ref<DailyRewardData> m_Data;
  engine::Ref<DailyRewardPanel> m_Panel;
  engine::Ref<engine::SceneObject> m_Notification;
  int64_t m_LastClaimedTimestamp = 0;  // server time; 0: never
  int m_CurrentRewardIndex = 0, m_LastClaimedIndex = -1;
  bool m_IsRewardPending = false, m_OpenAndSkipPanel = false;
  engine::CancelSource m_ProcessUpdateOnPanelCts;
};

}  // namespace Drav::Garage::DailyRewards
