#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

#include <memory>
#include <stdexcept>

#include "engine/net/signature.h"

namespace engine {
namespace {

using OpenKey = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Digest = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

const uint8_t* BytesOf(std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); }

OpenKey OpenSecret(const RawKey& secret) {
  return {EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, secret.data(), secret.size()), &EVP_PKEY_free};
}

}  // namespace

std::array<uint8_t, 32> Sha256(std::string_view text) {
  std::array<uint8_t, 32> hash;
  SHA256(BytesOf(text), text.size(), hash.data());
  return hash;
}

RawKey MakeSecretKey() {
  RawKey secret;
  if (RAND_priv_bytes(secret.data(), int(secret.size())) != 1) throw std::runtime_error("no account key can be made");
  return secret;
}

RawKey PublicKeyOf(const RawKey& secret) {
  RawKey publicKey;
  size_t size = publicKey.size();
  OpenKey key = OpenSecret(secret);
  if (!key || EVP_PKEY_get_raw_public_key(key.get(), publicKey.data(), &size) != 1)
    throw std::runtime_error("the account key can't be read");
  return publicKey;
}

Signature SignText(const RawKey& secret, std::string_view text) {
  Signature signature;
  size_t size = signature.size();
  OpenKey key = OpenSecret(secret);
  Digest digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  if (!key || !digest || EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
      EVP_DigestSign(digest.get(), signature.data(), &size, BytesOf(text), text.size()) != 1)
    throw std::runtime_error("the account key can't sign");
  return signature;
}

bool IsSignedBy(const RawKey& publicKey, std::string_view text, const Signature& signature) {
  OpenKey key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, publicKey.data(), publicKey.size()),
              &EVP_PKEY_free);
  Digest digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  return key && digest && EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(digest.get(), signature.data(), signature.size(), BytesOf(text), text.size()) == 1;
}

}  // namespace engine
