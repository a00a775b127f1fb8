#include "foundation/async_serializers.h"

#include <stdexcept>

#include "engine/text/unicode.h"
#include "engine/types/document.h"

namespace UtilityScripts::Serializer {

using engine::Kind;
using engine::TypeInfo;
using engine::ValueType;

// ---- JSON ----

static engine::Task<std::string> WriteJson(const void* data, const ValueType& type, const engine::Format& format) {
  if (!data) throw std::invalid_argument("data");
  std::string json;
  engine::WriteValue(json, data, type, format);
  engine::Completion<std::string> written;
  written.Set(std::move(json));
  return written.Get();
}
static void ReadJson(void* to, const ValueType& type, std::string_view json, const engine::Format& format) {
  if (engine::IsBlank(json)) throw std::invalid_argument("json");
  engine::Problem problem;
  auto value = engine::ParseJson(json, &problem);
  if (!value) throw std::invalid_argument(problem.What);
  engine::FieldReader reader("json", format);
  if (!reader.ReadValue(to, type, *value)) throw std::invalid_argument(reader.Problems.at(0).What);
}

engine::Task<std::string> JsonUtilityAsyncSerializer::Write(const void* data, const ValueType& type) {
  return WriteJson(data, type, engine::PlainFormat);
}
void JsonUtilityAsyncSerializer::Read(void* to, const ValueType& type, std::string_view json) {
  ReadJson(to, type, json, engine::PlainFormat);
}
engine::Task<std::string> JsonLibraryAsyncSerializer::Write(const void* data, const ValueType& type) {
  return WriteJson(data, type, engine::SharedFormat);
}
void JsonLibraryAsyncSerializer::Read(void* to, const ValueType& type, std::string_view json) {
  ReadJson(to, type, json, engine::SharedFormat);
}

// ---- Bytes ----

namespace {

constexpr char BinaryMark = 'B';  // comes first, so that no value is written as a blank text
constexpr int DeepestNesting = 64;

// Numbers stand as they lie in memory. Texts, lists and maps begin with their length, owned records with their class.
class BinaryWriter {
 public:
  std::string Bytes{BinaryMark};

  void Value(const void* value, const ValueType& type) {
    switch (type.Kind) {
      case Kind::String: return Text(*static_cast<const std::string*>(value));
      case Kind::Record: return Record(value, type.Type());
      case Kind::Array:
        Count(type.Count(value));
        for (size_t i = 0; i < type.Count(value); ++i) Value(type.At(const_cast<void*>(value), i), *type.Element);
        return;
      case Kind::Map: return Map(value, type);
      case Kind::Optional:
        Bytes += char(type.Get(value) != nullptr);
        if (const void* held = type.Get(value)) Value(held, *type.Element);
        return;
      case Kind::Owned:
        if (!type.Get(value)) return Text("");
        Text(type.Dynamic(value)->Name);
        return Record(type.Get(value), *type.Dynamic(value));
      case Kind::Custom: {  // has no other form than its JSON
        std::string json;
        engine::WriteValue(json, value, type, engine::PlainFormat);
        return Text(json);
      }
      case Kind::Ref: throw std::invalid_argument("a reference can't be serialized");
      default: Bytes.append(static_cast<const char*>(value), type.Size);
    }
  }

 private:
  void Count(size_t count) {
    auto number = uint32_t(count);
    Bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
  }
  void Text(std::string_view text) {
    Count(text.size());
    Bytes += text;
  }
  void Record(const void* record, const TypeInfo& type) {
    for (const engine::Field& field : type.Fields) Value(static_cast<const char*>(record) + field.Offset, *field.Value);
  }
  void Map(const void* map, const ValueType& type) {
    Count(type.Count(map));
    std::pair context{this, type.Element};
    type.ForEach(map, &context, [](void* given, std::string_view key, const void* value) {
      auto [writer, element] = *static_cast<decltype(context)*>(given);
      writer->Text(key);
      writer->Value(value, *element);
    });
  }
};

class BinaryReader {
 public:
  explicit BinaryReader(std::string_view bytes) : m_Rest(bytes) {}

  void Whole(void* to, const ValueType& type) {
    Require(Take(1)[0] == BinaryMark);
    Value(to, type, 0);
    Require(m_Rest.empty());
  }

 private:
  static void Require(bool sound) {
    if (!sound) throw std::invalid_argument("the serialized data is damaged");
  }
  std::string_view Take(size_t size) {
    Require(size <= m_Rest.size());
    return std::exchange(m_Rest, m_Rest.substr(size)).substr(0, size);
  }
  size_t Count() {  // never more than there are bytes left, so that a lie allocates nothing
    uint32_t count;
    std::memcpy(&count, Take(sizeof count).data(), sizeof count);
    Require(count <= m_Rest.size());
    return count;
  }
  std::string_view Text() { return Take(Count()); }

  void Value(void* to, const ValueType& type, int depth) {
    Require(to && ++depth <= DeepestNesting);
    switch (type.Kind) {
      case Kind::Bool: *static_cast<bool*>(to) = Take(1)[0] != 0; return;
      case Kind::String: *static_cast<std::string*>(to) = Text(); return;
      case Kind::Record: return Record(to, type.Type(), depth);
      case Kind::Array: {
        size_t count = Count();
        if (type.Resize) type.Resize(to, count);
        Require(count == type.Count(to));
        for (size_t i = 0; i < count; ++i) Value(type.At(to, i), *type.Element, depth);
        return;
      }
      case Kind::Map:
        type.Resize(to, 0);
        for (size_t count = Count(); count > 0; --count) Value(type.Insert(to, Text()), *type.Element, depth);
        return;
      case Kind::Optional: {
        static const TypeInfo any;
        if (void* held = type.Emplace(to, Take(1)[0] ? &any : nullptr)) Value(held, *type.Element, depth);
        return;
      }
      case Kind::Owned: return Owned(to, type, depth);
      case Kind::Custom: return ReadJson(to, type, Text(), engine::PlainFormat);
      case Kind::Ref: return Require(false);
      default: std::memcpy(to, Take(type.Size).data(), type.Size);
    }
  }
  void Record(void* record, const TypeInfo& type, int depth) {
    for (const engine::Field& field : type.Fields)
      Value(static_cast<char*>(record) + field.Offset, *field.Value, depth);
  }
  void Owned(void* to, const ValueType& type, int depth) {
    std::string_view name = Text();
    const TypeInfo* named = name.empty() ? nullptr : engine::FindType(name);
    Require(name.empty() || (named && named->Create && named->Is(type.Type())));
    if (void* record = type.Emplace(to, named)) Record(record, *named, depth);
  }

  std::string_view m_Rest;
};

}  // namespace

engine::Task<std::string> BinaryAsyncSerializer::Write(const void* data, const ValueType& type) {
  if (!data) throw std::invalid_argument("data");
  BinaryWriter writer;
  writer.Value(data, type);
  co_return std::move(writer.Bytes);
}
void BinaryAsyncSerializer::Read(void* to, const ValueType& type, std::string_view serializedData) {
  if (engine::IsBlank(serializedData)) throw std::invalid_argument("serializedData");
  BinaryReader(serializedData).Whole(to, type);
}

}  // namespace UtilityScripts::Serializer
