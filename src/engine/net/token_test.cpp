#include "engine/net/token.h"

#include <doctest/doctest.h>

using namespace engine;

TEST_CASE("tokens prove who somebody is, and nothing else does") {
  AccountKey key = AccountKey::Generate();
  auto again = AccountKey::FromText(key.Text());
  REQUIRE(again);
  CHECK(again->Id() == key.Id());
  CHECK(key.Id().size() == 32);
  CHECK_FALSE(AccountKey::FromText("not a key"));

  std::string token = key.MakeToken(4, 1000, "store");
  auto claims = ReadToken(token, 999);
  REQUIRE(claims);
  CHECK(claims->Id == key.Id());
  CHECK(claims->Platform == 4);
  CHECK(claims->Store == "store");
  CHECK_FALSE(ReadToken(key.MakeToken(4, 1000, ""), 999));  // only earlier versions take it
  CHECK_FALSE(ReadToken(token, 1001));
  for (size_t i = 0; i < token.size(); ++i) {
    std::string forged = token;
    forged[i] = forged[i] == '1' ? '2' : '1';
    CHECK_FALSE(ReadToken(forged, 0));
    CHECK_FALSE(ReadToken(token.substr(0, i), 0));
  }
  // Another key can't speak for this id, unless the server trusts it as a sign-in service.
  AccountKey service = AccountKey::Generate();
  std::string vouched = service.MakeToken(key.Id(), 4, 1000);
  CHECK_FALSE(ReadToken(vouched, 0));
  std::string issuers[] = {service.Public()};
  CHECK(ReadToken(vouched, 0, issuers));
}
