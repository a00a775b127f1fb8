/*
 * Evaluates the conditions of an asset and describes their fields to the type system. A Conditions
 * list asks its entries, and an entry with an instance passes the question on to it;
 * ConditionPrivilege then asks the privilege source found in the world.
 */
#include "foundation/conditions.h"

#include <algorithm>

#include "engine/scene/scene.h"
#include "engine/types/stored_name.h"

namespace Kelto::ConditionSystem {

DESCRIBE(ConditionBase) {}
DESCRIBE(ConditionPrivilege) {
  STORED_AS("Kelto.ConditionSystem.ConditionPrivilege");
  FIELDS(_type, _requiredActive);
}
DESCRIBE(Condition) { FIELDS(_conditionInstance, _noneCompleted); }
DESCRIBE(Conditions) { FIELDS(_conditions, _nullOrEmptyCompleted); }

bool ConditionPrivilege::Completed() const {
  if (auto* privileges = engine::world.FindFirst<Drav::IPrivilegeSource>())
    return privileges->IsPrivilegeActive(_type) == _requiredActive;
  // Without a source the answer is false even when the privilege is required to be inactive.
  engine::LogError("Error Get Completed - ConditionPrivilege - Manager is Null!!!");
  return false;
}

bool Conditions::Completed() const {
  bool all = std::all_of(_conditions.begin(), _conditions.end(), [](const Condition& c) { return c.Completed(); });
  return all && _nullOrEmptyCompleted;
}

}  // namespace Kelto::ConditionSystem
