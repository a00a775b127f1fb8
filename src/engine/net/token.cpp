/*
 * Makes and checks signed account tokens and answers to presence questions, all as text fields
 * joined by dots. An account's id is derived from its public key, and tokens and answers carry
 * that key, so a reader can check them without looking the account up. AccountKey builds and signs
 * the text; ReadToken and WhoAnswered split it, check the signature and give back the claims or
 * the id.
 */
#include "engine/net/token.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <vector>

#include "engine/net/signature.h"

namespace engine {
namespace {

std::string ToHex(std::span<const uint8_t> bytes) {
  std::string text;
  // The padding matters: 10 becomes 0a, and Fingerprint hashes this text, so another format would
  // change the ids.
  for (uint8_t byte : bytes) text += fmt::format("{:02x}", byte);
  return text;
}
bool FromHex(std::string_view text, std::span<unsigned char> bytes) {
  // This check keeps the loop inside the text, since each byte reads two characters.
  if (text.size() != bytes.size() * 2) return false;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char* at = text.data() + i * 2;
    auto [end, error] = std::from_chars(at, at + 2, bytes[i], 16);
    // Catches a pair that is only half hex: "4g" parses as 4 but stops one character early.
    if (error != std::errc() || end != at + 2) return false;
  }
  return true;
}

// These say what is signed, so that a signature made for something else proves nothing here.
std::string Statement(std::string_view claims) { return fmt::format("kerbside account {}", claims); }
std::string Presence(std::string_view question) { return fmt::format("kerbside presence {}", question); }

bool Verified(std::string_view text, std::string_view publicKey, std::string_view signatureText) {
  RawKey key;
  Signature signature;
  return FromHex(publicKey, key) && FromHex(signatureText, signature) && IsSignedBy(key, text, signature);
}

// The parts are views into text, which must outlive them. Empty fields are kept, so "a..b" gives
// three parts.
std::vector<std::string_view> Split(std::string_view text, char mark) {
  std::vector<std::string_view> parts;
  for (size_t end; (end = text.find(mark)) != std::string_view::npos; text.remove_prefix(end + 1))
    parts.push_back(text.substr(0, end));
  parts.push_back(text);
  return parts;
}

template <class T> bool ReadNumber(std::string_view text, T& number) {
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole field must be a number that fits T; "12x", an empty field and an overflow all fail.
  return error == std::errc() && end == text.data() + text.size();
}

}  // namespace

std::string Fingerprint(std::string_view text) { return ToHex(Sha256(text)).substr(0, 32); }

AccountKey AccountKey::Generate() { return *FromText(ToHex(MakeSecretKey())); }

std::optional<AccountKey> AccountKey::FromText(std::string_view text) {
  RawKey secret;
  if (!FromHex(text, secret)) return {};
  AccountKey account;
  account.m_Secret = text;
  account.m_Public = ToHex(PublicKeyOf(secret));
  return account;
}

std::string AccountKey::Id() const { return Fingerprint(m_Public); }

static std::string Signed(std::string_view secretText, std::string_view text) {
  RawKey secret{};
  FromHex(secretText, secret);
  return ToHex(SignText(secret, text));
}

std::string AccountKey::Sign(std::string_view claims) const {
  // The public key is part of the signed text, so it can't be swapped without breaking the
  // signature.
  std::string text = fmt::format("{}.{}", claims, m_Public);
  return text + "." + Signed(m_Secret, Statement(text));
}
std::string AccountKey::MakeToken(std::string_view id, int platform, int64_t expires) const {
  return Sign(fmt::format("{}.{}.{}", id, platform, expires));
}
std::string AccountKey::MakeToken(int platform, int64_t expires, std::string_view store) const {
  // The zero keeps the token from later versions, which refuse it. Earlier ones read the number as usual.
  if (store.empty()) return Sign(fmt::format("{}.{}.0{}", Id(), platform, expires));
  // The store makes this a six-part token, so it must not contain a dot itself.
  return Sign(fmt::format("{}.{}.{}.{}", Id(), platform, expires, store));
}

std::string AccountKey::Answer(std::string_view question) const {
  return m_Public + "." + Signed(m_Secret, Presence(question));
}

// Gives the id of whoever signed this question, or an empty string; the caller decides whether
// that id is the expected one.
std::string WhoAnswered(std::string_view answer, std::string_view question) {
  auto parts = Split(answer, '.');
  const bool isAnswer = parts.size() == 2 && Verified(Presence(question), parts[0], parts[1]);
  return isAnswer ? Fingerprint(parts[0]) : "";
}

std::optional<TokenClaims> ReadToken(std::string_view token, int64_t now, std::span<const std::string> issuers) {
  if (token.size() > 1000) return {};
  auto parts = Split(token, '.');
  const bool isForOneStore = parts.size() == 6;
  if ((!isForOneStore && parts.size() != 5) || parts[2].starts_with('0')) return {};
  TokenClaims claims{.Id = std::string(parts[0]), .Store = std::string(isForOneStore ? parts[3] : "")};
  // A token is still good in the very second it expires.
  if (!ReadNumber(parts[1], claims.Platform) || !ReadNumber(parts[2], claims.Expires) || claims.Expires < now)
    return {};
  std::string_view signer = parts[parts.size() - 2], signature = parts.back();
  // An account may vouch for its own id only; a key listed in issuers may sign for any id.
  if (claims.Id != Fingerprint(signer) && std::ranges::count(issuers, signer) == 0) return {};
  // Drops the signature and the dot before it, which leaves exactly the text that Sign passed to
  // Statement.
  std::string_view signedPart = token.substr(0, token.size() - signature.size() - 1);
  if (!Verified(Statement(signedPart), signer, signature)) return {};
  return claims;
}

}  // namespace engine
