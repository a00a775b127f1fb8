#include "engine/render/device.h"

#include <GLES3/gl3.h>

#include <cstring>

#include "engine/core/log.h"
#include "engine/input/display.h"
#include "engine/window/window.h"

namespace engine {

Device device;

// ---- Textures

Texture::Texture(int width, int height, TextureOptions options)
    : m_Width(std::max(1, width)), m_Height(std::max(1, height)), m_Options(options) {}

Shared<Texture> Texture::Create(int width, int height, const void* rgba, TextureOptions options) {
  Shared<Texture> texture(new Texture(width, height, options));
  if (!device.Ready()) return texture;
  width = texture->m_Width;
  height = texture->m_Height;
  glGenTextures(1, &texture->m_Name);
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, texture->m_Name);
  int levels = 1;
  if (options.Mipmaps)
    while (std::max(width, height) >> levels) ++levels;
  glTexStorage2D(GL_TEXTURE_2D, levels, options.Srgb ? GL_SRGB8_ALPHA8 : GL_RGBA8, width, height);
  GLint closest = options.Smooth ? GL_LINEAR : GL_NEAREST;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, closest);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, options.Mipmaps ? GL_LINEAR_MIPMAP_LINEAR : closest);
  GLint wrap = options.Repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
  if (rgba) {
    texture->Update(0, 0, width, height, rgba);
    texture->RebuildMipmaps();
  }
  return texture;
}

Shared<Texture> Texture::Create(const Image& image, TextureOptions options) {
  return Create(image.Width, image.Height, image.Empty() ? nullptr : image.Pixels.data(), options);
}

const Shared<Texture>& Texture::White() {
  static Shared<Texture> white;
  if (!white || (device.Ready() && !white->m_Name)) {
    const uint32_t pixel = 0xffffffff;
    white = Create(1, 1, &pixel);
  }
  return white;
}

Texture::~Texture() {
  if (m_Name && device.Ready()) glDeleteTextures(1, &m_Name);
}

void Texture::Update(int x, int y, int width, int height, const void* rgba) {
  if (!m_Name || width <= 0 || height <= 0) return;
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, m_Name);
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
}

void Texture::RebuildMipmaps() {
  if (!m_Name || !m_Options.Mipmaps) return;
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, m_Name);
  glGenerateMipmap(GL_TEXTURE_2D);
}

void BindTexture(const Texture& texture, int unit) {
  glActiveTexture(GLenum(GL_TEXTURE0 + unit));
  glBindTexture(GL_TEXTURE_2D, texture.m_Name ? texture.m_Name : Texture::White()->m_Name);
}

// ---- Targets

RenderTarget::RenderTarget(int width, int height, TargetOptions options)
    : m_Width(std::max(1, width)), m_Height(std::max(1, height)), m_Options(options) {}

static void AttachRenderbuffer(unsigned& name, GLenum attachment, GLenum format, int samples, int width, int height) {
  glGenRenderbuffers(1, &name);
  glBindRenderbuffer(GL_RENDERBUFFER, name);
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? samples : 0, format, width, height);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, name);
}

Shared<RenderTarget> RenderTarget::Create(int width, int height, TargetOptions options) {
  Shared<RenderTarget> target(new RenderTarget(width, height, options));
  RenderTarget& t = *target;
  if (!device.Ready()) {
    t.m_Texture = Texture::Create(width, height);
    return target;
  }
  if (options.Samples > 1) {
    GLint most = 1;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    t.m_Options.Samples = std::min(options.Samples, int(most));
  }
  glGenFramebuffers(1, &t.m_Frame);
  if (options.ShadowMap) {
    t.m_Texture = Shared<engine::Texture>(new engine::Texture(width, height, {}));
    glGenTextures(1, &t.m_Texture->m_Name);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, t.m_Texture->m_Name);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, t.m_Width, t.m_Height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
    glBindFramebuffer(GL_FRAMEBUFFER, t.m_Frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, t.m_Texture->m_Name, 0);
    GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
  } else {
    t.m_Texture = Texture::Create(t.m_Width, t.m_Height, nullptr, {.Mipmaps = options.Mipmaps});
    glBindFramebuffer(GL_FRAMEBUFFER, t.m_Frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, t.m_Texture->m_Name, 0);
    if (t.m_Options.Samples > 1) {
      glGenFramebuffers(1, &t.m_SampledFrame);
      glBindFramebuffer(GL_FRAMEBUFFER, t.m_SampledFrame);
      AttachRenderbuffer(t.m_SampledColor, GL_COLOR_ATTACHMENT0, GL_RGBA8, t.m_Options.Samples, t.m_Width, t.m_Height);
    }
    if (options.Depth)
      AttachRenderbuffer(t.m_Depth, GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH24_STENCIL8, t.m_Options.Samples, t.m_Width,
                         t.m_Height);
  }
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
    LogError("the graphics card refuses a target of {} x {}", width, height);
  return target;
}

