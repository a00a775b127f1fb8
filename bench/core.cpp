// What a frame over many components costs beside the bare virtual calls, and what loading a large scene costs beside
// reading its text.
#include <fmt/core.h>

#include <chrono>
#include <functional>

#include "engine/scene/content.h"

using namespace engine;

namespace {

// Overrides no OnUpdate, so it adds to the number of components in a frame without adding to the
// calls.
class Idle : public Component {
  CLASS(Idle, Component)
 public:
  float Amount = 0;
};
DESCRIBE(Idle) { FIELDS(Amount) }

class Spinner : public Component {
  CLASS(Spinner, Component)
 public:
  float Speed = 1, Angle = 0;
  void OnUpdate() override { Angle += Speed; }
};
DESCRIBE(Spinner) { FIELDS(Speed) }

// Returns the quickest round, because whatever else the machine does can only make a round longer.
// With no rounds the result stays at 1e9.
double BestMilliseconds(int rounds, const std::function<void()>& work) {
  double best = 1e9;
  while (rounds-- > 0) {
    auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

void MeasureFrame() {
  std::vector<Spinner*> spinners;
  for (int i = 0; i < 10000; ++i) {
    SceneObject& object = world.Create();
    // Even objects get four Idle, odd ones three and a Spinner. That makes four components on each
    // of 10,000 objects, of which 5,000 update.
    for (int k = 0; k < (i % 2 ? 3 : 4); ++k) object.Add<Idle>();
    if (i % 2) spinners.push_back(&object.Add<Spinner>());
  }
  // One frame runs untimed, so that its work for the newly added components stays out of both
  // figures.
  world.Frame(0.016);
  double bare = BestMilliseconds(200, [&] {
    for (Spinner* spinner : spinners) spinner->OnUpdate();
  });
  double frame = BestMilliseconds(200, [] { world.Frame(0.001); });
  fmt::print("Frame: 40,000 components, {} update: {:.3f} ms; bare calls {:.3f} ms; {:.1f} times (limit 10)\n",
             spinners.size(), frame, bare, frame / bare);
  world.ClearScene();
  world.Frame(0);
}

void MeasureScene() {
  std::string text = "{\n  \"scenes/large\": { \"scene\": 1, \"children\": [\n";
  // Lamp 12345 stands at [45, 0, 123]. The last lamp gets no comma, since JSON allows none before
  // a closing bracket.
  for (int i = 0; i < 20000; ++i)
    text += fmt::format(
        "    {{ \"thing lamp{}\": [{}, 0, {}], \"Idle\": {{ \"amount\": {} }}, \"Spinner\": {{ \"speed\": 2.5 }} "
        "}}{}\n",
        i, i % 100, i / 100, i, i < 19999 ? "," : "");
  text += "  ] }\n}\n";
  double parse = BestMilliseconds(5, [&] {
    if (!ParseJson(text)) fmt::print("the text is damaged\n");
  });
  content.AddFile("words.json", R"({ "thing": { "object": null, "takes": { "at": "position" } } })");
  content.AddFile("large.json", text);
  double longestFrame = 0;
  // A round takes in the rebuild and the frames that run until loading is done. The inner
  // BestMilliseconds with one round is just a stopwatch for a single frame; `longestFrame` is the
  // worst of all five rounds, while `load` is the best round.
  double load = BestMilliseconds(5, [&] {
    content.Rebuild();
    Loading loading = content.LoadScene("scenes/large");
    while (!loading.Done()) longestFrame = std::max(longestFrame, BestMilliseconds(1, [] { world.Frame(0.001); }));
  });
  for (const Problem& problem : content.Problems()) fmt::print("{}\n", problem.Text());
  fmt::print(
      "Scene: {} objects in {:.1f} ms; reading {} KB of text {:.1f} ms; {:.1f} times (limit 3); longest frame {:.1f} "
      "ms\n",
      world.ObjectCount(), load, text.size() / 1024, parse, load / parse, longestFrame);
}

}  // namespace

int main() {
  MeasureFrame();
  MeasureScene();
}
