/*
 * Keeps a copy of what OpenGL was last told and calls it only where a wanted value differs from
 * that copy. The small setters swap the new value into the shared gl object and compare it with
 * the old one, while Apply does the same for a whole DrawState, field by field. This holds only
 * while changes to the tracked state go through here, since a direct OpenGL call would leave the
 * copy wrong and a needed call could then be skipped.
 */
#include "engine/render/gl_state.h"

#include <utility>

namespace engine {

GlState gl;

void GlState::UseProgram(unsigned program) {
  if (std::exchange(Program, program) != program) glUseProgram(program);
}
void GlState::BindArray(unsigned array) {
  if (std::exchange(Array, array) != array) glBindVertexArray(array);
}
void GlState::BindVertices(unsigned buffer) {
  if (std::exchange(Vertices, buffer) != buffer) glBindBuffer(GL_ARRAY_BUFFER, buffer);
}

void GlState::BindTexture(int unit, GLenum kind, unsigned texture) {
  // Returns before the unit is made active, so after this call the active unit need not be the one
  // asked for.
  if (std::exchange(Textures[unit], texture) == texture) return;
  if (std::exchange(Unit, unit) != unit) glActiveTexture(GLenum(GL_TEXTURE0 + unit));
  glBindTexture(kind, texture);
}
void GlState::SelectTexture(GLenum kind, unsigned texture) {
  // Makes the upload unit active even when the texture is already bound there, because uploads act
  // on the active unit and BindTexture may return early.
  if (std::exchange(Unit, UploadUnit) != UploadUnit) glActiveTexture(GL_TEXTURE0 + UploadUnit);
  BindTexture(UploadUnit, kind, texture);
}
void GlState::ForgetTexture(unsigned texture) {
  // Deleting a bound texture sets its binding back to 0 in OpenGL, and the copy has to follow.
  // Otherwise a new texture that gets the same name would seem bound already.
  for (unsigned& bound : Textures)
    if (bound == texture) bound = 0;
}

static GLenum ToGl(Compare compare) {
  // Indexed by the enum's value, so the order here must follow that of Compare.
  static constexpr GLenum names[] = {GL_ALWAYS, GL_NEVER,  GL_LESS,    GL_LEQUAL,
                                     GL_EQUAL,  GL_GEQUAL, GL_GREATER, GL_NOTEQUAL};
  return names[int(compare)];
}
static GLenum ToGl(StencilAction action) {
  static constexpr GLenum names[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR, GL_INVERT};
  return names[int(action)];
}

static void Switch(GLenum what, bool was, bool wanted) {
  if (wanted && !was) glEnable(what);
  if (was && !wanted) glDisable(what);
}

static void SetBlend(Blend blend) {
  switch (blend) {
    case Blend::None: break;
    // Alpha has its own factors so that coverage adds up in the target: 0.5 drawn over 0.5 gives
    // 0.75. Add leaves the target's alpha as it was.
    case Blend::Alpha: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA); break;
    case Blend::Premultiplied: glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA); break;
    case Blend::Add: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE); break;
  }
}

static bool UsesStencil(const DrawState& state) {
  return state.StencilTest != Compare::Always || state.StencilPass != StencilAction::Keep;
}

void GlState::Apply(DrawState now) {
  // Scissor counts from the top, OpenGL from the bottom. In a window 720 high, y 100 with height
  // 50 becomes 570. This comes before the comparison because State holds the turned rectangle.
  if (now.Scissor && WindowHeight) now.Scissor->y = float(WindowHeight) - now.Scissor->y - now.Scissor->height;
  if (now == State) return;
  const DrawState was = std::exchange(State, now);

  Switch(GL_BLEND, was.Blend != Blend::None, now.Blend != Blend::None);
  if (now.Blend != was.Blend) SetBlend(now.Blend);
  // OpenGL writes no depth while the depth test is off, so writing alone also turns it on, with
  // GL_ALWAYS letting everything pass.
  Switch(GL_DEPTH_TEST, was.DepthTest || was.DepthWrite, now.DepthTest || now.DepthWrite);
  if (now.DepthTest != was.DepthTest) glDepthFunc(now.DepthTest ? GL_LEQUAL : GL_ALWAYS);
  if (now.DepthWrite != was.DepthWrite) glDepthMask(now.DepthWrite);
  Switch(GL_CULL_FACE, was.Cull, now.Cull);
  if (now.WriteColor != was.WriteColor) glColorMask(now.WriteColor, now.WriteColor, now.WriteColor, now.WriteColor);
  Switch(GL_POLYGON_OFFSET_FILL, was.DepthBias != 0, now.DepthBias != 0);
  // A bias of 0 needs no call as the offset is switched off, and going from 0 back to an earlier
  // bias counts as a change and sends it again.
  if (now.DepthBias != was.DepthBias && now.DepthBias != 0) glPolygonOffset(now.DepthBias, now.DepthBias * 1.5f);

  Switch(GL_SCISSOR_TEST, was.Scissor.has_value(), now.Scissor.has_value());
  if (now.Scissor && now.Scissor != was.Scissor) {
    const Rect& r = *now.Scissor;
    // A negative width or height is an error in OpenGL, so it becomes 0, which lets nothing
    // through.
    glScissor(RoundToInt(r.x), RoundToInt(r.y), std::max(0, RoundToInt(r.width)), std::max(0, RoundToInt(r.height)));
  }
  Switch(GL_STENCIL_TEST, UsesStencil(was), UsesStencil(now));
  // Function and action are sent only while the stencil is in use, and then with every changed
  // state, without comparing them one by one.
  if (!UsesStencil(now)) return;
  glStencilFunc(ToGl(now.StencilTest), now.StencilValue, unsigned(now.StencilMask));
  glStencilOp(GL_KEEP, GL_KEEP, ToGl(now.StencilPass));
}

}  // namespace engine
