#include "economy/rewards.h"

#include <cmath>

#include "data/constants.h"
#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/time_formatter.h"
#include "vehicle/vehicle_resource_container.h"

namespace Kelto::RewardSystem {

using Drav::PlayerData;
using Drav::VehicleManagment::VehicleResourceContainer;
using Drav::VehicleManagment::Tuning::TuningTypeExtensions;
using Drav::VehicleManagment::Tuning::TuningUnlockType;
using engine::Translate;

DESCRIBE(RewardBase) {}
DESCRIBE(RewardCurrency) {
  FIELD(_type).As("t");
  FIELD(_amount).As("a");
  FIELD(_isEarn).As("iE");
  FIELD(_isAffectedPremium).As("iAfP");
}
DESCRIBE(RewardDecal) { FIELD(ConfigID).As("id"); }
DESCRIBE(RewardDecalSequence) { FIELD(ConfigIDs).As("ids"); }
DESCRIBE(RewardPrivilege) {
  FIELD(_type).As("t");
  FIELD(_isPermanent).As("iP");
  FIELD(DurationSeconds).As("d");
}
DESCRIBE(RewardOfVehicle) {
  FIELD(m_VehicleID).As("vID");
  FIELD(_config).Optional();
}
DESCRIBE(RewardTuning) {
  FIELD(_allTuning).As("aT");
  FIELD(_tuningType).As("tT");
  FIELD(_indexTuning).As("iT");
}
DESCRIBE(RewardVehicle) {}
DESCRIBE(Reward) { FIELD(_rewardInstance).As("rI"); }
DESCRIBE(RewardsPack) { FIELD(_rewards).As("rws"); }

int RewardBase::GetMultipliedNumericValue(float multiplier) const {
  return int(std::clamp(float(GetNumericValue()) * multiplier, -2147483520.f, 2147483520.f));
}

// ---- Currency ----

static Drav::Data::PlayerCurrency& WalletOf(RewardCurrency::TypeCurrency type) {
  using enum RewardCurrency::TypeCurrency;
  return type == Soft ? PlayerData::Money() : type == Hard ? PlayerData::Crystals() : PlayerData::Cards();
}
RewardIcon RewardCurrency::GetIcon(RewardVisualContext) const { return {std::string(engine::EnumText(_type)), {}}; }
std::string RewardCurrency::GetTextName(RewardVisualContext context) const {
  constexpr const char* names[] = {"soft", "hard", "cards"};
  std::string name = names[size_t(_type)];
  std::string special = "key_reward_currency_alternative_name_shop_" + name;
  if (context == RewardVisualContext::ShopPopupBeginner && engine::localization.Has(special)) return Translate(special);
  return Translate("key_currency_name_" + name);
}
std::string RewardCurrency::GetTextDescription(RewardVisualContext context, float numericMultiplier) const {
  using enum RewardVisualContext;
  std::string amount = std::to_string(GetMultipliedNumericValue(numericMultiplier));
  std::string name(engine::EnumText(_type));
  if ((context == WheelOfFortuneBasic || context == WheelOfFortunePremium) && _type != TypeCurrency::Cards)
    return Drav::TextHelper::MarkupSizePercentText(Drav::TextHelper::GetSpriteText(name), 70) + amount;
  if (context == ShopPopupBeginner) {
    amount = "+" + amount;
    return _type == TypeCurrency::Cards ? amount : Drav::TextHelper::MarkupGradientText(amount, "Currency " + name);
  }
  return amount;
}
int RewardCurrency::GetNumericValue() const {
  if (!_isAffectedPremium || _type == TypeCurrency::Cards) return _amount;
  return _type == TypeCurrency::Soft ? Drav::PrivilegePremiumHelper::GetMultipliedSoft(_amount)
                                     : Drav::PrivilegePremiumHelper::GetMultipliedHard(_amount);
}
bool RewardCurrency::GiveOutReward(float numericMultiplier) {
  if (!CanGiveOutReward()) return false;
  WalletOf(_type).Add(GetMultipliedNumericValue(numericMultiplier), _isEarn);
  return true;
}
PriceContainer RewardCurrency::GetPriceReward() const {
  return {_type == TypeCurrency::Soft ? _amount : 0, _type == TypeCurrency::Hard ? _amount : 0};
}

// ---- Decals ----

static IDecalOwner* Decals() { return engine::world.FindFirst<IDecalOwner>(); }
static RewardIcon IconOfDecal(int id) {
  IDecalOwner* decals = Decals();
  return {decals && id ? decals->DecalPicture(id) : "", {}};
}
RewardIcon RewardDecal::GetIcon(RewardVisualContext) const { return IconOfDecal(ConfigID); }
std::string RewardDecal::GetTextName(RewardVisualContext) const { return Translate("key_livery_creator_decal"); }
bool RewardDecal::CanGiveOutReward() const {
  IDecalOwner* decals = Decals();
  return decals && decals->HasDecal(ConfigID) && !decals->IsDecalUnlocked(ConfigID);
}
bool RewardDecal::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  Decals()->UnlockDecal(ConfigID);
  return true;
}

