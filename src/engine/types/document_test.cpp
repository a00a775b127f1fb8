/*
 * Checks the JSON parser and writer and the saving and loading of described values, mostly by
 * comparing exact texts and messages. The first two cases use JsonValue, ParseJson and WriteJson
 * alone, with good, damaged and random input. The others use the types in garage_documents, whose
 * fields cover enumerations, lists, maps, an optional, raw JSON and an owned polymorphic value.
 * They pin down what each format leaves out and that a failed Load keeps the old value.
 */
#include "engine/types/document.h"

#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/types/stored_name.h"

using namespace engine;

TEST_CASE("JSON keeps numbers, order and places") {
  // 9007199254740993 is 2^53 + 1, which a double can't hold, so it shows that whole numbers are
  // kept as integers. The text mixes escapes, a surrogate pair and comment signs that must remain
  // text.
  auto value = ParseJson(R"({ // a comment
    "whole": 9007199254740993, "part": 0.1, "wide": 1e3, "text": "\u0416\ud83d\ude80\n/*no*/",
    "list": [1, true, null, [], {},],   /* and
    another */ "last": -5 })");
  REQUIRE(value);
  CHECK((*value)["whole"].AsInteger() == 9007199254740993);
  CHECK((*value)["text"].AsString() == "Ж🚀\n/*no*/");
  CHECK((*value)["last"].Line == 4);
  CHECK((*value)["missing"]["deeper"].AsString() == "");
  CHECK(WriteJson(*value) == R"({"whole":9007199254740993,"part":0.1,"wide":1000.0,"text":"Ж🚀\n/*no*/",)"
                             R"("list":[1,true,null,[],{}],"last":-5})");
  CHECK(ParseJson(WriteJson(*value, true)) == value);
  // Simply widened to a double, 0.1f would be written as 0.10000000149011612.
  CHECK(WriteJson(JsonValue(0.1f)) == "0.1");
  // Too small a number becomes zero, while one that is too large, such as 1e999 below, is an
  // error.
  CHECK(ParseJson("123e-10000000") == JsonValue(0.0));

  JsonValue built;
  built.Set("user").Set("name", "Ann");
  built.Set("tags").Add("a");
  // Looking up a missing key must not add a member.
  built["none"];
  CHECK(WriteJson(built) == R"({"user":{"name":"Ann"},"tags":["a"]})");
}

TEST_CASE("damaged JSON is refused with its line") {
  const char* cases[][2] = {
      {"{ \"a\": 1,\n \"b\": [1, 2 }", "line 2: '}' closes the '[' of line 2"},
      {"{ \"a\": 1\n \"b\": 2 }", "line 2: a comma is missing"},
      {"{ \"a\": \"x\ny\" }", "line 1: a text must end on its line"},
      {"{ \"a\": \"x", "line 1: a text has no end"},
      {"{ \"a\": 1 } x", "line 1: something follows the end"},
      {"{ \"a\": [1,", "line 1: the '[' of line 1 is not closed"},
      {"", "line 1: something is missing at the end"},
      {"\n[\"\xC0\xAF\"]", "line 2: this is not UTF-8"},
      {"[\"\xF4\x90\x80\x80\"]", "line 1: this is not UTF-8"},
      {"[\"\xF9\x80\x80\x80\"]", "line 1: this is not UTF-8"},  // its last bits alone would be a character
      {"[1e999]", "line 1: a number is too large"},
      {"[nan]", "line 1: unexpected 'n'"},
  };
  for (auto& [text, wanted] : cases) {
    Problem problem;
    CHECK(!ParseJson(text, &problem));
    CHECK(problem.Text() == wanted);
  }
  // So many brackets must end at the parser's nesting limit, not exhaust the stack.
  CHECK(!ParseJson(std::string(100000, '[')));

  // Whatever is done to a text, the parser neither crashes nor reads beyond it.
  Random dice(7);
  const std::string good = R"({"a":[1,-2.5e3,"x\u00e9\ud83d\ude80",{"b":null}],"c":true /*x*/}//)";
  // Each round cuts the text at a random length and overwrites a few characters. The fixed seed
  // makes a failure repeatable.
  for (int i = 0; i < 20000; ++i) {
    std::string text = good.substr(0, size_t(dice.Range(0, int(good.size()) + 1)));
    for (int k = dice.Range(0, 4); k > 0 && !text.empty(); --k) dice.Pick(text) = char(dice.Range(0, 256));
    std::vector<char> exact(text.begin(), text.end());  // a sanitizer sees the first byte behind it
    ParseJson({exact.data(), exact.size()});
  }
}

