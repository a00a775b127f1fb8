#pragma once
// One decal placed on a car's livery: the same record serves the editor, the save of each car and the network.
#include <cstdint>

#include "engine/types/type.h"

namespace Kelto::LiveryCreatorSystem {

struct DecalData {
  CLASS(DecalData, void)
  int32_t decalID = 0;
  float uvPosX = 0, uvPosY = 0;  // centre, in texture coordinates
  float rotation = 0;            // degrees, counter-clockwise
  float scale = 0;
  bool flipX = false, flipY = false;
  uint8_t r = 0, g = 0, b = 0, a = 0;
  // Where the editor picked the surface, in the space of the livery target; not sent.
  float hitLocalPointX = 0, hitLocalPointY = 0, hitLocalPointZ = 0;
  float hitLocalPointNormalX = 0, hitLocalPointNormalY = 0, hitLocalPointNormalZ = 0;
  friend bool operator==(const DecalData&, const DecalData&) = default;
};

}  // namespace Kelto::LiveryCreatorSystem
