#pragma once
// Ed25519 and SHA-256 from the platform's library: OpenSSL natively, libsodium in the page.
#include <array>
#include <cstdint>
#include <string_view>

namespace engine {

using RawKey = std::array<uint8_t, 32>;
using Signature = std::array<uint8_t, 64>;

std::array<uint8_t, 32> Sha256(std::string_view text);

// These three throw std::runtime_error when the library fails.
RawKey MakeSecretKey();
RawKey PublicKeyOf(const RawKey& secret);
Signature SignText(const RawKey& secret, std::string_view text);

bool IsSignedBy(const RawKey& publicKey, std::string_view text, const Signature& signature);

}  // namespace engine
