// Painters, picking, input and cameras, on a painted box of a car's size with a window in its right side.
#include <doctest/doctest.h>

#include "customisation/livery/editor_livery_input_controller.h"
#include "customisation/livery/livery_painter_manager.h"
#include "customisation/livery/one_shot_livery_painter.h"
#include "data/text_save_provider.h"
#include "engine/core/hook.h"
#include "engine/ui/pictures.h"
#include "engine/ui/testing.h"
#include "foundation/game_settings.h"
#include "records/decal_data_utility.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;
using doctest::Approx;

class BoxTarget : public LiveryTarget {
  CLASS(BoxTarget, LiveryTarget)
 public:
  std::vector<DecalData> Kept;
  Shared<Texture> Shown;

  int MaxDecalsCount() const override { return 3; }
  const std::vector<DecalData>& GetDecals() const override { return Kept; }
  void SaveDecals(const std::vector<DecalData>& decals) override { Kept = decals; }
  void SetTexture(const Shared<Texture>& texture) override { LiveryTarget::SetTexture(Shown = texture); }

 private:
  void Init() override {
    MeshData box;
    shapes::Box(box, {-1, 0, -2.25f}, {1, 1.5f, 2.25f});
    shapes::EndSlot(box, "paint");
    shapes::Box(box, {1, 1, 1}, {1.01f, 1.4f, 2});
    shapes::EndSlot(box, "glass");
    Object().Add<MeshRenderer>().SetMesh(Mesh::Create(std::move(box)));
    _liveryComponents = {&Object().Add<LiveryComponentEmpty>()};
    _liveryComponents[0]->Slots = {0};
    LiveryTarget::Init();
  }
  Task<void> RestoreDecalsAsync(CancelToken) override { co_return SetDecals(Kept, false); }
};
DESCRIBE(BoxTarget) {}

class OpenPainter : public LiveryPainter {
  CLASS(OpenPainter, LiveryPainter)
 public:
  Image Paint(const std::vector<DecalData>& decals) {
    EnableRender({2, 1, 4});  // a metre is 256 pixels on its flanks
    SetDecals(decals);
    world.Frame(0.016);
    return _renderTexture->Read();
  }
};
DESCRIBE(OpenPainter) {}

namespace {

constexpr const char* s_Scene = R"({
  "test/free": { "LiveryDecalConfig": null, "uniqueID": 1, "spriteReference": "test/quarter", "sizeInMeters": 0.5 },
  "test/paid": { "LiveryDecalConfig": "test/free", "uniqueID": 2, "purchaseType": "CurrencySoft" },
  "test/gang": { "LiveryDecalConfig": "test/free", "uniqueID": 3, "purchaseType": "ClanLevel", "requireClanLevel": 3 },
  "test/feat": { "LiveryDecalConfig": "test/free", "uniqueID": 4, "purchaseType": "Achievement" },
  "test/decals": { "ListLiveryDecalConfigs": null, "objects": ["test/free", "test/paid", "test/gang", "test/feat"] },
  "test/picture": { "LiveryPainterConfig": null },
  "test/studio": { "object": null, "EntryPoint": {}, "LiveryPainterManager": { "decalConfigs": "test/decals" }, "children": [
    { "object oneShotLiveryPainter": null, "OneShotLiveryPainter": { "config": "test/picture", "cacheSize": 2, "destroyCachedTextures": true } },
    { "object editorLiveryPainter": null, "EditorLiveryPainter": { "config": "test/picture" } },
    { "object ghostColliders": null, "GhostColliders": {} },
    { "object": null, "OpenPainter": { "config": "test/picture" } },
    { "object": null, "tag": "MainCamera", "position": [0, 2, -6], "Camera": { "fieldOfView": 34 } },
    { "object": null, "BoxTarget": {} } ] },
  "test/fixed": { "object": null, "LiveryInputInstaller": { "inputController": "views" }, "children": [
    { "object views": null, "FixedViewEditorLiveryInputController": {} }, { "object canvas": null },
    { "object inputPC": null, "LiveryEditorInputPC": {} }, { "object inputMobile": null, "LiveryEditorInputMobile": {} } ] },
  "test/orbit": { "object": null, "LiveryInputInstaller": { "inputController": "orbit" }, "children": [
    { "object orbit": null, "OrbitEditorLiveryInputController": {} }, { "object inputPC": null, "LiveryEditorInputPC": {} } ] }
})";

struct Studio {
  std::shared_ptr<Drav::Data::MemorySaveProvider> Save = std::make_shared<Drav::Data::MemorySaveProvider>();
  LiveryPainterManager* Manager;
  EditorLiveryPainter* Editor;
  BoxTarget* Box;

