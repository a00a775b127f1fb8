#pragma once
// The bridge's module for remote settings. Game code reads them through RemoteConfig, which stands on this.
#include "platform/bridge/sdk.h"

namespace Spanlet::Modules::RemoteConfig {

class IRemoteConfigProvider {
 public:
  virtual ~IRemoteConfigProvider() = default;
  virtual engine::Task<void> Init() = 0;
  virtual engine::Task<void> Fetch() = 0;
  virtual void SetDefaults(Sdk::TextMap defaults) = 0;
  // The text of a setting, or nullptr. Cheap: frame code reads settings too.
  virtual const std::string* Find(std::string_view lowerCaseKey) const = 0;
};

class BlazeonRemoteConfigProvider final : public IRemoteConfigProvider {
 public:
  engine::Task<void> Init() override;
  engine::Task<void> Fetch() override;
  void SetDefaults(Sdk::TextMap defaults) override;
  const std::string* Find(std::string_view lowerCaseKey) const override;

 private:
  std::shared_ptr<Sdk::RemoteSettings> remoteConfig;
  std::map<std::string, std::string, std::less<>> m_Defaults;
};

class XRemoteConfig {
 public:
  static engine::Task<void> Init();  // ends with the defaults at hand when nothing can be fetched
  static bool IsInitialized() { return s_IsInitialized; }
  static engine::Task<void> Fetch();
  static const std::string* Find(std::string_view lowerCaseKey) {
    return _configProvider ? _configProvider->Find(lowerCaseKey) : nullptr;
  }
  // The value, or `defaultValue` when there is none or it reads as something else.
  static std::string Get(std::string_view lowerCaseKey, std::string_view defaultValue);
  static bool Get(std::string_view lowerCaseKey, bool defaultValue);
  static int Get(std::string_view lowerCaseKey, int defaultValue);
  static int64_t Get(std::string_view lowerCaseKey, int64_t defaultValue);
  static double Get(std::string_view lowerCaseKey, double defaultValue);
  static float Get(std::string_view lowerCaseKey, float defaultValue) {
    return float(Get(lowerCaseKey, double(defaultValue)));
  }
  static void Reset();  // for tests

 private:
  static inline std::unique_ptr<IRemoteConfigProvider> _configProvider;
  static inline bool s_IsInitialized = false;
};

// "true" and "false" in any case; a decimal number of 32 bits. White space around them is ignored.
std::optional<bool> ParseFlagBool(std::string_view text);
std::optional<int> ParseFlagInt(std::string_view text);

}  // namespace Spanlet::Modules::RemoteConfig
