/*
 * Exercises two kinds of pools, the reusable row list and the timers against a live world.
 * Template pools need an explicit return and hand out the copy that was returned first; the pool
 * system takes the first copy in its list that is switched off. The checks within a case build on
 * each other, so their order matters. Each case ends with world.Quit, so that objects, pools and
 * timers don't reach into the next.
 */
#include <doctest/doctest.h>

#include "foundation/helpers.h"
#include "foundation/object_pool_system.h"
#include "foundation/template_pools.h"
#include "foundation/timers.h"

using namespace engine;
using namespace Drav;
using Kelto::Utils::ObjectPoolManager;

namespace {
// A minimal row: the rebuild callbacks write Number, which shows which element landed in which
// row.
class PoolRow : public Component {
  CLASS(PoolRow, Component)
 public:
  int Number = 0;
};
DESCRIBE(PoolRow) { FIELD(Number); }
}  // namespace

TEST_CASE("template pools hand out the copy that waited longest") {
  SceneObject& card = world.Create("card");
  SceneObject& list = world.Create("list");
  SceneObject& first = ObjectPoolManager::Get(card, &list);
  SceneObject& second = ObjectPoolManager::Get(card, &list);
  CHECK(first.Parent() == &list);
  CHECK(ObjectPoolManager::GetTotalCount(card) == 2);
  ObjectPoolManager::ReturnObject(&second);
  ObjectPoolManager::ReturnObject(&first);
  // Returned a second time on purpose: the active count must not fall below 0, and the copy must
  // not be queued twice.
  ObjectPoolManager::ReturnObject(&first);
  CHECK(ObjectPoolManager::GetActiveCount(card) == 0);
  CHECK(first.Parent()->Name == "Pool_card");
  // second was returned before first, so it has waited longer.
  CHECK(&ObjectPoolManager::Get(card, &list) == &second);

  // first is waiting in the pool at this moment, so the next Get has to pass over it and make a
  // new copy. The total of 2 is second plus that new one.
  world.Destroy(&first);  // by somebody who didn't know
  CHECK(ObjectPoolManager::Get(card).Active());
  CHECK(ObjectPoolManager::GetTotalCount(card) == 2);
  LogCapture log;
  // The template itself never came out of a pool, so it lacks the component that ReturnObject
  // looks for.
  ObjectPoolManager::ReturnObject(&card);
  CHECK(log.Contains("Object card does not have ObjectPoolItem Component!!!"));
  ObjectPoolManager::ClearPool(card);
  // Both living copies, second and the replacement for first, are still handed out.
  CHECK(log.Contains("Destroying pool for card with 2 Active Objects!!!"));
  CHECK(ObjectPoolManager::GetTotalCount(card) == 0);
  world.Quit();
}

TEST_CASE("the pool system reuses copies that are switched off") {
  SceneObject& marker = world.Create("marker");
  SceneObject& coin = world.Create("coin");
  SceneObject& map = world.Create("map");
  SceneObject& copy = ObjectPoolSystem::Instantiate(marker);
  CHECK(copy.Parent()->Name == "New Pool_0 - [marker]");
  CHECK(ObjectPoolSystem::Instantiate(coin).Parent()->Name == "New Pool_1 - [coin]");
  copy.SetParent(&map);
  copy.SetPosition({1, 2, 3});
  ObjectPoolSystem::Disable(&copy);
  // Moving the copy under map didn't take it out of its pool; it is the first one switched off
  // there, so it comes back with its new parent.
  CHECK(&ObjectPoolSystem::Instantiate(marker) == &copy);  // where it was left
  CHECK(copy.Parent() == &map);
  CHECK(copy.Position() == Vec3::Zero);
  SceneObject& onMap = ObjectPoolSystem::Instantiate(marker, &map);
  // The pool of copy was made under another parent, so asking for map opens a second pool,
  // although copy itself is a child of map by now.
  CHECK(&onMap != &copy);
  CHECK(onMap.Parent() == &map);
  onMap.SetActive(false);
  ObjectPoolSystem::Create(marker, &map, 5);
  // Five from the pool, where onMap already counts as one and four are added, plus copy, which was
  // moved here by hand.
  CHECK(map.ChildCount() == 6);
  CHECK(&ObjectPoolSystem::Instantiate(marker, &map) == &onMap);

  PoolRow& row = world.Create("row").Add<PoolRow>();
  SceneObject* older = ObjectPoolSystem::Instantiate(row).Object().Parent();
  SceneObject* own = ObjectPoolSystem::CreateNewPoolAndReturnFirst(row, nullptr, 3).Object().Parent();
  // The three copies are made ahead and the first of them is handed out, so no fourth appears.
  CHECK(own->ChildCount() == 3);
  // The row in the older pool is still in use, so this makes another one there; the newer pool
  // isn't touched, though it has two free.
  CHECK(ObjectPoolSystem::Instantiate(row).Object().Parent() == older);
  CHECK(ObjectPoolSystem::Instance().Object().Name == "Drav.ObjectPoolSystem");
  world.Quit();
}