  Studio() {
    StartOffscreen(1280, 720);
    [[maybe_unused]] static const bool added = [] {
      Image quarter(256, 256);  // white in its upper left quarter
      for (int y = 0; y < 128; ++y) std::fill_n(quarter.At(0, y), 128 * 4, 255);
      ui::AddPicture("test/quarter", quarter);
      LogCapture others;  // hides errors about panels whose classes stand in the folders above
      ui::LoadInterfaceContent();
      content.AddFile("studio", s_Scene);
      return true;
    }();
    Drav::GameData::UseForTests(Save);
    Kiv::GameSettings::SetMobilePlatform(false);
    Manager = content.New<LiveryPainterManager>("test/studio");
    Editor = &Manager->EditorPainter();
    Box = world.FindFirst<BoxTarget>();
    Step();
  }
  ~Studio() {
    input.Reset();
    world.Quit();
  }
  static void Step(int frames = 1) {
    for (int i = 0; i < frames; ++i) {
      input.BeginFrame(0.02f);
      world.Frame(0.02);
    }
  }
  HitUV Pick(Vec3 from, Vec3 way) const { return Editor->Ghost().HitUVPosition(Ray{from, way}); }
  void Add(Vec3 from = {3, 0.5f, 0}, Vec3 way = {-1, 0, 0}) const {
    HitUV hit = Pick(from, way);
    Editor->AddNewDecal(*Manager->TryGetDecalConfig(1), hit.UvPosition, hit.HitLocalPoint, hit.HitLocalNormal, true);
  }
};

DecalData Sticker(float u = 0.5f, int id = 1) {  // in the middle of the right flank
  return {.decalID = id, .uvPosX = u, .uvPosY = 0.875f, .scale = 1, .r = 255, .g = 255, .b = 255, .a = 255};
}
void FeedKey(Key key, bool down) {
  input.Feed({.What = down ? InputEvent::Kind::KeyDown : InputEvent::Kind::KeyUp, .Key = key});
}
void FeedButton(int button, bool down, Vec2 at) {
  input.Feed(
      {.What = down ? InputEvent::Kind::ButtonDown : InputEvent::Kind::ButtonUp, .Button = button, .Position = at});
}

}  // namespace

TEST_CASE("a decal is drawn in metres, mirrored before it is turned, and ends with its side of the car") {
  Studio studio;
  auto* painter = world.FindFirst<OpenPainter>();
  painter->Init(*studio.Manager);
  auto covered = [&](DecalData decal) {  // upper left, upper right, lower left, lower right
    Image picture = painter->Paint({decal});
    std::string quarters;
    for (int y : {128 - 56, 128 + 56})
      for (int x : {512 - 56, 512 + 56}) quarters += picture.Pixel(x, y).a > 0.9f ? '#' : '.';
    return quarters;
  };
  DecalData decal = Sticker();
  CHECK(covered(decal) == "#...");
  decal.rotation = 90;
  CHECK(covered(decal) == "..#.");
  decal.flipX = true;
  CHECK(covered(decal) == "#...");
  decal.flipY = true;
  CHECK(covered(decal) == ".#..");
  decal.scale = 0.8f;  // 51 pixels from its middle
  CHECK(covered(decal) == "....");

  DecalData red = Sticker(), blue = Sticker();
  red.g = red.b = blue.r = blue.g = 0, blue.a = 128;
  red.scale = 10, red.flipY = blue.flipY = true;
  Image picture = painter->Paint({red, Sticker(0.5f, 99), blue});
  CHECK(picture.Pixel(500, 140).r == Approx(0.5f).epsilon(0.02));
  CHECK(picture.Pixel(500, 140).b == Approx(0.5f).epsilon(0.02));
  CHECK(picture.Pixel(500, 250).a == 1);
  CHECK(picture.Pixel(500, 260).a == 0);
  CHECK(!painter->HasDirtyDecals());
  CHECK(painter->Paint({}).Pixel(500, 140).a == 0);
}

