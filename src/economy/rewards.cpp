/*
 * Turns a reward into something that the player owns, and into the picture, text, colour and price
 * that the screens show for it. Giving out follows one pattern: ask whether the reward can be
 * given, return false and leave the player's data alone if not, otherwise write to PlayerData, the
 * decal owner or the privilege manager and return true. Those owners and the configurations are
 * looked up at the time of the call, so the same reward can be refused in one scene and given in
 * another. Car and tuning rewards share one lookup of the car by its id.
 */
#include "economy/rewards.h"

#include <algorithm>

#include "data/player_data.h"
#include "engine/core/in_content.h"
#include "engine/text/localization.h"
#include "engine/types/custom_value.h"
#include "engine/types/stored_name.h"
#include "engine/ui/pictures.h"
#include "records/content_addresses.h"
#include "records/tuning_constants.h"
#include "vehicle/vehicle_resource_container.h"

namespace Kelto::RewardSystem {

using Drav::PlayerData;
using Drav::VehicleManagment::TuningConstants;
using PrivilegeSystem::PrivilegeManager;
using PrivilegeSystem::PrivilegePremiumHelper;
using Utils::TextHelper;

// The short keys stand for the members in stored data. A member can be renamed freely as long as
// its key stays, but a changed key no longer matches data that was written before.
DESCRIBE(RewardCurrency) {
  STORED_AS("Kelto.RewardSystem.RewardCurrency");
  FIELD(_type).As("t");
  FIELD(_amount).As("a");
  FIELD(_isEarn).As("iE");
  FIELD(_isAffectedPremium).As("iAfP");
}
DESCRIBE(RewardDecal) {
  STORED_AS("Kelto.RewardSystem.RewardDecal");
  FIELD(_configID).As("id");
}
DESCRIBE(RewardDecalSequence) {
  STORED_AS("Kelto.RewardSystem.RewardDecalSequence");
  FIELD(_configIDs).As("ids");
}
DESCRIBE(RewardPrivilege) {
  STORED_AS("Kelto.RewardSystem.RewardPrivilege");
  FIELD(_type).As("t");
  FIELD(_isPermanent).As("iP");
  FIELD(_duration).As("d");
}
DESCRIBE(RewardOfVehicle) {
  FIELD(_config);
  FIELD(_vehicleID).As("vID");
}
DESCRIBE(RewardTuning) {
  STORED_AS("Kelto.RewardSystem.RewardTuning");
  FIELD(_allTuning).As("aT");
  FIELD(_tuningType).As("tT");
  FIELD(_indexTuning).As("iT");
}
DESCRIBE(RewardVehicle) { STORED_AS("Kelto.RewardSystem.RewardVehicle"); }

using TypeCurrency = RewardCurrency::TypeCurrency;

// Returns the player's own wallet, not a copy, so adding to it changes the balance. The nullptr
// covers a number outside the enum, which GiveOutReward turns into a refusal.
static Drav::Data::PlayerCurrency* WalletOf(TypeCurrency type) {
  switch (type) {
    case TypeCurrency::Soft: return &PlayerData::Money();
    case TypeCurrency::Hard: return &PlayerData::Crystals();
    case TypeCurrency::Cards: return &PlayerData::Cards();
  }
  return nullptr;
}

// The premium multiplier counts only for soft and hard currency, and only if the reward is marked
// for it. Cards return the plain amount even when they are marked.
int RewardCurrency::GetNumericValue() const {
  if (!_isAffectedPremium || _type == TypeCurrency::Cards) return _amount;
  return _type == TypeCurrency::Soft ? PrivilegePremiumHelper::GetMultipliedSoft(_amount)
                                     : PrivilegePremiumHelper::GetMultipliedHard(_amount);
}
bool RewardCurrency::GiveOutReward(float numericMultiplier) {
  // An amount below 1 never reaches the wallet, because the wallet is looked up only after
  // CanGiveOutReward has agreed.
  Drav::Data::PlayerCurrency* wallet = CanGiveOutReward() ? WalletOf(_type) : nullptr;
  if (!wallet) return false;
  // GetTextDescription takes its number from the same helper. Keep the two together, or the player
  // is shown another amount than the one added here.
  wallet->Add(GetMultipliedNumericValue(numericMultiplier), _isEarn);
  return true;
}
// Uses the plain amount, without premium or a multiplier. 50 soft gives {50, 0} and 50 hard gives
// {0, 50}; cards have no place in a PriceContainer and give {0, 0}.
PriceContainer RewardCurrency::GetPriceReward() const {
  return {_type == TypeCurrency::Soft ? _amount : 0, _type == TypeCurrency::Hard ? _amount : 0};
}

// Builds the picture's name from the currency's name and, on the wheel, a colour suffix: soft
// currency becomes "SoftWhite" on the basic wheel and "SoftYellow" on the premium one. Cards keep
// one picture everywhere, so a new suffix needs new pictures for the other two currencies only.
engine::ui::Picture RewardCurrency::GetIcon(Context context) const {
  std::string name(engine::EnumText(_type));
  if (_type != TypeCurrency::Cards) {
    if (context == Context::WheelOfFortuneBasic) name += "White";
    if (context == Context::WheelOfFortunePremium) name += "Yellow";
  }
  return engine::ui::FindPicture(name);
}
RewardColor RewardCurrency::GetColorIcon(Context context) const {
  if (context != Context::WheelOfFortuneBasic || _type == TypeCurrency::Cards) return {};
  // Black at 40 percent opacity. The other contexts, and cards, get the empty value instead of a
  // colour.
  return engine::Color{0, 0, 0, 0.4f};
}
std::string RewardCurrency::GetTextName(Context context) const {
  // The order must match TypeCurrency, since the enum's number is the index.
  static constexpr const char* names[] = {"key_currency_name_soft", "key_currency_name_hard",
                                          "key_currency_name_cards"};
  if (context == Context::ShopPopupBeginner && _type != TypeCurrency::Cards) {
    std::string text =
        engine::Translate(_type == TypeCurrency::Hard ? "key_reward_currency_alternative_name_shop_hard"
                                                      : "key_reward_currency_alternative_name_shop_soft");
    // A language without a translation for the shop's alternative name falls through to the normal
    // name.
    if (!text.empty()) return text;
  }
  // The clamp keeps a type outside the enum from reading past the array; a stored 7, for example,
  // ends up as cards.
  return engine::Translate(names[std::clamp(int(_type), 0, 2)]);
}
// Hard currency and cards share one colour. White is left for a number outside the enum.
engine::Color RewardCurrency::GetDefaultColorText(TypeCurrency type) {
  switch (type) {
    case TypeCurrency::Soft: return {0.24f, 0.91f, 0.15f, 1};
    case TypeCurrency::Hard:
    case TypeCurrency::Cards: return {1, 0.77f, 0.13f, 1};
  }
  return {1, 1, 1, 1};
}
// Here the context decides before the currency does: two contexts return the empty value, the
// viewer and the wheel have fixed colours, and only the contexts that aren't named use the
// currency's own colour.
RewardColor RewardCurrency::GetColorName(Context context) const {
  switch (context) {
    case Context::Default:
    case Context::ShopPopupBeginner: return {};
    case Context::UniversalRewardViewer: return RewardColorConstants::UNIVERSAL_REWARD_VIEWER_TEXT_NAME_COLOR;
    case Context::WheelOfFortuneBasic:
    case Context::WheelOfFortunePremium:
    case Context::WheelOfFortuneRewardBasic: return RewardColorConstants::WHEEL_OF_FORTUNE_TEXT_NAME_COLOR;
    default: return GetDefaultColorText(_type);
  }
}
// Picks the style for the context and leaves the building of the text to the static overload. For
// an amount of 50, the shop popup gets "+50" with a gradient, the wheel gets a 70 percent icon
// directly before "50", and elsewhere it is a bare "50". Cards on the wheel also get the bare
// number.
std::string RewardCurrency::GetTextDescription(Context context, float numericMultiplier) const {
  int amount = GetMultipliedNumericValue(numericMultiplier);
  bool onWheel = context == Context::WheelOfFortuneBasic || context == Context::WheelOfFortunePremium;
  if (onWheel && _type != TypeCurrency::Cards) return GetTextDescription(_type, amount, true, false, false, 70, "");
  if (context == Context::ShopPopupBeginner) return GetTextDescription(_type, amount, false, true, false, 100, "+{0}");
  return std::to_string(amount);
}
std::string RewardCurrency::GetTextDescription(TypeCurrency type, int amount, bool useIcon, bool useGradient,
                                               bool useSpaceIcon, float sizeIconPercent,
                                               const std::string& amountFormat) {
  std::string icon;
  if (useIcon) {
    icon = TextHelper::GetSpriteText(engine::EnumText(type));
    // 100 percent is the natural size, so the markup is left out.
    if (sizeIconPercent != 100) icon = TextHelper::MarkupSizePercentText(icon, sizeIconPercent);
    if (useSpaceIcon) icon += ' ';
  }
  std::string text = std::to_string(amount);
  // The format is applied before the gradient so that added characters, such as the plus sign in
  // "+{0}", are coloured too. The icon is joined last and stays outside the gradient.
  if (!amountFormat.empty()) text = engine::FormatText(amountFormat, text);
  if (useGradient && type != TypeCurrency::Cards)
    text = TextHelper::MarkupGradientText(text, type == TypeCurrency::Soft ? "Currency Soft" : "Currency Hard");
  return icon + text;
}

// Searches the world on every call and keeps no pointer, so nothing goes stale when the scene
// changes. Returns null in a scene without an owner.
static IDecalOwner* Decals() { return engine::world.FindFirst<IDecalOwner>(); }
static engine::ui::Picture DecalIcon(int id) {
  IDecalOwner* decals = Decals();
  return decals && id ? engine::ui::FindPicture(decals->DecalPicture(id)) : engine::ui::Picture();
}

// An id counts as unknown only when an owner is there to say so. Without one, a non-zero id is
// taken as valid, so the prize isn't dropped merely because this scene has no decals.
bool RewardDecal::IsNull() const { return _configID == 0 || (Decals() && !Decals()->HasDecal(_configID)); }
// Stricter than IsNull: it needs the owner, and a decal that is already unlocked can't be given
// again.
bool RewardDecal::CanGiveOutReward() const {
  IDecalOwner* decals = Decals();
  return !IsNull() && decals && !decals->IsDecalUnlocked(_configID);
}
bool RewardDecal::CanBeCreditedHere() const { return Decals() != nullptr; }
bool RewardDecal::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  // Needs no null check, since CanGiveOutReward is true only if an owner was found.
  Decals()->UnlockDecal(_configID);
  return true;
}
engine::ui::Picture RewardDecal::GetIcon(Context) const { return DecalIcon(_configID); }
std::string RewardDecal::GetTextName(Context) const { return engine::Translate("key_livery_creator_decal"); }

