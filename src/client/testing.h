#pragma once
// The first call of a fixture in tests of the game's rules. It removes everything that an earlier test has left.
#include "app/testing_services.h"
#include "client/connect.h"
#include "data/game_data.h"
#include "data/text_save_provider.h"

namespace Drav::Testing {

// Resets the game's static state, fills all hooks, and returns a new empty save.
inline std::shared_ptr<Data::MemorySaveProvider> FreshGame() {
  FillHooks();
  FreshApplication();
  auto save = std::make_shared<Data::MemorySaveProvider>();
  Data::GameData::UseForTests(save);
  return save;
}

}  // namespace Drav::Testing
