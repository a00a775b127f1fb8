#pragma once
// Writing and reading the bytes of packets. Numbers are little-endian; a text is the length of its UTF-8 bytes, seven
// bits in each byte, and then the bytes.
//
// Both streams are called with the fields of a record, so that one list of fields serves both directions:
//   static void Fields(auto& stream, auto& room) { stream(room.Id, room.Name, room.MaxPlayers); }
#include <bit>
#include <span>
#include <stdexcept>

#include "net/wire/value.h"

namespace Nox::Serialization {

static_assert(std::endian::native == std::endian::little, "values are copied to packets as they lie in memory");

using Bytes = std::vector<uint8_t>;

// Thrown for a damaged packet, and for a value that can't be written.
struct WireError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct BudgetExceeded : WireError {  // the packet may be sound, but it is more than this reader takes
  using WireError::WireError;
};

// Types whose payload is their own bytes.
template <class T> constexpr bool IsPlainType() {
  if constexpr (std::is_arithmetic_v<T>)
    return !std::is_same_v<T, bool> && !std::is_same_v<T, char16_t>;
  else if constexpr (requires { T::FloatCount; })
    return sizeof(T) == T::FloatCount * sizeof(float) && T::FloatCount <= 4;
  else
    return std::is_enum_v<T> || std::is_same_v<T, engine::Pose> || std::is_same_v<T, Vector2Int> ||
           std::is_same_v<T, Vector3Int> || std::is_same_v<T, RectInt> || std::is_same_v<T, Color32>;
}
template <class T> inline constexpr bool IsPlain = IsPlainType<T>();

// The ids of the built-in types; 0 for all others, which get theirs when they are registered.
template <class T> inline constexpr uint8_t BuiltInId = 0;
template <> inline constexpr uint8_t BuiltInId<int32_t> = 1;
template <> inline constexpr uint8_t BuiltInId<uint8_t> = 2;
template <> inline constexpr uint8_t BuiltInId<int64_t> = 3;
template <> inline constexpr uint8_t BuiltInId<float> = 4;
template <> inline constexpr uint8_t BuiltInId<double> = 5;
template <> inline constexpr uint8_t BuiltInId<char16_t> = 6;
template <> inline constexpr uint8_t BuiltInId<std::string> = 7;
template <> inline constexpr uint8_t BuiltInId<bool> = 8;
template <> inline constexpr uint8_t BuiltInId<engine::Vec2> = 9;
template <> inline constexpr uint8_t BuiltInId<engine::Vec3> = 10;
template <> inline constexpr uint8_t BuiltInId<engine::Vec4> = 11;
template <> inline constexpr uint8_t BuiltInId<Vector2Int> = 12;
template <> inline constexpr uint8_t BuiltInId<Vector3Int> = 13;
template <> inline constexpr uint8_t BuiltInId<engine::Quat> = 14;
template <> inline constexpr uint8_t BuiltInId<engine::Pose> = 15;
template <> inline constexpr uint8_t BuiltInId<engine::Rect> = 16;
template <> inline constexpr uint8_t BuiltInId<RectInt> = 17;
template <> inline constexpr uint8_t BuiltInId<engine::Color> = 18;
template <> inline constexpr uint8_t BuiltInId<Color32> = 19;

class BinaryWriter {
 public:
  // Writes the payload that T's converter gives, without a type id before it.
  template <class T> void Write(const T& value) {
    if constexpr (IsPlain<T>)
      Append(&value, sizeof value);
    else if constexpr (std::is_same_v<T, bool>)
      Byte(value ? 1 : 0);
    else if constexpr (std::is_same_v<T, char16_t>)
      Character(value);
    else if constexpr (std::is_same_v<T, std::string>)
      Text(value);
    else
      Payload(WireTypeOf<T>(), &value);
  }
  template <class... T> void operator()(const T&... fields) { (Write(fields), ...); }

  void WriteValue(const Value& value) {  // its type id, then its payload
    const WireType* type = value.Type();
    if (!type) return Byte(0);
    if (type->PlainSize) {
      uint8_t* place = Claim(size_t(type->PlainSize) + 1);
      *place = type->Id;
      std::memcpy(place + 1, value.Held(), type->PlainSize);
    } else {
      Byte(IdOf(*type));
      Payload(*type, value.Held());
    }
  }
  template <class T> void WriteTyped(const T& value) {  // the same as WriteValue, for a type that the caller knows
    if constexpr (BuiltInId<T> != 0 && (IsPlain<T> || std::is_same_v<T, bool>)) {
      uint8_t* place = Claim(1 + sizeof value);
      *place = BuiltInId<T>;
      std::memcpy(place + 1, &value, sizeof value);
    } else {
      Byte(IdOf(WireTypeOf<T>()));
      Write(value);
    }
  }
  void Byte(uint8_t byte) { *Claim(1) = byte; }
  void Append(const void* bytes, size_t size) {
    if (size) std::memcpy(Claim(size), bytes, size);
  }
  uint8_t* Claim(size_t size) {  // room at the end, to be filled; valid until the next call
    if (size_t(m_End - m_At) < size) Grow(size);
    m_At += size;
    return m_At - size;
  }
  void Block(const Bytes& bytes);  // int32 length and the bytes; -1 for none

