/*
 * Stateless helpers that differ in the reward they name; amounts and the loot box name go into the
 * text, and the caller sets the duration.
 */
#pragma once
// Toasts that say what a watched advert brought.
#include <string>

namespace Drav::UI {

struct ToastExtension {
  static void ShowADRewardMoney(int money, float duration);
  static void ShowADRewardGold(int gold, float duration);
  static void ShowADRewardX3Multiple(float duration);
  static void ShowADRewardTestDrive(float duration);
  static void ShowADRewardCarUpgrade(float duration);
  static void ShowADRewardFortuneWheel(float duration);
  static void ShowADRewardLootBox(const std::string& lootBoxName, float duration);
};

}  // namespace Drav::UI
