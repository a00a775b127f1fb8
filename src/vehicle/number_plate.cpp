#include "vehicle/number_plate.h"

#include "engine/text/unicode.h"
#include "vehicle/lettering.h"

namespace Drav::VehicleManagment {

using namespace engine;

DESCRIBE(BasePlate) {}
DESCRIBE(RuPlate) {}
DESCRIBE(UssrPlate) {}
DESCRIBE(SquareUssrPlate) {}

void BasePlate::InitWith(Kiv::DetachableObject* detachable) {
  m_Part.Clear();
  DetachableElemet = detachable;
  if (!detachable) return;
  m_Part += detachable->OnLoseAction.Add(this, [this] { Hide(); });
  m_Part += detachable->OnDetachAction.Add(this, [this] { Hide(); });
  m_Part += detachable->OnRestoreAction.Add(this, [this] { Show(); });
}

void BasePlate::SetShown(bool shown) {
  IsHided = !shown;
  if (m_MeshRendererBody) m_MeshRendererBody->SetEnabled(shown);
}

void BasePlate::SetData(std::string number, std::string area) {
  m_Number = std::move(number);
  m_Area = std::move(area);
  Paint();
}

void BasePlate::SetTheme(const Data::PlateTheme* theme) {
  if (theme == m_Theme.get()) return;
  m_Theme = theme;
  Paint();
}

// Read from behind the car, so its face looks backward.
static Shared<Mesh> MakePlateMesh(Vec2 size) {
  static auto* known = new std::map<float, Shared<Mesh>>;
  Shared<Mesh>& mesh = (*known)[size.x];
  if (mesh) return mesh;
  MeshData data;
  float x = size.x / 2, y = size.y / 2, thick = 0.008f;
  shapes::Quad(data, {-x, -y, -thick}, {-x, y, -thick}, {x, y, -thick}, {x, -y, -thick});
  shapes::EndSlot(data, "plate");
  shapes::Box(data, {-x - 0.006f, -y - 0.006f, -thick + 0.002f}, {x + 0.006f, y + 0.006f, 0.004f});
  shapes::EndSlot(data, "black");
  return mesh = Mesh::Create(std::move(data), "plate");
}

void BasePlate::Paint() {
  if (!m_MeshRendererBody) {
    m_MeshRendererBody = Object().GetOrAdd<MeshRenderer>();
    m_MeshRendererBody->SetMesh(MakePlateMesh(Size()));
    m_MeshRendererBody->Shadows = ShadowMode::Off;
  }
  constexpr int width = 512;
  Image picture(width, int(float(width) * Size().y / Size().x));
  const Color ground = Theme().ColorBody, ink = Theme().ColorFont;
  auto fill = [&](int left, int top, int right, int bottom, const Color& color) {
    for (int y = top; y < bottom; ++y)
      for (int x = left; x < right; ++x) {
        uint8_t* pixel = picture.At(x, y);
        for (int c = 0; c < 3; ++c) pixel[c] = uint8_t(Clamp01(c == 0 ? color.r : c == 1 ? color.g : color.b) * 255);
        pixel[3] = 255;
      }
  };
  fill(0, 0, picture.Width, picture.Height, ink);  // a thin frame stays of it
  fill(6, 6, picture.Width - 6, picture.Height - 6, ground);
  Write(picture, m_Number, m_Area, ink);
  PropertyBlock block;
  block.Set("_Color", Color{1, 1, 1, 1});
  block.Set("_MainTex", Texture::Create(picture, {.Srgb = true, .Mipmaps = true}));
  m_MeshRendererBody->SetPropertyBlock(block, 0);
}

void RuPlate::Write(Image& picture, const std::string& number, const std::string& area, const Color& ink) const {
  float wide = float(picture.Width), high = float(picture.Height), edge = wide * 0.76f;
  for (int y = 6; y < picture.Height - 6; ++y)
    for (int x = int(edge); x < int(edge) + 5; ++x)
      for (int c = 0; c < 3; ++c) picture.At(x, y)[c] = uint8_t((c == 0 ? ink.r : c == 1 ? ink.g : ink.b) * 255);
  WriteWords(picture, number, {edge / 2 + 4, high * 0.5f}, high * 0.62f, edge - 34, ink);
  WriteWords(picture, area, {(edge + wide) / 2, high * 0.5f}, high * 0.46f, wide - edge - 26, ink);
}

void UssrPlate::Write(Image& picture, const std::string& number, const std::string&, const Color& ink) const {
  WriteWords(picture, number, {float(picture.Width) / 2, float(picture.Height) / 2}, float(picture.Height) * 0.64f,
             float(picture.Width) - 50, ink);
}

void SquareUssrPlate::Write(Image& picture, const std::string& number, const std::string& area,
                            const Color& ink) const {
  std::u32string whole = Characters(number);
  size_t split = whole.size() - std::min<size_t>(2, whole.size());
  float wide = float(picture.Width), high = float(picture.Height);
  WriteWords(picture, FromCharacters(whole.substr(0, split)), {wide / 2, high * 0.29f}, high * 0.32f, wide - 50, ink);
  WriteWords(picture, FromCharacters(whole.substr(split)) + "  " + area, {wide / 2, high * 0.72f}, high * 0.32f,
             wide - 50, ink);
}

}  // namespace Drav::VehicleManagment
