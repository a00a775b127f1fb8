#include "engine/net/token.h"

#include <doctest/doctest.h>

using namespace engine;

TEST_CASE("an account proves its id, and nobody else's") {
  constexpr int64_t now = 1'800'000'000, week = AccountKey::Lifetime;
  AccountKey ann = AccountKey::Create(), eve = AccountKey::Create(), service = AccountKey::Create();
  CHECK(AccountKey::Load(ann.Secret())->Id() == ann.Id());
  CHECK(!AccountKey::Load("short"));
  std::string good = ann.Issue(4, now), error;
  auto token = CheckToken(good, now, {}, error);
  REQUIRE(token);
  CHECK(token->Id == ann.Id());
  CHECK(token->Platform == 4);

  auto renewed = good;
  ann.Renew(renewed, 4, now + week - 100000);
  CHECK(renewed == good);
  ann.Renew(renewed, 4, now + week - 1000);
  CHECK(CheckToken(renewed, now + week + 1, {}, error));

  std::string altered = good, trusted[] = {service.PublicKey()};
  altered[good.find('.') + 1] = '3';  // another platform
  for (auto& [text, reason] : std::initializer_list<std::pair<std::string, std::string>>{
           {"", "malformed token"},
           {good.substr(0, good.size() - 2), "malformed token"},
           {good + ".", "malformed token"},
           {altered, "forged token"},
           {eve.Issue(ann.Id(), 4, now + 100), "the token's key may not speak for this id"},
           {ann.Issue(4, now - week), "expired token"},
       }) {
    CHECK(!CheckToken(text, now, trusted, error));
    CHECK(error == reason);
  }
  CHECK(CheckToken(service.Issue("outside.42", 3, now + 100), now, trusted, error)->Id == "outside.42");
  CHECK(!CheckToken(service.Issue("outside.42", 3, now + 100), now, {}, error));
}
