#include "server/chat/chat_server.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "engine/core/log.h"
#include "engine/net/http_client.h"
#include "engine/platform/stop_signals.h"
#include "engine/store/identity.h"
#include "engine/text/unicode.h"
#include "net/service/read_json.h"
#include "net/service/word_filter.h"

namespace ChatHost {

using CleanSpeak::CleanSpeakFilter;
using engine::JsonValue;
using TesselChat::ChatIdentity;
using TesselChat::Content;

int64_t UnixMilliseconds() {
  auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}
int64_t Today() { return UnixMilliseconds() / 86400000; }
JsonValue Success() { return Content({{"status", "SUCCESS"}, {"desc", ""}}); }
JsonValue Refusal(const char* word) { return Content({{"status", "ERROR"}, {"desc", word}}); }

const std::map<TypeMessage, ChatServer::Handler>& ChatServer::Handlers() {
  constexpr bool stores = true;
  static const std::map<TypeMessage, Handler> handlers{
      {TypeMessage::PING_PONG, {&ChatServer::TellDate}},
      {TypeMessage::DATE_TIME, {&ChatServer::TellDate}},
      {TypeMessage::CHECK_NICKNAME, {&ChatServer::CheckNickname}},
      {TypeMessage::UPDATE_USER_INFO, {&ChatServer::Rename, stores}},
      {TypeMessage::MSG, {&ChatServer::Write}},
      {TypeMessage::MSG_PRIVATE, {&ChatServer::Write}},
      {TypeMessage::CONNECT_TO_ROOM, {&ChatServer::EnterRoom}},
      {TypeMessage::DISCONNECT_FROM_ROOM, {&ChatServer::LeaveRoomRequest}},
      {TypeMessage::KICK_USER, {&ChatServer::Kick}},
      {TypeMessage::REPORT_USER, {&ChatServer::Report}},
      {TypeMessage::CHANGE_LOCATION, {&ChatServer::ChangeLocation}},
      {TypeMessage::CHECK_OBSCENT, {&ChatServer::CheckText}},
      {TypeMessage::EVENT, {&ChatServer::TakeAnalytics}},
      {TypeMessage::USER_PROFILE, {&ChatServer::TakeAnalytics}},
      {TypeMessage::SEND_FRIENDS_REQUEST, {&ChatServer::AskFriend, stores}},
      {TypeMessage::ACCEPT_FRIENDS_REQUEST, {&ChatServer::AcceptFriend, stores}},
      {TypeMessage::DECLINE_FRIENDS_REQUEST, {&ChatServer::DeclineFriend}},
      {TypeMessage::REMOVE_SEND_FRIENDS_REQUEST, {&ChatServer::WithdrawFriend}},
      {TypeMessage::REMOVE_FRIEND, {&ChatServer::RemoveFriend}},
      {TypeMessage::ADD_BLACK_LIST, {&ChatServer::Ignore, stores}},
      {TypeMessage::REMOVE_BLACK_LIST, {&ChatServer::StopIgnoring}},
      {TypeMessage::CLAN_CREATE, {&ChatServer::CreateClan, stores}},
      {TypeMessage::CLAN_JOIN_REQUEST, {&ChatServer::AskClan, stores}},
      {TypeMessage::CLAN_REMOVE_JOIN_REQUEST, {&ChatServer::WithdrawFromClan}},
      {TypeMessage::CLAN_LEAVE, {&ChatServer::LeaveClan}},
      {TypeMessage::CLAN_ADD_XP, {&ChatServer::AddClanXp, stores}},
      {TypeMessage::CLAN_ADMIN_REQUEST_ACCEPT, {&ChatServer::AcceptMember}},
      {TypeMessage::CLAN_ADMIN_REQUEST_DECLINE, {&ChatServer::DeclineMember}},
      {TypeMessage::CLAN_ADMIN_KICK, {&ChatServer::KickMember}},
      {TypeMessage::CLAN_ADMIN_UPDATE_DESCRIPTION, {&ChatServer::DescribeClan, stores}},
      {TypeMessage::CLAN_ADMIN_TRANSFER_OWNERSHIP, {&ChatServer::TransferClan, stores}},
  };
  return handlers;
}

// After a start of the machine the database may come later than the chat.
static std::string WaitUntilItAnswers(engine::DocumentStore& store) {
  using Clock = std::chrono::steady_clock;
  JsonValue ignored;
  for (Clock::time_point nextLine{}; !StopRequested; std::this_thread::sleep_for(std::chrono::seconds(1))) {
    const engine::StoreStatus status = store.Find("ChatUsers", "_id", "none", ignored);
    if (status == engine::StoreStatus::Refused)
      return "The chat's database refuses the login: check user, password and authSource in chat-database.";
    if (status != engine::StoreStatus::Unavailable) return {};
    if (Clock::now() < nextLine) continue;
    nextLine = Clock::now() + std::chrono::minutes(1);
    engine::LogWarning("chat: waiting for the database, which doesn't answer");
  }
  return "The chat was stopped while it waited for its database.";
}

std::string ChatServer::Start() {
  std::string fault;
  auto store = OpenStore(fault);
  if (!fault.empty()) return fault;
  if (!m_Options.Database.empty()) fault = WaitUntilItAnswers(*store);
  if (fault.empty()) fault = FindLeftBehind(*store);
  if (!fault.empty()) return fault;
  std::unique_ptr<engine::StoreLease> lease;
  if (!m_Options.Database.empty()) {
    lease = std::make_unique<engine::StoreLease>(store);
    const engine::StoreStatus status = lease->Take();
    if (status == engine::StoreStatus::Duplicate) return TakenOver;
    if (status != engine::StoreStatus::Ok) return "The chat's database can't be written; the lines above say why.";
  }

  engine::ListenOptions listen;
  listen.Port = m_Options.Port;
  listen.LoopbackOnly = m_Options.LoopbackOnly;
  listen.Texts = true;
  listen.MaxFrame = Limits::MaxFrame;
  auto transport = engine::Listen(listen, fault, &m_Port);
  if (!transport) return fault + "; --chat-port takes another";
  fault = Start(std::move(store), std::move(transport), std::move(lease));
  if (!fault.empty()) return fault;

  engine::HttpServerOptions service;
  service.Port = m_Options.ServicePort;
  service.LoopbackOnly = m_Options.LoopbackOnly;
  service.AnyOrigin = true;
  service.Workers = 8;  // most of the time they wait for the database
  service.MaxBody = Limits::MaxNews;
  m_Service = engine::HttpServer::Start(
      service, [this](const engine::HttpHead& head) { return Judge(head); },
      [this](const engine::HttpHead& head, const std::string& body) { return Serve(head, body); }, fault);
  return m_Service ? "" : fault + "; it is the one after --chat-port";
}

std::string ChatServer::Start(std::shared_ptr<engine::DocumentStore> store,
                              std::unique_ptr<engine::ServerTransport> transport,
                              std::unique_ptr<engine::StoreLease> lease) {
  if (CleanSpeakFilter::BadWordPatterns.empty())
    CleanSpeakFilter::BadWordPatterns = CleanSpeakFilter::GetBadWordPatterns();
  if (CleanSpeakFilter::BadWordPatterns.empty())
    return "The word lists are missing: --content names the folder with social/.";
  if (engine::ReadIdentity(*store, m_Identity) != engine::StoreStatus::Ok)
    return "The chat's database can't be read; the lines above say why.";
  m_Transport = std::move(transport);
  m_Archive = std::make_unique<Archive>(std::move(store), std::move(lease));
  m_Leaderboards = std::make_unique<Leaderboards>(*m_Archive);
  return Load();
}

ChatServer::~ChatServer() {
  EndLife();
  m_Service.reset();  // its workers still reach everything
}

void ChatServer::Step() {
  std::lock_guard lock(m_Mutex);
  ++m_Step;
  ReadDate();
  if (m_Banned.Refresh(m_Now)) ApplyBans();
  std::vector<engine::TransportEvent> events;
  m_Transport->Take(events);
  for (engine::TransportEvent& event : events) {
    std::string text(event.Content.begin(), event.Content.end());
    if (event.What == engine::TransportEvent::Kind::Opened)
      Greet(event.Connection, text, event.Address);
    else if (event.What == engine::TransportEvent::Kind::Closed)
      Leave(event.Connection);
    else if (!m_Sessions.contains(event.Connection))
      TakeLogin(event.Connection, text);
    else if (Session* session = FindSession(event.Connection))
      Take(*session, std::move(text));
  }
  TakeTurns();
  if (m_News) TakeNews(*std::exchange(m_News, {}));
  AnswerKnocks();
  SendDueLists();
  TellBystanders();
  SendStoredReplies();
  m_Transport->Flush();
  TellHowMany();
  if (m_Now >= m_NextForgetting) ForgetPassersBy();
  if (!m_GameServerKnows && !m_TellsGameServer && !m_Options.GameServer.empty()) TellGameServer().Detach();
}

void ChatServer::ReadDate() {
  m_Now = engine::loop.Time.Real;
  m_Today = m_Date.Now(UnixMilliseconds() / 1000, m_Now) / 86400;
}

constexpr uint16_t s_PolicyViolation = 1008;

void ChatServer::Greet(engine::ConnectionId connection, const std::string& target, const std::string& address) {
  m_Arrived[connection] = address;
  if (std::string question = engine::QueryValue(target, "question"); !question.empty()) {
    auto known = m_Users.find(engine::QueryValue(target, "known"));
    const ChatIdentity identity{m_Identity->Answer(question), known == m_Users.end() ? "" : known->second.Kept.ExtId,
                                true};
    return m_Transport->Send(connection,
                             Frame(TypeMessage::WHO_IS_THERE, engine::Save(identity, TesselChat::WireFormat)));
  }
  // Earlier versions say their login at once. They ask for a new identity when it isn't known.
  std::string login = engine::QueryValue(target, "userId");
  if (!login.empty() && !FindByLogin(login)) return m_Transport->Close(connection, s_PolicyViolation);
  Login(connection, std::move(login));
}

void ChatServer::TakeLogin(engine::ConnectionId connection, const std::string& frame) {
  Message request;
  const bool isRead = Drav::HasAtMostValues(frame, Limits::MaxValues) && Drav::ReadJson(request, frame).empty();
  if (!isRead || request.Type != TypeMessage::LOGIN) return m_Transport->Close(connection, s_PolicyViolation);
  Login(connection, request.Content["userId"].AsString());
}

void ChatServer::Login(engine::ConnectionId connection, std::string login) {
  const auto arrived = m_Arrived.extract(connection);
  if (!arrived) return;  // it is being closed
  const std::string& address = arrived.mapped();
  User* user = FindByLogin(login);
  if (IsBanned(user, address)) return m_Transport->Close(connection, Banned);
  if (!user) {
    login = engine::AccountKey::Generate().Id();  // nothing of it can be told from the logins of others
    user = &AddVisitor(login);
  }
  if (user->Sessions.empty()) user->Location = {"$GARAGE$", ""};  // a game that has just started doesn't say so
  NoteAddress(*user, address);
  NoteVisit(*user);
  Session& session = m_Sessions[connection] = {.Id = connection, .Who = user};
  user->Sessions.push_back(&session);
  if (user->Sessions.size() > Limits::MaxConnectionsOfUser) {
    Dismiss(*user->Sessions.front(), "has too many connections");
    Leave(user->Sessions.front()->Id);
  }
  TesselChat::UserModel model;
  model.UserId = login;
  model.UserName = user->Kept.Name;
  model.ExtId = user->Kept.ExtId;
  model.IgnoreList = user->Kept.Ignored;
  model.Friends = user->Kept.FriendIds;
  model.GlobalRoomId = GlobalRoomId;
  Send(session, Frame(TypeMessage::LOGIN_SUCCESS, engine::Save(model, TesselChat::WireFormat)));
  session.DueLists = AllLists;
  m_Due.push_back(connection);
  TellFriends(*user);
}

void ChatServer::TellHowMany() {
  constexpr double hour = 3600;
  m_MostSessions = std::max(m_MostSessions, m_Sessions.size());
  if (m_Now < m_NextCount) return;
  if (std::exchange(m_NextCount, m_Now + hour) > 0)
    engine::LogInfo("chat: {} play now, and {} did at most in the last hour", m_Sessions.size(), m_MostSessions);
  m_MostSessions = 0;
}

// Nothing of theirs is deleted: a line may be wrong, or go again.
void ChatServer::ApplyBans() {
  for (auto& [id, session] : m_Sessions)
    if (IsBanned(session.Who, session.Who->Kept.Address))
      Dismiss(session, "is on the list of those who may not log in", Banned);
  m_Leaderboards->Rank([this](const std::string& userId) {
    const auto user = m_Users.find(userId);
    return user == m_Users.end() || !IsHidden(user->second);
  });
  ++m_GangsNumber;
  m_GameServerKnows = false;
}

void ChatServer::Leave(engine::ConnectionId connection) {
  m_Arrived.erase(connection);
  auto found = m_Sessions.find(connection);
  if (found == m_Sessions.end()) return;
  User& user = *found->second.Who;
  std::erase(user.Sessions, &found->second);
  m_Sessions.erase(found);
  if (!user.Sessions.empty()) return;
  user.Location = TesselChat::UserLocation::Offline();
  while (!user.Rooms.empty()) LeaveRoom(user, user.Rooms.back()->Id);
  TellFriends(user);
  if (user.IsVisitor) RemoveVisitor(user);
}

Session* ChatServer::FindSession(engine::ConnectionId connection) {
  auto found = m_Sessions.find(connection);
  if (found == m_Sessions.end() || found->second.IsDismissed) return nullptr;
  Session& session = found->second;
  if (std::exchange(session.Step, m_Step) != m_Step) session.SpentInStep = 0;
  return &session;
}

void ChatServer::Take(Session& session, std::string frame) {
  if (session.Waiting.empty() && session.SpentInStep < Limits::ShareOfStep && Run(session, frame, false)) return;
  session.WaitingBytes += frame.size() + Limits::FrameCost;
  if (session.WaitingBytes > Limits::MaxWaiting) return Dismiss(session, "asks too much");
  if (session.Waiting.empty()) m_Turns.push_back(session.Id);
  session.Waiting.push_back(std::move(frame));
}

void ChatServer::TakeTurns() {
  for (const size_t end = m_Work + Limits::TurnsOfStep; m_Work < end && !m_Turns.empty(); m_Turns.pop_front()) {
    Session* session = FindSession(m_Turns.front());
    if (!session) continue;
    const std::string frame = std::move(session->Waiting.front());
    session->Waiting.pop_front();
    session->WaitingBytes -= frame.size() + Limits::FrameCost;
    if (!session->Waiting.empty()) m_Turns.push_back(session->Id);
    Run(*session, frame, true);
  }
}

// The word lists take up to a millisecond, which is too long to grant to everybody in every step.
static bool NeedsWordLists(TypeMessage type) {
  using enum TypeMessage;
  constexpr TypeMessage types[] = {
      MSG, MSG_PRIVATE, CHECK_OBSCENT, CHECK_NICKNAME, UPDATE_USER_INFO, CLAN_CREATE, CLAN_ADMIN_UPDATE_DESCRIPTION};
  return std::ranges::count(types, type) > 0;
}

bool ChatServer::Run(Session& session, const std::string& frame, bool isHisTurn) {
  const size_t workBefore = std::exchange(m_Work, m_Work + frame.size() + Limits::FrameCost);
  Message request;
  const bool isRead = Drav::HasAtMostValues(frame, Limits::MaxValues) && Drav::ReadJson(request, frame).empty();
  if (isRead && !isHisTurn && NeedsWordLists(request.Type)) return false;
  if (auto handler = Handlers().find(request.Type); isRead && handler != Handlers().end()) {
    if (!AnswerAgain(session, request)) Answer(session, request, handler->second);
  }
  Charge(session, m_Work - workBefore);
  return true;
}

void ChatServer::Answer(Session& session, const Message& request, const Handler& handler) {
  // A game that tries whether a region answers enters the room of all, too.
  const bool isKept = request.Type == TypeMessage::CONNECT_TO_ROOM || Keep(*session.Who);
  const uint64_t changeBefore = m_LastChange;
  const bool cannotStore = handler.PromisesToStore && (!isKept || m_Archive->IsFailing());
  Reply content = cannotStore ? Refusal("OTHER") : (this->*handler.Run)(*session.Who, request);
  if (!content) return;
  const bool isHeld = !cannotStore && (handler.PromisesToStore || m_LastChange != changeBefore);
  if (TesselChat::CountsEachTime(request.Type) && !request.RequestId.empty()) {
    std::vector<GivenAnswer>& answers = session.Who->Answers;
    if (answers.size() >= Limits::MaxAnswers) answers.erase(answers.begin());
    answers.push_back(
        {std::hash<std::string>()(request.RequestId), isHeld ? m_LastChange : 0, (*content)["desc"].AsString()});
  }
  const engine::Packet reply =
      Frame({.Content = std::move(*content), .Type = TypeMessage::RESULT, .RequestId = request.RequestId});
  if (isHeld)
    m_HeldReplies.push_back({m_LastChange, session.Who->Kept.Id, reply});
  else
    Send(session, reply);
}

// His connection went before he had the answer.
bool ChatServer::AnswerAgain(const Session& session, const Message& request) {
  if (!TesselChat::CountsEachTime(request.Type) || request.RequestId.empty()) return false;
  const std::vector<GivenAnswer>& answers = session.Who->Answers;
  auto given = std::ranges::find(answers, std::hash<std::string>()(request.RequestId), &GivenAnswer::RequestId);
  if (given == answers.end()) return false;
  if (!m_Archive->IsStored(given->Change)) return true;  // the answer is held, and goes to all his connections
  JsonValue content = given->Refusal.empty() ? Success() : Refusal(given->Refusal.c_str());
  Send(session, Frame({.Content = std::move(content), .Type = TypeMessage::RESULT, .RequestId = request.RequestId}));
  return true;
}

void ChatServer::Charge(Session& session, size_t cost) {
  session.SpentInStep += cost;
  if (!session.Who->Asking.Take(double(cost), m_Now)) Dismiss(session, "asks too much");
}

void ChatServer::Dismiss(Session& session, const char* why, uint16_t code) {
  if (std::exchange(session.IsDismissed, true)) return;
  engine::LogWarning("chat: player {} {} and is disconnected", session.Who->Kept.ExtId, why);
  session.Waiting.clear();
  m_Transport->Close(session.Id, code);
}

void ChatServer::SendStoredReplies() {
  for (; !m_HeldReplies.empty() && m_Archive->IsStored(m_HeldReplies.front().Change); m_HeldReplies.pop_front())
    if (auto user = m_Users.find(m_HeldReplies.front().UserId); user != m_Users.end())
      Send(user->second, m_HeldReplies.front().Content);
}

void ChatServer::MakeDue(const User& user, uint8_t lists) {
  m_Work += Limits::ReceiverCost;
  for (Session* session : user.Sessions) {
    if (session->DueLists == 0) m_Due.push_back(session->Id);
    session->DueLists |= lists;
  }
}

// However often a list changes, it is sent once, as it is by then.
void ChatServer::SendDueLists() {
  const size_t end = m_Work + Limits::ListsOfStep;
  for (size_t left = m_Due.size(); left > 0 && m_Work < end; --left, m_Due.pop_front()) {
    Session* session = FindSession(m_Due.front());
    if (!session) continue;
    uint8_t lists = session->BeingTold.Left(m_Now) > 0 ? session->DueLists : 0;
    if (session->BeingToldOfPeople.Left(m_Now) <= 0) lists &= uint8_t(~(Friends | FriendRequests | GangRequests));
    if (session->BeingToldOfGangs.Left(m_Now) <= 0) lists &= uint8_t(~Gangs);
    session->DueLists ^= lists;
    if (session->DueLists) m_Due.push_back(session->Id);
    const size_t workBefore = m_Work;
    SendPeople(*session, lists);
    const size_t workBeforeGangs = m_Work;
    if (lists & Gangs) SendGangs(*session);
    const size_t workOfGangs = m_Work - workBeforeGangs;
    if (lists & GangRequests) SendGangRequests(*session);
    const size_t work = m_Work - workBefore;
    session->BeingTold.Owe(double(work), m_Now);
    session->BeingToldOfPeople.Owe(double(work - workOfGangs), m_Now);
    session->BeingToldOfGangs.Owe(double(workOfGangs), m_Now);
  }
}

static engine::Packet TextFrame(const std::string& text) {
  return {0, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}};
}

