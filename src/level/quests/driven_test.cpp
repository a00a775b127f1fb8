// The town as a driver finds it: with pedals and wheel, along the routes that the radar shows.
#include <map>

#include "client/road_driver.h"
#include "engine/core/random.h"
#include "level/drift_tracker.h"
#include "level/interaction.h"
#include "level/lowrider/lowrider_controler.h"
#include "level/lowrider/lowrider_screens.h"
#include "level/navigation/navigation.h"
#include "level/quests/inter_quest_panel.h"
#include "level/quests/map_quest_points.h"
#include "level/quests/quest_guide.h"
#include "level/quests/quest_triggers.h"
#include "level/ui/testing.h"
#include "level/world/props.h"
#include "level/world/testing_traffic.h"
#include "level/world/triggers.h"
#include "vehicle/gameplay_events.h"
#include "vehicle/vehicle_resource_container.h"

namespace Drav::Testing {

namespace {

using namespace Kelto::QuestSystem;
using engine::Vec3;
using Driver = Scripted::RoadDriver;
using Done = Driver::Done;

constexpr const char* FirstCar = "8b08ad0bffb5493585a3e019ce2f62a7";
constexpr const char* FastCar = "5c03e8fa92d74b16ad6b14f97e20c58d";
constexpr Vec3 DriftRing{140, 0, 270}, DerbyYard{880, 0, 425};
const bool IsLongRun = std::getenv("KERBSIDE_TEST_LONG");

struct Trip : Town {
  Driver& Me = Driver::TakeOver(*Level->SelectedVehicle->CarController);
  engine::Town& Land = *engine::world.FindFirst<engine::Town>();
  MapQuestController& Offers = *engine::world.FindFirst<MapQuestController>();
  Kelto::InteractionSystem::InteractionController& Prompt =
      *EntryPoint::Get<Kelto::InteractionSystem::InteractionController>();

