#include "foundation/singletons.h"

#include "engine/types/document.h"

namespace Drav {

std::string FullTypeName(const engine::TypeInfo& type) {
  std::string stored = engine::StoredTypeName(type);
  return stored.substr(0, stored.rfind(','));
}

}  // namespace Drav