// Walks the list in its own order and skips ids that the owner doesn't know or has already
// unlocked. With {4, 7, 9}, where 4 is unlocked and 7 is unknown, the result is 9.
int RewardDecalSequence::GetFirstLockedDecal() const {
  IDecalOwner* decals = Decals();
  if (!decals) return 0;
  auto locked = [&](int id) { return decals->HasDecal(id) && !decals->IsDecalUnlocked(id); };
  auto found = std::ranges::find_if(_configIDs, locked);
  return found == _configIDs.end() ? 0 : *found;
}
bool RewardDecalSequence::CanBeCreditedHere() const { return Decals() != nullptr; }
// Unlocks one decal per call, so a sequence can be given repeatedly until nothing in it is locked.
// A non-zero id also proves that the owner exists.
bool RewardDecalSequence::GiveOutReward(float) {
  int id = GetFirstLockedDecal();
  if (id) Decals()->UnlockDecal(id);
  return id != 0;
}
// Shows the decal that would be given next. Once none is left it falls back to the first of the
// list; an empty list passes 0 on, for which DecalIcon returns an empty picture.
engine::ui::Picture RewardDecalSequence::GetIcon(Context) const {
  int locked = GetFirstLockedDecal();
  return DecalIcon(locked || _configIDs.empty() ? locked : _configIDs.front());
}
std::string RewardDecalSequence::GetTextName(Context) const { return engine::Translate("key_livery_creator_decal"); }

