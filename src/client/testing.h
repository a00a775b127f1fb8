#pragma once
// For tests of rules and places: what a fixture calls first, so that nothing of an earlier test is left.
#include "app/testing_services.h"
#include "client/connect.h"
#include "data/game_data.h"
#include "data/text_save_provider.h"

namespace Drav::Testing {

// The game's static state as at its start, with all hooks filled and an empty save, which it returns.
inline std::shared_ptr<Data::MemorySaveProvider> FreshGame() {
  FillHooks();
  FreshApplication();
  auto save = std::make_shared<Data::MemorySaveProvider>();
  Data::GameData::UseForTests(save);
  return save;
}

}  // namespace Drav::Testing
