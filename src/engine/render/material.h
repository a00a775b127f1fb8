#pragma once
// Materials: what a surface looks like. A material names a shader and sets its properties; a PropertyBlock overrides
// some of them for one renderer or one of its slots without touching the material, and keeps instancing intact.
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/ref.h"
#include "engine/math/vector.h"
#include "engine/render/device.h"

namespace engine {

enum class ShaderKind : uint8_t {
  Lit,      // colour, texture, gloss, metal
  Facade,   // the same; where the texture is clear there is a window, which mirrors, and may be lit at night
  Paint,    // car paint: the same with an overlay picture on top
  Glass,    // see-through, mirrors the sky, dark from inside
  Unlit,    // colour and texture as they are
  Dither,   // lit, and see-through by leaving out pixels
  Foliage,  // lit from both sides, with holes where the texture is clear
  Water,    // mirrors, with small waves
  Count
};
// By the name that code and content use: "Lit", "Glass", ..., "Mobile/Dither". Any other gives Lit and a warning.
ShaderKind FindShader(std::string_view name);

// The properties that shaders know:
//   _Color _ColOut       multiplied colours          _Alpha               replaces the colour's alpha
//   _EmissionColor _EmissionForce                    _GlossOut            how strongly the surface mirrors, 0 to 2
//   _Metal _Blur         0 to 1                      _OverlayTint         how much the overlay picture covers
//   _MainTex _OverlayTex _DitherPattern              _MainTex_ST          size and offset of the texture
enum class Property : uint8_t {
  Color,
  ColOut,
  Alpha,
  EmissionColor,
  EmissionForce,
  GlossOut,
  Metal,
  Blur,
  OverlayTint,
  MainTexST,
  MainTex,
  OverlayTex,
  DitherPattern,
  Unknown
};
Property FindProperty(std::string_view name);

class PropertyBlock {
 public:
  void Set(std::string_view property, float value) { Put(FindProperty(property), {value, value, value, value}); }
  void Set(std::string_view property, const Color& c) { Put(FindProperty(property), {c.r, c.g, c.b, c.a}); }
  void Set(std::string_view property, const Vec4& value) { Put(FindProperty(property), value); }
  void Set(std::string_view property, Shared<Texture> texture);
  const Vec4* Get(std::string_view property) const { return Find(FindProperty(property)); }
  void Clear() { *this = {}; }
  bool Empty() const { return m_Values.empty() && m_Textures.empty(); }

  void Put(Property property, const Vec4& value);
  const Vec4* Find(Property property) const;
  const Shared<Texture>* FindTexture(Property property) const;

 private:
  std::vector<std::pair<Property, Vec4>> m_Values;  // a handful: searching them beats any map
  std::vector<std::pair<Property, Shared<Texture>>> m_Textures;
};

class Material : public Counted {
 public:
  static Shared<Material> Create(std::string name, ShaderKind shader = ShaderKind::Lit);
  Shared<Material> Copy() const;
  virtual ~Material() = default;

  const std::string& Name() const { return m_Name; }
  ShaderKind Shader() const { return m_Shader; }
  void SetShader(ShaderKind shader) {
    m_Shader = shader;
    ++m_Version;
  }
  template <class V> void Set(std::string_view property, V value) {
    m_Properties.Set(property, value);
    ++m_Version;
  }
  const PropertyBlock& Properties() const { return m_Properties; }

  // How it is drawn: both sides, over or behind others, marking or testing the stencil.
  bool TwoSided = false, Transparent = false;
  bool Decal = false;                          // lies on another surface
  engine::Blend Blend = engine::Blend::Alpha;  // of transparent ones
  int Order = 0;                               // higher ones later
  Compare StencilTest = Compare::Always;
  StencilAction StencilPass = StencilAction::Keep;
  int StencilValue = 0;
  uint32_t Version() const { return m_Version; }

 private:
  Material() = default;
  std::string m_Name;
  ShaderKind m_Shader = ShaderKind::Lit;
  PropertyBlock m_Properties;
  uint32_t m_Version = 1;
};

// The library of named materials: "paint", "glass", "chrome", "tyre", "asphalt"... A name that isn't there gives a
// plain grey one and one warning.
const Shared<Material>& FindMaterial(const std::string& name);
const Material* KnownMaterial(const std::string& name);  // or none, without a word
void AddMaterial(Shared<Material> material);

}  // namespace engine