TEST_CASE("rows are reused, in order") {
  PoolRow& protoform = world.Create("row").Add<PoolRow>();
  SceneObject& parent = world.Create("list");
  RowList<PoolRow> rows(protoform, parent);
  rows.Rebuild(std::vector{5, 6, 7}, [](PoolRow& row, int number) { row.Number = number; });
  PoolRow* first = rows[0];
  rows.Rebuild(std::vector{8, 9}, [](PoolRow& row, int number, int index) { row.Number = number + index; });
  CHECK(rows[0] == first);
  // The second element is 9 and its index 1, which makes 10.
  CHECK(rows[1]->Number == 10);
  CHECK(rows.Size() == 2);
  // The third row is switched off and kept for a longer list, not destroyed.
  CHECK(parent.ChildCount() == 3);
  CHECK(!parent.Children()[2]->Active());
  world.Destroy(&first->Object());
  // The row list still knew the destroyed row and has to replace it to reach three again.
  rows.Rebuild(std::vector{1, 2, 3}, [](PoolRow& row, int number) { row.Number = number; });
  CHECK(rows.Size() == 3);
  rows.Clear();
  CHECK(rows.Size() == 0);
  world.Quit();
}

TEST_CASE("timers count, pause and end once") {
  PoolRow& owner = world.Create("owner").Add<PoolRow>();
  std::string told;
  TimerSteprun timer(&owner, 5);
  timer.OnTimerStart.Add([&](int id) { told += "start" + std::to_string(id) + " "; });
  timer.OnChangeSeconds.Add([&](int, int left) { told += std::to_string(left) + " "; });
  timer.OnTimerEnd.Add([&](int) { told += "end "; });
  timer.OnTimerStop.Add([&](int) { told += "stop "; });
  auto pass = [](float seconds) {
    // Runs the world in quarter seconds: 1.5 gives six frames. The small margin keeps rounding
    // from adding one more.
    for (float t = 0; t < seconds - 0.01f; t += 0.25f) world.Frame(0.25);
  };
  timer.Start(0);
  // The 5 is the timer's id. A duration of 0 ends at once, without a report of seconds.
  CHECK(told == "start5 end ");
  told.clear();
  timer.Start(3);
  // A timer that is running ignores another Start: below there is one "start5", and the count goes
  // on from 3, not from 9.
  timer.Start(9);
  pass(1.5f);
  timer.Pause();
  pass(3);
  CHECK(told == "start5 2 ");
  timer.Resume();
  pass(0.25f);
  CHECK(told == "start5 2 1 ");
  pass(2);
  CHECK(told == "start5 2 1 0 end ");
  told.clear();
  timer.Restart();
  timer.Stop(false);
  CHECK(told == "start5 stop ");
  // Restart took the three seconds of the accepted Start again, and Stop(false) gave a stop but no
  // end.
  CHECK(timer.CurrentSeconds() == 3);

  TimerSteprunMilliseconds quick(&owner);
  int ends = 0;
  quick.OnTimerEnd.Add([&](int) { ++ends; });
  quick.Start(600);
  pass(2);
  CHECK(ends == 1);

  TimerSteprunDateTime date(&owner, "offer");
  std::string days;
  date.OnChanged.Add([&](int left) { days += std::to_string(left); });
  date.OnEnd.Add([&](const std::string& id) { days += id; });
  date.Start(DateTime::UtcNow().ToUnix() + 3);
  pass(3.5f);
  // The end is a whole Unix second, while the clock may stand anywhere within one, so the count
  // may begin at 3 or at 2.
  CHECK((days == "321offer" || days == "21offer"));

  bool called = false;
  InvokeDelay::Delay(&owner, [&] { called = true; }, 1);
  // Had Stop no effect, this would set called back to false within the three seconds below.
  InvokeDelay::Delay(&owner, [&] { called = false; }, 2).Stop();
  pass(3);
  CHECK(called);
  world.Quit();
}
