#include "data/local_user_identity.h"

#include <stdexcept>

#include "data/local_account.h"
#include "engine/core/log.h"

namespace Network::Client::Data {

static void LogIdentity(const std::string& message) {
  if (GoogleLocalUserIdentity::ENABLE_LOGS) engine::LogInfo("[GoogleLocalUserIdentity] {}", message);
}

ISignInService& GoogleLocalUserIdentity::Service() {
  if (!s_Service) s_Service = std::make_shared<LocalAccountService>();
  return *s_Service;
}

void GoogleLocalUserIdentity::UseService(std::shared_ptr<ISignInService> service) {
  s_Service = std::move(service);
  _cachedGoogleId.clear();
  _isGoogleAuthenticating = _isInited = false;
}

bool GoogleLocalUserIdentity::IsAuth() { return Service().IsAuthenticated(); }

void GoogleLocalUserIdentity::TryInitialize() {
  if (_isInited) return;
  _isInited = true;
  Service().Activate();
  LogIdentity("Initialized");
}

engine::Task<bool> GoogleLocalUserIdentity::Authenticate(bool interactive) {
  TryInitialize();
  if (_isGoogleAuthenticating) {  // everybody waits for the one sign-in that runs
    co_await engine::Until([] { return !_isGoogleAuthenticating; });
    co_return IsAuth();
  }
  _isGoogleAuthenticating = true;
  SignInStatus status = SignInStatus::Failed;
  std::shared_ptr<ISignInService> service = s_Service;
  try {
    status = co_await service->Authenticate(interactive);
  } catch (const std::exception& error) {
    engine::LogError("[GoogleLocalUserIdentity] {}", error.what());
  }
  _isGoogleAuthenticating = false;
  const char* kind = interactive ? "Manual Auth" : "Auth";
  if (status == SignInStatus::Success) {
    _cachedGoogleId = service->UserId();
    LogIdentity(fmt::format("{} success: {}...", kind, _cachedGoogleId.substr(0, 4)));  // the whole id is a login
  } else if (status == SignInStatus::Canceled) {  // no error: every guest's start comes here
    engine::LogInfo("[GoogleLocalUserIdentity] {} failed: Canceled", kind);
  } else {
    engine::LogError("[GoogleLocalUserIdentity] {} failed: Failed", kind);
  }
  co_return status == SignInStatus::Success;
}

engine::Task<std::string> GoogleLocalUserIdentity::GetGoogleId() {
  if (IsAuth() && !_cachedGoogleId.empty()) co_return _cachedGoogleId;
  bool success = co_await AuthenticateAsync();
  co_return success ? _cachedGoogleId : std::string();
}

std::string GoogleLocalUserIdentity::Token(Common::Data::IdentityPlatform platform, const std::string& database) {
  return IsAuth() ? Service().Token(platform, database) : std::string();
}

engine::Task<void> LocalUserIdentity::InitializeAsync() {
  s_Platform = Platform::Google;
  std::string id = co_await GetIdAsync();
  s_UserId = id;
}

engine::Task<std::string> LocalUserIdentity::GetIdAsync() {
  switch (s_Platform) {
    case Platform::Editor:
    case Platform::Google: return GoogleLocalUserIdentity::GetGoogleId();
    case Platform::YandexGames: return GetYandexGamesId();
    default: throw std::out_of_range("IdentityPlatform: " + ToDebugString(s_Platform));
  }
}

engine::Task<std::string> LocalUserIdentity::GetYandexGamesId() {
  std::optional<std::string> id;
  co_await engine::Until([&id] { return (id = PortalUserId()).has_value(); });
  if (id->empty()) engine::LogError("[UserIdentity] YandexGames id is null or empty");
  co_return *id;
}

std::string LocalUserIdentity::Token(const std::string& database) {
  return GoogleLocalUserIdentity::Token(s_Platform, database);
}

void LocalUserIdentity::Use(Platform platform, std::string userId) {
  s_Platform = platform;
  s_UserId = std::move(userId);
}

}  // namespace Network::Client::Data
