// Rewards: written in content, saved, given out, and taken by the player on their screen.
#include <doctest/doctest.h>

#include "client/testing.h"
#include "data/player_data.h"
#include "data/text_save_provider.h"
#include "economy/reward_views.h"
#include "engine/platform/files.h"
#include "engine/ui/pictures.h"
#include "engine/ui/testing.h"
#include "foundation/clock.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav {

using namespace engine;
using namespace Kelto::RewardSystem;
using Kelto::PrivilegeSystem::PrivilegeManager;
using Kelto::PrivilegeSystem::PrivilegePremiumHelper;
using UI::Common::Rewards::UniversalRewardPanel;
using Context = RewardVisualContext;

class TestDecals : public Component, public IDecalOwner {
  CLASS(TestDecals, Component)
 public:
  std::set<int> Unlocked;
  bool HasDecal(int id) const override { return id < 10; }
  bool IsDecalUnlocked(int id) const override { return Unlocked.contains(id); }
  void UnlockDecal(int id) override { Unlocked.insert(id); }
  std::string DecalPicture(int) const override { return "Soft"; }
};
DESCRIBE(TestDecals) {}

struct RewardStage : ui::Stage {
  std::shared_ptr<Data::MemorySaveProvider> Save = Drav::Testing::FreshGame();
  int64_t Now = 1000000;

  RewardStage() {
    static bool loaded = false;
    if (!std::exchange(loaded, true))
      for (auto& path : Content::ListFiles("content")) {
        if (path.parent_path().filename() == "ui") continue;  // the stage has read them
        std::string text;
        ReadFile(path.string(), text);
        content.AddFile(path.generic_string(), std::move(text));
      }
    ServerClock::Timestamp = [this] { return Now; };
    PrivilegeManager::IsEnterGame = true;
    Arrive();
  }
  ~RewardStage() {
    UniversalReward::Forget();
    ServerClock::Timestamp = [] { return DateTime::UtcNow().ToUnix(); };
    if (m_Scene) world.Destroy(m_Scene.get());
  }
  void Arrive() {
    if (m_Scene) world.Destroy(m_Scene.get());
    m_Scene = &world.Create("scene");
    content.New("economy/session", m_Scene.get());
    m_Scene->Add<InitializeManagment::EntryPoint>();
    Wait(0.05f);
  }
  void Pass(int seconds) {
    for (int i = 0; i < seconds * 4; ++i) Now += i % 4 == 0, world.Frame(0.25);
  }
  static PrivilegeManager& Privileges() { return *world.FindFirst<PrivilegeManager>(); }
  static Reward Read(const char* text) {
    Reward reward;
    FieldReader reader("test", {}, true);
    CHECK(reader.Read(reward, *ParseJson(text)));
    return reward;
  }
  static bool IsShown() { return UniversalReward::Panel() && UniversalReward::Panel()->IsOpen(); }
  void Take() {
    UniversalReward::Panel()->Use();
    saved = Save->GetString(UniversalReward::SAVE_KEY, "");
    Wait(0.05f);
  }
  std::string saved;  // the save at the moment when the player took something

 private:
  Ref<SceneObject> m_Scene;
};

