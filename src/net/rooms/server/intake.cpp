#include "net/rooms/server/intake.h"

#include <map>

#include "engine/loop/task.h"
#include "engine/net/seats.h"

namespace Drav::Multiplayer::Server {

// What a call may need that needs more than that.
static constexpr size_t MoreThan(size_t need) { return std::min(4 * need, Limits::MaxPacket); }
static auto Next(auto& queues) {  // that has spent least
  return std::ranges::min_element(queues, {}, [](auto& each) { return each.second.Spent; });
}

Intake::Intake(engine::NetworkServer& network) : m_Network(network) {
  network.OnConnected.Add([this](ConnectionId client) {
    Account& account = m_Accounts[client];
    account.Address = m_Network.AddressOf(client);
    if (auto kept = m_Kept.extract(account.Address)) account.Left = kept.mapped();
  });
  network.OnDisconnected.Add([this](ConnectionId client, const std::string&) {
    const Account account = m_Accounts.extract(client).mapped();
    if (!account.IsDismissed) Keep(account);
  });
  for (int call = 0; call <= UINT8_MAX; ++call)  // calls that nobody serves cost their sender, too
    network.On(engine::CallId(call), [this, call](ConnectionId client, std::span<const uint8_t> content) {
      Take(client, engine::CallId(call), content);
    });
}

void Intake::Serve(RoomCall call, Handler handler) { m_Handlers[engine::CallId(call)] = std::move(handler); }

void Intake::Receive() {
  constexpr uint64_t minute = 60 * uint64_t(engine::TicksPerSecond);
  if (++m_Frame % minute == 0) {
    auto isFull = [](const Common::Allowance& one) { return one.FullAgain() <= engine::loop.Time.Real; };
    std::erase_if(m_Naming, [&](auto& share) { return isFull(share.second); });  // as good as a new one
    std::erase_if(m_Kept, [&](auto& kept) { return isFull(kept.second.Asking) && isFull(kept.second.Relaying); });
  }
  m_SpentInFrame.clear();
  m_Network.Receive();
  TakeTurns();
}

Intake::Account* Intake::Find(ConnectionId client) {
  auto found = m_Accounts.find(client);
  if (found == m_Accounts.end() || found->second.IsDismissed) return nullptr;
  Account& account = found->second;
  if (std::exchange(account.Frame, m_Frame) != m_Frame) account.SpentInFrame = 0;
  return &account;
}

void Intake::Take(ConnectionId client, engine::CallId call, std::span<const uint8_t> content) {
  const size_t before = m_Spent;
  if (!Charge(client, content.size() + Limits::CallCost)) return;
  Account& account = *Find(client);
  const std::string& address = account.Address;
  size_t& ofAddress = m_SpentInFrame[address];
  const bool isAddressModest = ofAddress < Limits::TurnsOfFrame || address == engine::Seats::ProxyAddress;
  const bool isHisTurn = account.Waiting.empty() && account.SpentInFrame <= Limits::ShareOfFrame && isAddressModest;
  const bool isDone = isHisTurn && Run(client, call, content, Limits::ShareOfFrame);
  ofAddress += m_Spent - before;
  if (isDone || account.IsDismissed) return;
  account.WaitingBytes += content.size();
  if (account.WaitingBytes > Limits::MaxWaiting) return Dismiss(client, account, "asks too much");
  constexpr size_t need = Limits::ShareOfFrame;
  account.Waiting.push_back({call, {content.begin(), content.end()}, isHisTurn ? MoreThan(need) : need});
  if (account.Waiting.size() == 1) Enqueue(m_Turns.try_emplace(address, Turns{m_LastTurn, {}}).first->second, client);
}

void Intake::Enqueue(Turns& turns, ConnectionId client) {
  const Account& account = m_Accounts.at(client);
  const size_t spent = turns.Queues.empty() ? 0 : Next(turns.Queues)->second.Spent;  // a new one has saved up nothing
  Queue& queue = turns.Queues.try_emplace(account.Waiting.front().Need, Queue{spent, {}}).first->second;
  queue.Clients.emplace(account.Left.Asking.FullAgain(), client);
}

void Intake::TakeTurns() {
  std::multimap<size_t, std::string> addresses;  // by what each has spent
  for (const auto& [address, turns] : m_Turns) addresses.emplace(turns.Spent, address);
  for (const size_t end = m_Spent + Limits::TurnsOfFrame; m_Spent < end && !addresses.empty();) {
    auto next = addresses.extract(addresses.begin());
    Turns& turns = m_Turns.at(next.mapped());
    m_LastTurn = turns.Spent;
    if (turns.Queues.empty()) {  // only now, or it would come back as if it had spent nothing
      m_Turns.erase(next.mapped());
      continue;
    }
    TakeTurn(turns);
    next.key() = turns.Spent;
    addresses.insert(std::move(next));
  }
}

void Intake::TakeTurn(Turns& turns) {
  const auto next = Next(turns.Queues);
  auto& [need, queue] = *next;
  if (queue.Clients.empty()) {  // as above
    turns.Queues.erase(next);
    return;
  }
  const ConnectionId client = queue.Clients.extract(queue.Clients.begin()).mapped();
  Account* account = Find(client);
  if (!account) return;
  const size_t before = m_Spent;
  while (!account->Waiting.empty() && account->Waiting.front().Need == need &&
         m_Spent - before < Limits::ShareOfFrame) {
    WaitingCall call = std::move(account->Waiting.front());
    account->Waiting.pop_front();
    account->WaitingBytes -= call.Content.size();
    m_Spent += call.Content.size() + Limits::CallCost;  // he paid when it came, but the work is done now
    if (Run(client, call.Call, call.Content, need) || account->IsDismissed) continue;
    if (need == Limits::MaxPacket) {
      NetworkLogger::LogError("[ServerManager] A call of client {} failed: The packet needs too much memory", client);
      continue;
    }
    call.Need = MoreThan(need);
    account->WaitingBytes += call.Content.size();
    account->Waiting.push_front(std::move(call));
  }
  queue.Spent += m_Spent - before;
  turns.Spent += m_Spent - before;
  if (!account->Waiting.empty()) Enqueue(turns, client);
}

bool Intake::Run(ConnectionId client, engine::CallId call, std::span<const uint8_t> content, size_t most) {
  const size_t lines = NetworkLogger::LinesOfThread();
  Nox::Serialization::ReadBudget budget{.Memory = most};
  std::optional<TransferReader> transfer;
  try {
    auto handler = m_Handlers.find(call);
    if (handler == m_Handlers.end()) throw std::runtime_error(fmt::format("nobody takes call {}", call));
    transfer.emplace(content, budget);
    if (Charge(client, most - budget.Memory)) handler->second(client, *transfer);
  } catch (const std::exception& error) {  // only this sender loses his call
    if (!transfer && dynamic_cast<const Nox::Serialization::BudgetExceeded*>(&error)) {
      Charge(client, most);
      return false;
    }
    NetworkLogger::LogError("[ServerManager] A call of client {} failed: {}", client, error.what());
    if (!transfer) Charge(client, most - budget.Memory);
  }
  if (size_t caused = NetworkLogger::LinesOfThread() - lines) Charge(client, caused * Limits::LogLineCost);
  return true;
}

bool Intake::Charge(ConnectionId client, size_t cost) {
  Account* account = Find(client);
  if (!account) return false;
  account->SpentInFrame += cost;
  m_Spent += cost;
  if (!account->Left.Asking.Take(double(cost), engine::loop.Time.Real)) Dismiss(client, *account, "asks too much");
  return !account->IsDismissed;
}

bool Intake::ChargeRelay(ConnectionId client, size_t cost) {
  Account* account = Find(client);
  if (!account) return false;
  if (!account->Left.Relaying.Take(double(cost), engine::loop.Time.Real)) Dismiss(client, *account, "sends too much");
  return !account->IsDismissed;
}

bool Intake::ChargeNames(ConnectionId client, size_t cost) {
  auto& ofAddress = m_Naming.try_emplace(m_Network.AddressOf(client), Limits::Naming).first->second;
  return ofAddress.Take(double(cost), engine::loop.Time.Real);
}

void Intake::Dismiss(ConnectionId client, Account& account, const char* why) {
  NetworkLogger::LogWarning("[ServerManager] Client {} {} and is disconnected", client, why);
  account.IsDismissed = true;
  account.Waiting.clear();
  Keep(account);  // he may be back before this connection has ended
  m_Network.Disconnect(client);
}

// A new connection is no new allowance. Only a proxy's players have nothing to do with each other.
void Intake::Keep(const Account& account) {
  if (account.Address != engine::Seats::ProxyAddress) m_Kept.emplace(account.Address, account.Left);
}

}  // namespace Drav::Multiplayer::Server
