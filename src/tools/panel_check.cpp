// Shows every template of the interface, in both languages, on a desktop and two small phones, filled with its samples,
// and names texts that are cut, and buttons that stick out, overlap or are too small for a finger. Then it puts
// together all that phones and desktops show while driving, and what some panels show only later on, and checks each as
// one picture.
//   panel_check                    all of content/ui, and the example of docs/panel.md
//   panel_check garage pictures    those whose address begins so, with pictures in build/pictures/panels
//   panel_check hud pictures       only the driving pictures
//   panel_check drawn              draws all without writing pictures, since writing takes most of the time
#include <cctype>
#include <cstdio>
#include <map>
#include <set>
#include <stdexcept>

#include "app/panels/hud_layout.h"
#include "engine/platform/files.h"
#include "engine/render/image.h"
#include "engine/types/json.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "engine/ui/testing.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/toast.h"
#include "testing/page_example.h"
#include "tools/page_examples.h"
#include "tools/touch_faults.h"

using namespace engine;
using Kelto::UIPositioningSystem::UIPositioningElementBlocker;

namespace {

const ui::TestScreen NarrowPhone{1334, 750, true, {}, "-narrow"};

std::vector<std::string> PanelAddresses(std::string_view beginning) {
  std::vector<std::string> texts{PageExample("docs/panel.md")}, addresses;
  for (const std::filesystem::path& path : Content::ListFiles("content/ui"))
    if (path.filename() != "words.json" && path.filename() != "theme.json" && path.filename() != "gallery.json")
      ReadFile(path.string(), texts.emplace_back());
  for (const std::string& text : texts) {
    std::optional<JsonValue> file = ParseJson(text);
    if (!file) continue;
    for (const JsonValue& entry : file->Items()) {
      if (!entry.Key.starts_with(beginning) || !entry.IsRecord() || entry.Items().empty()) continue;
      bool isAsset = std::isupper(static_cast<unsigned char>(entry.Items()[0].Key[0]));  // it begins with its class
      if (!isAsset) addresses.push_back(entry.Key);
    }
  }
  return addresses;
}

// Takes out game components, which would look for their level or their server. The check only needs how a panel looks.
void KeepLooks(SceneObject& object) {
  for (Component* component : std::vector(object.Components())) {
    bool looks = dynamic_cast<ui::Graphic*>(component) || dynamic_cast<ui::Selectable*>(component) ||
                 dynamic_cast<ui::RectTransform*>(component) || dynamic_cast<ui::LayoutGroup*>(component) ||
                 dynamic_cast<ui::CanvasGroup*>(component) || dynamic_cast<ui::Mask*>(component) ||
                 dynamic_cast<ui::Stepper*>(component) || dynamic_cast<Vandor::Utility::ToastPlace*>(component) ||
                 dynamic_cast<UIPositioningElementBlocker*>(component);
    if (!looks) world.Destroy(component);
  }
  for (SceneObject* child : object.Children()) KeepLooks(*child);
}

enum class Pictures { None, Drawn, Kept };

bool TakePicture(ui::Stage& stage, Pictures wanted, const std::string& name) {  // true if it is kept
  if (wanted == Pictures::Drawn) stage.Draw();
  return wanted == Pictures::Kept && stage.Save("build/pictures/panels/" + name + ".png");
}

// Small pictures side by side, to look over many panels at once.
class Sheets {
 public:
  void Add(const std::string& kind, const Image& picture) {
    Sheet& sheet = m_Sheets[kind];
    int width = picture.Width / Shrink, height = picture.Height / Shrink;
    if (!sheet.Count) sheet.Picture = Image(width * Columns, height * Rows);
    int left = sheet.Count % Columns * width, top = sheet.Count / Columns * height;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        for (int c = 0; c < 4; ++c) {
          int sum = 0;
          for (int i = 0; i < Shrink * Shrink; ++i)
            sum += picture.At(x * Shrink + i % Shrink, y * Shrink + i / Shrink)[c];
          sheet.Picture.At(left + x, top + y)[c] = uint8_t(sum / (Shrink * Shrink));
        }
    if (++sheet.Count == Columns * Rows) Finish(kind, sheet);
  }
  void Finish() {
    for (auto& [kind, sheet] : m_Sheets)
      if (sheet.Count) Finish(kind, sheet);
  }

