#pragma once
// The overlay over the screen while cars or parts are loaded. Any number of jobs may ask for it, each with its token;
// it stays until the last of them lets go.
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI::Common {

class LoadingResourcesPanel : public BasePanel {
  CLASS(LoadingResourcesPanel, BasePanel)
 public:
  enum class Profile { Vehicles = 0, Tuning = 1 };

  static engine::Task<LoadingResourcesPanel*> ShowAsync(engine::CancelToken token);
  static void Hide(engine::CancelToken token);
  struct HideAtEnd {  // of its scope, also when the job is cancelled or fails
    engine::CancelToken Token;
    ~HideAtEnd() { Hide(Token); }
  };
  // Walks through the titles of the profile, whatever is really loaded.
  static engine::Task<void> StartStagedProgress(Profile profile, engine::CancelToken token, int totalMs);
  static engine::Task<void> LoadAssetsAsync(std::vector<std::string> addresses, engine::CancelToken token,
                                            std::optional<Profile> profile = {});

  void SetProgress(const std::string& title, float progress);
  void StopStagedProgress() { _stagedCts.Cancel(); }
  static LoadingResourcesPanel* Active() { return m_ActiveInstance.get(); }

 private:
  struct Stage {
    float from, to;
    const char* term;
  };
  static std::span<const Stage> Stages(Profile profile);
  static const Stage* FindStage(Profile profile, float progress);
  engine::Task<void> AppearLater();  // until then it only keeps clicks away
  void Appear();
  engine::Task<void> RunStaged(Profile profile, engine::CancelToken token, int totalMs);

  static inline engine::Ref<LoadingResourcesPanel> m_ActiveInstance;
  static inline std::vector<engine::CancelToken> m_ActiveTokens;
  engine::Ref<engine::ui::Text> m_Label;
  engine::Ref<engine::ui::Progress> m_Bar;
  engine::CancelSource _stagedCts;
};

}  // namespace Drav::UI::Common
