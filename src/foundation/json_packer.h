#pragma once
// How texts are enciphered before they are stored or sent: UTF-8, the XXTEA block cipher, Base64.
//
// The configured key protects what this installation stores. The service that client and server share has a key of its
// own, which its callers pass along.
#include <cstdint>
#include <string>
#include <string_view>

namespace Kelto::Utils {

class XXTEA {
 public:
  static constexpr uint32_t DELTA = 0x9E3779B9;
  static constexpr size_t ShortestKey = 13;  // in bytes; only the first 16 take part

  // Refuses a key that is too short, and keeps the one before.
  static bool SetKey(std::string key);
  // Takes the key from this file; the first start makes one.
  static bool LoadKey(const std::string& path);
  // From any thread: writes the key's file again if somebody deleted it, since nothing could be read without it.
  static bool KeepKey();
  // Loads the key from storage.key in the data folder, unless there is one already.
  static const std::string& Key();

  // An empty text stays empty. They throw std::invalid_argument for a short key and for texts that nobody enciphered.
  static std::string Encrypt(std::string_view data) { return Encrypt(data, Key()); }
  static std::string Encrypt(std::string_view data, std::string_view key);
  static std::string Decrypt(std::string_view data) { return Decrypt(data, Key()); }
  static std::string Decrypt(std::string_view data, std::string_view key);

 private:
  static inline std::string s_Key, s_KeyFile;
};

// Enciphers and deciphers, too, but logs a failure and returns an empty text. `log` shows how long it took, and needs
// the main thread.
class JsonPacker {
 public:
  static std::string Pack(std::string_view unpackedJson, bool log = false);
  static std::string Unpack(std::string_view packedJson, bool log = false);
};

}  // namespace Kelto::Utils
