/*
 * Holds the frame colours of the tuning buttons, the vehicle selection and the daily items as
 * compile-time constants. The components are red, green, blue and opacity from 0 to 1, and every
 * colour here is fully opaque.
 */
#pragma once
// Frames whose colours tell what is owned, chosen or locked.
#include "engine/math/vector.h"

namespace Drav::GameConstants {

inline constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_INSTALLED{1, 1, 1, 1};
inline constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_CHANGE{0.36f, 0.81f, 1, 1};
// Both vehicle previews use this same green, but each constant has its own copy, so a change here
// doesn't reach them.
inline constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_MONEY{0.28f, 0.84f, 0.28f, 1};
inline constexpr engine::Color TUNING_BUTTON_FRAME_COLOR_CRYSTALS{1, 0.72f, 0.24f, 1};
inline constexpr engine::Color VEHICLE_SELECTION_BUTTON_FRAME_COLOR_SELECTED_PURCHASED{1, 1, 1, 1};
inline constexpr engine::Color VEHICLE_SELECTION_BUTTON_FRAME_COLOR_SELECTED_PREVIEW{0.28f, 0.84f, 0.28f, 1};
inline constexpr engine::Color VEHICLE_SELECTION_BUTTON_USE_FRAME_COLOR_SELECTED_PURCHASED{1, 1, 1, 1};
inline constexpr engine::Color VEHICLE_SELECTION_BUTTON_USE_FRAME_COLOR_SELECTED_CHANGE{0.36f, 0.81f, 1, 1};
inline constexpr engine::Color VEHICLE_SELECTION_BUTTON_USE_FRAME_COLOR_SELECTED_PREVIEW{0.28f, 0.84f, 0.28f, 1};
inline constexpr engine::Color DAILY_COLOR_LOCK{1, 1, 1, 1};
inline constexpr engine::Color DAILY_COLOR_COLLECTED{0.4f, 0.71f, 1, 1};
inline constexpr engine::Color DAILY_COLOR_AVAILABLE{1, 0.73f, 0.1f, 1};

}  // namespace Drav::GameConstants
