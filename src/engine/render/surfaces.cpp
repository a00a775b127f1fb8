#include "engine/render/surfaces.h"

#include <algorithm>

#include "engine/render/textures.h"

namespace engine {

Vec4 ToLinear(const Color& c, float strength) {
  auto bend = [&](float v) { return v * (v * (v * 0.305306011f + 0.682171111f) + 0.012522878f) * strength; };
  return {bend(c.r), bend(c.g), bend(c.b), c.a};
}

static std::vector<Shared<DrawGroup>>& DrawGroups() {
  static auto* groups = new std::vector<Shared<DrawGroup>>;  // never destroyed: the graphics card is gone by then
  return *groups;
}

void ForgetUnusedDrawGroups() {
  std::erase_if(DrawGroups(), [](const Shared<DrawGroup>& group) { return group->References == 1; });
}

static Shared<DrawGroup> GroupOf(const DrawStyle& style) {
  for (const Shared<DrawGroup>& group : DrawGroups())
    if (static_cast<const DrawStyle&>(*group) == style) return group;
  static uint32_t lastId = 0;
  return DrawGroups().emplace_back(new DrawGroup{{}, style, ++lastId});
}

namespace {

struct SlotProperties {  // of its own block, else of the common one, else of the material
  const PropertyBlock* Blocks[3];

  const Vec4* Find(Property property) const {
    for (const PropertyBlock* block : Blocks)
      if (const Vec4* found = block->Find(property)) return found;
    return nullptr;
  }
  Shared<engine::Texture> Texture(Property property) const {
    for (const PropertyBlock* block : Blocks)
      if (const Shared<engine::Texture>* found = block->FindTexture(property)) return *found;
    return {};
  }
  float Number(Property property) const {
    const Vec4* found = Find(property);
    return found ? found->x : 0;
  }
  engine::Color Color(Property property, engine::Color otherwise) const {
    const Vec4* found = Find(property);
    return found ? engine::Color{found->x, found->y, found->z, found->w} : otherwise;
  }
};

SurfaceLook LookOf(const SlotProperties& properties, ShaderKind shader) {
  Color main = properties.Color(Property::Color, {}) * properties.Color(Property::ColOut, {});
  if (const Vec4* alpha = properties.Find(Property::Alpha)) main.a = alpha->x;
  const Vec4* place = properties.Find(Property::MainTexST);
  SurfaceLook look;
  look.Color = ToLinear(main);
  look.Params = {properties.Number(Property::EmissionForce), properties.Number(Property::GlossOut),
                 properties.Number(Property::Metal), properties.Number(Property::Blur)};
  look.TexturePlace = place ? *place : Vec4{1, 1, 0, 0};
  if (shader == ShaderKind::Paint) {
    Color cover = properties.Color(Property::OverlayTint, {0, 0, 0, 0});
    look.Extra = {cover.r, cover.g, cover.b, cover.a};
    return look;
  }
  look.Extra = ToLinear(properties.Color(Property::EmissionColor, main));
  // The layer counts from 1 here, and a half says that the texture marks windows.
  Shared<Texture> texture = properties.Texture(Property::MainTex);
  look.Extra.w = texture && texture->Stack() ? float(texture->Layer() + 1) : 0;
  if (shader == ShaderKind::Facade) look.Extra.w += 0.5f;
  return look;
}

DrawStyle StyleOf(const SlotProperties& properties, const Material& material) {
  DrawStyle style;
  style.Shader = material.Shader() == ShaderKind::Facade ? ShaderKind::Lit : material.Shader();
  style.First = properties.Texture(Property::MainTex);
  if (style.First) style.First->Prepare();
  style.Stacked = style.First && style.First->Stack();
  if (style.Stacked) style.First = style.First->Stack();
  if (style.Shader == ShaderKind::Paint) style.Second = properties.Texture(Property::OverlayTex);
  if (style.Shader == ShaderKind::Dither) {
    style.Second = properties.Texture(Property::DitherPattern);
    if (!style.Second) style.Second = FindTexture("dither");
  }
  style.Transparent = material.Transparent;
  style.Order = material.Order;
  style.State = {.Blend = material.Transparent ? material.Blend : Blend::None,
                 .DepthTest = true,
                 .DepthWrite = !material.Transparent,
                 .Cull = !material.TwoSided && style.Shader != ShaderKind::Paint,
                 .DepthBias = material.Decal ? -1.f : 0.f,
                 .StencilTest = material.StencilTest,
                 .StencilPass = material.StencilPass,
                 .StencilValue = material.StencilValue};
  return style;
}

// A slot without a texture may also be drawn with a stack, of which it takes no layer.
bool FitsInto(DrawStyle style, const DrawStyle& other) {
  if (!style.First && other.Stacked) {
    style.First = other.First;
    style.Stacked = true;
  }
  return style == other;
}

void AddToParts(std::vector<Surfaces::Part>& parts, int slot, const Shared<DrawGroup>& group) {
  if (!parts.empty() && parts.back().First + parts.back().Count == slot) {
    Surfaces::Part& last = parts.back();
    if (group && last.Group && FitsInto(*last.Group, *group)) last.Group = group;
    if (last.Group == group || (group && last.Group && FitsInto(*group, *last.Group))) {
      ++last.Count;
      return;
    }
  }
  parts.push_back({group, slot, 1});
}

}  // namespace

void Surfaces::Refresh(Mesh& mesh) {
  auto isFresh = [](const Slot& slot) { return slot.Version == slot.Material->Version(); };
  if (m_ForMesh == mesh.Id() && std::ranges::all_of(Slots, isFresh)) return;
  m_ForMesh = mesh.Id();
  m_Seen.clear();
  m_Shadows.clear();
  m_Looks.clear();
  m_Looks.reserve(Slots.size());
  for (const Mesh::DrawnSlot& drawn : mesh.DrawOrder()) {
    Slot& slot = Slots[size_t(drawn.Slot)];
    const Material& material = *slot.Material;
    slot.Version = material.Version();
    const SlotProperties properties{{&slot.Block, &Common, &material.Properties()}};
    const Shared<DrawGroup> group = GroupOf(StyleOf(properties, material));
    const int at = int(m_Looks.size());
    m_Looks.push_back(LookOf(properties, material.Shader()));
    AddToParts(m_Seen, at, group);
    bool leaves = group->Shader == ShaderKind::Foliage && group->First;  // else only the shape counts
    if (!group->Transparent) AddToParts(m_Shadows, at, leaves ? group : Shared<DrawGroup>());
  }
}

}  // namespace engine
