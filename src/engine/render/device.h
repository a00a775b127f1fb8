#pragma once
// The graphics card: textures, targets to draw into, shaders, vertices and single draws. Everything above draws through
// these few types; no other header knows OpenGL. All of it can be created without graphics (tests, tools) and then
// draws nothing.
//
// Rows count from the top everywhere: v = 0 is the top of a picture, also of one that was drawn into a target, and a
// clip position of y = -1 is the top row. Colours in targets are premultiplied by their alpha.
#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

#include "engine/core/ref.h"
#include "engine/loop/task.h"
#include "engine/math/rotation.h"
#include "engine/render/image.h"

namespace engine {

struct TextureOptions {
  bool Srgb = false;  // colours of surfaces that light falls on
  bool Mipmaps = false;
  bool Repeat = false;
  bool Smooth = true;
};

class Texture : public Counted {
 public:
  static Shared<Texture> Create(int width, int height, const void* rgba = nullptr, TextureOptions options = {});
  static Shared<Texture> Create(const Image& image, TextureOptions options = {});
  static const Shared<Texture>& White();
  virtual ~Texture();
  Texture(const Texture&) = delete;

  int Width() const { return m_Width; }
  int Height() const { return m_Height; }
  void Update(int x, int y, int width, int height, const void* rgba);
  void RebuildMipmaps();  // after updates

 private:
  friend class RenderTarget;
  friend class Shader;
  friend void BindTexture(const Texture& texture, int unit);
  Texture(int width, int height, TextureOptions options);
  int m_Width, m_Height;
  TextureOptions m_Options;
  unsigned m_Name = 0;
};

struct TargetOptions {
  int Samples = 1;
  bool Depth = false;  // with stencil
  bool Mipmaps = false;
  bool ShadowMap = false;  // depth alone, to be compared with
};

class RenderTarget : public Counted {
 public:
  static Shared<RenderTarget> Create(int width, int height, TargetOptions options = {});
  virtual ~RenderTarget();
  RenderTarget(const RenderTarget&) = delete;

  int Width() const { return m_Width; }
  int Height() const { return m_Height; }
  int Samples() const { return m_Options.Samples; }
  const Shared<engine::Texture>& Texture() const { return m_Texture; }

  void Bind();  // following draws go here
  void Clear(const Color& color);
  void ClearDepth();
  void Resolve();  // after the last draw: smooths edges into the texture, and shrinks its small copies

  Image Read() const;             // waits for the card; see also ReadLater
  Task<Image> ReadLater() const;  // takes the picture as it is now, and hands it over some frames later

 private:
  friend class Device;
  RenderTarget(int width, int height, TargetOptions options);
  int m_Width, m_Height;
  TargetOptions m_Options;
  Shared<engine::Texture> m_Texture;
  unsigned m_Frame = 0, m_SampledFrame = 0, m_SampledColor = 0, m_Depth = 0;
};

// GLSL ES 3.0 without its first lines. Attributes have fixed locations; textures are bound by their uniform's name.
class Shader : public Counted {
 public:
  // With an error in the source the shader draws nothing, and the log names it.
  static Shared<Shader> Create(std::string_view name, std::string_view vertex, std::string_view fragment,
                               std::string_view defines = {});
  virtual ~Shader();
  Shader(const Shader&) = delete;

  void Set(std::string_view uniform, float value);
  void Set(std::string_view uniform, const Vec4& value);
  void Set(std::string_view uniform, const Mat4& value);
  void SetTexture(std::string_view uniform, const Texture& texture, int unit = 0);
  void BindBlock(std::string_view block, int point);

 private:
  friend class Device;
  explicit Shader(std::string_view name) : m_Name(name) {}
  int Find(std::string_view uniform);
  std::string m_Name;
  unsigned m_Program = 0;
  std::vector<std::pair<std::string, int>> m_Uniforms;
};

struct Attribute {
  int Location;
  int Components;
  bool Bytes = false;  // 0 to 255, which the shader sees as 0 to 1
};

class Geometry : public Counted {
 public:
  static Shared<Geometry> Create(std::initializer_list<Attribute> layout, bool changing = false);
  virtual ~Geometry();
  Geometry(const Geometry&) = delete;

  void SetVertices(const void* vertices, size_t bytes);
  void UpdateVertices(size_t offset, const void* vertices, size_t bytes);
  void SetIndices(std::span<const uint32_t> indices);
  int IndexCount() const { return m_IndexCount; }
  int Stride() const { return m_Stride; }

 private:
  friend class Device;
  Geometry() = default;
  int m_Stride = 0, m_IndexCount = 0;
  bool m_Changing = false;
  size_t m_Room = 0;
  unsigned m_Array = 0, m_Vertices = 0, m_Indices = 0;
};

enum class Blend : uint8_t { None, Alpha, Premultiplied, Add };
enum class Compare : uint8_t { Always, Never, Less, LessEqual, Equal, GreaterEqual, Greater, NotEqual };
enum class StencilAction : uint8_t { Keep, Zero, Replace, Raise, Lower, Invert };
struct DrawState {
  engine::Blend Blend = Blend::None;
  bool DepthTest = false, DepthWrite = false;
  bool Cull = false;  // hides triangles that are seen from behind
  bool WriteColor = true;
  float DepthBias = 0;          // positive: further away
  std::optional<Rect> Scissor;  // pixels of the target, from its top left corner
  Compare StencilTest = Compare::Always;
  StencilAction StencilPass = StencilAction::Keep;
  int StencilValue = 0, StencilMask = 255;
  friend bool operator==(const DrawState&, const DrawState&) = default;
};

struct DrawStatistics {
  int Draws = 0;
  long Triangles = 0;
  int Passes = 0;
};

class Device {
 public:
  // After the window was opened. The screen is a target like any other; Present shows it.
  bool Start();
  void Stop();
  bool Ready() const { return m_Ready; }
  bool IsSoftware() const { return m_Software; }  // no graphics card: the processor draws
  RenderTarget& Screen();                         // follows the size of the display
  void Present();                                 // also hands over the pictures of ReadLater

  void Draw(Shader& shader, const Geometry& geometry, const DrawState& state, int first, int count);
  void DrawInstanced(Shader& shader, const Geometry& geometry, const DrawState& state, int instances, int first,
                     int count);
  void DrawTriangle(Shader& shader, const DrawState& state);  // covers the target; the shader uses gl_VertexID
  void Copy(RenderTarget& from, RenderTarget& to);            // a resolved picture, stretched to the other size

  // Per-instance attributes of the following instanced draws: `vectors` times four floats from location `first` on.
  void SetInstances(const void* data, size_t bytes, int first, int vectors);
  void SelectInstances(const Geometry& geometry, size_t offset);
  void SetBlock(int point, const void* data, size_t bytes);  // a block of uniforms that shaders share

  DrawStatistics Statistics;  // since the last Present
  DrawStatistics LastFrame;

 private:
  friend class RenderTarget;
  struct Reading {
    unsigned Buffer;
    void* Fence;
    int Width, Height;
    Completion<Image> Result;
  };
  void Apply(const DrawState& state);
  void FinishReadings(bool wait);

  bool m_Ready = false, m_Software = false;
  bool m_StateKnown = false;
  DrawState m_State;
  unsigned m_EmptyArray = 0, m_Instances = 0, m_Blocks[8] = {};
  int m_InstanceFirst = 0, m_InstanceVectors = 0;
  Shared<RenderTarget> m_Screen;
  std::vector<Reading> m_Readings;
};
extern Device device;

}  // namespace engine
