#pragma once
// The renderer's shader programs, each made when it is first wanted.
#include "engine/render/renderer.h"

namespace engine {

class Programs {
 public:
  enum Other { Shadow, LeafShadow, FadingShadow, Sky, Mirror, Clouds, Quads, OtherCount };
  Shader& Of(Other which);
  Shader& Of(ShaderKind kind, bool stacked, const RenderQuality& quality);
  void PrepareNext(const RenderQuality& quality);  // makes one of those that the game is going to want

 private:
  static constexpr size_t Kinds = size_t(ShaderKind::Count);
  Shared<Shader> m_Surfaces[3][Kinds][2];  // without shadows, with hard ones, with soft ones
  Shared<Shader> m_Others[OtherCount];
  int m_Made = 0, m_Shadows = -1;  // how many there are; the kind of shadows that PrepareNext saw last
};

}  // namespace engine
