#pragma once
// The amount of something, such as room on the disk, that all players of one address may use up together. It counts by
// address, because anybody can make new players for free.
#include <map>
#include <string>

#include "engine/net/seats.h"
#include "net/wire/allowance.h"

namespace Drav {

class AddressBudget {
 public:
  using Allowance = Multiplayer::Common::Allowance;
  explicit AddressBudget(Allowance ofEach) : m_OfEach(ofEach) {}

  // False: the address has used up its budget, and nothing is taken. Behind a proxy that hides the players' addresses
  // they all seem to have the same one, so nothing is counted there.
  bool Take(const std::string& address, double amount, double now) {
    if (address == engine::Seats::ProxyAddress) return true;
    std::erase_if(m_Used, [now](const auto& entry) { return entry.second.FullAgain() <= now; });
    return m_Used.try_emplace(address, m_OfEach).first->second.Take(amount, now);
  }

 private:
  Allowance m_OfEach;
  std::map<std::string, Allowance> m_Used;  // by address, until it is full again
};

}  // namespace Drav
