#pragma once
// The outside services that the bridge's providers stand on, as narrow interfaces. local_sdk.cpp has implementations
// that work on any machine: files, log lines, a development advert. A build for a store, and tests, put others in place
// before the bridge starts. Callbacks arrive on the main thread.
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "engine/text/date.h"

namespace Spanlet::Sdk {

using TextMap = std::map<std::string, std::string>;

struct AdRevenue {  // of one paid impression
  double Revenue = 0;
  std::string Network, UnitId, Format, Currency = "USD";
};
enum class AdKind { Banner, Interstitial, Rewarded };
constexpr int AdKinds = 3;

class AdMediation {
 public:
  virtual ~AdMediation() = default;
  virtual engine::Task<void> Initialize() = 0;
  virtual void Load(AdKind kind, const std::string& unitId) = 0;
  virtual void Show(AdKind kind, const std::string& unitId) = 0;
  virtual void Hide(AdKind kind, const std::string& unitId) = 0;  // the banner
  virtual bool IsReady(AdKind kind, const std::string& unitId) = 0;
  virtual void SetAutoRefresh(const std::string& unitId, bool on) = 0;

  engine::Event<AdKind> OnLoaded, OnDisplayed, OnClicked, OnHidden, OnReceivedReward;
  engine::Event<AdKind, std::string, int> OnLoadFailed, OnDisplayFailed;  // message, code
  engine::Event<AdKind, AdRevenue> OnRevenuePaid;
  engine::Event<int, int> OnExpanded;  // the banner: width and height in pixels
  engine::Event<> OnCollapsed;
};

class AnalyticsSink {
 public:
  virtual ~AnalyticsSink() = default;
  virtual void Activate(const std::string& key, bool firstActivationAsUpdate) {}
  virtual void Report(const std::string& event, const std::vector<std::pair<std::string, std::string>>& parameters) = 0;
  virtual void ReportRevenue(const AdRevenue& revenue, const std::string& adType) {}
  virtual void SetUserProperty(const std::string& name, const std::string& value) {}
};

class RemoteSettings {
 public:
  virtual ~RemoteSettings() = default;
  virtual engine::Task<void> Fetch() = 0;  // fails when there is nothing to be had
  virtual const std::string* Find(std::string_view lowerCaseKey) = 0;
};

enum class SavedGameStatus { Success, TimeoutError, InternalError, AuthenticationError, BadInputError };
class GameServices {  // the player's account at the platform, and documents kept with it
 public:
  struct Metadata {
    double PlayedSeconds = 0;
    std::string Description;
  };
  virtual ~GameServices() = default;
  virtual engine::Task<bool> Authenticate() = 0;                                 // silently; false for a guest
  virtual SavedGameStatus Read(const std::string& name, std::string& data) = 0;  // "" for a new one
  virtual SavedGameStatus Commit(const std::string& name, const std::string& data, const Metadata& metadata) = 0;
  virtual void Delete(const std::string& name) = 0;
};

class Notifications {
 public:
  virtual ~Notifications() = default;
  virtual bool HasPermission() = 0;
  virtual engine::Task<bool> RequestPermission() = 0;
  virtual void RegisterChannel(const std::string& id, const std::string& name, const std::string& description) = 0;
  virtual void Post(const std::string& channel, const std::string& title, const std::string& body,
                    const engine::DateTime& fireTime) = 0;
};

struct RemoteMessage {
  std::optional<std::string> Title, Body;  // none: a message that carries only data
};
class Messaging {
 public:
  virtual ~Messaging() = default;
  virtual engine::Task<std::string> GetToken() = 0;  // "" without the service
  engine::Event<RemoteMessage> OnMessageReceived;
  engine::Event<std::string> OnTokenReceived;
};

class Review {
 public:
  virtual ~Review() = default;
  virtual engine::Task<bool> RequestFlow() = 0;  // true: the next launch may show the dialog
  virtual engine::Task<bool> LaunchFlow() = 0;
};

class Device {
 public:
  virtual ~Device() = default;
  virtual std::string Language() = 0;  // "Russian"
  virtual bool HasVibrator() = 0;
  virtual void Vibrate(int64_t milliseconds) = 0;
  virtual void RequestFullscreen() = 0;
};

struct Services {
  std::shared_ptr<AdMediation> Ads;
  std::shared_ptr<AnalyticsSink> AppStatwell, Blazeon, Tallyon;
  std::shared_ptr<RemoteSettings> RemoteConfig;
  std::shared_ptr<GameServices> Games;
  std::shared_ptr<Sdk::Notifications> Notifications;
  std::shared_ptr<Sdk::Messaging> Messaging;
  std::shared_ptr<Sdk::Review> Review;
  std::shared_ptr<Sdk::Device> Device;
  std::function<void(const std::string& url, const std::string& json)> Post;  // HTTP, not awaited
};
extern Services services;

std::string LocalAccountFile(const std::string& dataFolder);  // is there once the player has signed in
void UseLocalServices();                                      // for all that nobody has set

}  // namespace Spanlet::Sdk