 private:
  static constexpr int Shrink = 3, Columns = 3, Rows = 5;
  struct Sheet {
    Image Picture;
    int Count = 0, Number = 0;
  };
  void Finish(const std::string& kind, Sheet& sheet) {
    SavePng(fmt::format("build/pictures/panels/sheet{}-{}.png", kind, ++sheet.Number), sheet.Picture);
    sheet.Count = 0;
  }
  std::map<std::string, Sheet> m_Sheets;
};

// Lays a template on the stage, also one that has canvases of its own.
void Lay(SceneObject& object, SceneObject& on) {
  if (object.Get<ui::RectTransform>()) return object.SetParent(&on);
  for (SceneObject* child : object.Children()) Lay(*child, on);
}
SceneObject* Show(ui::Stage& stage, std::string_view address, SceneObject* on = nullptr) {
  SceneObject& cradle = world.Create("cradle", &stage.Root().Object());
  cradle.SetActive(false);
  SceneObject* panel = content.New(address, &cradle);
  if (!panel) return nullptr;
  KeepLooks(*panel);
  panel->SetActive(true);
  Lay(*panel, on ? *on : stage.Root().Object());
  return panel;
}

int Report(const std::string& what, const std::vector<std::string>& faults) {
  std::set<std::string> said;  // the rows of a list have the same faults
  for (const std::string& fault : faults)
    if (said.insert(fault).second) std::printf("%s: %s\n", what.c_str(), fault.c_str());
  return int(said.size());
}

// A button that costs something, or that stands in a row of a list, must count a double click once: after the first
// click the next row slides under the pointer. This collects the templates that are used as rows.
void CollectRows(const JsonValue& part, std::set<std::string>& rows) {
  if (!part.IsRecord() && !part.IsList()) return;
  for (const JsonValue& item : part.Items()) {
    if (item.Key == "each" && item.IsString()) rows.insert(item.AsString());
    CollectRows(item, rows);
  }
}
std::vector<std::string> FindHastyButtons(const std::string& address) {
  static const std::set<std::string> rows = [] {
    std::set<std::string> found;
    for (const std::filesystem::path& path : Content::ListFiles("content/ui")) {
      std::string text;
      ReadFile(path.string(), text);
      if (std::optional<JsonValue> file = ParseJson(text)) CollectRows(*file, found);
    }
    return found;
  }();
  ui::Stage stage;
  SceneObject* panel = Show(stage, address);
  std::vector<std::string> faults;
  for (auto* button : panel->GetAllInChildren<ui::Button>(true)) {
    if (button->IgnoresDoubleClick()) continue;
    const std::string name = button->Object().Name;
    if (rows.contains(address) && &button->Object() != panel)
      faults.push_back(fmt::format("{}: stands in a row, and needs \"ignoresDoubleClick\"", name));
    for (const char* currency : {"Soft", "Hard", "Cards"})
      if (button->Label() &&
          button->Label()->Shown().find(fmt::format("<sprite name={}>", currency)) != std::string::npos)
        faults.push_back(fmt::format("{}: names a sum, and needs \"ignoresDoubleClick\"", name));
  }
  return faults;
}

int CheckPanel(const std::string& address, Pictures pictures, Sheets& sheets) {
  int faults = Report(address, FindHastyButtons(address));
  for (const char* language : {"en", "ru"})
    for (auto& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone(), NarrowPhone}) {
      ui::Stage stage(screen, language);
      SceneObject* panel = Show(stage, address);
      if (!panel) return 1;
      if (!panel->Get<ui::RectTransform>())  // a canvas with panels on it
        for (SceneObject* child : stage.Root().Object().Children()) child->SetActive(child->Get<ui::RectTransform>());
      stage.Wait(0.05f);
      std::string kind = std::string(screen.Name) + "-" + language;
      faults += Report(address + kind, stage.Root().FindFaults());
      faults += Report(address + kind, ui::FindControlFaults(stage.Root(), screen.Phone));
      std::string name = address + kind;
      std::ranges::replace(name, '/', '-');
      if (TakePicture(stage, pictures, name) && panel->GetInChildren<ui::CanvasGroup>())  // not for parts
        sheets.Add(kind, LoadImage("build/pictures/panels/" + name + ".png"));
    }
  return faults;
}

