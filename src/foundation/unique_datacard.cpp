/*
 * Describes UniqueDatacard to the engine, with Id as its field.
 */
#include "foundation/unique_datacard.h"

namespace Drav {

DESCRIBE(UniqueDatacard) { FIELDS(Id); }

}  // namespace Drav
