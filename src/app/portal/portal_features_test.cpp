/*
 * Drives world frames by hand to check that a board's scores wait in a queue until they are saved,
 * and that signing in sets the user's state without logging the id. Both tests run against
 * doubles, an in-memory save and a fake sign-in service, which they put in before use and take out
 * at the end.
 */
#include "app/portal/portal_leaderboard.h"

#include <doctest/doctest.h>

#include "app/portal/game_sdk.h"
#include "data/game_data.h"
#include "data/local_user_identity.h"
#include "data/text_save_provider.h"

using namespace Drav;
using engine::world;

TEST_CASE("of several scores for a board only the last is saved, a few seconds later") {
  engine::LogCapture log;
  GameData::UseForTests(std::make_shared<Data::MemorySaveProvider>());
  YandexLeaderboard::SetScore("drift", 50);
  YandexLeaderboard::SetScore("drift", 40);
  YandexLeaderboard::IncreaseScore("drift", 10);
  YandexLeaderboard::IncreaseScore("drift", 0);
  YandexLeaderboard::SetScore("", 5);
  // 50 is queued, 40 is lower and dropped, and 10 is added to the waiting 50, which makes 60
  // before anything is saved. The increase of 0 and the empty name give the two errors.
  CHECK(YandexLeaderboard::GetScore("drift") == 60);
  CHECK(log.Count(engine::LogLevel::Error) == 2);
  CHECK(GameData::Current().GetInt("YandexLB_drift", 0) == 0);
  // 16 frames of 0.2 s make 3.2 s, just past the 3 s that SendScores waits.
  for (int i = 0; i < 16; ++i) world.Frame(0.2);
  CHECK(GameData::Current().GetInt("YandexLB_drift", 0) == 60);
  world.Quit();
  GameData::UseForTests(nullptr);
}

namespace {
struct FakeSignIn final : Network::Client::Data::ISignInService {
  bool Accepts = false;
  void Activate() override {}
  engine::Task<Network::Client::Data::SignInStatus> Authenticate(bool) override {
    using enum Network::Client::Data::SignInStatus;
    co_return Accepts ? Success : Canceled;
  }
  bool IsAuthenticated() const override { return Accepts; }
  std::string UserId() const override { return "secret id"; }
  std::string Token(Network::Common::Data::IdentityPlatform, const std::string&) override { return ""; }
};
}  // namespace

TEST_CASE("a refused sign-in gives a guest, an accepted one a player whose id nobody logs") {
  auto service = std::make_shared<FakeSignIn>();
  GameSDK::InitializePlatform();
  for (bool accepts : {false, true}) {
    engine::LogCapture log;
    service->Accepts = accepts;
    Network::Client::Data::GoogleLocalUserIdentity::UseService(service);
    GameSDK::AuthorizeUser().Detach();
    // AuthorizeUser runs detached, so some frames must pass before its result is checked.
    for (int i = 0; i < 5; ++i) world.Frame(0.1);
    CHECK(GameSDK::IsAuthorized == accepts);
    CHECK(GameSDK::CurrentUser->IsLite == !accepts);
    CHECK(GameSDK::CurrentUser->UniqueID == (accepts ? "secret id" : ""));
    CHECK(!log.Contains("secret id"));
  }
  Network::Client::Data::GoogleLocalUserIdentity::UseService(nullptr);
  world.Quit();
}