// A set of panels that are on the screen together while driving, beside the HUD itself.
struct Moment {
  const char* Name;
  const char* Controls;
  std::vector<const char*> Event;  // the panels of a room
};
const Moment Moments[] = {
    {"alone", "touch/buttons", {}},
    {"before-event", "touch/steering_wheel", {"game_events/next_touch"}},
    {"event", "touch/tilt", {"game_events/score_touch"}},
    {"cargo", "touch/buttons", {"game_events/score_touch", "game_events/status"}},
};
const Moment DeskMoments[] = {
    {"alone", nullptr, {}},
    {"before-event", nullptr, {"game_events/next"}},
    {"cargo", nullptr, {"game_events/score", "game_events/status"}},
};

int CheckHud(const Moment& moment, const ui::TestScreen& screen, const char* language, Pictures pictures) {
  ui::Stage stage(screen, language);
  SceneObject& root = stage.Root().Object();
  auto part = [&](std::initializer_list<const char*> path) -> SceneObject& {
    SceneObject* object = &root;
    for (const char* name : path) {
      object = object->FindChild(name);
      if (!object) throw std::runtime_error(fmt::format("the HUD has no part called {}", name));
    }
    return *object;
  };

  ui::HudParts parts;
  if (moment.Controls) {
    SceneObject* blockers = Show(stage, "touch/fixed");
    stage.Root().Arrange();
    for (auto* blocker : blockers->GetAllInChildren<UIPositioningElementBlocker>())
      parts.Blocked.push_back(blocker->ThisRectTransform().OnCanvas());
    blockers->SetActive(false);
    parts.Movable = {Show(stage, moment.Controls)};
  }
  for (const char* address : {"level/hud", "level/drift", "chat/level", "game_events/screen"}) Show(stage, address);
  Show(stage, "player/dashboard", &part({"mainPanel"}));
  SceneObject* overturned = Show(stage, "player/overturned");
  for (const char* address : moment.Event) Show(stage, address, &part({"panels"}));
  Show(stage, "chat/line", &part({"logContainer"}));
  SceneObject& toasts = part({"mainPanel", "toasts"});
  toasts.Get<ui::Plate>()->SetFace("toast");

  const bool inRoom = !moment.Event.empty(), carries = moment.Event.size() > 1;
  part({"buttonPlayerBoard"}).SetActive(inRoom);
  part({"drawer"}).SetActive(inRoom);
  part({"questHUDInfo", "plate"}).SetActive(!carries);
  part({"questHUDInfo", "statusRoom"}).SetActive(carries);
  // A wrecked car shows no prompts and no radio. A prompt takes the place of the drift points.
  part({"driftScorePanel"}).SetActive(!inRoom);
  part({"wreck"}).SetActive(!inRoom);
  overturned->FindChild("prompt")->SetActive(!inRoom);
  part({"interactionView"}).SetActive(inRoom);
  parts.Passing = {&toasts, &part({"interactionView"}), &part({"driftScorePanel"})};
  parts.OverCar = {overturned, &part({"wreck"}), &part({"fingerRadio", "content"})};
  stage.Wait(0.05f);

  std::string name = fmt::format("hud-{}{}-{}", moment.Name, screen.Name, language);
  TakePicture(stage, pictures, name);
  return Report(name, stage.Root().FindFaults()) + Report(name, ui::FindHudFaults(stage.Root(), parts));
}

