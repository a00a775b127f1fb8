#pragma once
// The smaller services of a games portal: its leaderboards, its markers for a ready and a running game, its rating
// dialog, and the language that it was opened in.
#include <vector>

#include "foundation/singletons.h"

namespace Vandor::Yandex {

struct GameReadyAPI {
  static inline bool Logging = false;
  static void Ready() { Log("Ready"); }
  static void GameplayStart() { Log("Gameplay Start"); }
  static void GameplayStop() { Log("Gameplay Stop"); }

 private:
  static void Log(const char* what) {
    if (Logging) engine::LogInfo("GameReadyAPI: {}", what);
  }
};

class RateUsCallbacks : public engine::Component {  // called by the page
  CLASS(RateUsCallbacks, engine::Component)
 public:
  bool IsCanRate = false, ReteResult = false, IsReceivedRateResult = false, IsInitialized = false;
  void SetCanRate(std::string text);
  void SetRateResult(std::string text);

 protected:
  void OnCreate() override { Object().Persist(); }
};
struct YandexRateUs {
  static inline bool Logging = true;
  static void Initialize() {}
  static bool IsInitialized() { return false; }
  static bool IsCanRate() { return false; }
  static engine::Task<bool> Rate();
  static void Log(const std::string& message);
};

// Sends scores at most every few seconds; of several for one board only the last.
class YandexLeaderboard : public Drav::SingletoneBase<YandexLeaderboard> {
  CLASS(YandexLeaderboard, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "YandexLB_";
  static constexpr float COOLDOWN_SET_SCORE = 3;
  static void IncreaseScore(const std::string& leaderboardName, int increase, const std::string& extraData = {});
  static void SetScore(const std::string& leaderboardName, int score, const std::string& extraData = {});
  static int GetScore(const std::string& leaderboardName);

 protected:
  void OnCreate() override {
    if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
  }

 private:
  struct ScoreContainer {
    std::string leaderboardName;
    int scoreValue;
  };
  int CurrentScore(const std::string& leaderboardName) const;
  void Queue(const std::string& leaderboardName, int score);
  engine::Task<void> SendScores();
  std::vector<ScoreContainer> _queue;
  bool m_Sending = false;
};

class YandexSetup : public Drav::SingletoneBase<YandexSetup> {
  CLASS(YandexSetup, engine::Component)
 protected:
  void OnCreate() override {
    if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
  }
};

// Applies the saved settings again once the platform's language is known.
class YandexLanguageInit : public Drav::SingletoneBase<YandexLanguageInit> {
  CLASS(YandexLanguageInit, engine::Component)
 protected:
  void OnCreate() override;

 private:
  void Apply();
};

struct YandexUtility {  // the browser's console, which only a page has
  static void ConsoleLog(const std::string&) {}
  static void ConsoleLogError(const std::string&) {}
};

}  // namespace Vandor::Yandex

namespace Drav {
using Vandor::Yandex::GameReadyAPI;
using Vandor::Yandex::YandexLeaderboard;
using Vandor::Yandex::YandexRateUs;
using Vandor::Yandex::YandexUtility;
}  // namespace Drav
