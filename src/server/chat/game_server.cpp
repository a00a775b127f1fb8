// What the chat tells the game server: which gangs there are, and whom a host removes from his room. Both begin inside
// a step, and go on outside of one.
#include "engine/core/log.h"
#include "engine/net/http_client.h"
#include "server/chat/chat_server.h"

namespace ChatHost {

engine::Task<void> ChatServer::TellOfGangs() {
  constexpr double bytesPerSecond = 1e6, pauseAfterFailure = 5;
  m_Gangs->HasNewsForGameServer = false;
  m_TellsOfGangs = true;
  engine::HttpRequest request{m_Options.GameServer + "/clanlist", "POST", m_Gangs->AllText()};
  if (!m_Options.Secret.empty()) request.Headers = {{"X-Chat-Secret", m_Options.Secret}};
  const double pause = double(request.Body.size()) / bytesPerSecond;
  engine::Task<engine::HttpAnswer> told = engine::Fetch(std::move(request));
  co_await engine::NextFrame();
  const engine::HttpAnswer answer = co_await told;
  const bool isTold = answer.Result == engine::HttpResult::Success;
  if (answer.Result == engine::HttpResult::ProtocolError)  // one that isn't there asks by itself when it starts
    engine::LogError("chat: the game server doesn't take the list of gangs: {}", answer.Error);
  co_await engine::Delay(isTold ? pause : pause + pauseAfterFailure, engine::Clock::Real);
  std::lock_guard lock(m_Mutex);
  m_TellsOfGangs = false;
  if (!isTold) m_Gangs->HasNewsForGameServer = true;
}

// Whether he may is the game server's to say. What comes of it is in its next news.
Reply ChatServer::Kick(User& user, const Message& request) {
  const Room* room = m_Rooms->Find(request.Content["roomId"].AsString());
  const User* kicked = m_People->FindByExtId(request.Content["kickUserExtId"].AsString());
  if (room && kicked && room->IsAdmin(user) && room->Plays(*kicked) && m_BeingKicked.insert(kicked->Kept.Id).second)
    PassOn({room->Id, user.Kept.Id, kicked->Kept.Id}).Detach();
  return {};
}

engine::Task<void> ChatServer::PassOn(Drav::KickRequest kick) {
  engine::HttpRequest request{m_Options.GameServer + "/roomkick", "POST", engine::Save(kick, engine::PlainFormat)};
  if (!m_Options.Secret.empty()) request.Headers = {{"X-Chat-Secret", m_Options.Secret}};
  engine::Task<engine::HttpAnswer> told = engine::Fetch(std::move(request));
  co_await engine::NextFrame();
  const engine::HttpAnswer answer = co_await told;
  if (answer.Result != engine::HttpResult::Success)
    engine::LogError("chat: the game server doesn't take a host's word: {}", answer.Error);
  std::lock_guard lock(m_Mutex);
  m_BeingKicked.erase(kick.Whom);
}

}  // namespace ChatHost
