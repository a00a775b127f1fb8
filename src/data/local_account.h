#pragma once
// An account that lies on this device, for platforms without a sign-in of their own. The player makes it with the
// sign-in button, and every later start signs him in by it.
#include "data/local_user_identity.h"
#include "engine/net/token.h"

namespace Network::Client::Data {

class LocalAccountService : public ISignInService {
 public:
  LocalAccountService();  // in the data folder
  explicit LocalAccountService(std::string folder);
  void Activate() override;
  engine::Task<SignInStatus> Authenticate(bool interactive) override;
  bool IsAuthenticated() const override { return m_SignedIn; }
  std::string UserId() const override { return m_Key ? m_Key->Id() : std::string(); }
  std::string Token(Common::Data::IdentityPlatform platform, const std::string& database) override;

 private:
  std::string m_Path;
  std::optional<engine::AccountKey> m_Key;
  bool m_SignedIn = false;
  std::string m_Token, m_TokenDatabase;
  int m_TokenPlatform = -1;
  int64_t m_TokenExpires = 0;
};

}  // namespace Network::Client::Data
