#pragma once
// How the client reaches its game server's HTTP service: enciphered JSON both ways. Every failure ends in an empty
// answer after one line in the log, so callers only test for success.
//
//   auto time = co_await ServiceServerClient::GetEncryptAsync<ServerTimeResponse>("/servertime");
#include <optional>
#include <string>
#include <vector>

#include "engine/loop/task.h"
#include "engine/types/document.h"

namespace Drav::ServiceServer::Client {

enum class RequestResult { InProgress, Success, ConnectionError, ProtocolError, DataProcessingError };

struct Response {
  std::string Text;
  RequestResult Result = RequestResult::InProgress;
  bool IsUnknownPath = false;  // the server is of another version
  bool IsRefused = false;      // the server won't take the request, however often it is sent
  bool IsSuccess() const { return Result == RequestResult::Success; }
};

// The answer as a record; nothing for a failure, an empty text, a literal null or a text that doesn't fit. In the last
// case it logs `log`, where {0} is the result, {1} the text and {2} the fault.
template <class T> std::optional<T> ReadAnswer(const Response& response, std::string_view log);
void LogReadFault(std::string_view log, const Response& response, std::string_view fault);

class ServiceServerClient {
 public:
  static inline bool HasOtherKey = false;  // the server's last answer was enciphered with another key than ours

  static engine::Task<Response> GetAsync(std::string url);  // plain, any URL
  static engine::Task<Response> GetEncryptedAsync(std::string path);
  static engine::Task<Response> PostEncryptAsync(std::string path, std::string json);
  template <class R> static engine::Task<Response> PostEncryptAsync(std::string path, const R& requestData) {
    return PostEncryptAsync(std::move(path), engine::Save(requestData, engine::PlainFormat));
  }

  template <class T> static engine::Task<std::optional<T>> GetAsync(std::string url) {
    Response response = co_await GetAsync(std::move(url));
    co_return ReadAnswer<T>(response, "[ServiceServerClient] GET request failed result: {0}, text: {1}, error: {2}");
  }
  template <class T> static engine::Task<std::optional<T>> GetEncryptAsync(std::string path) {
    Response response = co_await GetEncryptedAsync(std::move(path));
    co_return ReadAnswer<T>(response, "[ServiceServerClient] GET Encrypted Exception: {2}");
  }
  template <class T, class R> static engine::Task<std::optional<T>> PostEncryptAsync(std::string path, R requestData) {
    Response response = co_await PostEncryptAsync(std::move(path), requestData);
    co_return ReadAnswer<T>(response, "[ServiceServerClient] POST Exception: {2}");
  }
};

// The game server's own requests, to the chat server.
class ServiceServer {
 public:
  static std::vector<std::pair<std::string, std::string>> Headers();  // with the secret that both servers know
  static engine::Task<Response> GetAsync(std::string url);
  template <class T> static engine::Task<std::optional<T>> GetAsync(std::string url) {
    Response response = co_await GetAsync(std::move(url));
    co_return ReadAnswer<T>(response, "[ServiceServer] GET request failed result: {0}, text: {1}, error: {2}");
  }
};

template <class T> std::optional<T> ReadAnswer(const Response& response, std::string_view log) {
  if (!response.IsSuccess() || response.Text.empty()) return {};
  engine::Problem problem;
  std::optional<engine::JsonValue> json = engine::ParseJson(response.Text, &problem);
  if (json && json->IsNull()) return {};
  T value{};
  if (json && engine::FromJson(value, *json, engine::PlainFormat)) return value;
  LogReadFault(log, response, json ? "the answer has another form" : problem.What);
  return {};
}

}  // namespace Drav::ServiceServer::Client

namespace Drav::ServiceServer {
using Client::RequestResult;
using Client::Response;
using Client::ServiceServerClient;
}  // namespace Drav::ServiceServer
