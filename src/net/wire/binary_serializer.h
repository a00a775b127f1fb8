#pragma once
// Turns lists of values into packets and back. A packet is a header of four bytes (B5 ED, version, flags) and a body:
// the number of values, then each one's type id and payload. Long bodies are compressed when the caller asks for it.
//
// Type ids are part of what client and server agree on, so each type is registered under a fixed one.
#include <optional>

#include "net/wire/binary_converter.h"

namespace Nox::Serialization {

struct Header {
  static constexpr uint16_t MAGIC = 0xEDB5;
  static constexpr uint8_t VERSION = 1, FLAG_COMPRESSED = 1;
  static constexpr size_t Size = 4;
};
struct Constants {
  static constexpr size_t CompressionThreshold = 512;
  // For the state of an object and for a remote call, which others send many times a second.
  static constexpr ReadBudget StateBudget{.Memory = 16 * 1024, .Levels = 8};
};

class BinarySerializer {
 public:
  static Bytes Serialize(const Value& value, bool compress);
  static Bytes SerializeArray(std::span<const Value> values, bool compress);
  static void SerializeArray(BinaryWriter& writer, std::span<const Value> values, bool compress);  // appends

  // Missing data (no pointer) gives no values. All other faults throw a WireError.
  static std::vector<Value> DeserializeArray(std::span<const uint8_t> data);
  static std::vector<Value> DeserializeArray(std::span<const uint8_t> data, ReadBudget& budget);
  template <class T> static T Deserialize(std::span<const uint8_t> data) {
    auto values = DeserializeArray(data);
    return values.empty() ? T{} : values.front().As<T>();
  }

  // Uncompresses and checks a packet's body, for callers that read the values themselves. Returns how many there are;
  // the first one begins at offset 4.
  static size_t Unpack(std::span<const uint8_t> packet, Bytes& body, ReadBudget& budget);

  // Returns the memory that a receiver needs to read this value; nothing if that is more than the budget.
  static std::optional<size_t> CostOf(const Value& value, ReadBudget most);

  // Begins a packet whose body the caller writes. The sender may compress it later, on any thread.
  static void WriteHeader(BinaryWriter& writer);
  static Bytes Compressed(std::span<const uint8_t> packet);  // the same packet when its body is short

  template <class T> static void WriteObject(BinaryWriter& writer, const T& value) { writer.Write(value); }
  template <class T> static T ReadObject(BinaryReader& reader) { return reader.Read<T>(); }

  // The converter lives as long as the program. Registering the same type under the same id again changes nothing.
  static void RegisterConverter(const IBinaryTypeConverter& converter, uint8_t typeId);
  static uint8_t RegisterConverter(const IBinaryTypeConverter& converter);  // an id made from the type's name
  template <class C> static void Register(uint8_t typeId) {
    static const C converter;
    RegisterConverter(converter, typeId);
  }
  static uint8_t GenerateStableTypeId(std::string_view typeName);

  static const IBinaryTypeConverter* TryGetConverterById(uint8_t id);
  static const WireType* TryGetConverterTypeByTypeId(uint8_t id);
  static const WireType& TypeById(uint8_t id, const char* unknown);  // fails with that text and the id
};

}  // namespace Nox::Serialization
