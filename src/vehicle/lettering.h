#pragma once
// Writes words into pictures that are painted on cars: number plates and liveries.
#include <string_view>

#include "engine/render/image.h"

namespace Drav::VehicleManagment {

// In the interface's heaviest font, centred; `height` is that of capital letters, in pixels. Words wider than `width`
// become smaller. One character of the icon font stands alone. Writes nothing where no interface was started, as on
// servers.
void WriteWords(engine::Image& image, std::string_view words, engine::Vec2 middle, float height, float width,
                const engine::Color& color);

}  // namespace Drav::VehicleManagment
