/*
 * Keeps one balance as an integer in the current save and reports what happens to it. Changes go
 * through Write, which stores the number and then calls the balance callback; the events with the
 * amount follow after that, so their listeners read the new balance. Until a starting balance is
 * stored, Get answers with the same default.
 */
#include "data/player_currency.h"

#include "data/game_data.h"
#include "engine/core/log.h"

namespace Drav::Data {

// Writes the starting balance once the player's save is known, so that it stays even if the default changes later.
static engine::Task<void> InitilizeDefaultValuesAsync(std::string key, int value) {
  co_await engine::Until([] { return GameData::IsInitialized() && !GameData::ConflictData(); });
  if (GameData::Current().HasKey(key)) co_return;
  GameData::Current().SetInt(key, value);
  engine::LogInfo("[PlayerCurrency] InitilizeDefaultValuesAsync, {} set to {}", key, value);
}

PlayerCurrency::PlayerCurrency(std::string saveKey, int defaultValue, std::function<void(int)> onChanged)
    : m_SaveKey(std::move(saveKey)), m_DefaultValue(defaultValue), m_OnChanged(std::move(onChanged)) {
  InitilizeDefaultValuesAsync(m_SaveKey, m_DefaultValue).Detach();
}

int PlayerCurrency::Get() const { return GameData::Current().GetInt(m_SaveKey, m_DefaultValue); }

void PlayerCurrency::Write(int balance) {
  GameData::Current().SetInt(m_SaveKey, balance);
  if (m_OnChanged) m_OnChanged(balance);
}

void PlayerCurrency::Add(int value, bool earn) {
  if (value < 1) return;
  // Added in 64 bits, since INT32_MAX + 1 would overflow an int; OnAdd still reports the amount
  // asked for.
  Write(int(std::min<int64_t>(int64_t(Get()) + value, INT32_MAX)));
  OnAdd(value);
  if (!earn) return;
  if (OnEarn.Empty()) m_Unheard += value;
  OnEarn(value);
}

bool PlayerCurrency::TrySpend(int value) {
  int balance = Get();
  if (value <= 0 || balance < value) return false;
  Write(balance - value);
  OnSpend(value);
  return true;
}

void PlayerCurrency::Set(int value) {
  if (value >= 0) Write(value);
}

}  // namespace Drav::Data
