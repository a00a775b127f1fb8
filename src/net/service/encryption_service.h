#pragma once
// Enciphers what the client and the server's HTTP service send each other. Both have the same key: a server's operator
// hands it out with the address, and on one machine both programs find it in the data folder.
#include <string>
#include <string_view>

namespace Drav::ServiceServer::Encryption {

class IEncryptionService {
 public:
  virtual ~IEncryptionService() = default;
  virtual std::string Encrypt(std::string_view data) const = 0;
  virtual std::string Decrypt(std::string_view data) const = 0;  // "" for what can't be deciphered; that is logged
};

class XXTEAEncryptionService final : public IEncryptionService {
 public:
  explicit XXTEAEncryptionService(std::string key) : m_Key(std::move(key)) {}
  std::string Encrypt(std::string_view data) const override;
  std::string Decrypt(std::string_view data) const override;

 private:
  std::string m_Key;
};

class EncryptionService {
 public:
  static const IEncryptionService& Default();
};

// The key from the settings, else the one in this folder, which the first start makes. "" when it can't be had.
std::string FindServiceKey(const std::string& folder);

}  // namespace Drav::ServiceServer::Encryption
