#include "platform/bridge/local_sdk.h"

#include <sys/stat.h>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/net/http_client.h"
#include "engine/platform/application.h"
#include "engine/platform/files.h"
#include "engine/platform/host.h"
#include "engine/platform/preferences.h"
#include "engine/text/unicode.h"
#include "engine/types/document.h"
#include "platform/bridge/spanlet_config.h"

namespace Spanlet::Sdk {

Services services;

// The task is detached, so this returns at once and the caller hears of the advert through
// OnLoaded, half a second later.
void DevelopmentAds::Load(AdKind kind, const std::string&) { LoadSoon(kind).Detach(); }
engine::Task<void> DevelopmentAds::LoadSoon(AdKind kind) {
  co_await engine::Delay(0.5, engine::Clock::Unscaled);
  // Set before the event, so that a listener of OnLoaded that asks IsReady at once gets true.
  m_Ready[int(kind)] = true;
  OnLoaded(kind);
}

static engine::Task<void> RunCountdown(float seconds, std::function<void(bool)> end) {
  co_await engine::Delay(seconds, engine::Clock::Unscaled);
  end(true);
}
// A banner returns before anything changes: it stays ready and raises no events. The other kinds
// use up the loaded advert, so each needs a new Load before IsReady is true again.
void DevelopmentAds::Show(AdKind kind, const std::string&) {
  if (kind == AdKind::Banner) return;
  m_Ready[int(kind)] = false;
  OnDisplayed(kind);
  auto end = [this, kind](bool earned) { End(kind, earned); };
  if (ShowView)
    ShowView(kind, Seconds, end);
  else
    RunCountdown(Seconds, end).Detach();
}
// RunCountdown ends with true whatever the kind, so the check here keeps other adverts from paying
// a reward. The reward goes out before OnHidden: a listener that settles up when the advert closes
// has already heard of it.
void DevelopmentAds::End(AdKind kind, bool earned) {
  if (kind == AdKind::Rewarded && earned) OnReceivedReward(kind);
  OnHidden(kind);
}

engine::Task<void> RemoteSettingsFile::Fetch() {
  Refresh();
  co_return;
}
// The key must be in lower case, because Refresh stores the keys that way. The file is looked at
// no more than once per second of real time. The result points into m_Values and holds only until
// a later Refresh clears the map, so use or copy it at once.
const std::string* RemoteSettingsFile::Find(std::string_view lowerCaseKey) {
  if (engine::loop.Time.Real - m_LookedAt >= 1) Refresh();
  // Noted even if the file lacks the setting: WarnOfUnasked measures the file's keys against this
  // set.
  m_Asked.emplace(lowerCaseKey);
  auto found = m_Values.find(lowerCaseKey);
  return found == m_Values.end() ? nullptr : &found->second;
}
void RemoteSettingsFile::WarnOfUnasked() const {
  for (auto& [key, value] : m_Values) {
    if (m_Asked.contains(key)) continue;
    engine::Nearest nearest(key);
    for (const std::string& asked : m_Asked) nearest.Try(asked);
    engine::LogWarning("[RemoteConfig] {}: there is no setting '{}' here{}", m_Path, key, nearest.Hint());
  }
}
// m_Changed is the file's modification time in nanoseconds, or 0 without a file. It starts at -1,
// so the first call gets past the comparison even when there is no file: 0 differs from -1 and the
// message is logged, then 0 equals 0 and later calls return early. The new time is stored before
// the file is read, so a faulty file is reported once and not tried again until it changes.
void RemoteSettingsFile::Refresh() {
  m_LookedAt = engine::loop.Time.Real;
  struct stat state{};
  int64_t changed = stat(m_Path.c_str(), &state) == 0 ? state.st_mtim.tv_sec * 1000000000 + state.st_mtim.tv_nsec : 0;
  if (changed == std::exchange(m_Changed, changed)) return;
  if (changed == 0) {
    engine::LogInfo("[RemoteConfig] {} doesn't exist: all settings have their defaults", m_Path);
    m_Values.clear();
    return;
  }
  std::string text;
  engine::Problem problem;
  problem.File = m_Path;
  auto json =
      engine::ReadFile(m_Path, text) == engine::FileState::Read ? engine::ParseJson(text, &problem) : std::nullopt;
  // m_Values stays untouched until the text has proved to be a record, so a half-written file
  // leaves the last good settings in use.
  if (!json || !json->IsRecord()) {
    if (json) problem.What = "it must be a record of settings";
    engine::LogWarning("[RemoteConfig] The settings at hand stay: {}", problem.Text());
    return;
  }
  m_Values.clear();
  // Strings lose their quotes and other values are kept as JSON text: {"Large": 5} is found as
  // "large" with the text "5".
  for (const engine::JsonValue& value : json->Items())
    m_Values[engine::ToLower(value.Key)] = value.IsString() ? value.AsString() : engine::WriteJson(value);
  engine::LogInfo("[RemoteConfig] {} settings from {}", m_Values.size(), m_Path);
}

namespace {

class AnalyticsLog final : public AnalyticsSink {
 public:
  explicit AnalyticsLog(const char* name) : m_Name(name) {}
  void Report(const std::string& event, const std::vector<std::pair<std::string, std::string>>& parameters) override {
    std::string line = fmt::format("[{}] {}", m_Name, event);
    for (const auto& [name, value] : parameters) line += fmt::format(" {}={}", name, value);
    // The line is passed as an argument, not as the format, so braces in a parameter aren't taken
    // for placeholders.
    engine::LogInfo("{}", line);
  }
  void ReportRevenue(const AdRevenue& revenue, const std::string& adType) override {
    engine::LogInfo("[{}] revenue {} {} {}", m_Name, revenue.Revenue, revenue.Currency, adType);
  }
  void SetUserProperty(const std::string& name, const std::string& value) override {
    engine::LogInfo("[{}] user {}={}", m_Name, name, value);
  }

