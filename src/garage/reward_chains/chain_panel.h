#pragma once
// The garage's window of one reward chain, and the button that leads to it.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/view_states.h"
#include "garage/reward_chains/reward_chains.h"

PLAIN_STATES(Kelto::RewardChainSystem::RewardChainSlotStatus);

namespace Kelto::RewardChainSystem {

class RewardChainSlotUIStateController : public ViewState::ViewStateController<RewardChainSlotStatus> {
  CLASS(RewardChainSlotUIStateController, engine::Component)
};

class RewardChainSlotUI : public engine::Component {
  CLASS(RewardChainSlotUI, engine::Component)
 public:
  engine::Event<> OnDisplay;
  engine::Event<RewardReceivePanel> OnNeedOpenReceivePanel;
  void Display(RewardChainController& controller, const RewardChainConfig& chainConfig, int indexSlot);
  RewardChainSlotStatus Status() const { return _status; }
  void Tap();

 private:
  engine::Ref<engine::ui::Image> _icon;
  engine::Ref<engine::ui::Text> _textTitle, _textDescription, _textDescriptionReward, _textProgress;
  Utils::UniversalString _textProgressFormat{"{0}/{1}"};
  engine::Ref<engine::ui::Progress> _imageFillAmountProgress;
  engine::States<SlotViewType> _visual;
  engine::Ref<RewardChainSlotUIStateController> _stateController;
  engine::Ref<RewardChainController> _controller;
  engine::Ref<const RewardChainConfig> _currentChainConfig;
  int _indexSlot = -1;
  RewardChainSlotStatus _status = RewardChainSlotStatus::Locked;
};

class RewardChainSlotUIArrows : public engine::Component {  // to the next slot; lit while the player is on this one
  CLASS(RewardChainSlotUIArrows, engine::Component)
 protected:
  void OnCreate() override;

 private:
  void UpdateArrows();
  engine::Ref<RewardChainSlotUI> _slotUI;
  std::vector<engine::Ref<engine::ui::Graphic>> _arrows;
  engine::ui::Tint _activeColor = engine::ui::White, _inactiveColor = engine::Color{0.5f, 0.5f, 0.5f, 1};
};

class RewardChainGridUIButtonShow : public engine::Component {
  CLASS(RewardChainGridUIButtonShow, engine::Component)
 public:
  void Show(bool show, bool showNotification, const RewardChainConfig* config);

 private:
  engine::Ref<engine::ui::Image> _buttonIcon;
  engine::Ref<engine::SceneObject> _notification;
};

// It keeps the garage's button up to date also while it is closed.
class RewardChainGridUIController : public Drav::UI::BasePopupPanel, public Drav::IInitializable {
  CLASS(RewardChainGridUIController, BasePopupPanel)
 public:
  static constexpr const char* SAVE_KEY_CAN_SHOW_UNIX_TIME = "RCGUC_CanShowUnixTime";
  void Initialize() override { Begin().Detach(); }
  bool IsInitialized() const override { return true; }

  using BasePopupPanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void OpenAsPopup() override { Open(); }
  bool CanShowPopup() const override;
  void OpenReceivePanel(RewardReceivePanel panel);
  bool IsValid() const { return _isValid; }  // the chain is there, fits the grid, and isn't over

 private:
  engine::Task<void> Begin();
  void UpdateIsValid();
  void Display();
  static void ShowGarageHeaders(bool shown);

  engine::Ref<RewardChainConfig> _chainConfig;
  engine::Ref<engine::ui::Text> _textTitle, _textButtonClose;
  std::vector<engine::Ref<RewardChainSlotUI>> _slotsUI;
  Utils::UniversalString _textButtonCloseGarage, _textButtonCloseBack;
  engine::Ref<RewardChainController> _controller;
  engine::Ref<RewardChainGridUIButtonShow> _buttonShow;
  bool _isValid = false, _wasAlreadyOpening = false;
};

}  // namespace Kelto::RewardChainSystem
