// What the state of a car costs on its way: from its values to a packet and back, beside an encoder written by hand for
// the same bytes and beside Protocol Buffers; and the server's part, one encoding for ten players.
#include <fmt/core.h>

#include <ctime>
#include <new>

#include "net/wire/network_stream.h"
#include "net/wire/room_records.h"
#include "net/wire/transfer.h"
#ifdef HAVE_PROTOBUF
#include "wire.pb.h"
#endif

// Encodes one car by hand and through NetworkStream, compares the bytes, and then times each way
// with Measure. The replaced operator new counts allocations in a shared counter, which Measure
// reads before and after a round. The buffer filled by hand is also the input for decoding and for
// the server's part, so the encoders have to run first. The last measurements take the server's
// steps apart: encoding a command, putting it into batches, and compressing.
static size_t s_Allocations = 0;
// Containers and strings with the standard allocator come through here too, which is how their
// allocations get counted. The memory is from malloc, so both forms of delete below have to give
// it to free.
void* operator new(size_t size) {
  ++s_Allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

using namespace Drav::Multiplayer;
using Common::SerializeViewData;
using namespace Nox::Serialization;

// The order of these members isn't the order in the packet. That is set by EncodeByHand, Write and
// Read, which have to agree: Brake, for example, comes after Pitch there.
struct Car {
  float Steering = 0.25f, Acceleration = 1, BrakeReverse = 0, Brake = 0;
  bool HandBrake = false, Boost = true, Paused = false, Drift = false;
  uint8_t Pitch = 7;
  engine::Vec3 Position{1, 2, 3}, Velocity{20, 0, 3};
  engine::Quat Rotation;
  float EngineFuel = 90, NitroFuel = 10;
};

// The hand-written one: it knows every type, and where each value lies.
struct ByHand {
  // The next byte to write or read. It isn't checked against an end, so whoever sets it provides
  // enough room.
  uint8_t* At;
  template <class T> void Put(uint8_t id, const T& value) {
    *At = id;
    // Copied rather than assigned through a pointer, because the byte for the id leaves the value
    // at an unaligned address. A float takes 1 + 4 = 5 bytes.
    std::memcpy(At + 1, &value, sizeof value);
    At += 1 + sizeof value;
  }
  template <class T> void Get(T& value) {
    std::memcpy(static_cast<void*>(&value), At + 1, sizeof value);
    At += 1 + sizeof value;
  }
};
// Returns the length in bytes. Values of one type share an id, such as 4 for the floats and 8 for
// the bools. The 15 in the head equals the number of values put after it: 1 + 3 + 4 + 4 + 3.
size_t EncodeByHand(const Car& car, uint8_t* to) {
  const uint8_t head[] = {0xB5, 0xED, 1, 0, 15, 0, 0, 0};
  std::memcpy(to, head, sizeof head);
  ByHand out{to + sizeof head};
  out.Put(1, int32_t(3));
  out.Put(4, car.Steering), out.Put(4, car.Acceleration), out.Put(4, car.BrakeReverse);
  out.Put(8, car.HandBrake), out.Put(8, car.Boost), out.Put(2, car.Pitch), out.Put(4, car.Brake);
  out.Put(10, car.Position), out.Put(14, car.Rotation), out.Put(10, car.Velocity), out.Put(8, car.Paused);
  out.Put(4, car.EngineFuel), out.Put(4, car.NitroFuel), out.Put(8, car.Drift);
  return size_t(out.At - to);
}

void Write(const Car& car, Common::NetworkStream& stream) {
  stream.WriteNext(int32_t(3));
  stream.WriteNext(car.Steering, car.Acceleration, car.BrakeReverse, car.HandBrake, car.Boost, car.Pitch, car.Brake,
                   car.Position, car.Rotation, car.Velocity, car.Paused);
  stream.WriteNext(car.EngineFuel, car.NitroFuel);
  stream.WriteNext(car.Drift);
}
// Each value is asked for by its type and in the order of Write, since nothing here names the
// members. The commas between the assignments guarantee that they run from left to right. The
// leading integer is read just to get past it.
void Read(Car& car, Common::NetworkStream& stream) {
  stream.ReadNext<int32_t>();
  car.Steering = stream.ReadNext<float>(), car.Acceleration = stream.ReadNext<float>();
  car.BrakeReverse = stream.ReadNext<float>(), car.HandBrake = stream.ReadNext<bool>(),
  car.Boost = stream.ReadNext<bool>();
  car.Pitch = stream.ReadNext<uint8_t>(), car.Brake = stream.ReadNext<float>();
  car.Position = stream.ReadNext<engine::Vec3>(), car.Rotation = stream.ReadNext<engine::Quat>();
  car.Velocity = stream.ReadNext<engine::Vec3>(), car.Paused = stream.ReadNext<bool>();
  car.EngineFuel = stream.ReadNext<float>(), car.NitroFuel = stream.ReadNext<float>(),
  car.Drift = stream.ReadNext<bool>();
}

// Runs the step 200,000 times in each of seven rounds and keeps the best average, which is the one
// least disturbed by interruptions and cold caches. The result is in nanoseconds a step.
template <class F> double Measure(const char* name, F step) {
  auto now = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e9 + double(time.tv_nsec);
  };
  constexpr int count = 200000;
  double best = 1e18;
  size_t allocations = 0;
  for (int round = 0; round < 7; ++round) {
    size_t before = s_Allocations;
    double start = now();
    for (int i = 0; i < count; ++i) step();
    best = std::min(best, (now() - start) / count);
    // Overwritten each round, so the last one counts, when buffers that are kept between steps
    // have long grown to their size. 400,000 allocations in it are printed as 2.00.
    allocations = s_Allocations - before;
  }
  fmt::print("{:<44}{:>8.1f} ns{:>7.2f} allocations\n", name, best, double(allocations) / count);
  return best;
}

}  // namespace