 private:
  // Only the pointer is kept, so the name must outlive the sink, as the string literals in
  // UseLocalServices do.
  const char* m_Name;
};

// The account of this device: documents are files in the data folder.
class LocalGameServices final : public GameServices {
 public:
  // Being signed in means that the account file can be read; what it says isn't looked at.
  engine::Task<bool> Authenticate() override {
    std::string secret;
    co_return engine::ReadFile(LocalAccountFile(engine::DataFolder()), secret) == engine::FileState::Read;
  }
  SavedGameStatus Read(const std::string& name, std::string& data) override {
    data.clear();
    engine::FileState state = engine::ReadFile(Path(name), data);
    // Every state but Unreadable counts as success. `data` was emptied first, so the caller
    // doesn't get its old content back when nothing was read.
    return state == engine::FileState::Unreadable ? SavedGameStatus::InternalError : SavedGameStatus::Success;
  }
  SavedGameStatus Commit(const std::string& name, const std::string& data, const Metadata&) override {
    return engine::WriteFile(Path(name), data) ? SavedGameStatus::Success : SavedGameStatus::InternalError;
  }
  void Delete(const std::string& name) override { engine::DeleteFile(Path(name)); }

 private:
  static std::string Path(const std::string& name) { return engine::DataFolder() + "/saved_game_" + name + ".json"; }
};

class LoggedNotifications final : public Notifications {
 public:
  bool HasPermission() override { return true; }
  engine::Task<bool> RequestPermission() override { co_return true; }
  void RegisterChannel(const std::string&, const std::string&, const std::string&) override {}
  // The notice is logged at once together with the time it is meant for; nothing waits for that
  // time.
  void Post(const std::string& channel, const std::string& title, const std::string& body,
            const engine::DateTime& fireTime) override {
    std::string time = engine::FormatDate(fireTime, "yyyy-MM-dd HH:mm", engine::Culture::Invariant());
    engine::LogInfo("[Notification] {} {}: {} - {}", time, channel, title, body);
  }
};
// No service pushes anything to this machine, but an operator's backend still learns of the installation.
class LocalMessaging final : public Messaging {
  engine::Task<std::string> GetToken() override {
    constexpr const char* key = "local_push_token";
    // Made once and then kept in the preferences, so later starts give the backend the same token.
    if (!engine::preferences.Has(key)) engine::preferences.SetString(key, "local-" + engine::random.Guid());
    co_return engine::preferences.GetString(key);
  }
};
class NoReview final : public Review {  // there is no store, so nobody is asked for a review, nor paid for one
  engine::Task<bool> RequestFlow() override { co_return false; }
  engine::Task<bool> LaunchFlow() override { co_return false; }
};
class LocalDevice final : public Device {
  std::string Language() override {
    std::string_view code = engine::ThisHost().Locale;
    // Chinese needs the region to tell its two scripts apart, so it is tested before the locale is
    // cut to two letters. Otherwise "de_AT" is looked up as "de", and a code that Localization
    // doesn't know gives English.
    if (code.starts_with("zh_CN")) return "ChineseSimplified";
    if (code.starts_with("zh_TW")) return "ChineseTraditional";
    std::string name = Localization::FromIsoCode(code.substr(0, 2));
    return name == "Unknown" ? "English" : name;
  }
  bool HasVibrator() override { return engine::ThisHost().CanVibrate; }
  void Vibrate(int64_t milliseconds) override { engine::Vibrate(int(milliseconds)); }
  void RequestFullscreen() override { engine::application.OnFullscreenWanted(); }
};

// Both strings are taken by value because the task can outlive the call that started it. `url` is
// copied into the request, as the log line still needs it afterwards.
engine::Task<void> PostJson(std::string url, std::string json) {
  engine::HttpAnswer answer =
      co_await engine::Fetch({url, "POST", std::move(json), {{"Content-Type", "application/json"}}});
  if (answer.Result != engine::HttpResult::Success) engine::LogInfo("[Post] {} didn't take it: {}", url, answer.Error);
}

// T is constructed only for an empty slot, so a second call of UseLocalServices leaves the running
// services and their state alone.
template <class T, class I, class... A> void UseIfMissing(std::shared_ptr<I>& service, A... arguments) {
  if (!service) service = std::make_shared<T>(arguments...);
}

}  // namespace

std::string LocalAccountFile(const std::string& dataFolder) { return dataFolder + "/account.key"; }

void UseLocalServices() {
  if (!services.Post)
    services.Post = [](const std::string& url, const std::string& json) { PostJson(url, json).Detach(); };
  UseIfMissing<DevelopmentAds>(services.Ads);
  UseIfMissing<AnalyticsLog>(services.AppStatwell, "AppStatwell");
  UseIfMissing<AnalyticsLog>(services.Blazeon, "Blazeon");
  UseIfMissing<AnalyticsLog>(services.Tallyon, "Tallyon");
  // The path is fixed here, while LocalGameServices asks for the folder at each call. The data
  // folder must therefore be set before UseLocalServices runs.
  UseIfMissing<RemoteSettingsFile>(services.RemoteConfig, engine::DataFolder() + "/remote_config.json");
  UseIfMissing<LocalGameServices>(services.Games);
  UseIfMissing<LoggedNotifications>(services.Notifications);
  UseIfMissing<NoReview>(services.Review);
  UseIfMissing<LocalMessaging>(services.Messaging);
  UseIfMissing<LocalDevice>(services.Device);
}

}  // namespace Spanlet::Sdk
