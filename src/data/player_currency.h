#pragma once
// One balance of the player's wallet. It isn't cached: every call reads and writes the current save.
#include <functional>
#include <string>
#include <utility>

#include "engine/core/event.h"

namespace Drav::Data {

class PlayerCurrency {
 public:
  PlayerCurrency(std::string saveKey, int defaultValue, std::function<void(int)> onChanged);

  int Get() const;
  void Add(int value, bool earn);  // amounts below 1 are ignored; stops at the largest int
  bool TrySpend(int value);        // false, without effect, for amounts below 1 or above the balance
  void Set(int value);
  bool EnoughValue(int value) const { return Get() >= value; }

  engine::Event<int> OnAdd, OnEarn, OnSpend;                 // the amount
  int TakeUnheard() { return std::exchange(m_Unheard, 0); }  // earned while nobody listened to OnEarn

 private:
  void Write(int balance);

  std::string m_SaveKey;
  int m_DefaultValue, m_Unheard = 0;
  std::function<void(int)> m_OnChanged;  // the new balance
};

}  // namespace Drav::Data
