#pragma once
// Two offers of the garage that pay everybody once: joining the game's channel, and putting the game on the home
// screen.
#include "engine/scene/states.h"
#include "garage/ui_garage_controller.h"

namespace Drav::UI {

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