// Every goal of a job or of the story, and every mission beside the button that pays for it, must fit its card on the
// narrowest phone.
int CheckGoals(const char* language) {
  ui::Stage stage(NarrowPhone, language);
  SceneObject& root = stage.Root().Object();
  Show(stage, "level/hud");
  SceneObject& card = *root.FindChild("questHUDInfo")->FindChild("plate");
  SceneObject& mission = *root.FindChild("missionPlace")->FindChild("card");
  for (SceneObject* seen : {&card, mission.FindChild("buttonClaim"), mission.FindChild("textDescriptionCompleted")})
    seen->SetActive(true);
  for (const char* running : {"textProgress", "sliderProgressBar"}) mission.FindChild(running)->SetActive(false);
  auto &goal = *card.FindChild("textTarget")->Get<ui::Text>(),
       &deed = *mission.FindChild("textDescription")->Get<ui::Text>();
  std::vector<std::string> faults;
  for (const std::filesystem::directory_entry& file : std::filesystem::directory_iterator("content/texts/en")) {
    std::string text;
    ReadFile(file.path().string(), text);
    const JsonValue terms = ParseJson(text).value_or(JsonValue());
    for (const JsonValue& term : terms.Items()) {
      const bool ofMissions = term.Key.ends_with("_and_earn_{1}");
      if (!ofMissions && !term.Key.ends_with("_target")) continue;
      if (term.Key.starts_with("feat_")) continue;  // achievements have no card
      ui::Text& shown = ofMissions ? deed : goal;
      shown.Show(ofMissions ? FormatText(Translate(term.Key), 300, "<sprite name=Soft> 250") : Translate(term.Key));
      stage.Root().Arrange();
      if (shown.Overflows()) faults.push_back(fmt::format("{}: \"{}\" is too long", term.Key, shown.Shown()));
    }
  }
  return Report(fmt::format("hud-goals-{}", language), faults);
}

// Some panels open by themselves, while the player's thumbs are on the pedals. None of their buttons may lie there.
int CheckUnasked(const char* language) {
  const struct {
    const char* Address;
    std::vector<const char*> Shown;  // parts that the game switches on
    const char *Row = nullptr, *Entry = nullptr;
    int Entries = 2;
  } panels[] = {{"level/phone", {"frame", "quests"}, "answers", "phone/answer"},
                {"app/dialog", {}, "contentButtons", "app/dialog_button"},
                {"app/disconnected", {}, "contentButtons", "ProtoformDisconectPanelButton", 1},
                {"ui/information", {}, "contentButtons", "app/dialog_button", 1},
                {"shop/Canvas_NoMoney", {}, "groupUI", "shop/item", 3},
                {"game_events/announcement", {}},
                {"game_events/results", {}},
                {"quests/ui/reward", {"window"}},
                {"rewards/panel", {}},
                {"level/advert", {}},
                {"level/Canvas_Fitting_Repair", {}},
                {"level/Canvas_Fitting_Fuel", {}}};
  std::vector<std::string> faults;
  for (const char* controls : {"touch/buttons", "touch/steering_wheel", "touch/tilt"}) {
    ui::Stage stage(NarrowPhone, language);
    SceneObject* touch = Show(stage, controls);
    for (auto& panel : panels) {
      SceneObject* shown = Show(stage, panel.Address);
      for (const char* part : panel.Shown) shown->FindChild(part)->SetActive(true);
      for (int i = 0; panel.Row && i < panel.Entries; ++i) content.New(panel.Entry, shown->FindChild(panel.Row));
      stage.Wait(0.05f);
      for (const char* name : {"gas", "brake", "left", "right", "steer"}) {
        SceneObject* pedal = touch->FindChild(name);
        if (!pedal) continue;
        ui::Box place = pedal->Get<ui::RectTransform>()->OnCanvas();
        if (std::string_view(name) == "steer") place = place.Grown(-0.15f * place.Width());  // the wheel is round
        for (auto* button : shown->GetAllInChildren<ui::Button>(false)) {
          const ui::Box box = button->Get<ui::RectTransform>()->OnCanvas();
          if (box.Left < place.Right && place.Left < box.Right && box.Top < place.Bottom && place.Top < box.Bottom)
            faults.push_back(fmt::format("{}: {} lies on {}", panel.Address, button->Object().Name, name));
        }
      }
      shown->SetActive(false);
    }
  }
  return Report(fmt::format("unasked-{}", language), faults);
}

