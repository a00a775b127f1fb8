#pragma once
// The chat server of a region. Players, friendships, gangs and scores are documents in a database, and all of them are
// in memory too; rooms and messages live as long as it runs. A player is told of a success only when it is stored.
// chat_limits.h says what one player may cost.
#include <deque>

#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "engine/net/fair_queue.h"
#include "engine/net/http_server.h"
#include "engine/net/token.h"
#include "foundation/settled_date.h"
#include "server/chat/gangs.h"

namespace ChatHost {

constexpr const char* TakenOver =
    "Another chat works with this database. Each region's chat needs one of its own: name another in the URL of "
    "chat-database.";

struct Options {
  std::string Folder;      // of its database file and the players' reports
  std::string DataFolder;  // of the list of who may not log in
  std::string Database;    // the URL of a MongoDB server, in place of that file
  bool Durable = false;
  uint16_t Port = 0;
  uint16_t ServicePort = 0;      // attributes of players, what the game server asks, and leaderboards
  std::string GameServer;        // where it wants to hear of gangs, such as http://127.0.0.1:6778; "" for nowhere
  std::string Secret;            // by which the two know each other; without one, by being on the same machine
  bool LoopbackOnly = true;      // only players of this machine
  double SecondsOfStep = 0.008;  // for what players ask; the rest waits for the next step
};

class ChatServer : public engine::Living {
 public:
  explicit ChatServer(Options options) : m_Options(std::move(options)) {}
  ~ChatServer() override;  // stores what is left

  // What prevents it, in words for the operator, or "". The second opens neither a database nor a port.
  std::string Start();
  std::string Start(std::shared_ptr<engine::DocumentStore> store, std::unique_ptr<engine::ServerTransport> transport,
                    std::unique_ptr<engine::StoreLease> lease = {});
  std::string MoveFrom(const std::string& address);  // in place of Start: brings over what lies in another database
  uint16_t Port() const { return m_Port; }
  uint16_t ServicePort() const { return m_Service->Port(); }

  void Step();  // each frame
  bool IsTakenOver() const {
    return m_Archive->IsTakenOver();
  }  // by another chat with the same database: it has to end
  engine::HttpReply Serve(const engine::HttpHead& head, const std::string& body);  // the service port; any thread

  engine::Event<const Message&> OnAnalytics;  // events and profiles, which aren't kept

 private:
  struct Handler {
    std::function<Reply(ChatServer& chat, User& user, const Message& request)> Run;
    bool PromisesToStore = false;
  };
  struct HeldReply {
    uint64_t Change;  // that has to be stored first
    std::string UserId;
    engine::Packet Content;
  };
  static const std::map<TypeMessage, Handler>& Handlers();

  // chat_server.cpp: connections, what they ask, and what they are sent
  void Queue(engine::TransportEvent event);
  void Serve(const engine::TransportEvent& event);
  void Greet(Session& session, const std::string& target);
  void TakeLogin(Session& session, const std::string& frame);  // the first one, after the greeting
  void Login(Session& session, std::string login);             // as somebody new when it isn't known
  void Leave(Session& session);
  void ApplyBans();
  void TellHowMany();
  void ReadDate();
  void Answer(Session& session, const std::string& frame);
  void Answer(Session& session, const Message& request, const Handler& handler);
  bool AnswerAgain(const Session& session, const Message& request);
  static constexpr uint16_t PolicyViolation = 1008, TryAgainLater = 1013, Banned = 4003;  // why a connection is closed
  void Dismiss(Session& session, const char* why, uint16_t code = TryAgainLater);
  void SendStoredReplies();
  Reply EnterRoom(User& user, const Message& request);
  Reply TellDate(User&, const Message&);
  Reply TakeAnalytics(User&, const Message& report);
  Reply CheckText(User&, const Message& request);

  // kept.cpp: the database
  std::shared_ptr<engine::DocumentStore> OpenStore(std::string& fault) const;
  std::string FindLeftBehind(engine::DocumentStore& store) const;
  std::string Load();
  std::string Import(const std::string& file);

  // game_server.cpp: what the game server is told
  Reply Kick(User& user, const Message& request);
  engine::Task<void> PassOn(Drav::KickRequest kick);
  engine::Task<void> TellOfGangs();

  // service.cpp: over HTTP
  bool IsGameServer(const engine::HttpHead& head) const;
  std::optional<engine::HttpReply> Judge(const engine::HttpHead& head) const;  // before the body is read
  engine::HttpReply WhenStored(uint64_t change) const;
  User* FindCaller(const engine::HttpHead& head, std::string_view login);  // who may do something by it
  engine::HttpReply SetUserAttribute(const engine::HttpHead& head, const engine::JsonValue& change);
  engine::HttpReply SetGangAttribute(const engine::JsonValue& change);
  engine::HttpReply SaveScore(const engine::HttpHead& head, const engine::JsonValue& score);
  engine::HttpReply ReadLeaderboard(const engine::HttpHead& head) const;

  const Options m_Options;
  std::optional<engine::AccountKey> m_Identity;  // by which games know this chat wherever it runs
  std::unique_ptr<Archive> m_Archive;
  std::unique_ptr<Leaderboards> m_Leaderboards;
  std::unique_ptr<engine::ServerTransport> m_Transport;
  std::unique_ptr<Outbox> m_Outbox;
  std::unique_ptr<People> m_People;
  std::unique_ptr<Rooms> m_Rooms;
  std::unique_ptr<Gangs> m_Gangs;
  std::unique_ptr<engine::HttpServer> m_Service;
  uint16_t m_Port = 0;

  std::mutex m_Mutex;  // for all that follows: a step and the service's workers take turns
  StepTime m_Time;
  double m_NextCount = 0;
  size_t m_Playing = 0, m_MostPlaying = 0;  // connections after the login; the latter since the last count
  Drav::SettledDate m_Date{Limits::DateLasts};

  engine::FairQueue<engine::TransportEvent> m_Queue;
  std::deque<HeldReply> m_HeldReplies;
  std::set<std::string> m_BeingKicked;                // by user id: one question to the game server at a time
  std::optional<std::vector<Drav::RoomNews>> m_News;  // that has just come

  bool m_TellsOfGangs = false;
};

}  // namespace ChatHost
