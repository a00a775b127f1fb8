#pragma once
// The chat server of a region. Requests wait in a fair queue, and this class hands each to the part that it is for:
// People, Rooms or Gangs. These keep everything in memory, and what has to outlive the program in a database, too. A
// player is told of a success only once it is stored.
#include <deque>

#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "engine/net/fair_queue.h"
#include "engine/net/http_client.h"
#include "engine/net/http_server.h"
#include "engine/net/token.h"
#include "foundation/settled_date.h"
#include "server/chat/gangs.h"

namespace ChatHost {

constexpr const char* TakenOver =
    "Another chat works with this database. Each region's chat needs one of its own: name another in the URL of "
    "chat-database.";

struct Options {
  std::string Folder;      // has the database's file and the players' reports
  std::string DataFolder;  // has banned.txt
  std::string Database;    // the URL of a MongoDB server, in place of that file
  bool Durable = false;    // stored changes outlive a power cut, too
  uint16_t Port = 0;
  uint16_t ServicePort = 0;      // for what is asked over HTTP: attributes, leaderboards, and news of the game's rooms
  std::string GameServer;        // its URL, such as http://127.0.0.1:6778; "": there is none
  std::string Secret;            // by which the chat and the game server know each other; "": both run on this machine
  bool LoopbackOnly = true;      // only players of this machine
  double SecondsOfStep = 0.008;  // the time for requests; the rest of them wait for the next step
};

class ChatServer : public engine::Living {
 public:
  explicit ChatServer(Options options) : m_Options(std::move(options)) {}
  ~ChatServer() override;  // stores what is left

  // Both give "", or say to the operator what prevents the start.
  std::string Start();
  std::string StartWith(std::shared_ptr<engine::DocumentStore> store,
                        std::unique_ptr<engine::ServerTransport> transport,
                        std::unique_ptr<engine::StoreLease> lease = {});
  std::string MoveFrom(const std::string& address);  // in place of Start: copies another database into this one
  uint16_t Port() const { return m_Port; }
  uint16_t ServicePort() const { return m_Service->Port(); }

  void Step();                                                   // in each frame
  bool IsTakenOver() const { return m_Archive->IsTakenOver(); }  // another chat has the database: this one has to end
  engine::HttpReply Serve(const engine::HttpHead& head, const std::string& body);  // the service; any thread may call

  engine::Event<const Message&> OnAnalytics;  // events and profiles, which the chat only passes on

 private:
  struct Handler {
    std::function<Reply(ChatServer& chat, User& user, const Message& request)> Run;
    bool PromisesToStore = false;  // the player is told of a success only once it is in the database
  };
  struct HeldReply {
    uint64_t Change;  // has to be stored first
    std::string UserId;
    engine::Packet Content;
  };
  static const std::map<TypeMessage, Handler>& Handlers();

  // chat_server.cpp
  void ReadTime();
  void Queue(engine::TransportEvent event);
  void Handle(const engine::TransportEvent& event);
  void Greet(Session& session, const std::string& target);
  void GreetWithProof(Session& session, const std::string& question, const std::string& knownId);
  void GreetPlainly(Session& session, std::string login);
  void Login(Session& session, std::string login);  // "": somebody new
  void Leave(Session& session);
  static constexpr uint16_t PolicyViolation = 1008, TryAgainLater = 1013, Banned = 4003;  // why a connection is closed
  void ApplyBans();
  void LogHowManyPlay();

  void Answer(Session& session, const Message& request);
  bool AnswerAgain(const Session& session, const Message& request);  // false: it is a new request
  void SendStoredReplies();
  Reply EnterRoom(User& user, const Message& request);

  // start.cpp
  std::shared_ptr<engine::DocumentStore> OpenStore(std::string& fault) const;
  std::string Load();
  std::string Import(const std::string& file);

  // service.cpp
  bool IsGameServer(const engine::HttpHead& head) const;
  std::optional<engine::HttpReply> Judge(const engine::HttpHead& head) const;  // refuses long bodies before they come
  engine::HttpReply TakeRoomNews(const std::string& body);
  engine::HttpReply WhenStored(uint64_t change) const;
  User* FindCaller(const engine::HttpHead& head, std::string_view login);  // none when he may do nothing here
  engine::HttpReply SetAttributeOf(bool isGang, const engine::HttpHead& head, const engine::JsonValue& change);
  engine::HttpReply SaveScore(const engine::HttpHead& head, const engine::JsonValue& score);
  engine::HttpReply ReadLeaderboard(const engine::HttpHead& head) const;
  engine::Task<engine::HttpAnswer> Post(const char* path, std::string body) const;  // to the game server
  engine::Task<void> TellOfGangs();
  Reply Kick(User& user, const Message& request);
  engine::Task<void> PassOnKick(Drav::KickRequest kick);

  const Options m_Options;
  uint16_t m_Port = 0;
  std::optional<engine::AccountKey> m_Identity;  // proves to games that this is the chat which knows them
  std::unique_ptr<Archive> m_Archive;
  std::unique_ptr<Leaderboards> m_Leaderboards;
  std::unique_ptr<engine::ServerTransport> m_Transport;

  std::mutex m_Mutex;  // for everything below: a step and the workers of the service take turns
  StepTime m_Time;
  Drav::SettledDate m_Date{Limits::DatePatience};
  std::unique_ptr<Outbox> m_Outbox;
  std::unique_ptr<People> m_People;
  std::unique_ptr<Rooms> m_Rooms;
  std::unique_ptr<Gangs> m_Gangs;
  engine::FairQueue<engine::TransportEvent> m_Queue;
  std::deque<HeldReply> m_HeldReplies;
  std::optional<std::vector<Drav::RoomNews>> m_News;  // has come since the last step
  std::set<std::string> m_BeingKicked;                // ids of players whom the game server is being asked to remove
  bool m_TellsOfGangs = false;
  double m_NextCount = 0;  // when the log tells again how many play

  std::unique_ptr<engine::HttpServer> m_Service;  // ends first, as its workers use all of this
};

}  // namespace ChatHost
