#pragma once
// The shaders' sources. One surface program serves all materials; defines switch its parts.
namespace engine::shaders {

extern const char* const FrameBlock;  // uniforms of a view, and helpers that every program may use
extern const char* const Table;       // goes before the vertex stages of surfaces and shadows
extern const char* const SurfaceVertex;
extern const char* const SurfaceFragment;
extern const char* const ShadowVertex;
extern const char* const ShadowFragment;
extern const char* const FullVertex;  // a triangle over the whole target, with the direction seen through each pixel
extern const char* const SkyFragment;
extern const char* const MirrorFragment;  // paints the picture of the surroundings that surfaces mirror
extern const char* const QuadVertex;
extern const char* const QuadFragment;

}  // namespace engine::shaders
