#pragma once
// The routes about clans. Two serve players in the weekly tournament, two the chat server, which keeps the clans.
#include <mutex>

#include "net/service/service_records.h"
#include "server/service/http_service_server.h"

namespace Drav::ServiceServer {

class CTAddScore final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/ctaddscore", "CTAddScore"};
  bool IsTargetMethod(std::string_view method) const override { return method == "POST"; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

class CTGetEventData final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/ctgeteventdata", "CTGetData"};
  bool IsTargetMethod(std::string_view method) const override { return method == "GET"; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;

 private:
  std::mutex m_Mutex;  // every player asks at the same second, so the finished answer is kept
  uint64_t m_Revision = 0;
  std::string m_Answer;
};

// Takes requests of the chat server alone: by its secret or, where there is none, from its address on the port made for
// it.
class ChatServerHandler : public BaseRequestHandler {
 public:
  bool IsEncryptRequest() const override { return false; }
  bool IsEncryptResponse() const override { return false; }
  bool IsTargetMethod(std::string_view method) const override { return method == "POST"; }
  bool IsAllowed(const engine::HttpHead& head) const override;

 protected:
  RefusedRequest Malformed(const std::string& what) const override { return {400, "Exception: " + what, what}; }
  size_t MaxValues() const override { return 1000000; }
};

struct TransactionRequest {
  CLASS(TransactionRequest, void)
  std::string UserId, Type;
  engine::JsonValue Metadata;
  bool IsValid() const;
  std::string ToDebugString() const { return engine::Save(*this, {.Omit = engine::Omit::Nothing, .Indented = true}); }
};

struct ClanUpgradeMetadata {
  CLASS(ClanUpgradeMetadata, void)
  int32_t Xp = 0;
};

struct ITransactionCommand {
  virtual ~ITransactionCommand() = default;
  virtual const std::string& UserId() const = 0;
  virtual bool ExecuteAsync() = 0;  // true approves
};

class TransactionFactory {
 public:
  static std::unique_ptr<ITransactionCommand> Create(const TransactionRequest& request);  // throws for other types
};

class ChatTransactionHandler final : public ChatServerHandler {
 public:
  static constexpr RequestAttribute Route{"/validate-transaction", "ChatTransactionHandler"};
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

}  // namespace Drav::ServiceServer

namespace Drav::ServiceServer::Handlers::Chat::Clans {

class ClansListChangeHandler final : public ChatServerHandler {
 public:
  static constexpr RequestAttribute Route{"/clanlist", "ClansListChangeHandler"};
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

}  // namespace Drav::ServiceServer::Handlers::Chat::Clans

namespace Drav::ServiceServer {
using Handlers::Chat::Clans::ClansListChangeHandler;
}
