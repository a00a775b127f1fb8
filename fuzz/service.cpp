// Bodies for the routes of the game server's service. Each gets an answer that the route foresees, and a save that was
// accepted comes back.
// A step is the route (and whether its body is left unenciphered), and the body.
#include <chrono>
#include <ctime>
#include <filesystem>
#include <future>

#include "engine/net/token.h"
#include "engine/platform/options.h"
#include "engine/store/testing.h"
#include "script.h"
#include "server/clans/running_tournament.h"
#include "server/data/server_database.h"
#include "server/game_server.h"

using namespace Drav::ServiceServer;

static constexpr const char* s_Routes[] = {
    "/getsaves", "/setsaves", "/ctaddscore", "/ctgeteventdata", "/whoisthere", "/validate-transaction", "/clanlist"};
static constexpr size_t s_FirstOfChat = 5;

std::vector<std::string> SoundSteps() {
  return {
      "0{$ACCOUNT}",
      R"(1{$ACCOUNT,"InternalId":"chat-7","saveData":{"a":"007","b":"True","c":"-12","d":"0.1","e":"{\"x\":\u00e9}"}})",
      R"(2{"clanId":"c1","eventId":"$EVENT","score":5,"extId":"x1"})",
      "3",
      R"(4{"Question":"who?"})",
      R"(5{"UserId":"u","Type":"CLAN_UPGRADE","Metadata":{"Xp":50}})",
      R"(6[{"id":"c1","name":"One","membersExt":[{"extId":"x1","experience":3}],"attributes":{"tournaments_history":"[]"}}])",
      "7IaZ/hK0WgPUuIacslj7yaaCOqE+gAzo8LsFnhA=="};
}

namespace {

struct Service {
  std::string Folder = std::filesystem::temp_directory_path() / ("kerbside-fuzz-" + engine::NewDocumentId()), Account;
  std::optional<Drav::GameServer> Server;
  std::optional<HttpServiceServer> Routes;

  Service() {
    engine::options.Read({"--data", Folder, "--port", "0", "--http-port", "0", "--chat-events-port", "0", "--local",
                          "--chat-api", "nowhere", "--service-key", "0123456789abcdef"});
    Network::Server::ServerDatabase::Use(std::make_shared<engine::MemoryStore>());
    Require(Server.emplace().Start().empty(), "the server starts");
    Routes.emplace(ServiceOptions{.LoopbackOnly = true});
    const engine::AccountKey key = engine::AccountKey::Generate();
    Account = fmt::format(R"("platformId":"{}","platformIndex":4,"token":"{}")", key.Id(),
                          key.MakeToken(key.Id(), 4, std::time(nullptr) + 3000));
  }
  engine::HttpReply Ask(size_t route, std::string body, bool enciphered) {
    Fill(body, "$ACCOUNT", Account);
    Fill(body, "$EVENT",
         Network::Server::Clans::Tournaments::ITournamentManager::Current->GetEventData()->UniqueEventId);
    const auto& cipher = Encryption::EncryptionService::Default();
    if (enciphered && !body.empty()) body = cipher.Encrypt(body);
    // On a thread of its own, as the server answers: some answers wait for a frame that stores what they promise.
    auto answer = std::async(std::launch::async, [&] {
      return Routes->Handle({.Path = s_Routes[route], .Header = [](const char*) { return ""; }}, body);
    });
    while (answer.wait_for(std::chrono::microseconds(50)) != std::future_status::ready) Server->Frame(0.001);
    engine::HttpReply reply = answer.get();
    if (route < s_FirstOfChat) reply.Body = cipher.Decrypt(reply.Body);
    return reply;
  }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::vector<std::string> steps = StepsOf(data, size);
  static Service& service = *new Service;  // its threads still run when the fuzzer ends
  [[maybe_unused]] static const int removal = std::atexit([] { std::filesystem::remove_all(service.Folder); });
  for (const std::string& step : steps) {
    const size_t choice = uint8_t(step[0] - '0'), route = choice % std::size(s_Routes);
    const engine::HttpReply reply = service.Ask(route, step.substr(1), choice == route && route < s_FirstOfChat);
    // Scores wait until the chat has told of its gangs, and then some don't count.
    const bool isIdleScore = route == 2 && (reply.Status == 503 || reply.Status == 409);
    Require(isIdleScore || reply.Status == 200 || reply.Status == 400 || reply.Status == 403,
            "a body is accepted or refused");
    if (choice != 1 || reply.Status != 200) continue;
    const engine::HttpReply loaded = service.Ask(0, "{$ACCOUNT}", true);
    Require(loaded.Status == 200 && engine::ParseJson(loaded.Body), "an accepted save can be loaded");
  }
  service.Server->Frame(0.05);
  return 0;
}
