#include "engine/render/device.h"

#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "engine/input/display.h"
#include "engine/render/gl_state.h"
#include "engine/window/window.h"

namespace engine {

Device device;

Shared<Geometry> Geometry::Create(std::initializer_list<Attribute> layout, bool changing) {
  Shared<Geometry> geometry(new Geometry);
  Geometry& g = *geometry;
  g.m_Changing = changing;
  if (!device.Ready()) return geometry;
  int stride = 0;
  for (const Attribute& attribute : layout) stride += attribute.Components * (attribute.Bytes ? 1 : 4);
  glGenVertexArrays(1, &g.m_Array);
  glGenBuffers(1, &g.m_Vertices);
  glGenBuffers(1, &g.m_Indices);
  gl.BindArray(g.m_Array);
  gl.BindVertices(g.m_Vertices);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, g.m_Indices);
  size_t offset = 0;
  for (const Attribute& a : layout) {
    glEnableVertexAttribArray(unsigned(a.Location));
    glVertexAttribPointer(unsigned(a.Location), a.Components, a.Bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, a.Bytes, stride,
                          reinterpret_cast<void*>(offset));
    offset += size_t(a.Components) * (a.Bytes ? 1 : 4);
  }
  return geometry;
}

Geometry::~Geometry() {
  if (!m_Array || !device.Ready()) return;
  if (gl.Array == m_Array) gl.BindArray(0);
  if (gl.Vertices == m_Vertices) gl.BindVertices(0);
  glDeleteVertexArrays(1, &m_Array);
  glDeleteBuffers(1, &m_Vertices);
  glDeleteBuffers(1, &m_Indices);
  gl.Memory -= m_VertexBytes + m_IndexBytes;
}

unsigned Geometry::Usage() const { return m_Changing ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW; }

void Geometry::SetVertices(const void* vertices, size_t bytes) {
  if (!m_Array) return;
  gl.BindVertices(m_Vertices);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes), vertices, Usage());
  gl.Memory += bytes - std::exchange(m_VertexBytes, bytes);
}

void Geometry::SetIndices(std::span<const uint32_t> indices) {
  if (!m_Array) return;
  m_Quads = 0;
  m_ShortIndices = std::ranges::all_of(indices, [](uint32_t index) { return index < 0xffff; });
  std::vector<uint16_t> shorter;
  if (m_ShortIndices) shorter.assign(indices.begin(), indices.end());
  std::span<const std::byte> bytes = m_ShortIndices ? std::as_bytes(std::span(shorter)) : std::as_bytes(indices);
  gl.BindArray(m_Array);  // the index buffer belongs to it
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(bytes.size()), bytes.data(), Usage());
  gl.Memory += bytes.size() - std::exchange(m_IndexBytes, bytes.size());
}

void Geometry::SetQuadIndices(size_t quads) {
  if (quads <= m_Quads) return;
  quads += quads / 2;
  std::vector<uint32_t> indices;
  indices.reserve(quads * 6);
  for (uint32_t i = 0; i < quads * 4; i += 4) indices.insert(indices.end(), {i, i + 1, i + 2, i, i + 2, i + 3});
  SetIndices(indices);
  m_Quads = quads;
}

// A browser gives its own name, and that of the card only through an extension.
static std::string_view NameOfCard() {
  constexpr GLenum unmaskedRenderer = 0x9246;
  auto text = [](GLenum name) { return std::string_view(reinterpret_cast<const char*>(glGetString(name))); };
  return text(text(GL_EXTENSIONS).find("WEBGL_debug_renderer_info") != std::string_view::npos ? unmaskedRenderer
                                                                                              : GL_RENDERER);
}

