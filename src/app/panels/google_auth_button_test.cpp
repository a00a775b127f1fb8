/*
 * Checks the sign-in with a fake service, driving the engine frame by frame. One case takes the
 * garage button through a refusal and then a success, up to the restart of the game; the other
 * makes two calls at once and counts the requests that reach the service. Both quit the world
 * before they take the fake service away.
 */
#include "app/panels/google_auth_button.h"

#include <doctest/doctest.h>

#include "data/game_data.h"
#include "data/local_user_identity.h"
#include "data/text_save_provider.h"
#include "engine/core/log.h"
#include "engine/scene/content.h"

using namespace Network::Client::Data;

namespace {

struct TestSignIn : ISignInService {
  int Asked = 0;
  bool Agrees = false, SignedIn = false;
  void Activate() override {}
  // Answers one frame later, so the tests can act while a request is pending. Only an interactive
  // request with Agrees set succeeds.
  engine::Task<SignInStatus> Authenticate(bool interactive) override {
    ++Asked;
    co_await engine::NextFrame();
    SignedIn = interactive && Agrees;
    co_return SignedIn ? SignInStatus::Success : SignInStatus::Canceled;
  }
  bool IsAuthenticated() const override { return SignedIn; }
  std::string UserId() const override { return "somebody"; }
  std::string Token(Network::Common::Data::IdentityPlatform, const std::string&) override { return "token"; }
};

}  // namespace

TEST_CASE("a guest signs in by the button") {
  engine::LogCapture log;
  auto service = std::make_shared<TestSignIn>();
  GoogleLocalUserIdentity::UseService(service);
  Drav::GameData::UseForTests(std::make_shared<Drav::Data::MemorySaveProvider>());
  engine::content.AddFile("scenes.json", R"({
    "boot": { "scene": 0, "children": [] },
    "garage": { "scene": 1, "children": [
      { "object": null, "Button": {}, "GoogleAuthButton": { "buttonAuth": "sign", "enableInScenes": ["garage"] },
        "children": [ { "object sign": null, "Button": {} } ] } ] } })");
  engine::content.LoadScene("garage");
  for (int i = 0; i < 5; ++i) engine::world.Frame(0.1);
  auto* button = engine::world.FindFirst<GoogleAuthButton>();
  // Problems are printed before REQUIRE, which would end the case without telling why the button
  // is missing.
  for (auto& problem : engine::content.Problems()) MESSAGE(problem.Text());
  REQUIRE(button);
  REQUIRE(button->Object().Active());
  button->StartAuth();
  button->StartAuth();  // once is enough
  for (int i = 0; i < 3; ++i) engine::world.Frame(0.1);
  CHECK(service->Asked == 1);
  CHECK(engine::content.ActiveScene() == "garage");
  // The refusal has cleared _isAuthInProgress, so the button can ask again, and this second
  // request brings Asked to 2.
  service->Agrees = true;
  button->StartAuth();
  for (int i = 0; i < 10; ++i) engine::world.Frame(0.1);
  CHECK(service->Asked == 2);
  CHECK(engine::content.ActiveScene() == "boot");
  CHECK(engine::content.Problems().empty());
  for (auto& problem : engine::content.Problems()) MESSAGE(problem.Text());
  engine::world.Quit();
  Drav::GameData::UseForTests(nullptr);
  GoogleLocalUserIdentity::UseService(nullptr);
}

TEST_CASE("several callers share one sign-in") {
  engine::LogCapture log;
  auto service = std::make_shared<TestSignIn>();
  service->Agrees = true;
  GoogleLocalUserIdentity::UseService(service);
  auto first = GoogleLocalUserIdentity::ManualAuthenticateAsync(),
       second = GoogleLocalUserIdentity::AuthenticateAsync();
  for (int i = 0; i < 3; ++i) engine::world.Frame(0.1);
  CHECK(service->Asked == 1);
  CHECK(second.Done());
  // No frame runs between this call and the check, so the id must come at once, without another
  // request.
  auto id = GoogleLocalUserIdentity::GetGoogleId();
  CHECK(id.Done());
  CHECK(service->Asked == 1);
  engine::world.Quit();
  GoogleLocalUserIdentity::UseService(nullptr);
}
