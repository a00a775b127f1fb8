#pragma once
// The wheel of fortune in the garage: its sectors are the prizes of the next draw. Without a free spin it turns for an
// advert or crystals, and pays twice.
#include "economy/gacha/wheel_of_fortune.h"
#include "economy/reward_views.h"
#include "engine/loop/tween.h"
#include "foundation/helpers.h"
#include "foundation/ui/base_panel.h"

namespace Kelto::GachaSystem {

class WheelFace : public engine::ui::Graphic {
  CLASS(WheelFace, engine::ui::Graphic)
 public:
  void Show(std::vector<GachaRarity> sectors);
  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;
  bool Hit(engine::Vec2) const override { return false; }

 private:
  std::vector<GachaRarity> m_Sectors;
};

class WheelOfFortuneSlotUI : public engine::Component {
  CLASS(WheelOfFortuneSlotUI, engine::Component)
 public:
  void Display(const RewardsPack& rewards, bool isPremium);

 private:
  engine::Ref<RewardSystem::RewardUI> _rewardUI;
};

class WheelOfFortuneControllerUI : public Drav::UI::BasePanel {
  CLASS(WheelOfFortuneControllerUI, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void Display(bool forceUpdatePreparedPool);
  bool IsSpinning() const { return m_Turn.Playing(); }
  void SpinFree();
  void SpinForAdvert();
  void SpinForCrystals();

  // Where the wheel comes to rest, in degrees counter-clockwise, with this sector of so many under the pointer.
  static float AngleOf(int index, int count, float pointerAngle, int fullTurns);

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnUpdate() override;

 private:
  WheelOfFortuneController* Wheel() const;
  void Spin();
  void UpdateButtons();
  void UpdateTimer();

  float _spinDuration = 5, _slotOffset = 0.66f;
  int32_t _visualSpinCount = 25;
  std::string _slotProtoform = "wheel/slot";
  engine::Ref<engine::ui::RectTransform> _wheelRect;
  engine::Ref<WheelFace> m_Face;
  engine::Ref<engine::SceneObject> _slotsParent, m_Premium;
  engine::Ref<engine::ui::Button> _buttonFreeSpin, _buttonAdSpin, _buttonHardSpin;
  engine::Ref<engine::ui::Text> _textTimerFreeSpin;
  std::optional<PreparedGachaPool> _preparedGachaPool;  // what is on show
  std::vector<engine::Ref<engine::SceneObject>> _activeSlots;
  bool _isPremiumSpin = false;
  engine::Tween m_Turn;
  Drav::SecondTicker m_Second;
  engine::Connections m_WhileEnabled;
};

// Opens the wheel, and tells that a spin waits.
class WheelOfFortuneButtonOpenUI : public engine::Component {
  CLASS(WheelOfFortuneButtonOpenUI, engine::Component)
 protected:
  void OnStart() override { Begin().Detach(); }

 private:
  engine::Task<void> Begin();
  void UpdateAlert();
  engine::Ref<engine::ui::Button> _button;
  engine::Ref<engine::SceneObject> _alert;
};

}  // namespace Kelto::GachaSystem
