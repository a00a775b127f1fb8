#include "recipes/materials.h"

#include <cstring>
#include <filesystem>
#include <optional>
#include <set>
#include <utility>

#include "engine/core/in_content.h"
#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/render/material.h"
#include "engine/render/textures.h"
#include "recipes/car.h"
#include "recipes/plant.h"
#include "recipes/recipe.h"
#include "recipes/spoiler.h"
#include "recipes/texture.h"
#include "recipes/thing.h"

namespace engine::recipes {

using TextureLayers = std::map<std::string, Shared<Texture>>;

static std::vector<Shared<Texture>>& TexturesOfMaterials() {
  static auto* textures = new std::vector<Shared<Texture>>;  // never destroyed: the graphics card is gone by then
  return *textures;
}
const std::vector<Shared<Texture>>& MaterialTextures() { return TexturesOfMaterials(); }

static bool TakesLayers(const Recipe& material) {
  ShaderKind shader = FindShader(material.Text("shader", "Lit"));
  return shader == ShaderKind::Lit || shader == ShaderKind::Facade;
}

static void LoadMaterial(const std::string& name, const Recipe& recipe, const TextureLayers& layers) {
  Shared<Material> material = Material::Create(name, FindShader(recipe.Text("shader", "Lit")));
  for (auto& [key, value] : recipe.Members()) {
    if (key == "shader") continue;
    if (key == "twoSided") {
      material->TwoSided = value.Number() != 0;
    } else if (key == "decal") {
      material->Decal = value.Number() != 0;
    } else if (key == "blend") {
      material->Transparent = true;
      material->Blend = value.Text() == "add" ? Blend::Add : Blend::Alpha;
    } else if (FindProperty(key) == Property::Unknown) {
      value.Refuse("surfaces have no such property");
    } else if (key.ends_with("Tex")) {
      auto layer = key == "_MainTex" && TakesLayers(recipe) ? layers.find(value.Text()) : layers.end();
      material->Set(
          key, TexturesOfMaterials().emplace_back(layer != layers.end() ? layer->second : FindTexture(value.Text())));
    } else if (value.IsNumber()) {
      material->Set(key, value.Number());
    } else if (key == "_MainTex_ST") {
      Vec2 size = value.Pair();
      material->Set(key, Vec4{size.x, size.y, 0, 0});
    } else {
      material->Set(key, value.Color());
    }
  }
  AddMaterial(material);
}

// Painting is slow, so pictures are kept under a name that changes with their recipe.
static std::string CachedFile(const Recipe& recipe, const std::string& cacheFolder) {
  constexpr int painterVersion = 1;
  uint64_t hash = 14695981039346656037ull + painterVersion;
  for (char c : recipe.Dump()) hash = (hash ^ uint8_t(c)) * 1099511628211ull;
  return fmt::format("{}/{:016x}.pixels", cacheFolder, hash);
}

static std::optional<Image> ReadCached(const std::string& file, int size) {
  std::string pixels;
  if (file.empty() || ReadFile(file, pixels) != FileState::Read || pixels.size() != size_t(size) * size_t(size) * 4)
    return {};
  Image image(size, size);
  std::memcpy(image.Pixels.data(), pixels.data(), pixels.size());
  return image;
}

static void WriteCached(const std::string& file, const Image& image) {
  std::error_code error;
  std::filesystem::create_directories(std::filesystem::path(file).parent_path(), error);
  WriteFile(file, {reinterpret_cast<const char*>(image.Pixels.data()), image.Pixels.size()});
}

constexpr TextureOptions SurfaceTexture{.Srgb = true, .Mipmaps = true, .Repeat = true};

static ImagePainter PainterOf(const Recipe& recipe, const std::string& cacheFolder) {
  return [recipe, cacheFolder, file = std::string(), paint = ImagePainter(),
          painted = std::optional<Image>()]() mutable -> std::optional<Image> {
    try {
      if (!paint) {
        if (!cacheFolder.empty()) file = CachedFile(recipe, cacheFolder);
        if (std::optional<Image> known = ReadCached(file, TextureSize(recipe))) return known;
        paint = PaintTexture(recipe);
      }
      if (!painted) {
        painted = paint();
        return {};
      }
      if (!file.empty()) WriteCached(file, *painted);
      return std::move(painted);
    } catch (const Fault& fault) {
      LogError("{}", fault.what());
      return Image();
    }
  };
}

// Textures of plain materials are stacked, all of one size together. So the graphics card draws a cell of the town in
// one or two calls, however many materials it has.
static TextureLayers StackTextures(const Recipe& materials, const Recipe& textures, const std::string& cacheFolder) {
  std::map<int, std::set<std::string>> bySize;
  for (auto& [name, material] : materials.Members())
    if (std::string texture = material.Text("_MainTex", ""); textures.Has(texture) && TakesLayers(material))
      bySize[TextureSize(textures[texture])].insert(texture);
  TextureLayers layers;
  for (auto& [size, names] : bySize) {
    std::vector<ImagePainter> painters;
    for (const std::string& name : names) painters.push_back(PainterOf(textures[name], cacheFolder));
    auto name = names.begin();
    for (Shared<Texture>& layer : Texture::CreateLayers(size, SurfaceTexture, std::move(painters)))
      layers[*name++] = layer;
  }
  return layers;
}

// "things/bench", "plants/pine", "cars/hatch"
static Shared<Mesh> MakeMesh(const std::string& address) {
  auto named = [&](std::string_view folder) {
    return address.starts_with(folder) ? address.substr(folder.size()) : "";
  };
  try {
    if (std::string thing = named("things/"); !thing.empty())
      return Mesh::Create(MakeThing(Recipe::Load("things"_inContent)[thing]).Mesh, address);
    if (std::string spoiler = named("spoilers/"); !spoiler.empty())
      return Mesh::Create(MakeSpoiler(Recipe::Load("spoilers"_inContent)[spoiler]), address);
    if (std::string plant = named("plants/"); !plant.empty()) return Mesh::Create(MakePlant(plant, 0, 0), address);
    if (std::string car = named("cars/"); !car.empty()) {
      MeshData whole;
      for (const CarPart& part : MakeCar(car).Parts) whole.Append(part.Mesh);
      return Mesh::Create(std::move(whole), address);
    }
  } catch (const Fault& fault) {
    LogError("{}", fault.what());
  }
  return {};
}

void LoadLooks(const std::string& cacheFolder) {
  static bool loaded = false;
  if (std::exchange(loaded, true)) return;
  AddMeshMaker(MakeMesh);
  try {
    const Recipe textures = Recipe::Load("textures"_inContent), materials = Recipe::Load("materials"_inContent);
    AddTextureMaker([textures, cacheFolder](const std::string& name) {
      if (!textures.Has(name)) return Shared<Texture>();
      return Texture::CreateLater(TextureSize(textures[name]), SurfaceTexture, PainterOf(textures[name], cacheFolder));
    });
    const TextureLayers layers = StackTextures(materials, textures, cacheFolder);
    for (auto& [name, recipe] : materials.Members()) LoadMaterial(name, recipe, layers);
  } catch (const Fault& fault) {
    LogError("{}", fault.what());
  }
}

}  // namespace engine::recipes