int CheckHuds(Pictures pictures) {
  // These are pixels of a web page, since thumbs are measured in those.
  const ui::TestScreen screens[] = {{667, 375, true, {}, "-667"},
                                    {844, 390, true, {47, 0, 47, 21}, "-844"},
                                    {915, 412, true, {}, "-915"},
                                    {1024, 768, true, {}, "-1024"}};
  const ui::TestScreen desktops[] = {
      {1024, 600, false, {}, "-1024x600"}, {1280, 720, false, {}, "-1280x720"}, {3840, 2160, false, {}, "-3840x2160"}};
  int faults = CheckGoals("en") + CheckGoals("ru") + CheckUnasked("en") + CheckUnasked("ru");
  for (const Moment& moment : Moments)
    for (const ui::TestScreen& screen : screens)
      for (const char* language : {"en", "ru"}) faults += CheckHud(moment, screen, language, pictures);
  for (const Moment& moment : DeskMoments)
    for (const ui::TestScreen& screen : desktops)
      for (const char* language : {"en", "ru"}) faults += CheckHud(moment, screen, language, pictures);
  return faults;
}

// Panels with parts that appear later or only for some players. Even then no control may lie on another one, and no
// text under a plate.
struct State {
  const char* Name;
  std::vector<const char*> Panels, Shown, Hidden;
};
const State States[] = {
    {"garage-offers", {"garage/header", "garage/main"}, {"regular"}, {}},
    {"garage-upgrades-not-yours", {"garage/header", "upgrades/panel"}, {"plate"}, {"home", "buttonSettings"}},
    {"garage-tuning-not-yours", {"garage/header", "tuning/panel"}, {"plate"}, {"home", "buttonSettings"}},
    {"garage-plates-not-yours", {"garage/header", "tuning/plates"}, {"plate"}, {"home", "buttonSettings"}},
    {"garage-stickers-not-yours", {"garage/header", "livery/screen"}, {"plate"}, {"home", "buttonSettings"}},
    {"wheel-without-free-spin", {"wheel/panel"}, {}, {"basic", "buttonFreeSpin"}},
    {"wheel-prize", {"wheel/panel"}, {"rewardUI"}, {"board"}},
    {"clans-edit", {"clans/view"}, {"editing"}, {"reading"}},
};

int CheckStates(const std::string& beginning, Pictures pictures) {
  int faults = 0;
  for (const State& state : States)
    for (const char* language : {"en", "ru"})
      for (const ui::TestScreen& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone(), NarrowPhone}) {
        if (!std::string_view(state.Name).starts_with(beginning)) continue;
        ui::Stage stage(screen, language);
        SceneObject& root = stage.Root().Object();
        for (const char* address : state.Panels)
          world.Destroy(Show(stage, address)->Get<ui::CanvasGroup>());  // or each would be a page that may cover others
        for (const char* name : state.Shown) root.FindChild(name)->SetActive(true);
        for (const char* name : state.Hidden) root.FindChild(name)->SetActive(false);
        stage.Wait(0.05f);
        const std::string name = fmt::format("{}{}-{}", state.Name, screen.Name, language);
        TakePicture(stage, pictures, name);
        faults += Report(name, stage.Root().FindFaults());
        faults += Report(name, ui::FindControlFaults(stage.Root(), screen.Phone));
        faults += Report(name, ui::FindHiddenTexts(stage.Root()));
      }
  return faults;
}

}  // namespace

int main(int count, char** arguments) {
  const std::string_view last = count > 1 ? arguments[count - 1] : "";
  const Pictures pictures = last == "pictures" ? Pictures::Kept : last == "drawn" ? Pictures::Drawn : Pictures::None;
  const std::string beginning = count > (pictures == Pictures::None ? 1 : 2) ? arguments[1] : "";
  ui::showSamples = true;
  ui::LoadInterfaceContent();
  LoadContentBesidePanels();
  int faults = 0, panels = 0;
  Sheets sheets;
  for (const std::string& address : PanelAddresses(beginning)) {
    faults += CheckPanel(address, pictures, sheets);
    ++panels;
  }
  sheets.Finish();
  if (beginning.empty() || beginning == "hud") faults += CheckHuds(pictures);
  faults += CheckStates(beginning, pictures);
  std::printf("%d panels, %d faults\n", panels, faults);
  return faults > 0;
}