// Reads two forms but writes one. A plain number is taken as seconds, anything else as a
// DurationPreset, and the output is the total in seconds. A preset of one hour is therefore
// written as 3600 and comes back as Duration(3600).
const engine::CustomValue& RewardPrivilege::Duration::Custom() {
  constexpr auto read = [](Duration& to, const engine::JsonValue& from, engine::FieldReader& reader) {
    if (from.IsNumber()) {
      to = Duration(from.AsInteger());
      return true;
    }
    // The cast hands the reader the base type, because reading a Duration here would ask for this
    // custom reader again.
    return reader.Read(static_cast<DurationPreset&>(to), from);
  };
  constexpr auto write = [](const Duration& from, std::string& to) { to += std::to_string(from.TotalSeconds()); };
  static const engine::CustomValue custom = engine::CustomOf<Duration, read, write>("duration");
  return custom;
}

// Null both without a manager and when the manager has no configuration for the type. A result
// other than null thus also proves that the manager exists, which GiveOutReward relies on.
PrivilegeSystem::PrivilegeConfig* RewardPrivilege::Config() const {
  auto* manager = Drav::EntryPoint::Get<PrivilegeManager>();
  return manager ? manager->TryGetConfig<PrivilegeSystem::PrivilegeConfig>(_type) : nullptr;
}
bool RewardPrivilege::CanGiveOutReward() const { return !IsNull() && Config(); }
// Asks only for the manager. A scene can pass this test while CanGiveOutReward still refuses for
// lack of a configuration.
bool RewardPrivilege::CanBeCreditedHere() const { return Drav::EntryPoint::Get<PrivilegeManager>() != nullptr; }
bool RewardPrivilege::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  auto* manager = Drav::EntryPoint::Get<PrivilegeManager>();
  // A permanent privilege needs its own call, because DurationSeconds returns 0 for it.
  if (_isPermanent)
    manager->GrantPrivilegePermanent(_type);
  else
    manager->GrantPrivilege(_type, DurationSeconds());
  return true;
}
engine::ui::Picture RewardPrivilege::GetIcon(Context) const {
  auto* config = Config();
  return config ? config->Icon() : engine::ui::Picture();
}
std::string RewardPrivilege::GetTextName(Context) const {
  auto* config = Config();
  return config ? config->Name() : "";
}
std::string RewardPrivilege::GetTextDescription(Context, float) const {
  using Time = Utils::TimeFormatter;
  return _isPermanent ? engine::Translate("key_permanent")
                      : Time::FormatTime(DurationSeconds(), Time::Format::Full, Time::TimeComponents::All,
                                         Time::TimeComponents::None, Time::CompressionLevel::Strong);
}

