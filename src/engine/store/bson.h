#pragma once
// JSON values as the database's binary documents. Whole numbers take 32 bits where they fit, else 64; "_id" is an
// object id.
#include "engine/types/json.h"

struct _bson_t;

namespace engine {

bool WriteBson(_bson_t* to, const JsonValue& record);  // false: a member's name or a text can't be stored
JsonValue ReadBson(const _bson_t* from);

}  // namespace engine
