#pragma once
// Two offers of the garage that pay everybody once: joining the game's channel, and putting the game on the home
// screen.
#include "engine/scene/states.h"
#include "garage/ui_garage_controller.h"
#include "records/prices.h"

namespace Drav::UI {

enum class OfferStep : int32_t { Begin, Reward, Done };
ENUM(OfferStep, Begin, Reward, Done)

class OneTimeOffer : public BasePanel, public Garage::UI::IGarageOffer {
  CLASS(OneTimeOffer, BasePanel)
 public:
  static constexpr int MONEY = GameConstants::SAVE_KEY_MONEY_AD, CRYSTALS = GameConstants::SAVE_KEY_CRYSTALS_AD;
  void Initialize(Garage::RewardManager& manager) override;
  virtual void AddClicked() = 0;  // the player does what he is asked for
  virtual void GetReward();
  void DisableNotification() { ShowNotification(false); }

 protected:
  virtual OfferStep Step() const = 0;
  virtual void Remember(OfferStep step) = 0;
  virtual const char* RewardEvent() const = 0;
  void GoOn(OfferStep step);
  void LoadState();
  void ShowNotification(bool shown);
  engine::Ref<Garage::RewardManager> m_RewardManager;

 private:
  engine::States<OfferStep> m_Step;
  engine::Ref<engine::SceneObject> m_Notification;  // on its button in the header
};

struct TelegramUrl {
  static std::string GetUrl();  // "" where the channel isn't offered
};
class TelegramPanel : public OneTimeOffer {  // joining the game's channel
  CLASS(TelegramPanel, OneTimeOffer)
 public:
  std::string TelegramLink;
  void Initialize(Garage::RewardManager& manager) override;
  using BasePanel::Open;
  BasePanel& Open() override;
  bool IsOffered() const override { return !TelegramLink.empty(); }
  void AddClicked() override;
  void OpenChannel();

 protected:
  OfferStep Step() const override;
  void Remember(OfferStep step) override;
  const char* RewardEvent() const override { return "tg_sub_reward"; }
};

class LabelPanel : public OneTimeOffer {  // the game on the home screen of a portal
  CLASS(LabelPanel, OneTimeOffer)
 public:
  void Initialize(Garage::RewardManager& manager) override;
  bool IsOffered() const override { return m_CanShow && m_RewardManager && Step() != OfferStep::Done; }
  void AddClicked() override;
  void GetReward() override;
  void UpdateButtonVisible();
  void ResetShortcut();  // for developers: offered anew, whatever the portal says

 protected:
  OfferStep Step() const override;
  void Remember(OfferStep step) override;
  const char* RewardEvent() const override { return "shortcut_reward"; }

 private:
  engine::Task<void> AskPortal();
  engine::Task<void> AddShortcut();
  bool m_CanShow = false, m_IsWaitResponce = false;
};

}  // namespace Drav::UI
