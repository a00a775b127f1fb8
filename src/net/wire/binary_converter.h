#pragma once
// Converters give each type its payload. One stateless converter serves one type; containers and enumerations have
// general ones, records list their fields.
#include <fmt/format.h>

#include "net/wire/binary_stream.h"

namespace Nox::Serialization {

class IBinaryTypeConverter {
 public:
  virtual ~IBinaryTypeConverter() = default;
  virtual WireType& GetSupportedType() const = 0;
  virtual void Write(BinaryWriter& writer, const Value& value) const = 0;  // fails for a value of another type
  virtual Value Read(BinaryReader& reader) const = 0;

  // The same, for callers who know that the value has the supported type.
  virtual void WriteHeld(BinaryWriter& writer, const void* value) const = 0;
  virtual void ReadInto(BinaryReader& reader, void* value) const = 0;
  virtual uint8_t PlainSize() const { return 0; }  // above 0: the payload is the value's own bytes
};

template <class T> class BinaryConverter : public IBinaryTypeConverter {
 public:
  WireType& GetSupportedType() const override { return WireTypeOf<T>(); }
  virtual void Write(BinaryWriter& writer, const T& value) const = 0;
  virtual bool Read(BinaryReader& reader, T& value) const = 0;  // false: the payload says that the value is missing

  void Write(BinaryWriter& writer, const Value& value) const override {
    if (value.IsNull() && CanBeNull<T>())
      WriteMissing(writer);
    else
      Write(writer, value.As<T>());
  }
  Value Read(BinaryReader& reader) const override {
    if constexpr (!IsPlain<T> && !std::is_arithmetic_v<T>) reader.Spend(sizeof(T) + BoxCost);
    T value{};
    if (!Read(reader, value)) return {};
    return Value(std::move(value));
  }
  void WriteHeld(BinaryWriter& writer, const void* value) const override {
    Write(writer, *static_cast<const T*>(value));
  }
  void ReadInto(BinaryReader& reader, void* value) const override { Read(reader, *static_cast<T*>(value)); }

 protected:
  static constexpr size_t BoxCost = 32;  // more memory for what doesn't fit inside a Value

  virtual void WriteMissing(BinaryWriter& writer) const {
    throw WireError("A missing value can't be written as " + WireTypeOf<T>().FullName());
  }
};

// Numbers, vectors, colours, enumerations and texts: what the streams can write by themselves.
template <class T> class PrimitiveConverter : public BinaryConverter<T> {
 public:
  void Write(BinaryWriter& writer, const T& value) const override { writer.Write(value); }
  bool Read(BinaryReader& reader, T& value) const override {
    reader.Read(value);
    return true;
  }
  uint8_t PlainSize() const override { return IsPlain<T> ? sizeof(T) : 0; }
};
template <class TEnum> using EnumConverter = PrimitiveConverter<TEnum>;

// A record that can be missing begins with a byte that says whether it is. The types disagree on what 1 means.
enum class Presence { Always, OneMeansPresent, OneMeansMissing };

// Self lists the fields in the order of the wire: `static void Fields(auto& stream, auto& record) { ... }`.
template <class T, class Self, Presence Marker = Presence::Always> class RecordConverter : public BinaryConverter<T> {
 public:
  void Write(BinaryWriter& writer, const T& record) const override {
    if (Marker != Presence::Always) writer.Byte(Marker == Presence::OneMeansPresent);
    Self::Fields(writer, record);
  }
  bool Read(BinaryReader& reader, T& record) const override {
    if (Marker != Presence::Always && reader.Read<bool>() != (Marker == Presence::OneMeansPresent)) return false;
    Self::Fields(reader, record);
    return true;
  }

 protected:
  void WriteMissing(BinaryWriter& writer) const override {
    if (Marker == Presence::Always) return BinaryConverter<T>::WriteMissing(writer);
    writer.Byte(Marker == Presence::OneMeansMissing);
  }
};

// Says why an entry with this type id can't be a `wanted`; `unknown` is the message for an id that nobody registered.
[[noreturn]] void FailElement(uint8_t id, const WireType& wanted, const char* unknown);

// Every element carries its own type id, also in arrays of numbers.
template <class T> class ArrayConverter : public BinaryConverter<std::vector<T>> {
 public:
  void Write(BinaryWriter& writer, const std::vector<T>& array) const override {
    writer.Write(int32_t(array.size()));
    if constexpr (std::is_same_v<T, Value>) {
      for (const Value& element : array) {
        if (!element.IsNull() && !element.Type()->Converter) FailUnregistered(*element.Type());
        writer.WriteValue(element);
      }
    } else if (!array.empty()) {
      if (!WireTypeOf<T>().Converter) FailUnregistered(WireTypeOf<T>());
      const uint8_t id = WireTypeOf<T>().Id;
      if constexpr (IsPlain<T>) {
        uint8_t* place = writer.Claim(array.size() * (1 + sizeof(T)));
        for (const T& element : array) {
          *place = id;
          std::memcpy(place + 1, &element, sizeof element);
          place += 1 + sizeof element;
        }
      } else {
        for (const T& element : array) {
          writer.Byte(id);
          writer.Write(element);
        }
      }
    }
  }
  bool Read(BinaryReader& reader, std::vector<T>& array) const override {
    array.clear();
    auto length = reader.Read<int32_t>();
    if (length == -1) return false;
    size_t count = reader.Count(length, sizeof(T));
    if constexpr (std::is_same_v<T, Value>) {
      array.reserve(count);
      for (size_t i = 0; i < count; ++i) array.push_back(reader.ReadValue());
    } else {
      const uint8_t wanted = WireTypeOf<T>().Id;
      array.resize(count);
      for (size_t i = 0; i < count; ++i) {
        uint8_t id = *reader.Take(1);
        if (id == 0) continue;  // a null element stays at its default
        if (id != wanted) FailElement(id, WireTypeOf<T>(), "Unknown type ID: {}");
        if constexpr (std::is_same_v<T, bool>)
          array[i] = reader.Read<bool>();
        else
          reader.Read(array[i]);
      }
    }
    return true;
  }

 protected:
  void WriteMissing(BinaryWriter& writer) const override { writer.Write(int32_t(-1)); }

 private:
  [[noreturn]] static void FailUnregistered(const WireType& type) {
    throw WireError("No converter registered for element type: " + type.FullName());
  }
};

// Map is Dictionary<K> or NonAllocDictionary. A missing map is written as an empty one.
template <class K, class Map> class MapConverter : public BinaryConverter<Map> {
 public:
  static constexpr bool AllowsNegativeCount = std::is_same_v<Map, NonAllocDictionary>;

  void Write(BinaryWriter& writer, const Map& map) const override {
    writer.Write(int32_t(map.Count()));
    for (const auto& [key, value] : map) {
      writer.Byte(WireTypeOf<K>().Id);
      writer.Write(key);
      writer.WriteValue(value);
    }
  }
  bool Read(BinaryReader& reader, Map& map) const override {
    map.Clear();
    auto stated = reader.Read<int32_t>();
    if (AllowsNegativeCount && stated < 0) return true;
    size_t count = reader.Count(stated, sizeof(typename Map::Entry));
    if (std::is_same_v<K, std::string> && count > BinaryReader::MaxTextKeys) throw WireError("A map has too many keys");
    std::vector<typename Map::Entry> entries;
    entries.reserve(count);
    for (size_t i = 0; i < count; ++i) {
      uint8_t id = *reader.Take(1);
      K key{};
      if (id == WireTypeOf<K>().Id)
        reader.Read(key);
      else if (id != 0 || std::is_same_v<K, std::string>)
        FailElement(id, WireTypeOf<K>(), "Unknown key type ID: {}");
      entries.push_back({std::move(key), reader.ReadValue("Unknown value type ID: {}")});
    }
    map.Assign(std::move(entries));
    return true;
  }

 protected:
  void WriteMissing(BinaryWriter& writer) const override { writer.Write(int32_t(0)); }
};
template <class K> using DictionaryConverter = MapConverter<K, Dictionary<K>>;
using NonAllocDictionaryConverter = MapConverter<uint8_t, NonAllocDictionary>;

}  // namespace Nox::Serialization
