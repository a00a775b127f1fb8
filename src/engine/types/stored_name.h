#pragma once
// The names by which saved documents know classes, where a value may be of one of several. They stand in players'
// saves, and so stay as they are when the class is renamed or moved.
//
//   DESCRIBE(RewardCar) { STORED_AS("Prizes.Car"); FIELD(m_Car); }
#include <map>

#include "engine/types/type.h"

namespace engine {

void AddStoredName(const TypeInfo& type, const char* name);
const std::map<std::string, const TypeInfo*, std::less<>>& StoredNames();

}  // namespace engine

#define STORED_AS(name) engine::AddStoredName(StaticType(), name)
