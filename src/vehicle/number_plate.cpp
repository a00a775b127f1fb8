/*
 * Paints a registration plate as a picture and shows it on a small mesh. SetData and SetTheme
 * store what is new and call Paint, which creates the renderer on first use and afterwards just
 * exchanges the texture. The derived classes choose a type, and the type decides both size and
 * layout. Events of the carrying body part merely show or hide the plate; its texts and theme
 * stay.
 */
#include "vehicle/number_plate.h"

#include "engine/text/unicode.h"
#include "records/shader_names.h"
#include "vehicle/lettering.h"

namespace Drav::VehicleManagment {

using namespace engine;

DESCRIBE(BasePlate) {}
DESCRIBE(RuPlate) {}
DESCRIBE(UssrPlate) {}
DESCRIBE(SquareUssrPlate) {}

void BasePlate::InitWith(Kiv::DetachableObject* detachable) {
  // The connections to the part before go first, or its loss would still hide this plate.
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
  // Painting is skipped when nothing changed. The renderer is tested as well, so that a first call
  // with two empty texts, which equal the initial ones, still paints.
  if (m_MeshRendererBody && number == m_Number && area == m_Area) return;
  m_Number = std::move(number);
  m_Area = std::move(area);
  Paint();
}

void BasePlate::SetTheme(const Data::PlateTheme* theme) {
  // Themes are compared by address, so a record altered in place doesn't cause a repaint here.
  if (theme == m_Theme.get()) return;
  m_Theme = theme;
  Paint();
}

// Read from behind the car, so its face looks backward.
static Shared<Mesh> MakePlateMesh(Vec2 size) {
  static auto* known = new std::map<float, Shared<Mesh>>;
  // The width alone is the key. That is enough while the sizes from PlateSize differ in width, as
  // 0.29 and 0.52 do; a second size of equal width would get the wrong mesh.
  Shared<Mesh>& mesh = (*known)[size.x];
  if (mesh) return mesh;
  MeshData data;
  float x = size.x / 2, y = size.y / 2, thick = 0.008f;
  // The face lies at -0.008 and the front of the box at -0.006, so the two don't share a plane and
  // flicker. The box sticks out 6 mm on each side as a rim. The face is closed as the first slot,
  // which is the one Paint addresses with index 0.
  shapes::Quad(data, {-x, -y, -thick}, {-x, y, -thick}, {x, y, -thick}, {x, -y, -thick});
  shapes::EndSlot(data, "plate");
  shapes::Box(data, {-x - 0.006f, -y - 0.006f, -thick + 0.002f}, {x + 0.006f, y + 0.006f, 0.004f});
  shapes::EndSlot(data, "black");
  return mesh = Mesh::Create(std::move(data), "plate");
}

// The front plate and the rear one are painted right after each other, so the second one takes the same picture.
static Shared<Texture> PlateTexture(EPlateType type, const std::string& number, const std::string& area,
                                    const Data::PlateTheme& theme) {
  struct Last {
    std::tuple<EPlateType, std::string, std::string, const Data::PlateTheme*, uint64_t> Of;
    Shared<engine::Texture> Texture;
  };
  static auto* last = new Last;  // never destroyed: the graphics card is gone by then
  // The frame number keeps the reuse within one frame. The theme is known by its address only, so
  // without it a theme altered in place would still get the old picture later.
  const auto wanted = std::tuple(type, number, area, &theme, loop.Time.Frame);
  if (!last->Texture || last->Of != wanted)
    *last = {wanted, Texture::Create(PaintPlate(type, number, area, theme), {.Srgb = true, .Mipmaps = true})};
  return last->Texture;
}

void BasePlate::Paint() {
  if (!m_MeshRendererBody) {
    m_MeshRendererBody = Object().GetOrAdd<MeshRenderer>();
    m_MeshRendererBody->SetMesh(MakePlateMesh(PlateSize(PlateType())));
    m_MeshRendererBody->Shadows = ShadowMode::Off;
  }
  PropertyBlock block;
  block.Set(GameConstants::SHADER_PROPERTIES_COLOR, Color{1, 1, 1, 1});
  block.Set("_MainTex", PlateTexture(PlateType(), m_Number, m_Area, Theme()));
  m_MeshRendererBody->SetPropertyBlock(block, 0);
}

Vec2 PlateSize(EPlateType type) { return type == EPlateType::DoubleNumber ? Vec2{0.29f, 0.17f} : Vec2{0.52f, 0.112f}; }

static void Fill(Image& picture, int left, int top, int right, int bottom, const Color& color) {
  for (int y = top; y < bottom; ++y)
    for (int x = left; x < right; ++x) {
      uint8_t* pixel = picture.At(x, y);
      // Clamping comes before the conversion, because a float outside the range of uint8_t has no
      // defined result. 0.5 gives 127, as the fraction is cut off. Right and bottom are exclusive,
      // and the caller has to keep the rectangle inside the picture.
      for (int c = 0; c < 3; ++c) pixel[c] = uint8_t(Clamp01(c == 0 ? color.r : c == 1 ? color.g : color.b) * 255);
      pixel[3] = 255;
    }
}

// The number, and the region in a field of its own.
static void WriteBasic(Image& picture, const std::string& number, const std::string& area, const Color& ink) {
  // With a width of 512, edge is 389.12: the bar covers the columns 389 to 393, the number gets
  // 355 pixels to its left and the region 96 to its right.
  float wide = float(picture.Width), high = float(picture.Height), edge = wide * 0.76f;
  Fill(picture, int(edge), 6, int(edge) + 5, picture.Height - 6, ink);
  WriteWords(picture, number, {edge / 2 + 4, high * 0.5f}, high * 0.62f, edge - 34, ink);
  WriteWords(picture, area, {(edge + wide) / 2, high * 0.5f}, high * 0.46f, wide - edge - 26, ink);
}

static void WriteInTwoLines(Image& picture, const std::string& number, const std::string& area, const Color& ink) {
  // Splitting is done on whole characters, since a cut between bytes could tear a Cyrillic letter
  // apart.
  std::u32string whole = Characters(number);
  // The last two characters go to the second line: "12345" becomes "123" and "45". A number of two
  // or fewer leaves the first line empty.
  size_t split = whole.size() - std::min<size_t>(2, whole.size());
  float wide = float(picture.Width), high = float(picture.Height);
  WriteWords(picture, FromCharacters(whole.substr(0, split)), {wide / 2, high * 0.29f}, high * 0.32f, wide - 50, ink);
  WriteWords(picture, FromCharacters(whole.substr(split)) + "  " + area, {wide / 2, high * 0.72f}, high * 0.32f,
             wide - 50, ink);
}

Image PaintPlate(EPlateType type, const std::string& number, const std::string& area, const Data::PlateTheme& theme) {
  constexpr int width = 512;
  // The height follows the proportions of the plate, so the picture isn't stretched on the mesh:
  // 512 * 0.112 / 0.52 gives 110 pixels, and the two-line plate gets 300.
  Image picture(width, int(float(width) * PlateSize(type).y / PlateSize(type).x));
  const Color& ink = theme.ColorFont;
  Fill(picture, 0, 0, width, picture.Height, ink);  // a thin frame stays of it
  Fill(picture, 6, 6, width - 6, picture.Height - 6, theme.ColorBody);
  // OnlyNumber leaves the region out, although BasePlate still keeps it.
  switch (type) {
    case EPlateType::Basic: WriteBasic(picture, number, area, ink); break;
    case EPlateType::DoubleNumber: WriteInTwoLines(picture, number, area, ink); break;
    case EPlateType::OnlyNumber:
      WriteWords(picture, number, {width / 2.f, float(picture.Height) / 2}, float(picture.Height) * 0.64f, width - 50,
                 ink);
  }
  return picture;
}

}  // namespace Drav::VehicleManagment