  explicit Trip(const char* car = FirstCar) : Town("scenes/town", car) {
    engine::random = engine::Random(5);
    StopTraffic();
  }
  void Wait(float seconds, const Done& done) {
    for (float passed = 0; passed < seconds && !done(); passed += 0.02f) engine::world.Frame(0.02);
  }
  // The middle of the street's right half, from its first point to its last.
  Driver::Line Along(std::string_view name) const {
    const auto& street = *std::ranges::find(Land.Plan().Streets, name, &engine::recipes::Street::Name);
    Driver::Line line;
    for (size_t i = 0; i < street.Line.size(); ++i) {
      engine::Vec2 p = street.Line[i] +
                       engine::Vec2{street.Along(i).y, -street.Along(i).x} * std::min(street.Halves[i] * 0.55f, 5.2f);
      line.push_back({p.x, street.Elevations[i], p.y});
    }
    return line;
  }
  bool Drift(const Done& done) {
    if (!Play(Me.DriveTo(DriftRing))) return false;
    Level->ToggleDriftMode();
    for (int attempt = 0; attempt < 6 && !done(); ++attempt) {
      Play(Me.DriftAround(DriftRing, 25, done));
      Play(Me.Stop());
      Wait(3, done);
      if (!done()) Play(Me.DriveTo(DriftRing));
    }
    Level->ToggleDriftMode();
    return done();
  }
  bool UseStation(std::string_view kind, const Done& done) {
    auto at = [](const engine::recipes::Place& place) { return Vec3{place.At.x, 0, place.At.y}; };
    auto stations = Land.Places(kind);
    Play(Me.DriveTo(
        at(std::ranges::min(stations, {}, [&](const auto& place) { return Distance(at(place), Me.Place()); }))));
    Play(Me.Stop());
    PlayerData::Money().Add(500, false);
    Prompt.Interact(true);
    Wait(10, done);
    return done();
  }
  // Prefers the props that the job has set up. A prop that the driver missed has its next turn later.
  bool KnockDown(const Done& done) {
    using Gameplay::Environment::DynamicProp;
    std::vector<DynamicProp*> props = engine::world.FindAll<DynamicProp>();
    std::map<DynamicProp*, float> missed;
    for (int tries = 0; tries < 40 && !done(); ++tries) {
      std::erase_if(props, [](DynamicProp* prop) { return prop->IsKnockDown; });
      DynamicProp* next = std::ranges::min(props, {}, [&](DynamicProp* prop) {
        bool isPutOut = prop->Object().GetInParents<QuestWorldActionResponseSet>();
        return Distance(prop->Object().Position(), Me.Place()) + (isPutOut ? 0 : 200) + missed[prop] * 40;
      });
      const Vec3 start = Me.Place();
      Play(Me.RunOver(next->Object().Position(), [&] { return done() || next->IsKnockDown; }));
      if (!next->IsKnockDown && Distance(start, Me.Place()) < 1) Play(Me.Wriggle());
      ++missed[next];
    }
    return done();
  }
  bool Crash(const Done& done) {
    for (int tries = 0; tries < 6 && !done(); ++tries) {
      const auto& house = std::ranges::min(Land.Layout().Houses, {}, [&](const auto& other) {
        return std::abs(Distance(Vec3{other.At.x, 0, other.At.y}, Me.Place()) - 60);
      });
      for (int frame = 0; frame < 600 && !done(); ++frame) {
        Me.Set(1, 0, std::clamp(Me.AngleTo({house.At.x, 0, house.At.y}) / 18, -1.f, 1.f), false);
        engine::world.Frame(0.02);
      }
      Play(Me.BackUp(Me.Place()));
    }
    return done();
  }
  bool Hop(const Done& done) {
    using namespace Gameplay::LowriderGame;
    auto& game = *EntryPoint::Get<LowriderControler>();
    Play(Me.Stop());
    game.StartGame();
    engine::world.Frame(0.02);
    engine::world.FindFirst<Gameplay::LowriderGame::UI::ViewportPanel>()->OpenTutorial(false);
    for (int frame = 0; frame < 6000 && !done(); ++frame) {
      engine::world.Frame(0.02);
      if (!game.Pending() || game.Pending()->Progress < 0.5f) continue;
      TypeItem type = game.Pending()->Type;
      game.Press(type == TypeItem::Left, type == TypeItem::Right, type == TypeItem::Up, type == TypeItem::Down);
    }
    game.EndGame();
    return done();
  }

  bool Reach(const SingleQuestConfig& goal, const Done& done) {
    switch (goal.MessageRule().ReceivingType()) {
      case QuestMessageType::ReachedPoint: return Play(Me.FollowRoute(MapQuestController::DESTINATION_UNIQUE_ID, done));
      case QuestMessageType::MaxSpeed: {
        const bool onQuay = !goal.MessageRule().GetMessageParameters().empty();
        Driver::Line avenue = Along(onQuay ? "Quay Drive" : "Long Avenue");
        Play(Me.DriveTo(avenue[8], done));
        Me.Nitro = true;
        Play(Me.Follow(avenue, 90, done, false));
        Me.Nitro = false;
        Play(Me.Stop());
        return done();
      }
      case QuestMessageType::Distance:
        return Play(Me.DriveTo(DerbyYard, done)) || Play(Me.DriveTo(DriftRing, done)) ||
               Play(Me.DriveTo(DerbyYard, done));
      case QuestMessageType::SurviveOnDerbyTotal:
        Wait(1.1f, done);  // until the way is shown
        Play(Me.FollowRoute(QuestGuide::DESTINATION_UNIQUE_ID, {}));
        Play(Me.Stop());
        Wait(float(goal.TargetValue()) + 2, done);
        return done();
      case QuestMessageType::Drift:
      case QuestMessageType::DriftTotal: return Drift(done);
      case QuestMessageType::PropKnockdown: return KnockDown(done);
      case QuestMessageType::TookDamage: return Crash(done);
      case QuestMessageType::RepairCar: return UseStation("repair", done);
      case QuestMessageType::Refual: return UseStation("gasoline", done);
      case QuestMessageType::Lowrider: return Hop(done);
      default: FAIL("the driver doesn't know how to reach this goal"); return false;
    }
  }

