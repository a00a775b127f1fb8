/*
 * Checks the player's balances, tuning, prices, upgrades and single values, and after them the
 * account token, constants, decals and other stores. Cases with PlayerFixture run on a fresh store
 * in memory and also look at its raw keys and texts, so they pin the save format as well as the
 * results. A change that breaks those comparisons would also make existing saves unreadable in
 * that place. The cases without the fixture build what they need themselves, and those that
 * replace the clock or the draft flag put it back.
 */
#include "data/player_data.h"

#include <doctest/doctest.h>

#include "data/game_data.h"
#include "data/local_account.h"
#include "data/other_save_providers.h"
#include "data/text_save_provider.h"
#include "data/tuning_fields.h"
#include "data/vehicle_configuration_base.h"
#include "engine/platform/preferences.h"
#include "engine/text/format.h"
#include "engine/types/document.h"
#include "foundation/clock.h"
#include "foundation/game_events.h"
#include "foundation/json_packer.h"
#include "records/decal_catalogue.h"
#include "records/decal_data_utility.h"
#include "records/number_plates.h"
#include "records/save_keys.h"
#include "records/text_formats.h"
#include "testing/folder.h"

using namespace Drav::Data;
namespace GameConstants = Drav::GameConstants;
using Drav::SceneMode;
using Drav::UpgradeType;
using Drav::VehicleManagment::NumberPlateType;
using Drav::VehicleManagment::VehicleTuningData;
using Kelto::LiveryCreatorSystem::DecalData;
using Kelto::LiveryCreatorSystem::DecalDataUtility;

namespace {

// Puts a store in memory in the place of the current save for one case. Car refers to Tuning and
// Start and doesn't copy them, so a case can still change both after the constructor has run.
struct PlayerFixture {
  std::shared_ptr<MemorySaveProvider> Saves = std::make_shared<MemorySaveProvider>();
  engine::LogCapture Log;
  VehicleConfigurationBase Car;
  VehicleTuningConfiguration Tuning;
  VehicleTiningDefaultConfig Start;

  PlayerFixture() {
    GameData::UseForTests(Saves);
    Car.Id = "car";
    Car.TuningConfig = Tuning;
    Car.TuningDeafaultConfig = Start;
    // The tuning case sets every index to 1, so each of these lists needs at least two entries.
    Tuning.Wheels.resize(3);
    Tuning.Spoilers.resize(3);
    Tuning.BeepClips.resize(2);
  }
  // Takes the store away again, so that the next case doesn't meet this one's values.
  ~PlayerFixture() { GameData::UseForTests(nullptr); }
};

// Knows every decal but 99, which gives a case one id that must be dropped.
struct TestCatalogue : engine::Component, Kelto::LiveryCreatorSystem::IDecalCatalogue {
  CLASS(TestCatalogue, engine::Component)
  bool HasDecal(int32_t decalID) const override { return decalID != 99; }
};
DESCRIBE(TestCatalogue) {}

}  // namespace

// calls collects the callbacks in the order they run, so one comparison shows which of them ran
// and that the balance is reported before the amount.
TEST_CASE_FIXTURE(PlayerFixture, "currencies") {
  std::string calls;
  PlayerCurrency money("money", 500, [&](int balance) { calls += "balance " + std::to_string(balance) + "; "; });
  money.OnAdd.Add([&](int value) { calls += "add " + std::to_string(value) + "; "; });
  money.OnEarn.Add([&](int value) { calls += "earn " + std::to_string(value) + "; "; });
  money.OnSpend.Add([&](int value) { calls += "spend " + std::to_string(value) + "; "; });
  CHECK(Saves->Values["money"] == "500");  // saved at once, so that a later default doesn't change it
  // None of these five may write or report anything: amounts below 1, a negative balance, and 501
  // when there are 500.
  money.Add(0, true);
  money.Add(-5, true);
  money.Set(-1);
  CHECK_FALSE(money.TrySpend(0));
  CHECK_FALSE(money.TrySpend(501));
  CHECK(calls == "");
  // 500 and 10 make 510, and spending exactly all of it is allowed and leaves 0.
  money.Add(10, true);
  CHECK(money.TrySpend(510));
  CHECK(calls == "balance 510; add 10; earn 10; balance 0; spend 510; ");
  // One more than the largest int has to stay there and not turn negative.
  money.Set(INT32_MAX);
  money.Add(1, false);
  CHECK(money.Get() == INT32_MAX);
  CHECK(money.EnoughValue(INT32_MAX));
}

