#pragma once
// What the garage gives away: a ladder of prizes for adverts, a gift that comes back after a while, and two offers that
// everybody gets once.
#include "economy/reward_views.h"
#include "engine/ui/scroll.h"
#include "foundation/helpers.h"
#include "foundation/schedules.h"
#include "garage/ui_garage_controller.h"

namespace Drav::UI {

using Kelto::RewardSystem::RewardUI;

// ---- Ladder ----

enum class PrizeSlotState : int32_t { Available, Unavailable, Claimed };
ENUM(PrizeSlotState, Available, Unavailable, Claimed)

class PrizePanel;
class PrizeSlot : public engine::Component {
  CLASS(PrizeSlot, engine::Component)
 public:
  void Initialize(PrizePanel& controller, const Reward& reward, int index, bool isLastSlot);
  void UpdateState(PrizeSlotState state) { _view = state; }

 private:
  engine::Ref<RewardUI> _rewardUI;
  engine::Ref<engine::ui::Button> _buttonClaim;
  engine::Ref<engine::ui::Text> m_TextNumber;
  engine::Ref<engine::SceneObject> _lastSlotActiveObject;
  engine::States<PrizeSlotState> _view;
  engine::Ref<PrizePanel> _controller;
  int _index = 0;
};

struct PrizeSaves {
  CLASS(PrizeSaves, void)
 public:
  int64_t nextResetTime = 0;
  int32_t currentIndexSlot = 0;
};

class PrizePanel : public BasePanel {  // its component runs on while the window is closed
  CLASS(PrizePanel, BasePanel)
 public:
  static constexpr const char* SAVE_KEY = "PRIZE_PANEL_SAVES";
  engine::Event<> OnTickTimer;  // about once a second

  using BasePanel::Open;
  bool IsOpen() const override { return _canvas->ActiveSelf(); }
  BasePanel& Open() override;
  void Close() override { _canvas->SetActive(false); }
  bool HasAvailableRewards() const { return m_Data.currentIndexSlot < int(_rewards.size()); }
  int CurrentIndexSlot() const { return m_Data.currentIndexSlot; }
  int64_t GetRemainedTimeToReset() const;
  void StartClaimCurrentReward();

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  bool TryReset();
  void GiveCurrentReward();
  void UpdateSlots();
  void UpdateTimer();

  engine::Ref<engine::SceneObject> _canvas;
  std::vector<Reward> _rewards;
  engine::Ref<engine::ui::Rows> _slotsParent;
  engine::Ref<engine::ui::Text> _textTimer;
  AutoTimeInterval _resetInterval;
  PrizeSaves m_Data;
  Data::SavedDocument<PrizeSaves> m_Saved{SAVE_KEY, "Prize Panel Saves"};
  SecondTicker m_Second;
};

class ButtonRewardPrize : public engine::Component {  // a mark while there is a prize, else the time until there is
  CLASS(ButtonRewardPrize, engine::Component)
 protected:
  void OnStart() override;

 private:
  void Show();
  engine::Ref<engine::SceneObject> _notification;
  engine::Ref<engine::ui::Text> _textTimer;
  engine::Ref<PrizePanel> _controller;
};

// ---- A gift that comes back ----

class GiftPanel : public BasePanel {
  CLASS(GiftPanel, BasePanel)
 public:
  engine::Event<bool> OnChangeState;  // whether it can be taken
  void Claim();
  bool CanClaim() const { return m_RemainingTime < 1; }
  int64_t SecondsLeft() const;                // also right while the panel is closed
  void AddBadge(engine::SceneObject* badge);  // shown while it can be taken

 protected:
  void OnEnable() override;
  void OnUpdate() override;

 private:
  void Check();
  std::string SaveKey() const { return "gift_last_claim_timestamp_" + m_Id; }
  std::string m_Id = "gift";
  int32_t m_RewardValue = 500, m_CooldownInSceconds = 5;
  std::vector<engine::Ref<engine::SceneObject>> m_BadgePaths;
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::ui::Text> m_TextTimer, m_TextReward;
  engine::Ref<engine::SceneObject> m_ContentCanClaim, m_ContentClaimed;
  int64_t m_RemainingTime = 0;
  std::optional<bool> m_PreviousNeedClaim;
  SecondTicker m_Second;
};

// ---- Once for everybody ----

enum class OfferStep : int32_t { Begin, Reward, Done };
ENUM(OfferStep, Begin, Reward, Done)

class OneTimeOffer : public BasePanel, public Garage::UI::IGarageOffer {
  CLASS(OneTimeOffer, BasePanel)
 public:
  static constexpr int MONEY = 10000, CRYSTALS = 100;
  using BasePanel::Open;
  BasePanel& Open() override;
  void Initialize(Garage::RewardManager& manager) override;
  virtual void BeginStep() = 0;
  void GetReward();

 protected:
  void MarkBegun();
  virtual OfferStep Step() const = 0;
  virtual void Remember(OfferStep step) = 0;
  virtual const char* RewardEvent() const = 0;
  engine::Ref<Garage::RewardManager> m_RewardManager;

 private:
  engine::States<OfferStep> m_Step;
};

struct TelegramUrl {
  static std::string GetUrl();  // "" where the channel isn't offered
};
class TelegramPanel : public OneTimeOffer {  // joining the game's channel
  CLASS(TelegramPanel, OneTimeOffer)
 public:
  BasePanel& Open() override;
  bool IsOffered() const override { return !TelegramUrl::GetUrl().empty(); }
  void BeginStep() override;
  void OpenChannel();

 protected:
  OfferStep Step() const override;
  void Remember(OfferStep step) override;
  const char* RewardEvent() const override { return "tg_sub_reward"; }
};
class LabelPanel : public OneTimeOffer {  // the game on the home screen of a portal
  CLASS(LabelPanel, OneTimeOffer)
 public:
  bool IsOffered() const override { return m_CanShow && m_RewardManager && Step() != OfferStep::Done; }
  void BeginStep() override;

 protected:
  void OnCreate() override;
  OfferStep Step() const override;
  void Remember(OfferStep step) override;
  const char* RewardEvent() const override { return "shortcut_reward"; }

 private:
  engine::Task<void> AskPortal();
  engine::Task<void> AddShortcut();
  bool m_CanShow = false, m_IsWaitResponce = false;
};

}  // namespace Drav::UI
