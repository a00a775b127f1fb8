#pragma once
// The chat client's core: one connection to the region's chat server that comes back by itself, requests that wait for
// their replies, and pushes that go to the modules which listen to their type. Main thread only.
#include <array>
#include <functional>
#include <memory>

#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "engine/net/websocket.h"
#include "net/service/chat_messages.h"

namespace TesselChat {

class UserManager;
struct IUserDataProvider;

struct IEventListener {
  virtual ~IEventListener() = default;
  virtual void OnEvent(const Message& message) = 0;
};

// A feature of the chat. Its tasks and subscriptions end with it.
class IChatModule : public engine::Living {
 public:
  ~IChatModule() override { EndLife(); }
  virtual void OnAttached() = 0;
  virtual void OnDetached() = 0;
  // Enters the player's rooms again after a lost connection. Only then does the client repeat its unanswered requests,
  // because the server refuses lines for rooms that the player isn't in.
  virtual engine::Task<void> EnterRoomsAgain() { return {}; }
};
using ModuleList = std::vector<std::shared_ptr<IChatModule>>;

struct ChatLogger {
  static void LogError(std::string_view message);
};

class EventManager {
 public:
  void Subscribe(const std::vector<TypeMessage>& types, IEventListener* listener);
  void Unsubscribe(IEventListener* listener);
  void Publish(const Message& message);  // if a listener fails, that is logged, and the others still hear the message

 private:
  std::array<std::vector<IEventListener*>, size_t(TypeMessage::LOGIN) + 1> Subscribes;
};

struct WebLocation {  // the address of the web page that the game runs in; empty on the desktop
  static std::string GetHref();
  static std::string GetReferrer();
};

// One request on its way. Copies share the reply.
struct ChatRequest {
  using Reply = std::optional<TesselChat::Message>;  // none: nobody waits for it, or the connection was lost

  TesselChat::Message Message;
  bool AwaitResult = true;
  int Timeout = 10;  // seconds
  engine::Completion<Reply> Answer;

  static ChatRequest Create(TypeMessage typeMessage, std::string userId, engine::JsonValue content, std::string to,
                            bool awaitResult, int timeout);
  engine::Task<Reply> Send(engine::WebSocket& socket) const;  // throws ChatUnreachable after the time-out
};

// One connection from its first attempt to its end.
class SocketManager final : public engine::Living {
 public:
  SocketManager(const std::string& url, EventManager& eventManager);
  ~SocketManager() override;

  engine::ReplayEvent<bool> OnConnectionStateChanged;
  engine::Event<const std::string&> OnError;
  bool IsOpen() const { return m_Socket->CurrentState() == engine::WebSocket::State::Open; }
  bool IsConnected() const { return m_IsConnected; }  // true after the login; until then the chat gets no requests
  bool IsClosed() const { return m_Closed; }
  bool IsBanned() const { return m_Code == 4003; }   // the server's operator has banned this player
  bool IsUnknown() const { return m_Code == 1008; }  // a chat of an earlier version doesn't know the player's login
  void Close() { m_Socket->Close(); }
  bool AnswersAll = false;  // the server answers every request; ChatIdentity says so

  engine::Task<ChatRequest::Reply> SendRequest(const ChatRequest& request);
  static inline int Timeout = 10;  // seconds
  // Skips a message that is too long, and shortens long lists and texts in it.
  void HandleMessage(const std::string& data);

 private:
  void HandleClose();

  EventManager& m_EventManager;
  std::unique_ptr<engine::WebSocket> m_Socket;
  std::multimap<std::string, engine::Completion<ChatRequest::Reply>> m_Waiting;  // by request id
  uint16_t m_Code = 0;                                                           // why the socket was closed
  bool m_IsConnected = false, m_Closed = false;
};

// Keeps the game connected to the chat server until Disconnect.
class ConnectionManager final : public engine::Living {
 public:
  static constexpr int PingInterval = 25;  // seconds
  static constexpr int BackendVersion = 2;

  ConnectionManager(std::string endpoint, UserManager& userManager, EventManager& eventManager, std::string region,
                    std::string lang);
  ~ConnectionManager() override;

  void Connect(bool isReconnect);
  void Disconnect();
  bool IsConnected() const { return m_Socket && m_Socket->IsConnected(); }
  engine::ReplayEvent<bool> OnConnectionStateChanged;       // a new handler hears the present state at once
  SocketManager* Socket() const { return m_Socket.get(); }  // none until the first attempt begins
  std::string Address(bool isReconnect, const std::string& referrer) const;
  engine::Task<int64_t> RequestRemoteDate();
  int64_t PingRemoteDate() const { return m_PingRemoteDate; }