TEST_CASE("privileges") {
  RewardStage stage;
  auto& privileges = stage.Privileges();
  std::vector<PrivilegeType> ended;
  privileges.OnDeactivatePrivilege.Add([&](PrivilegeType type) { ended.push_back(type); });

  SUBCASE("run out by the server's clock and survive a restart") {
    privileges.GrantPrivilege(PrivilegeType::Premium, 30);
    privileges.GrantPrivilege(PrivilegeType::Premium, 60);
    CHECK(privileges.GetRemainedTime(PrivilegeType::Premium) == 90);
    CHECK(PrivilegePremiumHelper::GetMultipliedSoft(75) == 150);
    stage.Pass(40);
    stage.Arrive();
    auto& later = stage.Privileges();
    CHECK(later.GetRemainedTime(PrivilegeType::Premium) == 50);
    later.OnDeactivatePrivilege.Add([&](PrivilegeType type) { ended.push_back(type); });
    stage.Pass(51);
    CHECK(ended == std::vector{PrivilegeType::Premium});
    CHECK(PrivilegePremiumHelper::GetMultipliedSoft(75) == 75);
  }
  SUBCASE("come back when a clock that was a year ahead is put right") {
    privileges.GrantPrivilege(PrivilegeType::Premium, 30 * 86400);
    privileges.GrantPrivilege(PrivilegeType::NoAds, 30 * 86400);
    stage.Now += 365 * 86400;
    PrivilegeManager::IsEnterGame = true;
    stage.Arrive();
    CHECK(PrivilegePremiumHelper::GetMultipliedSoft(75) == 75);
    CHECK(!stage.Privileges().IsPrivilegeActive(PrivilegeType::NoAds));
    stage.Now -= 365 * 86400;
    stage.Pass(61);
    CHECK(PrivilegePremiumHelper::GetMultipliedSoft(75) == 150);
    CHECK(stage.Privileges().IsPrivilegeActive(PrivilegeType::NoAds));
  }
  SUBCASE("permanent ones stay so") {
    privileges.GrantPrivilegePermanent(PrivilegeType::NoAds);
    LogCapture log;
    privileges.GrantPrivilege(PrivilegeType::NoAds, 60);
    CHECK(log.Contains("Already Granted Permanent Privilege"));
    stage.Pass(100);
    CHECK(privileges.IsPrivilegeActive(PrivilegeType::NoAds));
  }
}

