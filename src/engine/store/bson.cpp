#include "engine/store/bson.h"

#include <bson/bson.h>

#include <cstring>

namespace engine {

static bool AppendValue(bson_t* to, const std::string& key, const JsonValue& value) {
  const char* name = key.c_str();
  int length = int(key.size());
  if (std::memchr(name, 0, key.size())) return true;  // left out: only a changed game sends such a name
  if (value.IsBool()) return bson_append_bool(to, name, length, value.AsBool());
  if (value.IsInteger()) {
    int64_t number = value.AsInteger();
    return number == int32_t(number) ? bson_append_int32(to, name, length, int32_t(number))
                                     : bson_append_int64(to, name, length, number);
  }
  if (value.IsNumber()) return bson_append_double(to, name, length, value.AsDouble());
  if (value.IsString()) {
    const std::string& text = value.AsString();
    bson_oid_t id;
    if (key == "_id" && bson_oid_is_valid(text.c_str(), text.size())) {
      bson_oid_init_from_string(&id, text.c_str());
      return bson_append_oid(to, name, length, &id);
    }
    return bson_append_utf8(to, name, length, text.data(), int(text.size()));
  }
  if (value.IsNull()) return bson_append_null(to, name, length);

  bson_t child;
  bool sound = true;
  if (value.IsRecord()) {
    bson_append_document_begin(to, name, length, &child);
    sound = WriteBson(&child, value);
    bson_append_document_end(to, &child);
  } else {
    bson_append_array_begin(to, name, length, &child);
    size_t index = 0;
    for (const JsonValue& item : value.Items()) sound = AppendValue(&child, std::to_string(index++), item) && sound;
    bson_append_array_end(to, &child);
  }
  return sound;
}

bool WriteBson(bson_t* to, const JsonValue& record) {
  bool sound = true;
  for (const JsonValue& member : record.Items()) sound = AppendValue(to, member.Key, member) && sound;
  return sound;
}

static JsonValue ReadBsonValue(bson_iter_t& at) {
  uint32_t length = 0;
  const uint8_t* data = nullptr;
  switch (bson_iter_type(&at)) {
    case BSON_TYPE_BOOL: return bson_iter_bool(&at);
    case BSON_TYPE_INT32: return bson_iter_int32(&at);
    case BSON_TYPE_INT64: return bson_iter_int64(&at);
    case BSON_TYPE_DOUBLE: return bson_iter_double(&at);
    case BSON_TYPE_UTF8: {
      const char* text = bson_iter_utf8(&at, &length);
      return std::string(text, length);
    }
    case BSON_TYPE_OID: {
      char text[25];
      bson_oid_to_string(bson_iter_oid(&at), text);
      return text;
    }
    case BSON_TYPE_DOCUMENT: bson_iter_document(&at, &length, &data); break;
    case BSON_TYPE_ARRAY: bson_iter_array(&at, &length, &data); break;
    default: return {};
  }
  bson_t child;
  if (!bson_init_static(&child, data, length)) return {};
  JsonValue members = ReadBson(&child);
  return BSON_ITER_HOLDS_ARRAY(&at) ? JsonValue::List(std::move(members.Items())) : members;
}

JsonValue ReadBson(const bson_t* from) {
  JsonValue record = JsonValue::Record();
  bson_iter_t at;
  if (!bson_iter_init(&at, from)) return record;
  while (bson_iter_next(&at)) {
    JsonValue value = ReadBsonValue(at);
    value.Key = bson_iter_key(&at);
    record.Items().push_back(std::move(value));
  }
  return record;
}

}  // namespace engine
