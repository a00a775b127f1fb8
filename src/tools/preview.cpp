// Draws what recipes make, without a display:  preview cars [NAME...] [out.png] | preview car hatch [yaw] [out.png]
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "engine/platform/files.h"
#include "engine/render/renderer.h"
#include "engine/render/testing.h"
#include "engine/scene/content.h"
#include "recipes/car_model.h"
#include "recipes/map.h"
#include "recipes/materials.h"
#include "recipes/texture.h"
#include "recipes/town.h"

using namespace engine;

namespace {

// The view runs along aim - eye, so the two points must differ. The reference returned lets
// DrawTown move the far plane and destroy the camera's object after a view.
Camera& MakeCamera(const Vec3& eye, const Vec3& aim, float fieldOfView) {
  SceneObject& object = world.Create("camera");
  object.SetPose(eye, Quat::Look(aim - eye));
  Camera& camera = object.Add<Camera>();
  camera.FieldOfView = fieldOfView;
  return camera;
}

// Yaw is in degrees. Wheels 0 and 1 are turned by 18 degrees after Build, and a recipe may lack
// either of them, hence the check before each turn.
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

// Both files are added to the content before the entry is made, since New looks it up by name:
// "night" becomes "world/night".
void MakeLight(const std::string& name) {  // day, evening, night, garage
  for (const char* file : {"content/world/places.json", "content/world/garage.json"}) {
    std::string text;
    ReadFile(file, text);
    content.AddFile(file, text);
  }
  content.New("world/" + name);
}

// Needs a scene with a camera in the world. Either way the picture has the size asked for, but
// with QUALITY set it is drawn at that size directly. A value that is no number counts as level 0.
Image Take(int width, int height) {                  // draws twice as large and halves the picture, like a sharp screen
  if (const char* level = std::getenv("QUALITY")) {  // as players without a graphics card see it
    renderer.Quality = RenderQuality::Level(std::atoi(level), true);
    display.Resize(width, height);
    renderer.DrawFrame();
    return device.Screen().Read();
  }
  renderer.Quality = RenderQuality::Level(3);
  display.Resize(width * 2, height * 2);
  renderer.DrawFrame();
  Image large = device.Screen().Read(), small(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int c = 0; c < 4; ++c) {
        // Averages a block of 2 x 2 pixels for one channel. The sum reaches 1020, too much for a
        // byte, so it is kept in an int; 10 + 20 + 30 + 41 gives 101 and is stored as 25.
        int sum = large.At(x * 2, y * 2)[c] + large.At(x * 2 + 1, y * 2)[c] + large.At(x * 2, y * 2 + 1)[c] +
                  large.At(x * 2 + 1, y * 2 + 1)[c];
        small.At(x, y)[c] = uint8_t(sum / 4);
      }
  // The frame is presented after its pixels have been read.
  device.Present();
  return small;
}

// Needs at least one picture, and all of them as large as the first, because whole rows of that
// width are copied. The number of rows is rounded up: 22 pictures in 4 columns make (22 + 3) / 4 =
// 6 rows.
Image Sheet(const std::vector<Image>& pictures, int columns) {
  int width = pictures[0].Width, height = pictures[0].Height, rows = (int(pictures.size()) + columns - 1) / columns;
  Image sheet(width * columns, height * rows);
  // Pictures fill the sheet row by row. In 4 columns, picture 5 goes to column 5 % 4 = 1 and row 5
  // / 4 = 1.
  for (size_t i = 0; i < pictures.size(); ++i)
    for (int y = 0; y < height; ++y)
      std::memcpy(sheet.At(int(i) % columns * width, int(i) / columns * height + y), pictures[i].At(0, y),
                  size_t(width) * 4);
  return sheet;
}

// Builds a scene of its own and ends it with Quit, so main can call this in a loop without one car
// standing in the picture of the next.
Image DrawOneCar(const std::string& recipe, float yaw, int width, int height) {
  MakeDay();
  MakeGround();
  CarModel& car = MakeCar(recipe, {}, yaw);
  Vec3 size = car.Shape().Size;
  // Moves the camera back for long or tall cars so that they fill the frame alike. A car 6 long
  // and 3 high counts as max(6, 7.05) / 4.45 = 1.58, which puts the eye 15 away; a length of 4.45
  // on a low car gives 9.5.
  float distance = std::max(size.z, size.y * 2.35f) / 4.45f;
  MakeCamera({0, 1.25f, -9.5f * distance}, {0, size.y * 0.45f, 0}, 17);
  Image picture = Take(width, height);
  world.Quit();
  return picture;
}

// Where to look at a town from: [eye x, height, z, aim x, height, z], heights above the ground.
std::vector<Image> DrawTown(const std::string& plan, const std::vector<std::string>& numbers, int width, int height) {
  // The light comes first because the head lights of the car below depend on whether the current
  // environment is dark.
  if (const char* light = std::getenv("LIGHT"))
    MakeLight(light);
  else
    MakeDay();
  SceneObject& object = world.Create("town");
  Town& town = object.Add<Town>();
  town.Build(plan);
  std::vector<std::array<float, 6>> views = {
      {-30, 330, -250, 500, -25, 490}, {420, 95, 30, 330, 5, 700},    {352, 3, 250, 351, 2, 420},
      {500, 3, 580, 600, 2, 576},      {268, 2.4f, 690, 300, 2, 728}, {326, 9, 728, 338, 5, 775},
      {300, 4, 130, 450, 3, 152},      {880, 5, 795, 500, -20, 600},  {642, 2.4f, 240, 644, 2, 330},
      {600, 12, 470, 560, 0, 560},     {890, 3, 372, 885, 3, 440},    {430, 6, 230, 470, 2, 360}};
  // Six numbers replace the whole list with one view. With fewer, they are ignored and all twelve
  // views are drawn.
  if (numbers.size() >= 6) {
    views = {{}};
    for (size_t i = 0; i < 6; ++i) views[0][i] = std::strtof(numbers[i].c_str(), nullptr);
  }
  if (const char* car = std::getenv("CAR")) {  // as the player sees it
    // The car stands on the ground at the aim of the first view and stays there for the others. It
    // faces away from the eye, so the picture shows it from behind: an aim straight along x from
    // the eye gives atan2(10, 0), a yaw of 90 degrees.
    auto& v = views[0];
    CarModel& own =
        MakeCar(car, {v[3], town.Height({v[3], 0, v[5]}), v[5]}, std::atan2(v[3] - v[0], v[5] - v[2]) * RadToDeg);
    own.SetHeadLights(Environment::Current().IsDark());
  }
  std::vector<Image> pictures;
  for (auto& v : views) {
    Vec3 eye{v[0], v[1], v[2]}, aim{v[3], v[4], v[5]};
    // Ground below zero counts as zero. A height of 30 becomes 42 over ground at 12, but stays 30
    // over ground at -4.
    eye.y += std::max(0.f, town.Height(eye));
    aim.y += std::max(0.f, town.Height(aim));
    Camera& camera = MakeCamera(eye, aim, 55);
    camera.Far = 4000;
    pictures.push_back(Take(width, height));
    // Runs when a word follows the six numbers; otherwise quality starts at the end value and the
    // loop is skipped.
    for (int quality = numbers.size() > 6 ? 0 : Display::QualityLevels; quality < Display::QualityLevels;
         ++quality) {  // what a frame costs without a graphics card
      renderer.Quality = RenderQuality::Level(quality);
      display.Resize(width / 2, height / 2);
      // The fastest of four frames counts, which leaves out the cost of a first frame and chance
      // delays. The time covers drawing, reading back and presenting.
      double best = 1e9;
      for (int i = 0; i < 4; ++i) {
        auto start = std::chrono::steady_clock::now();
        renderer.DrawFrame();
        device.Screen().Read();
        device.Present();
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
      }
      std::printf("quality %d at %d x %d: %.0f ms, %ld triangles\n", quality, width / 2, height / 2, best,
                  device.LastFrame.Triangles);
    }
    // After a measurement these counts belong to its last frame, at the highest level and half the
    // size, not to the picture taken.
    std::printf("%d of %d objects, %d groups, %d draws, %ld triangles\n", renderer.Last.Drawn, renderer.Last.Considered,
                renderer.Last.Groups, device.LastFrame.Draws, device.LastFrame.Triangles);
    // Without this the cameras of earlier views would still be in the world when the next one is
    // drawn.
    world.Destroy(&camera.Object());
  }
  world.Quit();
  return pictures;
}

Image DrawRows(const std::vector<std::string>& names, int width, int height) {
  MakeDay();
  MakeGround();
  // Rounded up, so the last row may be shorter: 11 names give 3 in a row and rows of 3, 3, 3 and
  // 2. Without names this is 0, but then the loop that divides by it does not run.
  int rows = 4, each = (int(names.size()) + rows - 1) / rows;
  for (int i = 0; i < int(names.size()); ++i) {
    int row = i / each, place = i % each, inRow = std::min(each, int(names.size()) - row * each);
    // Centres the row on x = 0, with wider gaps further back. Three cars in row 0 stand at -3.6, 0
    // and 3.6; two in row 3 stand 4.65 apart, at -2.325 and 2.325.
    float x = (float(place) - float(inRow - 1) / 2) * (3.6f + 0.35f * float(row));
    MakeCar(names[size_t(i)], {x, 0, float(row) * 8.5f}, 212);
  }
  MakeCamera({0, 17, -31}, {0, 0, 10.5f}, 27.5f);
  Image picture = Take(width, height);
  world.Quit();
  return picture;
}

// A name without a slash is looked up under "things/"; one with a slash is taken as it is.
Image DrawThing(const std::string& name, float yaw, int width, int height) {
  MakeDay();
  MakeGround();
  SceneObject& object = world.Create(name);
  object.SetRotation(Quat::Euler(0, yaw, 0));
  MeshRenderer& renderer = object.Add<MeshRenderer>();
  renderer.SetMesh(FindMesh(name.find('/') == name.npos ? "things/" + name : name));
  Vec3 middle = renderer.Mesh()->Bounds().Center();
  float size = Length(renderer.Mesh()->Bounds().Size());
  // The distance follows the diagonal of the mesh's bounds, so small and large things fill the
  // frame alike. A diagonal of 2 puts the eye 3.8 back and 0.7 above the middle.
  MakeCamera(Vec3{0, middle.y + size * 0.35f, -size * 1.9f}, {0, middle.y, 0}, 34);
  Image picture = Take(width, height);
  world.Quit();
  return picture;
}

// Unlike the other scenes with cars, this one adds no ground and takes its light from the "garage"
// entry.
Image DrawGarage(const std::string& recipe, int width, int height) {
  MakeLight("garage");
  MakeCar(recipe, {}, 145);
  MakeCamera({0.6f, 1.9f, -6.6f}, {0, 0.9f, 0}, 42);
  Image picture = Take(width, height);
  world.Quit();
  return picture;
}

Image DrawTexture(const std::string& name) {  // twice each way, to show whether it repeats well
  Image tile = Painted(recipes::PaintTexture(recipes::Recipe::Load("textures")[name])), picture(512, 512);
  // Takes the nearest pixel and wraps round at the tile's edge. In a tile 256 wide, x = 300 reads
  // column 300 % 256 = 44, and x = 256 reads column 0, so the seam lies in the middle.
  for (int y = 0; y < 512; ++y)
    for (int x = 0; x < 512; ++x)
      std::memcpy(picture.At(x, y),
                  tile.At(x * 2 * tile.Width / 512 % tile.Width, y * 2 * tile.Height / 512 % tile.Height), 4);
  return picture;
}

}  // namespace