static const Drav::VehicleManagment::VehicleResource* FindResource(const std::string& vehicleId) {
  const engine::Ref cars = engine::content.Find<Drav::VehicleManagment::VehicleResourceContainer>(
      Drav::GameConstants::RESOURCES_NAME_CONTAINER_VEHICLES);
  return cars->GetVehicleById(vehicleId);
}
// Null for an id that the container doesn't know, which IsNull of the car rewards then reports.
VehicleCofiguraton* RewardOfVehicle::FindConfig(const std::string& vehicleId) {
  auto* resource = FindResource(vehicleId);
  return resource ? resource->Cofiguraton.get() : nullptr;
}
RewardOfVehicle::RewardOfVehicle(VehicleCofiguraton* config) : _config(config) {}
// Looks the car up by its id on first use and keeps the result. A failed lookup leaves _config
// null, so the next call tries again.
VehicleCofiguraton* RewardOfVehicle::Config() const {
  if (!_config && !_vehicleID.empty()) _config = FindConfig(_vehicleID);
  return _config.get();
}
// The configuration wins over the stored id. A reward built from a configuration has an empty
// _vehicleID until this is called, so read the id through this method and not from the member.
const std::string& RewardOfVehicle::VehicleID() const {
  if (_config) _vehicleID = _config->Id;
  return _vehicleID;
}

