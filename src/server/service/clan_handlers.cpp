#include "server/service/clan_handlers.h"

#include <stdexcept>

#include "engine/core/log.h"
#include "engine/net/main_calls.h"
#include "engine/platform/options.h"
#include "engine/text/unicode.h"
#include "net/service/network_config.h"
#include "net/wire/network_logger.h"
#include "server/clans/clan_manager.h"
#include "server/clans/running_tournament.h"

namespace Drav::ServiceServer {

using Multiplayer::Common::NetworkLogger;
using Network::Server::Clans::ClanManager;
using Network::Server::Clans::ServerClanView;
using Network::Server::Clans::Tournaments::ITournamentManager;

DESCRIBE(TransactionRequest) { FIELDS(UserId, Type, Metadata); }
DESCRIBE(ClanUpgradeMetadata) { FIELDS(Xp); }

// ---- The tournament ----

std::string CTAddScore::ProcessRequest(const Request& request, HttpResponse& response) {
  auto refuse = [&](std::string_view log, std::string_view error) {
    NetworkLogger::LogError("[CTAddScore] {}", log);
    return CreateErrorResponse(response, 400, error);
  };
  if (request.IsEmpty()) return refuse("Empty request body", "Empty request body");
  engine::Problem problem;
  std::optional<engine::JsonValue> json = engine::ParseJson(*request.Body, &problem);
  if (!json) return refuse("JSON parse error: " + problem.What, "Invalid JSON format");
  CTAddScoreRequest score;
  engine::FieldReader reader("the request", engine::PlainFormat);
  if (!json->IsNull() && !reader.Read(score, *json))
    return refuse("JSON parse error: " + reader.Problems.front().What, "Invalid JSON format");
  if (!score.IsValid()) return refuse("Invalid request data", "Invalid request data");

  auto add = [&] {
    ITournamentManager* tournament = ITournamentManager::Current;
    ClanManager* clans = ClanManager::Current;
    if (!tournament || !clans) return false;
    const ServerClanView* clan = clans->TryGetClanById(score.ClanId);
    if (clan && clan->HasMember(score.ExtId))
      tournament->AddScore(score.ClanId, score.EventId, score.Score);
    else
      NetworkLogger::LogWarning("[CTAddScore] Not counted: the clan doesn't list this player");
    return true;
  };
  try {
    if (engine::CallMain(add).value_or(false)) return CreateSuccessResponse(response);
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[CTAddScore] Internal error: {}", error.what());
    return CreateErrorResponse(response, 500, "Internal server error");
  }
  NetworkLogger::LogError("[CTAddScore] Failed to add score canAdd: False");
  return CreateErrorResponse(response, 500, "Failed execute");
}

std::string CTGetEventData::ProcessRequest(const Request&, HttpResponse& response) {
  std::lock_guard lock(m_Mutex);
  uint64_t revision = ITournamentManager::Revision;
  response.IsEncrypted = EncryptionService() != nullptr;
  if (revision == m_Revision) return m_Answer;
  auto read = [] {
    ITournamentManager* tournament = ITournamentManager::Current;
    if (!tournament) return std::string();
    auto data = tournament->GetEventData();
    return data ? engine::Save(*data, engine::PlainFormat) : "null";
  };
  auto fail = [&](std::string_view error) {
    response.IsEncrypted = false;
    return CreateErrorResponse(response, 500, error);
  };
  std::string answer;
  try {
    answer = engine::CallMain(read).value_or("");
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[CTGetData] Exception: {}", error.what());
    return fail("Unknown error");
  }
  if (answer.empty()) return fail("Failed to execute request");
  m_Answer = EncryptionService() ? EncryptionService()->Encrypt(answer) : answer;
  m_Revision = revision;
  return m_Answer;
}

// ---- The chat server ----

bool ChatServerHandler::IsAllowed(const engine::HttpHead& head) const {
  // Behind a proxy every request comes from a near address, so an address only counts where no proxy leads to.
  const std::string& secret = engine::options.Text("chat-secret");
  if (!secret.empty() && head.Header("X-Chat-Secret") == secret) return true;
  return head.Port == engine::options.Number("chat-events-port") && head.Remote == engine::options.Text("chat-address");
}

bool TransactionRequest::IsValid() const { return !engine::IsBlank(UserId) && !engine::IsBlank(Type); }

namespace {

class ClanCreateCommand final : public ITransactionCommand {  // the client pays
 public:
  explicit ClanCreateCommand(std::string userId) : m_UserId(std::move(userId)) {}
  const std::string& UserId() const override { return m_UserId; }
  bool ExecuteAsync() override { return true; }

