#pragma once
// The players' connections, and what they are sent. A list, such as that of a player's friends, is always sent whole.
// If it changes several times before that, the player gets only the last state.
#include <deque>
#include <functional>
#include <map>
#include <unordered_map>

#include "server/chat/chat_state.h"

namespace ChatHost {

struct Session {  // one connection
  engine::ConnectionId Id = 0;
  std::string Address;
  User* Who = nullptr;       // none before the login
  size_t WaitingBytes = 0;   // of its frames that wait for their turn
  bool IsDismissed = false;  // the chat is closing it, and does nothing more for it
  uint8_t DueLists = 0;
  double NextGangNews = 0;  // while he plays with others, he gets none before
  Allowance FriendsBudget = Limits::PeopleBudget, RequestsBudget = Limits::PeopleBudget, OwnBudget = Limits::OwnBudget;
};

class Outbox {
 public:
  using Writer = std::function<std::vector<engine::Packet>(const User& user)>;

  Outbox(engine::ServerTransport& transport, const StepTime& time) : m_Transport(transport), m_Time(time) {}
  void Provide(List list, Writer write) { m_Writers[list] = std::move(write); }  // each list needs one

  std::unordered_map<engine::ConnectionId, Session> Sessions;
  void Close(Session& session, uint16_t code);  // it stays in Sessions until the transport says that it has ended

  void Send(const Session& session, const engine::Packet& frame) { m_Transport.Send(session.Id, frame); }
  void Send(const User& user, const engine::Packet& frame);  // to all his devices

  void MakeDue(const User& user, uint8_t lists);
  void MakeDue(Session& session, uint8_t lists);
  void SendDueLists();  // in each step

 private:
  engine::ServerTransport& m_Transport;
  const StepTime& m_Time;
  std::map<List, Writer> m_Writers;
  std::deque<engine::ConnectionId> m_Due;  // connections with due lists take turns
  Allowance m_GangNews = Limits::GangNews;
};

engine::Packet Frame(Message message);
engine::Packet Frame(TypeMessage type, std::string_view content);  // that is JSON already
inline engine::Packet ResultFrame(engine::JsonValue answer, const std::string& requestId) {
  return Frame({.Content = std::move(answer), .Type = TypeMessage::RESULT, .RequestId = requestId});
}

}  // namespace ChatHost
