#pragma once
// Messages to the quests: the player drove so far, entered a scene, knocked something down. Game code never touches a
// quest; it sends a message to QuestController::SendMessage. Each quest has a rule that says which messages count for
// it.
#include <string>
#include <vector>

#include "engine/types/type.h"

namespace Kelto::QuestSystem {

// Stored in content and saves: numbers never change their meaning. Each comment names the value, then the parameters.
enum class QuestMessageType : int32_t {
  None,
  ReachedPoint,
  TookDamage,
  Distance,       // metres; IsDead
  MaxSpeed,       // km/h; Region
  PropKnockdown,  // PropType, IsPropKnockdownAfterRecovery
  SurviveOnDerby,
  SurviveOnDerbyTotal,
  EnteredScene,  // the scene's name
  Drift,
  DriftTotal,
  Refual,  // FuelType
  HitOtherPlayer,
  Lowrider,
  LowriderTotal,
  MapQuestCompleted,
  RepairCar,
  EarnedSoft,
  EarnedHard,
  SendChatMessage,
  SpendSoft,
  SpendHard,
  SendFriendRequest,
  VisitedRegionsTotal,
  DialoguePhrase,      // DialogueActor
  TournamentComplete,  // the tournament's name; TournamentPosition
  OwnsVehiclesTotal,
  PurchasedVehiclesTotal,
  OwnsCollectibleVehiclesTotal,
  InstalledVehicleTuning,  // Tuning
  InstalledAnyTuningOnVehicles,
  InstalledAllTuningOnVehicles,
  UnlockedAllTuningComponents,
  UpgradeVehicleAnyStats,
  UpgradeVehicleAnyStatsToMax,
  UpgradeVehicleAllStats,
  RampBuggyClaimedPartsCount,
  RewardAdWasViewed,
};
ENUM(QuestMessageType, None, ReachedPoint, TookDamage, Distance, MaxSpeed, PropKnockdown, SurviveOnDerby,
     SurviveOnDerbyTotal, EnteredScene, Drift, DriftTotal, Refual, HitOtherPlayer, Lowrider, LowriderTotal,
     MapQuestCompleted, RepairCar, EarnedSoft, EarnedHard, SendChatMessage, SpendSoft, SpendHard, SendFriendRequest,
     VisitedRegionsTotal, DialoguePhrase, TournamentComplete, OwnsVehiclesTotal, PurchasedVehiclesTotal,
     OwnsCollectibleVehiclesTotal, InstalledVehicleTuning, InstalledAnyTuningOnVehicles, InstalledAllTuningOnVehicles,
     UnlockedAllTuningComponents, UpgradeVehicleAnyStats, UpgradeVehicleAnyStatsToMax, UpgradeVehicleAllStats,
     RampBuggyClaimedPartsCount, RewardAdWasViewed)

enum class QuestLocationID : int32_t {
  None,  // no place
  Any,   // only in definitions
  Airport,
  AutoShop,
  Center,
  CoffeeHouse,
  Confectionery,
  DNS,
  DPSPost_Hangar,
  DPSPost_Kitayka,
  DPSPost_Village,
  DerbyArena,
  Gallery,
  Garages,
  Hangar,
  KidsStore,
  Kitayka,
  Lowriding,
  MagniCosmetic,
  Metropolis,
  Monument,
  Pyatera,
  ShaurmaPlace,
  SkatePark,
  Slavitsa,
  SouthMall,
  Svetoforov,
  TrackEnd,
  TrainingGround,
  Village,
};
ENUM(QuestLocationID, None, Any, Airport, AutoShop, Center, CoffeeHouse, Confectionery, DNS, DPSPost_Hangar,
     DPSPost_Kitayka, DPSPost_Village, DerbyArena, Gallery, Garages, Hangar, KidsStore, Kitayka, Lowriding,
     MagniCosmetic, Metropolis, Monument, Pyatera, ShaurmaPlace, SkatePark, Slavitsa, SouthMall, Svetoforov, TrackEnd,
     TrainingGround, Village)

enum class QuestMessageParameterType : int32_t {
  FuelType,
  PropType,
  IsDead,
  DialogueActor,
  TournamentPosition,
  Tuning,
  IsPropKnockdownAfterRecovery,
  Region,  // the term of its name
};
ENUM(QuestMessageParameterType, FuelType, PropType, IsDead, DialogueActor, TournamentPosition, Tuning,
     IsPropKnockdownAfterRecovery, Region)
enum class QuestMessageParameterValueType : int32_t { Int, String, Bool };
ENUM(QuestMessageParameterValueType, Int, String, Bool)

struct QuestMessageParameter {
  CLASS(QuestMessageParameter, void)
 public:
  QuestMessageParameterType type{};
  QuestMessageParameterValueType valueType{};
  int32_t intValue = 0;
  std::string stringValue;
  bool boolValue = false;

