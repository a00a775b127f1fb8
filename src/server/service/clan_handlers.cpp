/*
 * Answers two routes for players, which add tournament scores and read the running event, and two
 * for the chat server, which validate transactions and take in the clan list. Handlers run on
 * worker threads, so the player routes touch the tournament and clan managers only inside
 * functions handed to engine::CallMain. They bring the outcome back in captured locals. The chat
 * routes pass ChatServerHandler::IsAllowed before their body is read. A refusal is mostly thrown
 * as RefusedRequest, which BaseRequestHandler::Execute turns into an error reply.
 */
#include "server/service/clan_handlers.h"

#include <stdexcept>

#include "engine/core/log.h"
#include "engine/net/main_calls.h"
#include "engine/net/token.h"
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

// Two flags keep three outcomes apart. add returns false if the managers aren't ready, which gives
// 503. isCounted tells whether the score was taken: 200 if so, 409 if the server could decide but
// didn't count it.
std::string CTAddScore::ProcessRequest(const Request& request, HttpResponse& response) {
  const auto score = ReadRequest<CTAddScoreRequest>(request);
  bool isCounted = false;
  auto add = [&] {
    ITournamentManager* tournament = ITournamentManager::Current;
    ClanManager* clans = ClanManager::Current;
    if (!tournament || !clans || clans->Clans().empty()) return false;  // the server has only just started
    const ServerClanView* clan = clans->TryGetClanById(score.ClanId);
    if (clan && clan->HasMember(score.ExtId))
      isCounted = tournament->AddScoreOnce(score.ExtId, score.Id, score.ClanId, score.EventId, score.Score);
    else
      NetworkLogger::LogWarning("[CTAddScore] Not counted: the clan doesn't list this player");
    // number is Counted as it stands right after this add, still inside the main call. If it is 7,
    // IsStored answers false while Stored is 6 and true from 7 on. A score that wasn't counted
    // leaves IsStored unset.
    if (isCounted)
      response.IsStored = [number = ITournamentManager::Counted.load()] {
        return ITournamentManager::Stored >= number;
      };
    return true;
  };
  try {
    // RefusedRequest doesn't derive from std::exception, so this 503 passes the catch below and
    // reaches Execute unchanged. A call that brings no value counts as not ready.
    if (!engine::CallMain(add).value_or(false))
      throw RefusedRequest{503, "Failed to add score canAdd: False", "Failed execute"};
  } catch (const std::exception& error) {
    throw RefusedRequest{500, fmt::format("Internal error: {}", error.what()), "Internal server error"};
  }
  // The 409 is returned, not thrown, so Execute writes no error line for it.
  return isCounted ? CreateSuccessResponse(response) : CreateErrorResponse(response, 409, "Not counted");
}

// Without an event the text is the JSON literal null. Otherwise the event is saved, parsed again
// and changed as JSON, so the event itself keeps its IsReleased values.
static std::string EventText(const std::optional<Network::Server::Clans::Tournaments::ClanEventData>& event) {
  if (!event) return "null";
  engine::JsonValue json = *engine::ParseJson(engine::Save(*event, engine::PlainFormat));
  engine::JsonValue entries = json["Entries"];
  for (engine::JsonValue& entry : entries.Items()) entry.Set("IsReleased", false);  // as in every event that runs
  json.Set("Entries", std::move(entries));
  return engine::WriteJson(json);
}

// The answer is rebuilt only when the revision has changed. The lock is held during the main call
// too, so players who ask meanwhile wait and then find the finished answer instead of each
// building their own.
std::string CTGetEventData::ProcessRequest(const Request&, HttpResponse& response) {
  std::lock_guard lock(m_Mutex);
  // The revision is read before the data. If it goes from 5 to 6 in between, the answer is kept
  // under 5, and the next request sees 6 and builds it again. Read afterwards, it could mark old
  // data as current.
  if (uint64_t revision = ITournamentManager::Revision; revision != m_Revision) {
    std::optional<Network::Server::Clans::Tournaments::ClanEventData> event;
    auto read = [&] {
      if (ITournamentManager::Current) event = ITournamentManager::Current->GetEventData();
      return ITournamentManager::Current != nullptr;
    };
    try {
      if (!engine::CallMain(read).value_or(false))
        return CreateErrorResponse(response, 500, "Failed to execute request");
    } catch (const std::exception& error) {
      throw RefusedRequest{500, fmt::format("Exception: {}", error.what()), "Unknown error"};
    }
    // The text is enciphered once per revision and kept in that form. IsEncrypted below stops
    // Execute from enciphering it a second time.
    m_Answer = EncryptionService() ? EncryptionService()->Encrypt(EventText(event)) : EventText(event);
    // Set last, so a failed read or encryption leaves the old revision and the next request tries
    // again.
    m_Revision = revision;
  }
  response.IsEncrypted = EncryptionService() != nullptr;
  return m_Answer;
}

