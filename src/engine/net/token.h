#pragma once
// Proof of who an account is. The id of an account is the fingerprint of its public key, so any server can check its
// token without having heard of it. Tokens of outside sign-in services name ids of their own; they count only under a
// key that the server was told to trust.
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace engine {

// The first 32 hex digits of the text's SHA-256.
std::string Fingerprint(std::string_view text);

// That many random bytes, as hex digits.
std::string RandomHex(size_t bytes);

class AccountKey {
 public:
  static AccountKey Create();
  static std::optional<AccountKey> Load(std::string_view secret);
  std::string Secret() const;  // what Load takes; whoever knows it is the account
  std::string PublicKey() const;
  std::string Id() const { return Fingerprint(PublicKey()); }

  static constexpr int64_t Lifetime = 7 * 24 * 3600;  // seconds; generous to clocks that are wrong
  std::string Issue(int platform, int64_t now) const { return Issue(Id(), platform, now + Lifetime); }
  std::string Issue(const std::string& id, int platform, int64_t expires) const;
  // Replaces a token that is missing or has less than a day to live.
  void Renew(std::string& token, int platform, int64_t now) const;

 private:
  std::shared_ptr<void> m_Key;
};

struct AccountToken {
  std::string Id;
  int Platform = 0;
  int64_t Expires = 0;  // Unix seconds
};

// None, and the reason, unless the token is genuine and alive. `trusted` lists public keys of outside services.
std::optional<AccountToken> CheckToken(std::string_view token, int64_t now, std::span<const std::string> trusted,
                                       std::string& error);

}  // namespace engine
