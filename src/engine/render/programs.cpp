#include "engine/render/programs.h"

#include "engine/render/shaders.h"

namespace engine {

Shader& Programs::Of(Other which) {
  Shared<Shader>& program = m_Others[which];
  if (program) return *program;
  using namespace shaders;
  const std::string frame = FrameBlock, shadowVertex = std::string(Table) + ShadowVertex;
  switch (which) {
    case Shadow: program = Shader::Create("shadow", shadowVertex, ShadowFragment); break;
    case LeafShadow: program = Shader::Create("leaf shadow", shadowVertex, ShadowFragment, "#define FOLIAGE\n"); break;
    case FadingShadow:
      program = Shader::Create("fading shadow", shadowVertex, ShadowFragment, "#define FADING\n");
      break;
    case Sky: program = Shader::Create("sky", FullVertex, SkyFragment, frame); break;
    case Mirror: program = Shader::Create("surroundings", FullVertex, MirrorFragment, frame); break;
    case Clouds: program = Shader::Create("clouds", FullVertex, MirrorFragment, "#define CLOUDS\n" + frame); break;
    default: program = Shader::Create("quads", QuadVertex, QuadFragment, frame); break;
  }
  ++m_Made;
  return *program;
}

static int ShadowsOf(const RenderQuality& quality) { return quality.ShadowSize == 0 ? 0 : 1 + quality.SoftShadows; }

Shader& Programs::Of(ShaderKind kind, bool stacked, const RenderQuality& quality) {
  const int shadows = ShadowsOf(quality);
  Shared<Shader>& program = m_Surfaces[shadows][size_t(kind)][stacked];
  if (program) return *program;
  static constexpr const char* names[Kinds] = {"LIT", "LIT", "PAINT", "GLASS", "UNLIT", "DITHER", "FOLIAGE", "WATER"};
  std::string defines = fmt::format("#define {}\n{}", names[size_t(kind)], stacked ? "#define STACKED\n" : "");
  // Without shadows every moment counts: rough surfaces don't mirror then.
  defines += shadows ? fmt::format("#define SHADOWS {}\n#define MATT 0.0\n", shadows) : "#define MATT 0.45\n";
  program = Shader::Create(names[size_t(kind)], std::string(shaders::Table) + shaders::SurfaceVertex,
                           shaders::SurfaceFragment, defines + shaders::FrameBlock);
  ++m_Made;
  return *program;
}

void Programs::PrepareNext(const RenderQuality& quality) {
  // New shadows need new programs, and all in this frame: the driver gets them all before the game waits for one.
  const int shadows = ShadowsOf(quality);
  const bool all = std::exchange(m_Shadows, shadows) != shadows && m_Made > 0;
  int before;
  do {
    before = m_Made;
    Of(ShaderKind::Lit, true, quality);
    for (size_t kind = 0; kind < Kinds && m_Made == before; ++kind)
      if (ShaderKind(kind) != ShaderKind::Facade) Of(ShaderKind(kind), false, quality);
    for (int other = 0; other < OtherCount && m_Made == before; ++other) Of(Other(other));
  } while (all && m_Made > before);
}

}  // namespace engine