 private:
  std::string m_UserId;
};

class ClanUpgradeCommand final : public ITransactionCommand {
 public:
  ClanUpgradeCommand(std::string userId, std::optional<ClanUpgradeMetadata> metadata)
      : m_UserId(std::move(userId)), m_Metadata(metadata) {}
  const std::string& UserId() const override { return m_UserId; }
  bool ExecuteAsync() override { return m_Metadata && m_Metadata->Xp > 0; }

 private:
  std::string m_UserId;
  std::optional<ClanUpgradeMetadata> m_Metadata;
};

template <class T> T ReadOrThrow(const engine::JsonValue& json) {
  T value{};
  engine::FieldReader reader("the request", engine::PlainFormat);
  if (!reader.Read(value, json)) throw std::invalid_argument(reader.Problems.front().What);
  return value;
}
engine::JsonValue ParseOrThrow(const std::string& text) {
  engine::Problem problem;
  std::optional<engine::JsonValue> json = engine::ParseJson(text, &problem);
  return json ? std::move(*json) : throw std::invalid_argument(problem.What);
}

}  // namespace

std::unique_ptr<ITransactionCommand> TransactionFactory::Create(const TransactionRequest& request) {
  if (request.Type == "CLAN_CREATE") return std::make_unique<ClanCreateCommand>(request.UserId);
  if (request.Type != "CLAN_UPGRADE") throw std::invalid_argument("Unknown transaction type: " + request.Type);
  std::optional<ClanUpgradeMetadata> metadata;
  if (!request.Metadata.IsNull()) metadata = ReadOrThrow<ClanUpgradeMetadata>(request.Metadata);
  return std::make_unique<ClanUpgradeCommand>(request.UserId, metadata);
}

static constexpr const char* s_ChatSuccess = R"({"success":true})";

std::string ChatTransactionHandler::ProcessRequest(const Request& request, HttpResponse& response) {
  auto refuse = [&](std::string_view log, std::string_view error) {
    NetworkLogger::LogError("[ChatTransactionHandler] {}", log);
    return CreateErrorResponse(response, 400, error);
  };
  if (request.IsEmpty()) return refuse("Empty request body", "Empty request body");
  try {
    engine::JsonValue json = ParseOrThrow(*request.Body);
    TransactionRequest transaction;
    if (!json.IsNull()) transaction = ReadOrThrow<TransactionRequest>(json);
    if (!transaction.IsValid()) return refuse("Invalid request data", "Invalid request data");
    if (TransactionFactory::Create(transaction)->ExecuteAsync()) return s_ChatSuccess;
    return refuse("Transaction execution failed: " + transaction.ToDebugString(), "Transaction execution failed");
  } catch (const std::exception& error) {
    return refuse(fmt::format("Exception: {}", error.what()), error.what());
  }
}

std::string Handlers::Chat::Clans::ClansListChangeHandler::ProcessRequest(const Request& request,
                                                                          HttpResponse& response) {
  using Network::Server::Clans::ClanRecord;
  using Network::Server::Clans::ProviderEvents::ChatServerClanProviderEvents;
  auto refuse = [&](std::string_view log, std::string_view error) {
    NetworkLogger::LogError("[ClansListChangeHandler] {}", log);
    return CreateErrorResponse(response, 400, error);
  };
  if (request.IsEmpty()) return refuse("Empty request body", "Empty request body");
  try {
    engine::JsonValue json = ParseOrThrow(*request.Body);
    if (json.IsNull()) return refuse("Invalid request data", "Invalid request data");
    auto clans = ReadOrThrow<std::vector<ClanRecord>>(json);
    if (clans.empty()) NetworkLogger::LogWarning("[ClansListChangeHandler] Empty clans list");
    std::vector<ServerClanView> views;
    views.reserve(clans.size());
    for (ClanRecord& clan : clans) views.emplace_back(std::move(clan));
    if (!ChatServerClanProviderEvents::OnClansReceivedHandlerAsync(views))
      throw std::runtime_error("the server is busy");
    return s_ChatSuccess;
  } catch (const std::exception& error) {
    return refuse(fmt::format("Exception: {}", error.what()), error.what());
  }
}

}  // namespace Drav::ServiceServer