TEST_CASE_FIXTURE(PlayerFixture, "a car's tuning is read as it was written, and repaired") {
  // Nothing is saved for the car yet, so these values come from Start. A color index of -1 is
  // valid and survives the repair.
  VehicleTuningData fresh = PlayerData::GetTuningData(Car);
  CHECK(fresh.ColorBodyIndex == -1);
  CHECK(fresh.PlateNumber == "auto");
  CHECK(fresh.PlateType == NumberPlateType::Simple);
  CHECK(fresh.ColorWindowSaturation == 1.16f);

  Start.MaxWindowColorSaturation = Start.MaxWheelSize = Start.MaxVehicleHeight = 20;  // allows the values below
  VehicleTuningData tuned = fresh;
  int index = 0;
  // Indices become 1, which fits the short lists. Floats become 1.1, 2.1, 3.1 and so on, all
  // different, so two fields that shared a key would be noticed. Texts and the plate type match
  // neither branch and are set by hand below.
  EachTuningField([&](const TuningKeys&, auto value, auto) {
    using Value = std::remove_reference_t<decltype(tuned.*value)>;
    if constexpr (std::is_same_v<Value, int32_t>) tuned.*value = 1;
    if constexpr (std::is_same_v<Value, float>) tuned.*value = 0.1f + float(++index);
  });
  // Letters outside ASCII and spaces have to come back unchanged.
  tuned.PlateNumber = "К 042 МН";
  tuned.PlateType = NumberPlateType::Square;
  tuned.Decals = {DecalData{.decalID = 3, .uvPosX = 0.5f, .scale = 1, .r = 255, .a = 255}};
  PlayerData::SetTuningData("car", tuned);
  CHECK(PlayerData::GetTuningData(Car) == tuned);
  CHECK(Saves->Values["WheelIndexcar"] == "1");
  CHECK(Saves->Values["PlateTypecar"] == "4");
  // Fields left at their defaults, such as g and b, don't appear in the text.
  CHECK(Saves->Values["vehicle_livery_decalscar"] == R"([{"id":3,"uvX":0.5,"s":1.0,"r":255,"a":255}])");
  tuned.Decals.clear();
  PlayerData::SetTuningData("car", tuned);
  CHECK_FALSE(Saves->HasKey("vehicle_livery_decalscar"));

  // A broken list must not stop the car from loading: it gives no decals and a message in the log,
  // and the text survives under the second key.
  Saves->Values["vehicle_livery_decalscar"] = "[{";
  CHECK(PlayerData::GetTuningData(Car).Decals.empty());
  CHECK(Log.Contains("Error Deserialize Decals from Json: "));
  CHECK(Saves->Values["vehicle_livery_decalscar_damaged"] == "[{");
}

// Calls TryFix directly, without going through the save.
TEST_CASE_FIXTURE(PlayerFixture, "tuning values that a car doesn't offer are replaced") {
  // Index 5 is beyond three colors and the default 1 fits, so 1 is the result.
  Tuning.BodyColors.resize(3);
  Start.DefaultBodyColorIndex = 1;
  // The default 7 doesn't fit three wheels either, so -2 ends at 0, although the log line names
  // the default.
  Start.DefaultWheelIndex = 7;
  // With an empty list there is nothing to check the default against, so it is taken as it is and
  // 2 becomes 4.
  Tuning.Spoilers.clear();
  Start.DefaultSpoilerIndex = 4;
  VehicleTuningData data;
  data.ColorBodyIndex = 5;
  data.WheelIndex = -2;
  data.SpoilerIndex = 2;
  // A size below the range is raised to the minimum. NAN is neither below nor above a limit, so
  // the angle goes to its default.
  data.WheelSizeFront = 0;
  data.WheelAngleRear = NAN;
  data.PlateArea = "REMOVED";
  for (int id : {3, 99, 4}) data.Decals.push_back({.decalID = id});
  // TryFix isn't handed a catalogue, so one has to be in the world for the decals to be checked.
  // Quit then removes it before the next cases.
  engine::world.Create().Add<TestCatalogue>();
  data.TryFix(&Car);
  engine::world.Quit();
  CHECK(data.ColorBodyIndex == 1);
  CHECK(data.WheelIndex == 0);
  CHECK(data.SpoilerIndex == 4);
  CHECK(data.WheelSizeFront == Start.MinWheelSize);
  CHECK(data.WheelAngleRear == Start.DefaultWheelAngle);
  CHECK(data.PlateType == NumberPlateType::None);
  // REQUIRE ends the case if the size is wrong, so the index 1 below is valid. The decals that
  // stay keep their order.
  REQUIRE(data.Decals.size() == 2);
  CHECK(data.Decals[1].decalID == 4);
  // The lower bound is -1 because that index is valid too; 2 is the last of three entries.
  CHECK(Log.Contains("BodyColor: Index 5 is Out of Bounds [-1, 2]!!! Reset to default 1"));
  CHECK(Log.Contains("Disks: Index -2 is Out of Bounds [-1, 2]!!! Reset to default 7"));
  CHECK(Log.Contains("Decal ID 99 not Found"));
  data.TryFix(nullptr);
  CHECK(Log.Contains("Vehicle Configuration is Null!!!"));
}

