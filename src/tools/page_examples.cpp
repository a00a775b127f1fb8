/*
 * Puts the examples of the documentation to the test. Those in C++ are included between
 * declarations of what they need, so one that no longer fits the engine breaks the build. Those of
 * content are read from the pages at run time, and LoadContentBesidePanels adds them after the
 * game's own files.
 */
#include "tools/page_examples.h"

#include "economy/universal_reward.h"
#include "engine/audio/audio.h"
#include "engine/platform/files.h"
#include "engine/render/renderer.h"
#include "engine/scene/content.h"
#include "engine/scene/wiring.h"
#include "engine/text/localization.h"
#include "engine/ui/compound_widgets.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "net/rooms/server/server_manager.h"
#include "net/wire/binary_serializer.h"
#include "testing/page_example.h"

#pragma clang diagnostic ignored "-Wunused"  // most examples only have to compile
using namespace engine;

// Declares the names that the pages' examples use but don't show. src/CMakeLists.txt takes the examples out of the
// pages.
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

struct Person {
  std::string Name;
  int Points = 0;
};
struct Crew {
  std::string Name;
  std::vector<Person> People;
  int Room = 0;
};
// Show uses both references at once, so the template must have set them before.
class CrewMember : public Component {
  CLASS(CrewMember, Component)
 public:
  void Show(const Person& person) {
    m_Player->Show(person.Name, "");
    m_Points->ShowPlain(std::to_string(person.Points));
  }

 private:
  Ref<ui::NamePlate> m_Player;
  Ref<ui::Text> m_Points;
};
DESCRIBE(CrewMember) { FIELDS(m_Player, m_Points); }

#include <pages/panel.h>
// The class comes from the page included above, which leaves this method without a body.
void CrewPanel::Leave() {}

// The page has bare statements, which need a function around them. The parameter hides the
// engine's global renderer here, so the example means the mesh's.
void LookOfItsOwn(MeshRenderer& renderer) {
#include <pages/recipes.h>
}
void GiveReward(const Kelto::RewardSystem::Reward& reward) {
  using namespace Drav;
#include <pages/shop.h>
}
void PlayHorn(SceneObject& object) {
#include <pages/sounds.h>
}
class Panel : public Component {
  CLASS(Panel, Component)
 public:
  void Refresh() {}
  void ShowTexts() {
#include <pages/texts.h>
  }
};

}  // namespace

namespace Drav::Multiplayer {
namespace Common {
struct Honk {
  std::string Sound;
  float Length = 0;
};
}  // namespace Common
namespace Server {
namespace {
using Common::Honk;
using Nox::Serialization::RecordConverter;
struct ServerNetworkPeer {
  static EncodedCommand RoomEventHonk(const Common::Honk& honk) { return {}; }
};
#include <pages/command.h>
// Naming the page's HonkConverter here makes the compiler check that it fits the serializer.
void Register() { Nox::Serialization::BinarySerializer::Register<HonkConverter>(255); }
}  // namespace
}  // namespace Server
}  // namespace Drav::Multiplayer

// Each example bears the path of its page as its file name, so that a problem found in it points
// to the page.
std::vector<ContentFile> ReadPageExamples() {
  std::vector<ContentFile> examples;
  for (const char* page : {"docs/content.md", "docs/panel.md", "docs/shop.md"})
    examples.push_back({page, PageExample(page)});
  return examples;
}

// Leaves out files directly in a folder called "ui", which panel_check loads beforehand through
// LoadInterfaceContent. Only the nearest folder counts: content/ui/a.json is skipped,
// content/ui/b/a.json is not.
void LoadContentBesidePanels() {
  for (const std::filesystem::path& path : Content::ListFiles("content")) {
    if (path.parent_path().filename() == "ui") continue;
    std::string text;
    ReadFile(path.string(), text);
    content.AddFile(path.generic_string(), std::move(text));
  }
  for (ContentFile& example : ReadPageExamples()) content.AddFile(example.Name, std::move(example.Text));
}
