/*
 * Sends texts through the cipher and back, pins two fixed outputs, and expects exceptions for a
 * short key, bad base64 and a wrong key; JsonPacker, used after SetKey, instead reports a failure
 * as an empty text and a log line.
 */
#include "foundation/json_packer.h"

#include <doctest/doctest.h>

#include "engine/core/log.h"

using Kelto::Utils::JsonPacker;
using Kelto::Utils::XXTEA;

TEST_CASE("texts survive their cipher, damage doesn't pass") {
  constexpr char key[] = "fourteen-chars";
  for (std::string text : {"a", "1234", "12345", "{\"имя\":\"Ёж 😀\"}"}) {
    std::string packed = XXTEA::Encrypt(text, key);
    // The text is padded to whole four-byte words, four bytes are added, and base64 turns each
    // started group of three into four characters: "a" gives 4 + 4 = 8 bytes and 12 characters,
    // "12345" gives 12 bytes and 16.
    CHECK(packed.size() == ((text.size() + 3) / 4 * 4 + 4 + 2) / 3 * 4);
    CHECK(XXTEA::Decrypt(packed, key) == text);
  }
  std::string large(100000, 'x');
  CHECK(XXTEA::Decrypt(XXTEA::Encrypt(large, key), key) == large);
  CHECK(XXTEA::Encrypt("", key) == "");
  // Peers and stored files hold these.
  CHECK(XXTEA::Encrypt("42", key) == "ozyZfLRw1Lg=");
  CHECK(XXTEA::Encrypt("{\"имя\":1}", key) == "WnYIhSgNX0SPos5SVhoFVQ==");

  CHECK_THROWS(XXTEA::Encrypt("a", "short"));
  CHECK_THROWS(XXTEA::Decrypt("no base64!", key));
  CHECK_THROWS(XXTEA::Decrypt("YWJj", key));  // three bytes
  CHECK_THROWS(XXTEA::Decrypt(XXTEA::Encrypt("some text", key), "another key at all"));

  engine::LogCapture log;
  REQUIRE(XXTEA::SetKey(key));
  CHECK_FALSE(XXTEA::SetKey("short"));
  CHECK(JsonPacker::Unpack(JsonPacker::Pack("{}")) == "{}");
  CHECK(JsonPacker::Unpack("???") == "");
  CHECK(log.Contains("Error Unpack JSON!!! Error: "));
}
