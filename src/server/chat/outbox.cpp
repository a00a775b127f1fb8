#include "server/chat/outbox.h"

namespace ChatHost {

void Outbox::Close(Session& session, uint16_t code) {
  session.IsDismissed = true;
  m_Transport.Close(session.Id, code);
}

void Outbox::Send(const User& user, const engine::Packet& frame) {
  for (const Session* session : user.Sessions) Send(*session, frame);
}

void Outbox::MakeDue(const User& user, uint8_t lists) {
  for (Session* session : user.Sessions) MakeDue(*session, lists);
}

void Outbox::MakeDue(Session& session, uint8_t lists) {
  if (session.DueLists == 0) m_Due.push_back(session.Id);
  session.DueLists |= lists;
}

void Outbox::SendDueLists() {
  size_t sent = 0;
  for (size_t left = m_Due.size(); left > 0 && sent < Limits::ListsOfStep; --left, m_Due.pop_front()) {
    Session* session = Find(m_Due.front());
    if (!session) continue;
    uint8_t lists = session->DueLists;
    if (session->BeingToldOfPeople.Left(m_Time.Now) <= 0) lists &= uint8_t(~ListsOfPeople);
    if (session->BeingToldOfGangs.Left(m_Time.Now) <= 0) lists &= ListsOfPeople;
    session->DueLists ^= lists;
    if (session->DueLists) m_Due.push_back(session->Id);
    for (auto& [list, write] : m_Writers)
      if (lists & list) sent += SendList(*session, list);
  }
  for (; !m_Bystanders.empty() && m_TellingBystanders.Left(m_Time.Now) > 0; m_Bystanders.pop_front()) {
    Session* session = Find(m_Bystanders.front());
    if (session && session->Who && !(session->DueLists & GangList))
      m_TellingBystanders.Owe(double(SendList(*session, GangList)), m_Time.Now);
  }
}

bool Outbox::TellBystanders() {
  if (!m_Bystanders.empty()) return false;
  for (auto& [id, session] : Sessions) m_Bystanders.push_back(id);
  return true;
}

Session* Outbox::Find(engine::ConnectionId connection) {
  auto found = Sessions.find(connection);
  return found == Sessions.end() || found->second.IsDismissed ? nullptr : &found->second;
}

size_t Outbox::SendList(Session& session, List list) {
  size_t bytes = 0;
  for (const engine::Packet& frame : m_Writers.at(list)(*session.Who)) {
    Send(session, frame);
    bytes += frame.Encoded().size();
  }
  (list & ListsOfPeople ? session.BeingToldOfPeople : session.BeingToldOfGangs).Owe(double(bytes), m_Time.Now);
  return bytes;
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
