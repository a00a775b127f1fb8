// Windows for developers (F10): rewards, the screen where they are taken, and privileges at the press of a button.
#include "economy/universal_reward.h"
#include "engine/scene/debug_window.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::RewardSystem {

// Tries the rewards that its template names.
class RewardTest : public engine::Component, public engine::IDebugWindow {
  CLASS(RewardTest, engine::Component)
 public:
  void GiveOutSingle() { GiveOut(_rewardSingle); }
  void GiveOutArray() {
    // Each reward is given on its own, so with the toggle on every one makes its own call to the
    // reward screen.
    for (const Reward& reward : _rewards) GiveOut(reward);
  }
  // Only asks and logs; nothing is credited.
  void CanGiveOutSingle() { engine::LogInfo("Can Give Out Single: {}", _rewardSingle.CanGiveOutReward()); }
  void CanGiveOutArray() {
    for (const Reward& reward : _rewards) engine::LogInfo("Can Give Out Array: {}", reward.CanGiveOutReward());
  }
  void GetPriceSingle() { engine::LogInfo("Get Price Single: {}", _rewardSingle.GetPrice().ToString()); }
  void GetPriceArray() {
    // Gathers the prices as they are logged one by one, so the log ends with the sum for the whole
    // list. An empty list logs just the empty total.
    PriceContainer total;
    for (const Reward& reward : _rewards) {
      PriceContainer price = reward.GetPrice();
      engine::LogInfo("Get Price Array: {}", price.ToString());
      total.Add(price);
    }
    engine::LogInfo("Get Total Price Array: {}", total.ToString());
  }

  std::string DebugTitle() const override { return "Rewards"; }
  void DrawDebug(engine::DebugGui& gui) override {
    // Decides for both give buttons which way GiveOut takes. The first state comes from the
    // template.
    _giveOutAsUniversal = gui.Toggle("on the reward screen", _giveOutAsUniversal);
    if (gui.Button("Give the single one")) GiveOutSingle();
    if (gui.Button("Would it give anything?")) CanGiveOutSingle();
    if (gui.Button("Its price")) GetPriceSingle();
    gui.Space();
    if (gui.Button("Give the list")) GiveOutArray();
    if (gui.Button("Would they give anything?")) CanGiveOutArray();
    if (gui.Button("Their prices")) GetPriceArray();
    gui.Space();
    DrawPrivileges(gui);
  }

 private:
  // The single way out for both buttons. On the reward screen the reward goes through ShowReward
  // with a multiplier of 1 and the title key; otherwise it is credited at once and nothing is
  // shown.
  void GiveOut(const Reward& reward) const {
    if (_giveOutAsUniversal)
      Drav::UniversalReward::ShowReward(reward, 1, {}, _keyTitle);
    else
      reward.GiveOutReward();
  }
  static void DrawPrivileges(engine::DebugGui& gui) {
    auto* privileges = Drav::EntryPoint::Get<Drav::PrivilegeManager>();
    // The window can be open where no privilege manager is registered; the buttons are then left
    // out.
    if (!privileges) return;
    for (PrivilegeType type : {PrivilegeType::NoAds, PrivilegeType::Premium}) {
      // Puts the privilege's name before each label, as in "NoAds: for good", so the two rows of
      // buttons can be told apart. The formatted text is a temporary that lives until Button
      // returns.
      auto button = [&](const char* what) {
        return gui.Button(fmt::format("{}: {}", engine::EnumText(type), what).c_str());
      };
      // The duration is in seconds: 600 / 60 gives the ten minutes on the label.
      if (button("ten minutes")) privileges->GrantPrivilege(type, 600);
      if (button("for good")) privileges->GrantPrivilegePermanent(type);
      if (button("revoke")) privileges->RevokePrivilege(type);
    }
  }

  bool _giveOutAsUniversal = false;
  Reward _rewardSingle;
  std::vector<Reward> _rewards;
  // Used only on the reward screen; direct crediting ignores it.
  std::string _keyTitle;
};
DESCRIBE(RewardTest) { FIELDS(_giveOutAsUniversal, _rewardSingle, _rewards, _keyTitle); }

}  // namespace Kelto::RewardSystem

namespace Drav::UI::Common::Rewards::Test {

// Puts each plain kind onto the reward screen, and counts in the log what is taken.
class Test : public engine::Component, public engine::IDebugWindow {
  CLASS(Test, engine::Component)
 public:
  void Test1(int amount, bool givePlayerOnUse) {
    UniversalReward::ShowAddMoney(amount, givePlayerOnUse, Count("ShowAddMoney"));
  }
  void Test2(int amount, bool givePlayerOnUse) {
    UniversalReward::ShowAddCrystals(amount, givePlayerOnUse, Count("ShowAddCrystals"));
  }
  void Test3(const VehicleCofiguraton* vehicle, bool givePlayerOnUse) {
    UniversalReward::ShowUnlockVehicle(vehicle, givePlayerOnUse, Count("ShowUnlockVehicle"));
  }
  void Test4(const VehicleCofiguraton* vehicle, TuningType tuningType, int index, bool givePlayerOnUse) {
    UniversalReward::ShowUnlockTuning(vehicle, tuningType, index, givePlayerOnUse, Count("ShowUnlockTuning"));
  }
  void Test5(bool givePlayerOnUse) { UniversalReward::ShowUnlockNoAds(givePlayerOnUse, Count("ShowUnlockNoAds")); }

  std::string DebugTitle() const override { return "Reward screen"; }
  void DrawDebug(engine::DebugGui& gui) override {
    // Off means that the reward is only shown, as one that was credited before.
    m_Give = gui.Toggle("credit what is taken", m_Give);
    if (gui.Button("10 000 of money")) Test1(10000, m_Give);
    if (gui.Button("100 crystals")) Test2(100, m_Give);
    if (gui.Button("The next car")) Test3(NextCar(), m_Give);
    // NextCar is asked again at each press. Once the car from the button above counts as
    // purchased, the neon is for the following one.
    if (gui.Button("A neon for it")) Test4(NextCar(), TuningType::Neon, 1, m_Give);
    if (gui.Button("No adverts")) Test5(m_Give);
    // Read anew at each drawing, so the number follows the queue as rewards are added and taken.
    gui.Label("{} wait to be taken", UniversalReward::Waiting());
  }

 private:
  // Builds the callback for one reward. It keeps the bare pointer to the operation's name, so pass
  // a string literal or something else that outlives the callback.
  UniversalReward::OnUse Count(const char* operation) {
    return [self = engine::Ref<Test>(this), operation] {
      // The reward may be taken after this object is gone, so the reference is tested first. The
      // counter is shared by all kinds: money and then crystals log "ShowAddMoney 1" and
      // "ShowAddCrystals 2".
      if (self) engine::LogInfo("{} {}", operation, ++self->counter);
    };
  }
  // The first car in the content with an ID that the player hasn't purchased, or null when he has
  // them all. Entries with an empty ID are skipped because a reward finds its car by ID.
  static VehicleCofiguraton* NextCar() {
    for (auto* config : engine::content.FindAll<VehicleCofiguraton>())
      if (!config->Id.empty() && !config->IsPurchased()) return config;
    return nullptr;
  }
  int counter = 0;
  bool m_Give = true;
};
// Registered under a name of its own, as the class name says too little outside its namespace. It
// lists no fields, so the counter starts at 0 and crediting is on.
DESCRIBE_AS(Test, "UniversalRewardTest") {}

}  // namespace Drav::UI::Common::Rewards::Test
