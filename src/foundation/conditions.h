#pragma once
// Yes-or-no conditions that configuration assets list: whether a shop item may be offered, for instance.
#include <memory>
#include <vector>

#include "engine/types/type.h"

namespace Drav {

enum class PrivilegeType : int32_t { NoAds = 0, Premium = 1, IAPBonus = 2 };
ENUM(PrivilegeType, NoAds, Premium, IAPBonus)

// Implemented by the scene's privilege manager.
struct IPrivilegeSource {
  virtual ~IPrivilegeSource() = default;
  virtual bool IsPrivilegeActive(PrivilegeType type) = 0;
};

}  // namespace Drav

namespace Kelto::ConditionSystem {

class ConditionBase {
  CLASS(ConditionBase, void)
 public:
  virtual ~ConditionBase() = default;
  virtual bool Completed() const = 0;
  virtual std::unique_ptr<ConditionBase> Clone() const = 0;
};

class ConditionPrivilege : public ConditionBase {  // the player holds a privilege, or doesn't
  CLASS(ConditionPrivilege, ConditionBase)
 public:
  ConditionPrivilege() = default;
  ConditionPrivilege(Drav::PrivilegeType type, bool requiredExist) : _type(type), _requiredActive(requiredExist) {}
  bool Completed() const override;
  std::unique_ptr<ConditionBase> Clone() const override { return std::make_unique<ConditionPrivilege>(*this); }

 private:
  Drav::PrivilegeType _type = Drav::PrivilegeType::NoAds;
  bool _requiredActive = true;
};

class Condition {
  CLASS(Condition, void)
 public:
  Condition() = default;
  explicit Condition(std::unique_ptr<ConditionBase> instance) : _conditionInstance(std::move(instance)) {}
  bool IsNull() const { return !_conditionInstance; }
  bool Completed() const { return _conditionInstance ? _conditionInstance->Completed() : _noneCompleted; }

 private:
  std::unique_ptr<ConditionBase> _conditionInstance;
  bool _noneCompleted = true;
};

class Conditions {
  CLASS(Conditions, void)
 public:
  bool IsNullOrEmpty() const { return _conditions.empty(); }
  // False when a condition doesn't hold. If all hold, or there are none, the result is _nullOrEmptyCompleted.
  bool Completed() const;

 private:
  std::vector<Condition> _conditions;
  bool _nullOrEmptyCompleted = true;
};

}  // namespace Kelto::ConditionSystem
