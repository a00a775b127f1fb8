/*
 * Describes the fields of DecalData to the engine's type system, most under a short name such as
 * "uvX" for uvPosX, which keeps the written text of long decal lists small.
 */
#include "records/decal_data.h"

namespace Kelto::LiveryCreatorSystem {

DESCRIBE(DecalData) {
  FIELD(decalID).As("id");
  FIELD(uvPosX).As("uvX");
  FIELD(uvPosY).As("uvY");
  FIELD(rotation).As("rot");
  FIELD(scale).As("s");
  FIELD(flipX).As("fX");
  FIELD(flipY).As("fY");
  FIELDS(r, g, b, a);
  FIELD(hitLocalPointX).As("hPX");
  FIELD(hitLocalPointY).As("hPY");
  FIELD(hitLocalPointZ).As("hPZ");
  FIELD(hitLocalPointNormalX).As("hNX");
  FIELD(hitLocalPointNormalY).As("hNY");
  FIELD(hitLocalPointNormalZ).As("hNZ");
}

}  // namespace Kelto::LiveryCreatorSystem