// Returns 0 when the file is written, 1 when the start or the writing fails, and 2 for words it
// does not understand.
int main(int count, char** arguments) {
  std::vector<std::string> words(arguments + 1, arguments + count);
  std::string out = "build/pictures/preview.png";
  // Just the last word can name the picture, and it is taken off before the others are read.
  if (!words.empty() && words.back().ends_with(".png")) {
    out = words.back();
    words.pop_back();
  }
  if (!StartOffscreen(640, 360)) return 1;

  recipes::LoadLooks("build/cache");
  std::string what = words.empty() ? "cars" : words[0];
  std::vector<Image> pictures;
  int columns = 4;
  if (what == "cars") {
    // Without any words there is no first one to skip, and begin() + 1 would lie past the end.
    std::vector<std::string> names(words.begin() + std::min<ptrdiff_t>(1, ssize(words)), words.end());
    if (names.empty())
      names = {"saloon",  "estate", "hatch",     "coupe",  "supercar", "formula",
               "classic", "van",    "offroader", "pickup", "bus"};
    // Two views of a car follow each other, so in four columns a row shows two cars and no pair is
    // split.
    for (const std::string& name : names)
      for (float yaw : {218.f, 322.f}) pictures.push_back(DrawOneCar(name, yaw, 480, 270));
  } else if (what == "car" && words.size() > 1) {
    float yaw = words.size() > 2 ? std::strtof(words[2].c_str(), nullptr) : 215;
    for (float turn : {yaw, yaw + 120, 270.f, 180.f}) pictures.push_back(DrawOneCar(words[1], turn, 960, 540));
    columns = 2;
  } else if (what == "rows") {  // all named cars parked in rows, as in a catalogue
    pictures.push_back(DrawRows({words.begin() + 1, words.end()}, 1920, 1080));
    columns = 1;
  } else if (what == "thing" && words.size() > 1) {
    // Turns each further thing by another 90 degrees: 145, 235, 325. Naming one thing several
    // times shows it from several sides.
    for (size_t i = 1; i < words.size(); ++i)
      pictures.push_back(DrawThing(words[i], 145 + 90 * float(i - 1), 640, 400));
    columns = std::min(3, int(pictures.size()));
  } else if (what == "garage") {
    pictures.push_back(DrawGarage(words.size() > 1 ? words[1] : "coupe", 1280, 720));
    columns = 1;
  } else if (what == "town" && words.size() > 1) {
    pictures = DrawTown(words[1], {words.begin() + 2, words.end()}, 1280, 720);
    columns = pictures.size() > 1 ? 2 : 1;
  } else if ((what == "map" || what == "layout") && words.size() > 1) {
    recipes::TownPlan plan(recipes::Recipe::Load("towns/" + words[1]));
    recipes::Ground ground(plan);
    recipes::TownLayout layout = recipes::TownLayout::Generate(plan, ground, recipes::Roads(plan, ground));
    if (what == "layout") {
      // Writes the layout among the recipes, over an earlier one, and returns without making a
      // picture.
      std::string file = "content/recipes/towns/" + words[1] + ".layout.json";
      std::printf("%s\n", file.c_str());
      return WriteFile(file, layout.Write()) ? 0 : 1;
    }
    pictures.push_back(Painted(recipes::DrawMap(plan, ground, layout, 1024)));
    columns = 1;
  } else if (what == "texture" && words.size() > 1) {
    for (size_t i = 1; i < words.size(); ++i) pictures.push_back(DrawTexture(words[i]));
    columns = std::min(4, int(pictures.size()));
  } else {
    std::fprintf(stderr,
                 "preview cars [NAME...] | rows NAME... | car NAME [yaw] | garage [CAR] | thing NAME... | map TOWN | "
                 "texture NAME... | town TOWN [eye x, y, z, aim x, y, z]   [picture.png]\n");
    return 2;
  }
  // The pictures of one run share a size, as Sheet requires.
  bool written = SavePng(out, Sheet(pictures, columns));
  std::printf("%s\n", out.c_str());
  renderer.Reset();
  return written ? 0 : 1;
}
