#pragma once
// The outside services as this machine can offer them by itself.
#include <functional>
#include <set>

#include "platform/bridge/sdk.h"

namespace Spanlet::Sdk {

// Adverts for development. The view shows a countdown and calls `end` once: with true when the player has earned the
// reward. Without a view the countdown just runs.
class DevelopmentAds final : public AdMediation {
 public:
  using View = std::function<void(AdKind kind, float seconds, std::function<void(bool earned)> end)>;
  static inline View ShowView;
  static constexpr float Seconds = 5;

  engine::Task<void> Initialize() override { co_return; }
  void Load(AdKind kind, const std::string& unitId) override;
  void Show(AdKind kind, const std::string& unitId) override;
  void Hide(AdKind, const std::string&) override {}
  bool IsReady(AdKind kind, const std::string&) override { return m_Ready[int(kind)]; }
  void SetAutoRefresh(const std::string&, bool) override {}

 private:
  engine::Task<void> LoadSoon(AdKind kind);
  void End(AdKind kind, bool earned);
  bool m_Ready[AdKinds] = {};
};

// Reads remote_config.json in the data folder, {"key": value}, again whenever it has changed.
class RemoteSettingsFile final : public RemoteSettings {
 public:
  explicit RemoteSettingsFile(std::string path) : m_Path(std::move(path)) {}
  engine::Task<void> Fetch() override;
  const std::string* Find(std::string_view lowerCaseKey) override;
  void WarnOfUnasked() const;  // for when the game has read all its settings: any others are misspelt

 private:
  void Refresh();
  std::string m_Path;
  std::map<std::string, std::string, std::less<>> m_Values;
  std::set<std::string, std::less<>> m_Asked;
  int64_t m_Changed = -1;
  double m_LookedAt = -1e9;
};

}  // namespace Spanlet::Sdk
