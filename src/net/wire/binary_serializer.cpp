/*
 * Packs lists of values into packets and reads them back, with the help of a process-wide table
 * from type ids to types. Writing appends header, count and values to a BinaryWriter, then swaps
 * them for a gzip copy if that was asked for and the body is long enough. Reading checks the
 * header, inflates the body if it is flagged, and draws the memory for inflating and for the
 * values from one budget. Types have to be registered before values of them are written or read,
 * and registration takes no lock, so finish it before threads share the table.
 */
#include "net/wire/binary_serializer.h"

#include <zlib.h>

#include "engine/core/log.h"

namespace Nox::Serialization {
namespace {

// A null entry is a free id. Static storage is zeroed before s_BuiltIn's initializer runs, so the
// table is ready when the first type registers.
WireType* s_WireTypes[256];

// An array's id is its element's id plus 20: uint8_t is 2 and its array 22. The 19 types below
// take 1 to 19 and 21 to 39, which leaves 20 for the dictionary.
template <class... T> void RegisterPrimitives() {
  (BinarySerializer::Register<PrimitiveConverter<T>>(BuiltInId<T>), ...);
  (BinarySerializer::Register<ArrayConverter<T>>(BuiltInId<T> + 20), ...);
}

const bool s_BuiltIn = [] {
  using namespace engine;
  RegisterPrimitives<int32_t, uint8_t, int64_t, float, double, char16_t, std::string, bool, Vec2, Vec3, Vec4,
                     Vector2Int, Vector3Int, Quat, engine::Pose, engine::Rect, RectInt, Color, Color32>();
  BinarySerializer::Register<DictionaryConverter<std::string>>(20);
  return true;
}();

// Each thread has one stream for each direction, because setting one up takes longer than a small packet.
struct Deflater {
  z_stream Stream{};
  // Packets are small: a window of 4 KB and small tables take a third of the time. 16: with a gzip header.
  Deflater() { deflateInit2(&Stream, 3, Z_DEFLATED, 12 + 16, 5, Z_DEFAULT_STRATEGY); }
  ~Deflater() { deflateEnd(&Stream); }
};
struct Inflater {
  z_stream Stream{};
  Inflater() { inflateInit2(&Stream, 15 + 16); }
  ~Inflater() { inflateEnd(&Stream); }
};

// Grows the output by doubling and pays for each step before making it, so a tiny packet can't
// claim a huge buffer first. A body of 5000 bytes costs 2048, 2048 and 4096, so 8192 in all.
Bytes DecompressData(std::span<const uint8_t> data, BinaryReader& reader) {
  thread_local Inflater inflater;
  z_stream& stream = inflater.Stream;
  // Also clears what a packet that threw halfway left in this thread's stream.
  inflateReset(&stream);
  stream.next_in = const_cast<uint8_t*>(data.data());
  stream.avail_in = uInt(data.size());
  Bytes body;
  for (int result = Z_OK; result != Z_STREAM_END;) {
    size_t size = body.size(), more = std::max<size_t>(2048, size);
    reader.Spend(more);
    body.resize(size + more);
    stream.next_out = body.data() + size;
    stream.avail_out = uInt(more);
    result = inflate(&stream, Z_NO_FLUSH);
    body.resize(size + more - stream.avail_out);
    if (result != Z_OK && result != Z_STREAM_END) throw WireError("The packet's compressed body is damaged");
    // Input is used up although output room is left, so the stream was cut off. With a full output
    // buffer the loop goes on, as zlib may still hold bytes back.
    if (result == Z_OK && stream.avail_in == 0 && stream.avail_out != 0)
      throw WireError("The packet's compressed body ends too early");
  }
  return body;
}

std::vector<Value> ReadBody(BinaryReader& reader) {
  std::vector<Value> values;
  if (reader.Remaining() == 0) {
    engine::LogError("[BinarySerializer] [DeserializeObjectsInternal] param data is empty.");
    return values;
  }
  // Count refuses a negative number, or one that the remaining bytes can't hold, before reserve
  // acts on it.
  size_t count = reader.Count(reader.Read<int32_t>(), sizeof(Value));
  values.reserve(count);
  for (size_t i = 0; i < count; ++i)
    values.push_back(
        reader.ReadValue("Unknown type ID: {}. Make sure all types are registered on both client and server."));
  return values;
}

bool ReadHeader(BinaryReader& reader) {  // answers whether the body is compressed
  if (reader.Remaining() < Header::Size) throw WireError("Invalid data");
  auto magic = reader.Read<uint16_t>();
  if (magic != Header::MAGIC) throw WireError(fmt::format("Invalid magic: {:04X}", magic));
  auto version = reader.Read<uint8_t>();
  if (version > Header::VERSION) throw WireError(fmt::format("Unsupported version: {}", version));
  return reader.Read<uint8_t>() & Header::FLAG_COMPRESSED;
}

// Skips a value of one of these types, of which a car's state consists. Comparing with each type is faster than a table
// of sizes, because the processor can guess the result and go on.
template <class... T> bool SkipAnyOf(BinaryReader& values) {
  const std::span<const uint8_t> rest = values.Rest();
  // The size must exceed sizeof(T) because the id takes a byte too: a float needs 5. Testing it
  // first keeps rest[0] off an empty span. List only types whose payload is exactly sizeof(T)
  // bytes. On false nothing was consumed, so SkipValue can start at the id.
  return ((rest.size() > sizeof(T) && rest[0] == BuiltInId<T> && values.Take(1 + sizeof(T))) || ...);
}

}  // namespace

void FailElement(uint8_t id, const WireType& wanted, const char* unknown) {
  std::string found = id == 0 ? "null" : BinarySerializer::TypeById(id, unknown).ShortName();
  throw WireError(fmt::format("Cannot cast {} to {}", found, wanted.ShortName()));
}

Bytes BinarySerializer::Serialize(const Value& value, bool compress) { return SerializeArray({&value, 1}, compress); }

Bytes BinarySerializer::SerializeArray(std::span<const Value> values, bool compress) {
  BinaryWriter writer;
  SerializeArray(writer, values, compress);
  return writer.Take();
}

void BinarySerializer::SerializeArray(BinaryWriter& writer, std::span<const Value> values, bool compress) {
  size_t start = writer.Size();
  WriteHeader(writer);
  writer.Write(int32_t(values.size()));
  for (const Value& value : values) writer.WriteValue(value);
  if (!compress || writer.Size() - start - Header::Size <= Constants::CompressionThreshold) return;
  // Must come before Shrink, since the span points into the writer's own buffer.
  Bytes packed = Compressed(writer.Written().subspan(start));
  writer.Shrink(start);
  writer.Append(packed.data(), packed.size());
}

void BinarySerializer::WriteHeader(BinaryWriter& writer) {
  // 0xEDB5 | 1 << 16 is 0x0001EDB5, stored lowest byte first as B5 ED 01 00; the last byte is the
  // flags, still 0.
  writer.Write(uint32_t(Header::MAGIC | Header::VERSION << 16));
}

Bytes BinarySerializer::Compressed(std::span<const uint8_t> packet) {
  auto body = packet.subspan(Header::Size);
  if (body.size() <= Constants::CompressionThreshold) return Bytes(packet.begin(), packet.end());
  thread_local Deflater deflater;
  z_stream& stream = deflater.Stream;
  deflateReset(&stream);
  // deflateBound covers the worst case, so the single Z_FINISH call below can end the stream. The
  // header stays uncompressed in front, where ReadHeader needs it.
  Bytes packed(Header::Size + deflateBound(&stream, body.size()));
  std::memcpy(packed.data(), packet.data(), Header::Size);
  packed[3] = Header::FLAG_COMPRESSED;
  stream.next_in = const_cast<uint8_t*>(body.data());
  stream.avail_in = uInt(body.size());
  stream.next_out = packed.data() + Header::Size;
  stream.avail_out = uInt(packed.size() - Header::Size);
  if (deflate(&stream, Z_FINISH) != Z_STREAM_END) throw WireError("Compressing a packet failed");
  packed.resize(Header::Size + stream.total_out);
  return packed;
}

std::vector<Value> BinarySerializer::DeserializeArray(std::span<const uint8_t> data) {
  ReadBudget budget;
  return DeserializeArray(data, budget);
}

std::vector<Value> BinarySerializer::DeserializeArray(std::span<const uint8_t> data, ReadBudget& budget) {
  if (!data.data()) return {};
  BinaryReader reader(data, budget);
  if (!ReadHeader(reader)) return ReadBody(reader);
  Bytes body = DecompressData(reader.Rest(), reader);
  BinaryReader inner(body, budget);
  return ReadBody(inner);
}

size_t BinarySerializer::Unpack(std::span<const uint8_t> packet, Bytes& body, ReadBudget& budget) {
  body.clear();
  if (!packet.data()) return 0;
  BinaryReader reader(packet, budget);
  if (ReadHeader(reader)) {
    body = DecompressData(reader.Rest(), reader);
  } else {
    reader.Spend(reader.Remaining());
    body.assign(reader.Rest().begin(), reader.Rest().end());
  }
  if (body.empty()) return 0;
  BinaryReader values(body, budget);
  const size_t count = values.Count(values.Read<int32_t>(), 0);
  for (size_t i = 0; i < count; ++i) {
    if (!SkipAnyOf<float, bool, engine::Vec3, engine::Quat, uint8_t, int32_t>(values)) values.SkipValue();
  }
  return count;
}

std::optional<size_t> BinarySerializer::CostOf(const Value& value, ReadBudget most) {
  ReadBudget left = most;
  try {
    BinaryWriter writer;
    writer.WriteValue(value);
    // Reading the bytes back spends from left what a receiver would spend; the value itself is
    // dropped.
    BinaryReader(writer.Written(), left).ReadValue();
  } catch (const WireError&) {
    return {};
  }
  return most.Memory - left.Memory;
}

void BinarySerializer::RegisterConverter(const IBinaryTypeConverter& converter, uint8_t typeId) {
  WireType& type = converter.GetSupportedType();
  if (WireType* holder = s_WireTypes[typeId]) {
    // The first converter stays, even if this one is another object.
    if (holder == &type) return;
    throw WireError(fmt::format("Type ID conflict: {} is already used by {}", typeId, holder->FullName()));
  }
  if (type.Converter)
    throw WireError(fmt::format("Type {} is already registered with ID {}", type.FullName(), type.Id));
  // Both checks come before the first change, so a refused registration leaves type and table as
  // they were.
  type.Converter = &converter;
  type.Id = typeId;
  type.PlainSize = converter.PlainSize();
  s_WireTypes[typeId] = &type;
}

uint8_t BinarySerializer::RegisterConverter(const IBinaryTypeConverter& converter) {
  WireType& type = converter.GetSupportedType();
  if (type.Converter) return type.Id;
  uint8_t id = GenerateStableTypeId(type.FullName());
  if (const WireType* holder = s_WireTypes[id])
    throw WireError(fmt::format("Hash collision for types {} and {} with ID {}. Please use explicit ID registration.",
                                type.FullName(), holder->FullName(), id));
  RegisterConverter(converter, id);
  return id;
}

uint8_t BinarySerializer::GenerateStableTypeId(std::string_view typeName) {  // FNV-1a; 128 and up is free for the game
  uint32_t hash = 2166136261u;
  for (char c : typeName) hash = (hash ^ uint8_t(c)) * 16777619u;
  // Setting the top bit folds the low byte's values together in pairs: 33 and B3 both give B3. Two
  // names can therefore meet on one id, which RegisterConverter reports.
  return uint8_t(hash | 0x80);
}

const IBinaryTypeConverter* BinarySerializer::TryGetConverterById(uint8_t id) {
  return s_WireTypes[id] ? s_WireTypes[id]->Converter : nullptr;
}
const WireType* BinarySerializer::TryGetConverterTypeByTypeId(uint8_t id) { return s_WireTypes[id]; }

const WireType& BinarySerializer::TypeById(uint8_t id, const char* unknown) {
  if (!s_WireTypes[id]) throw WireError(fmt::format(fmt::runtime(unknown), id));
  return *s_WireTypes[id];
}

}  // namespace Nox::Serialization
