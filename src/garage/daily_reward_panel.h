#pragma once
// The days of the daily reward, side by side. DailyRewardManager fills them.
#include <functional>

#include "engine/scene/states.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::DailyRewards {

class DailyRewardManager;

class DailyItemReward : public engine::Component {  // what a day gives
  CLASS(DailyItemReward, engine::Component)
 public:
  void Initialize(engine::ui::Picture icon, int rewardValue);
  void Initialize(engine::ui::Picture icon, const std::string& nameTerm);

 private:
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<engine::ui::Text> m_TextValue;
};

enum class DailyItemLook : uint8_t { Locked, Unlocked, Collected };
ENUM(DailyItemLook, Locked, Unlocked, Collected)

class DailyItemButton : public engine::Component {  // one day
  CLASS(DailyItemButton, engine::Component)
 public:
  int Index = 0;
  engine::Ref<DailyItemReward> m_RewardView;

  void Inititialize(int index, engine::ui::Picture rewardSprite, int rewardValue,
                    std::function<void(DailyItemButton&)> onClick);
  void Collected();
  void Unlocked();
  void Locked();
  void SetRemainedTimeCanReward(int64_t remainedTime);  // seconds
  void Click() { m_OnClick(*this); }

 private:
  void Look(DailyItemLook look, const std::string& status, const engine::Color& frameColor);
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextStatus;
  engine::Ref<engine::ui::Button> m_Button;
  engine::States<DailyItemLook> m_Look;
  std::function<void(DailyItemButton&)> m_OnClick;
};

// Shines behind the day that can be claimed. It becomes a child of that day, so it follows every layout.
class DailyItemGlow : public engine::Component {
  CLASS(DailyItemGlow, engine::Component)
 public:
  void Enable() { Object().SetActive(true); }
  void Disable() { Object().SetActive(false); }
  void SetTarget(engine::SceneObject& target);
};

class DailyRewardPanel : public Drav::UI::BasePopupPanel {
  CLASS(DailyRewardPanel, BasePopupPanel)
 public:
  engine::Ref<engine::ui::Button> ButtonCollect, ButtonCloseHint;  // the second is the screen around the board
  engine::Ref<DailyRewards::DailyItemGlow> DailyItemGlow;
  std::vector<engine::Ref<DailyRewards::DailyItemButton>> DailyItemButton;

  void Init(DailyRewardManager& manager);
  void OpenAsPopup() override { Open(); }
  bool CanShowPopup() const override;
  DailyRewardPanel& SetTextDescription(const std::string& text);
  DailyRewardPanel& SetActiveButtonCloseHint(bool isActive);

 private:
  engine::Ref<engine::ui::Text> TextDescription;
  engine::Ref<DailyRewardManager> m_DailyRewardManager;
};

}  // namespace Drav::Garage::DailyRewards
