// Draws what recipes make, without a display:  preview cars [out.png] | preview car hatch [yaw] [out.png]
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "engine/recipes/car_model.h"
#include "engine/recipes/materials.h"
#include "engine/render/renderer.h"
#include "engine/render/testing.h"

using namespace engine;

namespace {

Camera& MakeCamera(const Vec3& eye, const Vec3& aim, float fieldOfView) {
  SceneObject& object = world.Create("camera");
  object.SetPose(eye, Quat::Look(aim - eye));
  Camera& camera = object.Add<Camera>();
  camera.FieldOfView = fieldOfView;
  return camera;
}

CarModel& MakeCar(const std::string& recipe, const Vec3& place, float yaw) {
  SceneObject& object = world.Create(recipe);
  object.SetPose(place, Quat::Euler(0, yaw, 0));
  CarModel& car = object.Add<CarModel>();
  car.Build(recipe);
  for (int i : {0, 1})
    if (car.Wheel(i)) car.Wheel(i)->SetLocalRotation(Quat::Euler(0, 18, 0));
  return car;
}

void MakeGround() {
  SceneObject& ground = world.Create("ground");
  ground.SetLocalScale({400, 1, 400});
  MeshRenderer& renderer = ground.Add<MeshRenderer>();
  renderer.SetMesh(FindMesh("plane"));
  PropertyBlock block;
  block.Set("_Color", Color{0.47f, 0.47f, 0.48f, 1});
  block.Set("_GlossOut", 0.25f);
  block.Set("_Blur", 0.8f);
  renderer.SetPropertyBlock(block);
}

void MakeDay() {
  world.Create("environment").Add<Environment>([](Environment& day) {
    day.SunYaw = 215;
    day.SunHeight = 38;
    day.ShadowDistance = 60;
  });
}

Image Take(int width, int height) {  // twice as fine, then halved: what a sharp screen shows
  renderer.FollowDisplay = false;
  renderer.Quality = RenderQuality::Level(3);
  display.Resize(width * 2, height * 2);
  renderer.DrawFrame();
  Image large = device.Screen().Read(), small(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int c = 0; c < 4; ++c) {
        int sum = large.At(x * 2, y * 2)[c] + large.At(x * 2 + 1, y * 2)[c] + large.At(x * 2, y * 2 + 1)[c] +
                  large.At(x * 2 + 1, y * 2 + 1)[c];
        small.At(x, y)[c] = uint8_t(sum / 4);
      }
  device.Present();
  return small;
}

Image Sheet(const std::vector<Image>& pictures, int columns) {
  int width = pictures[0].Width, height = pictures[0].Height, rows = (int(pictures.size()) + columns - 1) / columns;
  Image sheet(width * columns, height * rows);
  for (size_t i = 0; i < pictures.size(); ++i)
    for (int y = 0; y < height; ++y)
      std::memcpy(sheet.At(int(i) % columns * width, int(i) / columns * height + y), pictures[i].At(0, y),
                  size_t(width) * 4);
  return sheet;
}

Image DrawOneCar(const std::string& recipe, float yaw, int width, int height) {
  MakeDay();
  MakeGround();
  CarModel& car = MakeCar(recipe, {}, yaw);
  Vec3 size = car.Shape().Size;
  float distance = std::max(size.z, size.y * 2.35f) / 4.45f;
  MakeCamera({0, 1.25f, -9.5f * distance}, {0, size.y * 0.45f, 0}, 17);
  Image picture = Take(width, height);
  world.Quit();
  return picture;
}

}  // namespace

int main(int count, char** arguments) {
  std::vector<std::string> words(arguments + 1, arguments + count);
  std::string out = "build/pictures/preview.png";
  if (!words.empty() && words.back().ends_with(".png")) {
    out = words.back();
    words.pop_back();
  }
  if (!StartOffscreen(640, 360)) return 1;
  recipes::LoadLooks();
  std::string what = words.empty() ? "cars" : words[0];
  std::vector<Image> pictures;
  int columns = 4;
  if (what == "cars") {
    for (const char* name :
         {"saloon", "estate", "hatch", "coupe", "supercar", "formula", "classic", "van", "offroader", "pickup", "bus"})
      for (float yaw : {218.f, 322.f}) pictures.push_back(DrawOneCar(name, yaw, 480, 270));
  } else if (what == "car" && words.size() > 1) {
    float yaw = words.size() > 2 ? std::strtof(words[2].c_str(), nullptr) : 215;
    for (float turn : {yaw, yaw + 120, 270.f, 180.f}) pictures.push_back(DrawOneCar(words[1], turn, 960, 540));
    columns = 2;
  } else {
    std::fprintf(stderr, "preview cars | car NAME [yaw]   [picture.png]\n");
    return 2;
  }
  bool written = SavePng(out, Sheet(pictures, columns));
  std::printf("%s\n", out.c_str());
  renderer.Reset();
  return written ? 0 : 1;
}
