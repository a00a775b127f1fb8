#pragma once
// A small HTTP server for JSON services. A gate looks at each request before its body is read, on the thread of all
// sockets; the handler then runs on a worker thread. It may wait there, also for the game's thread (main_calls.h).
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace engine {

struct HttpHead {
  std::string Method, Path;                             // without the query
  std::string Remote;                                   // address of the other end, which may be a proxy
  uint16_t Port = 0;                                    // of this server
  std::function<std::string(const char* name)> Header;  // "" when missing
  std::string Target;                                   // path and query
};

struct HttpReply {
  int Status = 200;
  std::string Body;                // sent as application/json
  std::function<bool()> IsStored;  // if there is one, the answer waits until it says yes; 500 after ten seconds
};

struct HttpServerOptions {
  uint16_t Port = 0;  // 0: any free one
  bool LoopbackOnly = false;
  bool AnyOrigin = false;  // pages of other sites may call it; only if each request proves who sends it
  int Workers = 4;         // they take requests from a fair queue, and one address gets half of them
  size_t MaxBody = 4 * 1024 * 1024;
  size_t MaxConnections = 2000, MaxOfAddress = 256;  // see seats.h
  // The memory for all long bodies and answers together, and as much again for the short ones. When it is full, a
  // connection whose client is slow has to end: one of the address that takes the most.
  size_t MaxHeld = 4 * 1024 * 1024;
  int IdleSeconds = 30, RequestSeconds = 15;
};

class HttpServer {
 public:
  // None lets the request in. Else it is the answer: a refusal, or one that needs no body and takes no time.
  using Gate = std::function<std::optional<HttpReply>(const HttpHead&)>;
  using Handler = std::function<HttpReply(const HttpHead&, std::string body)>;  // an exception gives 500

  // None, and the reason, when the port can't be had.
  static std::unique_ptr<HttpServer> Start(const HttpServerOptions& options, Gate gate, Handler handler,
                                           std::string& error);
  ~HttpServer();  // answers what was accepted, then stops
  uint16_t Port() const;

  struct Impl;

 private:
  explicit HttpServer(std::unique_ptr<Impl> impl);
  std::unique_ptr<Impl> m_Impl;
};

}  // namespace engine
