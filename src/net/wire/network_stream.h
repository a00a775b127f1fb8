#pragma once
// Lists of values that are written one after another and read back in the same order and types: what a networked object
// sends of its state, and the arguments of calls between client and server.
#include "net/wire/binary_serializer.h"
#include "net/wire/network_validator.h"

namespace Drav::Multiplayer::Common {

using Nox::Serialization::Value;

// Numbers and vectors come back repaired and by value, everything else as a reference into the list.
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

class NetworkStream {
 public:
  explicit NetworkStream(bool isWrite, std::vector<Value> data = {}) : IsWrite(isWrite), m_Data(std::move(data)) {}

  const bool IsWrite;
  int Position = 0;  // of the next value to read

  void WriteNext(Value value) {
    if (!IsWrite) throw Nox::Serialization::WireError("Stream is not in write mode");
    m_Data.push_back(std::move(value));
  }
  template <class T> ReadResult<T> ReadNext() {
    if (IsWrite) throw Nox::Serialization::WireError("Stream is not in read mode");
    return Common::ReadNext<T>(m_Data, Position);
  }
  // The same line of code for both directions.
  template <class T> void Exchange(T& value) {
    if (IsWrite)
      WriteNext(value);
    else
      value = ReadNext<T>();
  }
  int Length() const { return int(m_Data.size()); }
  void SetPosition(int index) { Position = index; }

  Nox::Serialization::Bytes Serialize() const {
    return Nox::Serialization::BinarySerializer::SerializeArray(m_Data, true);
  }
  void Deserialize(std::span<const uint8_t> bytes) {
    Position = 0;
    Nox::Serialization::BinarySerializer::DeserializeArray(bytes, m_Data);
  }
  void Clear() {
    m_Data.clear();
    Position = 0;
  }

 private:
  std::vector<Value> m_Data;
};

}  // namespace Drav::Multiplayer::Common::Rooms

namespace Drav::Multiplayer::Common {
using Rooms::NetworkStream;
}