TEST_CASE("rewards") {
  RewardStage stage;

  SUBCASE("of money take premium and a multiplier, cut to whole numbers") {
    Reward reward = stage.Read(R"({"money": 101, "isAffectedPremium": true})");
    CHECK(reward.GiveOutReward(1.5f));
    int before = PlayerData::Money().Get();
    stage.Privileges().GrantPrivilege(PrivilegeType::Premium, 60);
    CHECK(reward.GetMultipliedNumericValue(1.5f) == 303);
    CHECK(reward.GiveOutReward(1.5f));
    CHECK(PlayerData::Money().Get() == before + 303);
    CHECK(reward.GetPrice() == PriceContainer{101, 0});
    CHECK(reward.GetTextDescription(Context::WheelOfFortuneBasic) == "<size=70%><sprite name=Soft></size>202");
    CHECK(Reward(std::make_unique<RewardCurrency>(RewardCurrency::TypeCurrency::Hard, 50))
              .GetTextDescription(Context::ShopPopupBeginner) == "<gradient=Currency Hard>+50</gradient>");
  }
  SUBCASE("are saved with their kind and the ids of what they give") {
    auto* car = content.Find<VehicleManagment::VehicleCofiguraton>("models/goliath");
    REQUIRE(car);
    RewardsPack pack({Reward(std::make_unique<RewardVehicle>(car)),
                      Reward(std::make_unique<RewardTuning>(car, TuningType::Neon, 1)),
                      Reward(std::make_unique<RewardPrivilege>(PrivilegeType::Premium, 3600)),
                      Reward(std::make_unique<RewardDecal>(7)), Reward()});
    std::string text = engine::Save(pack);
    CHECK(text.starts_with(R"({"rws":[{"rI":{"$type":"Kelto.RewardSystem.RewardVehicle, Kerbside","vID":")" + car->Id));
    CHECK(text.find(R"("t":1,"d":3600)") != text.npos);
    RewardsPack read;
    REQUIRE(Load(read, text));
    CHECK(engine::Save(read) == text);
    REQUIRE(read.Rewards().size() == 5);
    CHECK(read.Rewards()[4].IsNull());
    CHECK(read.Rewards()[0].GiveOutReward());
    CHECK(PlayerData::IsPurchasedVehicle(car->Id));
    CHECK_FALSE(read.Rewards()[0].CanGiveOutReward());
    CHECK(read.Rewards()[1].GiveOutReward());
    CHECK(PlayerData::GetTuningPurchasedElement(car->Id, TuningType::Neon, 1, false));
    CHECK(read.CanGiveOutReward());
    CHECK_FALSE(read.Rewards()[3].CanGiveOutReward());  // there are no decals in this test, but the prize is kept
  }
  SUBCASE("of a sequence unlock one decal after another") {
    auto& decals = world.Create("decals").Add<TestDecals>();
    decals.Unlocked = {3};
    Reward reward = stage.Read(R"({"decals": [3, 4, 99, 5]})");
    CHECK(reward.GiveOutReward());
    CHECK(decals.Unlocked == std::set{3, 4});
    CHECK(reward.GiveOutReward());
    CHECK_FALSE(reward.GiveOutReward());
    world.Destroy(&decals.Object());
  }
  SUBCASE("of a privilege without a time are for good") {
    Reward reward(std::make_unique<RewardPrivilege>(PrivilegeType::NoAds, 0));
    CHECK(reward.GetTextDescription(Context::Default) == "For good");
    CHECK(reward.GiveOutReward());
    CHECK(stage.Privileges().GetRemainedTime(PrivilegeType::NoAds) == 0);
  }
  SUBCASE("of cards keep their name in the first offer") {
    CHECK(stage.Read(R"({"cards": 5})").GetTextName(Context::ShopPopupBeginner) == "Cards");
    CHECK(stage.Read(R"({"money": 5})").GetTextName(Context::ShopPopupBeginner) == "A heap of money");
  }
  SUBCASE("that are empty or unknown do no harm") {
    LogCapture log;
    CHECK(Reward().GetTextName(Context::Default).empty());
    CHECK(log.Contains("Reward is null!!! Cant operation: Text Name!!!"));
    Reward reward;
    FieldReader reader("test", {}, true);
    CHECK_FALSE(reader.Read(reward, *ParseJson(R"({"mony": 5})")));
    CHECK(reader.Problems[0].What.find("did you mean 'money'") != std::string::npos);
  }
}

TEST_CASE("what was won is taken on a screen") {
  RewardStage stage;
  int money = PlayerData::Money().Get(), crystals = PlayerData::Crystals().Get();

  SUBCASE("one after another, and only then credited") {
    int called = 0;
    UniversalReward::ShowAddMoney(0);
    CHECK_FALSE(stage.IsShown());
    UniversalReward::ShowAddMoney(500, true, [&] { ++called; });
    UniversalReward::ShowAddCrystals(20);
    stage.Wait(0.1f);
    REQUIRE(stage.IsShown());
    CHECK(PlayerData::Money().Get() == money);
    stage.Take();
    CHECK(PlayerData::Money().Get() == money + 500);
    CHECK(stage.IsShown());
    UniversalRewardPanel& panel = *UniversalReward::Panel();
    size_t fading = 0;  // the number of rewards in the picture that fades
    auto closing = panel.OnClose.Add([&] { fading = panel.ContentRewardView->ChildCount(); });
    stage.Take();
    CHECK(fading == 1);
    CHECK(panel.ContentRewardView->ChildCount() == 0);
    CHECK(PlayerData::Crystals().Get() == crystals + 20);
    CHECK(called == 1);
    CHECK(stage.saved == "{}");
    CHECK_FALSE(stage.IsShown());
    CHECK(stage.Save->GetString(UniversalReward::SAVE_KEY, "") == "{}");
  }
  SUBCASE("or after the next start, even if a new reward comes before the old ones are read") {
    UniversalReward::ShowAddMoney(500);
    UniversalReward::ShowAddCrystals(20);
    stage.Wait(0.1f);
    UniversalReward::Forget();
    UniversalReward::ShowAddCrystals(5);
    stage.Wait(0.1f);
    UniversalReward::TryRestoredDatasFromSave();
    for (int i = 0; i < 3; ++i) stage.Take();
    CHECK(PlayerData::Money().Get() == money + 500);
    CHECK(PlayerData::Crystals().Get() == crystals + 25);
    CHECK_FALSE(UniversalReward::IsActive());
  }
  SUBCASE("or stays in the save when it can't be given") {
    const std::string save = R"({"i":[{"$type":"Drav.UI.Common.Rewards.IntRewardData, Kerbside","t":99,"a":500}]})";
    stage.Save->SetString(UniversalReward::SAVE_KEY, save);
    LogCapture log;
    for (int start = 0; start < 2; ++start) {
      UniversalReward::Forget();
      UniversalReward::TryRestoredDatasFromSave();
      stage.Take();
      CHECK(log.Contains("A reward can't be given"));
      CHECK_FALSE(stage.IsShown());
      CHECK(stage.Save->GetString(UniversalReward::SAVE_KEY, "").find(R"("t":99,"a":500)") != std::string::npos);
    }
  }
  SUBCASE("each kind in a view of its own") {
    using UI::Common::Rewards::BaseRewardView;
    auto* car = content.Find<VehicleManagment::VehicleCofiguraton>("models/goliath");
    const struct {
      TuningType Type;
      int Index;
      const char *Picture, *Logged;
    } cases[] = {{TuningType::Neon, 1, "rewards/circle", nullptr},
                 {TuningType::Neon, 999, "rewards/circle", "Invalid Index Tuning: 999 for Neon!!!"},
                 {TuningType::Beep, 1, "rewards/Beep", nullptr},
                 {TuningType::Plate, 1, "", nullptr},
                 {TuningType::Upgrade, 1, "", "Unsupported Tuning Type: Upgrade!!!"}};
    for (auto& c : cases) {
      LogCapture log;
      UniversalReward::ShowUnlockTuning(car, c.Type, c.Index, false);
      auto* icon = world.FindFirst<BaseRewardView>()->Object().FindChild("imageIcon")->Get<ui::Image>();
      CHECK(icon->GetPicture() == ui::FindPicture(c.Picture));
      CHECK((c.Logged ? log.Contains(c.Logged) : log.Lines.empty()));
      stage.Take();
    }
    UniversalReward::ShowReward(Reward(std::make_unique<RewardTuning>(car, TuningType::Neon, 1)));
    stage.Wait(0.1f);
    auto& part = world.FindFirst<BaseRewardView>()->Object();
    CHECK(part.FindChild("imageIcon")->Get<ui::Image>()->GetPicture() == ui::FindPicture("rewards/Neon"));
    CHECK_FALSE(part.GetInChildren<ui::Text>(false));  // a part has no name
    stage.Take();
    int told = 0;
    for (bool addOnUse : {false, true}) {
      UniversalReward::ShowUnlockNoAds(addOnUse, [&] { ++told; });
      stage.Take();
      CHECK(told == addOnUse);
    }
  }
  SUBCASE("or where the scene can credit it") {
    UniversalReward::ShowReward(stage.Read(R"({"decal": 5})"));
    stage.Wait(0.1f);
    CHECK_FALSE(stage.IsShown());
    CHECK(UniversalReward::Waiting() == 1);
    UniversalReward::ShowAddMoney(5);
    CHECK_FALSE(UniversalReward::Panel()->Object().FindChild("textWaiting")->Active());  // no other reward waits
    stage.Take();
    for (bool staysThere : {false, true}) {  // he can't take it without decals, so it is shown again
      auto& decals = world.Create("decals").Add<TestDecals>();
      UniversalReward::TryRestoredDatasFromSave();
      stage.Wait(0.1f);
      REQUIRE(stage.IsShown());
      if (!staysThere) world.Destroy(&decals.Object());
      stage.Take();
      CHECK_FALSE(stage.IsShown());
      CHECK(UniversalReward::Waiting() == !staysThere);
      if (!staysThere) continue;
      CHECK(decals.Unlocked.contains(5));
      world.Destroy(&decals.Object());
    }
  }
}

}  // namespace Drav
