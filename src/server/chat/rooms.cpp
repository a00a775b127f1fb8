/*
 * Runs the chat's rooms: who is in them, what is said there, and reports about players. A player's
 * Rooms and a room's Members mirror each other, and Enter and Leave change them together. TakeNews
 * makes the game's rooms follow the game server, while AnswerKnocks admits players whose request
 * came before that news. Write checks a line, keeps the last ones of each room and passes it on,
 * and Report quotes these kept lines in a file. Friends' lists also show where each friend is and
 * how full his room is.
 */
#include "server/chat/rooms.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/text/date.h"
#include "engine/text/unicode.h"
#include "net/service/word_filter.h"

namespace ChatHost {

using engine::JsonValue;
using TesselChat::Content;

Rooms::Rooms(Outbox& outbox, People& people, const StepTime& time, std::string folderOfReports)
    : m_Outbox(outbox), m_People(people), m_Time(time), m_Folder(std::move(folderOfReports)) {
  // The list is captured by value, as the loop variable is gone when the outbox calls the writer.
  for (List list : {Friends, Ignored})
    m_Outbox.Provide(list, [this, list](const User& user) { return PeopleList(user, list); });
}

Room* Rooms::Find(const std::string& id) {
  auto found = m_Rooms.find(id);
  return found == m_Rooms.end() ? nullptr : &found->second;
}

// ---- Where players are ----

std::vector<engine::Packet> Rooms::PeopleList(const User& of, List list) const {
  std::vector<TesselChat::User> people;
  for (const std::string& extId : list == Friends ? of.Kept.FriendIds : of.Kept.Ignored) {
    const User* user = m_People.FindByExtId(extId);
    // Ignored may hold ids of players who have been forgotten since.
    if (!user) continue;
    TesselChat::User& record =
        people.emplace_back(extId, user->Kept.Name, !user->Sessions.empty(), user->Location, user->Kept.Attributes);
    // The numbers come from the game server's news, not from the player. A place that is no room
    // of the game goes out without them.
    if (auto room = m_Rooms.find(user->Location.RoomId.value_or("")); room != m_Rooms.end() && room->second.Game) {
      record.UserLocation->PlayersCount = int(room->second.Game->Players.size());
      record.UserLocation->MaxPlayers = room->second.Game->Size;
    }
  }
  return {Frame(list == Friends ? TypeMessage::GET_FRIENDS : TypeMessage::GET_BLACK_LIST,
                engine::Save(people, TesselChat::WireFormat))};
}

Reply Rooms::ChangeLocation(User& user, const Message& request) {
  auto text = [&](const char* name, size_t most) {
    const std::string& given = request.Content[name].AsString();
    // Text that is too long or not plain becomes empty instead of failing the request, so the rest
    // of the place still counts.
    return Limits::IsPlain(given, most) ? given : "";
  };
  TesselChat::UserLocation place{text("locationId", Limits::LongestId), text("roomId", Limits::LongestId),
                                 text("name", Limits::LongestPlace)};
  const TesselChat::UserLocation& old = user.Location;
  // A game may report the same place again and again. Without this test, each report would make
  // the whole lists of all his friends due.
  if (place.LocationId == old.LocationId && place.RoomId == old.RoomId && place.Name == old.Name) return {};
  user.Location = std::move(place);
  m_People.TellFriends(user);
  return {};
}

// ---- Who comes and goes ----

static JsonValue MemberRecord(const Room& room, const User& user) {
  return Content(
      {{"extId", user.Kept.ExtId}, {"name", user.Kept.Name}, {"online", true}, {"admin", room.IsAdmin(user)}});
}

void Rooms::Send(const Room& room, const Message& message, const User* except) {
  // The frame is built once, so all members get the same send time.
  const engine::Packet frame = Frame(message);
  for (const User* member : room.Members)
    if (member != except) m_Outbox.Send(*member, frame);
}

void Rooms::Announce(const Room& room, const User& user, TypeMessage what) {
  // Enter calls this after adding the player and Leave before removing him, so both count him.
  // With a limit of 100, the 101st arrival isn't announced, nor is a departure from 101 members.
  if (room.Id != GlobalRoomId && room.Members.size() <= Limits::MaxNamedMembers)
    Send(room, {.To = room.Id, .Content = MemberRecord(room, user), .Type = what}, &user);
}

JsonValue Rooms::Enter(User& user, const std::string& id) {
  // This creates the room if there is none with that id.
  Room& room = m_Rooms[id];
  room.Id = id;
  // A player who is in the room already gets the member list again, but is neither added twice,
  // announced, nor charged.
  if (!std::ranges::count(user.Rooms, &room)) {
    if (room.Id != GlobalRoomId && !room.FromAddress.Take(user.Kept.Address, 1, m_Time.Now)) return Refusal("FLOOD");
    room.Members.push_back(&user);
    user.Rooms.push_back(&room);
    Announce(room, user, TypeMessage::CONNECT_TO_ROOM);
  }
  JsonValue answer = Success();
  JsonValue& members = answer.Set("roomUserList", JsonValue::List());
  // New members stand at the end, so a large room names its latest arrivals: with a limit of 100,
  // the last 100 of 250. The minimum keeps the span within a smaller room.
  for (const User* member : std::span(room.Members).last(std::min(room.Members.size(), Limits::MaxNamedMembers)))
    members.Add(MemberRecord(room, *member));
  return answer;
}

void Rooms::Leave(User& user, const std::string& roomId) {
  Room* room = Find(roomId);
  // Erasing from his own list tells at the same time whether he was there; if not, nothing is
  // announced.
  if (!room || std::erase(user.Rooms, room) == 0) return;
  Announce(*room, user, TypeMessage::DISCONNECT_FROM_ROOM);
  std::erase(room->Members, &user);
  // A room with a game stays even when it is empty. TakeNews and Follow still use the room while
  // they call this, and TakeNews erases it itself.
  if (room->Members.empty() && !room->Game) m_Rooms.erase(m_Rooms.find(roomId));
}

Reply Rooms::LeaveRoom(User& user, const Message& request) {
  Leave(user, request.Content["roomId"].AsString());
  return {};
}

// ---- The rooms of the game follow the game server ----

// Gives no answer until the game server has said that the player plays there, or that he is barred.
Reply Rooms::AnswerKnock(User& user, const std::string& roomId) {
  Room* room = Find(roomId);
  if (!room || !room->Game) return {};
  // The bar is looked at first, so a barred player is refused even if the news still lists him as
  // playing.
  if (auto barred = room->Game->Barred.find(user.Kept.Id); barred != room->Game->Barred.end()) {
    JsonValue refusal = Refusal("KICK");
    // Seconds become milliseconds, 90 turning into 90000. The conversion comes before the
    // multiplication, so that it is done in 64 bits.
    refusal.Set("time", int64_t(barred->second) * 1000);
    return refusal;
  }
  return room->Plays(user) ? Reply(Enter(user, roomId)) : Reply();
}

// The player's game may be faster than the news that he plays there. So he waits for it at the door.
Reply Rooms::EnterGameRoom(User& user, const Message& request) {
  const std::string& id = request.Content["roomId"].AsString();
  if (Reply answer = AnswerKnock(user, id)) return answer;
  std::erase_if(m_Knocks, [&](const Knock& knock) { return knock.UserId == user.Kept.Id; });  // he plays in one only
  // The knock holds the player's id instead of a pointer, as he may be forgotten while it waits.
  m_Knocks.push_back({user.Kept.Id, id, request.RequestId, m_Time.Now + Limits::KnockSeconds});
  return {};
}

void Rooms::AnswerKnocks() {
  std::erase_if(m_Knocks, [this](const Knock& knock) {
    User* user = m_People.Find(knock.UserId);
    // A player who has left the chat isn't let in, as nothing would take him out again.
    if (!user || user->Sessions.empty()) return true;
    Reply answer = AnswerKnock(*user, knock.RoomId);
    // Without news the knock stays. If it came at second 100 and KnockSeconds were 10, it would be
    // refused from second 110 on.
    if (!answer && m_Time.Now < knock.Until) return false;
    m_Outbox.Send(*user, ResultFrame(answer ? std::move(*answer) : Refusal("OTHER"), knock.RequestId));
    return true;
  });
}

void Rooms::TakeNews(const std::vector<Drav::RoomNews>& news) {
  // The views point into the news, which outlives this set.
  std::set<std::string_view> known;
  for (const Drav::RoomNews& room : news) {
    // The global room belongs to no game, and an entry with its id may not turn it into one.
    if (room.Id == GlobalRoomId) continue;
    known.insert(room.Id);
    Follow(room);
  }
  // The news has to name every running room, as a game's room that is absent from it counts as
  // ended. Rooms without a game are left alone. Emptying the room first takes it out of its
  // members' Rooms, which would otherwise point to an erased entry.
  std::erase_if(m_Rooms, [&](auto& entry) {
    auto& [id, room] = entry;
    if (!room.Game || known.contains(id)) return false;
    while (!room.Members.empty()) Leave(*room.Members.back(), id);
    return true;
  });
}

void Rooms::Follow(const Drav::RoomNews& news) {
  Room& room = m_Rooms[news.Id];
  room.Id = news.Id;
  // The new state is in place before anybody is told, and the old one remains for comparison. A
  // new room compares with an empty state, so all that it holds counts as new.
  const Drav::RoomNews before = std::exchange(room.Game, news).value_or(Drav::RoomNews());
  // The others read who was removed. His game has left the chat's room by now, so they are sent his name, too.
  for (auto& [id, seconds] : news.Barred) {
    const User* removed = m_People.Find(id);
    // The news repeats a bar for as long as it lasts, but the others are told once.
    if (!removed || before.Barred.contains(id)) continue;
    const UserRecord& kept = removed->Kept;
    Send(room, {.To = room.Id,
                .Content = Content(
                    {{"result", true}, {"kickUserExtId", kept.ExtId}, {"roomId", room.Id}, {"name", kept.Name}}),
                .Type = TypeMessage::KICK_USER});
  }
  // The loop runs over a copy, as Leave removes from Members.
  for (User* member : std::vector(room.Members))
    if (!room.Plays(*member)) Leave(*member, room.Id);
  // Those who have just stopped playing are remembered, so that WasThere still accepts a report
  // about them.
  for (const std::string& id : before.Players)
    if (User* player = m_People.Find(id); player && !room.Plays(*player)) NoteLeft(*player, room.Id);
  if (before.Players.size() != news.Players.size())  // the players' friends see how full the room is
    for (const std::string& id : news.Players)
      if (const User* player = m_People.Find(id)) m_People.TellFriends(*player);
  for (const User* member : room.Members)  // a new host, and the one before him
    if (room.IsAdmin(*member) != (before.Host == member->Kept.Id))
      Send(room, {.To = room.Id, .Content = MemberRecord(room, *member), .Type = TypeMessage::CONNECT_TO_ROOM});
}

// ---- Lines ----

// Tells games of earlier versions what became of a request. Later ones read the answer to it instead.
void Rooms::Notice(const User& user, const std::string& roomId, const char* what, const std::string& about) {
  // The room's id comes from the request and is sent back, so an odd or overlong one gets no
  // notice.
  if (!Limits::IsPlain(roomId, Limits::LongestId)) return;
  Message notice{.From = "SYSTEM",
                 .To = roomId,
                 .Content = Content({{"status", "SUCCESS"}, {"desc", what}}),
                 .Type = TypeMessage::MSG};
  if (!about.empty()) notice.Content.Set("userName", about);
  m_Outbox.Send(user, Frame(std::move(notice)));
}

Reply Rooms::Write(User& user, const Message& message) {
  std::string text = message.Content["text"].AsString();
  // Line breaks and tabs become blanks, which also makes a text of nothing else fail the next
  // test. Where char is signed, the bytes of UTF-8 letters beyond ASCII are negative, and c >= 0
  // spares them.
  std::ranges::replace_if(text, [](char c) { return c >= 0 && c < ' '; }, ' ');
  if (engine::IsBlank(text)) return Refusal("TOO_SHORT");
  if (engine::UnitCount(text) > Limits::LongestMessage) return Refusal("TOO_LONG");
  const bool isPrivate = message.Type == TypeMessage::MSG_PRIVATE;
  // From here on, either the receiver or the room can be set, depending on the type. The checks
  // below make sure that the right one is.
  User* receiver = isPrivate ? m_People.FindByExtId(message.To) : nullptr;
  Room* room = isPrivate ? nullptr : Find(message.To);
  // The game shows conversations with friends only. Private lines of others would fill the device without being seen.
  if (isPrivate && !(receiver && std::ranges::count(user.Kept.FriendIds, message.To))) return Refusal("NOT_A_FRIEND");
  if (isPrivate && receiver->Sessions.empty()) return Refusal("USER_AWAY");
  if (!isPrivate && !(room && std::ranges::count(user.Rooms, room))) return Refusal("OTHER");

  auto refuse = [&](const char* why) {
    Notice(user, message.To, why);
    return Refusal(why);
  };
  // The order decides what a refused line costs. An obscene one uses up the writer's own
  // allowance, but not the one that the players of his address share in the room.
  if (!user.Writing.Take(1, m_Time.Now)) return refuse("FLOOD");
  if (CleanSpeak::CleanSpeakFilter::HidesBadWord(text)) return refuse("OBSCENT");
  if (room && !room->FromAddress.Take(user.Kept.Address, 1, m_Time.Now)) return refuse("FLOOD");

  // The same id goes out with the line and into LastLines, so a later report can point to it.
  const Message sent{
      .ID = std::to_string(++m_LastMessage),
      .From = user.Kept.ExtId,
      .To = message.To,
      .Content = Content(
          {{"name", user.Kept.Name}, {"text", text}, {"reference", ""}, {"attributes", ToJson(user.Kept.Attributes)}}),
      .Type = message.Type};
  // Private lines aren't kept, so no report can quote them.
  if (receiver) {
    m_Outbox.Send(*receiver, Frame(sent));
    return Success();
  }
  room->LastLines.push_back({*sent.ID, user.Kept.ExtId, text, UnixMilliseconds()});
  if (room->LastLines.size() > Limits::MaxKeptLines) room->LastLines.pop_front();
  // The writer is left out, as he learns of his success from the answer.
  Send(*room, sent, &user);
  return Success();
}

// ---- Reports ----

void Rooms::NoteLeft(User& user, const std::string& roomId) {
  std::vector<std::string>& left = user.LeftRooms;
  // The room moves to the end if he was there before, and rooms that are gone make way, so the
  // limit below drops the one he left longest ago.
  std::erase_if(left, [&](const std::string& earlier) { return earlier == roomId || !Find(earlier); });
  left.push_back(roomId);
  if (left.size() > Limits::MaxLeftRooms) left.erase(left.begin());
}

// In a room of the game, a player with a changed game can pretend to be another one. So a report from there counts only
// if the reported player was in it.
bool Rooms::WasThere(const User& user, const std::string& roomId) {
  const Room* room = Find(roomId);
  // Without a game there is no list of players to check against, so such a report counts.
  return !room || !room->Game || room->Plays(user) || std::ranges::count(user.LeftRooms, roomId) > 0;
}

// The operator reads in it who said what, and what to write into banned.txt.
std::string Rooms::ReportText(const User& user, const User& reported, const Message& request) {
  constexpr ptrdiff_t around = 10;
  auto who = [](const User& whom) { return fmt::format("{} ({})", whom.Kept.Name, whom.Kept.ExtId); };
  // JSON escapes line breaks, so a player's text stays on one line and can't pass for another
  // entry of the report.
  auto quoted = [](std::string_view text, size_t most) { return engine::WriteJson(engine::FirstUnits(text, most)); };
  auto date = [](int64_t milliseconds) {
    return engine::FormatDate(engine::DateTime::FromUnix(milliseconds / 1000), "yyyy-MM-dd HH:mm:ss");
  };
  const std::string& roomId = request.Content["roomId"].AsString();
  std::string text = fmt::format("\n{} UTC, room {}: {} reports {}: {}\n  to ban him: {} {}\n",
                                 date(UnixMilliseconds()), quoted(roomId, Limits::LongestId), who(user), who(reported),
                                 quoted(request.Content["desc"].AsString(), Limits::LongestDescription),
                                 reported.Kept.Id, reported.Kept.Address.empty() ? "" : "or " + reported.Kept.Address);
  if (reported.InGang)
    text += fmt::format("  his gang: {}, {}\n", quoted(reported.InGang->Names()[1], Limits::LongestDescription),
                        quoted(reported.InGang->Clan.Description, Limits::LongestDescription));
  const Room* room = Find(roomId);
  // Lines are quoted only from a room in which the reporting player is himself.
  if (!room || !std::ranges::count(user.Rooms, room)) return text;
  const std::deque<Line>& lines = room->LastLines;
  auto said = std::ranges::find(lines, request.Content["msgId"].AsString(), &Line::Id);  // the end if he names none
  const ptrdiff_t at = said - lines.begin(), end = std::min(at + around + 1, std::ssize(lines));
  for (ptrdiff_t i = std::max<ptrdiff_t>(at - around, 0); i < end; ++i) {
    const Line& line = lines[size_t(i)];
    // The writer may have been forgotten by now; then his external id has to do.
    const User* writer = m_People.FindByExtId(line.From);
    text += fmt::format("{} {} {}: {}\n", i == at ? ">" : " ", date(line.Time), writer ? who(*writer) : line.From,
                        quoted(line.Text, Limits::LongestMessage));
  }
  return text;
}

bool Rooms::KeepReport(const std::string& text) {
  // Without a folder, reports aren't kept in a file, and that isn't a failure.
  if (m_Folder.empty()) return true;
  const std::string file = m_Folder + "/reports.txt";
  std::error_code missing;
  // For a file that doesn't exist, file_size gives the largest possible number, so the size counts
  // only without an error.
  if (std::filesystem::file_size(file, missing) > Limits::MaxReports && !missing) engine::SetFileAside(file, "full");
  // The flush brings a full disk to light before the stream is asked whether all went well.
  return bool(std::ofstream(file, std::ios::app) << text << std::flush);
}

Reply Rooms::Report(User& user, const Message& request) {
  const User* reported = m_People.FindByExtId(request.Content["userExtId"].AsString());
  const std::string& roomId = request.Content["roomId"].AsString();
  if (!reported || !WasThere(*reported, roomId)) return Refusal("USER_NOT_FOUND");
  const std::string text = ReportText(user, *reported, request);
  // The report's length is its price, so the text has to be made before the budget is asked.
  if (!m_People.TakeDisk(user, text.size())) {
    Notice(user, roomId, "REPORT_LIMIT", reported->Kept.Name);
    return Refusal("REPORT_LIMIT");
  }
  if (!KeepReport(text)) {
    engine::LogError("chat: a player's report can't be written into {}/reports.txt", m_Folder);
    return Refusal("OTHER");
  }
  engine::LogInfo("chat: a report from a player about another: {} on {}; what was said stands in reports.txt",
                  user.Kept.ExtId, reported->Kept.ExtId);
  Notice(user, roomId, "REPORT");
  return Success();
}

}  // namespace ChatHost
