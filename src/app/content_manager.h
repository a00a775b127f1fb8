#pragma once
// Reads the content catalogue at the start, loads all content that has a certain label, and tells how far the loading
// is.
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
  // No value: the catalogue isn't ready, or nobody asked for this label. LoadStatus::None: it is still loading.
  static std::optional<engine::LoadStatus> GetLabelLoadStatus(std::string_view label);
  static engine::Task<void> WaitForInitialization();
  static std::vector<std::string> FindMissing();  // the classes of assets that content lacks
  static void Log(const std::string& message);

  // Empty in the game. Tests set them to replace the reading and the loading.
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
