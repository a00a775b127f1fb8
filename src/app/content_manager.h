#pragma once
// Reads the content catalogue at the start, and makes ready what bears a label, with its progress. Who needs a label
// asks how it stands.
#include <functional>
#include <map>
#include <string>

#include "engine/scene/content.h"

namespace AssetsContent {

class ContentManager {
 public:
  static bool IsInitialized() { return s_IsInitialized; }
  static inline bool Logging = false;

  static engine::Task<bool> Intialize(std::function<void()> onSuccess = {}, std::function<void()> onError = {});
  static engine::Task<bool> LoadDependecies(std::string label, std::function<void(float)> ProgressEvent = {},
                                            std::function<void(bool)> hasSuccess = {});
  // None: the catalogue isn't ready, or nobody asked for this label. LoadStatus::None: it is being loaded.
  static std::optional<engine::LoadStatus> GetLabelLoadStatus(std::string_view label);
  static engine::Task<void> WaitForInitialization();
  static std::vector<std::string> FindMissing();  // classes of assets that code seeks and content has none of
  static void Log(const std::string& message);

  // These functions do the work; tests put in their own.
  static inline std::function<engine::Loading()> StartInitialization;
  static inline std::function<engine::Loading(const std::string& label)> StartDownload;
  static void Reset();  // as before the start

 private:
  static inline bool s_IsInitialized = false;
  static inline std::map<std::string, engine::LoadStatus, std::less<>> m_LabelStatus;
};

}  // namespace AssetsContent

namespace Drav {
using AssetsContent::ContentManager;
}
