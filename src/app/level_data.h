#pragma once
// The facts about a level that the client has before it loads it.
#include "engine/loop/task.h"
#include "engine/scene/address.h"
#include "engine/ui/pictures.h"

namespace Drav::Levels {

class LevelData : public engine::Asset {
  CLASS(LevelData, engine::Asset)
 public:
  std::string Id;
  std::string m_RefIconButton;   // address of the picture on the level's button in the garage
  bool IsGameplayScene = false;  // somebody drives in it
  bool UseCatalogued = false;    // found by Address, else by BuildIndex
  int BuildIndex = 0;
  engine::Address Address;
  std::string LeaderboardIdentifierTime, LeaderboardIdentifierScore;

  engine::Task<engine::ui::Picture> GetIconButtonAsync() const;  // none without an address
};

}  // namespace Drav::Levels

namespace Drav {
using Levels::LevelData;
}
