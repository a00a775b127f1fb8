/*
 * Checks the way from JSON text to objects in the world, using small components and assets whose
 * fields the texts fill. One long text with lamps, trucks and a kiosk is the common ground; the
 * Street fixture loads it into the global content and clears world and content afterwards. The
 * cases cover nested templates and states, shared assets, files read in the background, scene
 * changes over several frames, and the exact wording of faults. Counters in the classes show how
 * often the engine called them, and the static ones outlive a case.
 */
#include "engine/scene/content.h"

#include <doctest/doctest.h>

#include <fstream>

#include "engine/core/random.h"
#include "engine/scene/states.h"
#include "engine/scene/wiring.h"
#include "testing/folder.h"

using namespace engine;

namespace street_content {

enum class Shape { Box, Ball };
ENUM(Shape, Box, Ball)
enum class Weather { Dry, Wet, Icy };
ENUM(Weather, Dry, Wet, Icy)

class Bulb : public Component, public IFieldsChanged {
  CLASS(Bulb, Component)
 public:
  // Written as "range" in the content, without the prefix and the capital letter. The 1 holds only
  // where the content gives no value; the lamp gives 14.
  float m_Range = 1;
  bool On = false;
  int Changes = 0;
  void Switch(bool on) { On = on; }
  void OnFieldsChanged() override { ++Changes; }
};
class Post : public Component {
  CLASS(Post, Component)
 public:
  // The lamp gives no value for this: "Post": {} takes the part named light, and without such a
  // part a fault is reported.
  Ref<Bulb> m_Light;
  void Switch(bool on) { m_Light->Switch(on); }
};
class Wheel : public Component {
  CLASS(Wheel, Component)
 public:
  float Radius = 0.32f;
};
class Truck : public Component {
  CLASS(Truck, Component)
 public:
  float Mass = 900;
  Ref<Wheel> FrontLeft, Spare;
  std::vector<Ref<Wheel>> Driven;
  Wiring OnArrive;
};
class Box : public Component {
  CLASS(Box, Component)
 public:
  Shape Form = Shape::Box;
  Vec3 Size;
  Wiring OnEnter;
};
class Kiosk : public Component {
  CLASS(Kiosk, Component)
 public:
  States<Weather> m_Weather;
  Ref<Bulb> m_Lamp;
  Ref<SceneObject> m_Each;
  ValueWiring m_OnServed;
  SourcePlace m_Place;
  int Greeted = 0;
  void Greet() { ++Greeted; }
};
class Good : public Asset {
  CLASS(Good, Asset)
 public:
  int m_Price = 1;
  std::string Name;
  std::vector<Ref<Good>> Goes;
  Ref<SceneObject> Model;
  // Static, because the calls are counted over all goods. s_Used goes up at the first use of a
  // good and down after its last, so it is the number of goods in use now. The case that checks
  // s_Loaded sets it to 0 first.
  static inline int s_Loaded = 0, s_Used = 0;

