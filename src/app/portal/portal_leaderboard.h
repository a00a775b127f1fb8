#pragma once
// A games portal's leaderboards.
#include <vector>

#include "foundation/singletons.h"

namespace Vandor::Yandex {

// Saves one score every few seconds, and of several for one board only the last. No portal gets them yet.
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
  bool _sending = false;
};

}  // namespace Vandor::Yandex

namespace Drav {

using Vandor::Yandex::YandexLeaderboard;

}  // namespace Drav
