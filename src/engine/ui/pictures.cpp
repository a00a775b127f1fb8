#include "engine/ui/pictures.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <sstream>

#include "engine/core/log.h"
#include "engine/loop/time_slice.h"
#include "engine/render/device.h"
#include "engine/types/json.h"
#include "engine/ui/svg.h"

namespace engine::ui {

namespace {

struct Entry {
  Vec2 Size;
  std::optional<SvgPicture> Svg;
  std::optional<Bitmap> Pixels;
  Shared<engine::Texture> Texture;
  bool IsTexture = false;  // also while there is none
  PictureMaker Make;
  bool IsMade = false;

  struct Drawn {
    int Width, Height;
    ui::Tile Tile;
  };
  std::vector<Drawn> Tiles;  // in the atlas, by size
  uint32_t Generation = 0;
};
struct Maker {
  std::string Prefix;
  Vec2 Size;
  PictureMaker Make;
};
struct PictureStore {
  std::vector<std::string> Names{""};
  std::deque<Entry> Entries = std::deque<Entry>(1);
  std::map<std::string, int, std::less<>> ByName;
  std::vector<Maker> Makers;
  std::deque<Picture> Wanted;
  bool IsMaking = false;
};
PictureStore& Store() {
  static PictureStore store;
  return store;
}
Entry& EntryOf(Picture picture) {
  auto& entries = Store().Entries;
  return entries[size_t(picture.Id) < entries.size() ? size_t(picture.Id) : 0];
}
Picture Admit(std::string_view name, Entry entry) {
  PictureStore& store = Store();
  auto [known, isNew] = store.ByName.try_emplace(std::string(name), int(store.Entries.size()));
  if (isNew) {
    store.Names.emplace_back(name);
    store.Entries.push_back(std::move(entry));
  } else {
    store.Entries[size_t(known->second)] = std::move(entry);
  }
  return {known->second};
}

Bitmap Premultiplied(const engine::Image& image) {
  Bitmap bitmap{image.Width, image.Height, std::vector<uint32_t>(size_t(image.Width) * size_t(image.Height))};
  for (size_t i = 0; i < bitmap.Pixels.size(); ++i) {
    const uint8_t* p = &image.Pixels[i * 4];
    uint32_t alpha = p[3];
    bitmap.Pixels[i] =
        (p[0] * alpha + 127) / 255 | (p[1] * alpha + 127) / 255 << 8 | (p[2] * alpha + 127) / 255 << 16 | alpha << 24;
  }
  return bitmap;
}

// Halves the size once: each pixel is the mean of four.
Bitmap Halved(const Bitmap& from) {
  Bitmap half{from.Width / 2, from.Height / 2, std::vector<uint32_t>(size_t(from.Width / 2) * size_t(from.Height / 2))};
  for (int y = 0; y < half.Height; ++y)
    for (int x = 0; x < half.Width; ++x) {
      const uint32_t* p = &from.Pixels[size_t(y * 2) * size_t(from.Width) + size_t(x * 2)];
      half.Pixels[size_t(y) * size_t(half.Width) + size_t(x)] =
          Mix(Mix(Tint(p[0]), Tint(p[1]), 0.5f), Mix(Tint(p[from.Width]), Tint(p[from.Width + 1]), 0.5f), 0.5f).Value;
    }
  return half;
}

const Tile& TileOf(Picture picture, float width, float height) {
  static const Tile none;
  Entry& entry = EntryOf(picture);
  if (std::exchange(entry.Generation, atlas.Generation()) != atlas.Generation()) entry.Tiles.clear();
  int w = std::clamp(int(std::lround(width)), 1, Atlas::Side), h = std::clamp(int(std::lround(height)), 1, Atlas::Side);
  int level = 0;
  if (entry.Pixels) {  // photographs are kept in halves of their size, so that scrolling and growing need no new ones
    while (float(entry.Pixels->Width >> level) > width * 2 &&
           std::min(entry.Pixels->Width, entry.Pixels->Height) >> level > 8)
      ++level;
    w = entry.Pixels->Width >> level;
    h = entry.Pixels->Height >> level;
  }
  for (auto& drawn : entry.Tiles)
    if (drawn.Width == w && drawn.Height == h) return drawn.Tile;
  Tile tile;
  if (entry.Pixels) {
    Bitmap smaller = level ? Halved(*entry.Pixels) : Bitmap();
    for (int i = 1; i < level; ++i) smaller = Halved(smaller);
    tile = atlas.Add(level ? smaller : *entry.Pixels);
  } else if (entry.Svg) {
    tile = atlas.Add(entry.Svg->Draw(w, h));
  } else {
    return none;
  }
  return entry.Tiles.emplace_back(w, h, tile).Tile;
}

// A few large drawings would fill page after page of the atlas. Each has a texture of the largest size that was asked
// for.
constexpr float LargestTile = 400 * 400;

void DrawLarge(Entry& entry, float width, float height) {
  int w = std::min(int(std::lround(width)), Atlas::Side), h = std::min(int(std::lround(height)), Atlas::Side);
  if (!device.Ready() || (entry.Texture && entry.Texture->Width() >= w && entry.Texture->Height() >= h)) return;
  entry.Texture = Texture::Create(w, h, entry.Svg->Draw(w, h).Pixels.data());
}

Task<void> MakeWantedPictures() {
  struct Making {  // clears the flag also when the loop ends and drops this task
    Making() { Store().IsMaking = true; }
    ~Making() { Store().IsMaking = false; }
  } making;
  TimeSlice slice(TimeSlice::InPlay);
  co_await slice.Next();  // not inside the frame that is being painted
  for (std::deque<Picture>& wanted = Store().Wanted; !wanted.empty(); wanted.pop_front()) {
    if (slice.Over()) co_await slice.Next();
    co_await MakePicture(wanted.front());
  }
}

void WantPicture(Picture picture) {
  PictureStore& store = Store();
  if (std::ranges::find(store.Wanted, picture) == store.Wanted.end()) store.Wanted.push_back(picture);
  if (!store.IsMaking) MakeWantedPictures().Detach();
}

}  // namespace

Task<void> MakePicture(Picture picture) {
  if (IsPictureMade(picture)) co_return;
  const PictureMaker make = EntryOf(picture).Make;
  try {
    Shared<Texture> texture = co_await make(NameOf(picture));
    EntryOf(picture).Texture = std::move(texture);
  } catch (const std::exception& error) {
    LogError("the picture '{}' can't be made: {}", NameOf(picture), error.what());
  }
  EntryOf(picture).IsMade = true;
}

bool IsPictureMade(Picture picture) { return !EntryOf(picture).Make || EntryOf(picture).IsMade; }
bool ArePicturesMade() { return !Store().IsMaking; }

void ForgetMadePictures() {
  for (Entry& entry : Store().Entries)
    if (std::exchange(entry.IsMade, false)) entry.Texture = {};
}

void LoadPictures(const std::string& folder, std::vector<Problem>& problems) {
  std::vector<std::filesystem::path> files;
  std::error_code error;
  for (auto& file : std::filesystem::recursive_directory_iterator(folder, error))
    if (file.path().extension() == ".svg") files.push_back(file.path());
  std::ranges::sort(files);
  for (auto& path : files) {
    std::ifstream file(path);
    std::stringstream text;
    text << file.rdbuf();
    std::string fault;
    SvgPicture svg(text.str(), fault);
    if (!fault.empty()) {
      problems.push_back({path.string(), 0, fault});
      continue;
    }
    Entry entry;
    entry.Size = svg.Size();
    entry.Svg = std::move(svg);
    Admit(std::filesystem::relative(path, folder).replace_extension().generic_string(), std::move(entry));
  }
}

Picture FindPicture(std::string_view name) {
  PictureStore& store = Store();
  if (auto found = store.ByName.find(name); found != store.ByName.end()) return {found->second};
  for (const Maker& maker : store.Makers) {
    if (!name.starts_with(maker.Prefix)) continue;
    Entry entry;
    entry.Size = maker.Size;
    entry.IsTexture = true;
    entry.Make = maker.Make;
    return Admit(name, std::move(entry));
  }
  return {};
}
const std::vector<std::string>& PictureNames() { return Store().Names; }
const std::string& NameOf(Picture picture) {
  auto& names = Store().Names;
  return names[size_t(picture.Id) < names.size() ? size_t(picture.Id) : 0];
}
Vec2 SizeOf(Picture picture) { return EntryOf(picture).Size; }

engine::Image PixelsOf(Picture picture) {
  Entry& entry = EntryOf(picture);
  Bitmap bitmap;
  if (entry.Svg)
    bitmap = entry.Svg->Draw(int(entry.Size.x * 2), int(entry.Size.y * 2));
  else if (entry.Pixels)
    bitmap = *entry.Pixels;
  engine::Image image(bitmap.Width, bitmap.Height);
  for (size_t i = 0; i < bitmap.Pixels.size(); ++i) {
    uint32_t alpha = bitmap.Pixels[i] >> 24;
    for (int c = 0; c < 3; ++c)
      image.Pixels[i * 4 + size_t(c)] =
          uint8_t(alpha ? std::min(255u, (bitmap.Pixels[i] >> (8 * c) & 255) * 255 / alpha) : 0);
    image.Pixels[i * 4 + 3] = uint8_t(alpha);
  }
  return image;
}

Picture AddPicture(std::string_view name, const engine::Image& image, Vec2 size) {
  Entry entry;
  entry.Size = size == Vec2{} ? Vec2{float(image.Width) / 2, float(image.Height) / 2} : size;
  entry.Pixels = Premultiplied(image);
  return Admit(name, std::move(entry));
}
Picture AddPicture(std::string_view name, Shared<Texture> texture, Vec2 size) {
  Entry entry;
  entry.Size = size == Vec2{} && texture ? Vec2{float(texture->Width()) / 2, float(texture->Height()) / 2} : size;
  entry.IsTexture = true;
  entry.Texture = std::move(texture);
  return Admit(name, std::move(entry));
}
void AddPictureMaker(std::string_view prefix, Vec2 size, PictureMaker make) {
  Store().Makers.push_back({std::string(prefix), size, std::move(make)});
}

void PaintPart(Painter& painter, Picture picture, const Box& box, const Box& part, Tint tint) {
  if (!picture || box.Empty() || part.Empty()) return;
  Entry& entry = EntryOf(picture);
  float u0 = part.Left, u1 = part.Right, v0 = part.Top, v1 = part.Bottom;
  uint32_t texture = OwnTexture + uint32_t(picture.Id);
  const float width = box.Width() / part.Width(), height = box.Height() / part.Height();
  if (entry.Svg && width * height > LargestTile) {
    DrawLarge(entry, width, height);
  } else if (!entry.IsTexture) {
    const Tile& tile = TileOf(picture, width, height);
    if (!tile.Width) return;
    auto across = [&](float u) { return (float(tile.X) + u * float(tile.Width)) / Atlas::Side; };
    auto down = [&](float v) { return (float(tile.Y) + v * float(tile.Height)) / Atlas::Side; };
    u0 = across(u0);
    u1 = across(u1);
    v0 = down(v0);
    v1 = down(v1);
    texture = tile.Page;
  }
  painter.Quad({{box.Left, box.Top, u0, v0, tint.Value, texture},
                {box.Right, box.Top, u1, v0, tint.Value, texture},
                {box.Right, box.Bottom, u1, v1, tint.Value, texture},
                {box.Left, box.Bottom, u0, v1, tint.Value, texture}});
}
void PaintPicture(Painter& painter, Picture picture, const Box& box, Tint tint) {
  PaintPart(painter, picture, box, {0, 0, 1, 1}, tint);
}
void PaintSliced(Painter& painter, Picture picture, const Box& box, float border, Tint tint) {
  Vec2 size = SizeOf(picture);
  if (!picture || size.x <= 0 || size.y <= 0) return;
  float edge = std::min({border * painter.Scale, box.Width() / 2, box.Height() / 2});
  float u = std::min(0.5f, border / size.x), v = std::min(0.5f, border / size.y);
  const float x[4] = {box.Left, box.Left + edge, box.Right - edge, box.Right}, us[4] = {0, u, 1 - u, 1};
  const float y[4] = {box.Top, box.Top + edge, box.Bottom - edge, box.Bottom}, vs[4] = {0, v, 1 - v, 1};
  // All nine parts come from one drawing at the picture's own size.
  const Tile& tile = TileOf(picture, size.x * painter.Scale, size.y * painter.Scale);
  if (!tile.Width) return;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      Box part{x[column], y[row], x[column + 1], y[row + 1]};
      if (part.Empty()) continue;
      auto across = [&](float t) { return (float(tile.X) + t * float(tile.Width)) / Atlas::Side; };
      auto down = [&](float t) { return (float(tile.Y) + t * float(tile.Height)) / Atlas::Side; };
      float u0 = across(us[column]), u1 = across(us[column + 1]), v0 = down(vs[row]), v1 = down(vs[row + 1]);
      painter.Quad({{part.Left, part.Top, u0, v0, tint.Value, tile.Page},
                    {part.Right, part.Top, u1, v0, tint.Value, tile.Page},
                    {part.Right, part.Bottom, u1, v1, tint.Value, tile.Page},
                    {part.Left, part.Bottom, u0, v1, tint.Value, tile.Page}});
    }
}

Texture* TextureOf(uint32_t number) {
  if (number < OwnTexture) return nullptr;
  const Picture picture{int(number - OwnTexture)};
  if (!IsPictureMade(picture)) WantPicture(picture);
  return EntryOf(picture).Texture.get();
}

}  // namespace engine::ui
