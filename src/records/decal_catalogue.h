#pragma once
#include <cstdint>

namespace Kelto::LiveryCreatorSystem {

// The class that knows all decals of the game implements this. Scenes without one can't check decals.
struct IDecalCatalogue {
  virtual ~IDecalCatalogue() = default;
  virtual bool HasDecal(int32_t decalID) const = 0;
};

}  // namespace Kelto::LiveryCreatorSystem
