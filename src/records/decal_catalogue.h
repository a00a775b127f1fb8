#pragma once
#include <cstdint>

namespace Kelto::LiveryCreatorSystem {

// Whoever knows all decals of the game. Scenes without one can't check decals.
struct IDecalCatalogue {
  virtual ~IDecalCatalogue() = default;
  virtual bool HasDecal(int32_t decalID) const = 0;
};

}  // namespace Kelto::LiveryCreatorSystem
