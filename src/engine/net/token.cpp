#include "engine/net/token.h"

#include <fmt/format.h>
#include <openssl/evp.h>
#include <openssl/sha.h>

#include <algorithm>
#include <charconv>
#include <memory>
#include <stdexcept>
#include <vector>

namespace engine {
namespace {

constexpr size_t KeyBytes = 32, SignatureBytes = 64;
using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Digest = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

std::string ToHex(const unsigned char* bytes, size_t count) {
  std::string text;
  for (size_t i = 0; i < count; ++i) text += fmt::format("{:02x}", bytes[i]);
  return text;
}
bool FromHex(std::string_view text, std::span<unsigned char> bytes) {
  if (text.size() != bytes.size() * 2) return false;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char* at = text.data() + i * 2;
    auto [end, error] = std::from_chars(at, at + 2, bytes[i], 16);
    if (error != std::errc() || end != at + 2) return false;
  }
  return true;
}

// Says what is signed, so that a signature made for something else proves nothing here.
std::string Statement(std::string_view claims) { return fmt::format("kerbside account {}", claims); }

bool Verified(std::string_view text, std::string_view publicKey, std::string_view signatureText) {
  unsigned char raw[KeyBytes], signature[SignatureBytes];
  if (!FromHex(publicKey, raw) || !FromHex(signatureText, signature)) return false;
  Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, raw, sizeof raw), &EVP_PKEY_free);
  Digest digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  return key && digest && EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(digest.get(), signature, sizeof signature,
                          reinterpret_cast<const unsigned char*>(text.data()), text.size()) == 1;
}

std::vector<std::string_view> Split(std::string_view text, char mark) {
  std::vector<std::string_view> parts;
  for (size_t end; (end = text.find(mark)) != std::string_view::npos; text.remove_prefix(end + 1))
    parts.push_back(text.substr(0, end));
  parts.push_back(text);
  return parts;
}

template <class T> bool ReadNumber(std::string_view text, T& number) {
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

}  // namespace

std::string Fingerprint(std::string_view text) {
  unsigned char hash[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), hash);
  return ToHex(hash, 16);
}

AccountKey AccountKey::Generate() {
  EVP_PKEY* made = EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519");
  Key key(made, &EVP_PKEY_free);
  unsigned char raw[KeyBytes];
  size_t size = sizeof raw;
  if (!key || EVP_PKEY_get_raw_private_key(key.get(), raw, &size) != 1)
    throw std::runtime_error("no account key can be made");
  return *FromText(ToHex(raw, size));
}

std::optional<AccountKey> AccountKey::FromText(std::string_view text) {
  unsigned char raw[KeyBytes];
  if (!FromHex(text, raw)) return {};
  Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, raw, sizeof raw), &EVP_PKEY_free);
  size_t size = sizeof raw;
  if (!key || EVP_PKEY_get_raw_public_key(key.get(), raw, &size) != 1) return {};
  AccountKey account;
  account.m_Secret = text;
  account.m_Public = ToHex(raw, size);
  return account;
}

std::string AccountKey::Id() const { return Fingerprint(m_Public); }

std::string AccountKey::MakeToken(std::string_view id, int platform, int64_t expires) const {
  std::string claims = fmt::format("{}.{}.{}.{}", id, platform, expires, m_Public);
  std::string text = Statement(claims);
  unsigned char raw[KeyBytes], signature[SignatureBytes];
  size_t size = sizeof signature;
  FromHex(m_Secret, raw);
  Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, raw, sizeof raw), &EVP_PKEY_free);
  Digest digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  if (!key || !digest || EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
      EVP_DigestSign(digest.get(), signature, &size, reinterpret_cast<const unsigned char*>(text.data()),
                     text.size()) != 1)
    throw std::runtime_error("the account key can't sign");
  return claims + "." + ToHex(signature, size);
}

std::optional<TokenClaims> ReadToken(std::string_view token, int64_t now, std::span<const std::string> issuers) {
  if (token.size() > 1000) return {};
  auto parts = Split(token, '.');
  if (parts.size() != 5) return {};
  TokenClaims claims{std::string(parts[0])};
  if (!ReadNumber(parts[1], claims.Platform) || !ReadNumber(parts[2], claims.Expires) || claims.Expires < now)
    return {};
  std::string_view signer = parts[3], signature = parts[4];
  if (claims.Id != Fingerprint(signer) && std::ranges::count(issuers, signer) == 0) return {};
  std::string_view signedPart = token.substr(0, token.size() - signature.size() - 1);
  if (!Verified(Statement(signedPart), signer, signature)) return {};
  return claims;
}

}  // namespace engine