 private:
  // Counts a good only if its first reference is already set, so the total shows that OnLoaded
  // waits for the other assets.
  void OnLoaded() override { s_Loaded += Goes.empty() || Goes[0] ? 1 : 0; }
  void OnFirstUse() override { ++s_Used; }
  void OnLastUse() override { --s_Used; }
};
// Neither a component nor an asset, but a value inside a field. Its needed reference makes a
// single field that holds it needed too, as Showcase shows.
struct Offer {
  CLASS(Offer, void)
  Ref<Good> Of, Gift;
  int Price = 0;
};
class Shelf : public Component {
  CLASS(Shelf, Component)
 public:
  Ref<Good> m_Sells;
  std::vector<Offer> m_Offers;
};
class Showcase : public Component {
  CLASS(Showcase, Component)
 public:
  Offer m_Shown;
};
DESCRIBE(Bulb) {
  FIELDS(m_Range, On);
  METHOD(Switch);
}
DESCRIBE(Post) {
  FIELD(m_Light);
  METHOD(Switch);
}
DESCRIBE(Wheel) { FIELD(Radius); }
DESCRIBE(Truck) {
  FIELDS(Mass, FrontLeft, Driven, OnArrive);
  FIELD(Spare).Optional();
}
DESCRIBE(Box) { FIELDS(Form, Size, OnEnter); }
DESCRIBE(Kiosk) {
  FIELDS(m_Weather, m_Lamp, m_Each, m_OnServed, m_Place);
  METHOD(Greet);
}
DESCRIBE(Good) { FIELDS(m_Price, Name, Goes, Model); }
DESCRIBE(Offer) {
  FIELDS(Of, Price);
  FIELD(Gift).Optional();
}
DESCRIBE(Shelf) { FIELDS(m_Sells, m_Offers); }
DESCRIBE(Showcase) { FIELD(m_Shown); }

const char* const s_Street = R"({ "labels": ["Street"],
  "thing": { "object": null, "takes": { "at": "position" } },
  "lamp": { "thing": null, "Post": {}, "takes": { "at": "position", "range": "light.range" }, "children": [
    { "thing light": [0, 5, 0], "Bulb": { "range": 14 } } ] },
  "truck": { "thing": null, "Truck": { "driven": ["frontLeft", "rearLeft"] }, "children": [
    { "thing frontLeft": [-1, 0, 1], "Wheel": {} },
    { "thing rearLeft": [-1, 0, -1], "Wheel": {} } ] },
  "taxi": { "truck": null, "mass": 1450, "rearLeft.radius": 0.34, "phone": { "mass": 7 } },
  "corner": { "thing": null, "Kiosk": { "lamp": "first.light", "onServed": "first.Switch", "each": { "thing": [1, 0, 0], "Wheel": { "radius": 2 } } },
    "weather": { "Wet": { "first.range": 3, "box.active": false, "first.active": false }, "Icy": { "first.range": 4 } },
    "children": [
    { "lamp first": [4, 0, 4], "turn": 90, "range": 20 },
    { "taxi": [0, 0, -12], "onArrive": "Greet" },
    { "thing box": [0, 0, 6], "Box": { "form": "Ball", "size": [1, 2, 3], "onEnter": ["first.Switch", true] } } ] },
  "goods/tea": { "Good": null, "price": 3, "goes": ["goods/cake"], "model": "lamp" },
  "goods/cake": { "Good": "goods/tea", "name": "Cake", "goes": ["goods/tea", "goods/cake"] },
  "scenes/street": { "scene": 4, "children": [ { "corner a": null }, { "corner b": [9, 0, 0] },
    { "thing": null, "Post": { "light": "a.first.light" } }, { "thing": null, "Post": { "light": "b.first.light" } } ] }
})";

struct Street {
  Content& Loaded = content;
  explicit Street(const char* more = "{}") {
    // The content is shared by the cases, so each street starts by emptying it. more.json comes
    // second, so that street.json keeps an address that both use.
    Loaded.Clear();
    Loaded.AddFile("street.json", s_Street);
    Loaded.AddFile("more.json", more);
  }
  ~Street() {
    // The world goes first, while the templates and assets that its objects may refer to still
    // exist.
    world.Quit();
    Loaded.Clear();
  }
};

}  // namespace street_content
using namespace street_content;

