#pragma once
// A field of content that names a template or a scene, to be made later: one that isn't there is a fault.
#include "engine/scene/content.h"

namespace engine {

struct Address : std::string {
  using std::string::string;
  static const CustomValue& Custom();
};

}  // namespace engine