bool ChatServerHandler::IsAllowed(const engine::HttpHead& head) const {
  const std::string& secret = engine::options.Text("chat-secret");
  // Where a secret is set, it alone decides, and the checks of origin, port and address below
  // aren't reached.
  if (!secret.empty()) return engine::Fingerprint(head.Header("X-Chat-Secret")) == engine::Fingerprint(secret);
  // A proxy on this machine makes strangers look near. So an address counts only on the port that no proxy leads to.
  if (!head.Header("Origin").empty()) return false;  // a page in a browser on the chat's machine
  return head.Port == engine::options.Number("chat-events-port") && head.Remote == engine::options.Text("chat-address");
}

// ReadRequest finds this method by itself and answers 400 if it returns false. Metadata isn't
// checked here, as only some types need it.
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

// Approves an upgrade only if metadata came with it and Xp is above 0. Missing metadata is thus a
// refusal, not an exception.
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

// Does what ReadRequest does for a whole body, but for a value inside one. It throws
// std::invalid_argument, which ChatTransactionHandler turns into a 400.
template <class T> T ReadOrThrow(const engine::JsonValue& json) {
  T value{};
  engine::FieldReader reader("the request", engine::PlainFormat);
  if (!reader.Read(value, json)) throw std::invalid_argument(reader.Problems.front().What);
  return value;
}

}  // namespace

std::unique_ptr<ITransactionCommand> TransactionFactory::Create(const TransactionRequest& request) {
  if (request.Type == "CLAN_CREATE") return std::make_unique<ClanCreateCommand>(request.UserId);
  if (request.Type != "CLAN_UPGRADE") throw std::invalid_argument("Unknown transaction type: " + request.Type);
  std::optional<ClanUpgradeMetadata> metadata;
  // Null metadata leaves the optional empty, and the command then refuses. Metadata of a wrong
  // form throws here instead.
  if (!request.Metadata.IsNull()) metadata = ReadOrThrow<ClanUpgradeMetadata>(request.Metadata);
  return std::make_unique<ClanUpgradeCommand>(request.UserId, metadata);
}

static constexpr const char* s_ChatSuccess = R"({"success":true})";

std::string ChatTransactionHandler::ProcessRequest(const Request& request, HttpResponse&) {
  const auto transaction = ReadRequest<TransactionRequest>(request);
  try {
    // Exceptions from the factory or the command become Malformed with their own text. A plain
    // false goes on to the throw below, outside the try, with the whole transaction in the log.
    if (TransactionFactory::Create(transaction)->ExecuteAsync()) return s_ChatSuccess;
  } catch (const std::exception& error) {
    throw Malformed(error.what());
  }
  throw RefusedRequest{400, "Transaction execution failed: " + transaction.ToDebugString(),
                       "Transaction execution failed"};
}

std::string Handlers::Chat::Clans::ClansListChangeHandler::ProcessRequest(const Request& request, HttpResponse&) {
  using Network::Server::Clans::ClanRecord;
  using Network::Server::Clans::ProviderEvents::ChatServerClanProviderEvents;
  // ChatServerHandler lifts the limit on values from 10000 to 1000000, so the list may be a
  // hundred times larger than an ordinary request.
  auto clans = ReadRequest<std::vector<ClanRecord>>(request);
  std::vector<ServerClanView> views;
  views.reserve(clans.size());
  // Each record is moved into its view, so clans must not be read after this loop.
  for (ClanRecord& clan : clans) views.emplace_back(std::move(clan));
  try {
    if (ChatServerClanProviderEvents::OnClansReceivedHandlerAsync(views)) return s_ChatSuccess;
  } catch (const std::exception& error) {
    throw Malformed(error.what());
  }
  throw Malformed("the server is busy");
}

}  // namespace Drav::ServiceServer