RenderTarget::~RenderTarget() {
  if (!m_Frame || !device.Ready()) return;
  glDeleteFramebuffers(1, &m_Frame);
  if (m_SampledFrame) glDeleteFramebuffers(1, &m_SampledFrame);
  if (m_SampledColor) glDeleteRenderbuffers(1, &m_SampledColor);
  if (m_Depth) glDeleteRenderbuffers(1, &m_Depth);
}

void RenderTarget::Bind() {
  if (!m_Frame) return;
  glBindFramebuffer(GL_FRAMEBUFFER, m_SampledFrame ? m_SampledFrame : m_Frame);
  glViewport(0, 0, m_Width, m_Height);
}

void RenderTarget::Clear(const Color& color) {
  if (!m_Frame) return;
  Bind();
  device.Apply({.DepthWrite = true});
  glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
  GLbitfield what = m_Depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : 0;
  glClear(GL_COLOR_BUFFER_BIT | what);
}

void RenderTarget::ClearDepth() {
  if (!m_Frame) return;
  Bind();
  device.Apply({.DepthWrite = true});
  glClear(m_Depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_DEPTH_BUFFER_BIT);
}

void RenderTarget::Resolve() {
  if (!m_Frame) return;
  if (m_SampledFrame) {
    device.Apply({});  // a scissor would cut the copy
    glBindFramebuffer(GL_READ_FRAMEBUFFER, m_SampledFrame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_Frame);
    glBlitFramebuffer(0, 0, m_Width, m_Height, 0, 0, m_Width, m_Height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  }
  m_Texture->RebuildMipmaps();
}

Image RenderTarget::Read() const {
  Image image(m_Width, m_Height);
  if (!m_Frame) return image;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, m_Frame);
  glReadPixels(0, 0, m_Width, m_Height, GL_RGBA, GL_UNSIGNED_BYTE, image.Pixels.data());
  return image;
}

Task<Image> RenderTarget::ReadLater() const {
  Completion<Image> result;
  if (!m_Frame) {
    result.Set(Image(m_Width, m_Height));
    return result.Get();
  }
  unsigned buffer;
  glGenBuffers(1, &buffer);
  glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
  glBufferData(GL_PIXEL_PACK_BUFFER, GLsizeiptr(m_Width) * m_Height * 4, nullptr, GL_STREAM_READ);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, m_Frame);
  glReadPixels(0, 0, m_Width, m_Height, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
  GLsync fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
  glFlush();
  device.m_Readings.push_back({buffer, fence, m_Width, m_Height, result});
  return result.Get();
}

// ---- Shaders

static unsigned CompileStage(GLenum stage, const std::string& source, std::string_view name) {
  unsigned shader = glCreateShader(stage);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  GLint good = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
  if (good) return shader;
  char log[2000] = "";
  glGetShaderInfoLog(shader, sizeof log, nullptr, log);
  LogError("shader {}, {} stage: {}", name, stage == GL_VERTEX_SHADER ? "vertex" : "fragment", log);
  glDeleteShader(shader);
  return 0;
}

