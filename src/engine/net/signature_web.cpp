// Not the browser's own cryptography: that answers later, and a page from http:// has none.
#include <sodium/crypto_hash_sha256.h>
#include <sodium/crypto_sign_ed25519.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>

#include "engine/net/signature.h"

// The page is built with few files of libsodium. They call these functions, which stand in the other files.
extern "C" void sodium_misuse() { std::abort(); }
extern "C" void randombytes_buf(void* bytes, size_t size) {
  if (getentropy(bytes, size) != 0) std::abort();
}

namespace engine {
namespace {

const uint8_t* BytesOf(std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); }

struct KeyPair {
  explicit KeyPair(const RawKey& secret) { crypto_sign_ed25519_seed_keypair(Public.data(), Both, secret.data()); }
  RawKey Public;
  uint8_t Both[crypto_sign_ed25519_SECRETKEYBYTES];
};

}  // namespace

std::array<uint8_t, 32> Sha256(std::string_view text) {
  std::array<uint8_t, 32> hash;
  crypto_hash_sha256(hash.data(), BytesOf(text), text.size());
  return hash;
}

RawKey MakeSecretKey() {
  RawKey secret;
  if (getentropy(secret.data(), secret.size()) != 0) throw std::runtime_error("no account key can be made");
  return secret;
}

RawKey PublicKeyOf(const RawKey& secret) { return KeyPair(secret).Public; }

Signature SignText(const RawKey& secret, std::string_view text) {
  Signature signature;
  crypto_sign_ed25519_detached(signature.data(), nullptr, BytesOf(text), text.size(), KeyPair(secret).Both);
  return signature;
}

bool IsSignedBy(const RawKey& publicKey, std::string_view text, const Signature& signature) {
  return crypto_sign_ed25519_verify_detached(signature.data(), BytesOf(text), text.size(), publicKey.data()) == 0;
}

}  // namespace engine
