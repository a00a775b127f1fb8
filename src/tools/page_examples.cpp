#include "tools/page_examples.h"

#include "engine/platform/files.h"
#include "engine/scene/content.h"
#include "engine/scene/wiring.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "testing/page_example.h"

using namespace engine;

// The classes that the pages make up.
namespace {

class Lamp : public Component {
  CLASS(Lamp, Component)
 public:
  void Switch(bool on) {}
};
DESCRIBE(Lamp) { METHOD(Switch); }

class Gate : public Component {
  CLASS(Gate, Component)
 private:
  Wiring m_OnEnter;
};
DESCRIBE(Gate) { FIELDS(m_OnEnter); }

class CrewPanel : public Drav::UI::BasePanel {
  CLASS(CrewPanel, BasePanel)
 public:
  void Leave() {}

 private:
  Ref<ui::Text> m_Name, m_Members;
  Ref<ui::List> m_People;
};
DESCRIBE(CrewPanel) {
  FIELDS(m_Name, m_Members, m_People);
  METHOD(Leave);
}

class CrewMember : public Component {
  CLASS(CrewMember, Component)
 private:
  Ref<ui::NamePlate> m_Player;
  Ref<ui::Text> m_Points;
};
DESCRIBE(CrewMember) { FIELDS(m_Player, m_Points); }

}  // namespace

std::vector<ContentFile> ReadPageExamples() {
  std::vector<ContentFile> examples;
  for (const char* page : {"docs/content.md", "docs/panel.md", "docs/shop.md"})
    examples.push_back({page, PageExample(page)});
  return examples;
}

void LoadContentBesidePanels() {
  for (const std::filesystem::path& path : Content::ListFiles("content")) {
    if (path.parent_path().filename() == "ui") continue;
    std::string text;
    ReadFile(path.string(), text);
    content.AddFile(path.generic_string(), std::move(text));
  }
  for (ContentFile& example : ReadPageExamples()) content.AddFile(example.Name, std::move(example.Text));
}
