#include "engine/net/token.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <vector>

namespace engine {
namespace {

constexpr size_t KeySize = 32, SignatureSize = 64;

std::string ToHex(std::string_view bytes) {
  std::string text;
  for (unsigned char byte : bytes) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}
std::optional<std::string> FromHex(std::string_view text) {
  std::string bytes(text.size() / 2, '\0');
  for (size_t i = 0; i < bytes.size(); ++i) {
    auto [end, error] = std::from_chars(&text[2 * i], &text[2 * i] + 2, reinterpret_cast<unsigned char&>(bytes[i]), 16);
    if (error != std::errc() || end != &text[2 * i] + 2) return {};
  }
  if (text.size() % 2) return {};
  return bytes;
}

template <class T> bool ReadNumber(std::string_view text, T& number) {
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

using PublicKeyHandle = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using DigestHandle = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

const unsigned char* Data(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }

bool Signed(std::string_view text, std::string_view key, std::string_view signature) {
  PublicKeyHandle handle(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, Data(key), key.size()), EVP_PKEY_free);
  DigestHandle digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  return handle && EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, handle.get()) == 1 &&
         EVP_DigestVerify(digest.get(), Data(signature), signature.size(), Data(text), text.size()) == 1;
}

}  // namespace

std::string Fingerprint(std::string_view text) {
  unsigned char hash[EVP_MAX_MD_SIZE];
  EVP_Digest(text.data(), text.size(), hash, nullptr, EVP_sha256(), nullptr);
  return ToHex({reinterpret_cast<char*>(hash), 16});
}

std::string RandomHex(size_t size) {
  std::string bytes(size, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), int(size)) != 1)
    throw std::runtime_error("the system has no random numbers");
  return ToHex(bytes);
}

AccountKey AccountKey::Create() { return *Load(RandomHex(KeySize)); }

std::optional<AccountKey> AccountKey::Load(std::string_view secret) {
  auto bytes = FromHex(secret);
  if (!bytes || bytes->size() != KeySize) return {};
  AccountKey key;
  key.m_Key = {EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Data(*bytes), KeySize),
               [](void* handle) { EVP_PKEY_free(static_cast<EVP_PKEY*>(handle)); }};
  return key;
}

std::string AccountKey::Secret() const {
  std::string bytes(KeySize, '\0');
  size_t size = KeySize;
  EVP_PKEY_get_raw_private_key(static_cast<EVP_PKEY*>(m_Key.get()), reinterpret_cast<unsigned char*>(bytes.data()),
                               &size);
  return ToHex(bytes);
}
std::string AccountKey::PublicKey() const {
  std::string bytes(KeySize, '\0');
  size_t size = KeySize;
  EVP_PKEY_get_raw_public_key(static_cast<EVP_PKEY*>(m_Key.get()), reinterpret_cast<unsigned char*>(bytes.data()),
                              &size);
  return ToHex(bytes);
}

// Id, platform, end, key and signature with points between; the id in hex, as it may hold anything.
std::string AccountKey::Issue(const std::string& id, int platform, int64_t expires) const {
  std::string text = ToHex(id) + "." + std::to_string(platform) + "." + std::to_string(expires) + "." + PublicKey();
  std::string signature(SignatureSize, '\0');
  size_t size = SignatureSize;
  DigestHandle digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  auto* key = static_cast<EVP_PKEY*>(m_Key.get());
  if (EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, key) != 1 ||
      EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char*>(signature.data()), &size, Data(text),
                     text.size()) != 1)
    throw std::runtime_error("can't sign an account token");
  return text + "." + ToHex(signature);
}

void AccountKey::Renew(std::string& token, int platform, int64_t now) const {
  std::string ignored;
  if (!CheckToken(token, now + 24 * 3600, {}, ignored)) token = Issue(platform, now);
}

std::optional<AccountToken> CheckToken(std::string_view token, int64_t now, std::span<const std::string> trusted,
                                       std::string& error) {
  std::vector<std::string_view> parts;
  for (size_t at = 0; at <= token.size();) {
    size_t end = std::min(token.find('.', at), token.size());
    parts.push_back(token.substr(at, end - at));
    at = end + 1;
  }
  error = "malformed token";
  AccountToken result;
  if (parts.size() != 5 || !ReadNumber(parts[1], result.Platform) || !ReadNumber(parts[2], result.Expires)) return {};
  auto id = FromHex(parts[0]), key = FromHex(parts[3]), signature = FromHex(parts[4]);
  if (!id || !key || key->size() != KeySize || !signature || signature->size() != SignatureSize) return {};
  result.Id = *id;
  bool ownId = result.Id == Fingerprint(parts[3]);
  if (!ownId && std::ranges::find(trusted, parts[3]) == trusted.end()) {
    error = "the token's key may not speak for this id";
    return {};
  }
  if (!Signed(token.substr(0, token.rfind('.')), *key, *signature)) {
    error = "forged token";
    return {};
  }
  if (result.Expires <= now) {
    error = "expired token";
    return {};
  }
  error.clear();
  return result;
}

}  // namespace engine