Shared<Shader> Shader::Create(std::string_view name, std::string_view vertex, std::string_view fragment,
                              std::string_view defines) {
  Shared<Shader> shader(new Shader(name));
  if (!device.Ready()) return shader;
  std::string head =
      "#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2DShadow;\n";
  head += defines;
  unsigned first = CompileStage(GL_VERTEX_SHADER, head + std::string(vertex), name);
  unsigned second = CompileStage(GL_FRAGMENT_SHADER, head + std::string(fragment), name);
  if (first && second) {
    unsigned program = glCreateProgram();
    glAttachShader(program, first);
    glAttachShader(program, second);
    glLinkProgram(program);
    GLint good = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    if (good) {
      shader->m_Program = program;
    } else {
      char log[2000] = "";
      glGetProgramInfoLog(program, sizeof log, nullptr, log);
      LogError("shader {}: {}", name, log);
      glDeleteProgram(program);
    }
  }
  if (first) glDeleteShader(first);
  if (second) glDeleteShader(second);
  return shader;
}

Shader::~Shader() {
  if (m_Program && device.Ready()) glDeleteProgram(m_Program);
}

int Shader::Find(std::string_view uniform) {
  for (auto& [name, location] : m_Uniforms)
    if (name == uniform) return location;
  std::string name(uniform);
  int location = glGetUniformLocation(m_Program, name.c_str());
  m_Uniforms.emplace_back(std::move(name), location);
  return location;
}

void Shader::Set(std::string_view uniform, float value) {
  if (!m_Program) return;
  glUseProgram(m_Program);
  glUniform1f(Find(uniform), value);
}
void Shader::Set(std::string_view uniform, const Vec4& value) {
  if (!m_Program) return;
  glUseProgram(m_Program);
  glUniform4f(Find(uniform), value.x, value.y, value.z, value.w);
}
void Shader::Set(std::string_view uniform, const Mat4& value) {
  if (!m_Program) return;
  glUseProgram(m_Program);
  glUniformMatrix4fv(Find(uniform), 1, GL_FALSE, &value.Columns[0].x);
}
void Shader::SetTexture(std::string_view uniform, const Texture& texture, int unit) {
  if (!m_Program) return;
  BindTexture(texture, unit);
  glUseProgram(m_Program);
  glUniform1i(Find(uniform), unit);
}
void Shader::BindBlock(std::string_view block, int point) {
  if (!m_Program) return;
  unsigned index = glGetUniformBlockIndex(m_Program, std::string(block).c_str());
  if (index != GL_INVALID_INDEX) glUniformBlockBinding(m_Program, index, unsigned(point));
}

// ---- Vertices

Shared<Geometry> Geometry::Create(std::initializer_list<Attribute> layout, bool changing) {
  Shared<Geometry> geometry(new Geometry);
  Geometry& g = *geometry;
  g.m_Changing = changing;
  for (const Attribute& attribute : layout) g.m_Stride += attribute.Components * (attribute.Bytes ? 1 : 4);
  if (!device.Ready()) return geometry;
  glGenVertexArrays(1, &g.m_Array);
  glGenBuffers(1, &g.m_Vertices);
  glGenBuffers(1, &g.m_Indices);
  glBindVertexArray(g.m_Array);
  glBindBuffer(GL_ARRAY_BUFFER, g.m_Vertices);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, g.m_Indices);
  size_t offset = 0;
  for (const Attribute& a : layout) {
    glEnableVertexAttribArray(unsigned(a.Location));
    glVertexAttribPointer(unsigned(a.Location), a.Components, a.Bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, a.Bytes,
                          g.m_Stride, reinterpret_cast<void*>(offset));
    offset += size_t(a.Components) * (a.Bytes ? 1 : 4);
  }
  glBindVertexArray(0);
  return geometry;
}

Geometry::~Geometry() {
  if (!m_Array || !device.Ready()) return;
  glDeleteVertexArrays(1, &m_Array);
  glDeleteBuffers(1, &m_Vertices);
  glDeleteBuffers(1, &m_Indices);
}

void Geometry::SetVertices(const void* vertices, size_t bytes) {
  if (!m_Array) return;
  glBindBuffer(GL_ARRAY_BUFFER, m_Vertices);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes), vertices, m_Changing ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
  m_Room = bytes;
}

void Geometry::UpdateVertices(size_t offset, const void* vertices, size_t bytes) {
  if (!m_Array || offset + bytes > m_Room) return;
  glBindBuffer(GL_ARRAY_BUFFER, m_Vertices);
  glBufferSubData(GL_ARRAY_BUFFER, GLintptr(offset), GLsizeiptr(bytes), vertices);
}

