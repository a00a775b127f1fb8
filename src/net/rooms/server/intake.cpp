/*
 * Queues what clients send and runs it in turns, with a limited time for each frame. The
 * constructor ties the network's events to the queue: Add counts a call and stores it, and Run
 * later passes it to Handle, which looks up the handler registered with Serve. A disconnection is
 * queued too, as an entry without an id, so a client's record in m_Clients outlives his connection
 * until that entry runs. Dismissed clients also keep their record until then, but their calls are
 * dropped.
 */
#include "net/rooms/server/intake.h"

#include "engine/loop/task.h"

namespace Drav::Multiplayer::Server {

Intake::Intake(engine::NetworkServer& network) : m_Network(network) {
  network.OnConnected.Add([this](ConnectionId client) { m_Clients[client].Address = m_Network.AddressOf(client); });
  network.OnDisconnected.Add(
      [this](ConnectionId client, const std::string&) { m_Queue.End(AddressOf(client), client, {}); });
  // Unknown calls wait in the same queue, because each of them writes a line in the log.
  for (int call = 0; call <= UINT8_MAX; ++call)
    network.On(engine::CallId(call), [this, call](ConnectionId client, engine::Bytes content) {
      Add(client, engine::CallId(call), std::move(content));
    });
}

void Intake::Serve(RoomCall call, Handler handler) { m_Handlers[engine::CallId(call)] = std::move(handler); }

void Intake::Receive(const std::function<bool()>& hasToStop) {
  m_Network.Receive();
  m_Queue.Run(Limits::SecondsOfFrame, [this](auto& turn) { Run(turn.Connection, turn.What); }, hasToStop);
}

std::string Intake::AddressOf(ConnectionId client) const {
  auto found = m_Clients.find(client);
  return found == m_Clients.end() ? "" : found->second.Address;
}

void Intake::Add(ConnectionId client, engine::CallId call, engine::Bytes content) {
  Client& sender = m_Clients.at(client);
  if (sender.IsDismissed) return;
  // The size of Call counts too, so that even calls without content use up the limit.
  sender.WaitingBytes += sizeof(Call) + content.size();
  if (sender.WaitingBytes > Limits::MaxWaiting) return Dismiss(client, "has too many calls waiting");
  m_Queue.Add(sender.Address, client, {call, std::move(content)});
}

void Intake::Run(ConnectionId client, const Call& call) {
  try {
    // This tests whether an id is present, not its value, so call 0 is still handled as a call.
    if (call.Id)
      Handle(client, call);
    else
      OnGone(client);
  } catch (const std::exception& error) {  // only this sender loses his call
    NetworkLogger::LogError("[ServerManager] A call of client {} failed: {}", client, error.what());
  }
  // Placed after the catch, so that the record goes even if a listener of OnGone throws. Until
  // here AddressOf still finds the client.
  if (!call.Id) m_Clients.erase(client);
}

void Intake::Handle(ConnectionId client, const Call& call) {
  Client& sender = m_Clients.at(client);
  // Takes back exactly what Add counted, and does so before the check below.
  sender.WaitingBytes -= sizeof(Call) + call.Content.size();
  if (sender.IsDismissed) return;
  auto handler = m_Handlers.find(*call.Id);
  if (handler == m_Handlers.end()) throw std::runtime_error(fmt::format("nobody takes call {}", *call.Id));
  Nox::Serialization::ReadBudget budget{.Memory = Limits::MaxUnpacked};
  TransferReader transfer(call.Content, budget);
  handler->second(client, transfer);
}

bool Intake::Charge(ConnectionId client, size_t cost) {
  auto sender = m_Clients.find(client);
  if (sender == m_Clients.end() || sender->second.IsDismissed) return false;
  const bool isAllowed = sender->second.Sending.Take(double(cost), engine::loop.Time.Real);
  if (!isAllowed) Dismiss(client, "makes the server send too much");
  return isAllowed;
}

// Throws for a client without a record, where Charge returns false.
double Intake::ShareLeft(ConnectionId client) {
  Common::Allowance& sending = m_Clients.at(client).Sending;
  return sending.Left(engine::loop.Time.Real) / sending.Most();
}

void Intake::Dismiss(ConnectionId client, const char* why) {
  NetworkLogger::LogWarning("[ServerManager] Client {} {} and is disconnected", client, why);
  m_Clients.at(client).IsDismissed = true;
  m_Network.Disconnect(client);
}

}  // namespace Drav::Multiplayer::Server
