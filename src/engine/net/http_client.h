#pragma once
// Requests to web servers. They run in the background. A task that awaits one continues in a frame.
//
//   HttpAnswer answer = co_await Fetch({.Url = "https://example.org/list"});
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/loop/task.h"
#include "engine/types/type.h"

namespace engine {

struct HttpRequest {
  std::string Url, Method = "GET", Body;
  std::vector<std::pair<std::string, std::string>> Headers;
};

enum class HttpResult : uint8_t { InProgress, Success, ConnectionError, ProtocolError, DataProcessingError };
ENUM(HttpResult, InProgress, Success, ConnectionError, ProtocolError, DataProcessingError)

struct HttpAnswer {
  HttpResult Result = HttpResult::ConnectionError;  // a status from 400 is a ProtocolError
  int Status = 0;
  std::string Body, Error;
};

// Never fails by an exception. Gives up after 10 seconds without a connection or 20 without progress.
Task<HttpAnswer> Fetch(HttpRequest request);

// Certificates are checked against the system's authorities and this file's, for servers with a certificate of their
// own. To be called before the first connection.
void TrustAuthority(const std::string& pemFile);

struct Url {  // http, https, ws or wss
  bool Secure = false;
  std::string Host, Port, Target;
  std::string Authority() const;  // host, and the port unless it is the usual one
};
bool ParseUrl(std::string_view text, Url& url);
std::string UrlEncoded(std::string_view text);  // as a part of a path, or a query's value
std::string UrlDecoded(std::string_view text);
std::string QueryValue(std::string_view target, std::string_view name);  // decoded; "" when there is none

}  // namespace engine
