#pragma once
// Every scene change after the start: covers the screen, shows tips, waits for content, loads, and uncovers when the
// player can play. What can't be loaded leads back to the garage with a message.
#include <functional>

#include "app/level_data.h"
#include "engine/text/localization.h"
#include "foundation/singletons.h"
#include "records/scene_mode.h"

namespace Drav::SceneManagment {

struct ILoadable {
  virtual ~ILoadable() = default;
  virtual float Progress() const = 0;
  virtual bool IsDone() const = 0;
  virtual bool IsFailed() const = 0;
  virtual bool IsGameplay() const = 0;  // somebody drives in it
  virtual engine::Task<void> LoadAsync() = 0;
};
struct IWaitable {
  virtual ~IWaitable() = default;
  virtual std::string DescTerm() const = 0;
  virtual float Progress() const = 0;
  virtual bool IsDone() const = 0;
  virtual bool ShouldContinue() const = 0;
};

// Ready when the content that levels need has been downloaded.
struct WaitContentDependency final : IWaitable {
  std::string DescTerm() const override { return "key_content_loading"; }
  float Progress() const override { return 0.3f; }
  bool IsDone() const override;
  bool ShouldContinue() const override;
};

class LoaderSettings : public engine::Asset {
  CLASS(LoaderSettings, engine::Asset)
 public:
  float MinTimeToLoadScene = 1.5f;
  std::vector<engine::Term> TipsLocalizationKeys;
  std::vector<std::string> GetShuffledTips() const;
  static const LoaderSettings& Current();  // the asset "LoaderSettings", else the usual values
};

class LoadingTip {
 public:
  static std::string GetNextTip();  // translated; each comes once before any comes again
  static void RebuildTips();

 private:
  static inline std::vector<std::string> m_RebuildedTips;
  static inline size_t m_CurrentTipIndex = 0;
};

// Covers the screen while a scene loads. The interface's loading screen implements it.
class ILoadingScreen {
 public:
  virtual ~ILoadingScreen() = default;
  virtual void Show(const std::string& tip, std::function<void()> onFadeComplete, bool force) = 0;
  virtual void Hide(std::function<void()> onComplete) = 0;
};
// Tells when the player's car is in the level. The level's manager implements it.
class IPlayerSpawn {
 public:
  virtual ~IPlayerSpawn() = default;
  virtual bool HasSelectedVehicle() const = 0;
  virtual bool SpawnFailed() const { return false; }  // the car can't be loaded
};

class Loader : public SingletoneBase<Loader> {
  CLASS(Loader, engine::Component)
 public:
  static const char* const GarageAddress;
  static constexpr const char* ScreenAddress = "LoaderUI"_inContent;

  static void LoadScene(int buildIndex, const std::string& title, SceneMode mode, bool isGameplay, bool isShowAd,
                        bool fadeIn);
  static void LoadScene(LevelData& levelData, const std::string& title, SceneMode mode, bool isShowAd, bool fadeIn);
  struct WayToGarage {
    bool ShowAd = false, FadeIn = false, LeaveChatOfRoom = true;
  };
  static void LoadGarage(WayToGarage way);

  bool IsLoading() const { return m_IsLoading; }
  engine::Event<float> OnChangeProgress;
  void LoadHasErrorReturnToGarage();
  void LoadingComplete(bool isGameplay);

 protected:
  void OnCreate() override;

 private:
  struct Request {
    std::shared_ptr<ILoadable> Scene;
    std::shared_ptr<IWaitable> WaitFor;
    bool IsShowAd = false, FadeIn = false, IsGarage = false;
  };
  void Start(Request request);
  engine::Task<void> LoadSceneAsync(Request request, engine::CancelToken token);
  engine::Task<void> LoadOrReturn(Request request, engine::CancelToken token);
  engine::Task<void> Cover(Request request, engine::CancelToken token);
  void Fail(const Request& request, const char* term);
  ILoadingScreen* Screen();

  bool m_IsLoading = false;
  engine::Ref<engine::SceneObject> m_loaderPanelInstance;
  engine::CancelSource m_Sequence;  // a later load ends the one before
};

}  // namespace Drav::SceneManagment

namespace Drav {
using SceneManagment::Loader;
}
