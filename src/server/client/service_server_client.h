#pragma once
// How the client reaches its game server's HTTP service: enciphered JSON both ways. Every failure ends in an empty
// answer after one line in the log, so callers only test for success.
#include <optional>
#include <string>

#include "engine/loop/task.h"
#include "engine/types/type.h"

namespace Drav::ServiceServer {

enum class RequestResult { InProgress, Success, ConnectionError, ProtocolError, DataProcessingError };

struct Response {
  std::string Text;
  RequestResult Result = RequestResult::InProgress;
  bool IsSuccess() const { return Result == RequestResult::Success; }
};

class ServiceServerClient {
 public:
  static engine::Task<Response> GetAsync(std::string url);  // plain, any URL
  static engine::Task<Response> GetEncryptedAsync(std::string path);
  static engine::Task<Response> PostEncryptAsync(std::string path, std::string json);
};

}  // namespace Drav::ServiceServer