// IsNull comes first, since it resolves the configuration from which VehicleID then takes the id.
bool RewardVehicle::CanGiveOutReward() const { return !IsNull() && !PlayerData::IsPurchasedVehicle(VehicleID()); }
bool RewardVehicle::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  PlayerData::PurchaseVehicle(VehicleID());
  return true;
}
engine::ui::Picture RewardVehicle::GetIcon(Context context) const {
  auto* resource = FindResource(VehicleID());
  if (!resource) return {};
  const std::string& icon = resource->Icon;
  // Swaps the folder before the first slash: "a/b" becomes "car photos/b". Without a slash, find
  // returns npos, adding 1 wraps to 0 and the whole name is kept. If there is no large photo, the
  // normal icon is used.
  if (context == Context::UniversalRewardViewer)  // it fills half the screen there
    if (auto large = engine::ui::FindPicture("car photos/" + icon.substr(icon.find('/') + 1))) return large;
  return engine::ui::FindPicture(icon);
}
std::string RewardVehicle::GetTextName(Context) const { return engine::Translate("key_car_alternative"); }
// Only a car that can be bought has a price; one that is unlocked in another way counts as zero. A
// currency other than soft is booked as hard.
PriceContainer RewardVehicle::GetPriceReward() const {
  auto* config = Config();
  if (!config || config->UnlockType != Drav::VehicleManagment::UnlockType::Purchasable) return {};
  bool soft = config->TypeCurrency == Drav::TypeCurrency::Soft;
  return {soft ? config->Price() : 0, soft ? 0 : config->Price()};
}

static constexpr const char* GENERAL_TUNING_ICON = "rewards/Tuning"_inContent;
// The kinds that a tuning reward can hold. Elements goes through them in this order for a reward
// of all tuning, so a kind added here is also given out, priced and offered by existing rewards of
// that sort.
static constexpr TuningType s_SupportedTuning[] = {
    TuningType::BodyColor, TuningType::Liveries, TuningType::Tinting,    TuningType::Neon,       TuningType::Disks,
    TuningType::Spoiler,   TuningType::Plate,    TuningType::Suspension, TuningType::SmokeColor, TuningType::Beep};

// Logs each time it refuses, so a reward with a wrong kind leaves a message on every check.
static bool IsSupported(TuningType type) {
  if (std::ranges::find(s_SupportedTuning, type) != std::end(s_SupportedTuning)) return true;
  engine::LogError("RewardTuning: Tuning Type {} not Supported!!!", NameOf(type));
  return false;
}

// Without a configuration the count is 0, which makes the loops and bounds checks that use it stop
// before they touch the car.
int RewardTuning::CountOf(TuningType type) const {
  auto* config = Config();
  return config ? config->TuningConfig->GetElementLength(type) : 0;
}
// All elements that this reward names, also those that the player owns already.
std::vector<std::pair<TuningType, int>> RewardTuning::Elements() const {
  std::vector<std::pair<TuningType, int>> all;
  auto addAll = [&](TuningType type) {
    for (int i = 0; i < CountOf(type); ++i) all.emplace_back(type, i);
  };
  // For a car with three neon elements, index -1 yields (Neon, 0), (Neon, 1) and (Neon, 2), while
  // index 2 yields only (Neon, 2). The single index isn't checked against the list here; IsNull
  // does that before anything is given.
  if (_allTuning)
    std::ranges::for_each(s_SupportedTuning, addAll);
  else if (!IsSupported(_tuningType))
    return all;
  else if (_indexTuning < 0)
    addAll(_tuningType);
  else
    all.emplace_back(_tuningType, _indexTuning);
  return all;
}
bool RewardTuning::IsNull() const {
  auto* config = Config();
  if (!config) return true;
  if (_allTuning) return false;
  if (!IsSupported(_tuningType)) return true;
  // A negative index always passes, because it means the whole kind. With three elements, 2 is the
  // last valid index and 3 is logged and refused.
  if (_indexTuning < CountOf(_tuningType)) return false;
  engine::LogError("RewardTuning: Index {} - Out of Bounds for Tuning Type {} in Vehicle {}!!!", _indexTuning,
                   NameOf(_tuningType), VehicleID());
  return true;
}
bool RewardTuning::CanApplyTuning(TuningType type, int index) const {
  return !PlayerData::GetTuningPurchasedElement(VehicleID(), type, index, false);
}
// One element that the player lacks is enough. An empty list gives false, so a car without
// elements of the kind has nothing to give.
bool RewardTuning::CanApply() const {
  return std::ranges::any_of(Elements(),
                             [this](auto& element) { return CanApplyTuning(element.first, element.second); });
}
void RewardTuning::GiveOutTuning(TuningType type, int index) const {
  PlayerData::SetTuningPurchasedElement(VehicleID(), type, index, true);
}
bool RewardTuning::GiveOutReward(float) {
  if (!CanGiveOutReward()) return false;
  // Marks the owned elements again along with the missing ones, so the player has the full set
  // afterwards.
  for (auto [type, index] : Elements()) GiveOutTuning(type, index);
  return true;
}
PriceContainer RewardTuning::GetTuningPrice(TuningType type, int index) const {
  // This also guards the next line: without a configuration CountOf is 0, and Config() isn't
  // dereferenced.
  if (index >= CountOf(type)) return {};
  return PriceOf(*Config()->TuningConfig->GetElements(type)[size_t(index)], type);
}
// The full value of the reward. Elements that the player already owns are counted too, so the sum
// doesn't shrink as the collection grows.
PriceContainer RewardTuning::GetPriceReward() const {
  PriceContainer sum;
  for (auto [type, index] : Elements()) sum.Add(GetTuningPrice(type, index));
  return sum;
}

