#pragma once
// JSON values as the database's binary documents. Whole numbers take 32 bits where they fit, else 64; "_id" is an
// object id. Members whose names hold a zero are left out, since these documents have no place for them.
#include "engine/types/json.h"

struct _bson_t;

namespace engine {

bool WriteBson(_bson_t* to, const JsonValue& record);  // false: it is too large
JsonValue ReadBson(const _bson_t* from);

}  // namespace engine
