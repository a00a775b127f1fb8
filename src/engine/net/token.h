#pragma once
// Accounts that need no registration: the holder of the key owns the account, and its id is the key's fingerprint. A
// token proves that to any server, without a set-up and without giving the key away.
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace engine {

class AccountKey {
 public:
  static AccountKey Generate();
  static std::optional<AccountKey> FromText(std::string_view text);
  const std::string& Text() const { return m_Secret; }  // the secret, for the player's own device
  const std::string& Public() const { return m_Public; }
  std::string Id() const;

  // Opens one store alone, so that its server can't use the token elsewhere. Servers of earlier versions can't say what
  // store they have. They get a token with an empty `store`, which all others refuse.
  std::string MakeToken(int platform, int64_t expires, std::string_view store) const;
  // Opens every store. Earlier games make such tokens, and so do sign-in services, which vouch for their users' ids.
  std::string MakeToken(std::string_view id, int platform, int64_t expires) const;

  // Proves to the asker that this side has the key, and tells nothing else.
  std::string Answer(std::string_view question) const;

 private:
  std::string Sign(std::string_view claims) const;
  std::string m_Secret, m_Public;  // 64 hexadecimal digits each
};

struct TokenClaims {
  std::string Id;
  int Platform = 0;
  int64_t Expires = 0;  // Unix seconds
  std::string Store;    // the only one that it opens; "": any
};
// Returns the claims that the token proves at this time; nothing if it is damaged, forged or too old. `issuers` are the
// public keys of services that may vouch for other ids than their own.
std::optional<TokenClaims> ReadToken(std::string_view token, int64_t now, std::span<const std::string> issuers = {});

// The id of the key that gave this answer; "" when it is none to this question.
std::string WhoAnswered(std::string_view answer, std::string_view question);

// The first 32 hexadecimal digits of the text's SHA-256.
std::string Fingerprint(std::string_view text);

}  // namespace engine
