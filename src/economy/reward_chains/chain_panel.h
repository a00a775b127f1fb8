/*
 * Declares the views of a reward chain, which keep references to the controller and its
 * configuration but no progress of their own. A slot doesn't know its window: it raises
 * OnNeedOpenReceivePanel, and the window, subscribed to it, leads the player on.
 */
#pragma once
// The garage's window of one reward chain, and the button that leads to it.
#include "economy/reward_chains/reward_chains.h"
#include "economy/reward_views.h"
#include "engine/scene/states.h"
#include "engine/ui/scroll.h"

namespace Kelto::RewardChainSystem {

class RewardChainSlotUI : public engine::Component {
  CLASS(RewardChainSlotUI, engine::Component)
 public:
  engine::Event<RewardReceivePanel> OnNeedOpenReceivePanel;
  void Display(RewardChainController& controller, const RewardChainConfig& chainConfig, int indexSlot);

 private:
  void Press();
  engine::Ref<engine::ui::Text> _textTitle, _textNumber, _textProgress;
  engine::Ref<engine::ui::Progress> m_Progress;
  engine::Ref<engine::ui::Button> _buttonPerform;
  engine::Ref<RewardSystem::RewardUI> _rewardUI;
  engine::States<SlotViewType> m_View;
  // Empty until the first Display, which uses that to attach the click handler once.
  engine::Ref<RewardChainController> _controller;
  engine::Ref<const RewardChainConfig> _currentChainConfig;
  // Press returns before using the -1, since _controller is still empty then.
  int _indexSlot = -1;
};

class RewardChainGridUIController : public Drav::UI::BasePopupPanel {
  CLASS(RewardChainGridUIController, BasePopupPanel)
 public:
  // Part of the save: with another key the stored time isn't found and the waiting starts again.
  static constexpr const char* SAVE_KEY_CAN_SHOW_UNIX_TIME = "RCGUC_CanShowUnixTime";
  using BasePopupPanel::Open;
  BasePanel& Open() override;
  // Goes through Open(), so a popup also sets _wasAlreadyOpening.
  void OpenAsPopup() override { Open(); }
  bool CanShowPopup() const override;
  void OpenReceivePanel(RewardReceivePanel panel);
  bool IsValid() const;  // the chain is there and not over

 private:
  void Display();
  RewardChainConfig* Chain() const;
  std::string _chainConfig = "first steps";  // its id
  engine::Ref<engine::ui::Text> _textTitle, m_TextDescription;
  engine::Ref<engine::ui::Rows> _slotsUI;
  bool _wasAlreadyOpening = false;
  // Kept after closing, so that reopening doesn't subscribe twice.
  engine::Connection m_Updates;
};

class RewardChainGridUIButtonShow : public engine::Component {
  CLASS(RewardChainGridUIButtonShow, engine::Component)
 protected:
  void OnCreate() override;
  void OnEnable() override { Show(); }

 private:
  engine::Task<void> Begin();
  void Show();
  engine::Ref<engine::SceneObject> _notification;
};

}  // namespace Kelto::RewardChainSystem
