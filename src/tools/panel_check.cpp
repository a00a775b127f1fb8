// Shows every template of the interface, in both languages, on a desktop and a small phone, filled with its samples,
// and names texts that are cut and buttons that stick out.
//   panel_check                    all of content/ui
//   panel_check garage pictures    those whose address begins so, with pictures in build/pictures/panels
#include <cstdio>
#include <cstring>
#include <map>

#include "engine/platform/files.h"
#include "engine/render/image.h"
#include "engine/types/json.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "engine/ui/testing.h"
#include "engine/ui/widgets.h"

using namespace engine;

namespace {

std::vector<std::string> PanelAddresses(std::string_view beginning) {
  std::vector<std::string> addresses;
  for (const std::filesystem::path& path : Content::ListFiles("content/ui")) {
    if (path.filename() == "words.json" || path.filename() == "theme.json" || path.filename() == "gallery.json")
      continue;
    std::string text;
    ReadFile(path.string(), text);
    std::optional<JsonValue> file = ParseJson(text);
    if (!file) continue;
    for (const JsonValue& entry : file->Items())
      if (entry.Key.starts_with(beginning) && !entry.Items().empty()) addresses.push_back(entry.Key);
  }
  return addresses;
}

// Only how it looks is wanted: game components, which would look for their level or their server, are taken out.
void KeepLooks(SceneObject& object) {
  for (Component* component : std::vector(object.Components())) {
    bool looks = dynamic_cast<ui::Graphic*>(component) || dynamic_cast<ui::Selectable*>(component) ||
                 dynamic_cast<ui::RectTransform*>(component) || dynamic_cast<ui::LayoutGroup*>(component) ||
                 dynamic_cast<ui::CanvasGroup*>(component) || dynamic_cast<ui::Mask*>(component) ||
                 dynamic_cast<ui::Stepper*>(component);
    if (!looks) world.Destroy(component);
  }
  for (SceneObject* child : object.Children()) KeepLooks(*child);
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

int CheckPanel(const std::string& address, Sheets* sheets) {
  int faults = 0;
  for (const char* language : {"en", "ru"})
    for (auto& screen : {ui::TestScreen::Desktop(), ui::TestScreen::SmallPhone()}) {
      ui::Stage stage(screen, language);
      SceneObject& cradle = world.Create("cradle", &stage.Root().Object());
      cradle.SetActive(false);
      SceneObject* panel = content.New(address, &cradle);
      if (!panel) return 1;
      if (!panel->GetInChildren<ui::RectTransform>()) return 0;  // stands in the world
      KeepLooks(*panel);
      if (!panel->Get<ui::RectTransform>()) {  // a canvas with panels on it
        for (SceneObject* child : panel->Children()) child->SetParent(&stage.Root().Object()), child->SetActive(true);
      } else {
        panel->SetActive(true);
        panel->SetParent(&stage.Root().Object());
      }
      stage.Wait(0.05f);
      std::vector<std::string> found = stage.Root().FindFaults();
      for (size_t i = 0; i < found.size(); ++i) {
        const std::string& fault = found[i];
        if (std::find(found.begin(), found.begin() + ptrdiff_t(i), fault) != found.begin() + ptrdiff_t(i))
          continue;  // rows
        std::printf("%s%s-%s: %s\n", address.c_str(), screen.Name, language, fault.c_str());
        ++faults;
      }
      if (!sheets) continue;
      std::string name = address;
      std::ranges::replace(name, '/', '-');
      std::string kind = std::string(screen.Name) + "-" + language,
                  file = "build/pictures/panels/" + name + kind + ".png";
      if (stage.Save(file) && panel->GetInChildren<ui::CanvasGroup>()) sheets->Add(kind, LoadImage(file));  // not parts
    }
  return faults;
}

}  // namespace

int main(int count, char** arguments) {
  bool pictures = count > 1 && std::strcmp(arguments[count - 1], "pictures") == 0;
  std::string beginning = count > 1 + pictures ? arguments[1] : "";
  ui::showSamples = true;
  ui::LoadInterfaceContent();
  for (const std::filesystem::path& path : Content::ListFiles("content")) {  // panels may name things of the world
    if (path.parent_path().filename() == "ui") continue;
    std::string text;
    ReadFile(path.string(), text);
    content.AddFile(path.generic_string(), std::move(text));
  }
  int faults = 0, panels = 0;
  Sheets sheets;
  for (const std::string& address : PanelAddresses(beginning)) {
    faults += CheckPanel(address, pictures ? &sheets : nullptr);
    ++panels;
  }
  sheets.Finish();
  std::printf("%d panels, %d faults\n", panels, faults);
  return faults > 0;
}
