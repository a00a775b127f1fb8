#include "customisation/livery/livery_painter.h"

#include <algorithm>

#include "customisation/livery/livery_painter_manager.h"
#include "records/decal_data_utility.h"
#include "vehicle/livery_picture.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(LiveryPainterConfig) { FIELDS(_textureWidth, _textureHeight); }
DESCRIBE(LiveryPainter) { FIELD(_config); }

void LiveryPainter::Init(LiveryPainterManager& manager) {
  _manager = manager;
  DisableRender();
}
bool LiveryPainter::IsInited() const { return bool(_manager); }

bool LiveryPainter::HasDirtyDecals() const {
  return std::ranges::any_of(_decalInstances, [](auto& instance) { return instance->isDirty; });
}

std::vector<DecalData> LiveryPainter::GetDecalDatas() const {
  std::vector<DecalData> decals;
  for (auto& instance : _decalInstances) decals.push_back(instance->decalData);
  return decals;
}

void LiveryPainter::SetDecals(const std::vector<DecalData>& decals) {
  ClearDecals();
  for (const DecalData& decal : decals) AddDecal(decal);
}

void LiveryPainter::AddDecal(const DecalData& decal) {
  ApplyDecal(_decalInstances.emplace_back(std::make_shared<DecalInstance>(decal)));
}

DecalData LiveryPainter::AddDecal(const LiveryDecalConfig& decalConfig, Vec2 uvPosition, const Vec3& hitLocalPoint,
                                  const Vec3& hitLocalPointNormal) {
  DecalData decal{.decalID = decalConfig.UniqueID(), .scale = 1, .r = 255, .g = 255, .b = 255, .a = 255};
  DecalDataUtility::SetPlace(decal, uvPosition, hitLocalPoint, hitLocalPointNormal);
  AddDecal(decal);
  return decal;
}

void LiveryPainter::RemoveDecal(size_t index) {
  _decalInstances.erase(_decalInstances.begin() + ptrdiff_t(index));
  _isChanged = true;
}

void LiveryPainter::ClearDecals() {
  _decalInstances.clear();
  _isChanged = true;
}

// A decal that the catalogue doesn't know shows nothing, and the others don't wait for it.
Task<void> LiveryPainter::ApplyDecalAsync(std::shared_ptr<DecalInstance> decalInstance) {
  _isChanged = true;
  const LiveryDecalConfig* config = _manager->TryGetDecalConfig(decalInstance->decalData.decalID);
  if (config && config == decalInstance->decalConfig) co_return;
  *decalInstance = {.decalData = decalInstance->decalData, .decalConfig = config};
  DecalSprite sprite = co_await _manager->LoadSpriteAsync(config);
  if (decalInstance->decalConfig != config) co_return;  // it has become another one meanwhile
  decalInstance->sprite = sprite.Texture;
  decalInstance->isDirty = false;
  _isChanged = true;
}

namespace {

constexpr const char* s_CoverVertex = R"(
void main() { gl_Position = vec4(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0, 0.0, 1.0); }
)";
constexpr const char* s_DecalFragment = R"(
uniform sampler2D uSprite;
uniform vec4 uMiddle;  // in pixels
uniform vec4 uAxes;    // from pixels to the sprite: its first row, then its second
uniform vec4 uTint;    // premultiplied
out vec4 oColor;
void main() {
  vec2 away = gl_FragCoord.xy - uMiddle.xy;
  vec2 place = vec2(dot(uAxes.xy, away), dot(uAxes.zw, away));
  vec2 inside = step(abs(place), vec2(0.5));
  oColor = texture(uSprite, place + 0.5) * uTint * inside.x * inside.y;
}
)";

struct CarSide {
  Rect Field;  // of the picture, from its top left corner
  Vec2 Metres;
};

CarSide SideAt(Vec2 place, const Vec3& body) {
  using Layout = Drav::VehicleManagment::LiveryLayout;
  if (place.y < Layout::Top.y)
    return {place.y < Layout::LeftFlank.y ? Layout::RightFlank : Layout::LeftFlank, {body.z, body.y}};
  if (place.y < Layout::Nose.y) return {Layout::Top, {body.z, body.x}};
  return {place.x < Layout::Tail.x ? Layout::Nose : Layout::Tail, {body.x, body.y}};
}

}  // namespace

void LiveryPainter::EnableRender(const Vec3& paintedSize, bool halfSize) {
  const int width = _config->TextureWidth() >> halfSize, height = _config->TextureHeight() >> halfSize;
  if (!_renderTexture) _renderTexture = RenderTarget::Create(width, height, {.Mipmaps = true});
  if (!_shader) _shader = Shader::Create("decal", s_CoverVertex, s_DecalFragment);
  _paintedSize = paintedSize;
  _isRendering = _isChanged = true;
}

void LiveryPainter::Render() {
  if (!_isRendering || !_renderTexture || !std::exchange(_isChanged, false)) return;
  _renderTexture->Clear({0, 0, 0, 0});
  for (auto& instance : _decalInstances)
    if (instance->sprite) Draw(*instance);
  _renderTexture->Resolve();
}

void LiveryPainter::Draw(const DecalInstance& decalInstance) {
  const DecalData& decal = decalInstance.decalData;
  const float metres = decalInstance.decalConfig->SizeInMeters() * decal.scale;
  if (!(metres > 0)) return;
  const Vec2 picture{float(_renderTexture->Width()), float(_renderTexture->Height())};
  const Vec2 place{decal.uvPosX, 1 - decal.uvPosY}, middle = place * picture;
  const CarSide side = SideAt(place, _paintedSize);
  const Vec2 size = side.Field.Size() * picture / side.Metres * metres;  // pixels that it spans before it is turned

  const Vec2 reach = size * std::sqrt(0.5f), low = side.Field.Min() * picture, high = side.Field.Max() * picture;
  const float left = std::max(low.x, middle.x - reach.x), right = std::min(high.x, middle.x + reach.x);
  const float top = std::max(low.y, middle.y - reach.y), bottom = std::min(high.y, middle.y + reach.y);

  const float c = std::cos(decal.rotation * DegToRad), s = std::sin(decal.rotation * DegToRad);
  const Vec2 across = Vec2{c, -s} / size * (decal.flipX ? -1.f : 1.f);
  const Vec2 down = Vec2{s, c} / size * (decal.flipY ? -1.f : 1.f);
  const Color tint = DecalDataUtility::GetColor(decal);
  _shader->SetTexture("uSprite", *decalInstance.sprite);
  _shader->Set("uMiddle", Vec4{middle.x, middle.y, 0, 0});
  _shader->Set("uAxes", Vec4{across.x, across.y, down.x, down.y});
  _shader->Set("uTint", Vec4{tint.r, tint.g, tint.b, 1} * tint.a);
  device.DrawTriangle(*_shader,
                      {.Blend = Blend::Premultiplied, .Scissor = Rect{left, top, right - left, bottom - top}});
}

// The picture stays on the graphics card: reading it back would stall the frame.
Shared<Texture> LiveryPainter::CreateTexture() {
  if (!_renderTexture) return {};
  Render();
  return std::exchange(_renderTexture, {})->Texture();
}

void LiveryPainter::Clear() {
  _renderTexture = {};
  ClearDecals();
}

}  // namespace Kelto::LiveryCreatorSystem
