/*
 * Paints a car's decals into one picture that lies over its paint, and finds the spot of paint
 * that a ray hits. Each decal's artwork is made once, with premultiplied alpha, and kept with ever
 * smaller copies; PaintDecals blends these in list order, and FindDecals keeps the finished
 * textures. PickPaint answers in the coordinates that PaintDecal reads, with v pointing up.
 */
#include "vehicle/decals.h"

#include <algorithm>
#include <list>
#include <map>

#include "customisation/decal_data_utility.h"
#include "engine/render/device.h"
#include "engine/text/unicode.h"
#include "engine/ui/pictures.h"
#include "recipes/car_model.h"
#include "vehicle/lettering.h"
#include "vehicle/vehicle.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;
using Drav::VehicleManagment::Vehicle;

DESCRIBE(LiveryDecalConfig) {
  FIELDS(Id, Picture, Words, Size, IsRecolorable, IsAlphaEditable, PurchaseType, Price, RequireClanLevel,
         RequireAchievements);
}
DESCRIBE(ListLiveryDecalConfigs) { FIELD(Decals); }

// The pointer leads into the list itself and is null for an unknown id. Of two decals with one id,
// the first counts.
const LiveryDecalConfig* ListLiveryDecalConfigs::Find(int id) const {
  auto found = std::ranges::find(Decals, id, &LiveryDecalConfig::Id);
  return found == Decals.end() ? nullptr : &*found;
}
// Without the content this is an empty list, so callers need no check and simply find no decal.
const ListLiveryDecalConfigs& ListLiveryDecalConfigs::All() {
  static const ListLiveryDecalConfigs none;
  constexpr const char* address = "decals/all";
  const auto* all = content.Has(address) ? content.Find<ListLiveryDecalConfigs>(address) : nullptr;
  return all ? *all : none;
}

// ---- Pictures of single decals ----

constexpr int PictureSide = 256;

// Averaging and blending below need this: otherwise the colour of transparent pixels would bleed
// into the edges. 200 at alpha 128 becomes 100.
static void Premultiply(Image& image) {
  for (size_t i = 0; i < image.Pixels.size(); i += 4)
    for (size_t c = 0; c < 3; ++c) image.Pixels[i + c] = uint8_t(image.Pixels[i + c] * image.Pixels[i + 3] / 255);
}

// Premultiplied, in the middle of a square. What can be recoloured is white.
static Image MakePicture(const LiveryDecalConfig& config) {
  Image square(PictureSide, PictureSide);
  if (!config.Words.empty()) {
    const bool sign = Characters(config.Words)[0] >= 0xE000;  // of the icon font
    const float tall = PictureSide * (sign ? 1.1f : 0.82f), wide = PictureSide * 0.96f;
    Drav::VehicleManagment::WriteWords(square, config.Words, Vec2{0.5f, 0.5f} * float(PictureSide), tall, wide,
                                       {1, 1, 1, 1});
    return square;
  }
  // A missing picture stays an empty image, the copy loops don't run, and the decal is a
  // transparent square.
  ui::Picture found = ui::FindPicture("decals/" + config.Picture);
  Image image = found ? ui::PixelsOf(found) : Image();
  Premultiply(image);
  // The picture is centred, not scaled. One 300 pixels wide gets left = -22, so its columns 22 to
  // 277 are kept and the rest is cut off.
  int left = (PictureSide - image.Width) / 2, top = (PictureSide - image.Height) / 2;
  for (int y = std::max(0, -top); y < image.Height && y + top < PictureSide; ++y)
    for (int x = std::max(0, -left); x < image.Width && x + left < PictureSide; ++x)
      std::copy_n(image.At(x, y), 4, square.At(x + left, y + top));
  return square;
}

// Averages blocks of two by two pixels; the 2 added before the division rounds to nearest. The
// sides must be even, or the last row or column is lost.
static Image Halved(const Image& image) {
  Image half(image.Width / 2, image.Height / 2);
  for (int y = 0; y < half.Height; ++y)
    for (int x = 0; x < half.Width; ++x)
      for (int c = 0; c < 4; ++c)
        half.At(x, y)[c] = uint8_t((image.At(x * 2, y * 2)[c] + image.At(x * 2 + 1, y * 2)[c] +
                                    image.At(x * 2, y * 2 + 1)[c] + image.At(x * 2 + 1, y * 2 + 1)[c] + 2) /
                                   4);
  return half;
}

