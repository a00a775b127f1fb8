/*
 * Answers for a reward by passing questions on to the RewardBase it owns, and converts rewards to
 * and from JSON. The Reward getters and GiveOutReward go through ValidateReward first, so an empty
 * reward logs an error and yields a neutral value. Custom() hands the engine the functions that
 * copy, compare, read and write a Reward. Reading accepts both the saved form under "rI" and the
 * short form of content, which ReadWritten resolves through s_WrittenKinds.
 */
#include "economy/reward.h"

#include <algorithm>
#include <cmath>

#include "economy/rewards.h"
#include "engine/core/log.h"

namespace Kelto::RewardSystem {

DESCRIBE(RewardBase) {}
DESCRIBE(RewardsPack) { FIELD(_rewards).As("rws"); }

// Adds in 64 bits, so the sum can't overflow before it is clamped: 2147483000 + 1000 gives
// 2147483647, and 5 + -8 gives 0.
static int32_t AddUpTo(int32_t a, int32_t b) { return int32_t(std::clamp<int64_t>(int64_t(a) + b, 0, INT32_MAX)); }
void PriceContainer::Add(const PriceContainer& other) {
  soft = AddUpTo(soft, other.soft);
  hard = AddUpTo(hard, other.hard);
}
std::string PriceContainer::ToString() const { return fmt::format("Soft: {}; Hard: {}", soft, hard); }

RewardColor RewardBase::GetColorName(Context context) const {
  // Compares by position in RewardVisualContext: the four values from UniversalRewardViewer to
  // WheelOfFortuneRewardBasic are warm, the rest white. A value inserted between those two becomes
  // warm as well.
  bool warm = context >= Context::UniversalRewardViewer && context <= Context::WheelOfFortuneRewardBasic;
  return warm ? RewardColorConstants::WHEEL_OF_FORTUNE_TEXT_NAME_COLOR : engine::Color{1, 1, 1, 1};
}
int RewardBase::GetMultipliedNumericValue(float multiplier) const {
  // Cuts towards zero: 15 * 1.5 = 22.5 gives 22. The upper bound is the largest float below 2^31,
  // since converting a larger one to int is undefined. Floats hold whole numbers exactly only up
  // to 16777216, so bigger amounts may shift slightly even with a multiplier of 1.
  return int(std::clamp(std::trunc(float(GetNumericValue()) * multiplier), -2147483648.f, 2147483520.f));
}

RewardBase* Reward::ValidateReward(const char* operation) const {
  // IsNull() covers both a missing instance and one that calls itself null, so callers need a
  // single check. The pointer still belongs to this Reward.
  if (!IsNull()) return _rewardInstance.get();
  engine::LogError("Reward is null!!! Cant operation: {}!!!", operation);
  return nullptr;
}
engine::ui::Picture Reward::GetIcon(Context context) const {
  RewardBase* reward = ValidateReward("Icon");
  return reward ? reward->GetIcon(context) : engine::ui::Picture{};
}
RewardColor Reward::GetColorIcon(Context context) const {
  RewardBase* reward = ValidateReward("Icon Color");
  return reward ? reward->GetColorIcon(context) : RewardColor();
}
std::string Reward::GetTextName(Context context) const {
  RewardBase* reward = ValidateReward("Text Name");
  return reward ? reward->GetTextName(context) : "";
}
RewardColor Reward::GetColorName(Context context) const {
  RewardBase* reward = ValidateReward("Name Color");
  return reward ? reward->GetColorName(context) : RewardColor();
}
std::string Reward::GetTextDescription(Context context, float numericMultiplier) const {
  RewardBase* reward = ValidateReward("Text Description");
  return reward ? reward->GetTextDescription(context, numericMultiplier) : "";
}
RewardColor Reward::GetColorDescription(Context context) const {
  RewardBase* reward = ValidateReward("Description Color");
  return reward ? reward->GetColorDescription(context) : RewardColor();
}
std::any Reward::GetVisualExtraData(Context context) const {
  RewardBase* reward = ValidateReward("Visual Extra Data");
  return reward ? reward->GetVisualExtraData(context) : std::any();
}
bool Reward::IsNumericReward() const {
  RewardBase* reward = ValidateReward("Is Numeric Reward");
  return reward && reward->IsNumericReward();
}
int Reward::GetNumericValue() const {
  RewardBase* reward = ValidateReward("Numeric Value");
  return reward ? reward->GetNumericValue() : 0;
}
int Reward::GetMultipliedNumericValue(float multiplier) const {
  RewardBase* reward = ValidateReward("Multiplied Numeric Value");
  return reward ? reward->GetMultipliedNumericValue(multiplier) : 0;
}
bool Reward::CanMultiplyNumericValue() const {
  RewardBase* reward = ValidateReward("Can Multiply Numeric Value");
  return reward && reward->CanMultiplyNumericValue();
}
UniversalRewardRarity Reward::GetRarity() const {
  RewardBase* reward = ValidateReward("Rarity");
  return reward ? reward->GetRarity() : UniversalRewardRarity::Common;
}
bool Reward::CanGiveOutReward() const {
  RewardBase* reward = ValidateReward("Can Give Out Reward");
  return reward && reward->CanGiveOutReward();
}
bool Reward::GiveOutReward(float numericMultiplier) const {
  RewardBase* reward = ValidateReward("Give Out Reward");
  // The instance's own method isn't const; this one can be, because a const unique_ptr still gives
  // access to a mutable object. False means either an empty reward or an instance that reported
  // failure.
  return reward && reward->GiveOutReward(numericMultiplier);
}
PriceContainer Reward::GetPrice() const {
  RewardBase* reward = ValidateReward("Price");
  return reward ? reward->GetPriceReward() : PriceContainer();
}

bool RewardsPack::CanGiveOutReward() const {
  // Stops at the first reward that can be given, so an empty pack yields false. Null rewards met
  // on the way are logged by ValidateReward.
  return std::ranges::any_of(_rewards, [](const Reward& reward) { return reward.CanGiveOutReward(); });
}

using Owner = std::unique_ptr<RewardBase>;

// The kinds of rewards as content writes them: the first key, and the field for its value.
struct WrittenKind {
  // Field has to be a name that the made type describes, because ReadWritten looks it up with
  // FindField.
  const char *Key, *Field;
  Owner (*Make)();
};
// The three currencies share one class and differ in the type fixed here. The 100 is a starting
// amount that the value of the first key replaces: {"money": 500} ends with 500.
template <RewardCurrency::TypeCurrency Type> static Owner MakeCurrency() {
  return std::make_unique<RewardCurrency>(Type, 100);
}
template <class T> static Owner MakeKind() { return std::make_unique<T>(); }
static constexpr WrittenKind s_WrittenKinds[] = {
    {"money", "amount", &MakeCurrency<RewardCurrency::TypeCurrency::Soft>},
    {"crystals", "amount", &MakeCurrency<RewardCurrency::TypeCurrency::Hard>},
    {"cards", "amount", &MakeCurrency<RewardCurrency::TypeCurrency::Cards>},
    {"decal", "configID", &MakeKind<RewardDecal>},
    {"decals", "configIDs", &MakeKind<RewardDecalSequence>},
    {"privilege", "type", &MakeKind<RewardPrivilege>},
    {"tuning", "config", &MakeKind<RewardTuning>},
    {"car", "config", &MakeKind<RewardVehicle>},
};

static bool ReadWritten(Owner& to, const engine::JsonValue& from, engine::FieldReader& reader) {
  // Needs a record with at least one member, which Custom() checks beforehand. Order matters: with
  // "duration" written before "privilege", the kind looked up would be "duration", which isn't in
  // the table.
  const engine::JsonValue& first = from.Items()[0];
  auto kind = std::ranges::find(s_WrittenKinds, std::string_view(first.Key), &WrittenKind::Key);
  if (kind == std::end(s_WrittenKinds)) {
    engine::Nearest nearest(first.Key);
    for (auto& known : s_WrittenKinds) nearest.Try(known.Key);
    return reader.Report(first, "no kind of reward '{}'{}", first.Key, nearest.Hint());
  }
  to = kind->Make();
  // typeid of a reference to a polymorphic object gives its actual class, so the fields searched
  // are those of, say, RewardPrivilege and not of RewardBase.
  const RewardBase& made = *to;
  const engine::TypeInfo& type = *engine::TypeOf(typeid(made));
  bool good = true;
  // For {"privilege": "Premium", "duration": {"days": 3}} the first member goes to the field
  // "type" and the second to "duration". A bad member doesn't stop the loop, so one pass reports
  // the problems of all members.
  for (const engine::JsonValue& member : from.Items()) {
    const engine::Field* field = type.FindField(&member == &first ? kind->Field : member.Key);
    good &= field ? reader.ReadValue(reinterpret_cast<char*>(to.get()) + field->Offset, *field->Value, member)
                  : reader.Report(member, "no field '{}' in {}", member.Key, type.Name);
  }
  return good;
}

const engine::CustomValue& Reward::Custom() {
  // Tests for a missing instance, not IsNull(), so an instance that gives nothing is still written
  // with its fields.
  static const auto write = [](const void* from, std::string& to) {
    auto& instance = static_cast<const Reward*>(from)->_rewardInstance;
    if (!instance) {
      to += "{}";
      return;
    }
    instance->StoreIds();
    to += "{\"rI\":";
    engine::WriteValue(to, &instance, engine::ValueTypeOf<Owner>(), engine::SharedFormat);
    to += '}';
  };
  // The engine passes untyped pointers, and each function casts them back to Reward. Copying uses
  // Reward's assignment and therefore Clone(), so the two sides own separate instances.
  static const engine::CustomValue custom{
      "reward", [](void* to, const void* from) { *static_cast<Reward*>(to) = *static_cast<const Reward*>(from); },
      [](const void* a, const void* b) {
        // Rewards are equal when their saved texts are equal. Two empty ones match as "{}", and
        // state that isn't written makes no difference.
        std::string textA, textB;
        write(a, textA), write(b, textB);
        return textA == textB;
      },
      [](void* to, const engine::JsonValue& from, engine::FieldReader& reader) {
        auto& instance = static_cast<Reward*>(to)->_rewardInstance;
        // Cleared first, so that null, {} or input of the wrong type leaves an empty reward and
        // not the previous one.
        instance = nullptr;
        // {} is what write produces for an empty reward, so it reads back as empty. This also
        // keeps an empty record away from ReadWritten.
        if (from.IsNull() || (from.IsRecord() && from.Size() == 0)) return true;
        if (!from.IsRecord()) return reader.Report(from, "wanted a reward such as {{\"money\": 500}}{}", "");
        if (const engine::JsonValue* saved = from.Find("rI"))
          return reader.ReadValue(&instance, engine::ValueTypeOf<Owner>(), *saved);
        return ReadWritten(instance, from, reader);
      },
      write};
  return custom;
}

}  // namespace Kelto::RewardSystem
