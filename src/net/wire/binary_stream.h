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

// What is wrong with a packet or with a value that should be written.
struct WireError : std::runtime_error {
  using std::runtime_error::runtime_error;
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
  void Byte(uint8_t byte) { *Claim(1) = byte; }
  void Append(const void* bytes, size_t size) {
    if (size) std::memcpy(Claim(size), bytes, size);
  }
  uint8_t* Claim(size_t size) {  // room at the end, to be filled; valid until the next call
    if (m_Size + size > m_Buffer.size()) Grow(size);
    m_Size += size;
    return m_Buffer.data() + m_Size - size;
  }
  void Block(const Bytes& bytes);  // int32 length and the bytes; -1 for none

  static uint8_t IdOf(const WireType& type);  // fails without a converter

  size_t Size() const { return m_Size; }
  std::span<const uint8_t> Written() const { return {m_Buffer.data(), m_Size}; }
  uint8_t* At(size_t offset) { return m_Buffer.data() + offset; }
  void Shrink(size_t size) { m_Size = size; }
  void Clear() { m_Size = 0; }  // keeps the memory
  Bytes Take() {
    m_Buffer.resize(m_Size);
    m_Size = 0;
    return std::move(m_Buffer);
  }

 private:
  void Grow(size_t size);
  void Text(std::string_view text);
  void Character(char16_t unit);
  void Payload(const WireType& type, const void* value);

  Bytes m_Buffer;
  size_t m_Size = 0;
};

// What a peer states is believed only as far as it can be true: a count needs that many bytes behind it, and everything
// that one packet brings into memory, nested packets included, shares one allowance.
class BinaryReader {
 public:
  static constexpr size_t Allowance = 4 << 20;
  static constexpr int MaxDepth = 32, MaxTextKeys = 4096;

  explicit BinaryReader(std::span<const uint8_t> data) : m_At(data.data()), m_End(data.data() + data.size()) {}
  BinaryReader(std::span<const uint8_t> data, BinaryReader& outer) : BinaryReader(data) { m_Budget = outer.m_Budget; }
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
  std::string Text();
  void Block(Bytes& bytes);  // as BinaryWriter::Block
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
  size_t Unspent() const { return m_Budget->Memory; }

 private:
  struct Budget {
    size_t Memory = Allowance;
    int Depth = 0;
  };
  char16_t Character();
  void Payload(const WireType& type, void* value);
  [[noreturn]] static void FailShort();

  const uint8_t *m_At, *m_End;
  Budget m_Own;
  Budget* m_Budget = &m_Own;
};

}  // namespace Nox::Serialization