int RewardDecalSequence::GetFirstLockedDecal() const {
  IDecalOwner* decals = Decals();
  for (int id : ConfigIDs)
    if (decals && decals->HasDecal(id) && !decals->IsDecalUnlocked(id)) return id;
  return 0;
}
RewardIcon RewardDecalSequence::GetIcon(RewardVisualContext) const {
  int next = GetFirstLockedDecal();
  return IconOfDecal(next || ConfigIDs.empty() ? next : ConfigIDs.front());
}
std::string RewardDecalSequence::GetTextName(RewardVisualContext) const {
  return Translate("key_livery_creator_decal");
}
bool RewardDecalSequence::GiveOutReward(float) {
  int next = GetFirstLockedDecal();
  if (next) Decals()->UnlockDecal(next);
  return next != 0;
}

// ---- Privileges ----

static Drav::PrivilegeManager* Privileges() { return engine::world.FindFirst<Drav::PrivilegeManager>(); }
static PrivilegeSystem::PrivilegeConfig* ConfigOf(Drav::PrivilegeType type) {
  Drav::PrivilegeManager* manager = Privileges();
  return manager ? manager->TryGetConfig(type) : nullptr;
}
RewardIcon RewardPrivilege::GetIcon(RewardVisualContext) const {
  auto* config = ConfigOf(_type);
  return {config ? config->Icon() : "", config && config->Icon().empty() ? "premium" : ""};
}
std::string RewardPrivilege::GetTextName(RewardVisualContext) const {
  auto* config = ConfigOf(_type);
  return config ? config->Name() : "";
}
std::string RewardPrivilege::GetTextDescription(RewardVisualContext, float) const {
  return _isPermanent ? Translate("key_permanent") : Drav::TimeFormatter::FormatTime(DurationSeconds);
}
bool RewardPrivilege::CanGiveOutReward() const { return !IsNull() && ConfigOf(_type); }
bool RewardPrivilege::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  if (_isPermanent)
    Privileges()->GrantPrivilegePermanent(_type);
  else
    Privileges()->GrantPrivilege(_type, DurationSeconds);
  return true;
}

// ---- Cars and their tuning ----

static VehicleResourceContainer* Catalogue() {
  return engine::content.Find<VehicleResourceContainer>(
      Drav::Constants::GameConstants::RESOURCES_NAME_CONTAINER_VEHICLES);
}
RewardOfVehicle::RewardOfVehicle(VehicleCofiguraton* config) : m_VehicleID(config ? config->Id : ""), _config(config) {}
VehicleCofiguraton* RewardOfVehicle::FindConfig(const std::string& id) {
  auto* catalogue = id.empty() ? nullptr : Catalogue();
  auto* entry = catalogue ? catalogue->GetVehicleById(id) : nullptr;
  return entry ? entry->Cofiguraton.get() : nullptr;
}
VehicleCofiguraton* RewardOfVehicle::Config() const { return _config ? _config.get() : FindConfig(m_VehicleID); }

RewardIcon RewardVehicle::GetIcon(RewardVisualContext) const {
  auto* catalogue = Catalogue();
  auto* entry = catalogue ? catalogue->GetVehicleById(VehicleID()) : nullptr;
  return {entry ? entry->Icon : "", {}};
}
std::string RewardVehicle::GetTextName(RewardVisualContext) const { return Translate("key_car_alternative"); }
bool RewardVehicle::CanGiveOutReward() const { return !IsNull() && !PlayerData::IsPurchasedVehicle(VehicleID()); }
bool RewardVehicle::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  PlayerData::PurchaseVehicle(VehicleID());
  return true;
}
std::unique_ptr<RewardBase> RewardVehicle::Clone() const {
  auto copy = std::make_unique<RewardVehicle>(*this);
  copy->m_VehicleID = VehicleID();
  return copy;
}
PriceContainer RewardVehicle::GetPriceReward() const {
  auto* config = Config();
  if (!config || config->UnlockType != Drav::VehicleManagment::UnlockType::Purchasable) return {};
  bool hard = config->TypeCurrency == Drav::TypeCurrency::Hard;
  return {hard ? 0 : config->Price(), hard ? config->Price() : 0};
}

constexpr TuningType s_SupportedTuning[] = {
    TuningType::BodyColor, TuningType::Liveries, TuningType::Tinting,    TuningType::Neon,       TuningType::Disks,
    TuningType::Spoiler,   TuningType::Plate,    TuningType::Suspension, TuningType::SmokeColor, TuningType::Beep};
static bool IsSupported(TuningType type) {
  return std::ranges::find(s_SupportedTuning, type) != std::end(s_SupportedTuning);
}