// Chooses the list by a pointer to member, so one bounds check serves the four kinds that have
// colours. A kind without a colour list returns white and logs nothing.
engine::Color GetTuningColor(const VehicleCofiguraton* config, TuningType type, int index) {
  using Lists = Drav::Data::VehicleTuningConfiguration;
  auto list = type == TuningType::BodyColor    ? &Lists::BodyColors
              : type == TuningType::Tinting    ? &Lists::WindowColors
              : type == TuningType::Neon       ? &Lists::NeonColors
              : type == TuningType::SmokeColor ? &Lists::SmokeColors
                                               : nullptr;
  const Lists* tuning = config ? config->TuningConfig.get() : nullptr;
  if (list && tuning && index >= 0 && index < int((tuning->*list).size())) return (tuning->*list)[size_t(index)].Value;
  if (list) engine::LogError("Invalid Index Tuning: {} for {}!!!", index, NameOf(type));
  return {1, 1, 1, 1};
}
// Goes from index to element and from the element's value to a path. Either step can fail, as can
// a missing configuration, and the result is then an empty string.
std::string GetTuningIconPath(const VehicleCofiguraton* config, TuningType type, int index) {
  auto* tuning = config ? config->TuningConfig.get() : nullptr;
  if (!tuning) return "";
  // Generic because it serves three different pairs of list and path table.
  auto pathIn = [index](const auto& list, const auto& paths) -> std::string {
    if (index < 0 || index >= int(list.size())) return "";
    auto found = paths.find(list[size_t(index)].Value);
    return found == paths.end() ? "" : found->second;
  };
  switch (type) {
    case TuningType::Liveries: return pathIn(tuning->Liveries, TuningConstants::LiveryIconPaths);
    case TuningType::Disks: return pathIn(tuning->Wheels, TuningConstants::WheelsIconPaths);
    case TuningType::Spoiler: return pathIn(tuning->Spoilers, TuningConstants::SpoilerIconsPaths);
    default: return "";
  }
}

// Tries from the specific to the general: a reward of all tuning has one common picture, a single
// element its own, and whatever has none of its own gets the picture of its kind. Index -1 takes
// that last way, since pathIn refuses negative indices.
engine::ui::Picture RewardTuning::GetIcon(Context) const {
  using engine::ui::FindPicture;
  if (_allTuning) return FindPicture(GENERAL_TUNING_ICON);
  engine::ui::Picture own = FindPicture(GetTuningIconPath(Config(), _tuningType, _indexTuning));
  return own ? own : FindPicture("rewards/" + NameOf(_tuningType));
}
RewardColor RewardTuning::GetColorIcon(Context) const {
  // A colour belongs to one element, so a whole kind or a whole car gets the empty value. This
  // check also keeps -1 from being logged as an invalid index.
  if (_allTuning || _indexTuning < 0) return {};
  return GetTuningColor(Config(), _tuningType, _indexTuning);
}

}  // namespace Kelto::RewardSystem