TEST_CASE("liveries that look alike share a picture, and no request keeps the others waiting") {
  Studio studio;
  OneShotLiveryPainter& painter = studio.Manager->OneShotPainter();
  std::vector<Shared<Texture>> got;
  auto ask = [&](DecalData decal, CancelToken token = {}, Vec3 size = {2, 1, 4}) {
    [](Task<Shared<Texture>> asked, std::vector<Shared<Texture>>& into)
        -> Task<void> { into.push_back(co_await asked); }(painter.CreateTexture({decal}, size, token), got).Detach();
  };
  DecalData pickedElsewhere = Sticker(0.2f);
  pickedElsewhere.hitLocalPointX = 1;
  CancelSource given;
  ask(Sticker(0.1f, 99));  // no such decal
  ask(Sticker(0.9f), given.Token());
  ask(Sticker(0.2f));
  ask(pickedElsewhere);
  CHECK(painter.QueueCount() == 3);
  given.Cancel();
  studio.Step(4);
  REQUIRE(got.size() == 3);
  CHECK(got[0]);
  CHECK(got[1] != got[0]);
  CHECK(got[2] == got[1]);

  ask(Sticker(0.1f, 99));                 // now the other picture is the least recently used one
  ask(Sticker(0.2f), {}, {2.5f, 3, 10});  // a bus needs its own
  ask(Sticker(0.1f, 99));
  ask(Sticker(0.2f));
  studio.Step(4);
  REQUIRE(got.size() == 7);
  CHECK(got[4] != got[1]);
  CHECK(got[5] == got[0]);
  CHECK(got[6] != got[1]);

  // A target shows only what it asked for last.
  ask(Sticker(0.3f));
  studio.Box->SetDecals({Sticker(0.4f)}, false);
  studio.Box->SetTexture(Texture::White());
  studio.Step(4);
  CHECK(studio.Box->Shown == Texture::White());
  studio.Box->Kept = {Sticker()};
  studio.Box->SetDecals({}, true);
  CHECK(!studio.Box->Shown);
  CHECK(studio.Box->Kept.empty());
}

TEST_CASE("which decals are available, and what is saved of that") {
  Studio studio;
  LiveryPainterManager& manager = *studio.Manager;
  auto available = [&] {
    std::string ids;
    for (int id : {1, 2, 3, 4})
      if (manager.AvailableChecker().IsDecalAvailable(manager.TryGetDecalConfig(id))) ids += std::to_string(id);
    return ids;
  };
  CHECK(available() == "1");
  int level = 2;
  {
    engine::Replaced gang(DecalsAvailableChecker::MyClanHasLevel, [&](int wanted) { return level >= wanted; });
    CHECK(available() == "1");
    level = 3;
    CHECK(available() == "13");
  }
  for (int id : {4, 2, 3}) manager.UnlockDecal(manager.TryGetDecalConfig(id));
  manager.LockDecal(3);
  CHECK(available() == "124");
  CHECK(studio.Save->GetString(LiveryPainterManager::SAVE_KEY, "") == R"({"uD":[2,4]})");

  LogCapture log;
  CHECK(!manager.AvailableChecker().IsDecalAvailable(nullptr));
  manager.UnlockDecal(nullptr);
  CHECK(log.Contains("Error check Available Decal: Available!!! Decal Config is Null!!!"));
  CHECK(log.Contains("Error Unlock Decal!!! Config is Null!!!"));
}

TEST_CASE("picking finds paint, follows the target, and says why it found none") {
  Studio studio;
  LogCapture log;
  CHECK(studio.Pick({3, 0.5f, 0}, {-1, 0, 0}).Status == HitUVStatus::NoTarget);
  studio.Editor->SetTarget(studio.Box);
  CHECK(studio.Pick({3, 2, 0}, {-1, 0, 0}).Status == HitUVStatus::Miss);
  CHECK(studio.Pick({3, 1.2f, 1.5f}, {-1, 0, 0}).Status == HitUVStatus::NoLiveryComponent);
  studio.Box->Object().SetPose({10, 0, 0}, Quat::Euler(0, 90, 0));
  HitUV hit = studio.Pick({10, 0.375f, -5}, {0, 0, 1});
  REQUIRE(hit);
  CHECK(Distance(hit.HitLocalPoint, {1, 0.375f, 0}) < 1e-4f);
  CHECK(Distance(hit.HitLocalNormal, Vec3::Right) < 1e-4f);
  CHECK(Distance(hit.UvPosition, {0.5f, 0.25f}) < 1e-4f);

  // A niche on the roof, open to the front and upward only.
  MeshData walls;
  for (float x : {-0.5f, 0.4f}) shapes::Box(walls, {x, 1.5f, -0.5f}, {x + 0.1f, 2, 0.5f});
  shapes::Box(walls, {-0.5f, 1.5f, -0.5f}, {0.5f, 2, -0.4f});
  shapes::EndSlot(walls, "black");
  SceneObject& niche = world.Create("niche", &studio.Box->Object());
  niche.Add<MeshRenderer>().SetMesh(Mesh::Create(std::move(walls)));
  auto& ghost = *world.FindFirst<GhostColliders>();
  ghost.CreateGhost(studio.Box);
  CHECK(studio.Pick({10, 5, 0}, {0, -1, 0}).Status == HitUVStatus::InsideClosedSpace);
  world.Destroy(&niche);
  studio.Step();
  CHECK(!ghost.IsCreated());
  CHECK(log.Contains("Original part is Null!!! Deleting Ghost"));
}