template <class F> void RewardTuning::EachElement(F visit) const {
  auto* config = Config();
  if (!config || !config->TuningConfig) return;
  for (TuningType type : s_SupportedTuning) {
    if (!_allTuning && type != _tuningType) continue;
    int count = config->TuningConfig->GetElementLength(type);
    bool one = !_allTuning && _indexTuning >= 0;
    for (int i = one ? _indexTuning : 0; i < (one ? std::min(_indexTuning + 1, count) : count); ++i) visit(type, i);
  }
}
bool RewardTuning::IsNull() const {
  auto* config = Config();
  if (!config || !config->TuningConfig) return true;
  if (_allTuning) return false;
  if (!IsSupported(_tuningType)) {
    engine::LogError("RewardTuning: Tuning Type {} not Supported!!!", engine::EnumText(_tuningType));
    return true;
  }
  if (_indexTuning < config->TuningConfig->GetElementLength(_tuningType)) return false;
  engine::LogError("RewardTuning: Index {} - Out of Bounds for Tuning Type {} in Vehicle {}!!!", _indexTuning,
                   engine::EnumText(_tuningType), engine::EnumText(config->Vehicle));
  return true;
}
bool RewardTuning::CanGiveOutReward() const {
  bool missing = false;
  if (!IsNull())
    EachElement([&](TuningType type, int index) {
      missing |= !PlayerData::GetTuningPurchasedElement(VehicleID(), type, index, false);
    });
  return missing;
}
bool RewardTuning::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  EachElement(
      [&](TuningType type, int index) { PlayerData::SetTuningPurchasedElement(VehicleID(), type, index, true); });
  return true;
}
std::unique_ptr<RewardBase> RewardTuning::Clone() const {
  auto copy = std::make_unique<RewardTuning>(*this);
  copy->m_VehicleID = VehicleID();
  return copy;
}
RewardIcon RewardTuning::GetIcon(RewardVisualContext) const {
  RewardIcon icon{.Glyph = "paint"};
  auto* config = Config();
  if (_allTuning || _indexTuning < 0 || !config || !config->TuningConfig) return icon;
  const auto& tuning = *config->TuningConfig;
  const std::vector<Drav::VehicleManagment::Tuning::ColorTuningData>* colours =
      _tuningType == TuningType::BodyColor    ? &tuning.BodyColors
      : _tuningType == TuningType::Tinting    ? &tuning.WindowColors
      : _tuningType == TuningType::Neon       ? &tuning.NeonColors
      : _tuningType == TuningType::SmokeColor ? &tuning.SmokeColors
                                              : nullptr;
  if (colours && size_t(_indexTuning) < colours->size()) icon.Color = (*colours)[size_t(_indexTuning)].Value;
  return icon;
}
PriceContainer RewardTuning::GetPriceReward() const {
  PriceContainer total;
  auto* config = Config();
  EachElement([&](TuningType type, int index) {
    const auto* element = config->TuningConfig->GetElements(type)[size_t(index)];
    bool own = element->OverrideUnlockLogic;
    auto unlock = own ? element->UnlockType : TuningTypeExtensions::ToBaseUnlockType(type);
    int price = own ? element->Price : TuningTypeExtensions::ToBasePrice(type);
    if (unlock == TuningUnlockType::BuyByMoney) total.Soft += price;
    if (unlock == TuningUnlockType::BuyByCrystal) total.Hard += price;
  });
  return total;
}

// ---- Any of them ----

bool Reward::ValidateReward(const char* operation) const {
  if (!IsNull()) return true;
  engine::LogError("Reward is null!!! Cant operation: {}!!!", operation);
  return false;
}
RewardIcon Reward::GetIcon(RewardVisualContext context) const {
  return ValidateReward("Icon") ? _rewardInstance->GetIcon(context) : RewardIcon();
}
std::string Reward::GetTextName(RewardVisualContext context) const {
  return ValidateReward("Text Name") ? _rewardInstance->GetTextName(context) : "";
}
std::string Reward::GetTextDescription(RewardVisualContext context, float numericMultiplier) const {
  return ValidateReward("Text Description") ? _rewardInstance->GetTextDescription(context, numericMultiplier) : "";
}
bool Reward::IsNumericReward() const {
  return ValidateReward("Is Numeric Reward") && _rewardInstance->IsNumericReward();
}
int Reward::GetNumericValue() const { return ValidateReward("Numeric Value") ? _rewardInstance->GetNumericValue() : 0; }
int Reward::GetMultipliedNumericValue(float multiplier) const {
  return ValidateReward("Multiplied Numeric Value") ? _rewardInstance->GetMultipliedNumericValue(multiplier) : 0;
}
UniversalRewardRarity Reward::GetRarity() const {
  return ValidateReward("Rarity") ? _rewardInstance->GetRarity() : UniversalRewardRarity::Common;
}
bool Reward::CanGiveOutReward() const {
  return ValidateReward("Can Give Out Reward") && _rewardInstance->CanGiveOutReward();
}
bool Reward::GiveOutReward(float numericMultiplier) {
  return ValidateReward("Give Out Reward") && _rewardInstance->GiveOutReward(numericMultiplier);
}
PriceContainer Reward::GetPrice() const {
  return ValidateReward("Price") ? _rewardInstance->GetPriceReward() : PriceContainer();
}

bool RewardsPack::CanGiveOutReward() const {
  return std::ranges::any_of(_rewards, [](const Reward& reward) { return reward.CanGiveOutReward(); });
}

}  // namespace Kelto::RewardSystem
