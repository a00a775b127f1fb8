/*
 * Makes the small pictures of rims, spoilers and liveries. A maker registered for "tuning/" turns
 * a name into a texture: rims and spoilers are photographed as meshes in the scene's studio,
 * liveries are cut out of a painted flank. The loading pass gathers the icons that are still
 * unmade and has them made one by one, giving frames back in between. The maker has to be
 * registered before that pass, since it asks for the pictures by their paths.
 */
#include "garage/tuning/tuning_photos.h"

#include <cstring>
#include <utility>

#include "engine/loop/time_slice.h"
#include "engine/render/mesh_renderer.h"
#include "engine/ui/pictures.h"
#include "garage/photo_studio.h"
#include "recipes/car.h"
#include "records/shader_names.h"
#include "records/tuning_constants.h"
#include "vehicle/livery_picture.h"

namespace Drav::VehicleManagment::Tuning {

using namespace engine;

constexpr Vec2 s_PhotoSize{76, 56};

// Paint goes to the slots whose material has the given name. With an alpha of 0 the mesh keeps its
// own colours.
static Shared<Texture> Photograph(const Shared<Mesh>& mesh, float yaw, const Color& paint, std::string_view material,
                                  float above = 0.9f) {
  Garage::PhotoStudio& studio = Garage::PhotoStudio::OfScene();
  SceneObject& thing = studio.NewSubject(yaw);
  thing.Add<MeshRenderer>([&](MeshRenderer& renderer) {
    renderer.SetMesh(mesh);
    PropertyBlock block;
    block.Set(GameConstants::SHADER_PROPERTIES_COLOR, paint);
    for (int i = 0; paint.a > 0 && i < renderer.SlotCount(); ++i)
      if (mesh->Slots()[size_t(i)].Material == material) renderer.SetPropertyBlock(block, i);
  });
  // The bounds are those of the unturned mesh, so their centre is turned along with the subject.
  const Vec3 size = mesh->Bounds().Size(), aim = thing.LocalRotation() * mesh->Bounds().Center();
  // The height the view must cover. A thing 2 wide and 0.4 high needs 2 * 56 / 76 = 1.47, or its
  // ends would be cut off.
  const float high = std::max(size.y, std::max(size.x, size.z) * s_PhotoSize.y / s_PhotoSize.x);
  // The camera stands 5 units from the aim. 0.58 instead of half the height leaves a margin: 1.47
  // gives an angle of about 19 degrees.
  return studio.Take(thing, {s_PhotoSize, aim + Normalized(Vec3{0, above, -5}) * 5.f, aim,
                             2 * std::atan(high * 0.58f / 5) * RadToDeg});
}

// The flank of the car, from the front door to the tail, and narrower than it is, so that long words fit.
static Image CutOut(const Image& flank) {
  Image picture(int(s_PhotoSize.x * 2), int(s_PhotoSize.y * 2));
  const float high = 0.86f, wide = 0.4f;
  for (int y = 0; y < picture.Height; ++y)
    for (int x = 0; x < picture.Width; ++x) {
      // u runs from 0.21 to 0.61 and v from 0.08 to 0.94 of the flank.
      float u = 0.41f + (float(x) / float(picture.Width) - 0.5f) * wide,
            v = 0.08f + float(y) / float(picture.Height) * high;
      Color color = flank.Average(int(u * float(flank.Width)), int(v * float(flank.Height)), 2, 1);
      const uint32_t pixel = PackColor(WithAlpha(color, 1));
      std::memcpy(picture.At(x, y), &pixel, 4);
    }
  return picture;
}

// Without a slash, find gives npos, and npos + 1 is 0, so the whole name is kept. An unknown kind
// gets an empty texture.
static Task<Shared<Texture>> MakePhoto(std::string name) {
  std::string element = name.substr(name.find('/') + 1);
  if (element.starts_with("Wheel_")) {
    recipes::CarWheels wheels;
    wheels.Width = 0.21f;
    wheels = recipes::MakeWheelLook(element, wheels);
    if (wheels.Material == "chrome") wheels.Material = "rim";  // in the studio it would mirror nothing, and look black
    co_return Photograph(Mesh::Create(recipes::MakeWheel(wheels)), 118, wheels.Tint, wheels.Material);
  }
  if (element.starts_with("Spoiler"))  // from above, since it is flat
    co_return Photograph(FindMesh("spoilers/" + element), 42, {0.16f, 0.45f, 0.75f, 1}, "paint", 3.6f);
  if (element.starts_with("Livery"))
    co_return Texture::Create(CutOut(PaintLiveryFlank(element, 512)), {.Mipmaps = true});
  co_return {};
}

void StartTuningPhotos() {
  static bool started = false;
  if (!std::exchange(started, true)) ui::AddPictureMaker("tuning/", s_PhotoSize, MakePhoto);
}

struct UnmadePhoto {
  ui::Picture Picture;
  const char* Title;
};
// Liveries are added last and so are made first.
static std::vector<UnmadePhoto> UnmadePhotos() {  // the next one last
  std::vector<UnmadePhoto> all;
  auto add = [&](const auto& paths, const char* title) {
    for (const auto& [key, path] : paths)
      if (ui::Picture picture = ui::FindPicture(path); !ui::IsPictureMade(picture)) all.push_back({picture, title});
  };
  add(TuningConstants::WheelsIconPaths, "key_loading_wheels");
  add(TuningConstants::SpoilerIconsPaths, "key_loading_spoilers");
  add(TuningConstants::LiveryIconPaths, "key_loading_liveries");
  return all;
}

bool AreTuningPhotosMade() { return UnmadePhotos().empty(); }

Task<void> MakeTuningPhotos(CancelToken token, std::function<void(const char*, float)> tell) {
  std::vector<UnmadePhoto> photos = UnmadePhotos();
  TimeSlice slice(2 * TimeSlice::InPlay);  // little else happens under the overlay
  for (const size_t all = photos.size(); !photos.empty(); photos.pop_back()) {
    // The first pass reports and waits even though its slice is fresh, so the overlay has a title
    // before the work starts. With 4 of 10 left it tells 0.6.
    if (slice.Over() || photos.size() == all) {
      tell(photos.back().Title, 1 - float(photos.size()) / float(all));
      co_await slice.Next(token);
    }
    co_await ui::MakePicture(photos.back().Picture);
  }
}

}  // namespace Drav::VehicleManagment::Tuning