  static uint8_t IdOf(const WireType& type);  // fails without a converter

  BinaryWriter() = default;
  BinaryWriter(const BinaryWriter&) = delete;

  size_t Size() const { return size_t(m_At - m_Buffer.data()); }
  std::span<const uint8_t> Written() const { return {m_Buffer.data(), Size()}; }
  uint8_t* At(size_t offset) { return m_Buffer.data() + offset; }
  void Shrink(size_t size) { m_At = m_Buffer.data() + size; }
  void Clear() { Shrink(0); }  // keeps the memory
  Bytes Take() {
    m_Buffer.resize(Size());
    m_At = m_End = nullptr;
    return std::exchange(m_Buffer, {});
  }

 private:
  void Grow(size_t size);
  void Text(std::string_view text);
  void Character(char16_t unit);
  void Payload(const WireType& type, const void* value);

  Bytes m_Buffer;
  uint8_t *m_At = nullptr, *m_End = nullptr;
};

// The memory that a reader may still use, nested packets included. The time for reading grows with the memory. So the
// caller can see from the rest how much work a packet was, also when reading failed.
struct ReadBudget {
  size_t Memory = 4 << 20;
  int Levels = 32;  // of values in values
};

// Doesn't trust the counts in a packet: at least as many bytes must follow, and the budget is charged before memory is
// allocated.
class BinaryReader {
 public:
  static constexpr int MaxTextKeys = 4096;

  explicit BinaryReader(std::span<const uint8_t> data) : m_At(data.data()), m_End(data.data() + data.size()) {}
  BinaryReader(std::span<const uint8_t> data, ReadBudget& budget) : BinaryReader(data) { m_Budget = &budget; }
  BinaryReader(const BinaryReader&) = delete;

  template <class T> void Read(T& value) {
    if constexpr (IsPlain<T>) {
      std::memcpy(static_cast<void*>(&value), Take(sizeof value), sizeof value);
    } else if constexpr (std::is_same_v<T, bool>) {
      value = *Take(1) != 0;
    } else if constexpr (std::is_same_v<T, char16_t>) {
      value = Character();
    } else if constexpr (std::is_same_v<T, std::string>) {
      value = Text();
    } else {
      Payload(WireTypeOf<T>(), &value);
    }
  }
  template <class T> T Read() {
    T value{};
    Read(value);
    return value;
  }
  template <class... T> void operator()(T&... fields) { (Read(fields), ...); }

  Value ReadValue(const char* unknown = "Unknown type ID: {}");  // reads a type id, then its payload
  // Reads a type id, which must be that of a T, and its payload. Null leaves the value as it is.
  template <class T> void ReadTyped(T& value) {
    uint8_t id = *Take(1);
    if (id != (BuiltInId<T> ? BuiltInId<T> : WireTypeOf<T>().Id)) {
      if (id != 0) FailTyped(id, WireTypeOf<T>());
    } else {
      Read(value);
    }
  }
  void SkipValue();  // fails when the value is damaged
  std::string Text();
  void Block(Bytes& bytes);  // reads what BinaryWriter::Block wrote
  const uint8_t* Take(size_t size) {
    if (size > Remaining()) FailShort();
    m_At += size;
    return m_At - size;
  }
  size_t Remaining() const { return size_t(m_End - m_At); }
  std::span<const uint8_t> Rest() const { return {m_At, m_End}; }

  // Checks a stated number of entries, of which each takes at least a byte here and `size` bytes in memory.
  size_t Count(int32_t stated, size_t size);
  void Spend(size_t memory);
  ReadBudget& Budget() const { return *m_Budget; }

 private:
  char16_t Character();
  void Payload(const WireType& type, void* value);
  [[noreturn]] static void FailShort();
  [[noreturn]] static void FailTyped(uint8_t id, const WireType& wanted);

  const uint8_t *m_At, *m_End;
  ReadBudget m_Own;
  ReadBudget* m_Budget = &m_Own;
};

}  // namespace Nox::Serialization
