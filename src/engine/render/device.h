#pragma once
// The graphics card: textures, targets to draw into, shaders, vertices and single draws. Everything above draws through
// these few types; no other header knows OpenGL. All of it can be created without graphics (tests, tools) and then
// draws nothing. What is bound and set already isn't sent again: in a browser each call is dear.
//
// Rows count from the top everywhere: v = 0 is the top of a picture, also of one that was drawn into a target, and a
// clip position of y = -1 is the top row. Colours in targets are premultiplied by their alpha.
#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

#include "engine/core/ref.h"
#include "engine/math/rotation.h"
#include "engine/render/image.h"

namespace engine {

struct TextureOptions {
  bool Srgb = false;  // for colours of surfaces that light falls on
  bool Mipmaps = false;
  bool Repeat = false;
  bool Smooth = true;
  bool Floats = false;  // four numbers a pixel instead of four bytes: a table for shaders
};

class Texture : public Counted {
 public:
  static Shared<Texture> Create(int width, int height, const void* rgba = nullptr, TextureOptions options = {});
  static Shared<Texture> Create(const Image& image, TextureOptions options = {});
  // A square that takes neither time nor memory until it is first drawn or prepared.
  static Shared<Texture> CreateLater(int size, TextureOptions options, ImagePainter paint);
  // Makes such squares as layers of one texture, so that surfaces with different pictures share a draw. Only materials
  // of meshes can show a layer, but not those of car paint or leaves.
  static std::vector<Shared<Texture>> CreateLayers(int size, TextureOptions options,
                                                   std::vector<ImagePainter> painters);
  static const Shared<Texture>& White();
  virtual ~Texture();
  Texture(const Texture&) = delete;

  int Width() const { return m_Width; }
  int Height() const { return m_Height; }
  void Update(int x, int y, int width, int height, const void* rgba);
  void RebuildMipmaps();  // after updates

  void Prepare();
  bool PrepareSome();                                       // call it over several frames; true when all is done
  const Shared<Texture>& Stack() const { return m_Stack; }  // the texture that this is a layer of
  int Layer() const { return m_Layer; }

 private:
  friend class RenderTarget;
  friend class Shader;
  Texture(int width, int height, TextureOptions options);
  void Allocate(unsigned format);
  void Bind(int unit);
  unsigned Kind() const;

  int m_Width, m_Height;
  TextureOptions m_Options;
  unsigned m_Name = 0;
  size_t m_Bytes = 0;
  ImagePainter m_Paint;
  Shared<Texture> m_Stack;
  int m_Layer = 0;
  int m_Layers = 0;  // of a stack
  bool m_MipmapsAreOld = false;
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
  Mat4 FromPixels() const;  // to clip positions, from pixels that count from the upper left corner

  void Bind();  // following draws go here
  void Clear(const Color& color);
  void ClearDepth();
  // After the last draw: smooths edges into the texture, renews its mipmaps, and forgets the depth.
  void Resolve();

  Image Read() const;  // waits for the card: for tests and tools, not for frames of the game

 private:
  friend class Device;
  RenderTarget(int width, int height, TargetOptions options);
  void AttachBuffer(unsigned& name, unsigned attachment, unsigned format);
  bool Exists() const { return m_Frame || m_IsWindow; }

  int m_Width, m_Height;
  TargetOptions m_Options;
  Shared<engine::Texture> m_Texture;
  unsigned m_Frame = 0, m_SampledFrame = 0, m_SampledColor = 0, m_Depth = 0;
  size_t m_Bytes = 0;
  bool m_IsWindow = false;  // only a window's rows count from the bottom
};

// GLSL ES 3.0 without its first lines. Attributes have fixed locations; textures are bound by their uniform's name.
class Shader : public Counted {
 public:
  // The driver compiles it beside the game, which waits only at the first use. With an error in the source the shader
  // draws nothing, and the log names it.
  static Shared<Shader> Create(std::string_view name, std::string_view vertex, std::string_view fragment,
                               std::string_view defines = {});
  virtual ~Shader();
  Shader(const Shader&) = delete;

  void Set(std::string_view uniform, float value);
  void Set(std::string_view uniform, const Vec4& value);
  void Set(std::string_view uniform, const Mat4& value);
  void SetTexture(std::string_view uniform, Texture& texture, int unit = 0);  // units 0 to 7

 private:
  friend class Device;
  struct Uniform {
    std::string Name;
    int Location;
    Vec4 Value{0, 0, 0, 0};  // as a new program has it
  };
  Shader() = default;
  bool Works();
  Uniform& Find(std::string_view uniform);
  int Change(std::string_view uniform, const Vec4& value);  // where to send it; -1 when there is no need

  unsigned m_Program = 0, m_Stages[2] = {};  // the stages until it is linked
  std::string m_Name;
  std::vector<Uniform> m_Uniforms;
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
  void SetIndices(std::span<const uint32_t> indices);
  void SetQuadIndices(size_t quads);  // for at least so many, of four vertices each

 private:
  friend class Device;
  Geometry() = default;
  unsigned Usage() const;
  bool m_Changing = false, m_ShortIndices = false;
  size_t m_VertexBytes = 0, m_IndexBytes = 0, m_Quads = 0;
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
};

class Device {
 public:
  bool Start();  // after the window was opened
  void Stop();
  bool Ready() const { return m_Ready; }
  bool IsSoftware() const { return m_Software; }  // no graphics card: the processor draws

  // The screen is a target that follows the size of the display; Present shows it. Mostly it is the window itself,
  // which saves copying each picture. Without a window, or when the picture is to be read afterwards, it is a texture.
  RenderTarget& Screen();
  void KeepPicture(bool keep) { m_KeepsPicture = keep; }
  void Present();

  void Draw(Shader& shader, const Geometry& geometry, const DrawState& state, int first, int count, int instances = 1);
  void DrawTriangle(Shader& shader, const DrawState& state);  // covers the target; the shader uses gl_VertexID
  void Copy(RenderTarget& from, RenderTarget& to);            // a resolved picture, stretched to the other size
  void SetBlock(const void* data, size_t bytes);              // the block of uniforms that shaders share

  size_t Memory() const;      // bytes of all textures, targets and vertices
  DrawStatistics Statistics;  // since the last Present
  DrawStatistics LastFrame;

  // Graphics cards differ in these. Tests draw with the values of the weakest card.
  int MostSize = 1 << 14;      // pixels on a texture's side
  bool HasFloatDepth = false;  // for tests: a shadow map's depth isn't cut off at 1, as on Apple's cards

 private:
  RenderTarget& Window();

  bool m_Ready = false, m_Software = false, m_KeepsPicture = false;
  unsigned m_EmptyArray = 0, m_Block = 0;
  Shared<RenderTarget> m_Screen, m_Window;
};
extern Device device;

}  // namespace engine
