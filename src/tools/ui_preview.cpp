// Draws a template of the interface with its samples, before any code fills it.
//   ui_preview garage/main            into build/pictures/preview.png
//   ui_preview garage/main phone ru picture.png      a phone, in Russian, over a picture of the scene
#include <cstdio>
#include <cstring>

#include "engine/ui/pictures.h"
#include "engine/ui/testing.h"
#include "social/clans/clan_manager.h"
#include "tools/page_examples.h"

using namespace engine;

int main(int count, char** arguments) {
  if (count < 2) return std::puts("ui_preview ADDRESS [phone] [LANGUAGE] [PICTURE.png]"), 1;
  ui::TestScreen screen = ui::TestScreen::Desktop();
  std::string language = "en", behind;
  for (int i = 2; i < count; ++i) {
    if (std::strcmp(arguments[i], "phone") == 0)
      screen = ui::TestScreen::SmallPhone();
    else if (std::strstr(arguments[i], ".png"))
      behind = arguments[i];
    else
      language = arguments[i];
  }
  ui::showSamples = true;
  ui::LoadInterfaceContent();
  LoadContentBesidePanels();
  ui::Stage stage(screen, language);
  if (!behind.empty()) {
    SceneObject& scene = world.Create("scene", &stage.Root().Object());
    scene.Add<ui::RectTransform>().SetPlace({ui::Place::Fill, ui::Place::Fill});
    scene.Add<ui::Image>().ShowCovering(ui::AddPicture("scene", LoadImage(behind)));
  }
  world.Create("gangs").Add<Drav::Clans::ClanManager>();  // their windows need it
  SceneObject* panel = stage.New(arguments[1]);
  if (!panel) return 1;
  panel->SetActive(true);
  stage.Wait(0.5f);
  for (const std::string& fault : stage.Root().FindFaults()) std::printf("%s\n", fault.c_str());
  const char* file = "build/pictures/preview.png";
  if (!stage.Save(file)) return 1;
  std::printf("%s\n", file);
  return 0;
}
