#pragma once
// For tests of the garage: the whole scene with a fresh save, its buttons pressed where they are seen, and pictures.
#include <doctest/doctest.h>

#include "app/services.h"
#include "client/testing.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "economy/universal_reward.h"
#include "engine/platform/files.h"
#include "engine/render/image.h"
#include "engine/render/renderer.h"
#include "engine/ui/pictures.h"
#include "engine/ui/testing.h"
#include "foundation/ui/loading_resources_panel.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_manager.h"
#include "recipes/materials.h"

namespace Drav::Garage {

struct GarageStage : engine::ui::Stage {
  std::shared_ptr<Data::MemorySaveProvider> Save = Testing::FreshGame();

  explicit GarageStage(
      const engine::ui::TestScreen& screen = {}, const char* language = "en", int money = 20000,
      void (*prepare)() = [] {})
      : Stage(screen, language) {
    using namespace engine;
    StartOffscreen(screen.Width, screen.Height);  // before any material: its textures lie on the graphics card
    renderer.FollowDisplay = true;                // cars take as long to make as they do for a player
    static bool loaded = false;
    if (!std::exchange(loaded, true)) {
      recipes::LoadLooks();
      for (auto& path : Content::ListFiles("content")) {
        if (path.parent_path().filename() == "ui") continue;  // the stage has read them
        std::string text;
        ReadFile(path.string(), text);
        content.AddFile(path.generic_string(), std::move(text));
      }
      renderer.OnOverlay.Add(&ui::DrawInterface);
    }
    world.Destroy(&Root().Object());
    services.PlatformLanguage = [language] { return std::string(language); };
    PlayerData::Money().Set(money);
    prepare();
    Enter();
  }
  ~GarageStage() {
    UniversalReward::Forget();
    engine::world.Quit();
  }

  // As after a drive, or after a new start of the program.
  void Enter() {
    engine::content.LoadScene("scenes/garage");
    for (int i = 0; i < 600 && !Ready(); ++i) Wait(0.016f);
    Wait(0.5f);
  }
  // Waits like a player who goes on only when he sees what he has asked for. The game's clock stands still while it is
  // made.
  void Wait(float seconds) {
    Stage::Wait(seconds);
    auto* cars = EntryPoint::Get<VehicleManagment::VehicleManager>();
    auto isMade = [&] { return !(cars && cars->IsChanging()) && !Drav::UI::Common::LoadingResourcesPanel::Active(); };
    if (isMade()) return;
    while (!isMade()) engine::world.Frame(0);
    Stage::Wait(0.5f);
  }
  static bool Ready() {
    auto* manager = EntryPoint::Get<VehicleManagment::VehicleManager>();
    return manager && manager->IsInitialized();
  }
  static UI::UiGarageController& Garage() { return *EntryPoint::Get<UI::UiGarageController>(); }
  static VehicleManagment::VehicleManager& Cars() { return *EntryPoint::Get<VehicleManagment::VehicleManager>(); }

  // Into build/pictures. Names texts that are cut and things that stick out.
  std::vector<std::string> Picture(const std::string& name) {
    engine::renderer.FollowDisplay = false;
    engine::renderer.Quality = engine::RenderQuality::Level(2);
    engine::renderer.DrawFrame();
    if (!engine::ui::ArePicturesMade()) {
      while (!engine::ui::ArePicturesMade()) engine::world.Frame(0);
      engine::renderer.DrawFrame();
    }
    engine::SavePng("build/pictures/" + name + ".png", engine::device.Screen().Read());
    engine::device.Present();
    engine::renderer.FollowDisplay = true;
    return Garage().Get<engine::ui::Canvas>()->FindFaults();
  }
  void Look(const std::string& name) {  // the same, and such a fault fails the test
    for (auto& fault : Picture(name)) FAIL_CHECK(name, " ", fault);
  }
};

}  // namespace Drav::Garage