// Each half as wide as the one before it, for small decals.
static const std::vector<Image>& PicturesOf(const LiveryDecalConfig& config) {
  // Kept by id until the program ends, so a config that changes later under the same id keeps its
  // first picture. The map's entries don't move, so returned references stay valid as others join.
  // Each list holds six images, from 256 down to 8 pixels.
  static auto* known = new std::map<int, std::vector<Image>>;
  auto& pictures = (*known)[config.Id];
  if (pictures.empty()) pictures.push_back(MakePicture(config));
  while (pictures.back().Width > 8) pictures.push_back(Halved(pictures.back()));
  return pictures;
}

// Returns only a name; the pixels are made when the interface asks the maker for them. The maker
// is registered at the first call.
std::string DecalPicture(int id) {
  static bool ready = false;
  constexpr const char* prefix = "decal pictures/";
  if (!std::exchange(ready, true))
    ui::AddPictureMaker(prefix, {64, 64}, [](const std::string& name) {
      const LiveryDecalConfig* config =
          ListLiveryDecalConfigs::All().Find(std::atoi(name.c_str() + std::char_traits<char>::length(prefix)));
      if (!config) return Image();
      Image image = PicturesOf(*config)[1];
      const uint8_t ink[3] = {0x1B, 0x23, 0x42};  // white would not be seen on a card
      for (size_t i = 0; i < image.Pixels.size(); i += 4)
        for (size_t c = 0; c < 3; ++c) {
          uint8_t& value = image.Pixels[i + c];
          // Undoes the premultiplying, as the interface gets plain colours: 100 at alpha 128
          // becomes 199. The minimum of 1 prevents a division by zero. Recolourable decals get the
          // ink and keep their alpha, which holds the shape.
          int alpha = std::max<int>(image.Pixels[i + 3], 1);
          value = config->IsRecolorable ? ink[c] : uint8_t(std::min(255, value * 255 / alpha));
        }
      return image;
    });
  return prefix + std::to_string(id);
}

// ---- The picture over the paint ----

