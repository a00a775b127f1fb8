/*
 * Runs the chat one step at a time: each step takes the events of the transport, queues them by
 * address and connection, and handles as many as its time allows. A connection gets a session when
 * it opens, a user when it logs in, and from then on its requests go through a table of handlers
 * to the parts for people, gangs and rooms. Replies to requests that promise to store something
 * are held until the archive has written the change. Lists and news go out after the requests, so
 * that they show what the step has changed.
 */
#include "server/chat/chat_server.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/text/unicode.h"
#include "net/service/read_json.h"
#include "net/service/word_filter.h"

namespace ChatHost {

using TesselChat::Content;

static Reply TellDate(ChatServer&, User&, const Message&) {
  return Content({{"status", "SUCCESS"}, {"desc", ""}, {"date", UnixMilliseconds()}});
}
static Reply TakeAnalytics(ChatServer& chat, User&, const Message& report) {
  chat.OnAnalytics(report);
  return Success();
}
// True means that the text is refused. A text of 501 units is refused for its length, without a
// look at its words.
static Reply CheckText(ChatServer&, User&, const Message& request) {
  const std::string& text = request.Content.AsString();
  return Content({{"result", engine::UnitCount(text) > Limits::LongestMessage ||
                                 CleanSpeak::CleanSpeakFilter::HidesBadWord(text)}});
}

// The flag stores marks requests whose success is reported only when it is on disk; Answer refuses
// them while the archive fails. A type that isn't in the table gets no answer.
const std::map<TypeMessage, ChatServer::Handler>& ChatServer::Handlers() {
  constexpr bool stores = true;
  // Binds a part of the server and one of its methods. The part is looked up at each call and not
  // when the table is built, so one static table serves any ChatServer.
  auto to = [](auto part, auto handle) {
    return [=](ChatServer& chat, User& user, const Message& request) { return (*(chat.*part).*handle)(user, request); };
  };
  auto people = [&](auto handle) { return to(&ChatServer::m_People, handle); };
  auto gangs = [&](auto handle) { return to(&ChatServer::m_Gangs, handle); };
  auto rooms = [&](auto handle) { return to(&ChatServer::m_Rooms, handle); };
  static const std::map<TypeMessage, Handler> handlers{
      {TypeMessage::PING_PONG, {TellDate}},
      {TypeMessage::DATE_TIME, {TellDate}},
      {TypeMessage::CHECK_NICKNAME, {people(&People::CheckName)}},
      {TypeMessage::UPDATE_USER_INFO, {people(&People::CheckName), stores}},
      {TypeMessage::MSG, {rooms(&Rooms::Write)}},
      {TypeMessage::MSG_PRIVATE, {rooms(&Rooms::Write)}},
      {TypeMessage::CONNECT_TO_ROOM, {&ChatServer::EnterRoom}},
      {TypeMessage::DISCONNECT_FROM_ROOM, {rooms(&Rooms::LeaveRoom)}},
      {TypeMessage::KICK_USER, {&ChatServer::Kick}},
      {TypeMessage::REPORT_USER, {rooms(&Rooms::Report)}},
      {TypeMessage::CHANGE_LOCATION, {rooms(&Rooms::ChangeLocation)}},
      {TypeMessage::CHECK_OBSCENT, {CheckText}},
      {TypeMessage::EVENT, {TakeAnalytics}},
      {TypeMessage::USER_PROFILE, {TakeAnalytics}},
      {TypeMessage::SEND_FRIENDS_REQUEST, {people(&People::AskFriend), stores}},
      {TypeMessage::ACCEPT_FRIENDS_REQUEST, {people(&People::AcceptFriend), stores}},
      {TypeMessage::DECLINE_FRIENDS_REQUEST, {people(&People::EndFriendRequest)}},
      {TypeMessage::REMOVE_SEND_FRIENDS_REQUEST, {people(&People::EndFriendRequest)}},
      {TypeMessage::REMOVE_FRIEND, {people(&People::RemoveFriend)}},
      {TypeMessage::ADD_BLACK_LIST, {people(&People::Ignore), stores}},
      {TypeMessage::REMOVE_BLACK_LIST, {people(&People::StopIgnoring)}},
      {TypeMessage::CLAN_CREATE, {gangs(&Gangs::Create), stores}},
      {TypeMessage::CLAN_JOIN_REQUEST, {gangs(&Gangs::Ask), stores}},
      {TypeMessage::CLAN_REMOVE_JOIN_REQUEST, {gangs(&Gangs::Withdraw)}},
      {TypeMessage::CLAN_LEAVE, {gangs(&Gangs::Leave)}},
      {TypeMessage::CLAN_ADD_XP, {gangs(&Gangs::AddExperience), stores}},
      {TypeMessage::CLAN_ADMIN_REQUEST_ACCEPT, {gangs(&Gangs::AnswerRequest)}},
      {TypeMessage::CLAN_ADMIN_REQUEST_DECLINE, {gangs(&Gangs::AnswerRequest)}},
      {TypeMessage::CLAN_ADMIN_KICK, {gangs(&Gangs::RemoveMember)}},
      {TypeMessage::CLAN_ADMIN_UPDATE_DESCRIPTION, {gangs(&Gangs::SetDescription), stores}},
      {TypeMessage::CLAN_ADMIN_TRANSFER_OWNERSHIP, {gangs(&Gangs::HandOver), stores}},
  };
  return handlers;
}

ChatServer::~ChatServer() {
  EndLife();
  m_Service.reset();
}

void ChatServer::Step() {
  std::lock_guard lock(m_Mutex);
  // Comes first, as the rest of the step uses this time.
  ReadTime();
  if (m_People->RefreshBans()) ApplyBans();
  std::vector<engine::TransportEvent> events;
  m_Transport->Take(events);
  for (engine::TransportEvent& event : events) Queue(std::move(event));
  // What doesn't fit into the time of the step waits in the queue. WaitingBytes goes on counting
  // it.
  m_Queue.Run(m_Options.SecondsOfStep, [this](const auto& turn) { Handle(turn.What); });
  if (m_News) m_Rooms->TakeNews(*std::exchange(m_News, {}));
  m_Rooms->AnswerKnocks();
  m_Gangs->SendNews();
  m_Outbox->SendDueLists();
  SendStoredReplies();
  // Stays behind everything above that sends, so that it goes out in this step.
  m_Transport->Flush();
  LogHowManyPlay();
  m_People->ForgetPassersBy();
  // m_TellsOfGangs keeps a second report from starting while one is under way.
  if (m_Gangs->HasNewsForGameServer && !m_TellsOfGangs && !m_Options.GameServer.empty()) TellOfGangs().Detach();
}

void ChatServer::ReadTime() {
  m_Time.Now = engine::loop.Time.Real;
  // Days since 1970: 1,700,000,000 seconds fall on day 19675.
  m_Time.Today = m_Date.Now(UnixMilliseconds() / 1000, m_Time.Now) / 86400;
}

// ---- Connections ----

static size_t SizeInMemory(const engine::TransportEvent& event) { return event.Content.size() + Limits::FrameInMemory; }

void ChatServer::Queue(engine::TransportEvent event) {
  // The session must exist before the search below, or the opening event itself would be dropped.
  if (event.What == engine::TransportEvent::Kind::Opened)
    m_Outbox->Sessions[event.Connection] = {.Id = event.Connection, .Address = event.Address};
  const auto found = m_Outbox->Sessions.find(event.Connection);
  if (found == m_Outbox->Sessions.end()) return;  // the connection has ended already
  Session& session = found->second;
  session.WaitingBytes += SizeInMemory(event);
  // Only calls are limited, so that a Closed event gets through and the session is cleaned up. A
  // request of 1000 bytes counts as 1256, so 104 of them may wait, and the 105th closes the
  // connection.
  if (event.What == engine::TransportEvent::Kind::Call && session.WaitingBytes > Limits::MaxWaiting) {
    // This event never reaches Handle, which would otherwise subtract its size.
    session.WaitingBytes -= SizeInMemory(event);
    if (!session.IsDismissed) engine::LogWarning("chat: too much waits from {}, who is disconnected", session.Address);
    return m_Outbox->Close(session, TryAgainLater);
  }
  if (event.What == engine::TransportEvent::Kind::Closed)
    m_Queue.End(session.Address, session.Id, std::move(event));
  else
    m_Queue.Add(session.Address, session.Id, std::move(event));
}

void ChatServer::Handle(const engine::TransportEvent& event) {
  // Throws if the session is gone, so Closed has to be the last event of its connection.
  Session& session = m_Outbox->Sessions.at(event.Connection);
  session.WaitingBytes -= SizeInMemory(event);
  if (event.What == engine::TransportEvent::Kind::Closed) {
    Leave(session);
    m_Outbox->Sessions.erase(event.Connection);
    return;
  }
  // Checked after Closed, because a dismissed session must still be removed. Its waiting requests
  // are dropped.
  if (session.IsDismissed) return;
  const std::string text(event.Content.begin(), event.Content.end());
  if (event.What == engine::TransportEvent::Kind::Opened) return Greet(session, text);
  Message request;
  // The values are counted first, so a request with too many of them is never turned into a
  // Message. ReadJson returns an empty text on success.
  const bool isRead = Drav::HasAtMostValues(text, Limits::MaxValues) && Drav::ReadJson(request, text).empty();
  // Who is logged in may send something unreadable, and it is ignored. Before the login, anything
  // but a readable LOGIN closes the connection.
  if (isRead && session.Who)
    Answer(session, request);
  else if (isRead && request.Type == TypeMessage::LOGIN)
    Login(session, request.Content["userId"].AsString());
  else if (!session.Who)
    m_Outbox->Close(session, PolicyViolation);
}

void ChatServer::Greet(Session& session, const std::string& target) {
  const std::string question = engine::QueryValue(target, "question");
  if (question.empty())
    GreetPlainly(session, engine::QueryValue(target, "userId"));
  else
    GreetWithProof(session, question, engine::QueryValue(target, "known"));
}

// The chat answers the game's question, which proves which chat it is, and says whether it knows the player. Then the
// game logs him in.
void ChatServer::GreetWithProof(Session& session, const std::string& question, const std::string& knownId) {
  // Null for an unknown player, and then the answer carries an empty ExtId. Nobody is logged in by
  // this.
  const User* known = m_People->Find(knownId);
  const TesselChat::ChatIdentity identity{m_Identity->Answer(question), known ? known->Kept.ExtId : "", true};
  m_Outbox->Send(session, Frame(TypeMessage::WHO_IS_THERE, engine::Save(identity, TesselChat::WireFormat)));
}

// A game of an earlier version sends the player's login in the address. If the chat doesn't know this login, it closes
// the connection, and the game connects again to get a new login.
void ChatServer::GreetPlainly(Session& session, std::string login) {
  // An empty login passes, and Login makes a new visitor for it.
  if (!login.empty() && !m_People->FindByLogin(login)) return m_Outbox->Close(session, PolicyViolation);
  Login(session, std::move(login));
}

void ChatServer::Login(Session& session, std::string login) {
  User* user = m_People->FindByLogin(login);
  // Asked even when user is null, so that a ban on the address also stops new visitors.
  if (m_People->IsBanned(user, session.Address)) return m_Outbox->Close(session, Banned);
  if (!user) {
    // An unknown login is replaced and never adopted. The game learns the new one from
    // model.UserId below.
    login = engine::AccountKey::Generate().Id();  // nobody can guess it
    user = &m_People->AddVisitor(login);
  }
  // Only for the first connection; a second one mustn't move a player who is already somewhere.
  if (user->Sessions.empty()) user->Location = {"$GARAGE$", ""};  // a game begins there, and doesn't say so
  m_People->NoteVisit(*user, session.Address);
  session.Who = user;
  // Session and user point to each other from here on, and Leave undoes both.
  user->Sessions.push_back(&session);
  TesselChat::UserModel model;
  model.UserId = login;
  model.UserName = user->Kept.Name;
  model.ExtId = user->Kept.ExtId;
  model.IgnoreList = user->Kept.Ignored;
  model.Friends = user->Kept.FriendIds;
  model.GlobalRoomId = GlobalRoomId;
  m_Outbox->Send(session, Frame(TypeMessage::LOGIN_SUCCESS, engine::Save(model, TesselChat::WireFormat)));
  // Only marks the lists. They are sent by SendDueLists, after LOGIN_SUCCESS and within the
  // budgets.
  m_Outbox->MakeDue(session, AllLists);
  m_People->TellFriends(*user);
}

void ChatServer::Leave(Session& session) {
  if (!session.Who) return;
  // Clears Who at once, so a second call for the same session does nothing.
  User& user = *std::exchange(session.Who, nullptr);
  std::erase(user.Sessions, &session);
  // The player stays online as long as another of his connections is open.
  if (!user.Sessions.empty()) return;
  // The loop below ends only if Rooms::Leave takes the room out of user.Rooms.
  user.Location = TesselChat::UserLocation::Offline();
  while (!user.Rooms.empty()) m_Rooms->Leave(user, user.Rooms.back()->Id);
  m_People->TellFriends(user);
  // Must stay last, as the user may not be touched after he is forgotten.
  if (user.IsVisitor) m_People->Forget(user);
}

// Nothing of a banned player is deleted, as the operator may take the ban back.
void ChatServer::ApplyBans() {
  // Close mustn't erase the session while this loop walks the map. That happens later, in Handle,
  // when the Closed event comes.
  for (auto& [id, session] : m_Outbox->Sessions)
    if (session.Who && m_People->IsBanned(session.Who, session.Address)) m_Outbox->Close(session, Banned);
  // True keeps a score in the ranking. Scores of players who aren't found stay as well.
  m_Leaderboards->Rank([this](const std::string& userId) {
    const User* user = m_People->Find(userId);
    return !user || !m_People->IsHidden(*user);
  });
  m_Gangs->ListChanged();
}

void ChatServer::LogHowManyPlay() {
  // Once an hour. If the first step is at second 50, the next count is due at 3650, and that one
  // is logged.
  if (m_Time.Now < m_NextCount) return;
  const auto players = std::ranges::count_if(m_Outbox->Sessions, [](auto& entry) { return entry.second.Who; });
  if (m_NextCount > 0) engine::LogInfo("chat: {} play now", players);  // not when the chat has just started
  m_NextCount = m_Time.Now + 3600;
}

// ---- Requests ----

void ChatServer::Answer(Session& session, const Message& request) {
  // An unknown type is dropped silently, and a repeated request is dealt with by AnswerAgain.
  // Neither reaches a handler.
  const auto found = Handlers().find(request.Type);
  if (found == Handlers().end() || AnswerAgain(session, request)) return;
  const Handler& handler = found->second;
  User& user = *session.Who;
  // Entering a room doesn't store the player: games also do it just to see whether this region's chat answers.
  const bool isKept = request.Type == TypeMessage::CONNECT_TO_ROOM || m_People->Keep(user);
  const bool willStore = handler.PromisesToStore && isKept && !m_Archive->IsFailing();
  // If storing can't be promised, the handler isn't run at all, so nothing changes in memory that
  // the player is told has failed.
  Reply content = handler.PromisesToStore && !willStore ? Refusal("OTHER") : handler.Run(*this, user, request);
  // A handler that returns nothing gets no reply from here, and the request isn't remembered.
  if (!content) return;
  // Read after the handler has run, so it covers all that the handler put, and everything before.
  // Before the very first change it is 0, and the reply goes out at once.
  const uint64_t change = willStore ? m_Archive->LastChange() : 0;
  if (TesselChat::CountsEachTime(request.Type) && !request.RequestId.empty()) {
    // The oldest answer makes room: with 20 kept, the 21st pushes out the first.
    if (user.Answers.size() >= Limits::MaxAnswers) user.Answers.erase(user.Answers.begin());
    user.Answers.push_back({std::hash<std::string>()(request.RequestId), change, (*content)["desc"].AsString()});
  }
  // Moves the content away, so desc has to be copied before this.
  const engine::Packet reply = ResultFrame(std::move(*content), request.RequestId);
  if (change > 0)
    m_HeldReplies.push_back({change, user.Kept.Id, reply});
  else
    m_Outbox->Send(session, reply);
}

// A game asks again by the same id when its connection broke before the answer came. The request mustn't count twice.
bool ChatServer::AnswerAgain(const Session& session, const Message& request) {
  // False lets Answer run the handler. Requests without an id can't be recognised, so they are
  // handled anew.
  if (!TesselChat::CountsEachTime(request.Type) || request.RequestId.empty()) return false;
  const std::vector<GivenAnswer>& answers = session.Who->Answers;
  auto given = std::ranges::find(answers, std::hash<std::string>()(request.RequestId), &GivenAnswer::RequestId);
  if (given == answers.end()) return false;
  if (!m_Archive->IsStored(given->Change)) return true;  // the held reply goes to all connections that he has by then
  // An empty Refusal stands for success. Answers that waited for no change have the number 0,
  // which counts as stored from the start.
  m_Outbox->Send(session,
                 ResultFrame(given->Refusal.empty() ? Success() : Refusal(given->Refusal.c_str()), request.RequestId));
  return true;
}

void ChatServer::SendStoredReplies() {
  // Stops at the first change that isn't stored, as all behind it have the same number or a higher
  // one. The reply to a player who has been forgotten is dropped.
  for (; !m_HeldReplies.empty() && m_Archive->IsStored(m_HeldReplies.front().Change); m_HeldReplies.pop_front())
    if (const User* user = m_People->Find(m_HeldReplies.front().UserId))
      m_Outbox->Send(*user, m_HeldReplies.front().Content);
}

// A gang's room has the gang's id.
Reply ChatServer::EnterRoom(User& user, const Message& request) {
  const std::string& id = request.Content["roomId"].AsString();
  if (id.empty() || !Limits::IsPlain(id, Limits::LongestId)) return Refusal("OTHER");
  const Gang* gang = m_Gangs->Find(id);
  // The id of a gang opens its room to its own members only. This comes before the other rooms, so
  // that such an id is never taken for a room of the game.
  if (gang && gang != user.InGang) return Refusal("CLAN_USER_NOT_MEMBER");
  if (gang || id == GlobalRoomId) return m_Rooms->Enter(user, id);
  return m_Rooms->EnterGameRoom(user, request);
}

}  // namespace ChatHost
