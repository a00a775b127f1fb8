/*
 * Turns advert rewards into toasts: a method picks a localization key, and ShowReward translates
 * it, fills in the values and hands the finished text to Toast::Show with its duration. Nothing is
 * kept between calls.
 */
#include "foundation/ui/toast_extension.h"

#include "engine/text/localization.h"
#include "foundation/ui/toast.h"

namespace Drav::UI {

// The values go into the translated text, so the translation decides where {0} lands. The {0}
// inside a key is part of its name, and changing it there breaks the lookup.
template <class... A> static void ShowReward(float duration, const char* term, const A&... values) {
  Toast::Show(engine::FormatText(engine::Translate(term), values...), duration);
}
void ToastExtension::ShowADRewardMoney(int money, float duration) {
  ShowReward(duration, "key_toast_reward_received_{0}_money", money);
}
void ToastExtension::ShowADRewardGold(int gold, float duration) {
  ShowReward(duration, "key_toast_reward_received_{0}_gold", gold);
}
void ToastExtension::ShowADRewardX3Multiple(float duration) { ShowReward(duration, "key_toast_reward_x3_multiple"); }
void ToastExtension::ShowADRewardTestDrive(float duration) { ShowReward(duration, "key_toast_reward_testdrive"); }
void ToastExtension::ShowADRewardCarUpgrade(float duration) { ShowReward(duration, "key_toast_reward_car_upgrade"); }
void ToastExtension::ShowADRewardFortuneWheel(float duration) {
  ShowReward(duration, "key_toast_reward_fortune_wheel");
}
void ToastExtension::ShowADRewardLootBox(const std::string& lootBoxName, float duration) {
  ShowReward(duration, "key_toast_reward_{0}_lootbox_unlock", lootBoxName);
}

}  // namespace Drav::UI