TEST_CASE_FIXTURE(PlayerFixture, "prices and unlock rules of tuning elements") {
  VehicleTuningConfiguration prices;
  // The price 1 and Free of these two don't count while their OverrideUnlockLogic is off. No
  // listed entry overrides them yet either, so the general price and unlock type of body colors
  // apply.
  ColorTuningData red(1, {1, 0, 0}, TuningUnlockType::Free), glass(1, {1, 0, 0, 0.5f}, TuningUnlockType::Free);
  CHECK(prices.GetPrice(red, TuningType::BodyColor) == 5000);
  CHECK(prices.GetTuningUnlockType(red, TuningType::BodyColor) == TuningUnlockType::BuyByMoney);
  // This listed entry has the same color as red, so once it overrides, its price and clan level
  // hold for red. glass has alpha 0.5, which is enough not to match.
  ColorTuningData& listed = prices.BodyColors[2];
  listed.OverrideUnlockLogic = true;
  listed.Price = 77;
  listed.UnlockType = TuningUnlockType::ClanLevel;
  listed.ClanLevelRequirement = 4;
  CHECK(prices.GetPrice(red, TuningType::BodyColor) == 77);
  CHECK(prices.GetClanLevelRequirement(red, TuningType::BodyColor) == 4);
  CHECK(prices.GetPrice(glass, TuningType::BodyColor) == 5000);
  // The copy in front doesn't override, so the price falls back to 5000 although the entry with 77
  // is still in the list.
  prices.BodyColors.insert(prices.BodyColors.begin(), red);  // only the first red one counts
  CHECK(prices.GetPrice(red, TuningType::BodyColor) == 5000);
  // The element's own override comes before the list, so now its price of 1 counts.
  red.OverrideUnlockLogic = true;
  CHECK(prices.GetPrice(red, TuningType::BodyColor) == 1);
  CHECK_THROWS(prices.GetPrice(glass, TuningType::Upgrade));
  CHECK_THROWS(prices.GetPrice(glass, TuningType::Liveries));

  CHECK(prices.GetElementLength(TuningType::None) == 0);
  CHECK_THROWS(prices.GetElementLength(TuningType::Upgrade));
  // Both are saved, but the count covers the elements that the configuration has, and 30 is beyond
  // them.
  PlayerData::SetTuningPurchasedElement("car", TuningType::Neon, 3, true);
  PlayerData::SetTuningPurchasedElement("car", TuningType::Neon, 30, true);
  CHECK(Saves->Values.contains("vtp_elementcar43"));
  CHECK(prices.GetAmountPurchasedElements("car", TuningType::Neon) == 1);
}

