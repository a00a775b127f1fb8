#pragma once
// Lists of values that are written one after another and read back in the same order and types: what a networked object
// sends of its state, and the arguments of calls between client and server.
#include "net/wire/binary_serializer.h"
#include "net/wire/network_validator.h"

namespace Drav::Multiplayer::Common {

using Nox::Serialization::Value;

// Numbers and vectors are returned repaired and by value, everything else as a reference into the list.
template <class T>
using ReadResult = std::conditional_t<std::is_trivially_copyable_v<T> && sizeof(T) <= 32, T, const T&>;

template <class T> ReadResult<T> ReadNext(const std::vector<Value>& values, int& position) {
  if (position < 0 || position >= int(values.size())) throw Nox::Serialization::WireError("No more data to read");
  const Value& value = values[size_t(position++)];
  if (const T* typed = value.If<T>()) {
    if constexpr (std::is_reference_v<ReadResult<T>>)
      return *typed;
    else
      return NetworkValidator::Sanitize(*typed);
  }
  static const T missing{};
  if (value.IsNull()) return missing;
  throw Nox::Serialization::WireError(fmt::format("Cannot cast data at position {} from {} to {}", position - 1,
                                                  value.Type()->ShortName(),
                                                  Nox::Serialization::WireTypeOf<T>().ShortName()));
}

}  // namespace Drav::Multiplayer::Common

namespace Drav::Multiplayer::Common::Rooms {

// The values are kept in their wire form, so that a car's state needs no further copies.
class NetworkStream {
 public:
  explicit NetworkStream(bool isWrite) : IsWrite(isWrite) { Clear(); }

  const bool IsWrite;

  // Writing several values at once is cheaper than one after another.
  template <class... T> void WriteNext(const T&... values) {
    if (!IsWrite) throw Nox::Serialization::WireError("Stream is not in write mode");
    m_Length += sizeof...(T);
    if constexpr ((IsRaw<T> && ...)) {
      uint8_t* place = m_Writer.Claim((size_t(0) + ... + (1 + sizeof(T))));
      ((*place = Nox::Serialization::BuiltInId<T>, std::memcpy(place + 1, &values, sizeof values),
        place += 1 + sizeof values),
       ...);
    } else {
      (WriteOther(values), ...);
    }
  }
  // Numbers and vectors come back repaired; null gives the default of T.
  template <class T> T ReadNext() {
    if (IsWrite || m_Position >= m_Length) FailRead();
    ++m_Position;
    T value{};
    const uint8_t* at = m_Body.data() + m_Offset;  // checked when the packet came
    if (IsRaw<T> && *at == Nox::Serialization::BuiltInId<T>) {
      if constexpr (std::is_same_v<T, bool>)
        value = at[1] != 0;
      else if constexpr (IsRaw<T>)
        std::memcpy(static_cast<void*>(&value), at + 1, sizeof value);
      m_Offset += 1 + sizeof value;
    } else {
      ReadOther(value);
    }
    return NetworkValidator::Sanitize(value);
  }
  // Writes or reads the values, so that one line of code serves both directions.
  template <class... T> void Exchange(T&... values) {
    if (IsWrite)
      WriteNext(values...);
    else
      ((values = ReadNext<T>()), ...);
  }
  int Length() const { return m_Length; }
  int Position() const { return m_Position; }  // of the next value to read
  void SetPosition(int index);

  Nox::Serialization::Bytes Serialize();
  std::span<const uint8_t> Packet();  // uncompressed, and only valid until the next change
  void Deserialize(std::span<const uint8_t> bytes);
  void Clear();

 private:
  template <class T>
  static constexpr bool IsRaw =
      Nox::Serialization::BuiltInId<T> != 0 && (Nox::Serialization::IsPlain<T> || std::is_same_v<T, bool>);
  template <class T> void WriteOther(const T& value) {
    if constexpr (std::is_convertible_v<T, std::string_view>)
      m_Writer.WriteTyped(std::string(value));
    else if constexpr (std::is_same_v<T, Value>)
      m_Writer.WriteValue(value);
    else
      m_Writer.WriteTyped(value);
  }
  template <class T> void ReadOther(T& value) {
    const uint8_t id = m_Body[m_Offset];
    const bool fits = id == 0 || id == Nox::Serialization::WireTypeOf<T>().Id;
    Nox::Serialization::BinaryReader reader(std::span(m_Body).subspan(m_Offset));
    if (fits)
      reader.ReadTyped(value);
    else
      reader.SkipValue();
    m_Offset = m_Body.size() - reader.Remaining();
    if (!fits) FailCast(id, Nox::Serialization::WireTypeOf<T>());
  }
  [[noreturn]] void FailRead() const;
  [[noreturn]] void FailCast(uint8_t id, const Nox::Serialization::WireType& wanted) const;

  int m_Length = 0, m_Position = 0;
  size_t m_Offset = 0;                        // of the next value in the body
  Nox::Serialization::Bytes m_Body;           // read mode
  Nox::Serialization::BinaryWriter m_Writer;  // write mode: the whole packet
};

}  // namespace Drav::Multiplayer::Common::Rooms

namespace Drav::Multiplayer::Common {
using Rooms::NetworkStream;
}