void Geometry::SetIndices(std::span<const uint32_t> indices) {
  m_IndexCount = int(indices.size());
  if (!m_Array) return;
  glBindVertexArray(m_Array);  // the index buffer belongs to it
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size_bytes()), indices.data(),
               m_Changing ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
  glBindVertexArray(0);
}

// ---- The device

bool Device::Start() {
  m_Ready = window.HasGraphics();
  m_StateKnown = false;
  if (!m_Ready) return false;
  glGenVertexArrays(1, &m_EmptyArray);
  glGenBuffers(1, &m_Instances);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glFrontFace(GL_CCW);  // the world is left-handed, and pictures are drawn from the top
  std::string_view card = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  m_Software = false;
  for (const char* name : {"llvmpipe", "softpipe", "SwiftShader", "Software", "Basic Render"})
    m_Software |= card.find(name) != card.npos;
  LogInfo("graphics: {}", card);
  return true;
}

void Device::Stop() {
  if (!m_Ready) return;
  FinishReadings(true);
  m_Screen = {};
  m_Ready = false;
}

RenderTarget& Device::Screen() {
  if (!m_Screen || m_Screen->Width() != display.Width || m_Screen->Height() != display.Height)
    m_Screen = RenderTarget::Create(display.Width, display.Height);
  return *m_Screen;
}

void Device::Present() {
  LastFrame = std::exchange(Statistics, {});
  if (!m_Ready) return;
  FinishReadings(false);
  if (window.Mode() != WindowMode::Window) {
    glFinish();  // nothing else holds the program back: frames would pile up before the driver
    return;
  }
  RenderTarget& screen = Screen();
  Apply({});
  glBindFramebuffer(GL_READ_FRAMEBUFFER, screen.m_Frame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  int width = screen.Width(), height = screen.Height();
  glBlitFramebuffer(0, 0, width, height, 0, height, width, 0, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  window.Present();
}

void Device::FinishReadings(bool wait) {
  std::vector<std::pair<Completion<Image>, Image>> done;
  std::erase_if(m_Readings, [&](Reading& reading) {
    auto fence = static_cast<GLsync>(reading.Fence);
    GLenum state = glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, wait ? 1'000'000'000 : 0);
    if (state == GL_TIMEOUT_EXPIRED) return false;
    Image image(reading.Width, reading.Height);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, reading.Buffer);
    auto size = GLsizeiptr(image.Pixels.size());
    if (void* pixels = glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, size, GL_MAP_READ_BIT)) {
      std::memcpy(image.Pixels.data(), pixels, image.Pixels.size());
      glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
    }
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    glDeleteBuffers(1, &reading.Buffer);
    glDeleteSync(fence);
    done.emplace_back(reading.Result, std::move(image));
    return true;
  });
  for (auto& [result, image] : done) result.Set(std::move(image));  // whoever waits may start the next reading
}

static GLenum ToGl(Compare compare) {
  static constexpr GLenum names[] = {GL_ALWAYS, GL_NEVER,  GL_LESS,    GL_LEQUAL,
                                     GL_EQUAL,  GL_GEQUAL, GL_GREATER, GL_NOTEQUAL};
  return names[int(compare)];
}
static GLenum ToGl(StencilAction action) {
  static constexpr GLenum names[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR, GL_INVERT};
  return names[int(action)];
}

void Device::Apply(const DrawState& state) {
  if (m_StateKnown && state == m_State) return;
  auto enable = [](GLenum what, bool on) { on ? glEnable(what) : glDisable(what); };
  enable(GL_BLEND, state.Blend != Blend::None);
  switch (state.Blend) {
    case Blend::None: break;
    case Blend::Alpha: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA); break;
    case Blend::Premultiplied: glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA); break;
    case Blend::Add: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE); break;
  }
  enable(GL_DEPTH_TEST, state.DepthTest || state.DepthWrite);
  glDepthFunc(state.DepthTest ? GL_LEQUAL : GL_ALWAYS);
  glDepthMask(state.DepthWrite);
  enable(GL_CULL_FACE, state.Cull);
  GLboolean color = state.WriteColor;
  glColorMask(color, color, color, color);
  enable(GL_POLYGON_OFFSET_FILL, state.DepthBias != 0);
  glPolygonOffset(state.DepthBias, state.DepthBias * 1.5f);
  enable(GL_SCISSOR_TEST, state.Scissor.has_value());
  if (state.Scissor) {
    const Rect& r = *state.Scissor;
    glScissor(RoundToInt(r.x), RoundToInt(r.y), std::max(0, RoundToInt(r.width)), std::max(0, RoundToInt(r.height)));
  }
  bool stencil = state.StencilTest != Compare::Always || state.StencilPass != StencilAction::Keep;
  enable(GL_STENCIL_TEST, stencil);
  glStencilFunc(ToGl(state.StencilTest), state.StencilValue, unsigned(state.StencilMask));
  glStencilOp(GL_KEEP, GL_KEEP, ToGl(state.StencilPass));
  m_State = state;
  m_StateKnown = true;
}

