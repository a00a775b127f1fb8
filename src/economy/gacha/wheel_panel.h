#pragma once
// The wheel of fortune in the garage: its sectors are the prizes of the next draw. Without a free spin it turns for an
// advert or crystals, and pays twice.
#include "economy/gacha/wheel_of_fortune.h"
#include "economy/reward_views.h"
#include "engine/loop/tween.h"
#include "engine/ui/scroll.h"
#include "foundation/helpers.h"
#include "foundation/ui/base_panel.h"

namespace Kelto::GachaSystem {

using Objects = std::vector<engine::Ref<engine::SceneObject>>;

class WheelFace : public engine::ui::Graphic {  // the disc: its rim shows how rare each sector's prize is
  CLASS(WheelFace, engine::ui::Graphic)
 public:
  void Show(std::vector<GachaRarity> sectors, bool isPremium);
  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;
  bool Hit(engine::Vec2) const override { return false; }

 private:
  std::array<engine::ui::Tint, 2> m_Basic, m_Premium;  // sectors take turns
  std::vector<GachaRarity> m_Sectors;
  bool m_IsPremium = false;
};

class WheelOfFortuneSlotUI : public engine::Component {
  CLASS(WheelOfFortuneSlotUI, engine::Component)
 public:
  void Display(const RewardsPack& rewards, int rewardIndex, bool isPremium);
  int RewardIndex() const { return _rewardIndex; }

 private:
  engine::Ref<engine::ui::Image> _iconReward, _iconRewardWithoutDesc;
  engine::Ref<engine::ui::Text> _textNameReward, _textDescriptionReward;
  Objects _premiumObjectIfNumericReward;
  int _rewardIndex = -1;
};

class WheelOfFortuneRewardUI : public engine::Component {  // shows the prize until the player takes it
  CLASS(WheelOfFortuneRewardUI, engine::Component)
 public:
  void Init(WheelOfFortuneController& controller);
  void Show(const PreparedGachaPool& pool, bool isPremium);
  void Hide() { SetShowed(false); }
  bool IsShowed() const { return _isShowed; }
  bool RewardIsReceived() const { return _rewardIsReceived; }

 private:
  void Receive();
  void SetShowed(bool showed);
  engine::Ref<RewardSystem::RewardUI> _rewardUI;
  Objects _activateObjects, _deactivateObjects;
  engine::Ref<engine::ui::Button> _buttonReceive;
  bool _autoHideAfterReceive = false;
  engine::Ref<WheelOfFortuneController> _controller;
  bool _isShowed = false, _rewardIsReceived = false;
};

class WheelOfFortuneButtonSpinUI : public engine::Component {
  CLASS(WheelOfFortuneButtonSpinUI, engine::Component)
 public:
  engine::ui::Button& ButtonSpin() const { return *_buttonSpin; }
  void UpdateUI(const engine::FormatValue& argument);

 private:
  engine::Ref<engine::ui::Button> _buttonSpin;
  Utils::UniversalString _stringTextSpin{"{0}"};
};

class WheelOfFortuneControllerUI : public Drav::UI::BasePanel {
  CLASS(WheelOfFortuneControllerUI, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;  // stops a spin; its prize stays saved
  void Leave();           // the player's way out: not while it turns, and not without his prize
  void Display(bool forceUpdatePreparedPool);
  void Spin();
  bool IsSpinning() const { return _turn.Playing(); }

  // The angle at which the wheel stops, in degrees counter-clockwise, with sector `index` of `count` under the pointer.
  static float AngleOf(int index, int count, float pointerAngle, int fullTurns);

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnUpdate() override;

 private:
  void TryInit();
  engine::Task<void> DisplayAsync(bool force, engine::CancelToken token);
  void DisplaySlots();
  void UpdateButtons();
  void UpdateTimer();
  bool CanSpin() const;
  void SpinFree();
  void SpinForAdvert();
  void SpinForCrystals();
  void EndSpin();
  float PointerAngle() const;

  float _spinDuration = 5;
  engine::Curve _spinCurve{{0, 0}, {1, 1}};
  int32_t _visualSpinCount = 25;
  engine::Ref<engine::ui::RectTransform> _wheelRect, _wheelPointer;
  bool _autoRadius = true, _rotateToCenter = false;
  float _wheelRadius = 200, _slotOffset = 0.8f, _lineLength = 1;  // the last two in parts of the radius
  engine::Ref<WheelFace> _face;
  engine::Ref<engine::ui::Rows> _slotsParent, _linesParent;
  engine::Ref<WheelOfFortuneButtonSpinUI> _buttonFreeSpin, _buttonAdSpin, _buttonHardSpin;
  engine::Ref<engine::SceneObject> _scenodeTimerFreeSpin;
  engine::Ref<engine::ui::Text> _textTimerFreeSpin;
  Utils::UniversalString _stringTimerFreeSpin{"{0}"};
  engine::Ref<WheelOfFortuneRewardUI> _rewardUI;
  Objects _scenodesBasic, _scenodesPremium;

  engine::Ref<WheelOfFortuneController> _controller;
  std::optional<PreparedGachaPool> _preparedGachaPool;  // the pool that the wheel shows
  bool _isPremiumSpin = false, _prizeIsWon = false;     // _prizeIsWon: that of the pool on show
  engine::CancelSource _ctsDisplay;
  engine::Tween _turn;
  Drav::SecondTicker _second;
  engine::Connections _whileEnabled;
};

// The button that opens the wheel. It has a mark while the player can spin without paying.
class WheelOfFortuneButtonOpenUI : public engine::Component {
  CLASS(WheelOfFortuneButtonOpenUI, engine::Component)
 protected:
  void OnStart() override;

 private:
  void UpdateAlert();
  engine::Ref<engine::ui::Button> _button;
  engine::Ref<engine::SceneObject> _alert;
  engine::Ref<WheelOfFortuneController> _controller;
};

}  // namespace Kelto::GachaSystem