TEST_CASE("templates nest, override and refer to their parts") {
  Street street;
  // Builds everything for both screen classes and leaves Phone as it was, so the values below are
  // those without "phone".
  content.Check();
  for (auto& problem : content.Problems()) MESSAGE(problem.Text());
  REQUIRE(content.Problems().empty());

  Kiosk* kiosk = content.New<Kiosk>("corner");
  REQUIRE(kiosk);
  SceneObject& corner = kiosk->Object();
  auto bulbs = corner.GetAllInChildren<Bulb>();
  REQUIRE(bulbs.size() == 1);
  CHECK(bulbs[0]->m_Range == 20);
  CHECK(kiosk->m_Lamp == bulbs[0]);
  CHECK(Distance(bulbs[0]->Object().Position(), {4, 5, 4}) < 1e-5f);
  Truck* taxi = corner.GetInChildren<Truck>();
  CHECK(taxi->Mass == 1450);
  CHECK(taxi->Driven[0] == taxi->FrontLeft);
  CHECK(taxi->Driven[1]->Radius == 0.34f);
  taxi->OnArrive();
  CHECK(kiosk->Greeted == 1);
  Box* box = corner.GetInChildren<Box>();
  CHECK(box->Form == Shape::Ball);
  // This wiring carries its own argument, true, and goes through the Post of the lamp to its Bulb.
  // m_OnServed below has no argument in the text and passes on the value of the call.
  box->OnEnter();
  CHECK(bulbs[0]->On);
  kiosk->m_OnServed(false);
  CHECK(!bulbs[0]->On);
  CHECK(kiosk->m_Place.Text() == "street.json:9");
  CHECK(world.Instantiate(*kiosk->m_Each).Get<Wheel>()->Radius == 2);

  // A state gives back what it found, not what the template had.
  bulbs[0]->m_Range = 21;
  kiosk->m_Weather = Weather::Wet;
  CHECK(bulbs[0]->m_Range == 3);
  // One change of state gives one call, although Wet sets several things. Neither building nor the
  // assignment by hand above counts.
  CHECK(bulbs[0]->Changes == 1);
  CHECK(!box->Object().Active());
  SceneObject& copy = world.Instantiate(corner);  // made in a state, it leaves it like the original
  kiosk->m_Weather = Weather::Icy;
  CHECK(bulbs[0]->m_Range == 4);
  CHECK(box->Object().Active());
  // The copy was made while Wet held, with 21 put aside. Leaving the state brings back 21 and the
  // active box, while the original stays in Icy with 4.
  copy.Get<Kiosk>()->m_Weather = Weather::Dry;
  CHECK(copy.GetInChildren<Bulb>()->m_Range == 21);
  CHECK(copy.GetInChildren<Box>()->Object().ActiveSelf());
  CHECK(bulbs[0]->m_Range == 4);

  content.Phone = true;
  // "phone" is applied while a template is built, so without this the stored taxi with mass 1450
  // would be copied again.
  content.Rebuild();
  CHECK(content.New<Truck>("taxi")->Mass == 7);
  // Clear doesn't reset the screen class, so later cases would run with it.
  content.Phone = false;
}

TEST_CASE("assets refer to each other, and are dropped after their last use") {
  Street street;
  Good::s_Loaded = 0;
  Good* cake = content.Find<Good>("goods/cake");
  REQUIRE(cake);
  CHECK(cake->m_Price == 3);  // from the one it started with
  CHECK(cake->Goes[0]->Goes[0] == cake);
  CHECK(cake->Model->GetInChildren<Bulb>()->m_Range == 14);
  CHECK(Good::s_Loaded == 2);
  CHECK(content.FindAll<Good>().size() == 2);
  {
    auto first = content.Load<Good>("goods/cake");
    auto second = first;
    CHECK(Good::s_Used == 1);
  }
  CHECK(Good::s_Used == 0);
  // The returned handle ends with this statement; the one kept for the scene alone holds the tea.
  content.Load<Good>("goods/tea", true);
  CHECK(Good::s_Used == 1);
  LogCapture log;
  CHECK(!content.Load<Good>("goods/coffee"));
  CHECK(!content.New("lmap"));
  CHECK(log.Contains("there is no template 'lmap'; did you mean 'lamp'?"));
  content.LoadScene(4);
  for (int i = 0; i < 5; ++i) world.Frame(0.02);
  CHECK(Good::s_Used == 0);  // went with the scene
}

TEST_CASE("assets aren't given out before all files of their folder are read") {
  Street street;
  const TestFolder folder;
  auto write = [&](const char* name) { return std::ofstream(folder.Path + "/" + name); };
  write("1.json") << R"({ "goods/bun": { "Good": null, "goes": ["goods/jam"] } })";
  {
    std::ofstream longStreet = write("2.json");  // takes longer than a frame
    longStreet << "{ \"house\": null";
    for (int i = 0; i < 60000; ++i) longStreet << ", \"house " << i << "\": { \"object\": null }";
    longStreet << " }";
  }
  write("3.json") << R"({ "goods/jam": { "Good": null } })";
  const Loading loading = content.Initialize(folder.Path);
  while (!loading.Done()) {
    // Asks for assets in each frame, which reads those known so far. If 1.json were added a frame
    // before 3.json, the bun would be read without its jam and not be read again.
    content.FindAll<Good>();
    world.Frame(0.02);
  }
  CHECK(content.Find<Good>("goods/bun")->Goes.at(0) == content.Find<Good>("goods/jam"));
}