  void Work(MapQuestEntryPoint& ring) {
    MapQuestConfig& job = *ring.Config();
    INFO("the job " << job.UniqueID());
    for (engine::SceneObject* object = &ring.Object(); object; object = object->Parent())
      object->SetActive(true);  // the ring of an episode is off until the story comes to it
    Level->Repair(false, false, true, true);
    Wait(0.5f, [] { return false; });
    REQUIRE_MESSAGE(Play(Me.DriveTo(ring.Object().Position())),
                    "stuck on the way to it at " << Me.Place().x << ", " << Me.Place().z);
    Play(Me.Stop());
    REQUIRE(Prompt.IsInteractionActive());
    Prompt.Interact(true);
    Wait(1, [&] { return Offers.CurrentStartedQuest() == &job; });
    REQUIRE(Offers.CurrentStartedQuest() == &job);

    const double start = engine::loop.Time.Game;
    const float metres = Me.Metres;
    auto progress = [&] { return engine::world.FindFirst<QuestController>()->FindAnyQuestInstance(job.MultiQuest()); };
    while (Offers.CurrentStartedQuest()) {
      const SingleQuestConfig& goal = *progress()->CurrentGoalConfig();
      const std::string reached = progress()->ProgressCurrentValue();
      bool isDone =
          Reach(goal, [&] { return !Offers.CurrentStartedQuest() || progress()->ProgressCurrentValue() != reached; });
      REQUIRE_MESSAGE(isDone, goal.UniqueID() << " was given up at " << Me.Place().x << ", " << Me.Place().z);
    }
    MESSAGE(fmt::format("{:.0f} m in {:.0f} s", Me.Metres - metres, engine::loop.Time.Game - start));
    Play(Me.Stop());
    auto& bill = *engine::world.FindFirst<InterQuestPanel>();
    REQUIRE(bill.IsShown());
    const int money = PlayerData::Money().Get();
    bill.Close();
    Wait(0.5f, [] { return false; });
    CHECK(PlayerData::Money().Get() >= money + job.MultiQuest()->GetFinalReward());
  }
};

bool IsExpress(const MapQuestConfig& job) {
  return std::ranges::any_of(job.MultiQuest()->Quests(), [](const auto& goal) {
    return goal->MessageRule().ReceivingType() == QuestMessageType::MaxSpeed && goal->TargetValue() >= 150;
  });
}

}  // namespace

TEST_CASE("jobs can be driven from ring to pay: the express ones in a fast car, all others in the first") {
  const std::string chosen = std::getenv("KERBSIDE_TEST_JOB") ? std::getenv("KERBSIDE_TEST_JOB")
                             : IsLongRun                      ? ""
                                                              : "lantern hops";
  for (bool express : {false, true}) {
    Trip trip(express ? FastCar : FirstCar);
    for (auto* ring : engine::world.FindAll<MapQuestEntryPoint>(true))
      if (IsExpress(*ring->Config()) == express &&
          (chosen.empty() || chosen.find(ring->Config()->UniqueID()) != chosen.npos))
        trip.Work(*ring);
    if (!IsLongRun) break;
  }
}

TEST_CASE("the way to what stands in the yard leads past its sheds and stacks, and not through the derby") {
  Trip trip;
  const engine::Bounds derby = EntryPoint::Get<Gameplay::Environment::Environment>()->DerbyTrigger->Trigger->Bounds();
  auto& navigation = *engine::world.FindFirst<Gameplay::Navigation::NavigationManager>();
  for (const char* kind : {"derby", "gasoline", "repair"})
    for (const engine::recipes::Place& place : trip.Land.Places(kind)) {
      const Vec3 target{place.At.x, 0, place.At.y};
      if (Distance(target, DerbyYard) > 100) continue;
      CAPTURE(place.Name);
      auto way = navigation.FindPath({760, 0, 336}, target, true, true);
      REQUIRE(way.size() > 3);
      bool isInDerby = false;
      for (size_t i = 1; i < way.size(); ++i) {
        for (float share = 0; share < 1; share += 0.05f) isInDerby |= derby.Contains(Lerp(way[i - 1], way[i], share));
        engine::RayHit hit;
        const Vec3 from = way[i - 1] + Vec3{0, 2, 0}, step = way[i] - way[i - 1];
        CHECK_FALSE(engine::physics.Raycast(from, step, Length(step), hit));
      }
      CHECK(isInDerby == (place.Kind == "derby"));
    }
}

TEST_CASE("a long drift climbs through every multiplier, and all its points are told") {
  using Gameplay::Events::GameplayEvents;
  Trip trip;
  auto& tracker = trip.Level->GetOrAddDriftTracker();
  std::map<int, float> seconds;  // at each multiplier
  int starts = 0, ends = 0, best = 0;
  float points = 0;
  engine::Connections listening;
  listening += GameplayEvents::OnStartDrift.Add([&] { ++starts; });
  listening += GameplayEvents::OnEndDrift.Add([&] { ++ends; });
  listening += GameplayEvents::OnDriftAddScore.Add([&](float more) { points += more; });
  listening += GameplayEvents::OnLeaderboardDriftScore.Add([&](int score) { best = score; });
  trip.Level->ToggleDriftMode();
  // The driver's circles wander, and now and then end at a lamp post. Then he begins anew from another place.
  for (int attempt = 0; attempt < 8 && seconds[5] <= 2; ++attempt) {
    trip.Level->VehicleMoveTo(DriftRing + Vec3{-15 + 2.f * float(attempt), 0.5f, -15}, {});
    Play(trip.Me.DriftAround(DriftRing, 30, [&] {
      if (tracker.IsDriftingTime) seconds[tracker.CurrentMultiplier] += 0.02f;
      return seconds[5] > 2;
    }));
    Play(trip.Me.Stop());
    trip.Wait(4, [&] { return !tracker.IsDriftingTime; });
  }
  for (int multiplier = 1; multiplier <= 5; ++multiplier) {
    MESSAGE(fmt::format("x{} for {:.1f} s", multiplier, seconds[multiplier]));
    CHECK(seconds[multiplier] > 2);
  }
  CHECK(starts > 0);
  CHECK(ends == starts);
  CHECK(points == doctest::Approx(tracker.TotalScore).epsilon(0.01));
  CHECK(best == int(tracker.BestScore));
}

TEST_CASE("cars stop, hold and start on the steepest piece of street") {
  std::vector<std::string> cars = {FirstCar};
  for (size_t i = 0; i < cars.size(); ++i) {
    CAPTURE(cars[i]);
    Trip trip(cars[i].c_str());
    for (const auto& car : trip.Level->VehicleContainer->Vehicles)
      if (IsLongRun && i == 0 && car.id != FirstCar) cars.push_back(car.id);
    Vec3 low, high;
    for (const auto& street : trip.Land.Plan().Streets) {
      Driver::Line line = trip.Along(street.Name);
      for (size_t k = 0; k + 3 < line.size(); ++k)
        if (std::abs(line[k + 3].y - line[k].y) > high.y - low.y)
          std::tie(low, high) =
              std::minmax(line[k], line[k + 3], [](const Vec3& a, const Vec3& b) { return a.y < b.y; });
    }
    trip.Level->VehicleMoveTo(low + Vec3{0, 0.5f, 0}, engine::Quat::Look(high - low));
    trip.Me.Set(0, 0, 0, true);
    Play(2);
    const Vec3 stands = trip.Me.Place();
    Play(5);
    CHECK(Distance(trip.Me.Place(), stands) < 0.5f);
    trip.Me.Set(1, 0, 0, false);
    trip.Wait(6, [&] { return trip.Me.Place().y > stands.y + 1; });
    CHECK(trip.Me.Place().y > stands.y + 1);
  }
}

}  // namespace Drav::Testing