TEST_CASE("the editor: limits, selection, copies, and what the car keeps") {
  Studio studio;
  EditorLiveryPainter& editor = *studio.Editor;
  std::string told;
  editor.OnSelectDecal.Add([&](int index) { told += fmt::format("select {} ", index); });
  editor.OnAddDecal.Add([&] { told += "add "; });
  editor.OnRemoveDecalWithIndex.Add([&](int index) { told += fmt::format("remove {} ", index); });
  editor.SetTarget(studio.Box);
  const Shared<Texture> live = studio.Box->Shown;
  REQUIRE(live);

  studio.Add({0, 3, 0}, {0, -1, 0});
  editor.SetSelectedDecalRotation(-10);
  editor.ModifySelectedDecalRotation(30);
  editor.ModifySelectedDecalScale(-2);
  editor.SetSelectedDecalColor({0.5f, 1.2f, 0, 1});
  editor.SetSelectedDecalPositionAtScreenPosition({5, 700});  // the sky
  const DecalData first = *editor.TryGetSelectedDecal();
  CHECK(std::tuple(first.rotation, first.scale, int(first.r), first.hitLocalPointY) ==
        std::tuple(20.f, 0.01f, 128, 1.5f));
  std::optional<DecalData> copy = editor.TryDuplicateSelectedDecal(true);
  REQUIRE(copy);
  CHECK(copy->rotation == 20);
  CHECK(Distance(DecalDataUtility::GetLocalHitPoint(*copy), {0, 1.5f, 0}) == Approx(0.1f));
  editor.SaveDecalsOnTarget();
  studio.Add();
  studio.Add();  // there is room for three
  CHECK(!editor.TryDuplicateSelectedDecal(true));
  CHECK(std::exchange(told, "") == "select 0 add select 1 add select -1 select 2 add ");

  for (int index : {2, 7, 0, 0}) editor.RemoveDecal(index);
  CHECK(told == "select 1 remove 2 select 0 remove 0 remove 0 ");
  CHECK(editor.SelectedDecalIndex() == -1);
  editor.RestoreDecalsOnTarget();
  CHECK(editor.GetDecals() == std::vector{first, *copy});

  // When the editor goes straight on to another car, the first one gets its own picture back.
  studio.Add();
  editor.SetTarget(&world.Create("other").Add<BoxTarget>());
  studio.Step(2);
  CHECK(studio.Box->Kept.size() == 2);
  CHECK(studio.Box->Shown);
  CHECK(studio.Box->Shown != live);
}

TEST_CASE("two fingers: a pinch scales, a twist turns the short way, and other numbers of fingers do nothing") {
  Studio studio;
  auto& fingers = world.Create("input").Add<LiveryEditorInputMobile>();
  fingers.Enable();
  auto touch = [&](TouchPhase phase, std::vector<Vec2> places) {
    for (size_t id = 0; id < places.size(); ++id)
      input.Feed({.What = InputEvent::Kind::Touch, .Button = int(id), .Phase = phase, .Position = places[id]});
    input.BeginFrame(0.02f);
    fingers.Tick(0.02f);
    return fmt::format("{:.2f} {:.0f}", fingers.DecalScaleDelta(), fingers.DecalRotateDelta());
  };
  auto around = [](float degrees) {
    return Vec2{503, 300} + Vec2{std::cos(degrees * DegToRad), std::sin(degrees * DegToRad)} * 206;
  };
  CHECK(touch(TouchPhase::Began, {{500, 300}, {300, 300}}) == "0.00 0");
  CHECK(touch(TouchPhase::Moved, {{503, 300}, {297, 300}}) == "0.06 0");
  CHECK(touch(TouchPhase::Moved, {{503, 300}, around(179)}) == "0.00 -5");
  CHECK(touch(TouchPhase::Moved, {{503, 300}, around(-179)}) == "0.00 10");
  CHECK(touch(TouchPhase::Moved, {{503, 300}, {503 - 300, 300 - 5.24f}}) == "0.00 0");  // one finger alone
  input.Feed({.What = InputEvent::Kind::Touch, .Button = 2, .Position = {50, 50}});
  CHECK(touch(TouchPhase::Moved, {{600, 400}, {100, 300}}) == "0.00 0");
}