TEST_CASE("scenes load beside the old one and replace it") {
  Street street;
  Ref<SceneObject> old = world.Create("old"), kept = world.Create("kept");
  kept->Persist();
  std::string loaded;
  auto connection = content.OnSceneLoaded.Add([&](const std::string& scene) { loaded = scene; });
  Loading loading = content.LoadScene("scenes/street");
  CHECK(old);
  CHECK(!loading.Done());
  float highest = 0;
  for (int i = 0; i < 10 && !loading.Done(); ++i) {
    // Taken before the frame, as Finish sets 1 in the last one; so this is the highest value a
    // loading screen would have shown on the way.
    highest = loading.Progress();
    world.Frame(0.02);
  }
  CHECK(highest >= 0.9f);
  CHECK(loading.Status() == LoadStatus::Succeeded);
  CHECK(!old);
  CHECK(kept);
  CHECK(loaded == "scenes/street");
  CHECK(content.ActiveSceneIndex() == 4);
  auto posts = world.FindAll<Post>();
  REQUIRE(posts.size() == 4);
  // The first two posts belong to the lamps in corners a and b; the others are the roots that name
  // those lights from outside.
  CHECK(posts[2]->m_Light == posts[0]->m_Light);
  CHECK(posts[3]->m_Light == posts[1]->m_Light);
  int count = world.ObjectCount();
  // The second request makes the first give up. The third fails at once for lack of such an index
  // and doesn't disturb the second.
  Loading first = content.LoadScene(4), second = content.LoadScene(4), none = content.LoadScene(5);
  CHECK(none.Status() == LoadStatus::Failed);
  for (int i = 0; i < 10; ++i) world.Frame(0.02);
  CHECK(first.Status() == LoadStatus::Failed);  // the later request holds
  CHECK(second.Status() == LoadStatus::Succeeded);
  CHECK(world.ObjectCount() == count);
  // The listener holds a reference to the local string, and the content outlives this case.
  connection.Disconnect();
}