void Device::Draw(Shader& shader, const Geometry& geometry, const DrawState& state, int first, int count) {
  if (!shader.m_Program || !geometry.m_Array || count <= 0) return;
  Apply(state);
  glUseProgram(shader.m_Program);
  glBindVertexArray(geometry.m_Array);
  glDrawElements(GL_TRIANGLES, count, GL_UNSIGNED_INT, reinterpret_cast<void*>(size_t(first) * 4));
  glBindVertexArray(0);
  ++Statistics.Draws;
  Statistics.Triangles += count / 3;
}

void Device::DrawInstanced(Shader& shader, const Geometry& geometry, const DrawState& state, int instances, int first,
                           int count) {
  if (!shader.m_Program || !geometry.m_Array || instances <= 0 || count <= 0) return;
  Apply(state);
  glUseProgram(shader.m_Program);
  glBindVertexArray(geometry.m_Array);
  auto offset = reinterpret_cast<void*>(size_t(first) * 4);
  glDrawElementsInstanced(GL_TRIANGLES, count, GL_UNSIGNED_INT, offset, instances);
  ++Statistics.Draws;
  Statistics.Triangles += long(count / 3) * instances;
}

void Device::DrawTriangle(Shader& shader, const DrawState& state) {
  if (!shader.m_Program) return;
  Apply(state);
  glUseProgram(shader.m_Program);
  glBindVertexArray(m_EmptyArray);
  glDrawArrays(GL_TRIANGLES, 0, 3);
  ++Statistics.Draws;
}

void Device::Copy(RenderTarget& from, RenderTarget& to) {
  if (!from.m_Frame || !to.m_Frame) return;
  Apply({});  // a scissor would cut the copy
  glBindFramebuffer(GL_READ_FRAMEBUFFER, from.m_Frame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to.m_Frame);
  bool same = from.m_Width == to.m_Width && from.m_Height == to.m_Height;
  glBlitFramebuffer(0, 0, from.m_Width, from.m_Height, 0, 0, to.m_Width, to.m_Height, GL_COLOR_BUFFER_BIT,
                    same ? GL_NEAREST : GL_LINEAR);
  to.Bind();
}

void Device::SetInstances(const void* data, size_t bytes, int first, int vectors) {
  if (!m_Ready) return;
  glBindBuffer(GL_ARRAY_BUFFER, m_Instances);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes), data, GL_STREAM_DRAW);
  m_InstanceFirst = first;
  m_InstanceVectors = vectors;
}

void Device::SelectInstances(const Geometry& geometry, size_t offset) {
  if (!geometry.m_Array) return;
  glBindVertexArray(geometry.m_Array);
  glBindBuffer(GL_ARRAY_BUFFER, m_Instances);
  for (int i = 0; i < m_InstanceVectors; ++i) {
    unsigned location = unsigned(m_InstanceFirst + i);
    glEnableVertexAttribArray(location);
    glVertexAttribDivisor(location, 1);
    glVertexAttribPointer(location, 4, GL_FLOAT, GL_FALSE, m_InstanceVectors * 16,
                          reinterpret_cast<void*>(offset + size_t(i) * 16));
  }
}

void Device::SetBlock(int point, const void* data, size_t bytes) {
  if (!m_Ready) return;
  unsigned& buffer = m_Blocks[point & 7];
  if (!buffer) glGenBuffers(1, &buffer);
  glBindBuffer(GL_UNIFORM_BUFFER, buffer);
  glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(bytes), data, GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, unsigned(point), buffer);
}

}  // namespace engine