namespace garage_documents {

// The gap before Gas shows that values, not positions in the list of names, are saved.
enum class Fuel { None, Petrol, Gas = 4 };
ENUM(Fuel, None, Petrol, Gas)

struct Reward {
  CLASS(Reward, void)
  virtual ~Reward() = default;
  int Amount = 1;
};
struct CarReward : Reward {
  CLASS(CarReward, Reward)
  std::string Car;
};
struct Part {
  CLASS(Part, void)
  std::string Id;
  // A default other than zero makes Omit::Zeros and Omit::Defaults give different texts.
  float Wear = 0.5f;
};
struct Garage {
  CLASS(Garage, void)
  int m_Money = 100;
  bool Open = true;
  Fuel Kind = Fuel::Petrol, Named = Fuel::None;
  std::vector<Part> Parts;
  std::map<Fuel, float> Tanks;
  std::map<int, std::string> Places;
  std::unique_ptr<Reward> Next;
  std::optional<int64_t> Until;
  JsonValue Extra;
};
DESCRIBE(Reward) { FIELD(Amount).As("a"); }
DESCRIBE(CarReward) {
  STORED_AS("Prizes.Car");
  FIELD(Car).As("c");
}
DESCRIBE(Part) {
  // The stored name lets "Part, Kerbside" be found, so that the case below is refused for not
  // being a Reward and not for being unknown.
  STORED_AS("Part");
  FIELDS(Id, Wear);
}
DESCRIBE(Garage) {
  // Without As the short name is "Money", the member's name without its m_.
  FIELD(m_Money);
  FIELD(Open).As("o");
  FIELD(Kind).As("k");
  FIELD(Named).As("n").ByName();
  FIELD(Parts).As("p");
  FIELD(Tanks).As("t");
  FIELD(Places).As("pl");
  FIELD(Next).As("nx");
  FIELD(Until).As("u");
  FIELD(Extra).As("x");
}

}  // namespace garage_documents

TEST_CASE("documents in their three forms") {
  using namespace garage_documents;
  Garage garage;
  // These three are defaults but not zero, so Omit::Zeros writes them and Omit::Defaults doesn't.
  CHECK(Save(garage) == R"({"Money":100,"o":true,"k":1})");
  CHECK(Save(garage, {Omit::Defaults}) == "{}");
  CHECK(Save(garage, PlainFormat) ==
        R"({"Money":100,"o":true,"k":1,"n":"None","p":[],"t":{},"pl":{},"nx":null,"u":null,"x":null})");

  garage.m_Money = 0;
  garage.Open = false;
  garage.Named = Fuel::Gas;
  garage.Parts.resize(2);
  garage.Parts[1] = {"wheel", 0};
  garage.Tanks[Fuel::Gas] = 2;
  garage.Places[-3] = "yard";
  auto car = std::make_unique<CarReward>();
  car->Car = "taxi";
  garage.Next = std::move(car);
  garage.Until = 5000000000;
  garage.Extra.Set("free").Add(1.5);
  std::string text = Save(garage);
  // Money and "o" are now zero and left out. The first part is new and keeps its Wear of 0.5,
  // while the second has 0 and shows only its Id.
  CHECK(text == R"({"k":1,"n":"Gas","p":[{"Wear":0.5},{"Id":"wheel"}],"t":{"Gas":2.0},"pl":{"-3":"yard"},)"
                R"("nx":{"$type":"Prizes.Car, Kerbside","a":1,"c":"taxi"},"u":5000000000,)"
                R"("x":{"free":[1.5]}})");

  Garage other;
  REQUIRE(Load(other, text));
  CHECK(Save(other) == text);
  CHECK(other.m_Money == 0);  // absent: zero, though a new garage has 100
  // "MONEY" matches only when case is ignored, and the unknown member is skipped.
  REQUIRE(Load(other, R"({"MONEY":7,"unknown":[1]})", {Omit::Defaults}));
  CHECK(other.m_Money == 7);
  // `other` had Open false. Load starts from a new Garage, and Omit::Defaults leaves its absent
  // fields alone, so it is true again.
  CHECK(other.Open);

  std::vector<Part> parts;
  REQUIRE(Load(parts, R"([{"Id":5,"Wear":1}])"));
  CHECK(Save(parts, PlainFormat) == R"([{"Id":"5","Wear":1.0}])");
}

TEST_CASE("a damaged document changes nothing and is named with its place") {
  using namespace garage_documents;
  const char* cases[][2] = {
      {"{\"Money\":1,\n\"o\":1}", "can't read garage.json:2: o: wanted true or false, found 1"},
      {"{\"Money\":1,\"p\":[{\"Wear\":\"x\"}]}", "can't read garage.json:1: Wear: wanted a number, found \"x\""},
      {"{\"Money\":5000000000}", "can't read garage.json:1: Money: 5000000000 is out of range"},
      {"{\"nx\":{\"$type\":\"Part, Kerbside\"}}", "can't read garage.json:1: nx: 'Part, Kerbside' is no Reward"},
      {"{\"Money\":1", "can't read garage.json:1: the '{' of line 1 is not closed"},
      {"[]", "can't read garage.json:1: wanted a record, found []"},
  };
  Garage garage;
  garage.m_Money = 42;
  for (auto& [text, wanted] : cases) {
    // A new capture for each case, so that Lines holds the messages of this one only.
    LogCapture log;
    CHECK(!Load(garage, text, SharedFormat, "garage.json"));
    // Several texts hold a good Money of 1 before the fault, so 42 proves that nothing was copied.
    CHECK(garage.m_Money == 42);
    REQUIRE(log.Lines.size() == 1);
    CHECK(log.Lines[0] == wanted);
  }
}
