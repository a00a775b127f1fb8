#pragma once
// The game server's HTTP JSON service: endpoints that each answer all routes, and the base of the routes' handlers.
// Handlers run on worker threads, several at once.
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/net/http_server.h"
#include "engine/types/document.h"
#include "net/service/encryption_service.h"

namespace Drav::ServiceServer {

struct Request {
  std::optional<std::string> Body;  // deciphered
  std::string Address;              // of who asks
  bool IsEmpty() const { return !Body || Body->empty(); }
};
struct HttpResponse {
  int StatusCode = 200;
  bool IsEncrypted = false;        // the text that the handler gives is enciphered already
  std::function<bool()> IsStored;  // see HttpReply
};

struct RequestAttribute {
  std::string_view AbsolutePath;
  std::string_view Name;  // in the log
};

struct RefusedRequest {  // thrown by a handler: what the log says, and what the client is told
  int Status;
  std::string Log, Error;
};

class BaseRequestHandler {
 public:
  virtual ~BaseRequestHandler() = default;
  virtual bool IsEncryptRequest() const { return true; }
  virtual bool IsEncryptResponse() const { return true; }
  virtual bool IsTargetMethod(std::string_view method) const = 0;
  virtual bool IsAllowed(const engine::HttpHead&) const { return true; }  // asked before the body is read
  virtual bool IsInstant() const { return false; }  // needs no body and never waits, so no worker either
  virtual std::string ProcessRequest(const Request& request, HttpResponse& response) = 0;

  engine::HttpReply Execute(const engine::HttpHead& head, const std::string& body, std::string_view name);
  void SetEncryptionService(const Encryption::IEncryptionService* service) { m_EncryptionService = service; }
  static std::string CreateErrorResponse(HttpResponse& response, int statusCode, std::string_view error);

 protected:
  // The body as a record. Refuses one that is empty, has another form, or isn't valid by the record's own rule.
  template <class T> T ReadRequest(const Request& request) const {
    T value{};
    engine::FieldReader reader("the request", engine::PlainFormat);
    if (!reader.Read(value, ParseRequest(request))) throw Malformed(reader.Problems.front().What);
    if constexpr (requires { value.IsValid(); })
      if (!value.IsValid()) throw RefusedRequest{400, "Invalid request data", "Invalid request data"};
    return value;
  }
  virtual RefusedRequest Malformed(const std::string& what) const {
    return {400, "JSON parse error: " + what, "Invalid JSON format"};
  }
  virtual size_t MaxValues() const { return 10000; }  // each takes fifty times the memory of its shortest text

  static std::string CreateSuccessResponse(HttpResponse& response);
  template <class T> static std::string CreateSuccessResponse(HttpResponse& response, const T& data) {
    response.StatusCode = 200;
    return engine::Save(data, engine::PlainFormat);
  }
  const Encryption::IEncryptionService* EncryptionService() const { return m_EncryptionService; }

 private:
  engine::JsonValue ParseRequest(const Request& request) const;
  Request ConvertToRequest(const std::string& body) const;
  const Encryption::IEncryptionService* m_EncryptionService = nullptr;
};

struct ServiceOptions {
  uint16_t Port = 0;
  bool LoopbackOnly = false;
  bool AnyOrigin = false;  // pages may call it
  int Workers = 4;
  size_t MaxBody = 1024 * 1024;  // thirty times a full save
};

class HttpServiceServer {
 public:
  // The public domain leads to the service under this prefix, and takes it off.
  static constexpr std::string_view SERVICE_PREFIX = "/service";

  explicit HttpServiceServer(const ServiceOptions& options);  // answers at once; a fault is logged
  bool IsListening() const { return m_Listener != nullptr; }
  uint16_t Port() const { return m_Listener ? m_Listener->Port() : 0; }
  void Dispose() { m_Listener.reset(); }  // after what was accepted is answered

  // The sockets ask Judge about each request as soon as its head is there, and if that gives no answer, Handle with the
  // whole body.
  std::optional<engine::HttpReply> Judge(const engine::HttpHead& head) const;
  engine::HttpReply Handle(const engine::HttpHead& head, const std::string& body) const;

 private:
  template <class Handler> void Register() { Register(Handler::Route, std::make_unique<Handler>()); }
  void Register(const RequestAttribute& route, std::unique_ptr<BaseRequestHandler> handler);
  void RegisterHandlers();

  struct Served {
    std::string_view Name;
    std::unique_ptr<BaseRequestHandler> Handler;
  };
  std::map<std::string, Served, std::less<>> m_Handlers;  // by path
  std::unique_ptr<engine::HttpServer> m_Listener;
};

}  // namespace Drav::ServiceServer
