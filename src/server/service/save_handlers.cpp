/*
 * Answers the sign of life, the clock and the question about the database, and loads and stores
 * cloud saves. Both save routes go the same way: ReadRequest parses the body, Proven compares its
 * token with the player it names, and only then is ServerUserSavesDatabase asked.
 * AnswerSaveRequest wraps all of this and turns exceptions into statuses. The checked tokens and
 * the growth budget are shared between worker threads, each under its own mutex.
 */
#include "server/service/save_handlers.h"

#include <chrono>
#include <ctime>
#include <mutex>
#include <stdexcept>
#include <unordered_map>

#include "engine/core/log.h"
#include "engine/net/token.h"
#include "engine/platform/options.h"
#include "net/service/version.h"
#include "server/data/server_user_saves_database.h"

namespace Drav::ServiceServer {

using Network::Client::Data::NetworkSaveUserData;
using Network::Server::Data::ServerUserSavesDatabase;

std::string Ping::ProcessRequest(const Request&, HttpResponse& response) { return CreateSuccessResponse(response); }

std::string GetServerTime::ProcessRequest(const Request&, HttpResponse&) {
  // Static, so Version() runs only on the first request. The doubled braces below are fmt's
  // escapes: time 1700000000 and version 5 give {"Timestamp":1700000000,"Version":5}.
  static const int64_t version = Version();
  return fmt::format(R"({{"Timestamp":{},"Version":{}}})", std::time(nullptr), version);  // Unix seconds
}

namespace {

// Throws instead of returning nothing, so a silent database gives 500 even during the token check,
// not a 403 that would blame the player's token.
engine::AccountKey Identity() {
  if (auto identity = Network::Server::ServerDatabase::Identity()) return *identity;
  throw RefusedRequest{500, "The database doesn't answer", "Internal server error"};
}

// The public keys of outside sign-in services that may vouch for their users. The setting separates them by commas.
const std::vector<std::string>& TrustedIssuers() {
  static const std::vector<std::string> issuers = [] {
    // Starts with one entry, so that back() is valid at the first character: "a,b" gives "a" and
    // "b". The setting is read once, so a later change needs a restart.
    std::vector<std::string> keys(1);
    for (char c : engine::options.Text("issuers")) {
      if (c == ',')
        keys.emplace_back();
      else
        keys.back().push_back(c);
    }
    return keys;
  }();
  return issuers;
}

// Anybody may know a player's id; only the player has the token. A client sends the same one for an hour, so it is
// checked once.
bool IsProven(const Network::Common::Data::SaveRequest& request) {
  static std::mutex mutex;
  static std::unordered_map<std::string, engine::TokenClaims> known;
  constexpr size_t longestToken = 512;
  // Checked before the lookup, so a longer text is neither verified nor kept as a key.
  if (!request.Token || request.Token->size() > longestToken) return false;
  int64_t now = std::time(nullptr);
  std::optional<engine::TokenClaims> claims;
  {
    // The lock covers only the lookup, and the claims are copied out. ReadToken then runs without
    // it, so other players don't wait for the check. Two threads may check the same new token at
    // once; emplace keeps the first result.
    std::lock_guard lock(mutex);
    auto found = known.find(*request.Token);
    if (found != known.end() && found->second.Expires >= now) claims = found->second;
  }
  if (!claims) {
    claims = engine::ReadToken(*request.Token, now, TrustedIssuers());
    if (!claims) return false;
    std::lock_guard lock(mutex);
    // Bounds the memory: the map grows to 20001 entries at most, and the next new token empties
    // it. That costs only a repeated check for each token still in use.
    if (known.size() > 20000) known.clear();
    known.emplace(*request.Token, *claims);
  }
  // A token that names a store counts only at the database with that id.
  if (!claims->Store.empty() && claims->Store != Identity().Id()) return false;
  // Compared on every request, also for a remembered token: the claims say whose token it is, not
  // whose save is asked for.
  return claims->Id == *request.PlatformId && claims->Platform == request.PlatformIndex;
}

template <class T> T Proven(T request) {
  if (!IsProven(request)) throw RefusedRequest{403, "No valid token", "Not signed in"};
  return request;
}

// Runs answer and maps its exceptions. invalid_argument has to be caught first, as it is a
// std::exception too; its text reaches the client with a 400, while other errors stay in the log.
// A RefusedRequest is no std::exception and keeps its own status.
template <class F> std::string AnswerSaveRequest(F answer) {
  try {
    return answer();
  } catch (const std::invalid_argument& error) {
    throw RefusedRequest{400, fmt::format("Platform error: {}", error.what()), error.what()};
  } catch (const std::exception& error) {
    throw RefusedRequest{500, fmt::format("Internal error: {}", error.what()), "Internal server error"};
  }
}

}  // namespace

// Needs no token, as the answer concerns the server's database and not a player's save.
std::string WhoIsThere::ProcessRequest(const Request& request, HttpResponse& response) {
  const auto [question] = ReadRequest<Network::Common::Data::StoreQuestion>(request);
  return CreateSuccessResponse(response, Network::Common::Data::StoreAnswer{Identity().Answer(question)});
}

std::string GetSaves::ProcessRequest(const Request& request, HttpResponse& response) {
  return AnswerSaveRequest([&] {
    auto data = Proven(ReadRequest<Network::Common::Data::GetSaveRequest>(request));
    auto saved = ServerUserSavesDatabase::GetSavesByPlatformId(*data.PlatformId, data.GetPlatform(), true);
    // An empty answer would look like a new player, and the next upload would overwrite the old one's save.
    if (!saved) throw RefusedRequest{500, "Failed to get saves", "Failed to get saves"};
    NetworkSaveUserData answer{saved->InternalId, saved->EditorId, saved->YandexGamesId, saved->GoogleId};
    // Makes the map present even if the record has no entries, so the client gets an empty map and
    // not a missing one.
    answer.SaveData.emplace();
    for (const engine::JsonValue& value : saved->SaveData.Items())
      answer.SaveData->emplace(value.Key, ServerUserSavesDatabase::ToText(value));
    // Number and Writer are the same pair from which SetSaves builds the mark of an upload.
    answer.Number = saved->Mark.Number;
    answer.Writer = saved->Mark.Writer;
    return CreateSuccessResponse(response, answer);
  });
}

void SetSaves::ChargeGrowth(const std::string& address, size_t bytes) {
  // The steady clock doesn't jump when the system time is set, so the budget refills evenly.
  const double now = std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
  std::lock_guard lock(m_Mutex);
  // Zero bytes pass without touching the budget, so a save that doesn't grow is accepted even from
  // an address that has used up its share.
  if (bytes > 0 && !m_Growing.Take(address, double(bytes), now))
    throw RefusedRequest{429, "Too much is to be kept for the address " + address, "Too much to keep"};
}

std::string SetSaves::ProcessRequest(const Request& request, HttpResponse& response) {
  return AnswerSaveRequest([&] {
    auto data = Proven(ReadRequest<Network::Common::Data::SetSaveRequest>(request));
    // Handed to the database code, which knows the number of bytes. A refusal comes out of it as a
    // thrown 429.
    auto charge = [&](size_t bytes) { ChargeGrowth(request.Address, bytes); };
    using Result = ServerUserSavesDatabase::SetResult;
    Network::Server::Data::SaveMark mark{data.Number, data.Writer};
    const Result result = ServerUserSavesDatabase::SetSavesByPlatformId(
        data.InternalId.value_or(""), *data.PlatformId, data.GetPlatform(), *data.SaveData, mark, charge);
    // A 409 tells the client that a newer save exists, apart from the 500 for a save that couldn't
    // be written.
    if (result == Result::IsOvertaken) throw RefusedRequest{409, "There is a newer save", "There is a newer save"};
    if (result == Result::Failed) throw RefusedRequest{500, "Failed to set saves", "Failed to set saves"};
    return CreateSuccessResponse(response, Network::Common::Data::SetSaveAnswer{true, mark.Number});
  });
}

}  // namespace Drav::ServiceServer