  QuestMessageParameter() = default;
  QuestMessageParameter(QuestMessageParameterType kind, int32_t value) : type(kind), intValue(value) {}
  QuestMessageParameter(QuestMessageParameterType kind, std::string value)
      : type(kind), valueType(QuestMessageParameterValueType::String), stringValue(std::move(value)) {}
  QuestMessageParameter(QuestMessageParameterType kind, const char* value)
      : QuestMessageParameter(kind, std::string(value)) {}
  QuestMessageParameter(QuestMessageParameterType kind, bool value)
      : type(kind), valueType(QuestMessageParameterValueType::Bool), boolValue(value) {}
};

struct QuestMessage {
  CLASS(QuestMessage, void)
 public:
  using Parameters = std::vector<QuestMessageParameter>;
  QuestMessageType type{};
  int32_t intValue = 0;                           // the amount
  std::string stringValue;                        // a name; "" for none
  QuestLocationID locationID{};                   // the place
  std::vector<QuestMessageParameter> parameters;  // in the order that the sender documents

  QuestMessage() = default;
  explicit QuestMessage(QuestMessageType what, Parameters more = {}) : type(what), parameters(std::move(more)) {}
  QuestMessage(QuestMessageType what, int32_t value, Parameters more = {})
      : type(what), intValue(value), parameters(std::move(more)) {}
  QuestMessage(QuestMessageType what, std::string name, Parameters more = {})
      : type(what), stringValue(std::move(name)), parameters(std::move(more)) {}
  QuestMessage(QuestMessageType what, QuestLocationID where, Parameters more = {})
      : type(what), locationID(where), parameters(std::move(more)) {}
};

enum class QuestMessageRuleParametersType : int32_t {
  Without,   // the message must have none
  Optional,  // parameters are ignored
  Required,  // each must satisfy the rule at its position
};
ENUM(QuestMessageRuleParametersType, Without, Optional, Required)
enum class QuestMessageParameterRuleType : int32_t { Any, Has, Excludes };
ENUM(QuestMessageParameterRuleType, Any, Has, Excludes)
enum class QuestIntComparisonType : int32_t { Equal, Greater, GreaterOrEqual, Less, LessOrEqual };  // than the rule's
ENUM(QuestIntComparisonType, Equal, Greater, GreaterOrEqual, Less, LessOrEqual)

class QuestMessageParameterRule {
  CLASS(QuestMessageParameterRule, void)
 public:
  bool Equals(const QuestMessageParameter& parameter) const;
  QuestMessageParameter GetMessageParameter() const;  // always of the type Int
  static bool CompareInt(int a, int b, QuestIntComparisonType comparisonType);

 private:
  QuestMessageParameterType _type{};
  QuestMessageParameterRuleType _ruleType{};
  QuestMessageParameterValueType _valueType{};
  QuestIntComparisonType _intComparisonType{};
  int32_t _intValue = 0;
  std::string _stringValue;
  bool _boolValue = false;
};

class QuestMessageRule {
  CLASS(QuestMessageRule, void)
 public:
  QuestMessageType ReceivingType() const { return _receivingType; }
  QuestMessageRuleParametersType ParametersType() const { return _parametersType; }
  const std::vector<QuestMessageParameterRule>& OptionalParameters() const { return _optionalParameters; }
  bool IsMessageValid(const QuestMessage& message) const;
  std::vector<QuestMessageParameter> GetMessageParameters() const;  // the parameters of a message that fits this rule

 private:
  QuestMessageType _receivingType{};
  QuestMessageRuleParametersType _parametersType{};
  std::vector<QuestMessageParameterRule> _optionalParameters;
};

}  // namespace Kelto::QuestSystem
