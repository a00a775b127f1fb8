#pragma once
// The rooms in which players write, and where each player is. There is one room for everybody, one for each gang under
// the gang's id, and one for each room of the game under that room's id. The game server says who plays in the latter,
// who hosts it and who is barred; the chat follows.
#include "server/chat/people.h"

namespace ChatHost {

struct Line {  // of a player, in a room
  std::string Id, From, Text;
  int64_t Time = 0;  // Unix milliseconds
};

struct Room {
  std::string Id;
  std::deque<Line> LastLines;  // the newest last
  std::vector<User*> Members;
  std::optional<Drav::RoomNews> Game;  // what the game server says of it; none: it is no room of the game
  Drav::AddressBudget FromAddress{Limits::IntoRoom};
  bool Plays(const User& user) const { return Game && std::ranges::count(Game->Players, user.Kept.Id) > 0; }
  bool IsAdmin(const User& user) const { return Game && Game->Host == user.Kept.Id; }
};

class Rooms {
 public:
  Rooms(Outbox& outbox, People& people, const StepTime& time, std::string folderOfReports);

  Room* Find(const std::string& id);                           // none when it is empty, unless it is a room of the game
  engine::JsonValue Enter(User& user, const std::string& id);  // the answer
  Reply EnterGameRoom(User& user, const Message& request);
  void Leave(User& user, const std::string& id);

  void TakeNews(const std::vector<Drav::RoomNews>& news);  // all rooms that the game has now
  void AnswerKnocks();                                     // in each step

  Reply ChangeLocation(User& user, const Message& request);
  Reply LeaveRoom(User& user, const Message& request);
  Reply Write(User& user, const Message& request);
  Reply Report(User& user, const Message& request);

 private:
  struct Knock {  // a player waits to enter a room of the game until the game server says that he plays there
    std::string UserId, RoomId, RequestId;
    double Until;
  };

  void Send(const Room& room, const Message& message, const User* except = nullptr);
  void Announce(const Room& room, const User& user, TypeMessage what);
  void Notice(const User& user, const std::string& roomId, const char* what, const std::string& about = "");
  std::vector<engine::Packet> PeopleList(const User& of, List list) const;  // his friends, or the ignored

  bool KeepReport(const std::string& text);
  std::string ReportText(const User& user, const User& reported, const Message& request);

  Reply AnswerKnock(User& user, const std::string& roomId);
  void Follow(const Drav::RoomNews& news);
  void NoteLeft(User& user, const std::string& roomId);
  bool WasThere(const User& user, const std::string& roomId);

  Outbox& m_Outbox;
  People& m_People;
  const StepTime& m_Time;
  const std::string m_Folder;
  std::map<std::string, Room> m_Rooms;
  std::vector<Knock> m_Knocks;
  uint64_t m_LastMessage = 0;
};

}  // namespace ChatHost
