#include "engine/net/seats.h"

#include <algorithm>
#include <utility>

namespace engine {

std::shared_ptr<Seats::Seat> Seats::Take(const std::string& address, std::function<void()> giveWay) {
  std::unique_lock lock(m_Mutex);
  auto share = m_OfAddress.find(address);
  const bool hasItsShare = address != ProxyAddress && share != m_OfAddress.end() && share->second >= m_MostOfAddress;
  std::function<void()> endAnother;
  if (hasItsShare || m_Taken >= m_Most) {
    auto other = std::ranges::find_if(m_Silent, [&](Seat* seat) { return !hasItsShare || seat->m_Address == address; });
    if (other == m_Silent.end()) return nullptr;
    endAnother = std::move((*other)->m_GiveWay);
    Free(**other);
  }
  std::shared_ptr<Seat> seat(new Seat(*this, address, std::move(giveWay)));
  ++m_Taken;
  ++m_OfAddress[address];
  seat->m_AmongSilent = m_Silent.insert(m_Silent.end(), seat.get());
  lock.unlock();
  if (endAnother) endAnother();
  return seat;
}

std::string Seats::AddressBehind(const std::string& address, std::string_view forwarded) {
  constexpr size_t longestAddress = 45;
  forwarded.remove_prefix(forwarded.find_last_of(", ") + 1);  // the last one is the proxy's own word
  const bool isAddress = !forwarded.empty() && forwarded.size() <= longestAddress;
  return address == ProxyAddress && isAddress ? std::string(forwarded) : address;
}

void Seats::Free(Seat& seat) {
  if (!std::exchange(seat.m_IsTaken, false)) return;
  Forget(seat);
  --m_Taken;
  if (--m_OfAddress[seat.m_Address] == 0) m_OfAddress.erase(seat.m_Address);
}

void Seats::Forget(Seat& seat) {
  if (auto place = std::exchange(seat.m_AmongSilent, {})) m_Silent.erase(*place);
}

Seats::Seat::~Seat() {
  std::lock_guard lock(m_Seats.m_Mutex);
  m_Seats.Free(*this);
}

void Seats::Seat::SetSilent(bool isSilent) {
  std::lock_guard lock(m_Seats.m_Mutex);
  m_Seats.Forget(*this);
  if (isSilent && m_IsTaken) m_AmongSilent = m_Seats.m_Silent.insert(m_Seats.m_Silent.end(), this);
}

}  // namespace engine