namespace {

struct Side {  // of the car, in the picture
  float Left, Top, Right, Bottom;
  Vec2 Metres;
  // Left and top belong to the side, right and bottom to its neighbour, so no point on a shared
  // edge has two sides.
  bool Has(float u, float v) const { return u >= Left && u < Right && v >= Top && v < Bottom; }
};

// The picture is split into two bands for the long flanks, one for the view from above, and a last
// band shared by both ends. Metres is what each covers on the car. A point that none has, such as
// v = 1, gets the last side.
Side SideAt(float u, float v, const Vec3& car) {  // v down
  const Side sides[] = {{0, 0, 1, 0.25f, {car.z, car.y}},
                        {0, 0.25f, 1, 0.5f, {car.z, car.y}},
                        {0, 0.5f, 1, 0.8f, {car.z, car.x}},
                        {0, 0.8f, 0.5f, 1, {car.x, car.y}},
                        {0.5f, 0.8f, 1, 1, {car.x, car.y}}};
  for (const Side& side : sides)
    if (side.Has(u, v)) return side;
  return sides[4];
}

// Blends the four pixels around the place, whose centres lie at halves. Those outside the image
// add nothing, so the decal's rim fades out. The result is premultiplied, from 0 to 1.
Color Sample(const Image& image, Vec2 place) {  // between pixels
  float x = place.x * float(image.Width) - 0.5f, y = place.y * float(image.Height) - 0.5f;
  int left = int(std::floor(x)), top = int(std::floor(y));
  float across = x - float(left), down = y - float(top);
  float sum[4] = {};
  for (int dy : {0, 1})
    for (int dx : {0, 1}) {
      int px = left + dx, py = top + dy;
      if (px < 0 || py < 0 || px >= image.Width || py >= image.Height) continue;
      float share = (dx ? across : 1 - across) * (dy ? down : 1 - down) / 255;
      for (int c = 0; c < 4; ++c) sum[c] += float(image.At(px, py)[c]) * share;
    }
  return {sum[0], sum[1], sum[2], sum[3]};
}

void PaintDecal(Image& image, const DecalData& decal, const LiveryDecalConfig& config, const Vec3& car) {
  const float wide = float(image.Width), high = float(image.Height);
  const float u = decal.uvPosX, v = 1 - decal.uvPosY;
  const Side side = SideAt(u, v, car);
  // Pixels per metre differ by direction: a flank of 4.4 by 1.5 m gets about 233 across and 171
  // down. The offsets below are therefore taken in metres, or decals would look stretched on the
  // car.
  const Vec2 pixels{(side.Right - side.Left) * wide / side.Metres.x, (side.Bottom - side.Top) * high / side.Metres.y};
  // Slightly more than half the diagonal of a unit square, so the box of pixels holds the decal at
  // any rotation.
  const float size = config.Size * decal.scale, reach = size * 0.7072f;
  if (size <= 0) return;
  const auto& pictures = PicturesOf(config);
  // Picks the smallest copy that is still at least as wide as the decal on the car, down to the
  // last one. A decal of 70 pixels gives 256 / 70 = 3.7, log2 1.9, so copy 1 with 128 pixels.
  // Larger decals than 256 use copy 0.
  float shrunk = PictureSide / std::max(1.f, size * std::max(pixels.x, pixels.y));
  const Image& picture = pictures[size_t(std::clamp(int(std::log2(shrunk)), 0, int(pictures.size()) - 1))];

  const float turn = decal.rotation * DegToRad, c = std::cos(turn), s = std::sin(turn);
  const float tint[4] = {decal.r / 255.f, decal.g / 255.f, decal.b / 255.f, decal.a / 255.f};
  // Cut at the borders of its side, so a decal near an edge doesn't run onto a part of the car
  // that is its neighbour only in the picture.
  int left = int(std::max(side.Left * wide, u * wide - reach * pixels.x));
  int right = int(std::min(side.Right * wide, u * wide + reach * pixels.x + 1));
  int top = int(std::max(side.Top * high, v * high - reach * pixels.y));
  int bottom = int(std::min(side.Bottom * high, v * high + reach * pixels.y + 1));
  for (int y = top; y < bottom; ++y)
    for (int x = left; x < right; ++x) {
      float dx = (float(x) + 0.5f - u * wide) / pixels.x, dy = (v * high - float(y) - 0.5f) / pixels.y;
      // Turns the pixel back into the decal's own square. At 90 degrees a pixel straight above the
      // centre reads the right edge of the artwork, so positive angles turn counterclockwise.
      Vec2 place{(dx * c + dy * s) / size + 0.5f, 0.5f - (dy * c - dx * s) / size};
      if (place.x < 0 || place.y < 0 || place.x > 1 || place.y > 1) continue;
      if (decal.flipX) place.x = 1 - place.x;
      if (decal.flipY) place.y = 1 - place.y;
      Color ink = Sample(picture, place);
      if (ink.a <= 0) continue;
      // The tint's alpha goes into the colours too, to keep them premultiplied.
      const float paint[4] = {ink.r * tint[0] * tint[3], ink.g * tint[1] * tint[3], ink.b * tint[2] * tint[3],
                              ink.a * tint[3]};
      uint8_t* pixel = image.At(x, y);
      // Lays the decal over what is there: the old pixel keeps the share that the decal's alpha
      // leaves, so later decals cover earlier ones.
      for (int i = 0; i < 4; ++i)
        pixel[i] = uint8_t(std::min(255.f, paint[i] * 255 + float(pixel[i]) * (1 - paint[3]) + 0.5f));
    }
}

}  // namespace

Image PaintDecals(const std::vector<DecalData>& decals, const Vec3& carSize) {
  constexpr int side = 1024;
  Image image(side, side);
  for (const DecalData& decal : decals)
    if (auto* config = ListLiveryDecalConfigs::All().Find(decal.decalID)) PaintDecal(image, decal, *config, carSize);
  return image;
}

