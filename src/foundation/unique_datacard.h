#pragma once
// Base of configuration assets that saves refer to by an id of their own.
#include "engine/scene/content.h"

namespace Drav {

class UniqueDatacard : public engine::Asset {
  CLASS(UniqueDatacard, engine::Asset)
 public:
  std::string Id;
  bool EqualsById(const UniqueDatacard* other) const { return other && other->Id == Id; }
};

}  // namespace Drav
