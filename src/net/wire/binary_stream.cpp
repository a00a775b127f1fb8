/*
 * Encodes values into a growing byte buffer and decodes them again, with no partial result on bad
 * input: each failure leaves as an exception. The writer's vector is sized ahead of its content,
 * and m_At marks where the content ends. The reader walks borrowed bytes with its own m_At. Its
 * checks run in a fixed order: first that the bytes are there, then that the ReadBudget covers the
 * memory, and only then is anything allocated.
 */
#include "net/wire/binary_stream.h"

#include <fmt/format.h>

#include "engine/text/unicode.h"
#include "net/wire/binary_converter.h"
#include "net/wire/binary_serializer.h"

namespace Nox::Serialization {

// Size() is measured from m_Buffer.data(), so it must be taken before resize moves the buffer. An
// empty writer asked for 1 byte gets 120; when those are full, it gets 360.
void BinaryWriter::Grow(size_t size) {
  const size_t written = Size();
  m_Buffer.resize(std::max(written + size, m_Buffer.size() * 2 + 120));
  m_At = m_Buffer.data() + written;
  m_End = m_Buffer.data() + m_Buffer.size();
}

// The low seven bits go first, and the high bit says that more follow: length 300 becomes AC 02.
void BinaryWriter::Text(std::string_view text) {
  uint32_t length = uint32_t(text.size());
  for (; length >= 0x80; length >>= 7) Byte(uint8_t(length | 0x80));
  Byte(uint8_t(length));
  Append(text.data(), text.size());
}

void BinaryWriter::Character(char16_t unit) {
  if (unit >= 0xD800 && unit < 0xE000) throw WireError("Half of a surrogate pair can't be written");
  if (unit < 0x80) return Byte(uint8_t(unit));
  if (unit < 0x800) {
    Byte(uint8_t(0xC0 | unit >> 6));
  } else {
    // Three bytes, for example U+20AC as E2 82 AC.
    Byte(uint8_t(0xE0 | unit >> 12));
    Byte(uint8_t(0x80 | (unit >> 6 & 0x3F)));
  }
  Byte(uint8_t(0x80 | (unit & 0x3F)));
}

void BinaryWriter::Block(const Bytes& bytes) {
  // Empty and none are the same on the wire.
  Write(bytes.empty() ? int32_t(-1) : int32_t(bytes.size()));
  Append(bytes.data(), bytes.size());
}

uint8_t BinaryWriter::IdOf(const WireType& type) {
  if (!type.Converter) throw WireError("No converter registered for type: " + type.FullName());
  return type.Id;
}

void BinaryWriter::Payload(const WireType& type, const void* value) {
  // Called only for its check, which must come before Converter is used.
  IdOf(type);
  type.Converter->WriteHeld(*this, value);
}

std::string BinaryReader::Text() {
  uint32_t length = 0;
  for (int shift = 0;; shift += 7) {
    uint8_t byte = *Take(1);
    // The fifth byte may add only bits 28 to 30, which caps the length at 0x7FFFFFFF and also ends
    // the loop.
    if (shift == 28 && byte > 0x07) throw WireError("The length of a text is out of range");
    length |= uint32_t(byte & 0x7F) << shift;
    if (byte < 0x80) break;
  }
  const uint8_t* text = Take(length);
  Spend(length);
  std::string read(reinterpret_cast<const char*>(text), length);
  if (!engine::ValidText(read)) throw WireError("A text isn't valid UTF-8");  // nobody could read JSON with such a text
  return read;
}

char16_t BinaryReader::Character() {
  uint8_t first = *Take(1);
  if (first < 0x80) return first;
  // C0 and C1 could only start overlong forms, and F0 upwards starts characters too big for a
  // char16_t; both leave `more` at 0.
  int more = first >= 0xC2 && first < 0xE0 ? 1 : first >= 0xE0 && first < 0xF0 ? 2 : 0;
  uint32_t unit = first & (more == 1 ? 0x1F : 0x0F);
  for (int i = 0; i < more; ++i) {
    uint8_t next = *Take(1);
    // Ends the loop and marks the character as invalid at once.
    if ((next & 0xC0) != 0x80) more = 0;
    unit = unit << 6 | (next & 0x3F);
  }
  if (!more || (more == 2 && unit < 0x800) || (unit >= 0xD800 && unit < 0xE000))
    throw WireError("A character isn't valid UTF-8");
  return char16_t(unit);
}

void BinaryReader::Block(Bytes& bytes) {
  auto length = Read<int32_t>();
  bytes.clear();
  if (length == -1) return;
  if (length < 0) throw WireError(fmt::format("A block states a length of {}", length));
  const uint8_t* data = Take(size_t(length));
  Spend(size_t(length));
  bytes.assign(data, data + length);
}

Value BinaryReader::ReadValue(const char* unknown) {
  uint8_t id = *Take(1);
  if (id == 0) return {};
  const WireType& type = BinarySerializer::TypeById(id, unknown);
  // With 32 levels left, the 33rd nested value fails. The level is given back after the read, so
  // values side by side don't add up.
  if (--m_Budget->Levels < 0) throw WireError("Values are nested too deeply");
  Value value = type.Converter->Read(*this);
  ++m_Budget->Levels;
  return value;
}

void BinaryReader::SkipValue() {
  const uint8_t id = *Take(1);
  const WireType* type = BinarySerializer::TryGetConverterTypeByTypeId(id);
  if (type && type->PlainSize) {
    Take(type->PlainSize);
  } else if (id != 0) {
    // Steps back to the id, because ReadValue reads it itself. The value is really built and then
    // dropped, so skipping it costs budget too.
    --m_At;
    ReadValue();
  }
}

void BinaryReader::FailTyped(uint8_t id, const WireType& wanted) { FailElement(id, wanted, "Unknown type ID: {}"); }

void BinaryReader::Payload(const WireType& type, void* value) {
  BinaryWriter::IdOf(type);
  if (--m_Budget->Levels < 0) throw WireError("Values are nested too deeply");
  type.Converter->ReadInto(*this, value);
  ++m_Budget->Levels;
}

size_t BinaryReader::Count(int32_t stated, size_t size) {
  if (stated < 0) throw WireError(fmt::format("A count of {} is stated", stated));
  if (size_t(stated) > Remaining())
    throw WireError(fmt::format("{} entries are stated, but only {} bytes follow", stated, Remaining()));
  // 1000 entries of 48 bytes need at least 1000 bytes left in the packet and charge 48000.
  Spend(size_t(stated) * size);
  return size_t(stated);
}

void BinaryReader::Spend(size_t memory) {
  // Compared before subtracting, since an unsigned budget would wrap around.
  if (memory > m_Budget->Memory) throw BudgetExceeded("The packet needs too much memory");
  m_Budget->Memory -= memory;
}

void BinaryReader::FailShort() { throw WireError("The data ends too early"); }

}  // namespace Nox::Serialization