  // The page or advert that led the player to the game; asked before each attempt. Platforms without such a service
  // answer "".
  static inline std::function<engine::Task<std::string>()> InstallReferrer = []() -> engine::Task<std::string> {
    co_return WebLocation::GetReferrer();
  };

 private:
  engine::Task<void> StayConnected(bool isReconnect, engine::CancelToken wanted);
  engine::Task<void> Ping(engine::CancelToken open);

  std::string Endpoint, Region, Lang;
  UserManager& m_UserManager;
  EventManager& m_EventManager;
  std::unique_ptr<SocketManager> m_Socket;
  engine::CancelSource m_Wanted;
  int64_t m_PingRemoteDate = 0;
  bool m_IsAway = false;  // the connection is lost, and that has been logged
  double m_Pause = 1;     // seconds before the next attempt
};

class Chat {
 public:
  static inline ModuleList Modules;
  static inline TesselChat::EventManager EventManager;
  static std::unique_ptr<TesselChat::UserManager> UserManager;
  static std::unique_ptr<TesselChat::ConnectionManager> ConnectionManager;
  static inline bool IsInitialized = false;
  static inline bool IsMobilePlatform = false;
  static inline engine::Event<> OnBanned;
  static inline engine::ReplayEvent<> OnInitialized;  // after every Init; a late handler hears of the last one at once

  // Starts a new session and connection and attaches the modules. Doesn't wait for the connection.
  static void Init(const std::string& endpoint, std::shared_ptr<IUserDataProvider> userDataProvider,
                   const ModuleList& modules, const std::string& region, const std::string& lang);
  static void Disconnect();
  static bool IsConnected() { return ConnectionManager && ConnectionManager->IsConnected(); }
  static void DetachModules(const ModuleList& modules);
  static void DetachAllModules();
  static void Reset();  // at the program's end, and between tests

  template <class T> static T* TryGetModule() {
    for (auto& module : Modules)
      if (T* found = dynamic_cast<T*>(module.get())) return found;
    return nullptr;
  }
  template <class T> static T& GetModule() {
    if (T* module = TryGetModule<T>()) return *module;
    throw std::runtime_error("Module of type " + ShortName(typeid(T)) + " not found.");
  }

  // Sends a request and reads its answer. Returns std::nullopt if there is no connection, and an empty answer without
  // `awaitResult`.
  template <class T = ResultModel>
  static engine::Task<std::optional<WrappedContent<T>>> SendRequest(TypeMessage type, engine::JsonValue content = {},
                                                                    std::string to = "", bool awaitResult = true,
                                                                    const std::string& requestId = "") {
    SocketManager* socket = ConnectionManager ? ConnectionManager->Socket() : nullptr;
    if (!socket || !socket->IsConnected()) {
      ChatLogger::LogError("[SocketManager] Socket closed");
      co_return std::nullopt;
    }
    ChatRequest request =
        ChatRequest::Create(type, UserId(), std::move(content), std::move(to), awaitResult, SocketManager::Timeout);
    if (!requestId.empty()) request.Message.RequestId = requestId;
    ChatRequest::Reply reply = co_await Ask(std::move(request));
    if (!awaitResult) co_return WrappedContent<T>();
    if (!reply) co_return std::nullopt;  // the connection was lost
    co_return WrappedContent<T>::WrapMessage(*reply, ReadContent<T>(reply->Content));
  }
  // Sends a request and waits until the server has accepted it. Throws ChatException with the server's reason when it
  // refuses, and ChatUnreachable when it doesn't answer. If the game closes before the answer, the caller can send the
  // request again with the same id. A server with AnswersAll then counts it only once.
  static engine::Task<void> Tell(TypeMessage type, engine::JsonValue content, std::string to = "",
                                 std::string requestId = "");
  // True if the answer takes so long that the player should be told to wait.
  static engine::Task<bool> TakesLong(engine::Task<void> request);

 private:
  static engine::Task<ChatRequest::Reply> Ask(ChatRequest request);
  static std::string UserId();
  static std::string ShortName(const std::type_info& type);
};

using ChatClient = Chat;  // its name inside Modules, where Chat is a namespace

}  // namespace TesselChat
