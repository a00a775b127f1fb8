// The part of Rooms that follows the game server: who plays in the game's rooms, who hosts them and who is barred.
#include <algorithm>

#include "server/chat/rooms.h"

namespace ChatHost {

using engine::JsonValue;
using TesselChat::Content;

// No answer yet: the game server hasn't said that he plays there.
Reply Rooms::AnswerKnock(User& user, const std::string& roomId) {
  Room* room = Find(roomId);
  if (!room || !room->Game) return {};
  if (auto barred = room->Game->Barred.find(user.Kept.Id); barred != room->Game->Barred.end()) {
    JsonValue refusal = Refusal("KICK");
    refusal.Set("time", int64_t(barred->second) * 1000);
    return refusal;
  }
  return room->Plays(user) ? Reply(Enter(user, *room)) : Reply();
}

// The player's game may be faster than the news that he plays there. So he waits for it at the door.
Reply Rooms::EnterGameRoom(User& user, const Message& request) {
  const std::string& id = request.Content["roomId"].AsString();
  if (Reply answer = AnswerKnock(user, id)) return answer;
  std::erase_if(m_Knocks, [&](const Knock& knock) { return knock.UserId == user.Kept.Id; });  // he plays in one only
  m_Knocks.push_back({user.Kept.Id, id, request.RequestId, m_Time.Now + Limits::KnockSeconds});
  return {};
}

void Rooms::AnswerKnocks() {
  std::erase_if(m_Knocks, [this](const Knock& knock) {
    User* user = m_People.Find(knock.UserId);
    if (!user) return true;
    Reply answer = AnswerKnock(*user, knock.RoomId);
    if (!answer && m_Time.Now < knock.Until) return false;
    m_Outbox.Send(*user, Frame({.Content = answer ? std::move(*answer) : Refusal("OTHER"),
                                .Type = TypeMessage::RESULT,
                                .RequestId = knock.RequestId}));
    return true;
  });
}

void Rooms::TakeNews(const std::vector<Drav::RoomNews>& news) {
  std::set<std::string_view> known;
  for (const Drav::RoomNews& room : news) {
    if (room.Id == GlobalRoomId) continue;
    known.insert(room.Id);
    Follow(room);
  }
  for (auto room = m_Rooms.begin(); room != m_Rooms.end();) {
    const auto next = std::next(room);
    if (room->second.Game && !known.contains(room->first)) {
      while (!room->second.Members.empty()) Leave(*room->second.Members.back(), room->first);
      m_Rooms.erase(room);
    }
    room = next;
  }
}

void Rooms::Follow(const Drav::RoomNews& news) {
  Room& room = m_Rooms[news.Id];
  room.Id = news.Id;
  const Drav::RoomNews before = std::exchange(room.Game, news).value_or(Drav::RoomNews());
  // The others read who was removed. His game has left the chat's room by now, so they are sent his name, too.
  for (auto& [id, seconds] : news.Barred) {
    const User* removed = m_People.Find(id);
    if (!removed || before.Barred.contains(id)) continue;
    const UserRecord& kept = removed->Kept;
    Send(room, {.To = room.Id,
                .Content = Content(
                    {{"result", true}, {"kickUserExtId", kept.ExtId}, {"roomId", room.Id}, {"name", kept.Name}}),
                .Type = TypeMessage::KICK_USER});
  }
  for (User* member : std::vector(room.Members))
    if (!room.Plays(*member)) Leave(*member, room.Id);
  for (const std::string& id : before.Players) {
    User* player = m_People.Find(id);
    if (!player || room.Plays(*player)) continue;
    std::vector<std::string>& left = player->LeftRooms;
    std::erase_if(left, [&](const std::string& earlier) { return earlier == room.Id || !Find(earlier); });
    left.push_back(room.Id);
    if (left.size() > Limits::MaxLeftRooms) left.erase(left.begin());
  }
  if (before.Players.size() != news.Players.size())  // the players' friends see how full the room is
    for (const std::string& id : news.Players)
      if (const User* player = m_People.Find(id)) m_People.TellFriends(*player);
  for (const User* member : room.Members) {
    if (room.IsAdmin(*member) != (before.Host == member->Kept.Id))
      Send(room, {.To = room.Id, .Content = MemberRecord(room, *member), .Type = TypeMessage::CONNECT_TO_ROOM});
  }
}

// In a room of the game, a changed game can pretend to be another player. So a report from there counts only for
// players who were in it.
bool Rooms::WasThere(const User& user, const std::string& roomId) {
  const Room* room = Find(roomId);
  return !room || !room->Game || room->Plays(user) || std::ranges::count(user.LeftRooms, roomId) > 0;
}

}  // namespace ChatHost
