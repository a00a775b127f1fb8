#include "app/content_manager.h"

#include <set>

#include "engine/core/log.h"
#include "engine/core/reset.h"
#include "engine/platform/options.h"
#include "engine/text/date.h"
#include "foundation/utility.h"

namespace AssetsContent {

using engine::Loading;
using engine::LoadStatus;

static const engine::AtReset s_AtReset{&ContentManager::Reset};

static Loading StartReadingContent() {
  if (ContentManager::StartInitialization) return ContentManager::StartInitialization();
  return engine::content.Initialize(engine::options.Text("content"));
}

engine::Task<bool> ContentManager::Intialize(std::function<void()> onSuccess, std::function<void()> onError) {
  if (s_IsInitialized) co_return true;
  Log("Initializing...");
  Loading loading = StartReadingContent();
  bool success = co_await loading.Wait();
  if (!success) {
    Log("Failed to initialize");
    if (onError) onError();
    co_return false;
  }
  if (!StartInitialization)
    for (const std::string& name : FindMissing())
      engine::LogError("content has no {}: a file of {} is missing", name, engine::options.Text("content"));
  if (onSuccess) onSuccess();
  s_IsInitialized = true;
  Log("Initialized successfully");
  co_return true;
}

engine::Task<bool> ContentManager::LoadDependecies(std::string label, std::function<void(float)> ProgressEvent,
                                                   std::function<void(bool)> hasSuccess) {
  if (!s_IsInitialized) {
    Log(fmt::format("LoadDependecies({}), wait for initialization...", label));
    co_await WaitForInitialization();
  }
  Log(fmt::format("LoadDependecies({}) started, downloading dependencies...", label));
  Loading loading = StartDownload ? StartDownload(label) : engine::content.Prepare(label);
  auto report = [&](float progress) {
    if (ProgressEvent) ProgressEvent(progress);
  };
  auto readable = [](size_t bytes) { return Drav::Utility::GetHumanReadableSize(int64_t(bytes)); };
  m_LabelStatus[label] = loading.Status();
  Log(fmt::format("Handle status: {}, is done: {}, is valid: {}", EnumText(loading.Status()), loading.Done(),
                  loading.Valid()));
  float reported = 0;
  report(0);
  if (Logging) {
    Log(fmt::format("LoadDependecies({}), download size...", label));
    Log(fmt::format("LoadDependecies({}), Total download size: {}", label, readable(loading.TotalBytes())));
  }
  while (loading.Status() == LoadStatus::None) {
    float progress = loading.Progress();
    if (double(reported) * 1.1 < double(progress)) {
      Log(fmt::format("LoadDependecies({}), Preloaded {}%", label, reported));
      reported = progress;
      report(progress);
    }
    co_await engine::NextFrame();
  }
  LoadStatus status = m_LabelStatus[label] = loading.Status();
  bool success = status == LoadStatus::Succeeded;
  if (Logging)
    Log(
        fmt::format("LoadDependecies({}), Handle status after download: {}, is done: {}, is valid: {}\n"
                    "Dowloading Status(is done: {}, percent: {}, DownloadedBytes: {}, total: {})",
                    label, EnumText(status), loading.Done(), loading.Valid(), loading.Done(), loading.Progress(),
                    readable(success ? loading.TotalBytes() : 0), readable(loading.TotalBytes())));
  if (success) report(1);
  if (hasSuccess) hasSuccess(success);
  co_return success;
}

std::optional<LoadStatus> ContentManager::GetLabelLoadStatus(std::string_view label) {
  if (!s_IsInitialized) return {};
  auto known = m_LabelStatus.find(label);
  return known == m_LabelStatus.end() ? std::nullopt : std::optional(known->second);
}

engine::Task<void> ContentManager::WaitForInitialization() {
  co_await engine::Until([] { return s_IsInitialized; });
}

std::vector<std::string> ContentManager::FindMissing() {
  // The game is whole without these: nothing uses the first three yet, and an operator may give the others.
  std::set<std::string_view> found{"GachaPoolConfig", "LayerSettings", "ListDialogueConfigs", "NetwotkConfig",
                                   "WebAudioDataBase"};
  for (const engine::Asset* asset : engine::content.FindAll<engine::Asset>())
    for (const engine::TypeInfo* type = engine::TypeOf(typeid(*asset)); type; type = type->Base)
      found.insert(type->Name);
  std::vector<std::string> missing;
  for (const engine::TypeInfo* type : engine::AllTypes())
    if (type->Create && type->Is(engine::Asset::StaticType()) && !found.contains(type->Name))
      missing.push_back(type->Name);
  return missing;
}

void ContentManager::Log(const std::string& message) {
  if (Logging) engine::LogInfo("[ContentManager ({})] {}", engine::FormatDate(engine::DateTime::Now(), "g"), message);
}

void ContentManager::Reset() {
  s_IsInitialized = false;
  m_LabelStatus.clear();
  StartInitialization = {};
  StartDownload = {};
}

}  // namespace AssetsContent
