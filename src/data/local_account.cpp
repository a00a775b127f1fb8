#include "data/local_account.h"

#include <algorithm>

#include "data/ordered_file.h"
#include "engine/platform/files.h"
#include "foundation/clock.h"
#include "platform/bridge/sdk.h"

namespace Network::Client::Data {

LocalAccountService::LocalAccountService() : LocalAccountService(engine::DataFolder()) {}
LocalAccountService::LocalAccountService(std::string folder) : m_Path(Spanlet::Sdk::LocalAccountFile(folder)) {}

void LocalAccountService::Activate() {
  std::string secret;
  if (Drav::Data::OrderedFile file(m_Path); file.Read(secret)) {
    m_Key = engine::AccountKey::FromText(secret);
    if (!m_Key) file.SetAside("it holds no account");
  }
}

engine::Task<SignInStatus> LocalAccountService::Authenticate(bool interactive) {
  if (!m_Key && interactive) {
    engine::AccountKey fresh = engine::AccountKey::Generate();
    // An account that the next start can't find again would lose its saves.
    if (!Drav::Data::OrderedFile(m_Path).Write(1, [&] { return fresh.Text(); })) co_return SignInStatus::Failed;
    m_Key = fresh;
  }
  m_SignedIn = m_Key.has_value();
  co_return m_SignedIn ? SignInStatus::Success : SignInStatus::Canceled;
}

std::string LocalAccountService::Token(Common::Data::IdentityPlatform platform, const std::string& database) {
  constexpr int64_t lasts = 3600, renewBefore = 600;  // seconds
  // The server checks the token by its own clock. The device's clock may be hours behind, and the server time that the
  // game knows lags after the device has slept.
  int64_t now = std::max(Drav::ServerClock::Timestamp(), Drav::ServerClock::DeviceTime());
  // Only this file leads to the account's saves. So if it was deleted, it is written again.
  if (std::string kept; m_SignedIn && engine::ReadFile(m_Path, kept) == engine::FileState::Missing)
    Drav::Data::OrderedFile(m_Path).Write(1, [this] { return m_Key->Text(); });
  const bool fits = m_TokenPlatform == ToIndex(platform) && m_TokenDatabase == database;
  if (m_Key && (!fits || m_TokenExpires < now + renewBefore)) {
    m_TokenDatabase = database;
    m_TokenPlatform = ToIndex(platform);
    m_TokenExpires = now + lasts;
    m_Token = m_Key->MakeToken(m_TokenPlatform, m_TokenExpires, database);
  }
  return m_Token;
}

}  // namespace Network::Client::Data