Shared<Texture> FindDecals(const std::vector<DecalData>& decals, const Vec3& carSize) {
  struct Entry {
    int32_t Hash;
    Vec3 Size;
    Shared<Texture> Picture;
  };
  constexpr size_t capacity = 10;             // cars keep theirs for as long as they show it
  static auto* known = new std::list<Entry>;  // the latest first
  if (decals.empty()) return {};
  // Lists with one hash and car size share a picture, so whatever changes a decal's look must go
  // into GetHash.
  int32_t hash = DecalDataUtility::GetHash(decals);
  auto found = std::ranges::find_if(*known, [&](const Entry& e) { return e.Hash == hash && e.Size == carSize; });
  if (found != known->end()) {
    // Moves the entry to the front without drawing again; both branches leave the wanted one
    // there, and the one unused for longest drops off the end.
    known->splice(known->begin(), *known, found);
  } else {
    known->push_front({hash, carSize, Texture::Create(PaintDecals(decals, carSize), {.Mipmaps = true})});
    if (known->size() > capacity) known->pop_back();
  }
  return known->front().Picture;
}

// ---- Between the picture and the body ----

static const CarModel* ModelOf(Vehicle& vehicle) { return vehicle.Object().GetInChildren<CarModel>(); }

Vec3 PaintedSize(Vehicle& vehicle) {
  const CarModel* model = ModelOf(vehicle);
  if (!model) return {1.8f, 1.5f, 4.4f};
  const recipes::CarShape& shape = model->Shape();
  return {shape.Size.x, shape.Size.y, shape.FrontZ - shape.RearZ};
}

// Tests the ray against the triangles of all running panels and keeps the nearest hit. The result
// is empty if that hit isn't paint.
std::optional<PaintPoint> PickPaint(Vehicle& vehicle, const Ray& ray) {
  const CarModel* model = ModelOf(vehicle);
  if (!model) return {};
  std::optional<PaintPoint> picked;
  float nearest = 1e9f;
  for (MeshRenderer* panel : model->Panels()) {
    if (!panel->Running() || !panel->Mesh()) continue;
    const SceneObject& object = panel->Object();
    // `way` isn't normalised after the change of space, so `along` counts in lengths of the ray's
    // direction on every panel and can be compared between them.
    Vec3 from = object.ToLocal(ray.Origin), way = object.ToLocal(ray.Origin + ray.Direction) - from;
    const auto& vertices = panel->Mesh()->Vertices();
    const auto& indices = panel->Mesh()->Indices();
    for (const MeshData::Slot& slot : panel->Mesh()->Slots())
      for (size_t i = size_t(slot.First); i < size_t(slot.First + slot.Count); i += 3) {
        const Vertex &a = vertices[indices[i]], &b = vertices[indices[i + 1]], &c = vertices[indices[i + 2]];
        Vec3 ab = b.Position - a.Position, ac = c.Position - a.Position, normal = Cross(ab, ac);
        float toward = -Dot(way, normal);
        // This also drops triangles edge-on to the ray or without area, which would divide by zero
        // below.
        if (toward < 1e-9f) continue;  // its back
        Vec3 ap = from - a.Position, side = Cross(ap, way);
        // v and w are the weights of corners b and c, and a has the rest; a negative weight or a
        // sum above 1 means a miss.
        float v = Dot(ac, side) / toward, w = -Dot(ab, side) / toward, along = Dot(ap, normal) / toward;
        if (v < 0 || w < 0 || v + w > 1 || along <= 0 || along >= nearest) continue;
        nearest = along;
        // Reset before the material is looked at: nearer glass must erase paint found earlier, and
        // its distance stays in `nearest` to keep out paint behind it.
        picked.reset();
        if (slot.Material != "paint") continue;  // glass and lamps hide what lies behind them
        Vec2 uv = a.Uv * (1 - v - w) + b.Uv * v + c.Uv * w;
        Vec3 at = object.ToWorld(a.Position + ab * v + ac * w);
        // v is flipped to point up, as PaintDecal expects of uvPosY. The normal is the difference
        // of two points taken into the car's space, which cancels the car's position.
        picked = {{uv.x, 1 - uv.y},
                  vehicle.Object().ToLocal(at),
                  Normalized(vehicle.Object().ToLocal(at + object.Rotation() * normal) - vehicle.Object().ToLocal(at))};
      }
  }
  return picked;
}

}  // namespace Kelto::LiveryCreatorSystem
