#pragma once
// Work that waits for its turn, so that a flood delays only itself.
// The next turn goes to the address that has cost the least time, and there to the connection that has cost the least.
// A new one starts level with the one that was served last: nobody saves up turns, and nobody pays for yesterday. The
// work of one connection keeps its order.
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <list>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>

namespace engine {

template <class Work> class FairQueue {
 public:
  struct Turn {
    std::string Address;
    uint64_t Connection = 0;
    Work What;
  };

  explicit FairQueue(int mostOfAddress = 1)  // so much work of one address may run at the same time
      : m_MostOfAddress(mostOfAddress) {}

  void Add(const std::string& address, uint64_t connection, Work work) {
    auto [place, isNewAddress] = m_Addresses.try_emplace(address);
    Address& own = place->second;
    if (isNewAddress) own.Cost = m_LastCost;
    auto [line, isNewLine] = own.Lines.try_emplace(connection);
    if (isNewLine) line->second.Cost = own.LastCost;
    line->second.Waiting.push_back(std::move(work));
    if (line->second.Waiting.size() > 1 || line->second.IsAtWork) return;
    own.Ready.insert({line->second.Cost, ++m_Count, connection});
    LetTakeTurns(address, own);
  }

  // Adds the last work of a connection, which has ended. The work that waits before it is dropped if too many
  // connections of the address have work waiting. Otherwise they could come and go, and leave more and more behind.
  void End(const std::string& address, uint64_t connection, Work work) {
    constexpr size_t mostLines = 256;
    Add(address, connection, std::move(work));
    auto& lines = m_Addresses.at(address).Lines;
    std::list<Work>& waiting = lines.at(connection).Waiting;
    if (lines.size() > mostLines) waiting.erase(waiting.begin(), std::prev(waiting.end()));
  }

  std::optional<Turn> Next() {  // nothing: there is no work that may begin now
    if (m_Ready.empty()) return {};
    Turn turn{std::move(m_Ready.extract(m_Ready.begin()).value().Who)};
    Address& own = m_Addresses.at(turn.Address);
    own.Place = 0;
    m_LastCost = std::max(m_LastCost, own.Cost);
    turn.Connection = own.Ready.extract(own.Ready.begin()).value().Who;
    Line& line = own.Lines.at(turn.Connection);
    own.LastCost = std::max(own.LastCost, line.Cost);
    turn.What = std::move(line.Waiting.front());
    line.Waiting.pop_front();
    line.IsAtWork = true;
    ++own.AtWork;
    LetTakeTurns(turn.Address, own);
    return turn;
  }

  void Done(const Turn& turn, double seconds) {  // after each Next, also when the work has failed
    Address& own = m_Addresses.at(turn.Address);
    if (own.Place > 0) m_Ready.erase({own.Cost, own.Place, turn.Address});
    own.Place = 0;
    own.Cost += seconds;
    --own.AtWork;
    Line& line = own.Lines.at(turn.Connection);
    line.Cost += seconds;
    line.IsAtWork = false;
    if (line.Waiting.empty())
      own.Lines.erase(turn.Connection);
    else
      own.Ready.insert({line.Cost, ++m_Count, turn.Connection});
    if (own.Lines.empty())
      m_Addresses.erase(turn.Address);
    else
      LetTakeTurns(turn.Address, own);
  }

  // All of this for a server that works on one thread: turns until the time is up, or until the server has to stop. The
  // rest waits for the next call.
  template <class F, class G = bool (*)()> void Run(double seconds, F work, G hasToStop = [] { return false; }) {
    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;
    const Clock::time_point start = Clock::now();
    for (Clock::time_point before = start; Seconds(before - start).count() < seconds && !hasToStop();) {
      std::optional<Turn> turn = Next();
      if (!turn) return;
      struct Ending {  // also when the work throws
        FairQueue& Queue;
        const Turn& Taken;
        Clock::time_point& Before;
        ~Ending() {
          const Clock::time_point after = Clock::now();
          Queue.Done(Taken, Seconds(after - Before).count());
          Before = after;
        }
      } ending{*this, *turn, before};
      work(*turn);
    }
  }

 private:
  template <class Key> struct Place {  // the lowest cost goes first; of equal ones, the longest waiting
    double Cost;
    uint64_t Number;
    Key Who;
    auto operator<=>(const Place&) const = default;
  };
  struct Line {  // of one connection
    double Cost = 0;
    bool IsAtWork = false;
    std::list<Work> Waiting;
  };
  struct Address {
    double Cost = 0, LastCost = 0;  // the latter of the connection that was served last
    int AtWork = 0;
    uint64_t Place = 0;  // 0: not among those who may take a turn
    std::unordered_map<uint64_t, Line> Lines;
    std::set<FairQueue::Place<uint64_t>> Ready;
  };
  void LetTakeTurns(const std::string& address, Address& own) {
    if (own.Place > 0 || own.Ready.empty() || own.AtWork >= m_MostOfAddress) return;
    own.Place = ++m_Count;
    m_Ready.insert({own.Cost, own.Place, address});
  }

  const int m_MostOfAddress;
  double m_LastCost = 0;  // of the address that was served last
  uint64_t m_Count = 0;
  std::unordered_map<std::string, Address> m_Addresses;  // only those with work that waits or runs
  std::set<Place<std::string>> m_Ready;
};

}  // namespace engine
