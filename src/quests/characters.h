#pragma once
// The characters who give the player his tasks: their names and portraits.
#include <string>
#include <vector>

#include "engine/loop/task.h"
#include "engine/types/type.h"
#include "engine/ui/values.h"

namespace Drav::Characters {

enum class ChVariant : uint8_t { none, Nica, Andy, MariaTeresa, Begijioni, Boatswain };
ENUM(ChVariant, none, Nica, Andy, MariaTeresa, Begijioni, Boatswain)

struct ChUtility {
  static const std::vector<ChVariant>& GetAll();  // all values except None
  static engine::Task<void> PreloadIconsAsync();
};

// Both throw std::out_of_range for none and for values without a name.
struct ChVariantExtension {
  static std::string GetLocalizedName(ChVariant chVariant);
  static engine::Task<engine::ui::Picture> GetIconAsync(ChVariant chVariant);
};

}  // namespace Drav::Characters
