/*
 * Marks lists as due for a connection and sends them later, with a limit on the bytes of each
 * step. MakeDue sets bits in DueLists and queues the connection's id in m_Due. SendDueLists takes
 * the ids in turn, lets the provided writers make the frames and charges their size to a budget.
 * The Frame functions stamp a message with the time and turn it into a packet.
 */
#include "server/chat/outbox.h"

#include "server/chat/rooms.h"

namespace ChatHost {

void Outbox::Close(Session& session, uint16_t code) {
  if (!std::exchange(session.IsDismissed, true)) m_Transport.Close(session.Id, code);
}

void Outbox::Send(const User& user, const engine::Packet& frame) {
  for (const Session* session : user.Sessions) Send(*session, frame);
}

void Outbox::MakeDue(const User& user, uint8_t lists) {
  for (Session* session : user.Sessions) MakeDue(*session, lists);
}

void Outbox::MakeDue(Session& session, uint8_t lists) {
  // The id is queued with the first bit, so a second due list doesn't queue it twice.
  if (session.DueLists == 0) m_Due.push_back(session.Id);
  session.DueLists |= lists;
}

static bool PlaysWithOthers(const User& user) {
  return std::ranges::any_of(user.Rooms, [](const Room* room) { return room->Game.has_value(); });
}

void Outbox::SendDueLists() {
  size_t sent = 0;
  std::map<std::string_view, size_t> toAddress;  // one address gets half of a step, so that it delays nobody else
  // Counting from the size at the start gives a queued connection one turn at most in a step,
  // though it may go to the back again.
  for (size_t left = m_Due.size(); left > 0 && sent < Limits::MaxListsOfStep; --left, m_Due.pop_front()) {
    const auto found = Sessions.find(m_Due.front());
    if (found == Sessions.end() || found->second.IsDismissed) continue;
    Session& session = found->second;
    for (auto& [list, write] : m_Writers) {
      Allowance& budget = list == GangNews                         ? m_GangNews
                          : list == Friends                        ? session.FriendsBudget
                          : list & (FriendRequests | GangRequests) ? session.RequestsBudget
                                                                   : session.OwnBudget;
      // The size is known only after writing. So a budget with anything left lets a whole list
      // through, and the debt holds back later ones.
      if (!(session.DueLists & list) || budget.Left(m_Time.Now) <= 0) continue;
      if (list == GangNews && m_Time.Now < session.NextGangNews && PlaysWithOthers(*session.Who)) continue;
      size_t& sentThere = toAddress[session.Address];
      if (sentThere >= Limits::MaxListsOfStep / 2) continue;
      session.DueLists &= uint8_t(list == GangList ? ~(GangList | GangNews) : ~list);
      size_t bytes = 0;
      for (const engine::Packet& frame : write(*session.Who)) {
        Send(session, frame);
        bytes += frame.Encoded().size();
      }
      budget.Owe(double(bytes), m_Time.Now);
      // With a rate of 1000, a list of 3000 bytes puts the next gang news in a room off by 3
      // seconds.
      if (list & (GangList | GangNews)) session.NextGangNews = m_Time.Now + double(bytes) / Limits::GangNewsInRoom;
      sent += bytes;
      sentThere += bytes;
    }
    if (session.DueLists) m_Due.push_back(session.Id);
  }
}

static engine::Packet TextFrame(const std::string& text) {
  return {0, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}};
}

engine::Packet Frame(Message message) {
  message.SendTime = UnixMilliseconds();
  return TextFrame(engine::Save(message, TesselChat::WireFormat));
}

engine::Packet Frame(TypeMessage type, std::string_view content) {
  return TextFrame(
      fmt::format(R"({{"id":null,"from":"","to":"","content":{},"type":"{}","requestId":"","sendTime":{}}})", content,
                  engine::EnumText(type), UnixMilliseconds()));
}

}  // namespace ChatHost
