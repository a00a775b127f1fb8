/*
 * Checks that a board's score is known at once, but reaches the save only after some frames.
 */
#include "platform/portal/portal_features.h"

#include <doctest/doctest.h>

#include "data/game_data.h"
#include "data/text_save_provider.h"

using namespace Drav;
using engine::world;

TEST_CASE("of several scores for a board the last is sent, and only then kept") {
  engine::LogCapture log;
  GameData::UseForTests(std::make_shared<Data::MemorySaveProvider>());
  YandexLeaderboard::SetScore("drift", 50);
  YandexLeaderboard::SetScore("drift", 40);
  YandexLeaderboard::IncreaseScore("drift", 10);
  YandexLeaderboard::IncreaseScore("drift", 0);
  YandexLeaderboard::SetScore("", 5);
  // The 40 doesn't replace the higher 50, so the increase gives 50 + 10 = 60.
  CHECK(YandexLeaderboard::GetScore("drift") == 60);
  CHECK(log.Count(engine::LogLevel::Error) == 2);
  CHECK(GameData::Current().GetInt("YandexLB_drift", 0) == 0);
  // 16 frames of 0.2 make 3.2 seconds, enough for the waiting score to go out.
  for (int i = 0; i < 16; ++i) world.Frame(0.2);
  CHECK(GameData::Current().GetInt("YandexLB_drift", 0) == 60);
  world.Quit();
  GameData::UseForTests(nullptr);
}
