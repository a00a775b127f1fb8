#pragma once
// The names of shader properties, for materials and their overrides.

namespace Drav::GameConstants {

inline constexpr const char* SHADER_PROPERTIES_MAINTEX_TILING_OFFSET = "_MainTex_ST";
inline constexpr const char* SHADER_PROPERTIES_LIGHT_EMMISION = "_EmissionForce";
inline constexpr const char* SHADER_PROPERTIES_COLOR_EMMISION = "_EmissionColor";
inline constexpr const char* SHADER_PROPERTIES_COLOR = "_Color";

}  // namespace Drav::GameConstants
