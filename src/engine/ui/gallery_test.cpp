#include <doctest/doctest.h>

#include "engine/ui/input_field.h"
#include "engine/ui/testing.h"
#include "engine/ui/widgets.h"

using namespace engine;

// Shows the states that only hands can bring about.
static void ShowStates(SceneObject& gallery) {
  for (const char* name : {"mainRow", "otherRow", "dangerRow", "goodRow", "iconRow"}) {
    auto buttons = gallery.FindChild(name)->GetAllInChildren<ui::Button>();
    REQUIRE(buttons.size() == 5);
    buttons[1]->Get<ui::Plate>()->Set(ui::Plate::Hovered, true);
    buttons[2]->Get<ui::Plate>()->Set(ui::Plate::Pressed, true);
    buttons[4]->Get<ui::Plate>()->Set(ui::Plate::Focused, true);
  }
  for (const char* name : {"chosen", "chosenCar"}) gallery.FindChild(name)->Get<ui::Button>()->SetSelected(true);
  auto* typing = gallery.FindChild("typing")->Get<ui::InputField>();
  typing->Activate();
  typing->OnKey({.Text = "Sunday cru"});
  auto* wrong = gallery.FindChild("wrong")->Get<ui::InputField>();
  wrong->SetValue("a");
  wrong->SetFault(Translate("gallery_too_short"));
}

TEST_CASE("the gallery shows every widget") {
  ui::showSamples = true;
  for (const char* language : {"en", "ru"}) {
    ui::Stage stage({1280, 1640}, language);
    SceneObject* gallery = stage.New("gallery/widgets");
    for (auto& problem : content.Problems()) MESSAGE(problem.Text());
    REQUIRE(gallery);
    ShowStates(*gallery);
    stage.Wait(0.3f);
    auto faults = stage.Root().FindFaults();
    for (auto& fault : faults) MESSAGE(std::string(language), " ", fault);
    CHECK(faults.empty());
    CHECK(stage.Save(std::string("build/pictures/gallery-") + language + ".png"));
  }
  ui::showSamples = false;
}