TEST_CASE_FIXTURE(PlayerFixture, "upgrade ladders and levels") {
  UpgradeConfig config;
  config.EngineFuel = {{.AddValue = 0}, {.AddValue = 5}, {.Price = 9, .AddValue = 12.5f}};
  CHECK(config.GetValue(UpgradeType::EngineFuel, 2) == 22.5f);
  CHECK(config.GetValueString(UpgradeType::EngineFuel, 2, " l") == "22.5 l");
  // Index -1 gives a word instead of a number, and without the unit.
  CHECK(config.GetValueString(UpgradeType::EngineFuel, -1, " l") == "Max");
  // Three steps make 2 the last index. IsMax is true there and ClampIndex brings 7 down to it,
  // while GetPrice doesn't limit the index and throws for 3.
  CHECK_FALSE(config.IsMax(UpgradeType::EngineFuel, 1));
  CHECK(config.IsMax(UpgradeType::EngineFuel, 2));
  CHECK(config.ClampIndex(UpgradeType::EngineFuel, -4) == 0);
  CHECK(config.ClampIndex(UpgradeType::EngineFuel, 7) == 2);
  CHECK_THROWS(config.GetPrice(UpgradeType::EngineFuel, 3));
  CHECK_THROWS(config.GetLength(UpgradeType(7)));

  auto levels = PlayerData::GetUpgradeData("car");
  levels.EngineFuel.Index = 2;
  PlayerData::SetUpgradeData("car", levels);
  // The whole text is compared because the names are part of the save format. "Helth" has to stay
  // as it is spelled, or saved levels under that name would no longer be found.
  CHECK(Saves->Values["vehicle_upgrade_datacar"] ==
        R"({"Helth":{"IsUpdating":false,"Index":0},"EngineFuel":{"IsUpdating":false,"Index":2},)"
        R"("EngineNitro":{"IsUpdating":false,"Index":0},"MultiplierDrift":{"IsUpdating":false,"Index":0},)"
        R"("MultiplierLowrider":{"IsUpdating":false,"Index":0}})");
  CHECK(PlayerData::GetUpgradeData("car") == levels);
  Saves->Values["vehicle_upgrade_datacar"] = "{{";
  CHECK(PlayerData::GetUpgradeData("car").EngineFuel.Index == 0);
  CHECK(Saves->Values["vehicle_upgrade_datacar_damaged"] == "{{");  // the next upgrade would write over it
}

TEST_CASE_FIXTURE(PlayerFixture, "single values of the player") {
  CHECK_FALSE(PlayerData::IsPurchasedVehicle(""));
  PlayerData::PurchaseVehicle("car");
  CHECK(PlayerData::IsPurchasedVehicle("car"));
  // The vehicle's key stays in the save with "0"; it isn't deleted.
  PlayerData::UnPurchaseVehicle("car");
  CHECK(Saves->Values["purchased_vehiclecar"] == "0");
  // The first question uses up the answer for its mode, and the other mode has a key of its own.
  CHECK(PlayerData::IsFirstLaunchInGameplay(SceneMode::Single));
  CHECK_FALSE(PlayerData::IsFirstLaunchInGameplay(SceneMode::Single));
  CHECK(PlayerData::IsFirstLaunchInGameplay(SceneMode::Multiplayer));
  // The plain sum would be 4 above the largest int.
  PlayerData::SetTotalScore(INT32_MAX - 1);
  CHECK(PlayerData::GetAndAddTotalScore(5) == INT32_MAX);
  // No fuel is saved, so this is the tank capacity of a new configuration.
  CHECK(PlayerData::GetVehicleData(Car).EngineFuel == 30);

  // The event is static and the listener writes to told by reference, so connections is declared
  // after told and is destroyed before it.
  std::string told;
  engine::Connections connections;
  connections += PlayerData::OnNickNameChanged.Add([&](const std::string& name) { told = name; });
  // The first call chooses and stores a name; the second has to return that one and not choose
  // again.
  std::string name = PlayerData::GetNickName();
  CHECK_FALSE(name.empty());
  CHECK(PlayerData::GetNickName() == name);
  CHECK(told == name);
  PlayerData::SetNickName("");
  CHECK(PlayerData::GetNickName() == name);
  // The currencies are static and made once per run, so in this case's new store the numbers can
  // come from the default in Get.
  CHECK(PlayerData::Money().Get() == 500);
  CHECK(PlayerData::Crystals().Get() == 100);
}

TEST_CASE("a device whose clock is behind still proves its account to the server") {
  using namespace Network::Client::Data;
  TestFolder folder;
  Kelto::Utils::XXTEA::SetKey("fourteen-chars");
  LocalAccountService account(folder.Path);
  account.Authenticate(true).Detach();
  // The server is three hours, or 10800 seconds, ahead of the device. A token stamped with the
  // device's time would look that old to it.
  const int64_t onServer = Drav::ServerClock::DeviceTime() + 3 * 3600;
  auto before = std::exchange(Drav::ServerClock::Timestamp, [=] { return onServer; });
  auto claims = engine::ReadToken(account.Token(Network::Common::Data::IdentityPlatform::Google, "store"), onServer);
  // Put back before REQUIRE, which leaves the case when it fails and would let the later cases run
  // with the wrong clock.
  Drav::ServerClock::Timestamp = before;
  REQUIRE(claims);
  CHECK(claims->Id == account.UserId());
}

