#pragma once
// One thing that the player can be given, whoever gives it: a Reward holds an amount, a car, tuning, a decal or a
// privilege, knows how it looks in each place, what it is worth, and how it is given out.
//
//   "reward": { "money": 500 }                       in content: the first key is the kind, the rest its fields
//   "reward": { "privilege": "Premium", "duration": { "days": 3 } }
//   if (reward.CanGiveOutReward()) UniversalReward::ShowReward(reward);
//
// Empty and broken rewards are safe to use: operations log that and give something neutral.
#include <any>
#include <memory>
#include <string>
#include <vector>

#include "engine/math/curve.h"
#include "engine/types/document.h"
#include "engine/ui/values.h"

namespace Kelto::RewardSystem {

// The place where a reward is drawn.
enum class RewardVisualContext : int32_t {
  Default,
  UniversalRewardViewer,
  WheelOfFortuneBasic,
  WheelOfFortunePremium,
  WheelOfFortuneRewardBasic,
  WheelOfFortuneRewardPremium,
  RewardChainLegend,
  ShopPopupBeginner,
};
ENUM(RewardVisualContext, Default, UniversalRewardViewer, WheelOfFortuneBasic, WheelOfFortunePremium,
     WheelOfFortuneRewardBasic, WheelOfFortuneRewardPremium, RewardChainLegend, ShopPopupBeginner)

enum class UniversalRewardRarity : int32_t { Common, Legendary };
ENUM(UniversalRewardRarity, Common, Legendary)

enum class RewardColorType : int32_t { Default, Gradient, GradientTextTag };

struct RewardColor {
  RewardColorType type = RewardColorType::Default;
  engine::Color color{1, 1, 1, 1};
  engine::Gradient gradient;    // of an icon
  std::string textTagGradient;  // of a text: a gradient of the theme

  RewardColor() = default;
  RewardColor(const engine::Color& plain) : color(plain) {}
  RewardColor(engine::Gradient along) : type(RewardColorType::Gradient), gradient(std::move(along)) {}
  RewardColor(std::string tag) : type(RewardColorType::GradientTextTag), textTagGradient(std::move(tag)) {}
};
struct RewardColorConstants {
  static constexpr engine::Color WHEEL_OF_FORTUNE_TEXT_NAME_COLOR{1, 0.88f, 0.32f, 1};
  static constexpr engine::Color UNIVERSAL_REWARD_VIEWER_TEXT_NAME_COLOR{1, 0.88f, 0.32f, 1};
};

struct PriceContainer {
  int32_t soft = 0, hard = 0;
  void Add(const PriceContainer& other);  // stops at the largest number
  std::string ToString() const;
  friend bool operator==(const PriceContainer&, const PriceContainer&) = default;
};

class RewardBase {
  CLASS(RewardBase, void)
 public:
  using Context = RewardVisualContext;
  virtual ~RewardBase() = default;

  virtual engine::ui::Picture GetIcon(Context context) const = 0;
  virtual RewardColor GetColorIcon(Context) const { return {}; }
  virtual std::string GetTextName(Context context) const = 0;
  virtual RewardColor GetColorName(Context context) const;
  virtual std::string GetTextDescription(Context context, float numericMultiplier) const = 0;
  virtual RewardColor GetColorDescription(Context) const { return {}; }
  virtual std::any GetVisualExtraData(Context) const { return {}; }  // for views of a single kind
  virtual bool IsNumericReward() const { return false; }
  virtual int GetNumericValue() const { return 0; }
  virtual int GetMultipliedNumericValue(float multiplier) const;  // cut, not rounded
  virtual bool CanMultiplyNumericValue() const { return IsNumericReward(); }
  virtual bool IsNull() const = 0;                         // gives nothing to any player
  virtual bool CanGiveOutReward() const = 0;               // would change something now
  virtual bool CanBeCreditedHere() const { return true; }  // the running scene can credit it
  virtual bool GiveOutReward(float numericMultiplier) = 0;
  virtual std::unique_ptr<RewardBase> Clone() const = 0;
  virtual UniversalRewardRarity GetRarity() const { return UniversalRewardRarity::Common; }
  virtual PriceContainer GetPriceReward() const { return {}; }
  virtual void StoreIds() const {}  // called before saving, since a save holds only ids of configurations
};

class Reward {
 public:
  using Context = RewardVisualContext;
  Reward() = default;
  explicit Reward(std::unique_ptr<RewardBase> instance) : _rewardInstance(std::move(instance)) {}
  Reward(const Reward& other) { *this = other; }
  Reward(Reward&&) = default;
  Reward& operator=(const Reward& other) {
    if (this != &other) _rewardInstance = other._rewardInstance ? other._rewardInstance->Clone() : nullptr;
    return *this;
  }
  Reward& operator=(Reward&&) = default;

  bool IsNull() const { return !_rewardInstance || _rewardInstance->IsNull(); }
  bool CanBeCreditedHere() const { return !IsNull() && _rewardInstance->CanBeCreditedHere(); }
  engine::ui::Picture GetIcon(Context context) const;
  RewardColor GetColorIcon(Context context) const;
  std::string GetTextName(Context context) const;
  RewardColor GetColorName(Context context) const;
  std::string GetTextDescription(Context context, float numericMultiplier = 1) const;
  RewardColor GetColorDescription(Context context) const;
  std::any GetVisualExtraData(Context context) const;
  bool IsNumericReward() const;
  int GetNumericValue() const;
  int GetMultipliedNumericValue(float multiplier) const;
  bool CanMultiplyNumericValue() const;
  UniversalRewardRarity GetRarity() const;
  bool CanGiveOutReward() const;
  bool GiveOutReward(float numericMultiplier = 1) const;
  PriceContainer GetPrice() const;
  template <class T> T* As() const { return dynamic_cast<T*>(_rewardInstance.get()); }

  static const engine::CustomValue& Custom();

 private:
  RewardBase* ValidateReward(const char* operation) const;  // none for an empty reward, which is logged
  std::unique_ptr<RewardBase> _rewardInstance;
};

// Rewards that are given together. Copies share nothing with their source.
class RewardsPack {
  CLASS(RewardsPack, void)
 public:
  RewardsPack() = default;
  explicit RewardsPack(std::vector<Reward> rewards) : _rewards(std::move(rewards)) {}
  const std::vector<Reward>& Rewards() const { return _rewards; }
  void SetRewards(std::vector<Reward> rewards) { _rewards = std::move(rewards); }
  bool CanGiveOutReward() const;  // one of them can

 private:
  std::vector<Reward> _rewards;
};

}  // namespace Kelto::RewardSystem

namespace Drav {
using Kelto::RewardSystem::Reward;
using Kelto::RewardSystem::RewardsPack;
using Kelto::RewardSystem::RewardVisualContext;
}  // namespace Drav