bool Device::Start() {
  m_Ready = window.HasGraphics();
  if (!m_Ready) return false;
  gl = {};
  glDepthFunc(GL_ALWAYS);  // the rest of a DrawState is as OpenGL begins
  glDepthMask(false);
  glGenVertexArrays(1, &m_EmptyArray);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &MostSize);
  glFrontFace(GL_CCW);  // the world is left-handed, and pictures are drawn from the top
  std::string_view card = NameOfCard();
  m_Software = false;
  for (const char* name : {"llvmpipe", "softpipe", "SwiftShader", "Software", "Basic Render"})
    m_Software |= card.find(name) != card.npos;
  LogInfo("graphics: {}", card);
  return true;
}

void Device::Stop() {
  m_Screen = m_Window = {};
  m_Ready = false;
}

size_t Device::Memory() const { return gl.Memory; }

static bool FitsDisplay(const Shared<RenderTarget>& target) {
  return target && target->Width() == display.Width && target->Height() == display.Height;
}

RenderTarget& Device::Window() {
  if (FitsDisplay(m_Window)) return *m_Window;
  m_Window = Shared<RenderTarget>(new RenderTarget(display.Width, display.Height, {}));
  m_Window->m_IsWindow = true;
  return *m_Window;
}

RenderTarget& Device::Screen() {
  if (m_Ready && window.Mode() == WindowMode::Window && !m_KeepsPicture) {
    m_Screen = {};
    return Window();
  }
  if (!FitsDisplay(m_Screen)) m_Screen = RenderTarget::Create(display.Width, display.Height);
  return *m_Screen;
}

void Device::Present() {
  LastFrame = std::exchange(Statistics, {});
  if (!m_Ready) return;
  if (window.Mode() != WindowMode::Window) {
    glFinish();  // nothing else holds the program back: frames would pile up before the driver
    return;
  }
  if (m_KeepsPicture) Copy(Screen(), Window());
  window.Present();
}

void Device::Draw(Shader& shader, const Geometry& geometry, const DrawState& state, int first, int count,
                  int instances) {
  if (!geometry.m_Array || instances <= 0 || count <= 0 || !shader.Works()) return;
  gl.Apply(state);
  gl.UseProgram(shader.m_Program);
  gl.BindArray(geometry.m_Array);
  GLenum type = geometry.m_ShortIndices ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
  auto offset = reinterpret_cast<void*>(size_t(first) * (geometry.m_ShortIndices ? 2 : 4));
  if (instances == 1)
    glDrawElements(GL_TRIANGLES, count, type, offset);
  else
    glDrawElementsInstanced(GL_TRIANGLES, count, type, offset, instances);
  ++Statistics.Draws;
  Statistics.Triangles += long(count / 3) * instances;
}

void Device::DrawTriangle(Shader& shader, const DrawState& state) {
  if (!shader.Works()) return;
  gl.Apply(state);
  gl.UseProgram(shader.m_Program);
  gl.BindArray(m_EmptyArray);
  glDrawArrays(GL_TRIANGLES, 0, 3);
  ++Statistics.Draws;
}

void Device::Copy(RenderTarget& from, RenderTarget& to) {
  if (!from.m_Frame || !to.Exists()) return;
  gl.Apply({});  // a scissor would cut the copy
  glBindFramebuffer(GL_READ_FRAMEBUFFER, from.m_Frame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to.m_Frame);
  bool same = from.m_Width == to.m_Width && from.m_Height == to.m_Height;
  int top = to.m_IsWindow ? to.m_Height : 0;
  glBlitFramebuffer(0, 0, from.m_Width, from.m_Height, 0, top, to.m_Width, to.m_Height - top, GL_COLOR_BUFFER_BIT,
                    same ? GL_NEAREST : GL_LINEAR);
  to.Bind();
}

void Device::SetBlock(const void* data, size_t bytes) {
  if (!m_Ready) return;
  if (!m_Block) glGenBuffers(1, &m_Block);
  glBindBufferBase(GL_UNIFORM_BUFFER, 0, m_Block);  // where a new shader looks for its block
  glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(bytes), data, GL_STREAM_DRAW);
}

}  // namespace engine
