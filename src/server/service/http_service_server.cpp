/*
 * Finds the handler for a request's path and turns its result into a reply. The listener first
 * calls Judge with the head alone, and if that gives no answer, Handle with the body. Handle runs
 * Execute, which deciphers the body, lets the handler work and enciphers the text. The map of
 * handlers is filled before the listener starts and not changed later, so threads read it without
 * a lock. The handlers themselves are shared between threads, so one that keeps state has to guard
 * it.
 */
#include "server/service/http_service_server.h"

#include "engine/core/log.h"
#include "engine/net/seats.h"
#include "engine/text/unicode.h"
#include "net/service/read_json.h"
#include "net/wire/network_logger.h"
#include "server/service/clan_handlers.h"
#include "server/service/room_handlers.h"
#include "server/service/save_handlers.h"

namespace Drav::ServiceServer {

using Multiplayer::Common::NetworkLogger;

// A RefusedRequest ends here: Log goes to the server's log and Error to the client. Other
// exceptions pass on to Handle, which answers 500 with no text.
engine::HttpReply BaseRequestHandler::Execute(const engine::HttpHead& head, const std::string& body,
                                              std::string_view name) {
  HttpResponse response;
  std::string text;
  try {
    Request request = ConvertToRequest(body);
    // SetSaves charges the growth of saves to this address.
    request.Address = engine::Seats::AddressBehind(head.Remote, head.Header("X-Forwarded-For"));
    text = ProcessRequest(request, response);
  } catch (const RefusedRequest& refused) {
    NetworkLogger::LogError("[{}] {}", name, refused.Log);
    text = CreateErrorResponse(response, refused.Status, refused.Error);
  }
  // Error texts come through here as well, so a client deciphers refusals and successes alike.
  // IsEncrypted marks a text that the handler has already enciphered, as CTGetEventData does.
  if (m_EncryptionService && IsEncryptResponse() && !response.IsEncrypted && !engine::IsBlank(text))
    text = m_EncryptionService->Encrypt(text);
  return {response.StatusCode, std::move(text), std::move(response.IsStored)};
}

engine::JsonValue BaseRequestHandler::ParseRequest(const Request& request) const {
  if (request.IsEmpty()) throw RefusedRequest{400, "Empty request body", "Empty request body"};
  // The values are counted in the raw text, before ParseJson builds a tree that takes far more
  // memory than the text.
  if (!HasAtMostValues(*request.Body, MaxValues())) throw Malformed("too many values");
  engine::Problem problem;
  std::optional<engine::JsonValue> json = engine::ParseJson(*request.Body, &problem);
  if (!json) throw Malformed(problem.What);
  // The body "null" is valid JSON and passes the parser, but holds no record.
  if (json->IsNull()) throw RefusedRequest{400, "Invalid request data", "Invalid request data"};
  return std::move(*json);
}

Request BaseRequestHandler::ConvertToRequest(const std::string& body) const {
  if (!m_EncryptionService || !IsEncryptRequest() || engine::IsBlank(body)) return {body};
  std::string text;
  try {
    text = m_EncryptionService->Decrypt(body);
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[BaseRequestHandler] Error converting to request: {}", error.what());
    // A request without a body lets handlers that don't read it go on. For the others ParseRequest
    // answers 400 "Empty request body".
    return {};
  }
  // The text is longer than the body only if broken characters were replaced. Then more would be stored than a request
  // may hold.
  if (text.size() > body.size()) throw Malformed("most of it isn't UTF-8");
  return {std::move(text)};
}

// Sets the status and returns the text, for example {"error":"Not counted"}. WriteJsonString adds
// the quotes and escapes, which matters as some errors carry an exception's text.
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

void HttpServiceServer::RegisterHandlers() {
  Register<Ping>();
  Register<GetServerTime>();
  Register<WhoIsThere>();
  Register<GetSaves>();
  Register<SetSaves>();
  Register<CTAddScore>();
  Register<CTGetEventData>();
  Register<ChatTransactionHandler>();
  Register<ClansListChangeHandler>();
  Register<RoomKickHandler>();
}

// The first handler of a path stays; a later one is dropped with a warning. All get the same
// encryption service, and their IsEncryptRequest and IsEncryptResponse decide whether it is used.
void HttpServiceServer::Register(const RequestAttribute& route, std::unique_ptr<BaseRequestHandler> handler) {
  handler->SetEncryptionService(&Encryption::EncryptionService::Default());
  if (!m_Handlers.try_emplace(std::string(route.AbsolutePath), route.Name, std::move(handler)).second)
    engine::LogWarning("[RestServer] Duplicate handler for {} detected.", route.AbsolutePath);
}

HttpServiceServer::HttpServiceServer(const ServiceOptions& options) {
  // Must come before Start, as requests may arrive as soon as the listener runs.
  RegisterHandlers();
  engine::HttpServerOptions listen;
  listen.Port = options.Port;
  listen.LoopbackOnly = options.LoopbackOnly;
  listen.AnyOrigin = options.AnyOrigin;
  listen.Workers = options.Workers;
  listen.MaxBody = options.MaxBody;
  std::string error;
  // The callbacks hold this, so the object must stay where it is while the listener lives.
  // m_Listener is declared after m_Handlers and is therefore destroyed first, before the handlers
  // it calls.
  m_Listener = engine::HttpServer::Start(
      listen, [this](const engine::HttpHead& head) { return Judge(head); },
      [this](const engine::HttpHead& head, const std::string& body) { return Handle(head, body); }, error);
  if (!m_Listener) engine::LogError("[RestServer] {}", error);
}

// Checks path, method and permission in this order, giving 404, 405 or 403. No value means that
// the request is accepted and its body is wanted.
std::optional<engine::HttpReply> HttpServiceServer::Judge(const engine::HttpHead& head) const {
  auto found = m_Handlers.find(head.Path);
  if (found == m_Handlers.end()) return engine::HttpReply{404};
  if (!found->second.Handler->IsTargetMethod(head.Method)) {
    engine::LogWarning("[RestServer] Method not allowed: {}", head.Path);  // the method may be any text
    return engine::HttpReply{405};
  }
  if (!found->second.Handler->IsAllowed(head)) {
    engine::LogWarning("[RestServer] Refused: {} {} from {}", head.Method, head.Path, head.Remote);
    return engine::HttpReply{403};
  }
  if (found->second.Handler->IsInstant()) return Handle(head, "");
  return std::nullopt;
}

engine::HttpReply HttpServiceServer::Handle(const engine::HttpHead& head, const std::string& body) const {
  try {
    // Relies on Judge, which has already answered 404 to paths that aren't in the map.
    const Served& served = m_Handlers.find(head.Path)->second;
    return served.Handler->Execute(head, body, served.Name);
  } catch (...) {
    engine::LogError("[RestServer] Handler exception: {}", engine::CurrentError());
    return {500, ""};
  }
}

}  // namespace Drav::ServiceServer
