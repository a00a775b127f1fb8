#pragma once
// Where RemoteConfig takes its values from. The merged flags hold the local defaults and whatever was received; the
// service that the program runs with also asks the bridge for its present values.
#include <map>
#include <memory>
#include <string>

#include "engine/scene/scene.h"

namespace Vandor::Yandex::RemoteConfiguration {

using Flags = std::map<std::string, std::string, std::less<>>;  // lower-case keys

struct ClientFeature {  // what a portal may choose values by
  CLASS(ClientFeature, void)
 public:
  std::string name, value;
};
struct FlagsParams {
  CLASS(FlagsParams, void)
 public:
  std::map<std::string, std::string> defaultFlags;
  std::vector<ClientFeature> clientFeatures;
};

class IFlagService {
 public:
  virtual ~IFlagService() = default;
  virtual const char* Name() const = 0;
  virtual bool IsInitialized() const = 0;
  // The keys are in lower case already.
  virtual std::string Get(std::string_view key, std::string_view defaultValue) const = 0;
  virtual bool Get(std::string_view key, bool defaultValue) const = 0;
  virtual int Get(std::string_view key, int defaultValue) const = 0;
  virtual void GetFlags(FlagsParams parameters) = 0;  // begins to fill the merged flags
};

class SpanletFlagService final : public IFlagService {  // over the platform bridge
 public:
  const char* Name() const override { return "SpanletFlagService"; }
  bool IsInitialized() const override;
  std::string Get(std::string_view key, std::string_view defaultValue) const override;
  bool Get(std::string_view key, bool defaultValue) const override;
  int Get(std::string_view key, int defaultValue) const override;
  void GetFlags(FlagsParams parameters) override;

 private:
  engine::Task<void> FetchFlags(FlagsParams parameters);
  bool _fetched = false;
};

class EditorFlagService final : public IFlagService {  // only the merged flags
 public:
  const char* Name() const override { return "EditorFlagService"; }
  bool IsInitialized() const override { return true; }
  std::string Get(std::string_view key, std::string_view defaultValue) const override;
  bool Get(std::string_view key, bool defaultValue) const override;
  int Get(std::string_view key, int defaultValue) const override;
  void GetFlags(FlagsParams parameters) override;
};
class YandexFlagService final : public IFlagService {  // a portal page sends them, through RemoteConfigCallbacks
 public:
  const char* Name() const override { return "YandexFlagService"; }
  bool IsInitialized() const override { return true; }
  std::string Get(std::string_view key, std::string_view defaultValue) const override;
  bool Get(std::string_view key, bool defaultValue) const override;
  int Get(std::string_view key, int defaultValue) const override;
  void GetFlags(FlagsParams parameters) override;
};

struct RemoteConfigState {
  static inline std::shared_ptr<IFlagService> Service;
  static inline std::optional<Flags> Merged;
  static inline std::optional<Flags> m_LocalFlags;
  static inline bool Logging = false;
  static void Fetch(std::vector<ClientFeature> features = {});
  static void SetFlags(const std::map<std::string, std::string>& received);
  static void Log(const std::string& message, bool force = false);
  static void Reset();  // for tests
};

class RemoteConfigCallbacks : public engine::Component {
  CLASS(RemoteConfigCallbacks, engine::Component)
 public:
  void ReciveFlags(std::string json);  // the page calls it by name

 protected:
  void OnCreate() override { Object().Persist(); }
};

}  // namespace Vandor::Yandex::RemoteConfiguration
