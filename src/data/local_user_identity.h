#pragma once
// The player's id on the platform by which he has signed in. Servers keep his saves under it.
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/hook.h"
#include "engine/loop/task.h"
#include "records/identity_platform.h"

namespace Network::Client::Data {

enum class SignInStatus { Success, Canceled, Failed };

// The sign-in of the device's platform.
class ISignInService {
 public:
  virtual ~ISignInService() = default;
  virtual void Activate() = 0;
  virtual engine::Task<SignInStatus> Authenticate(bool interactive) = 0;  // silent unless interactive
  virtual bool IsAuthenticated() const = 0;
  virtual std::string UserId() const = 0;
  // A text that proves the player's id to the server with this database, and to no other. It lasts an hour and is then
  // renewed. `database` is "" for a server of an earlier version, which can't say which one it has.
  virtual std::string Token(Common::Data::IdentityPlatform platform, const std::string& database) = 0;
};

class GoogleLocalUserIdentity {
 public:
  static constexpr bool ENABLE_LOGS = true;
  static void UseService(std::shared_ptr<ISignInService> service);  // in place of the local accounts; signs out

  static bool IsAuth();
  static void TryInitialize();
  static engine::Task<bool> AuthenticateAsync() { return Authenticate(false); }
  static engine::Task<bool> ManualAuthenticateAsync() { return Authenticate(true); }
  static engine::Task<std::string> GetGoogleId();  // "" when nobody is signed in
  static std::string Token(Common::Data::IdentityPlatform platform, const std::string& database);

 private:
  static engine::Task<bool> Authenticate(bool interactive);
  static ISignInService& Service();
  static inline std::shared_ptr<ISignInService> s_Service;
  static inline std::string _cachedGoogleId;
  static inline bool _isGoogleAuthenticating = false, _isInited = false;
};

class LocalUserIdentity {
 public:
  using Platform = Common::Data::IdentityPlatform;
  static const std::string& UserId() { return s_UserId; }
  static Platform IdentityPlatform() { return s_Platform; }
  static std::string Token(const std::string& database);  // for the next request to the server with this database

  static engine::Task<void> InitializeAsync();  // asks the platform, without a dialog
  static engine::Task<std::string> GetIdAsync();
  static engine::Task<std::string> GetYandexGamesId();
  static void Use(Platform platform, std::string userId);  // for tests

  // The id that a games portal gives its user; nothing until the portal has answered.
  static inline engine::Hook<std::optional<std::string>()> PortalUserId{"LocalUserIdentity::PortalUserId"};

 private:
  static inline std::string s_UserId;
  static inline Platform s_Platform = Platform::none;
};

}  // namespace Network::Client::Data
