/*
 * Translates shader and property names into enums, stores property values in short lists, and
 * keeps the materials that are shared by name. The lists are searched from the front and hold a
 * property once at most. FindMaterial hands the same object to everyone who asks for a name, so a
 * change to it shows wherever it is used; Copy gives an owner one that can be changed alone.
 */
#include "engine/render/material.h"

#include "engine/core/log.h"

namespace engine {

ShaderKind FindShader(std::string_view name) {
  static constexpr std::pair<std::string_view, ShaderKind> names[] = {{"Lit", ShaderKind::Lit},
                                                                      {"Facade", ShaderKind::Facade},
                                                                      {"Paint", ShaderKind::Paint},
                                                                      {"Glass", ShaderKind::Glass},
                                                                      {"Unlit", ShaderKind::Unlit},
                                                                      {"Dither", ShaderKind::Dither},
                                                                      {"Mobile/Dither", ShaderKind::Dither},
                                                                      {"Foliage", ShaderKind::Foliage},
                                                                      {"Water", ShaderKind::Water}};
  for (auto& [known, kind] : names)
    if (name == known) return kind;
  // An unknown name still gives a usable shader, so the caller has no failure to handle.
  LogWarning("there is no shader \"{}\"", name);
  return ShaderKind::Lit;
}

Property FindProperty(std::string_view name) {
  static constexpr std::pair<std::string_view, Property> names[] = {{"_Color", Property::Color},
                                                                    {"_ColOut", Property::ColOut},
                                                                    {"_Alpha", Property::Alpha},
                                                                    {"_EmissionColor", Property::EmissionColor},
                                                                    {"_EmissionForce", Property::EmissionForce},
                                                                    {"_GlossOut", Property::GlossOut},
                                                                    {"_Metal", Property::Metal},
                                                                    {"_Blur", Property::Blur},
                                                                    {"_OverlayTint", Property::OverlayTint},
                                                                    {"_MainTex_ST", Property::MainTexST},
                                                                    {"_MainTex", Property::MainTex},
                                                                    {"_OverlayTex", Property::OverlayTex},
                                                                    {"_DitherPattern", Property::DitherPattern}};
  for (auto& [known, property] : names)
    if (name == known) return property;
  return Property::Unknown;  // a block may carry properties that only another shader has
}

// Overwrites the value in place if the property is there already, so setting a colour twice leaves
// one entry with the second colour. Unknown is never stored, so names that FindProperty doesn't
// know are dropped without a word.
void PropertyBlock::Put(Property property, const Vec4& value) {
  for (auto& [known, old] : m_Values)
    if (known == property) {
      old = value;
      return;
    }
  if (property != Property::Unknown) m_Values.emplace_back(property, value);
}

void PropertyBlock::Set(std::string_view name, Shared<Texture> texture) {
  Property property = FindProperty(name);
  // The old entry goes first in any case, so passing a null texture removes the property, and
  // FindTexture then returns null for it.
  std::erase_if(m_Textures, [&](auto& entry) { return entry.first == property; });
  if (texture && property != Property::Unknown) m_Textures.emplace_back(property, std::move(texture));
}

// The pointer leads into the block's own list, so use it before the block changes again.
const Vec4* PropertyBlock::Find(Property property) const {
  for (auto& [known, value] : m_Values)
    if (known == property) return &value;
  return nullptr;
}

const Shared<Texture>* PropertyBlock::FindTexture(Property property) const {
  for (auto& [known, texture] : m_Textures)
    if (known == property) return &texture;
  return nullptr;
}

Shared<Material> Material::Create(std::string name, ShaderKind shader) {
  Shared<Material> material(new Material);
  material->m_Name = std::move(name);
  material->m_Shader = shader;
  // Glass starts out transparent and two-sided, foliage only two-sided, and the other shaders
  // neither.
  material->Transparent = shader == ShaderKind::Glass;
  material->TwoSided = shader == ShaderKind::Foliage || shader == ShaderKind::Glass;
  return material;
}

Shared<Material> Material::Copy() const {
  auto* copy = new Material(*this);
  // The count is copied along with the rest. If 3 were left in it, it would not fall to zero when
  // the copy's last holder lets go, and the copy would never be freed.
  copy->References = 0;  // those of the original
  return Shared<Material>(copy);
}

static std::map<std::string, Shared<Material>>& MaterialLibrary() {
  // Built at the first call, so it is ready even for code that runs while other globals are still
  // being set up.
  static std::map<std::string, Shared<Material>> library;
  return library;
}

void AddMaterial(Shared<Material> material) {
  // The name is taken before the material is moved away. A material already under this name is
  // replaced in the library, while those who hold the old one keep it. The pointer must not be
  // null.
  std::string name = material->Name();
  MaterialLibrary()[name] = std::move(material);
}

// Only looks and adds nothing, unlike FindMaterial. A grey material that FindMaterial made for a
// missing name is found here too.
const Material* KnownMaterial(const std::string& name) {
  auto found = MaterialLibrary().find(name);
  return found == MaterialLibrary().end() ? nullptr : found->second.get();
}

const Shared<Material>& FindMaterial(const std::string& name) {
  // One search both finds the entry and makes an empty one if there is none, which must be filled
  // before returning.
  auto [found, missing] = MaterialLibrary().try_emplace(name);
  if (missing) {
    // The grey material stays in the library, so a missing name is warned about once and not at
    // each request. An empty name gets the same grey without a warning.
    if (!name.empty()) LogWarning("there is no material \"{}\"", name);
    found->second = Material::Create(name);
    found->second->Set("_Color", Color{0.5f, 0.5f, 0.5f, 1});
  }
  // This refers to the library's own entry. Adding other names leaves it valid, but AddMaterial
  // with the same name changes what it shows, so copy the Shared to keep this material.
  return found->second;
}

}  // namespace engine
