/*
 * Puts the daily rewards on the screen and holds no rules about them. DailyRewardManager first
 * gives a day its number, reward and click handler with Inititialize, then picks one of three
 * looks, and last may write a countdown over the status text. A click goes back to the manager
 * through that handler.
 */
#include "garage/daily_reward_panel.h"

#include "engine/text/localization.h"
#include "foundation/extensions.h"
#include "foundation/time_formatter.h"
#include "garage/daily_rewards.h"
#include "garage/state_colors.h"

namespace Drav::Garage::DailyRewards {

DESCRIBE(DailyItemReward) { FIELDS(m_ImageIcon, m_TextValue); }
DESCRIBE(DailyItemButton) {
  FIELDS(m_TextTitle, m_TextStatus, m_Button, m_RewardView, m_Look);
  METHOD(Click);
}
DESCRIBE(DailyItemGlow) {}
DESCRIBE(DailyRewardPanel) { FIELDS(ButtonCollect, ButtonCloseHint, DailyItemGlow, DailyItemButton, TextDescription); }

void DailyItemReward::Initialize(engine::ui::Picture icon, int rewardValue) {
  m_ImageIcon->Show(icon);
  m_TextValue->Show(IntExtensions::ToNumberString(rewardValue));
}
// For a reward with a name instead of an amount, such as a car. It writes to the same icon and
// text as the other overload, so the later call wins.
void DailyItemReward::Initialize(engine::ui::Picture icon, const std::string& nameTerm) {
  m_ImageIcon->Show(icon);
  m_TextValue->ShowTerm(nameTerm);
}

void DailyItemButton::Inititialize(int index, engine::ui::Picture rewardSprite, int rewardValue,
                                   std::function<void(DailyItemButton&)> onClick) {
  Index = index;
  m_OnClick = std::move(onClick);
  // The index counts from 0, the title from 1.
  m_TextTitle->Show(fmt::format("{} {}", engine::Translate("key_day"), index + 1));
  m_RewardView->Initialize(rewardSprite, rewardValue);
}
void DailyItemButton::Collected() {
  Look(DailyItemLook::Collected, "key_collected", GameConstants::DAILY_COLOR_COLLECTED);
}
void DailyItemButton::Unlocked() { Look(DailyItemLook::Unlocked, "key_collect", GameConstants::DAILY_COLOR_AVAILABLE); }
void DailyItemButton::Locked() { Look(DailyItemLook::Locked, "key_soon", GameConstants::DAILY_COLOR_LOCK); }
// The three looks differ only in the arguments passed here. Only an unlocked day can be pressed.
void DailyItemButton::Look(DailyItemLook look, const std::string& status, const engine::Color& frameColor) {
  m_Button->SetFrame(frameColor);
  m_Look = look;
  m_TextStatus->ShowWords(status);
  m_Button->SetInteractable(look == DailyItemLook::Unlocked);
}
// Replaces the status words, so it must come after Locked(), which would write "key_soon" over the
// time.
void DailyItemButton::SetRemainedTimeCanReward(int64_t remainedTime) {
  m_TextStatus->Show(TimeFormatter::FormatTime(remainedTime));
}

void DailyItemGlow::SetTarget(engine::SceneObject& target) {
  Object().SetParent(&target, false);
  // First among the children, so that it is drawn behind the contents of the day.
  Object().SetSiblingIndex(0);
}

void DailyRewardPanel::Init(DailyRewardManager& manager) { m_DailyRewardManager = manager; }
// False until Init has set the manager.
bool DailyRewardPanel::CanShowPopup() const { return m_DailyRewardManager && m_DailyRewardManager->CanOpenPanel(); }
DailyRewardPanel& DailyRewardPanel::SetTextDescription(const std::string& text) {
  TextDescription->Show(text);
  return *this;
}
DailyRewardPanel& DailyRewardPanel::SetActiveButtonCloseHint(bool isActive) {
  ButtonCloseHint->Object().SetActive(isActive);
  return *this;
}

}  // namespace Drav::Garage::DailyRewards
