#include "foundation/async_serializers.h"

#include <doctest/doctest.h>

#include "engine/math/vector.h"
#include "foundation/attributes.h"
#include "foundation/conditions.h"
#include "foundation/stack_pool.h"

using namespace UtilityScripts::Serializer;

namespace serializers_test {

struct Lap {
  CLASS(Lap, void)
  std::string Driver;
  bool Valid = true;
  std::vector<float> Times;
  std::map<int, std::string> Notes;
  std::optional<engine::Vec3> Crash;
  Drav::RangeValidationAttribute<int, 1, 10> Place = 1;
  std::unique_ptr<Kelto::ConditionSystem::ConditionBase> Condition;
};
DESCRIBE_AS(Lap, "TestLap") { FIELDS(Driver, Valid, Times, Notes, Crash, Place, Condition); }

Lap Sample() {
  return {"Ёж",
          false,
          {61.5f, -0.25f},
          {{3, "wet"}},
          engine::Vec3{1, 2, 3},
          7,
          Kelto::ConditionSystem::ConditionPrivilege(Drav::PrivilegeType::Premium, false).Clone()};
}

template <class T> T ResultOf(engine::Task<T> task) {
  REQUIRE(task.Done());
  return std::move(task).operator co_await().await_resume();
}

}  // namespace serializers_test

TEST_CASE("every serializer brings a record back whole, and refuses what is missing or damaged") {
  using namespace serializers_test;
  BinaryAsyncSerializer binary;
  JsonUtilityAsyncSerializer plain;
  JsonLibraryAsyncSerializer library;
  const Lap lap = Sample(), *none = nullptr;
  for (IAsyncSerializer* serializer : std::initializer_list<IAsyncSerializer*>{&binary, &plain, &library}) {
    std::string text = ResultOf(serializer->SerializeAsync(&lap));
    CHECK(engine::Save(ResultOf(serializer->DeserializeAsync<Lap>(text))) == engine::Save(lap));
    CHECK_THROWS_WITH(serializer->DeserializeAsync<Lap>(" \n"), serializer == &binary ? "serializedData" : "json");
    for (size_t length = 1; length < text.size(); ++length)
      CHECK_THROWS(serializer->DeserializeAsync<Lap>(text.substr(0, length)));
    // A class that exists, but may not stand there.
    size_t name = text.find("ConditionPrivilege");
    CHECK_THROWS(serializer->DeserializeAsync<Lap>(text.replace(name, 18, "ObjectPoolSystem  ")));
  }
  CHECK_THROWS_WITH(plain.SerializeAsync(none), "data");
  engine::Task<std::string> failed = binary.SerializeAsync(none);
  CHECK_THROWS_WITH(ResultOf(failed), "data");
  CHECK_THROWS(binary.DeserializeAsync<std::vector<int>>("B\xFF\xFF\xFF\x7F"));  // claims two billion numbers
  CHECK(ResultOf(plain.DeserializeAsync<Lap>("{}")).Valid);
  CHECK(!ResultOf(library.DeserializeAsync<Lap>("{}")).Valid);
}

TEST_CASE("a number outside its range is refused when it is read") {
  JsonUtilityAsyncSerializer json;
  CHECK_THROWS_WITH(json.DeserializeAsync<serializers_test::Lap>(R"({"Place":0})"),
                    doctest::Contains("wanted at least 1"));
  CHECK_THROWS_WITH(json.DeserializeAsync<serializers_test::Lap>(R"({"Place":11})"),
                    doctest::Contains("wanted at most 10"));
  CHECK_NOTHROW(json.DeserializeAsync<serializers_test::Lap>(R"({"Place":10})"));
}

TEST_CASE("the pool empties returned stacks, takes each only once, and keeps a limited number") {
  using Pool = Nox::Utility::StackPool<char>;
  Pool::Stack* first;
  {
    auto borrowed = Pool::Get(first);
    first->push_back('a');
  }
  CHECK_THROWS(Pool::Release(first));
  std::vector<Pool::Stack*> many(Pool::MostKept + 1);
  std::ranges::generate(many, [] { return Pool::Get(); });
  CHECK(many[0] == first);
  CHECK(first->empty());
  std::ranges::for_each(many, Pool::Release);
  CHECK(Pool::FreeCount() == Pool::MostKept);
}
