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
  bool IsEmpty() const { return !Body || Body->empty(); }
};
struct HttpResponse {
  int StatusCode = 200;
  bool IsEncrypted = false;  // the text that the handler gives is enciphered already
};

struct RequestAttribute {
  std::string_view AbsolutePath;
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

  engine::HttpReply Execute(const std::string& body);
  void SetEncryptionService(const Encryption::IEncryptionService* service) { m_EncryptionService = service; }
  static std::string CreateErrorResponse(HttpResponse& response, int statusCode, std::string_view error);

 protected:
  static std::string CreateSuccessResponse(HttpResponse& response);
  template <class T> static std::string CreateSuccessResponse(HttpResponse& response, const T& data) {
    response.StatusCode = 200;
    return engine::Save(data, engine::PlainFormat);
  }
  const Encryption::IEncryptionService* EncryptionService() const { return m_EncryptionService; }

 private:
  Request ConvertToRequest(const std::string& body) const;
  const Encryption::IEncryptionService* m_EncryptionService = nullptr;
};

struct ServiceOptions {
  uint16_t Port = 0;
  bool LoopbackOnly = false;
  int Workers = 4;
};

class HttpServiceServer {
 public:
  // The public domain leads to the service under this prefix, and takes it off.
  static constexpr std::string_view SERVICE_PREFIX = "/service";

  explicit HttpServiceServer(const ServiceOptions& options);  // answers at once; a fault is logged
  bool IsListening() const { return m_Listener != nullptr; }
  uint16_t Port() const { return m_Listener ? m_Listener->Port() : 0; }
  void Dispose() { m_Listener.reset(); }  // after what was accepted is answered

 private:
  template <class Handler> void Register() { Register(Handler::Route, std::make_unique<Handler>()); }
  void Register(const RequestAttribute& route, std::unique_ptr<BaseRequestHandler> handler);
  void RegisterHandlers();
  std::optional<engine::HttpReply> Judge(const engine::HttpHead& head) const;
  engine::HttpReply Handle(const engine::HttpHead& head, const std::string& body) const;

  std::map<std::string, std::unique_ptr<BaseRequestHandler>, std::less<>> _handlers;  // by path
  std::unique_ptr<engine::HttpServer> m_Listener;
};

}  // namespace Drav::ServiceServer
