// For developers: one reward of each kind at the press of a button.
#include "economy/rewards.h"
#include "economy/universal_reward.h"
#include "engine/debug/debug_window.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::RewardSystem {

class RewardTest : public engine::Component, public engine::IDebugWindow {
  CLASS(RewardTest, engine::Component)
 public:
  std::string DebugTitle() const override { return "Rewards"; }
  void DrawDebug(engine::DebugGui& gui) override {
    using Drav::UniversalReward;
    _giveOutAsUniversal = gui.Toggle("on the reward screen", _giveOutAsUniversal);
    auto give = [&](const char* label, auto make) {
      if (!gui.Button(label)) return;
      Reward reward(make());
      engine::LogInfo("Can Give Out: {}, Price: {}", reward.CanGiveOutReward(), reward.GetPrice().ToString());
      if (_giveOutAsUniversal)
        UniversalReward::ShowReward(reward);
      else
        reward.GiveOutReward();
    };
    using Type = RewardCurrency::TypeCurrency;
    give("10 000 of money", [] { return std::make_unique<RewardCurrency>(Type::Soft, 10000); });
    give("100 crystals", [] { return std::make_unique<RewardCurrency>(Type::Hard, 100); });
    give("premium, ten minutes", [] { return std::make_unique<RewardPrivilege>(PrivilegeType::Premium, 600); });
    auto* car = NextCar();
    if (!car) return;
    give("the next car", [car] { return std::make_unique<RewardVehicle>(car); });
    give("all its tuning", [car] { return std::make_unique<RewardTuning>(car); });
    gui.Label("{} wait to be taken", UniversalReward::Waiting());
  }

 private:
  static VehicleCofiguraton* NextCar() {
    for (auto* config : engine::content.FindAll<VehicleCofiguraton>())
      if (!config->Id.empty() && !config->IsPurchased()) return config;
    return nullptr;
  }
  bool _giveOutAsUniversal = true;
};
DESCRIBE(RewardTest) {}

}  // namespace Kelto::RewardSystem
