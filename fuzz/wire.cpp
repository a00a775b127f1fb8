// Packets from a hostile peer: reading them gives values or a refusal, and whatever was read can be written again.
#include "net/wire/sample_packet_test.cpp"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace Nox::Serialization;
  using namespace Drav::Multiplayer::Common;
  static const Bytes sample = SamplePacket();  // also registers the types
  if (size == 0) return 0;
  try {
    std::vector<Value> values = BinarySerializer::DeserializeArray({data, size});
    Bytes written = BinarySerializer::SerializeArray(values, true);
    if (BinarySerializer::DeserializeArray(written).size() != values.size()) __builtin_trap();
    for (const Value& value : values) value.ToString();
  } catch (const WireError&) {
  }
  return 0;
}

// Starts from a packet that holds everything, so that the fuzzer needn't find out all ids by itself.
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
  static const auto sample = Drav::Multiplayer::Common::SamplePacket();
  if (size < 8 || seed % 64 == 0) {
    size = std::min(sample.size(), maxSize);
    std::memcpy(data, sample.data(), size);
  }
  return LLVMFuzzerMutate(data, size, maxSize);
}
