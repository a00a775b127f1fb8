/*
 * Manages the packet around the values: a header, their number in four bytes, then the values
 * themselves. A writer holds all of it, while a reader's body starts at the number, so its first
 * value lies at offset 4.
 */
#include "net/wire/network_stream.h"

namespace Drav::Multiplayer::Common::Rooms {

using namespace Nox::Serialization;

void NetworkStream::Clear() {
  m_Length = m_Position = 0;
  m_Offset = sizeof(int32_t);
  m_Body.clear();
  if (!IsWrite) return;
  // Keeps the header for the next packet; Packet overwrites the old number.
  if (m_Writer.Size() > 0) return m_Writer.Shrink(Header::Size + sizeof(int32_t));
  BinarySerializer::WriteHeader(m_Writer);
  m_Writer.Write(int32_t(0));  // their number, when it is known
}

std::span<const uint8_t> NetworkStream::Packet() {
  std::memcpy(m_Writer.At(Header::Size), &m_Length, sizeof m_Length);
  return m_Writer.Written();
}

Bytes NetworkStream::Serialize() { return BinarySerializer::Compressed(Packet()); }

void NetworkStream::Deserialize(std::span<const uint8_t> bytes) {
  // Zeroed first, so that a packet on which Unpack throws leaves nothing to read.
  m_Length = m_Position = 0;
  m_Offset = sizeof(int32_t);
  ReadBudget budget = Constants::StateBudget;
  m_Length = int(BinarySerializer::Unpack(bytes, m_Body, budget));
}

void NetworkStream::SetPosition(int index) {
  if (IsWrite || m_Length == 0) return;
  BinaryReader reader(std::span(m_Body).subspan(sizeof(int32_t)));
  m_Position = std::clamp(index, 0, m_Length);
  // Values differ in size, so the way to one leads through those before it.
  for (int i = 0; i < m_Position; ++i) reader.SkipValue();
  m_Offset = m_Body.size() - reader.Remaining();
}

void NetworkStream::FailRead() const {
  throw WireError(IsWrite ? "Stream is not in read mode" : "No more data to read");
}
void NetworkStream::FailCast(uint8_t id, const WireType& wanted) const {
  // ReadNext has already moved on, hence the minus one.
  throw WireError(fmt::format("Cannot cast data at position {} from {} to {}", m_Position - 1,
                              BinarySerializer::TypeById(id, "Unknown type ID: {}").ShortName(), wanted.ShortName()));
}

}  // namespace Drav::Multiplayer::Common::Rooms
