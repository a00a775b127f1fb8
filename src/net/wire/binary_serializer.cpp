#include "net/wire/binary_serializer.h"

#include <zlib.h>

#include "engine/core/log.h"

namespace Nox::Serialization {
namespace {

WireType* s_WireTypes[256];

template <class T> void RegisterPrimitive(uint8_t id, uint8_t arrayId) {
  BinarySerializer::Register<PrimitiveConverter<T>>(id);
  BinarySerializer::Register<ArrayConverter<T>>(arrayId);
}

const bool s_BuiltIn = [] {
  RegisterPrimitive<int32_t>(1, 21);
  RegisterPrimitive<uint8_t>(2, 22);
  RegisterPrimitive<int64_t>(3, 23);
  RegisterPrimitive<float>(4, 24);
  RegisterPrimitive<double>(5, 25);
  RegisterPrimitive<char16_t>(6, 26);
  RegisterPrimitive<std::string>(7, 27);
  RegisterPrimitive<bool>(8, 28);
  RegisterPrimitive<engine::Vec2>(9, 29);
  RegisterPrimitive<engine::Vec3>(10, 30);
  RegisterPrimitive<engine::Vec4>(11, 31);
  RegisterPrimitive<Vector2Int>(12, 32);
  RegisterPrimitive<Vector3Int>(13, 33);
  RegisterPrimitive<engine::Quat>(14, 34);
  RegisterPrimitive<engine::Pose>(15, 35);
  RegisterPrimitive<engine::Rect>(16, 36);
  RegisterPrimitive<RectInt>(17, 37);
  RegisterPrimitive<engine::Color>(18, 38);
  RegisterPrimitive<Color32>(19, 39);
  BinarySerializer::Register<DictionaryConverter<std::string>>(20);
  return true;
}();

// One stream for each thread and direction: setting one up costs more than a small packet does.
struct Deflater {
  z_stream Stream{};
  Deflater() { deflateInit2(&Stream, 3, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY); }  // 16: with a gzip header
  ~Deflater() { deflateEnd(&Stream); }
};
struct Inflater {
  z_stream Stream{};
  Inflater() { inflateInit2(&Stream, 15 + 16); }
  ~Inflater() { inflateEnd(&Stream); }
};

Bytes DecompressData(std::span<const uint8_t> data, BinaryReader& reader) {
  thread_local Inflater inflater;
  z_stream& stream = inflater.Stream;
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
    if (result == Z_OK && stream.avail_in == 0 && stream.avail_out != 0)
      throw WireError("The packet's compressed body ends too early");
  }
  return body;
}

void ReadBody(BinaryReader& reader, std::vector<Value>& values) {
  if (reader.Remaining() == 0)
    return engine::LogError("[BinarySerializer] [DeserializeObjectsInternal] param data is empty.");
  size_t count = reader.Count(reader.Read<int32_t>(), sizeof(Value));
  values.reserve(count);
  for (size_t i = 0; i < count; ++i)
    values.push_back(
        reader.ReadValue("Unknown type ID: {}. Make sure all types are registered on both client and server."));
}

void ReadPacket(BinaryReader& reader, std::vector<Value>& values) {
  values.clear();
  if (reader.Remaining() < Header::Size) throw WireError("Invalid data");
  auto magic = reader.Read<uint16_t>();
  if (magic != Header::MAGIC) throw WireError(fmt::format("Invalid magic: {:04X}", magic));
  auto version = reader.Read<uint8_t>();
  if (version > Header::VERSION) throw WireError(fmt::format("Unsupported version: {}", version));
  auto flags = reader.Read<uint8_t>();
  if (!(flags & Header::FLAG_COMPRESSED)) return ReadBody(reader, values);
  Bytes body = DecompressData(reader.Rest(), reader);
  BinaryReader inner(body, reader);
  ReadBody(inner, values);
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
  Bytes packed = Compressed(writer.Written().subspan(start));
  writer.Shrink(start);
  writer.Append(packed.data(), packed.size());
}

void BinarySerializer::WriteHeader(BinaryWriter& writer) { writer(Header::MAGIC, Header::VERSION, uint8_t(0)); }

Bytes BinarySerializer::Compressed(std::span<const uint8_t> packet) {
  auto body = packet.subspan(Header::Size);
  if (body.size() <= Constants::CompressionThreshold) return Bytes(packet.begin(), packet.end());
  thread_local Deflater deflater;
  z_stream& stream = deflater.Stream;
  deflateReset(&stream);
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
  std::vector<Value> values;
  DeserializeArray(data, values);
  return values;
}

void BinarySerializer::DeserializeArray(std::span<const uint8_t> data, std::vector<Value>& values) {
  values.clear();
  if (!data.data()) return;
  BinaryReader reader(data);
  try {
    ReadPacket(reader, values);
  } catch (...) {
    values.clear();  // nobody gets half a packet
    throw;
  }
}

std::vector<Value> BinarySerializer::DeserializeArray(std::span<const uint8_t> data, BinaryReader& outer) {
  std::vector<Value> values;
  BinaryReader reader(data, outer);
  ReadPacket(reader, values);
  return values;
}

void BinarySerializer::RegisterConverter(const IBinaryTypeConverter& converter, uint8_t typeId) {
  WireType& type = converter.GetSupportedType();
  if (WireType* holder = s_WireTypes[typeId]) {
    if (holder == &type) return;
    throw WireError(fmt::format("Type ID conflict: {} is already used by {}", typeId, holder->FullName()));
  }
  if (type.Converter)
    throw WireError(fmt::format("Type {} is already registered with ID {}", type.FullName(), type.Id));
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