TEST_CASE("mouse and keys: the keys work everywhere, a press that began on a button never points at the car") {
  Studio studio;
  ui::Stage stage;
  const Vec2 button = stage.MiddleOf(*stage.New("livery/corner")->Get<ui::Button>()), beside{640, 100};
  auto& mouse = world.Create("input").Add<LiveryEditorInputPC>();
  mouse.Enable();
  auto tick = [&] { input.BeginFrame(0.5f), mouse.Tick(0.5f); };
  for (Key key : {Key::Q, Key::E, Key::X}) FeedKey(key, true);
  FeedButton(0, true, button);
  tick();
  CHECK(std::pair(mouse.DecalRotateDelta(), mouse.DecalScaleDelta()) == std::pair(-45.f, 1.5f));
  input.Feed({.What = InputEvent::Kind::Move, .Position = beside});
  tick();
  CHECK(!mouse.DecalNeedRaycast());
  FeedButton(0, false, beside);
  tick();
  for (int which : {0, 1}) FeedButton(which, true, beside);
  input.Feed({.What = InputEvent::Kind::Move, .Position = beside + Vec2{40, 0}});
  tick();
  CHECK(mouse.DecalScreenRaycastPosition() == beside + Vec2{40, 0});
  CHECK(mouse.CameraRotateDelta().x == Approx(input.Axis("Mouse X") * 1.5f));
  CHECK(mouse.CameraMoveDelta() == Vec2{});
  mouse.Disable();
  tick();
  CHECK(mouse.DecalRotateDelta() == 0);
}

TEST_CASE("fixed views show a whole car whichever way it faces, and restore the camera's lens") {
  Studio studio;
  auto* views = content.New("test/fixed")->GetInChildren<FixedViewEditorLiveryInputController>();
  CHECK(!world.FindFirst<LiveryEditorInputMobile>());
  studio.Box->Object().SetRotation(Quat::Euler(0, 145, 0));
  studio.Editor->SetTarget(studio.Box);
  const Camera& camera = *Camera::Main();
  for (auto [view, place, fov] : {std::tuple(EditorLiveryView::Front, Vec3{0, 0.75f, 3.982f}, 60.f),
                                  {EditorLiveryView::Left, {-4, 0.75f, 0}, 73.74f},
                                  {EditorLiveryView::Top, {0, 4.5f, 0}, 73.74f}}) {
    views->SetView(view);
    studio.Step(100);
    CHECK(Distance(studio.Box->WorldToLocalPoint(camera.Object().Position()), place) < 0.02f);
    CHECK(camera.FieldOfView == Approx(fov).epsilon(0.001));
  }
  studio.Add({0, 3, 0}, {0, -1, 0});
  FeedKey(Key::E, true);
  studio.Step(10);
  CHECK(studio.Editor->TryGetSelectedDecal()->rotation == Approx(18));
  studio.Editor->SetTarget(nullptr);
  CHECK(camera.FieldOfView == 34);
}

TEST_CASE("the orbit keeps its limits, and puts the decal where the player points") {
  Studio studio;
  content.New("test/orbit");
  input.Feed({.What = InputEvent::Kind::Move, .Position = {640, 360}});
  studio.Step();
  studio.Editor->SetTarget(studio.Box);
  studio.Add();
  const SceneObject& camera = Camera::Main()->Object();
  const Vec3 middle{0, 0.75f, 0};
  auto drag = [&](int button, Vec2 way) {
    FeedButton(button, true, {640, 360});
    studio.Step();
    input.Feed({.What = InputEvent::Kind::Move, .Position = {640, 360}, .Delta = way});
    studio.Step();
    FeedButton(button, false, {640, 360});
    studio.Step(100);
  };
  drag(1, {0, -9000});
  CHECK(EulerAngles(camera.Rotation()).x == Approx(85).epsilon(0.01));
  CHECK(Distance(camera.Position(), middle) == Approx(3).epsilon(0.01));
  drag(0, {});
  CHECK(studio.Editor->TryGetSelectedDecal()->hitLocalPointNormalY == Approx(1));
  input.Feed({.What = InputEvent::Kind::Wheel, .Delta = {0, 100}});
  drag(2, {40, 0});
  CHECK(Distance(camera.Position() + camera.Forward(), middle + Vec3::Right) < 0.02f);
}

}  // namespace Kelto::LiveryCreatorSystem
