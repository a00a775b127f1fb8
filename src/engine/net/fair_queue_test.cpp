#include "engine/net/fair_queue.h"

#include <doctest/doctest.h>
#include <fmt/format.h>

using engine::FairQueue;

// Takes turns until nothing may begin, and says whose they were. Each work says what it costs.
static std::string Served(FairQueue<double>& queue, int most = 100) {
  std::string served;
  for (int i = 0; i < most; ++i) {
    const auto turn = queue.Next();
    if (!turn) break;
    served += fmt::format("{}{}:{} ", turn->Address, turn->Connection, turn->What);
    queue.Done(*turn, turn->What);
  }
  return served;
}

TEST_CASE("a flood delays only itself") {
  FairQueue<double> queue;
  for (uint64_t connection = 1; connection <= 3; ++connection)
    for (double cost : {5, 6}) queue.Add("flood", connection, cost);
  CHECK(Served(queue, 2) == "flood1:5 flood2:5 ");

  // A newcomer pays for nothing that was before him, and has no turns saved up.
  for (double cost : {1, 2, 3}) queue.Add("ann", 7, cost);
  queue.Add("flood", 8, 1);
  CHECK(Served(queue) == "ann7:1 ann7:2 ann7:3 flood3:5 flood8:1 flood1:6 flood2:6 flood3:6 ");
  queue.Add("flood", 1, 4);
  queue.Add("ann", 7, 4);
  queue.Add("flood", 1, 1);
  CHECK(Served(queue) == "flood1:4 ann7:4 flood1:1 ");
}

TEST_CASE("the work of ended connections is done, but doesn't pile up") {
  FairQueue<double> queue;
  for (uint64_t connection = 1; connection <= 257; ++connection) {
    queue.Add("ann", connection, 1);
    queue.End("ann", connection, 2);
  }
  const std::string served = Served(queue, 1000);
  CHECK(served.find("ann256:1 ann257:2 ") != served.npos);
  CHECK(served.ends_with("ann256:2 "));
}

TEST_CASE("some work of one address may run at once, but none of one connection") {
  FairQueue<double> queue(2);
  for (double what : {1, 2}) queue.Add("flood", 1, what);
  const auto first = queue.Next();
  CHECK(!queue.Next());
  for (uint64_t connection : {2, 3}) queue.Add("flood", connection, 3);
  const auto second = queue.Next();
  CHECK(second->Connection == 2);
  CHECK(!queue.Next());
  queue.Add("ann", 4, 1);
  CHECK(queue.Next()->Address == "ann");
  queue.Done(*second, 1);
  const auto third = queue.Next();
  CHECK(third->Connection == 3);
  queue.Done(*first, 1);
  CHECK(queue.Next()->What == 2);
  CHECK(!queue.Next());
}
