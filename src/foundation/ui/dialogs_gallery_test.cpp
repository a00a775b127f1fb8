/*
 * Draws the dialogs in two languages on two screens and saves a picture of each. Every template
 * gets a stage of its own, is given time to run, is searched for layout faults and is then saved.
 * After the templates, a popup menu and a toast are shown together over a list of friends and go
 * through the same steps.
 */
#include <doctest/doctest.h>

#include "engine/ui/testing.h"
#include "foundation/ui/information_panel.h"
#include "foundation/ui/popup_controller.h"
#include "foundation/ui/small_animations.h"
#include "foundation/ui/toast.h"

using namespace engine;
using namespace Drav::UI;

// Dialogs, menus, toasts and overlays over a screen, in both languages and sizes, to be looked at.
TEST_CASE("gallery of dialogs") {
  struct {
    const char *Name, *Template;
  } shown[] = {{"dialog", "ui/information"},
               {"loading", "ui/loading_resources"},
               {"search", "ui/search"},
               {"boot", "boot/loading"}};
  // This flag is global, so it is set before the first stage is built and put back after the
  // loops.
  ui::showSamples = true;
  for (const char* language : {"en", "ru"})
    for (auto& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone()}) {
      std::string tail = std::string(screen.Name) + "-" + language + ".png";
      for (auto& [name, address] : shown) {
        ui::Stage stage(screen, language);
        SceneObject* panel = stage.New(address);
        REQUIRE(panel);
        // Only a template with an InformationPanel needs texts and buttons; the others are shown
        // as they were built.
        if (auto* information = panel->Get<Multiplayer::Common::InformationPanel>()) {
          panel->SetActive(false);
          // One button names the face "other" and one names none, so both ways of choosing a face
          // in OpenWith get drawn.
          information->OpenWith(Translate("key_hint_from_nika"), Translate("key_information"),
                                {{Translate("key_cancel"), {}, {}, {}, "other"}, {Translate("key_retry"), {}}});
        }
        stage.Wait(0.4f);
        // FAIL_CHECK records a fault and goes on, so one run lists them all and still saves the
        // picture. REQUIRE above ends the test, because nothing can be drawn without a panel.
        for (auto& fault : stage.Root().FindFaults()) FAIL_CHECK(tail, " ", fault);
        CHECK(stage.Save("build/pictures/" + std::string(name) + tail));
      }
      ui::Stage stage(screen, language);
      SceneObject* friends = stage.New("gallery/friends");
      REQUIRE(friends);
      stage.Wait(0.1f);
      PopupController::Open(*friends->FindChild("more")->Get<ui::Button>(),
                            {PopupController::PopupButton::Neutral(Translate("gallery_invite"), {}),
                             PopupController::PopupButton::Neutral(Translate("gallery_write"), {}, false),
                             PopupController::PopupButton::Negative(Translate("gallery_remove"), {})});
      Drav::Toast::Show("<icon=tick>  " + Translate("gallery_toast"), Translate("gallery_toast_more"), 3);
      stage.Wait(0.5f);
      for (auto& fault : stage.Root().FindFaults()) FAIL_CHECK(tail, " ", fault);
      CHECK(stage.Save("build/pictures/menu" + tail));
      world.Quit();
    }
  ui::showSamples = false;
}