TEST_CASE("every fault in content is named with its place") {
  // Each pair is a text for more.json and all the problems it must give, joined by line breaks; an
  // empty second string means that no problem may come up. Where a template leaves a value open,
  // the line named is that of the object that uses it, not that of the template.
  const char* cases[][2] = {
      {R"({ "x": { "lmap": null } })", "more.json:1: no word or template 'lmap'; did you mean 'lamp'?"},
      {"{ \"x\": { \"thing\": null,\n \"Bulp\": {} } }",
       "more.json:2: no component class 'Bulp'; did you mean 'Bulb'?"},
      {"{ \"x\": { \"thing\": null, \"Bulb\": {\n \"rnge\": 3 } } }",
       "more.json:2: no field 'rnge' in Bulb; did you mean 'range'?"},
      {R"({ "x": { "lamp": null, "light.ragne": 3 } })", "more.json:1: no field 'ragne' here; did you mean 'range'?"},
      {R"({ "x": { "lamp": null, "lihgt.range": 3 } })", "more.json:1: no part 'lihgt' here; did you mean 'light'?"},
      {R"({ "x": { "lamp": null, "range": "far" } })", "more.json:1: range: wanted a number, found \"far\""},
      {R"({ "x": { "thing": null, "Post": {} } })", "more.json:1: Post needs a part 'light'"},
      {R"({ "x": { "thing": null, "Post": {}, "children": [ { "thing light": null } ] } })",
       "more.json:1: part 'light' isn't of the class that Post needs"},
      {R"({ "x": { "truck": null, "Truck": {}, "children": [ { "thing spaer": null } ] } })", ""},
      {R"({ "x": { "thing": null, "Truck": {}, "children": [ { "thing spaer": null }, { "thing frontLeft": null, "Wheel": {} } ] } })",
       "more.json:1: nothing uses the name 'spaer'; did you mean 'spare'?"},
      {R"({ "x": { "thing": null, "Box": { "form": "Bal" } } })", "more.json:1: form: 'Bal' is none of Box Ball"},
      {R"({ "x": { "thing": null, "Kiosk": { "lamp": null, "each": null }, "children": [ { "truck": null, "onArrive": "Gret" } ] } })",
       "more.json:1: onArrive: nothing above has a method 'Gret'; did you mean 'Greet'?"},
      {R"({ "x": { "lamp": null, "Box": { "onEnter": "light.Swich" } } })",
       "more.json:1: onEnter: nothing in this part has a method 'Swich'; did you mean 'Switch'?"},
      {R"({ "x": { "lamp": null, "Box": { "onEnter": ["Switch", 3] } } })",
       "more.json:1: wanted true or false, found 3"},
      {R"({ "x": { "corner": null, "weather": { "Dri": {} } } })",
       "more.json:1: weather: no state 'Dri'; did you mean 'Dry'?"},
      {R"({ "x": { "thing": null, "turn": 1, "turn": 2 } })", "more.json:1: 'turn' stands twice"},
      {R"({ "x": { "x": null } })", "more.json:1: 'x' contains itself"},
      {"{ \"x\": { \"thing\": null, \"children\": [\n  { \"thing\": null },\n    { \"thing\": null } ] } }",
       "more.json:3: indented differently from what the brackets say"},
      {R"({ "x": { "Godo": null } })", "more.json:1: no class of assets 'Godo'; did you mean 'Good'?"},
      {R"({ "x": { "Good": "goods/tea", "goes": ["goods/tee"] } })",
       "more.json:1: nothing is called 'goods/tee'; did you mean 'goods/tea'?"},
      {R"({ "x": { "Good": "goods/tea", "goes": ["lamp"] } })",
       "more.json:1: 'lamp' isn't of the class that is needed here"},
      // A template may leave a value open. The next template may give it; an object that uses them must.
      {R"({ "x": { "Good": null }, "y": { "Good": "x", "model": "lamp" } })", ""},
      {"{ \"x\": { \"Good\": null },\n \"y\": { \"Good\": \"x\" } }", "more.json:2: Good needs a value for 'model'"},
      {R"({ "x": { "thing": null, "Shelf": {} } })", "more.json:1: Shelf needs a value for 'sells'"},
      {"{ \"x\": { \"thing\": null, \"Shelf\": { \"sells\": \"goods/tea\", \"offers\": [\n"
       "  { \"of\": \"goods/tea\" },\n"
       "  { \"price\": 3 } ] } } }",
       "more.json:3: Offer needs a value for 'of'"},
      {R"({ "x": { "thing": null, "Showcase": {} } })", "more.json:1: Showcase needs a value for 'shown'"},
      {R"({ "x": { "thing": null, "Showcase": { "shown": { "of": "goods/tea" } } } })", ""},
      {"{ \"shelf\": { \"thing\": null, \"Shelf\": {}, \"takes\": { \"tea\": \"Shelf.sells\" } },\n"
       "\"wide\": { \"shelf\": null }, \"shop\": { \"thing\": null, \"children\": [\n"
       "  { \"wide\": null, \"tea\": \"goods/tea\" },\n"
       "  { \"wide\": null } ] } }",
       "more.json:4: wide needs a value for 'tea'"},
      {R"({ "lamp": { "thing": null } })", "more.json:1: 'lamp' is already in street.json"},
      {R"({ "x": { "taxi": null, "phone": { "mas": 3 } } })", "more.json:1: no field 'mas' here; did you mean 'mass'?"},
      {"{ \"x\": { \"thing\": null,", "more.json:1: the '{' of line 1 is not closed"},
  };
  for (auto& [text, wanted] : cases) {
    LogCapture log;
    Street street(text);
    content.Check();
    std::string found;
    for (auto& problem : content.Problems()) found += (found.empty() ? "" : "\n") + problem.Text();
    // Compares the whole list, so a surplus problem fails as well as a missing one.
    CHECK(found == wanted);
    // A fault in more.json, even an unclosed bracket, must not keep street.json from working.
    CHECK(content.New("lamp"));  // the rest is there
  }
}
