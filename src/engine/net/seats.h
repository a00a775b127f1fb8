#pragma once
// The connections that a server has room for. No address gets more than its share, and where there is no room the
// connection that has been silent for the longest time gives way. Any thread may call.
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

namespace engine {

class Seats {
 public:
  // A proxy on this machine speaks for many, and measures their shares itself.
  static constexpr std::string_view ProxyAddress = "127.0.0.1";
  // The address of the player for whom a proxy on this machine speaks, from its "X-Forwarded-For". Anybody else could
  // write into that field what he likes, so it doesn't count.
  static std::string AddressBehind(const std::string& address, std::string_view forwarded);

  class Seat {  // is free again when it is destroyed
   public:
    ~Seat();
    void SetSilent(bool isSilent);  // a new seat is silent

   private:
    friend class Seats;
    Seat(Seats& seats, std::string address, std::function<void()> giveWay)
        : m_Seats(seats), m_Address(std::move(address)), m_GiveWay(std::move(giveWay)) {}
    Seats& m_Seats;
    const std::string m_Address;
    std::function<void()> m_GiveWay;
    std::optional<std::list<Seat*>::iterator> m_AmongSilent;
    bool m_IsTaken = true;
  };

  Seats(size_t most, size_t mostOfAddress) : m_Most(most), m_MostOfAddress(mostOfAddress) {}

  // None when there is no room. `giveWay` is to end the connection; it is called inside the Take of another.
  std::shared_ptr<Seat> Take(const std::string& address, std::function<void()> giveWay);

 private:
  void Free(Seat& seat);
  void Forget(Seat& seat);  // takes it off the list of silent ones

  const size_t m_Most, m_MostOfAddress;
  std::mutex m_Mutex;
  size_t m_Taken = 0;
  std::map<std::string, size_t> m_OfAddress;
  std::list<Seat*> m_Silent;  // the oldest first
};

}  // namespace engine