// Samples from the start, the middle and the end, together with the count, pin the order of the
// list as well as its content.
TEST_CASE("constants") {
  const auto& keys = GameConstants::SAVE_KEYS_IN_CLOUD_MOVABLE();
  REQUIRE(keys.size() == 320);
  CHECK(keys[0] == "player_money");
  CHECK(keys[2] == "vehicle_body_color8b08ad0bffb5493585a3e019ce2f62a7");
  CHECK(keys[41] == "purchased_vehicled358c2a845dd457884016eca4747e705");
  CHECK(keys[310] == "RearHeight7c16510b69954f5d866885c5a0b49c7f");
  CHECK(keys[319] == "player_nickname");
  CHECK(engine::FormatNumber(int64_t(1234567), GameConstants::STRING_FORMAT_NUMBER,
                             GameConstants::STRING_NUMBER_FORMAT_INFO) == "1 234 567");
}

TEST_CASE("decals") {
  // A rotation of -90 becomes 270, the same angle within one turn, and a scale of 12 is cut to the
  // limit of 10.
  DecalData decal{.decalID = 1, .rotation = -90, .scale = 12};
  DecalDataUtility::ClampRotation(decal);
  DecalDataUtility::ClampScale(decal);
  CHECK(decal.rotation == 270);
  CHECK(decal.scale == 10);
  // 0.5 times 255 is 127.5 and is rounded up to 128; parts outside 0 to 1 are limited first.
  DecalDataUtility::SetColor(decal, {0.5f, 1.2f, -0.1f, 1});
  CHECK(decal.r == 128);
  CHECK(decal.g == 255);
  CHECK(decal.b == 0);
  // The hit point doesn't count for the hash, and 0 and -0 must give the same one although their
  // bits differ.
  DecalData other = decal;
  other.hitLocalPointX = 5;
  other.uvPosX = -0.f;
  CHECK(DecalDataUtility::GetHash(decal) == DecalDataUtility::GetHash(other));
  // flipX does count. The two decals have to differ here, or swapping them would leave the list
  // the same and show nothing about order.
  other.flipX = true;
  CHECK(DecalDataUtility::GetHash({decal, other}) != DecalDataUtility::GetHash({other, decal}));
}

TEST_CASE("the other stores keep values of every kind") {
  GameData::IsDraft = true;
  Kelto::Utils::XXTEA::SetKey("fourteen-chars");
  engine::LogCapture log;
  std::unique_ptr<ISaveProvider> stores[] = {std::make_unique<LocalStorageDataProvider>(),
                                             std::make_unique<PrefvaultSaveProvider>(),
                                             std::make_unique<YandexCloudSaveProvider>()};
  for (auto& store : stores) {
    // Values left by one store would make the next one look used, and its IsEmpty check would
    // fail.
    engine::preferences.DeleteAll();  // two of them live there
    CHECK(store->IsEmpty());
    store->SetInt("player_money", 7);
    // Too large for 32 bits, so a store that cut it to an int would be noticed.
    store->SetLong("long", 5000000000);
    store->SetFloat("float", 0.5f);
    store->SetBool("bool", true);
    store->SetString("text", "Ёж");
    CHECK_FALSE(store->IsEmpty());
    CHECK(store->GetInt("player_money", 0) == 7);
    CHECK(store->GetLong("long", 0) == 5000000000);
    CHECK(store->GetFloat("float", 0) == 0.5f);
    CHECK(store->GetBool("bool", false));
    CHECK(store->GetString("text", "") == "Ёж");
    store->SetString("text", "");
    CHECK(store->GetString("text", "") == "");
    store->DeleteKey("bool");
    // true is both the old value and the default, so this check can't tell them apart; HasKey
    // below shows that the entry is gone.
    CHECK(store->GetBool("bool", true));
    CHECK_FALSE(store->HasKey("bool"));
  }
  // The third store still holds its values, since the loop doesn't clear them after the last
  // round. The key must be listed once, without duplicates.
  auto keys = *stores[2]->Keys();
  CHECK(std::ranges::count(keys, "player_money") == 1);
  for (auto& store : stores) store->ClearAllSaves();
  GameData::IsDraft = false;
}