engine::Packet ChatServer::Frame(Message message) {
  message.SendTime = UnixMilliseconds();
  return TextFrame(engine::Save(message, TesselChat::WireFormat));
}

engine::Packet ChatServer::Frame(TypeMessage type, std::string_view content) {
  return TextFrame(
      fmt::format(R"({{"id":null,"from":"","to":"","content":{},"type":"{}","requestId":"","sendTime":{}}})", content,
                  engine::EnumText(type), UnixMilliseconds()));
}

void ChatServer::Send(const Session& session, const engine::Packet& frame) {
  m_Work += frame.Encoded().size();
  m_Transport->Send(session.Id, frame);
}

void ChatServer::Send(const User& user, const engine::Packet& frame) {
  m_Work += Limits::ReceiverCost;
  for (const Session* session : user.Sessions) m_Transport->Send(session->Id, frame);
}

bool ChatServer::IsObscene(const std::string& text) {
  m_Work += CleanSpeakFilter::CostOf(text);
  return CleanSpeakFilter::HidesBadWord(text);
}

ChatServer::Reply ChatServer::TellDate(User&, const Message&) {
  JsonValue answer = Success();
  answer.Set("date", UnixMilliseconds());
  return answer;
}

ChatServer::Reply ChatServer::TakeAnalytics(User&, const Message& report) {
  OnAnalytics(report);
  return Success();
}

ChatServer::Reply ChatServer::CheckText(User&, const Message& request) {
  const std::string& text = request.Content.AsString();
  return Content({{"result", engine::UnitCount(text) > Limits::LongestMessage || IsObscene(text)}});
}

}  // namespace ChatHost
