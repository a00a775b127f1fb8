#pragma once
// Remembers the state that OpenGL was given last, so that nothing is sent twice. For the .cpp files behind device.h
// only.
#include <GLES3/gl3.h>

#include "engine/render/device.h"

namespace engine {

struct GlState {
  static constexpr int UploadUnit = 8;  // textures are filled here, where no shader reads

  void UseProgram(unsigned program);
  void BindArray(unsigned array);
  void BindVertices(unsigned buffer);
  void BindTexture(int unit, GLenum kind, unsigned texture);
  void SelectTexture(GLenum kind, unsigned texture);  // for the calls that follow
  void Apply(DrawState state);

  // Names are given out again after they were deleted.
  void ForgetTexture(unsigned texture);

  unsigned Program = 0, Array = 0, Vertices = 0, Textures[UploadUnit + 1] = {};
  int Unit = 0;
  DrawState State;       // Device::Start makes a new context match it
  int WindowHeight = 0;  // while the window is the target
  size_t Memory = 0;
};
extern GlState gl;

}  // namespace engine
