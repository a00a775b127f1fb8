// car_table [normal] [drift] [crash] [NAME...]: drives the catalogue's cars with four keys and prints their figures,
// which docs/cars.md explains. Without words: all three tables, of all cars.
#include "vehicle/testing_figures.h"

using namespace Drav::VehicleManagment;

namespace {

// Each car gets a proving ground of its own. In drift mode, cars without drift physics are left
// out, so that table may be shorter than the first.
void PrintDriving(const std::vector<const VehicleResource*>& models, bool driftMode) {
  fmt::print(
      "\n| {:10} | 0-100 s | with nitro | top km/h | with nitro | 100-0 m | slide | lift s | reverse | lean | drift s "
      "| corner | blocks s |\n",
      driftMode ? "drift mode" : "car");
  fmt::print("|---|---|---|---|---|---|---|---|---|---|---|---|---|\n");
  for (const VehicleResource* model : models) {
    if (driftMode && !model->Cofiguraton->PhysicsDrift) continue;
    DrivingFigures f = ProvingGround(model->Path, driftMode).Drive();
    fmt::print(
        "| {:10} | {:7.2f} | {:10.2f} | {:8.0f} | {:10.0f} | {:7.1f} | {:5.0f} | {:6.2f} | {:7.0f} | {:4.0f} | {:7.1f} "
        "| {:6.1f} | {:8.1f} |\n",
        model->Path.substr(model->Path.find('/') + 1), f.Hundred, f.NitroHundred, f.Top, f.NitroTop, f.Stop, f.Slide,
        f.Lift, f.Reverse, f.Lean, f.Drift, f.Corner, f.Blocks);
  }
}

// The columns for 30 and 144 fps repeat the crash at 100 with slower and faster frames; beside
// "wall 100" they show how much the damage depends on the frame rate.
void PrintCrashes(const std::vector<const VehicleResource*>& models) {
  fmt::print("\n| damage     | wall 30 | wall 50 | wall 100 | 30 fps | 144 fps | brush | kerb | ramp |\n");
  fmt::print("|---|---|---|---|---|---|---|---|---|\n");
  for (const VehicleResource* model : models) {
    CrashFigures f = ProvingGround(model->Path, false).Crash();
    fmt::print("| {:10} | {:7} | {:7} | {:8} | {:6} | {:7} | {:5} | {:4} | {:4} |\n",
               model->Path.substr(model->Path.find('/') + 1), f.Wall30, f.Wall50, f.Wall100, f.Wall100Slow,
               f.Wall100Fast, f.Brush, f.Kerb, f.Ramp);
  }
}

}  // namespace

int main(int count, char** arguments) {
  std::vector<std::string> words(arguments + 1, arguments + count);
  // Removes a word wherever it stands and tells whether it was there, so in the end only words
  // that nothing understood are left. "drift marlin" prints one table with one car.
  auto take = [&](const std::string& word) { return std::erase(words, word) > 0; };
  bool normal = take("normal"), drift = take("drift"), crash = take("crash");
  if (!normal && !drift && !crash) normal = drift = crash = true;

  // The models below are pointers into this yard's catalogue, so it has to outlive the tables.
  TestYard yard;
  std::vector<const VehicleResource*> models;
  // This is settled before the loop, because the loop empties the words: after the last name was
  // taken, words.empty() would be true and all the cars behind it would join in.
  const bool all = words.empty();
  for (const VehicleResource& model : yard.Catalogue->Vehicles)
    if (all || take(model.Path.substr(model.Path.find('/') + 1))) models.push_back(&model);
  // Whatever is left is neither a table nor a car. This stops before the first table, so a
  // mistyped name doesn't cost a long drive; only the first such word is named.
  if (!words.empty()) {
    fmt::print(stderr, "The catalogue has no car \"{}\". Its names stand in content/vehicles/catalogue.json.\n",
               words[0]);
    return 1;
  }
  if (normal) PrintDriving(models, false);
  if (drift) PrintDriving(models, true);
  if (crash) PrintCrashes(models);
}
