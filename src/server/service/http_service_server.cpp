#include "server/service/http_service_server.h"

#include "engine/core/log.h"
#include "engine/text/unicode.h"
#include "net/wire/network_logger.h"
#include "server/service/clan_handlers.h"
#include "server/service/save_handlers.h"

namespace Drav::ServiceServer {

using Multiplayer::Common::NetworkLogger;

// ---- Handlers ----

engine::HttpReply BaseRequestHandler::Execute(const std::string& body) {
  HttpResponse response;
  std::string text = ProcessRequest(ConvertToRequest(body), response);
  if (m_EncryptionService && IsEncryptResponse() && !response.IsEncrypted && !engine::IsBlank(text))
    text = m_EncryptionService->Encrypt(text);
  return {response.StatusCode, std::move(text)};
}

Request BaseRequestHandler::ConvertToRequest(const std::string& body) const {
  if (!m_EncryptionService || !IsEncryptRequest() || engine::IsBlank(body)) return {body};
  try {
    return {m_EncryptionService->Decrypt(body)};
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[BaseRequestHandler] Error converting to request: {}", error.what());
    return {};
  }
}

std::string BaseRequestHandler::CreateErrorResponse(HttpResponse& response, int statusCode, std::string_view error) {
  response.StatusCode = statusCode;
  std::string text = "{\"error\":";
  engine::WriteJsonString(text, error);
  return text + "}";
}
std::string BaseRequestHandler::CreateSuccessResponse(HttpResponse& response) {
  response.StatusCode = 200;
  return R"({"ok":true})";
}

// ---- The endpoint ----

void HttpServiceServer::RegisterHandlers() {
  Register<Ping>();
  Register<GetServerTime>();
  Register<GetSaves>();
  Register<SetSaves>();
  Register<CTAddScore>();
  Register<CTGetEventData>();
  Register<ChatTransactionHandler>();
  Register<ClansListChangeHandler>();
}

void HttpServiceServer::Register(const RequestAttribute& route, std::unique_ptr<BaseRequestHandler> handler) {
  handler->SetEncryptionService(&Encryption::EncryptionService::Default());
  if (!_handlers.try_emplace(std::string(route.AbsolutePath), std::move(handler)).second)
    engine::LogWarning("[RestServer] Duplicate handler for {} detected.", route.AbsolutePath);
}

HttpServiceServer::HttpServiceServer(const ServiceOptions& options) {
  RegisterHandlers();
  engine::HttpServerOptions listen;
  listen.Port = options.Port;
  listen.LoopbackOnly = options.LoopbackOnly;
  listen.Workers = options.Workers;
  std::string error;
  m_Listener = engine::HttpServer::Start(
      listen, [this](const engine::HttpHead& head) { return Judge(head); },
      [this](const engine::HttpHead& head, const std::string& body) { return Handle(head, body); }, error);
  if (!m_Listener) engine::LogError("[RestServer] {}", error);
}

std::optional<engine::HttpReply> HttpServiceServer::Judge(const engine::HttpHead& head) const {
  auto found = _handlers.find(head.Path);
  if (found == _handlers.end()) return engine::HttpReply{404};
  if (!found->second->IsTargetMethod(head.Method)) {
    engine::LogWarning("[RestServer] Method not allowed: {} {}", head.Method, head.Path);
    return engine::HttpReply{405};
  }
  if (!found->second->IsAllowed(head)) {
    engine::LogWarning("[RestServer] Refused: {} {} from {}", head.Method, head.Path, head.Remote);
    return engine::HttpReply{403};
  }
  if (found->second->IsInstant()) return Handle(head, "");
  return std::nullopt;
}

engine::HttpReply HttpServiceServer::Handle(const engine::HttpHead& head, const std::string& body) const {
  try {
    return _handlers.find(head.Path)->second->Execute(body);
  } catch (...) {
    engine::LogError("[RestServer] Handler exception: {}", engine::CurrentError());
    return {500, ""};
  }
}

}  // namespace Drav::ServiceServer