int main() {
  Common::RegisterGameTypes();
  Car car;
  uint8_t buffer[512];
  size_t size = EncodeByHand(car, buffer);
  Common::NetworkStream out(true), in(false);
  Write(car, out);
  // The sizes are compared first, so memcmp doesn't read beyond a shorter packet.
  bool same = out.Packet().size() == size && std::memcmp(out.Packet().data(), buffer, size) == 0;
  fmt::print("A car's state: {} bytes, {} as by hand\n", size, same ? "the same" : "NOT THE SAME");

  double byHand = Measure("encode by hand", [&] {
    // The input changes with each step, so the compiler can't encode once and reuse the result.
    car.Steering += 0.001f;
    size = EncodeByHand(car, buffer);
    // Emits no instruction, but tells the compiler that memory reachable from the buffer may be
    // read here. Without it the writes could be dropped as useless, and the time would mean
    // nothing.
    asm volatile("" : : "r"(buffer) : "memory");
  });
  double encode = Measure("encode", [&] {
    car.Steering += 0.001f;
    // Without this each step would add another car to the same packet.
    out.Clear();
    Write(car, out);
    asm volatile("" : : "r"(out.Packet().data()) : "memory");
  });
  double decode = Measure("decode", [&] {
    // Reads the bytes that the last encoding by hand left in the buffer, so it depends on that
    // measurement and on the check above that both encoders agree.
    in.Deserialize({buffer, size});
    Read(car, in);
    asm volatile("" : : "r"(&car) : "memory");
  });
  fmt::print("encoding takes {:.1f} times as long as by hand\n", encode / byHand);

#ifdef HAVE_PROTOBUF
  bench::Car message;
  std::string packet;
  auto set = [](bench::Vector* to, const engine::Vec3& from) {
    to->set_x(from.x), to->set_y(from.y), to->set_z(from.z);
  };
  // The message and the string live outside the step, so they can keep their memory from one step
  // to the next, as the stream does above.
  double protoEncode = Measure("Protocol Buffers, encode", [&] {
    car.Steering += 0.001f;
    message.set_count(3), message.set_steering(car.Steering), message.set_acceleration(car.Acceleration);
    message.set_brake_reverse(car.BrakeReverse), message.set_hand_brake(car.HandBrake), message.set_boost(car.Boost);
    message.set_pitch(car.Pitch), message.set_brake(car.Brake), message.set_paused(car.Paused);
    set(message.mutable_position(), car.Position), set(message.mutable_velocity(), car.Velocity);
    auto* rotation = message.mutable_rotation();
    rotation->set_x(car.Rotation.x), rotation->set_y(car.Rotation.y), rotation->set_z(car.Rotation.z);
    rotation->set_w(car.Rotation.w);
    message.set_engine_fuel(car.EngineFuel), message.set_nitro_fuel(car.NitroFuel), message.set_drift(car.Drift);
    message.SerializeToString(&packet);
    asm volatile("" : : "r"(packet.data()) : "memory");
  });
  double protoDecode = Measure("Protocol Buffers, decode", [&] {
    // Parsing decodes the whole message, so taking two values out of it afterwards is enough to
    // use the result.
    message.ParseFromString(packet);
    car.Steering = message.steering(), car.Position.x = message.position().x();
    asm volatile("" : : "r"(&car) : "memory");
  });
  fmt::print("there and back: {:.1f} ns, Protocol Buffers {:.1f} ns\n", encode + decode, protoEncode + protoDecode);
#else
  fmt::print("there and back: {:.1f} ns; no comparison with Protocol Buffers, as libprotobuf-dev is missing\n",
             encode + decode);
#endif

  std::vector<SerializeViewData> views{{3, Bytes(buffer, buffer + size)}};
  Common::CommandTransfer transfer;
  size_t sent = 0;
  // Takes the place of the network: a batch is counted by its size and then dropped, so the time
  // is that of building it.
  transfer.ReceiveCommandFromServerRPC = [&](Common::ConnectionId, std::span<const uint8_t> batch) {
    sent += batch.size();
  };
  std::vector<Common::EncodedCommand> commands;
  // Builds and encodes the command from the start at every call. It is measured by itself, because
  // a room needs it once however many players it has.
  auto message11 = [&] {
    return Common::Encode(Common::CommandMessageBuilder(OpCode::RoomEventObjectStream)
                              .WithFlagValue(PayloadFlag::RoomObjectData, views)
                              .Build());
  };
  Measure("server: encode a state for the room", [&] { message11(); });
  // Encoded once and then put into all the batches below, which is the saving that the ten batches
  // show.
  Common::EncodedCommand command = message11();
  Measure("server: ten batches of it", [&] {
    for (int i = 0; i < 10; ++i) {
      // The list is filled again for each batch, so copying the command is part of the time. The
      // figure printed is for all ten together.
      commands.assign(1, command);
      transfer.ServerSendCommandsToClient(1, commands, 5);
    }
  });
  // Twenty strings of 100 bytes make the 2 KB. Their length is given, because the state contains
  // zero bytes, at which a plain C string would end.
  Bytes batch = BinarySerializer::SerializeArray(
      std::vector<Value>(20, Value(std::string(reinterpret_cast<char*>(buffer), 100))), false);
  Measure("socket thread: compress 2 KB", [&] { BinarySerializer::Compressed(batch); });
}
